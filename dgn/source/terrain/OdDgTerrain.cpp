/*
 * Keeps the members of a terrain in step with the XAttributes that hold them in a file. Loading
 * fills the transformation, the control's handle and the options from the XAttributes and takes a
 * snapshot; before the record is written a second snapshot is compared with it, and XAttributes
 * are replaced only where the two differ. Points of the surface go through transformation_ into
 * UORs and then through the unit factor into working units, in which extents and transforms are
 * given. The control element holds the vertices and gets a copy of the transformation.
 */
#include "dgn/source/terrain/OdDgTerrain.h"

#include <algorithm>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/OdDgExtendedKinds.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/terrain/OdDgTerrainText.h"
#include "dgn/source/text/OdDgTextStyleUnit.h"
#include "dgn/source/xattributes/OdDgTerrainXAttributes.h"
#include "dgn/source/xattributes/OdDgTextStyleDataXAttribute.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgTerrain)

using Settings = OdDgTerrainGraphicsSettingsXAttribute;
using Transformation = OdDgTerrainTransformationXAttribute;
using ControlReference = OdDgTerrainControlReferenceXAttribute;
using DisplayStyle = OdDgTerrainDisplayStyleXAttribute;

void registerDgTerrains() {
  registerDgTerrainOptions();
  registerDgElement<OdDgTerrain>("OdDgTerrain");
  registerDgElement<OdDgTerrainControlElement>("OdDgTerrainControlElement");
  registerDgExtendedKind<OdDgTerrainControlElement>(kDgTerrainControlType);
  registerDgExtendedKind<OdDgTerrain>(kDgTerrainType);
  // Real terrains have other extended types as well.
  registerDgExtendedKind<OdDgTerrain>({OdDgTerrainControlReferenceXAttribute::kHandlerId,
                                       OdDgTerrainTransformationXAttribute::kHandlerId});
}

// Answers 0 for an XAttribute of another class. As types count from 1, getOptions turns that 0
// into null, and prepareRecordOwn takes it as the mark of settings to be carried along unread.
static uint32_t optionsTypeOf(const OdDgXAttribute& x) {
  return x.isKindOf(Settings::rxClass())
             ? OdDgTerrainOptions::typeOf(static_cast<const Settings&>(x))
             : 0;
}

// Slot i holds the options of type i + 1. Both forms of getOptions rely on this, and the template
// one casts without a check.
OdDgTerrain::OdDgTerrain() {
  header_.display.properties |= DisplayBlock::k3d;
  for (uint32_t i = 0; i < options_.size(); ++i) options_[i] = createTerrainOptions(i + 1);
}

OdDgTerrainOptionsPtr OdDgTerrain::getOptions(uint32_t type) const {
  return type >= 1 && type <= options_.size() ? options_[type - 1] : nullptr;
}

// Copies into the object that the terrain already has, so pointers and references from getOptions
// go on showing the current options.
void OdDgTerrain::setOptions(const OdDgTerrainOptions* options) {
  prepareWrite();
  if (options) getOptions(options->getType())->copyFrom(options);
}

OdDgElementId OdDgTerrain::getTerrainControlElementId() const {
  return control_ && database() ? database()->getElementId(control_) : OdDgElementId();
}

OdDgTerrainControlElementPtr OdDgTerrain::openControl(OdDgOpenMode mode) const {
  return getTerrainControlElementId().open<OdDgTerrainControlElement>(mode);
}

// The kind is checked before prepareWrite, so a wrong element throws while this terrain is still
// unchanged. A null id detaches the control. The control also takes the id of this terrain, which
// is why the terrain should be in its model first.
void OdDgTerrain::setTerrainControlElementId(OdDgElementId id) {
  const auto control = id.open<OdDgTerrainControlElement>(kOdDgForWrite);
  if (!id.isNull() && !control) throw OdError(eNotThatKindOfClass);
  prepareWrite();
  control_ = id.getHandle();
  if (!control) return;
  control->storeTransformation(transformation_);
  control->terrain_ = elementId();
}

// --- geometry

// One that has no place yet measures in the active model.
static OdDgModelPtr modelOf(const OdDgTerrain& terrain) {
  const OdDgModelPtr model = odDgModelOf(terrain);
  if (model || !terrain.database()) return model;
  return terrain.database()->getActiveModelId().open<OdDgModel>();
}

double OdDgTerrain::getTextStyleUnit() const {
  const OdDgModelPtr model = modelOf(*this);
  return model ? odDgTextStyleUnit(*model) : 1;
}

// isnormal turns away zero, infinity, NaN and denormals, so that transformByOwn can divide by the
// result. Each of them gives 1.
double OdDgTerrain::getUnitFactor() const {
  const OdDgModelPtr model = modelOf(*this);
  const double factor = model ? model->convertUORsToWorkingUnits(1) : 1;
  return std::isnormal(factor) ? factor : 1;
}

