/*
 * Describes a document as one JSON object for scripts or as a short indented text for people. Both
 * count the entities first, through Counts, and then ask the document for extents, layers, blocks,
 * layouts and views. The JSON lists everything in full, while the text sorts, aligns and cuts long
 * lists. The helpers in between turn type and unit names into English words and ids into names.
 */
#include "app/Summary.h"

#include <QMap>
#include <algorithm>

#include "app/JsonWriter.h"
#include "host/core/RUnit.h"
#include "host/document/RBlock.h"
#include "host/document/RDocument.h"
#include "host/document/REntity.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"

namespace {

// Numbers of entities by type, and by layer.
struct Counts {
  int byType[RObject::TypeCount] = {};
  QMap<RObject::Id, int> byLayer;
  int all = 0;

  // Goes through the blocks, so entities inside block definitions count as well, once each however
  // often the block is inserted. Undone ones are still stored in the document and have to be
  // skipped.
  explicit Counts(const RDocument& document) {
    for (const RObject::Id blockId : document.queryAllBlocks()) {
      for (const RObject::Id id : document.queryBlockEntities(blockId)) {
        const REntity* entity = document.queryEntityDirect(id);
        if (entity->isUndone()) continue;
        ++byType[entity->getType()];
        ++byLayer[entity->getLayerId()];
        ++all;
      }
    }
  }
};

// Serves linetypes, layouts and views alike: each id is tried as all three, and one that is none
// of them adds nothing.
QStringList namesOf(const RDocument& document, const RStorage::IdList& ids) {
  QStringList names;
  for (const RObject::Id id : ids) {
    if (const RLinetype* linetype = document.queryLinetypeDirect(id)) names += linetype->getName();
    if (const RLayout* layout = document.queryLayoutDirect(id)) names += layout->getName();
    if (const RView* view = document.queryViewDirect(id)) names += view->getName();
  }
  return names;
}

// "DimAligned" reads "dim aligned".
QString inWords(const QString& name) {
  QString words;
  for (const QChar c : name) {
    // The first capital gets no space in front, so "XLine" becomes "x line".
    if (c.isUpper() && !words.isEmpty()) words += ' ';
    words += c.toLower();
  }
  return words;
}

// Takes a type or unit name: "Hatch" becomes "hatches" and "Layer" becomes "layers".
QString plural(const QString& name) {
  const QString words = inWords(name);
  if (words == "foot") return "feet";
  return words + (words.endsWith("ch") || words.endsWith('x') ? "es" : "s");
}

// Only 1 takes the singular, so 0 reads as a plural. %L1 writes the number in the manner of the
// locale.
QString count(int number, const QString& name) {
  return QString("%L1 %2").arg(number).arg(number == 1 ? inWords(name) : plural(name));
}

// The escape sequence sets a 24-bit background for two spaces and then resets it, so the name
// after it keeps the terminal's own colors. A color that isn't fixed gets its name alone.
QString swatch(const RColor& color, bool colors) {
  if (!colors || !color.isFixed()) return color.name();
  return QString("\x1b[48;2;%1;%2;%3m  \x1b[0m %4")
      .arg(color.red())
      .arg(color.green())
      .arg(color.blue())
      .arg(color.name());
}

QString layerState(const RLayer& layer) {
  QStringList states;
  if (layer.isOff()) states += "off";
  if (layer.isFrozen()) states += "frozen";
  if (layer.isLocked()) states += "locked";
  return states.join(", ");
}

}  // namespace

QByteArray summaryAsJson(const RDocument& document, const QStringList& messages) {
  const Counts counts(document);
  JsonWriter json;
  json.begin('{')
      .put("version", document.getFileVersion())
      .put("unit", RUnit::toString(document.getUnit()))
      .key("extents");
  // The key is already written, so a value has to follow even where there is no box: null then.
  const RBox box = document.getBoundingBox();
  if (box.isValid()) {
    // Minimum x and y, then maximum x and y; z is left out.
    json.value(QList<double>{box.c1.x, box.c1.y, box.c2.x, box.c2.y});
  } else {
    json.null();
  }
  json.key("layers").begin('[');
  for (const RObject::Id id : document.queryAllLayers()) {
    const RLayer& layer = *document.queryLayerDirect(id);
    json.begin('{')
        .put("name", layer.getName())
        .put("color", layer.getColor().name())
        .put("linetype", document.getLinetypeName(layer.getLinetypeId()))
        .put("lineweight", int(layer.getLineweight()))
        .put("off", layer.isOff())
        .put("frozen", layer.isFrozen())
        .put("locked", layer.isLocked())
        .end('}');
  }
  json.end(']').put<QList<QString>>("linetypes", namesOf(document, document.queryAllLinetypes()));
  json.key("blocks").begin('[');
  for (const RObject::Id id : document.queryAllBlocks()) {
    // An undone block is still listed by the document, as with entities.
    if (document.queryBlockDirect(id)->isUndone()) continue;
    json.begin('{')
        .put("name", document.getBlockName(id))
        .put("entities", int(document.queryBlockEntities(id).size()))
        .end('}');
  }
  json.end(']')
      .put<QList<QString>>("layouts", namesOf(document, document.queryAllLayouts()))
      .put<QList<QString>>("views", namesOf(document, document.queryAllViews()))
      .key("entities")
      .begin('{');
  for (int type = 0; type < RObject::TypeCount; ++type) {
    // Types that don't occur get no key, so an empty drawing has "entities":{}.
    if (counts.byType[type] == 0) continue;
    json.put(RObject::getTypeName(RObject::Type(type)).toLatin1(), counts.byType[type]);
  }
  json.end('}').put<QList<QString>>("messages", messages).end('}');
  return json.take();
}

