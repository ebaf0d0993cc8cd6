/*
 * Places a block in a drawing, once or as an array, and stores, measures, transforms and explodes
 * the result. Position, scale, rotation and normal are kept apart; blockTransform joins them into
 * a matrix and setBlockTransform takes a matrix apart again, so a transformation goes through
 * both. Measuring and exploding run over placements(), which gives one matrix for each copy of an
 * array. Attributes belong to the reference, not to the block, and are handled separately.
 */
#include "kit/database/OdDbBlockReference.h"

#include <unordered_map>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbOwnPlane.h"
#include "kit/database/OdDbText.h"
#include "kit/runtime/OdLimits.h"

ODRX_DEFINE(OdDbBlockReference)
ODRX_DEFINE(OdDbMInsertBlock)
ODRX_DEFINE(OdDbDrawingView)

void OdDbBlockReference::setNormal(const OdGeVector3d& n) {
  // position_ is relative to the plane of the normal, so the world point must be taken before the
  // normal changes and converted back after.
  const OdGePoint3d world = position();
  normal_ = n.normal();
  setPosition(world);
}

OdGeMatrix3d OdDbBlockReference::blockTransform() const {
  const auto* block = block_.get<OdDbBlockTableRecord>();
  const OdGeVector3d base = block ? block->origin().asVector() : OdGeVector3d();
  // Read from the right: base point to the origin, scale, turn, shift, then from the plane into
  // the world. With base (1, 0, 0), scale 2, a quarter turn, position (10, 0, 0) and the normal
  // along z, the block's point (2, 0, 0) ends at (10, 2, 0).
  return OdGeMatrix3d::planeToWorld(normal_) * OdGeMatrix3d::translation(position_.asVector()) *
         OdGeMatrix3d::rotation(rotation_, OdGeVector3d::kZAxis) * OdGeMatrix3d::scaling(scale_) *
         OdGeMatrix3d::translation(-base);
}

void OdDbBlockReference::setBlockTransform(const OdGeMatrix3d& m) {
  const OdGeVector3d x = m.axis(0), y = m.axis(1), z = m.axis(2);
  if (m.isSingular()) throw OdError(eDegenerateGeometry);
  constexpr double kTol = 1e-6;
  // Scale and rotation can't express a sheared block. The refusals come before the first change,
  // so transformBy can return an error with the reference untouched.
  if (!x.isPerpendicularTo(y, kTol) || !y.isPerpendicularTo(z, kTol) ||
      !x.isPerpendicularTo(z, kTol))
    throw OdError(eNotApplicable);
  const auto* block = block_.get<OdDbBlockTableRecord>();
  const OdGePoint3d world = m * (block ? block->origin() : OdGePoint3d());
  normal_ = z.normal();
  scale_ = {x.length(), y.length(), z.length()};
  // Lengths have lost the sign, so a mirroring goes into y: flipping x gives the factors (1, -1,
  // 1) and a rotation of pi.
  if (m.det() < 0) scale_.sy = -scale_.sy;
  rotation_ = normal_.perpVector().angleTo(x, normal_);
  setPosition(world);
}

OdDbObjectId OdDbBlockReference::appendAttribute(const OdSmartPtr<OdDbAttribute>& attribute,
                                                 OdDbHandle handle) {
  if (!database()) throw OdError(eNoDatabase);
  if (attribute->database())
    attribute->setOwnerId(objectId());
  else
    database()->addObject(attribute, objectId(), handle);
  attributes_.ids.push_back(attribute->objectId());
  return attribute->objectId();
}

std::vector<OdDbObjectId> OdDbBlockReference::attributes() const {
  std::vector<OdDbObjectId> there;
  for (OdDbObjectId id : attributes_.ids)
    if (id.isValid() && !id.isErased()) there.push_back(id);
  return there;
}