// The right-hand matrix acts first: from the surface into UORs, then into working units.
OdGeMatrix3d OdDgTerrain::getPlacement() const {
  return OdGeMatrix3d::scaling(OdGeScale3d(getUnitFactor())) * transformation_;
}

// Each vertex is placed by itself, as a turned box around the untransformed points would come out
// too large. The caller's extents stay untouched when there are no vertices.
OdResult OdDgTerrain::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  const OdDgTerrainControlElementPtr control = openControl();
  if (!control || control->getVertexArray().isEmpty()) return eInvalidExtents;
  const OdGeMatrix3d placement = getPlacement();
  extents = {};
  for (const OdGePoint3d& p : control->getVertexArray()) extents.addPoint(placement * p);
  return eOk;
}

OdResult OdDgTerrain::transformByOwn(const OdGeMatrix3d& m) {
  const OdDgTerrainControlElementPtr control = openControl();
  if (!control) return eOk;
  // The matrix m works in working units but transformation_ ends in UORs, so m is wrapped in the
  // unit factor and its inverse; the new placement is then m times the old one. With a factor of
  // 0.001, a move by 2 working units adds 2000 UORs.
  transformation_ = OdGeMatrix3d::scaling(OdGeScale3d(1 / getUnitFactor())) * m * getPlacement();
  // A copy shows the surface of its original, and leaves that where it is.
  const OdDgElementId original = control->getTerrainId();
  // A control that names no terrain is treated as this one's own.
  if (isDatabaseResident() && (original.isNull() || original == elementId()))
    openControl(kOdDgForWrite)->storeTransformation(transformation_);
  return eOk;
}

// Only the contour intervals are scaled here: a factor of 2 turns an interval of 5 into 10, and
// the distance between labels doubles too. The cast needs both types to be contour options.
void OdDgTerrain::scaleOwn(double factor) {
  for (const auto type : {OdDgTerrainOptions::kMinorContour, OdDgTerrainOptions::kMajorContour}) {
    auto& contours = static_cast<OdDgTerrainContourOptions&>(*getOptions(type));
    contours.setInterval(contours.getInterval() * factor);
    contours.setTextInterval(contours.getTextInterval() * factor);
  }
}

// --- the record and the XAttributes

void OdDgTerrain::fields(OdDgFiler& f) {
  // The order of the calls is the order in the record. The transformation, control and options are
  // not here, since XAttributes carry them.
  f.u64(reserved_);
  f.real(timeStamp_);
}

void OdDgTerrain::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgGraphicsElement::copySymbologyTo(v);
  v.element(control_);
  for (const OdDgTerrainOptionsPtr& options : options_) {
    options->references(v);
    const auto marks = dynamic_cast<const OdDgTerrainMarkOptions*>(options.get());
    // A cell counts only for marks that are switched on and show one, and finding it by name takes
    // a database.
    if (!marks || !marks->getOnFlag() || marks->getDisplayMode() != marks->kCell || !database())
      continue;
    // The options keep the cell's name and no handle, so this local exists just to be visited and
    // nothing is written back from it.
    uint64_t cell =
        database()->getSharedCellDefinitionTable()->getAt(marks->getCellName()).getHandle();
    v.element(cell);  // the name leads to its copy
  }
}

// A missing transformation leaves the member as it was, while a missing control reference or
// display style resets its member to 0. Settings of an unknown type are passed over here and
// survive as XAttributes.
void OdDgTerrain::attachedDataLoaded() {
  if (const auto x = findXAttribute<Transformation>()) transformation_ = x->getTransformation();
  const auto control = findXAttribute<ControlReference>();
  control_ = control ? control->getControlElementId() : 0;
  for (const OdDgXAttributePtr& x : getXAttributes(Settings::kHandlerId))
    if (const OdDgTerrainOptionsPtr options = getOptions(optionsTypeOf(*x)))
      options->load(static_cast<const Settings&>(*x));
  // The display style has an XAttribute of its own, so it is put into the triangle options after
  // their settings are loaded.
  const auto style = findXAttribute<DisplayStyle>();
  getOptions<OdDgTerrainOptionsTriangles>().setDisplayStyleEntryId(style ? style->getDisplayStyle()
                                                                         : 0);
  // Must come last: whatever is loaded after this would look like a change when the record is
  // prepared.
  stored_ = snapshot();
}

