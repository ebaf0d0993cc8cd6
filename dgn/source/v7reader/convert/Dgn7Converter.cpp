/*
 * Walks the records of a V7 design and adds the elements made of them to the model or element that
 * holds them. convertDesign() prepares the database and settings, then convertRecordsInto() and
 * convertV7Record() call each other down through the components. Ids of added elements are kept in
 * elements_, and steps that need them wait in later_ until finish(). What fails in guard() is
 * counted in leftOut_, which finish() turns into warnings.
 */
#include "dgn/source/v7reader/convert/Dgn7Converter.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/v7reader/convert/Converters.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "kit/runtime/OdCounted.h"

namespace {

// Whether the design shows less without it. Others are settings, and data of programs.
bool isMissed(int type) {
  constexpr int kFirstOfPrograms = 40;
  // An unlisted type 39 is reported when it has no converter, type 40 isn't.
  return type < kFirstOfPrograms &&
         !odDgIsOneOf(type, {OdDgType::kGroupData, IsffType::kDigitizerSetup,
                             OdDgType::kDesignFileHeader, IsffType::kLevelSymbology});
}

// These belong to a design, and can't be components of an element.
bool needsDesign(int type) {
  return odDgIsOneOf(
      type, {IsffType::kCellLibraryHeader, OdDgType::kSharedCellDefinition, OdDgType::kGroupData,
             OdDgType::kApplicationData, OdDgType::kRasterAttachment});
}

bool hasThreeDimensions(OdDgDatabase& database, const CIsffDesign* design) {
  // A design without a header counts as 2D here, but convertDesign() refuses it before anything is
  // made.
  if (design) return design->getDesignHeader() && design->getDesignHeader()->is3D();
  const auto model = database.getActiveModelId().open<OdDgModel>();
  return model && model->is3d();
}

// Linkages have the highest bit of the number turned over, the list of names has not.
uint32_t lineStyleKey(uint32_t number) { return number & 0xFFFFFF; }

bool isSurface(const OdDgElement& e) {
  return e.getElementType() == OdDgType::kSurface || e.getElementType() == OdDgType::kSolid;
}

// Surfaces and solids are made of curves. Others that V7 designs keep in them lie beside them.
bool isValidSurfaceComponent(CRecHeader& r) {
  using namespace OdDgType;
  if (odDgIsOneOf(r.getType(), {kTextNode, kText, kSurface, kSolid, kCone})) return false;
  // A cell passes only if all its components do, at any depth: one text inside sends the whole
  // cell out of the surface.
  if (r.getType() == kCell)
    for (const auto& component : *r.getComponents())
      if (!isValidSurfaceComponent(*component)) return false;
  return true;
}

void addTo(OdDgElement& parent, OdDgElement* element) {
  OdDgDatabase& database = *parent.database();
  if (element->getElementType() == OdDgType::kSharedCellDefinition) {  // belongs to no model
    database.addNonModelElement(element);
  } else if (element->isKindOf(OdDgModel::rxClass())) {
    // Tested before the parent, since a model can arrive while the parent is a model too. Each new
    // model becomes the active one, which convertDesign() may take back at its end.
    database.getModelTable()->add(static_cast<OdDgModel*>(element));
    database.setActiveModelId(element->elementId());
  } else if (parent.isKindOf(OdDgModel::rxClass())) {
    static_cast<OdDgModel&>(parent).addElement(element);
  } else {
    parent.components()->append(element);
  }
}

}  // namespace

Dgn7Converter::Dgn7Converter(OdDgDatabase& database, CIsffDesign* design)
    : database_(database), design_(design), is3d_(hasThreeDimensions(database, design)) {}

void Dgn7Converter::warning(const OdString& text) const {
  database_.getHostAppServices().warning(text);
}

OdDgElementId Dgn7Converter::elementOf(const CRecHeader& record) const {
  // Records are found by their address, so they must stay in place as long as the converter is
  // used.
  const auto it = elements_.find(&record);
  return it == elements_.end() ? OdDgElementId() : it->second;
}

OdDgElementId Dgn7Converter::lookupMappedId(uint32_t associationId) const {
  const CRecHeader* const record =
      design_ && associationId ? design_->findByAssociationId(associationId) : nullptr;
  return record ? elementOf(*record) : OdDgElementId();
}

void Dgn7Converter::addLineStyleMapping(uint32_t number, const LineStyle& style) {
  // Storing and finding both drop the top 8 bits, so 0x80000005 and 5 share one entry. A number
  // that comes twice keeps the later style.
  lineStyles_[lineStyleKey(number)] = style;
}

