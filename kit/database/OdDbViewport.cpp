/*
 * Describes a window on a sheet: its frame, the view of the model in it and the mapping from one
 * to the other. The method fields handles the frame and, from 2000 on, hands the view to
 * viewFields. In older drawings the view travels as extended data: afterLoad has takeOldView move
 * it into the members, and xDataToSave builds it from them again. Both walk the values through
 * visitOldView, so they share one order.
 */
#include "kit/database/OdDbViewport.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbSymbolTable.h"

ODRX_DEFINE(OdDbViewport)

void OdDbViewport::setWidth(double width) {
  // Written as a negation so that NaN, which fails every comparison, is refused too.
  if (!(width >= 1e-50)) throw OdError(eInvalidInput);
  width_ = width;
}

void OdDbViewport::setHeight(double height) {
  if (!(height >= 1e-50)) throw OdError(eInvalidInput);
  height_ = height;
}

// Changes how much of the model is seen, not the frame: with a height of 10, a scale of 0.5 gives
// a view height of 20. A later setHeight keeps that view height and so changes the scale.
void OdDbViewport::setCustomScale(double scale) {
  if (!(scale > 1e-10)) throw OdError(eInvalidInput);
  viewHeight_ = height_ / scale;
}

void OdDbViewport::setNonRectClipEntityId(OdDbObjectId id) {
  clip_ = id;
  // The status bit follows the id, so a null id brings back the rectangular frame.
  status = id ? status | kNonRectClip : status & ~kNonRectClip;
}

OdGeMatrix3d OdDbViewport::modelToPaper() const {
  // The view's own axes: Z against the line of sight, X and Y turned by the twist.
  const OdGeMatrix3d toView = OdGeMatrix3d::rotation(twist_, OdGeVector3d::kZAxis) *
                              OdGeMatrix3d::worldToPlane(direction_) *
                              OdGeMatrix3d::translation(-target_.asVector());
  // The view center is measured in the view's axes, so it is subtracted after toView and before
  // scaling. Seen from above with target at the origin, scale 0.5, view center (2, 0) and center
  // (5, 5), the model's (4, 0) becomes (2, 0), then (1, 0), then (6, 5).
  const OdGeVector3d toCenter{-viewCenter_.x, -viewCenter_.y, 0};
  return OdGeMatrix3d::translation(center_.asVector()) *
         OdGeMatrix3d::scaling(OdGeScale3d(customScale())) * OdGeMatrix3d::translation(toCenter) *
         toView;
}

void OdDbViewport::fields(OdDbFields& f) {
  f.subclass("AcDbViewport");
  f.point(10, center_);
  f.real(40, width_);
  f.real(41, height_);
  if (f.dxf()) {
    // An order of 0 stands for off. Reading 0 turns the viewport off and leaves order_ at 1, so
    // that it has a valid order when turned on again; reading 3 turns it on with order_ 3. The
    // status read in viewFields comes later and wins.
    int order = isOn() ? order_ : 0;
    f.int16(68, order);
    setOn(order != 0);  // where the status doesn't say otherwise
    order_ = std::max(1, order);
    f.int16(69, number_);
  }
  // Some DXF files are newer than they say.
  if (f.since(OdDb::kR2000) || (f.dxf() && f.reading()))
    viewFields(f);
  else if (f.dwg())
    f.ref(0, entityHeader_, OdDbFields::kHardPointer);
}

// Only then are the layers that it names all there.
void OdDbViewport::afterLoad() {
  if (database()->originalVersion() < OdDb::kR2000) takeOldView();
}