std::vector<OdDgXAttributePtr> OdDgTerrain::makeXAttributes() const {
  std::vector<OdDgXAttributePtr> made;
  if (control_) {
    const auto control = ControlReference::createObject();
    control->setControlElementId(control_);
    control->setXAttributeId(1);
    made.push_back(control);
  }
  const size_t firstSettings = made.size();
  // The options are placed by XAttribute id, which may differ from the order of types. With a
  // control in front, id 3 lands at index 1 + 3 - 1 = 3. The ids have to be 1 up to the number of
  // options, each once, or a slot stays null.
  made.resize(firstSettings + options_.size());
  for (const OdDgTerrainOptionsPtr& options : options_)
    made[firstSettings + options->getXAttributeId() - 1] = options->store();
  const auto transformation = Transformation::createObject();
  transformation->setTransformation(transformation_);
  transformation->setXAttributeId(1);
  made.push_back(transformation);
  // No entry is written for 0, which is what loading makes of a missing one.
  if (const uint32_t entryId = getOptions<OdDgTerrainOptionsTriangles>().getDisplayStyleEntryId()) {
    const auto style = DisplayStyle::createObject();
    style->setDisplayStyle(entryId);
    made.push_back(style);
  }
  return made;
}

// What the members say, and what the XAttributes say that refer to something.
OdDgTerrain::Snapshot OdDgTerrain::snapshot() const {
  Snapshot bytes;
  // Settings are kept apart so that prepareRecordOwn can tell a moved terrain from one with new
  // options.
  const auto add = [&bytes](uint32_t handlerId, const OdBinaryData& payload) {
    (handlerId == Settings::kHandlerId ? bytes.settings : bytes.others).push_back(payload);
  };
  for (const OdDgXAttributePtr& x : makeXAttributes()) add(x->getHandlerId(), x->getPayload());
  if (!xAttributes()) return bytes;
  // The attached bytes are added to the made ones, so a change made directly in these XAttributes
  // is noticed even when the members stay the same.
  for (const XAttributeSetEntry& e : xAttributes()->entries())
    if (e.handlerId == Settings::kHandlerId || e.handlerId == ControlReference::kHandlerId)
      add(e.handlerId, e.payload);
  return bytes;
}

// Other programs look for the styles of the labels here.
void OdDgTerrain::storeTextStyles() {
  // Clearing first keeps repeated writes from piling up entries. Each new entry takes the
  // XAttribute id of the options it belongs to. A database is needed here, and the caller checks
  // for it.
  removeXAttributes(OdDgTextStyleDataXAttribute::kHandlerId);
  const auto store = [this](const auto& options) {
    const auto data = OdDgTextStyleDataXAttribute::createObject();
    data->setXAttributeId(options.getXAttributeId());
    data->setFromTextStyle(odDgTerrainTextStyle(*database(), options.getTextStyleEntryId()));
    addXAttribute(data);
  };
  store(getOptions<OdDgTerrainOptionsMinorContour>());
  store(getOptions<OdDgTerrainOptionsMajorContour>());
  store(getOptions<OdDgTerrainOptionsTriangleVertices>());
  store(getOptions<OdDgTerrainOptionsSourceVertices>());
  store(getOptions<OdDgTerrainOptionsLowPoints>());
  store(getOptions<OdDgTerrainOptionsHighPoints>());
}

// Does nothing while the snapshots agree, which keeps the bytes of an unchanged terrain. Otherwise
// the transformation, control reference and display style are replaced, and the settings only if
// they differ themselves.
void OdDgTerrain::prepareRecordOwn(OdDgFiler::Kind) {
  const Snapshot now = snapshot();
  // The settings in files say more than we know, so they stay when the terrain is only moved.
  const bool hasNewSettings = now.settings != stored_.settings;
  if (!hasNewSettings && now.others == stored_.others) return;
  for (uint32_t handlerId :
       {Transformation::kHandlerId, ControlReference::kHandlerId, DisplayStyle::kHandlerId})
    removeXAttributes(handlerId);
  odDgEnsureExtendedType(*this, kDgTerrainType);
  std::vector<OdDgXAttributePtr> former;
  if (hasNewSettings) {
    // Fetched before the removal, since those of unknown type are put back at the end.
    former = getXAttributes(Settings::kHandlerId);
    removeXAttributes(Settings::kHandlerId);
    if (database()) storeTextStyles();
  }
  const uint64_t material = getOptions<OdDgTerrainOptionsTriangles>().getMaterialId();
  // Handles have 64 bits here, but the limit for storing is 4294967295. Writing goes on after the
  // warning.
  if (database() && std::max(control_, material) > UINT32_MAX)
    database()->getHostAppServices().warning(
        "A terrain loses its surface or its material: their numbers are too large to be stored");
  // makeXAttributes makes settings in any case; unless they are new they are dropped here, because
  // the former ones are still attached.
  for (const OdDgXAttributePtr& x : makeXAttributes())
    if (hasNewSettings || x->getHandlerId() != Settings::kHandlerId) addXAttribute(x);
  for (const OdDgXAttributePtr& x : former) {
    // Settings of a known type have just been written anew from the options.
    if (optionsTypeOf(*x)) continue;
    x->setXAttributeId(0);  // of a part that we don't know: behind the others
    addXAttribute(x);
  }
  // Taken again from what is now attached, so that a second call without changes returns early.
  stored_ = snapshot();
}
