/*
 * Turns the settings of a document into lines of text and compares two documents by those lines.
 * settingsOf writes one line for each setting, led by a word for its kind, and expectSettingsKept
 * looks up each line of the first document among those of the second. Because only text is
 * compared, a value has to come out the same on both sides, so line rounds the numbers and
 * plainName reduces the names of layers and views.
 */
#include "tests/export/Settings.h"

#include <gtest/gtest.h>

#include <QRegularExpression>

#include "host/document/RBlock.h"
#include "host/document/RDocument.h"
#include "host/document/RLayer.h"
#include "host/entities/RDimensionEntity.h"

namespace {

QString line(const QVariantList& values) {
  QStringList words;
  // Adding 0.0 turns -0 into 0, which would otherwise print as "-0" and count as a change. Twelve
  // significant digits hide the rounding noise of a save. A list within the list is flattened by
  // recursion: {"variable", "Grid", {1, 2}} gives "variable Grid 1 2".
  for (const QVariant& value : values)
    if (value.type() == QVariant::Double)
      words << QString::number(value.toDouble() + 0.0, 'g', 12);
    else
      words << (value.type() == QVariant::List ? line(value.toList()) : value.toString());
  return words.join(' ');
}

// Of lists only those of integers are saved.
bool isSaved(const QVariant& variable) {
  // A value that is no list gives an empty list here, so the loop doesn't run and the value counts
  // as saved.
  for (const QVariant& item : variable.toList())
    if (item.type() != QVariant::Int && item.type() != QVariant::LongLong) return false;
  return true;
}

QStringList settingsOf(const RDocument& document) {
  QStringList all{line({"unit", int(document.getUnit()), document.isMetric()})};
  // Going through the blocks also reaches dimensions outside model space. Their lines carry
  // neither id nor block, so only the label and how often it occurs matter.
  for (RObject::Id block : document.queryAllBlocks())
    for (RObject::Id id : document.queryBlockEntities(block))
      if (const auto* dimension =
              dynamic_cast<const RDimensionEntity*>(document.queryEntityDirect(id)))
        all << line({"dimension", dimension->getData().getMeasurement(true)});
  for (RObject::Id id : document.queryAllLayers()) {
    const RLayer& layer = *document.queryLayerDirect(id);
    all << line({"layer", plainName(layer.getName()), layer.isOff(), layer.isFrozen(),
                 layer.isLocked(), layer.isPlottable(), layer.isSnappable()});
  }
  for (auto it = document.getVariables().begin(); it != document.getVariables().end(); ++it)
    if (isSaved(*it)) all << line({"variable", it.key(), *it});
  for (RObject::Id id : document.queryAllViews()) {
    const RView& view = *document.queryViewDirect(id);
    all << line({"view", plainName(view.getName()), view.getCenter().x, view.getCenter().y,
                 view.getWidth(), view.getHeight()});
  }
  for (RObject::Id id : document.queryAllLayouts()) {
    const RLayout& l = *document.queryLayoutDirect(id);
    all << line({"paper", l.getName(), l.paperSizeName, l.plotPaperSize.x, l.plotPaperSize.y,
                 l.plotPaperUnits, l.leftMargin, l.bottomMargin, l.rightMargin, l.topMargin,
                 l.getCustomProperty("KELMO", "printer")});
    all << line({"plot", l.getName(), l.plotType, l.plotRotation, l.plotOrigin.x, l.plotOrigin.y,
                 l.plotWindowMin.x, l.plotWindowMin.y, l.plotWindowMax.x, l.plotWindowMax.y,
                 l.printScaleNumerator, l.printScaleDenominator, l.useStandardScale,
                 l.standardScaleType});
  }
  return all;
}

}  // namespace

QString plainName(const QString& name) {
  static const QRegularExpression kSigns("[^A-Za-z0-9]");
  static const QRegularExpression kNumbers("(_[0-9]*)+$");  // that keep two names apart
  // The order matters: signs become underscores first, so that the last step also takes those at
  // the end. "Wall-A$2" becomes "Wall_A_2" and then "Wall_A". Different names may meet in one
  // result, as "A_1" and "A_2" both give "A".
  return name.left(28).replace(kSigns, "_").remove(kNumbers);
}

// There may be more afterwards: every drawing has a sheet, and dimensions bring their layer.
void expectSettingsKept(const RDocument& before, const RDocument& after) {
  QStringList kept = settingsOf(after), lost;
  // removeOne takes a single match, so a line that occurs twice before must occur twice
  // afterwards.
  for (const QString& setting : settingsOf(before))
    if (!kept.removeOne(setting)) lost << setting;
  // What is left in kept had no partner in the first document, so a changed setting shows its old
  // line under "lost" and its new one under "new". Five lines of each keep the message short.
  EXPECT_TRUE(lost.isEmpty()) << "lost:\n"
                              << lost.mid(0, 5).join('\n').toStdString() << "\nnew:\n"
                              << kept.mid(0, 5).join('\n').toStdString();
}