// Hands each value to v by reference, so one visitor can fill the members and another can read
// them. Values packed in status are unpacked into integers first and packed again at the end. The
// order of the calls is the file's order and must stay.
template <class Visitor>
void OdDbViewport::visitOldView(Visitor&& v) {
  int version = 16, mode = status & 31, hidden = (status & kHidePlot) != 0;
  int fastZoom = (status & kFastZoom) != 0, snap = (status & kSnap) != 0,
      grid = (status & kGrid) != 0;
  int icon = (status & kUcsIconVisible ? 1 : 0) | (status & kUcsIconAtOrigin ? 2 : 0);
  int isometric = (status & kIsometricSnap) != 0, pair = 0;
  v(version);
  v(target_);
  // The visitors take points but not vectors, so the direction goes through as a point.
  OdGePoint3d direction = OdGePoint3d() + direction_;
  v(direction);
  direction_ = direction.asVector();
  for (double* d : {&twist_, &viewHeight_, &viewCenter_.x, &viewCenter_.y, &lensLength,
                    &frontClipDistance, &backClipDistance})
    v(*d);
  // The integers icon and pair are temporaries; icon carries two flags, so 3 means that the icon
  // is both visible and at the origin.
  for (int* i : {&mode, &circleSides, &fastZoom, &icon, &snap, &grid, &isometric, &pair}) v(*i);
  for (double* d : {&snapAngle, &snapBase.x, &snapBase.y, &snapIncrements.x, &snapIncrements.y,
                    &gridIncrements.x, &gridIncrements.y})
    v(*d);
  v(hidden);
  // The low twelve bits are rebuilt from the variables, and those above, kOff among them, are
  // kept. A visitor that changes nothing therefore leaves status as it was.
  status = (status & ~0xFFF) | (mode & 31) | (icon & 1 ? kUcsIconVisible : 0) |
           (icon & 2 ? kUcsIconAtOrigin : 0) | (fastZoom ? kFastZoom : 0) | (snap ? kSnap : 0) |
           (grid ? kGrid : 0) | (isometric ? kIsometricSnap : 0) | (hidden ? kHidePlot : 0);
}

void OdDbViewport::takeOldView() {
  // DWG files end their other description with whether it is on.
  const auto* header = entityHeader_.get<OdDbObject>();
  const OdDbForeignData* described = header ? header->foreign() : nullptr;
  // The last bit is taken, counting from the high end of each byte: of 13 bits it is number 12, in
  // byte 1, shifted down by 3. Without bits, or with more than the data holds, the state stays as
  // it is.
  if (const uint64_t bits = described ? described->bits : 0;
      bits && bits <= 8 * described->data.size())
    setOn(described->data[(bits - 1) / 8] >> (7 - (bits - 1) % 8) & 1);
  OdResBufPtr item = xData("ACAD");
  while (item && !(item->restype() == 1000 && item->getString() == "MVIEW")) item = item->next();
  if (!item || !item->next()) return;
  item = item->next()->next();  // behind the opening brace
  struct Take {
    OdResBufPtr& item;
    OdResBufPtr next(OdResBuf::Type type) {
      // A value of another type isn't consumed: the member keeps what it had, and the item waits
      // for the next value of its type. At the end of the chain the remaining members stay
      // unchanged.
      if (!item || item->type() != type) return nullptr;
      return std::exchange(item, item->next());
    }
    void operator()(int& v) {
      if (const OdResBufPtr i = next(OdResBuf::kInt16)) v = i->getInt();
    }
    void operator()(double& v) {
      if (const OdResBufPtr i = next(OdResBuf::kReal)) v = i->getDouble();
    }
    void operator()(OdGePoint3d& v) {
      if (const OdResBufPtr i = next(OdResBuf::kPoint)) v = i->getPoint3d();
    }
  };
  // Take advances this same item, so the loop below starts behind the view's values, where the
  // layer names are.
  visitOldView(Take{item});
  for (; item; item = item->next())
    if (item->restype() == 1003)
      frozenLayers.push_back(database()->recordNamed(OdDbFields::kLayers, item->getString()));
  // The values live in the members from here on, and xDataToSave would otherwise put a second list
  // beside the one it builds.
  setXData(OdResBuf::make(1001, "ACAD"));
}

OdResBufPtr OdDbViewport::xDataToSave(OdDb::DwgVersion version) const {
  OdResBufPtr all = xData();
  if (version >= OdDb::kR2000) return all;
  const OdResBufPtr first = OdResBuf::make(1001, "ACAD");
  OdResBufPtr last = first;
  auto add = [&](int code, const auto& value) {
    // Each new item is linked behind the last and becomes the last, so items appear in the order
    // of the calls.
    last = last->setNext(OdResBuf::make(code, value));
  };
  add(1000, "MVIEW");
  add(1002, "{");
  struct Put {
    decltype(add)& to;
    void operator()(int v) { to(1070, v); }
    void operator()(double v) { to(1040, v); }
    void operator()(const OdGePoint3d& v) { to(1010, v); }
  };
  // Works on a copy, because visitOldView assigns members and this method is const.
  OdDbViewport(*this).visitOldView(Put{add});
  add(1002, "{");
  // A layer that can't be opened is left out of the list.
  for (OdDbObjectId id : frozenLayers)
    if (const auto* layer = id.get<OdDbSymbolTableRecord>()) add(1003, layer->getName());
  add(1002, "}");
  add(1002, "}");
  last->setNext(all);
  return first;
}

