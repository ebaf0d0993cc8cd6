/*
 * Keeps the settings, the document and the units of an embedded document's frame. Settings live in
 * a linkage: getters read it or fall back on defaults, and setters go through changeSettings,
 * which puts it back. The document is loaded into handler_ when it is first asked for.
 * storeDocument writes it to the element, at once from setOleData, or before the next record once
 * setOleDataChanged has marked it. Sizes in the linkage have units of their own, and unitsFactor_,
 * which follows the model and any scaling, converts them.
 */
#include "dgn/source/ole/OdDgOle2Frame.h"

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"

ODRX_DEFINE(OdDgOle2Frame)
ODRX_DEFINE(OdDgOle2Frame2d)
ODRX_DEFINE(OdDgOle2Frame3d)

void registerDgOleFrames() {
  OdRxClass::registerClass<OdDgOle2Frame>("OdDgOle2Frame");
  registerDgElement<OdDgOle2Frame2d>("OdDgOle2Frame2d");
  registerDgElement<OdDgOle2Frame3d>("OdDgOle2Frame3d");
}

namespace {

constexpr uint32_t kStoreType = 0x4F6C6520, kStoreSubType = 0x4F6C6553;  // "Ole ", "OleS"
constexpr int kWorldBit = 5, kScreenBoxBit = 6;
constexpr double kObjectUnitsPerMetre = 100000;

OdSmartPtr<OdDgOleLinkage> firstSettings() {
  const auto linkage = odNew<OdDgOleLinkage>();
  linkage->setFirstProperty(0);
  linkage->setFlags(0);
  return linkage;
}

double unitsPerMasterUnit(const OdDgModel& model) {
  const OdDgModelUnitDescription unit = model.getMasterUnit();
  // A numerator of 1000 and a denominator of 1 give 100000 / 1000 * 1 = 100. A zero in either
  // gives infinity, zero or NaN, and 1 is used instead, because sizes are divided by this factor.
  const double units = kObjectUnitsPerMetre / unit.numerator * unit.denominator;
  return std::isnormal(units) && units > 0 ? units : 1;
}

}  // namespace

// --- settings

OdSmartPtr<const OdDgOleLinkage> OdDgOle2Frame::settings() const {
  if (const auto linkage = peekLinkage<OdDgOleLinkage>()) return linkage;
  // Reading the settings of a frame without a linkage doesn't add one to it.
  return firstSettings().get();
}

void OdDgOle2Frame::changeSettings(const std::function<void(OdDgOleLinkage&)>& change) {
  prepareWrite();
  auto linkage = findLinkage<OdDgOleLinkage>();
  if (!linkage) linkage = firstSettings();
  change(*linkage);
  replaceLinkage(linkage.get());
}

uint32_t OdDgOle2Frame::getFrameKind() const { return settings()->getFirstProperty(); }

void OdDgOle2Frame::setFrameKind(uint32_t kind) {
  changeSettings([kind](OdDgOleLinkage& l) { l.setFirstProperty(kind); });
}

uint32_t OdDgOle2Frame::getHandlerDisplayMode() const { return settings()->getDrawAspect(); }

void OdDgOle2Frame::setHandlerDisplayMode(uint32_t mode) {
  changeSettings([mode](OdDgOleLinkage& l) { l.setDrawAspect(mode); });
  // A handler that is already loaded has its own copy of the mode, which must follow the linkage.
  if (handler_) handler_->displayMode = mode;
}

bool OdDgOle2Frame::getFlag(int bit) const { return settings()->getFlags() >> bit & 1; }

void OdDgOle2Frame::setFlag(int bit, bool on) {
  const uint32_t mask = 1u << bit;
  changeSettings(
      [=](OdDgOleLinkage& l) { l.setFlags(on ? l.getFlags() | mask : l.getFlags() & ~mask); });
}

OdDgOle2Frame::ScreenAlignment OdDgOle2Frame::getScreenAlignment() const {
  // The world bit wins when both bits are set. With neither, as in new settings, the frame is
  // screen centered.
  if (getFlag(kWorldBit)) return kAlignWorld;
  return getFlag(kScreenBoxBit) ? kAlignScreenBox : kAlignScreenCentered;
}

void OdDgOle2Frame::setScreenAlignment(ScreenAlignment alignment) {
  prepareWrite();
  if (alignment < kAlignWorld || alignment > kAlignScreenBox) return;
  setFlag(kWorldBit, alignment == kAlignWorld);
  setFlag(kScreenBoxBit, alignment == kAlignScreenBox);
}

double OdDgOle2Frame::getObjectWidth() const {
  // A stored 0 counts as 1, so that the size is never zero: getWidthScale divides by it.
  return std::max(settings()->getWidth(), 1u) / unitsFactor_;
}

double OdDgOle2Frame::getObjectHeight() const {
  return std::max(settings()->getHeight(), 1u) / unitsFactor_;
}

void OdDgOle2Frame::setObjectSize(void (OdDgOleLinkage::*set)(const uint32_t&), double size) {
  prepareWrite();
  // Written this way round, the test turns away NaN as well as negative sizes.
  if (!(size >= 0)) return;
  constexpr double kRoundingError = 1e-6;
  // The cast below cuts off decimals, so a product just under a whole number would lose a unit:
  // 0.29 * 100 comes out as 28.999999999999996, and is stored as 29 thanks to the small addition.
  // The clamp keeps the cast within its range.
  const double stored = std::clamp(size * unitsFactor_ + kRoundingError, 1.0, double(UINT32_MAX));
  changeSettings([=](OdDgOleLinkage& l) { (l.*set)(uint32_t(stored)); });
}

