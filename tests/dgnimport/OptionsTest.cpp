// One design, imported without and with each option: every one of them changes what arrives.
#include <QDir>
#include <functional>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgnimport/DgnProperties.h"
#include "kit/database/OdDbDimAssoc.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "tests/dgn/symbology/LineStyles.h"
#include "tests/dgnimport/DimensionImport.h"

namespace {

using namespace TD_DGN_IMPORT;

// The constructor fills one design with something for the options to act on. importWith() then
// imports it with a single setting changed and tells the result as text, and the test compares how
// often a word occurs with and without that setting. A new option needs an element here that
// reacts to it.
class Options : public DimensionImport {
 protected:
  Options() {
    addLevel("Unused");
    addLine({}, {9, 9, 0})->setElementClass(OdDgGraphicsElement::kConstruction);
    addLine({}, {8, 8, 0})->setInvisibleOverridable(true);
    design->forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [](OdDgViewGroup& group) {
      group.forEachView(kOdDgForWrite, [](OdDgView& view) {
        // Constructions are hidden in the view with index 2 alone, so the construction line turns
        // invisible when "ImportViewIndex" picks that view, which adds an "AcDbLine 0" to the
        // text.
        view.setShowConstructionsFlag(view.getIndex() != 2);
      });
    });
    addClosedElements<OdDgEllipse2d, OdDgShape2d, OdDgBSplineCurve2d>();
    addClosedElements<OdDgEllipse3d, OdDgShape3d, OdDgBSplineCurve3d>();
    addTextNode();
    addMeasuredLine();
    addOtherModels();
  }