void OdDbViewport::viewFields(OdDbFields& f) {
  constexpr int kAlwaysSet = 0x8000;
  // This also changes the object itself: the bit stays in status after writing.
  if (!f.reading()) status |= kAlwaysSet;
  auto frozen = [&] {
    // From 2004 on the layers are soft pointers under another code. The fallback runs only when
    // reading DXF and only if the earlier code gave no layers, so that it can't replace a list
    // already read.
    const bool isSoft = f.since(OdDb::kR2004);
    if (!isSoft) f.refs(0, 341, frozenLayers, OdDbFields::kHardPointer);
    // Some programs use the later code in DXF files of 2000 too.
    if (isSoft || (f.dxf() && f.reading() && frozenLayers.empty()))
      f.refs(0, 331, frozenLayers, OdDbFields::kSoftPointer);
  };
  // DXF and DWG order the same values differently, so a new field needs its place in both halves.
  // DWG values carry no codes, and a misplaced one shifts all that follow.
  if (f.dxf()) {
    f.rawPoint2d(12, viewCenter_);
    f.rawPoint2d(13, snapBase);
    f.rawPoint2d(14, snapIncrements);
    f.rawPoint2d(15, gridIncrements);
    f.vector(16, direction_);
    f.point(17, target_);
    lensFields(f);
    f.real(45, viewHeight_);
    f.angle(50, snapAngle);
    f.angle(51, twist_);
    f.int16(72, circleSides);
    frozen();
    f.int32(90, status);
    f.ref(340, clip_, OdDbFields::kHardPointer);
    f.text(1, styleSheet);
    f.byte(281, renderMode);
    f.flag(71, ucsPerViewport);
    f.flag(74, ucsAtOrigin);
    ucsAxisFields(f);
    f.ref(345, namedUcs, OdDbFields::kHardPointer);
    f.ref(346, baseUcs, OdDbFields::kHardPointer);
    ucsHeightFields(f);
    if (f.since(OdDb::kR2004)) f.int16(170, shadePlot);
    if (!f.since(OdDb::kR2007)) return;
    f.int16(61, gridMajor);
    f.ref(332, background, OdDbFields::kSoftPointer);
    f.ref(333, shadePlotObject, OdDbFields::kHardPointer);
    f.ref(348, visualStyle, OdDbFields::kHardPointer);
    lightFields(f);
    f.ref(361, sun, OdDbFields::kHardOwner);
    return;
  }
  f.point(17, target_);
  f.vector(16, direction_);
  f.real(51, twist_);
  f.real(45, viewHeight_);
  lensFields(f);
  f.real(50, snapAngle);
  f.rawPoint2d(12, viewCenter_);
  f.details();
  f.rawPoint2d(13, snapBase);
  f.rawPoint2d(14, snapIncrements);
  f.rawPoint2d(15, gridIncrements);
  f.int16(72, circleSides);
  if (f.since(OdDb::kR2007)) f.int16(61, gridMajor);
  frozen();
  f.int32(90, status);
  f.text(1, styleSheet);
  f.byte(281, renderMode);
  f.flag(74, ucsAtOrigin);
  f.flag(71, ucsPerViewport);
  ucsAxisFields(f);
  ucsHeightFields(f);
  if (f.since(OdDb::kR2004)) f.int16(170, shadePlot);
  if (f.since(OdDb::kR2007)) lightFields(f);
  f.ref(340, clip_, OdDbFields::kHardPointer);
  if (!f.since(OdDb::kR2004)) f.ref(0, entityHeader_, OdDbFields::kHardPointer);
  f.ref(345, namedUcs, OdDbFields::kHardPointer);
  f.ref(346, baseUcs, OdDbFields::kHardPointer);
  if (!f.since(OdDb::kR2007)) return;
  f.ref(332, background, OdDbFields::kSoftPointer);
  f.ref(348, visualStyle, OdDbFields::kHardPointer);
  f.ref(333, shadePlotObject, OdDbFields::kSoftPointer);
  f.ref(361, sun, OdDbFields::kHardOwner);
}

OdResult OdDbViewport::getGeomExtents(OdGeExtents3d& e) const {
  // The extents are the flat rectangle, whatever entity clips it: 4 by 2 around (10, 5) gives (8,
  // 4) to (12, 6).
  const OdGeVector3d half{width_ / 2, height_ / 2, 0};
  e = {center_ - half, center_ + half};
  return eOk;
}