void OdDgOle2Frame::setObjectWidth(double width) {
  setObjectSize(&OdDgOleLinkage::setWidth, width);
}

void OdDgOle2Frame::setObjectHeight(double height) {
  setObjectSize(&OdDgOleLinkage::setHeight, height);
}

// --- the document

OdOleItemHandlerPtr OdDgOle2Frame::getItemHandler() const {
  // Callers share this one handler. What they change in its document is stored only after
  // setOleDataChanged(true).
  if (handler_) return handler_;
  std::vector<uint8_t> stored = getDgnStoreData(*this);
  if (stored.empty()) return nullptr;
  handler_ = odNew<OdOleItemHandler>();
  handler_->document = std::move(stored);
  handler_->displayMode = getHandlerDisplayMode();
  return handler_;
}

OdOleItemHandlerPtr OdDgOle2Frame::getItemHandlerForWrite() {
  prepareWrite();
  return getItemHandler();
}

uint32_t OdDgOle2Frame::getOleDataSize() const {
  const OdOleItemHandlerPtr handler = getItemHandler();
  return handler ? uint32_t(handler->document.size()) : 0;
}

void OdDgOle2Frame::getOleData(OdStreamBuf& into) const {
  // getOleDataSize has loaded handler_ by now, and a size above 0 means that it isn't null.
  if (const uint32_t size = getOleDataSize()) into.putBytes(handler_->document.data(), size);
}

void OdDgOle2Frame::setOleData(uint32_t size, OdStreamBuf& from) {
  // Tested before anything is changed, so that a short stream leaves the frame as it was.
  if (size > from.length() - from.tell()) throw OdError(eEndOfFile);
  changeSettings([](OdDgOleLinkage&) {});  // files tell a frame by its linkage
  if (!handler_) handler_ = odNew<OdOleItemHandler>();
  handler_->displayMode = getHandlerDisplayMode();
  handler_->document.resize(size);
  if (size) from.getBytes(handler_->document.data(), size);
  storeDocument();
}

void OdDgOle2Frame::setOleDataChanged(bool changed) {
  prepareWrite();
  isDocumentChanged_ = changed;
}

void OdDgOle2Frame::storeDocument() {
  isDocumentChanged_ = false;
  if (!handler_ || handler_->document.empty()) return;
  // The frame shape is made sure of before the document is stored, so that the frame's size is
  // kept among the components too.
  addMissingShape();
  storeDgnStoreData(*this, handler_->document, kStoreType, kStoreSubType);
}

void OdDgOle2Frame::prepareRecordOwn(OdDgFiler::Kind kind) {
  // This has to come before the cell prepares its record, since storing can add components.
  if (isDocumentChanged_) storeDocument();
  OdDgCellHeader::prepareRecordOwn(kind);
}

// --- as an element

void OdDgOle2Frame::fields(OdDgFiler& f) {
  OdDgCellHeader::fields(f);
  // Other records don't carry the factor. There it comes from the model, or from copyFrom and
  // convertTo.
  if (f.filerKind() == f.kWblockClone) f.real(unitsFactor_);
}

// A new frame keeps its sizes. Those of files come in UORs, and are scaled with their model.
void OdDgOle2Frame::onOwnerChanged(OdDgElement& owner) {
  OdDgCellHeader::onOwnerChanged(owner);
  const auto model = OdDgModel::cast(&owner);
  if (!model || model->getWorkingUnit() == OdDgModelUnitKind::kUors) return;
  // The old factor is needed below to turn the stored sizes back into lengths. With 1 before and
  // 100 now, a stored width of 5 is the length 5 and becomes 500.
  const double before = std::exchange(
      unitsFactor_, is3dForm() ? model->getUORsPerWorkingUnit() : unitsPerMasterUnit(*model));
  if (before == unitsFactor_) return;
  const auto settings = this->settings();
  setObjectWidth(settings->getWidth() / before);
  setObjectHeight(settings->getHeight() / before);
}

void OdDgOle2Frame::scaleOwn(double factor) {
  OdDgCellHeader::scaleOwn(factor);
  if (is3dForm()) {
    // The stored sizes stay and the factor gives way: 1000 units at 100 are 10 long, and after
    // scaling by 2 they are 1000 / 50 = 20.
    if (factor > 0) unitsFactor_ /= factor;
  } else if (const OdDgModelPtr model = odDgModelOf(*this)) {
    unitsFactor_ = unitsPerMasterUnit(*model);
  }
}

void OdDgOle2Frame::copyFrom(const OdRxObject* source) {
  OdDgCellHeader::copyFrom(source);
  unitsFactor_ = static_cast<const OdDgOle2Frame*>(source)->unitsFactor_;
}

OdDgElementPtr OdDgOle2Frame::convertTo(bool is3d) const {
  // Past the cell's own conversion, which would drop the document.
  const OdDgElementPtr cell = OdDgGraphicsElement::convertTo(is3d);
  // The element has the wanted form already, so there is nothing to rebuild.
  if (cell == this) return cell;
  OdByteWriter record;
  cell->writeToFiler(record, OdDgFiler::kCopy);
  const OdDgOle2FramePtr frame = odNewInForm<OdDgOle2Frame>(is3d);
  frame->setDatabase(database());
  frame->readFromFiler(OdByteReader(record.bytes), OdDgFiler::kCopy, database());
  if (xAttributes()) frame->loadXAttributes(*xAttributes());
  cell->components()->copyTo(*frame->components());
  // The kCopy record leaves the factor out, and without it the sizes would be read at a factor of
  // 1.
  frame->unitsFactor_ = unitsFactor_;
  return frame;
}
