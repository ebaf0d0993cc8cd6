// What dimensions say in the host, against the picture that their own program drew of them.
#include <QDir>
#include <QMap>

#include "host/entities/RDimensionEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbText.h"
#include "kit/graphics/OdFont.h"
#include "plugin/services/RDwgServices.h"
#include "tests/plugin/Import.h"
#include "tests/support/samples.h"

namespace {

// Without formats and blanks, which programs set as they like.
QString plain(const OdString& contents) {
  // A text entity of the kit parses the contents, so that format codes are gone from its lines
  // before they are joined.
  const OdSmartPtr<OdDbMText> text = odNew<OdDbMText>();
  text->setContents(contents);
  QString all;
  for (const OdString& line : text->lines()) all += OdFont::withSigns(line);
  // Programs write the diameter as an empty set sign or as a crossed O; both become the latter
  // here, so that they compare equal.
  return all.remove(' ').replace(QChar(0x2205), QChar(0xd8));
}

QStringList textsOf(const OdDbDimension& dimension) {
  QStringList texts;
  // The picture is the block that the dimension refers to. Without one the list stays empty, and
  // the caller passes over that dimension.
  const auto* picture = dimension.dimBlockId().get<OdDbBlockTableRecord>();
  if (!picture) return texts;
  picture->forEachEntity([&](const OdDbEntity& e) {
    if (const auto* text = dynamic_cast<const OdDbMText*>(&e)) texts << plain(text->contents());
    if (const auto* line = dynamic_cast<const OdDbText*>(&e)) texts << plain(line->textString());
  });
  return texts;
}

// In any order: a second line may have been drawn first.
bool says(QString label, const QStringList& texts) {
  // Each text found is cut out of the label, and in the end nothing may be left. The label
  // "10+0.1" fits the texts "+0.1" and "10" in this order too, but "10" alone would leave "+0.1"
  // and fail.
  for (const QString& text : texts) {
    const int at = label.indexOf(text);
    if (at < 0) return false;
    label.remove(at, text.size());
  }
  return label.isEmpty();
}

TEST(RealDimensions, SayWhatTheirOwnProgramDrew) {
  REQUIRE_SAMPLE(folder, "dwg");
  struct Share {
    int all = 0, right = 0;
  };
  QMap<QString, Share> kinds;
  QStringList wrong;
  for (const QFileInfo& file : QDir(folder).entryInfoList({"*.dwg"})) {
    const Imported host(file.filePath());
    // The file is read twice, by the importer and by the kit. Handles are the same in both, so
    // they join a label with its picture.
    QMap<RObject::Handle, QString> labels;
    for (RObject::Id block : host.document.queryAllBlocks())
      for (RObject::Id id : host.document.queryBlockEntities(block))
        if (const auto* d =
                dynamic_cast<const RDimensionEntity*>(host.document.queryEntityDirect(id)))
          labels[d->getHandle()] = d->getData().getMeasurement();
    if (labels.isEmpty()) continue;

    const OdDbDatabasePtr drawing = odNew<OdDbDatabase>();
    drawing->readFile(RDwgServices::init()->createFile(file.filePath()), false);
    for (const OdDbObjectId id : drawing->allObjects()) {
      const auto* dimension = id.get<OdDbDimension>();
      const auto label = labels.constFind(RObject::Handle(id.handle()));
      const QStringList texts = dimension ? textsOf(*dimension) : QStringList();
      // Objects that are no dimensions have no texts and drop out here, so dimension is not null
      // below. Dimensions without texts in their picture, or without a counterpart in the host,
      // are not judged.
      if (texts.isEmpty() || label == labels.constEnd()) continue;
      Share& share = kinds[dimension->isA()->name()];
      ++share.all;
      if (says(plain(*label), texts))
        ++share.right;
      else
        wrong << file.fileName() + ' ' + id.handleText() + ": " + *label + ", not " +
                     texts.join('|');
    }
  }
  // The shares are printed even if the test passes, which shows how many dimensions of each kind
  // were compared.
  for (auto k = kinds.cbegin(); k != kinds.cend(); ++k)
    std::printf("%-28s %d of %d\n", qPrintable(k.key()), k->right, k->all);
  EXPECT_TRUE(wrong.isEmpty()) << qPrintable(wrong.join('\n'));
  // Without this a folder with no usable drawings would pass, since nothing could be wrong.
  EXPECT_GE(kinds.size(), 6);
}

// Its header has nothing of them.
TEST(RealDimensions, GiveTheDocumentTheirLook) {
  REQUIRE_SAMPLE(path, "dwg/r2004-hatches.dwg");
  const Imported host(path);
  const auto known = [&](KV::KnownVariable v) {
    return host.document.getKnownVariable(v).toDouble();
  };
  // Sizes count only together with the overall scale, so the product is checked and not how it is
  // split between the two variables.
  EXPECT_NEAR(known(KV::DIMTXT) * known(KV::DIMSCALE), 4.426, 1e-3);
  EXPECT_NEAR(known(KV::DIMASZ) * known(KV::DIMSCALE), 6, 1e-9);
  EXPECT_EQ(known(KV::DIMTSZ), known(KV::DIMASZ));  // strokes
  EXPECT_EQ(host.document.getDimensionFont(), "Arial");
  EXPECT_EQ(host.document.queryAllBlocks().size(), 8u);  // and 94 were pictures of them
}

}  // namespace
