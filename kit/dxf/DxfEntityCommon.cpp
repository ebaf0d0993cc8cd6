#include "kit/dxf/DxfEntityCommon.h"

#include <cstdlib>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbEntity.h"
#include "kit/dxf/DxfFieldReader.h"

namespace {

// False for a group that is none of those that say how an entity looks.
bool readSymbology(DxfFieldReader& in, OdDbEntity& entity, const DxfGroup& g) {
  OdCmColor color = entity.color();
  switch (g.code) {
    case 8:
      entity.setLayer(in.recordOf(g, OdDbFields::kLayers));
      return true;
    case 6:
      entity.setLinetype(in.recordOf(g, OdDbFields::kLinetypes));
      return true;
    case 62:
      // Beside a true colour it is only the nearest one.
      if (const int64_t index = std::abs(g.toInteger());
          index <= 256 && color.method() != OdCmColor::kByColor)
        entity.setColor(OdCmColor::index(int(index)));
      return true;
    case 420:
      color = OdCmColor::fromValue(uint32_t(OdCmColor::kByColor) << 24 |
                                   (uint32_t(g.toInteger()) & 0xFFFFFF));
      color.setName(entity.color().name());
      entity.setColor(color);
      return true;
    case 430:
      color.setName(in.decode(g));
      entity.setColor(color);
      return true;
    case 440:
      entity.setTransparency(uint32_t(g.toInteger()));
      return true;
    case 370:
      entity.setLineWeight(OdDb::lineWeightAt(OdDb::lineWeightIndex(int(g.toInteger()))));
      return true;
    case 48:
      entity.setLinetypeScale(g.toReal());
      return true;
    case 60:
      entity.setVisible(g.toInteger() == 0);
      return true;
    case 67:
      return true;
  }
  return false;
}

// Likewise for those that only the section of the base class has.
bool readRare(OdDbDatabase& db, OdDbEntity& entity, const DxfGroup& g) {
  switch (g.code) {
    case 284:
      entity.editRare().shadowFlags = int(g.toInteger());
      return true;
    case 347:
      entity.editRare().material = db.getOdDbObjectId(g.toHandle(), true);
      return true;
    case 348:
      entity.editRare().fullVisualStyle = db.getOdDbObjectId(g.toHandle(), true);
      return true;
    case 390:
      entity.editRare().plotStyle = db.getOdDbObjectId(g.toHandle(), true);
      return true;
    case 410:  // the layout's name: the owner says the same
      return true;
  }
  return false;
}

// Its size, then lines of bytes.
void readPicture(std::vector<DxfGroup>& groups, OdDbEntity& entity, size_t at) {
  groups[at].taken = true;
  OdBinaryData picture;
  const int64_t size = groups[at].toInteger();
  while (++at < groups.size() && groups[at].code == 310 && picture.size() < size) {
    groups[at].appendBytes(picture);
    groups[at].taken = true;
  }
  if (!picture.isEmpty()) entity.editRare().proxyGraphics = picture;
}

}  // namespace

// These stand in the section of the base class. But some programs write no sections, and others put
// the layer and what goes with it behind the marks of all of them.
void dxfReadEntityCommon(DxfFieldReader& in, OdDbEntity& entity) {
  enum { kFront, kBase, kProxy, kOwn } section = kFront;
  std::vector<DxfGroup>& groups = in.groups();
  bool hasLayer = false;
  for (size_t i = 0; i < groups.size(); ++i) {
    DxfGroup& g = groups[i];
    if (g.code == 100) {
      section = g.is("AcDbEntity") ? kBase : g.is("AcDbProxyEntity") ? kProxy : kOwn;
      if (section == kBase) g.taken = true;
      if (section == kOwn && hasLayer) return;
    } else if (g.code == 92 || g.code == 160) {
      if (section == kBase || section == kProxy) readPicture(groups, entity, i);
    } else if (!g.taken) {
      hasLayer = hasLayer || (g.code == 8 && section != kOwn);
      g.taken =
          readSymbology(in, entity, g) || (section == kBase && readRare(*in.database(), entity, g));
    }
  }
}