  template <class Ellipse, class Shape, class Spline>
  void addClosedElements() {
    const auto ellipse = add<Ellipse>();
    ellipse->setPrimaryAxis(3);
    ellipse->setSecondaryAxis(2);
    // All points lie at z 0, because a region can only be made of a planar outline. The shape
    // takes them as corners, the spline as control points.
    const OdGePoint3dArray five{{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {2, 5, 0}, {0, 3, 0}};
    add<Shape>(five);
    add<Spline>()->setNurbsData(3, false, true, five, {}, {});
  }
  // In the resource font that every program has.
  void addTextNode() {
    const auto node = add<OdDgTextNode3d>();
    const auto text = odNew<OdDgText3d>();
    text->setLevelEntryId(kDgDefaultLevel);
    text->setHeightMultiplier(1);
    text->setLengthMultiplier(1);
    text->setText("No.   !");
    // The field starts at character 4, counted from 1, and is 3 long: in "No.   !" these are the
    // blanks before the exclamation mark. Left unconverted they arrive as "No.___!".
    text->addEnterDataField({4, 3, 0});
    node->add(text);
  }
  // In a line style of a resource file.
  void addMeasuredLine() {
    const auto hedge = OdDgLineStyleTableRecord::createObject();
    hedge->setName("Hedge");
    design->getLineStyleTable(kOdDgForWrite)->add(hedge);
    // The destructor closes the file at the end of this method, so its bytes are written before an
    // import reads them.
    QFile file(folder.filePath("garden.rsc"));
    file.open(QIODevice::WriteOnly);
    file.write(resourceFile(10));
    const auto line = addLine({}, {40, 0, 0});
    line->setLineStyleEntryId(hedge->getEntryId());
    // Index 3 is red, which arrives as c2ff0000 once indices become true colors. Weight 9 below is
    // the one that the test maps to 50.
    line->setColorIndex(3);
    line->setLineWeight(9);

    const OdDgDimensionPtr size = dimension(OdDgDimension::kSizeArrow, {{0, 0, 0}, {40, 0, 0}}, 10);
    // The association names the line by its handle, so the line must be in the model before. It
    // arrives as the "tie" that breaking associations takes away.
    const auto start = odNew<OdDgLinearAssociation>();
    start->setElementId(line->elementId().getHandle());
    start->divisor = 1;
    const auto tie = odNew<OdDgDepLinkageAssocPointI>();
    tie->appendRoot({start, 0, 0});
    size->addLinkage(tie.get());
    model->addElement(size);
  }
  // A sheet, and a model that the first one shows.
  void addOtherModels() {
    const auto sheet = OdDgSheetModel::createObject();
    sheet->setName("Plan");
    design->getModelTable()->add(sheet, true);
    // Without a file name the attachment means a model of this same design. It may come before
    // "Detail" exists, as the name is looked up on import.
    const auto attachment = OdDgReferenceAttachmentHeader::createObject();
    attachment->setModelName("Detail");
    model->addElement(attachment);
    const auto detail = OdDgModel::createObject();
    detail->setName("Detail");
    design->getModelTable()->add(detail, true);
  }

  // All that has arrived, as far as any option has a say.
  OdString importWith(const std::function<void(OdRxDictionary&)>& option) {
    // A new importer for each call keeps the setting of one case out of the next.
    importer = createDgnImporter();
    const OdRxDictionaryPtr options = importer->properties();
    options->putAt("Services", &services);
    options->put("DgnPath", folder.filePath("design.dgn"));
    options->put("shxFontsPath", folder.filePath("fonts"));
    // The option comes after the usual settings so that it can replace them: the case "DgnPath"
    // names a file that was not written, and the result is "nothing".
    option(*options);
    if (importer->import() != OdImporter::kSuccess) return "nothing";
    drawing = options->getAt("Database");
    QStringList told = QDir(folder.filePath("other fonts")).entryList(QDir::Files);
    for (OdDbObjectId id : drawing->allObjects()) {
      if (const auto* record = id.get<OdDbSymbolTableRecord>()) told << record->getName();
      if (const auto* text = id.get<OdDbMText>()) told << text->contents();
      if (id.get<OdDbDimAssoc>()) told << "tie";
      // An entity becomes its class, visibility, color in hexadecimal and line weight. A red
      // invisible line of weight 50 would read "AcDbLine 0 c2ff0000 50", so a case can search for
      // any piece of it.
      if (const auto* e = id.get<OdDbEntity>())
        told << e->isA()->name() +
                    odFormat(" %d %x %d", e->isVisible(), e->color().value(), e->lineWeight());
    }
    return told.join('\n');
  }
};

template <class T>
std::function<void(OdRxDictionary&, const char*)> value(T given) {
  return [given](OdRxDictionary& options, const char* name) { options.put(name, given); };
}

TEST_F(Options, EachChangesWhatArrives) {
  design->writeFile(folder.filePath("design.dgn"));
  const OdArray<OdString> garden{folder.filePath("garden.rsc")};
  const auto gardenServices = odNew<OdDgHostAppServices>();
  gardenServices->setSymbolResourceFiles(QStringList{garden.first()});
  const OdDbDatabasePtr given = OdDbDatabase::create();
  given->recordNamed(OdDbFields::kLayers, "Mine");
  // The setter holds a plain pointer, so the smart pointers above have to live until the last case
  // has run.
  const auto object = [](OdRxObject* o) {
    return [o](OdRxDictionary& options, const char* name) { options.putAt(name, o); };
  };
  // The map is changed in place, as the importer already offers one under this name.
  const auto thinner = [](OdRxDictionary& options, const char* name) {
    OdSmartPtr<OdDgnImportLineWeightsMap>(options.getAt(name))->setLineWeightAt(9, 50);
  };

  const struct {
    const char* name;
    std::function<void(OdRxDictionary&, const char*)> set;
    const char* moreOf;  // or with a minus less of
  } cases[] = {{"DgnPath", value(folder.filePath("other.dgn")), "nothing"},
               {"Database", object(given), "Mine"},
               {"Services", object(nullptr), "nothing"},
               {"DgnServices", object(gardenServices), "Hedge"},
               {"MS_SYMBRSRC", value(garden), "Hedge"},
               {"ImportPaperSpaceModels", value(false), "-*Paper_Space"},
               {"XRefImportMode", value(int8_t(0)), "-Detail"},
               {"ExplodeTextNodes", value(true), "AcDbText"},
               {"RecomputeDimensionsAfterImport", value(true), "AcDbPoint"},
               {"DontImportInvisibleElements", value(true), "-AcDbLine 0"},
               {"ImportViewIndex", value(int8_t(2)), "AcDbLine 0"},
               {"2dEllipseImportMode", value(int8_t(1)), "AcDbRegion"},
               {"3dEllipseImportMode", value(int8_t(1)), "AcDbRegion"},
               {"2dShapeImportMode", value(int8_t(1)), "AcDbRegion"},
               {"3dShapeImportMode", value(int8_t(2)), "AcDbPolyFaceMesh"},
               {"2dClosedBSplineCurveImportMode", value(int8_t(1)), "AcDbRegion"},
               {"3dClosedBSplineCurveImportMode", value(int8_t(0)), "AcDbSpline"},
               {"BreakDimensionAssociation", value(true), "-tie"},
               {"LineWeightsMap", thinner, " 50"},
               {"ConvertDgnColorIndicesToTrueColors", value(true), "c2ff0000"},
               {"ConvertEmptyDataFieldsToSpaces", value(false), "No.___!"},
               {"EraseUnusedResources", value(true), "-Unused"},
               {"shxFontsPath", value(folder.filePath("other fonts")), "CHAR_FAST_FONT.shx"}};
  const OdString usual = importWith([](OdRxDictionary&) {});
  for (const auto& c : cases) {
    const OdString other = importWith([&c](OdRxDictionary& o) { c.set(o, c.name); });
    const bool less = *c.moreOf == '-';
    // Adding the bool skips a leading minus. For "-tie" the word is "tie"; if it occurs once
    // usually and not at all with the option, more is -1, and its negative 1 passes.
    const int more = other.count(c.moreOf + less) - usual.count(c.moreOf + less);
    EXPECT_GT(less ? -more : more, 0) << c.name << '\n' << other.toStdString();
  }
}

TEST_F(Options, TheActiveModelOrTheFirstBecomesModelSpace) {
  // "Detail" gets a single line, so model space holds just one kind of entity if the active model
  // goes there, and many if the first one does.
  const auto detail = design->getModelTable()->getAt("Detail").open<OdDgModel>(kOdDgForWrite);
  design->setActiveModelId(detail->elementId());
  addLine({}, {1, 0, 0}, detail);
  for (bool active : {true, false}) {
    importer->properties()->put("ImportActiveModelToModelSpace", active);
    // An import goes into the database it is given, so the second round would add to the drawing
    // of the first without this.
    importer->properties()->putAt("Database", nullptr);
    ASSERT_EQ(import(), OdImporter::kSuccess);
    EXPECT_EQ(kinds().size() == 1, active);
  }
}

TEST_F(Options, TheLineStyleImporterBringsOneStyleIntoADrawing) {
  LineStyles(*design).addFence(1);
  drawing = OdDbDatabase::create();
  const OdSmartPtr<OdDgnImportLineStyle> styles =
      importer->properties()->getAt("LineStyleImporter");
  const auto* fence =
      styles->importLineStyle(*design, *drawing, "Fence").get<OdDbLinetypeTableRecord>();
  ASSERT_TRUE(fence);
  EXPECT_EQ(fence->dashes().size(), 4u);
  // The second name fails because the call above has already brought "Fence" into the drawing; a
  // style that is there is not replaced.
  for (const char* unknownOrTaken : {"Unknown", "Fence"})
    EXPECT_TRUE(styles->importLineStyle(*design, *drawing, unknownOrTaken).isNull());
}

}  // namespace