QString summaryAsText(const RDocument& document, const QString& title, bool colors) {
  constexpr int kMaxLayers = 30;
  const Counts counts(document);
  QStringList lines = {title};

  QStringList facts;
  if (!document.getFileVersion().isEmpty()) {
    // Cuts the last two parts that begin with " (": "A (b) (c)" becomes "A".
    facts += document.getFileVersion().section(" (", 0, -3);
  }
  const RBox box = document.getBoundingBox();
  if (box.isValid()) {
    QString size =
        QString("%1 x %2").arg(box.getWidth(), 0, 'g', 6).arg(box.getHeight(), 0, 'g', 6);
    if (document.getUnit() != KV::None) {
      size += ' ' + plural(RUnit::toString(document.getUnit()));
    }
    facts += size;
  }
  lines += "  " + facts.join(", ");

  QList<int> types;
  for (int type = 0; type < RObject::TypeCount; ++type) {
    if (counts.byType[type]) types += type;
  }
  // The most frequent type comes first. A stable sort keeps types with equal counts in the order
  // of the enum.
  std::stable_sort(types.begin(), types.end(),
                   [&](int a, int b) { return counts.byType[a] > counts.byType[b]; });
  QStringList kinds;
  for (const int type : types) {
    kinds += count(counts.byType[type], RObject::getTypeName(RObject::Type(type)));
  }
  lines += QString();
  lines += counts.all == 0
               ? "  no entities"
               : QString("  %1: %2")
                     .arg(counts.all == 1 ? "1 entity" : QString("%L1 entities").arg(counts.all),
                          kinds.join(", "));

  const RStorage::IdList& layers = document.queryAllLayers();
  int nameWidth = 0, linetypeWidth = 0;
  // Only the layers that will be printed are measured, so a long name further down doesn't widen
  // the columns.
  for (size_t i = 0; i < layers.size() && i < kMaxLayers; ++i) {
    const RLayer& layer = *document.queryLayerDirect(layers[i]);
    nameWidth = std::max(nameWidth, layer.getName().size());
    linetypeWidth = std::max(linetypeWidth, document.getLinetypeName(layer.getLinetypeId()).size());
  }
  lines += QString("\n  %1").arg(count(int(layers.size()), "Layer"));
  for (size_t i = 0; i < layers.size() && i < kMaxLayers; ++i) {
    const RLayer& layer = *document.queryLayerDirect(layers[i]);
    QString line = QString("    %1  %L2  %3  %4  %5")
                       .arg(layer.getName(), -nameWidth)
                       .arg(counts.byLayer.value(layer.getId()), 7)
                       .arg(swatch(layer.getColor(), colors))
                       .arg(document.getLinetypeName(layer.getLinetypeId()), -linetypeWidth)
                       .arg(layerState(layer));
    while (line.endsWith(' ')) line.chop(1);
    lines += line;
  }
  if (layers.size() > kMaxLayers) {
    // The sizes are unsigned, but the test above keeps the difference from wrapping: 45 layers
    // give "and 15 more".
    lines += QString("    and %1 more; --json lists them all").arg(layers.size() - kMaxLayers);
  }

  QStringList blocks;
  for (const RObject::Id id : document.queryAllBlocks()) {
    const QString name = document.getBlockName(id);
    // In DWG and DXF an asterisk begins the names of layout blocks and anonymous blocks. They are
    // left out here, but the JSON has them.
    if (!name.startsWith('*') && !document.queryBlockDirect(id)->isUndone()) blocks += name;
  }
  const auto addNames = [&lines](const QString& what, QStringList names) {
    constexpr int kMaxNames = 20;
    if (names.isEmpty()) return;
    // Zero or negative when all names fit. With 25 names it is 5: the first 20 are printed, then
    // "and 5 more".
    const int more = names.size() - kMaxNames;
    // Counted before the list is cut, so the heading tells the full number.
    const QString title = count(names.size(), what);
    if (more > 0) names = names.mid(0, kMaxNames) << QString("and %1 more").arg(more);
    // Both texts go in with one call, so a "%2" within a name stays as it is.
    lines += QString("\n  %1: %2").arg(title, names.join(", "));
  };
  addNames("Block", blocks);
  addNames("Layout", namesOf(document, document.queryAllLayouts()));
  addNames("View", namesOf(document, document.queryAllViews()));
  return lines.join('\n') + '\n';
}