const Dgn7Converter::LineStyle* Dgn7Converter::findLineStyle(uint32_t number) const {
  const auto it = lineStyles_.find(lineStyleKey(number));
  return it == lineStyles_.end() ? nullptr : &it->second;
}

void Dgn7Converter::countDamaged(const IsffCountsByType& elements) {
  // Uses the same names as guard(), so records that were damaged in reading and in converting add
  // up to one warning. Type 0 isn't counted.
  for (const auto& [type, count] : elements)
    if (type) leftOut_[OdString("damaged ") + isffNameOf(type)] += count;
}

void Dgn7Converter::convertDesign() {
  if (!design_ || !design_->getDesignHeader()) throw OdError(eInvalidInput);
  database_.initializeNewDatabase(is3d_);
  {
    const OdDgElementPtr model = database_.getActiveModelId().openElementOrThrow(kOdDgForWrite);
    if (!model->isKindOf(OdDgModel::rxClass())) throw OdError(eNotThatKindOfClass);
    convertDesignSettings(*this, static_cast<OdDgModel&>(*model));
    convertRecordsInto(*design_, *model);
    // Only a cell library shows its cells. What looks like one in a damaged design is none.
    if (!static_cast<OdDgModel&>(*model).graphicElements().empty())
      database_.setActiveModelId(model->elementId());
    else if (design_->lacksEnd)
      throw OdError("Nothing of the design is left", eInvalidInput);
  }
  countDamaged(design_->damaged);
  if (design_->lacksEnd) warning("The design lacks its end: it may have been cut short");
  if (design_->isCutOff())
    warning(odFormat("The design is damaged: its last %d kB can't be read",
                     int(design_->trailer.size() / 1024)));
  finish();
  // Comes last, because the records and the steps that finish() runs still measure in UORs.
  database_.setWorkingUnitKindForAllModels(kMasterUnits);
}

void Dgn7Converter::convertRecordsInto(const CIsffRecordsList& records, OdDgElement& parent) {
  // Such a parent has no place for components, so they are dropped without being counted.
  if (!parent.components() && !parent.isKindOf(OdDgModel::rxClass())) return;
  // Each record has its own guard, at each depth: a component that fails is lost alone, and its
  // parent and neighbours stay.
  for (const auto& record : records)
    guard(isffNameOf(record->getType()), [&] { convertV7Record(*record, parent); });
}

void Dgn7Converter::convertV7Record(CRecHeader& record, OdDgElement& parent) {
  if (!design_ && needsDesign(record.getType())) return;
  const ConvertV7Record convert = findV7Converter(record);
  if (!convert) {
    if (isMissed(record.getType())) ++leftOut_[isffNameOf(record.getType())];
    return;
  }
  const OdDgElementPtr element = convert(*this, record);
  // A converter that returns null has decided that there is nothing to add, so this isn't counted
  // as left out.
  if (!element) return;
  // The levels of references are none: they tell what the record is.
  auto* const displayed = dynamic_cast<CDispHeader*>(&record);
  const int type = element->getElementType();
  if (displayed && type != OdDgType::kReferenceAttachment && type != OdDgType::kRasterAttachment) {
    if (element->isKindOf(OdDgGraphicsElement::rxClass()))
      applyV7DisplayProperties(*displayed, static_cast<OdDgGraphicsElement&>(*element), parent);
    applyV7Linkages(*this, *displayed, *element);
  }
  OdDgElementPtr owner = &parent;
  // Climbs out of nested surfaces and solids: a text in a surface within a solid goes to the owner
  // of the solid.
  while (isSurface(*owner) && !isValidSurfaceComponent(record))
    owner = owner->ownerId().openElementOrThrow(kOdDgForWrite);
  // The element is added before its components are converted, because they use its database and
  // may climb through its owner.
  addTo(*owner, element);
  elements_[&record] = element->elementId();
  if (const CIsffRecordsList* components = record.getComponents())
    convertRecordsInto(*components, *element);
}

void Dgn7Converter::finish() {
  // The list is emptied before it is walked, so a step may call later() without disturbing the
  // loop; what it adds waits for another finish().
  for (const auto& step : std::exchange(later_, {})) guard("link(|s) between elements", step);
  // Has to follow the steps above, whose failures are counted here as well. Clearing the counts
  // afterwards keeps a second finish() from repeating them.
  for (const auto& [name, count] : leftOut_) warning(odCounted(count, name + " NOT imported"));
  leftOut_.clear();
}