void OdDbBlockReference::referenceFields(OdDbFields& f, const char* marker) {
  f.subclass(marker);
  if (f.dxf()) {
    bool follow = !attributes().empty();
    f.flag(66, follow, 0);
    f.record(2, block_, OdDbFields::kBlocks);
    f.point(10, position_);
    f.real(41, scale_.sx, 1);
    f.real(42, scale_.sy, 1);
    f.real(43, scale_.sz, 1);
    if (f.reading())  // flat drawings may have no height, but nothing has no size
      for (double* factor : {&scale_.sx, &scale_.sy, &scale_.sz})
        if (*factor == 0) *factor = 1;
    f.angle(50, rotation_, 0);
    f.normal(normal_);
    return;
  }
  f.point(10, position_);
  if (f.since(OdDb::kR2000)) {
    enum { kAll, kXIsOne, kUniform, kAllOne };
    int kind = scale_ == OdGeScale3d()                            ? kAllOne
               : scale_.sx == scale_.sy && scale_.sx == scale_.sz ? kUniform
               : scale_.sx == 1                                   ? kXIsOne
                                                                  : kAll;
    // Factors (2, 2, 2) store one number, (1, 2, 3) only the last two, all ones none. Where x
    // isn't stored it is taken as it stands, so reading needs an object whose x factor is still 1.
    f.bits2(0, kind);
    if (kind == kAll || kind == kUniform) f.rawReal(41, scale_.sx);
    if (kind == kAll || kind == kXIsOne) {
      f.realDefault(42, scale_.sy, scale_.sx);
      f.realDefault(43, scale_.sz, scale_.sx);
    } else if (f.reading()) {
      scale_.sy = scale_.sz = scale_.sx;
    }
  } else {
    f.real(41, scale_.sx);
    f.real(42, scale_.sy);
    f.real(43, scale_.sz);
  }
  f.real(50, rotation_);
  f.vector(210, normal_);
  f.ref(2, block_, OdDbFields::kHardPointer);
  f.details();
  attributes_.referenceFields(f, true);
}

void OdDbBlockReference::fields(OdDbFields& f) { referenceFields(f, "AcDbBlockReference"); }

void OdDbMInsertBlock::fields(OdDbFields& f) {
  referenceFields(f, "AcDbMInsertBlock");
  f.int16(70, columns_, 1);
  f.int16(71, rows_, 1);
  f.real(44, columnSpacing_, 0);
  f.real(45, rowSpacing_, 0);
}

void OdDbDrawingView::fields(OdDbFields& f) {
  referenceFields(f, "AcDbBlockReference");
  f.subclass("AcDbViewRepBlockReference");
  f.ref(330, viewport_, OdDbFields::kSoftPointer);
}

// --- geometry

namespace {
// The boxes of the blocks within one question: a block that is inserted often is measured once, and
// one that contains itself has no box yet when it comes around again.
struct Measured {
  std::unordered_map<const OdDbBlockTableRecord*, OdGeExtents3d> boxes;
  int depth = 0;
};
}  // namespace

OdResult OdDbBlockReference::getGeomExtents(OdGeExtents3d& e) const {
  static thread_local Measured measured;
  e = {};
  const auto* block = block_.get<OdDbBlockTableRecord>();
  if (!block) return eInvalidExtents;
  ++measured.depth;
  // The empty box goes in before the measuring, which is what ends the recursion: a block met
  // inside itself isn't new and adds nothing.
  const bool isNew = measured.boxes.try_emplace(block).second;
  OdGeExtents3d inner;
  if (isNew && block->getGeomExtents(inner) == eOk) measured.boxes[block] = inner;
  inner = measured.boxes[block];
  // Only the outermost call clears the boxes; kept longer, they would miss later changes to the
  // blocks.
  if (--measured.depth == 0) measured.boxes.clear();
  if (!inner.isValidExtents()) return eInvalidExtents;
  for (const OdGeMatrix3d& m : placements()) {
    OdGeExtents3d placed = inner;
    placed.transformBy(m);
    e.addExt(placed);
  }
  return eOk;
}

OdResult OdDbBlockReference::transformBy(const OdGeMatrix3d& m) {
  const OdGeScale3d signs = scale_;
  try {
    setBlockTransform(m * blockTransform());
  } catch (const OdError& e) {
    return e.code();
  }
  // A reference that was mirrored by two negative factors stays so.
  if (signs.sx < 0 && signs.sy < 0 && scale_.sx > 0 && scale_.sy > 0) {
    // Factors (-1, -1, 1) come back from the matrix as (1, 1, 1) with an extra half turn. Negating
    // both and adding another half turn describes the same placement with the old signs.
    scale_.sx = -scale_.sx;
    scale_.sy = -scale_.sy;
    rotation_ = std::fmod(rotation_ + kPi, k2Pi);
  }
  // Attributes have places of their own and don't follow blockTransform.
  attributes_.forEach<OdDbAttribute>([&](OdDbAttribute& a) { a.transformBy(m); });
  return eOk;
}

// What takes its looks from the block takes them from the reference now.
OdDbEntityPtr OdDbBlockReference::withOwnLooks(const OdDbEntityPtr& part) const {
  // Changes the part itself, so it must be a copy and not the block's own entity. Without a
  // database, layer and linetype stay as they are.
  const OdDbDatabase* db = database();
  if (part->color().isByBlock()) part->setColor(color());
  if (part->lineWeight() == OdDb::kLnWtByBlock) part->setLineWeight(lineWeight());
  if (db && part->linetypeId() == db->getLinetypeByBlockId()) part->setLinetype(linetypeId());
  if (db && part->layerId() == db->getLayerZeroId()) part->setLayer(layerId());
  return part;
}

OdResult OdDbBlockReference::explode(std::vector<OdDbEntityPtr>& into) const {
  const auto* block = block_.get<OdDbBlockTableRecord>();
  if (!block) return eCannotExplodeEntity;
  for (const OdGeMatrix3d& m : placements())
    block->forEachEntity([&](const OdDbEntity& e) {
      // The texts to show come from the reference's attributes below, not from their definitions.
      if (e.isKindOf(OdDbAttributeDefinition::rxClass())) return;
      std::vector<OdDbEntityPtr> copies{e.getTransformedCopy(m)}, parts;
      // What gives no transformed copy is exploded first and its parts are tried instead; a part
      // that fails too is dropped.
      if (!copies[0]) {
        copies.clear();
        if (e.explode(parts) == eOk)
          for (const OdDbEntityPtr& part : parts) copies.push_back(part->getTransformedCopy(m));
      }
      for (const OdDbEntityPtr& copy : copies)
        if (copy) into.push_back(withOwnLooks(copy));
    });
  attributes_.forEach<OdDbAttribute>([&](const OdDbAttribute& a) {
    if (a.isInvisible()) return;
    // No placement is applied, and an array gets each text just once.
    OdSmartPtr<OdDbText> text = odNew<OdDbText>(a);
    into.push_back(text);
  });
  return eOk;
}

std::vector<OdGeMatrix3d> OdDbMInsertBlock::placements() const {
  // In 64 bits, since the product of two counts can exceed an int.
  const int64_t count = int64_t(rows_) * columns_;
  if (database() && count > int64_t(OdLimits::kArrayPlacements)) {
    std::vector<OdString>& told = database()->messages;
    const OdString message = QStringLiteral("an array of %1 blocks is shown with the first %2 only")
                                 .arg(count)
                                 .arg(OdLimits::kArrayPlacements);
    if (!std::count(told.begin(), told.end(), message)) told.push_back(message);
  }
  std::vector<OdGeMatrix3d> all;
  const OdGeMatrix3d first = blockTransform(), toWorld = OdGeMatrix3d::planeToWorld(normal()),
                     turn = OdGeMatrix3d::rotation(rotation(), OdGeVector3d::kZAxis);
  for (int row = 0; row < rows_; ++row)
    for (int column = 0; column < columns_ && all.size() < OdLimits::kArrayPlacements; ++column) {
      // The spacing follows the rotation but not the block's scale factors: with a quarter turn,
      // spacing 10 and the normal along z, column 2 is shifted by (0, 20, 0).
      const OdGeVector3d step{column * columnSpacing_, row * rowSpacing_, 0};
      all.push_back(OdGeMatrix3d::translation(toWorld * (turn * step)) * first);
    }
  return all;
}

OdResult OdDbMInsertBlock::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  // Must see the old normal, which the base class replaces below.
  if (!plane.set(normal(), m)) return eDegenerateGeometry;
  const OdResult result = OdDbBlockReference::transformBy(m);
  if (result != eOk) return result;
  // The spacings stand apart from the scale factors, so the base class leaves them alone: doubling
  // the size must turn 10 into 20 here.
  columnSpacing_ *= plane.scale;
  rowSpacing_ *= plane.scale;
  return eOk;
}
