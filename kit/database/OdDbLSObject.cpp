/*
 * Stores line styles in DWG fields and finds their parts again. Each fields() serves both reading
 * and writing, so the order of its calls is the layout of the data. A component class first runs
 * its base's fields(), then its own edition() and values. The style is reached from a line type by
 * findLineStyleDefinition(), while its components refer to each other by id and lie in a
 * dictionary of the drawing. The setters for point symbols keep to one symbol for a place by
 * looking for a former one first.
 */
#include "kit/database/OdDbLSObject.h"

#include <QUuid>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbRecords.h"

ODRX_DEFINE(OdDbLSObject)
ODRX_DEFINE(OdDbLSDefinition)
ODRX_DEFINE(OdDbLSComponent)
ODRX_DEFINE(OdDbLSStrokePatternComponent)
ODRX_DEFINE(OdDbLSInternalComponent)
ODRX_DEFINE(OdDbLSPointComponent)
ODRX_DEFINE(OdDbLSSymbolComponent)
ODRX_DEFINE(OdDbLSCompoundComponent)

// Each class says which edition of its data follows. Objects of others stay as they are.
static void edition(OdDbFields& f) {
  // The 1 is what gets written; reading replaces it. Any other number raises before further values
  // are read, so no object is left half filled by a layout unknown here.
  int edition = 1;
  f.int16(0, edition);
  if (edition != 1) throw OdError(eMakeMeProxy);
}

const OdRxClass* OdDbLSObject::saveAs(const OdDbFields& f) const {
  // In DXF they pass for plain objects, as their data go into DWG alone.
  return f.dxf() ? OdDbObject::rxClass() : isA();
}

void OdDbLSObject::identityFields(OdDbFields& f) {
  f.text(0, description_);
  OdBinaryData bytes;
  // Filled from guid_ for writing; when reading, fixedBytes() puts the file's bytes in their
  // place. With another length than 16 the present guid_ stays.
  for (uint8_t byte : guid_) bytes.append(byte);
  f.fixedBytes(int(guid_.size()), bytes);
  if (f.reading() && bytes.size() == int(guid_.size()))
    std::copy(bytes.begin(), bytes.end(), guid_.begin());
}

void OdDbLSDefinition::fields(OdDbFields& f) {
  edition(f);
  f.real(0, styleScale_);
  f.real(0, unitScale_);
  f.int16(0, unitKind_);
  f.flag(0, definitionFlag2_);
  f.int32(0, definitionWord_);
  // The order is that of the data, not of the numbers: flag 2 stands before the word, then come 4,
  // 0, 1 and 3. Sorting them would swap their values.
  for (bool* flag : {&definitionFlag4_, &definitionFlag0_, &definitionFlag1_, &definitionFlag3_})
    f.flag(0, *flag);
  f.ref(0, componentId_, f.kHardPointer);
  identityFields(f);
}

void OdDbLSComponent::fields(OdDbFields& f) {
  edition(f);
  f.int16(0, componentType_);
  identityFields(f);
}

void OdDbLSStrokePatternComponent::fields(OdDbFields& f) {
  OdDbLSComponent::fields(f);
  edition(f);
  f.flag(0, iterationLimit_);
  f.flag(0, segmentMode_);
  f.int16(0, phaseMode_);
  f.int32(0, maxIterations_);
  f.real(0, phase_);
  f.real(0, phaseFraction_);
  f.list(0, 0, strokes_, [&f](OdDbLSStroke& s) {
    // Also in the order of the data, which differs from that of the members in OdDbLSStroke.
    for (bool* flag :
         {&s.isDash, &s.strokeFlag3, &s.strokeFlag4, &s.isStretchable, &s.followsCurve})
      f.flag(0, *flag);
    f.real(0, s.length);
    f.real(0, s.startWidth);
    f.real(0, s.endWidth);
    f.int16(0, s.capMode);
    f.int16(0, s.widthMode);
  });
}

void OdDbLSInternalComponent::fields(OdDbFields& f) {
  // Three editions stand in these data: that of the component, that of the stroke pattern, and the
  // one read next.
  OdDbLSStrokePatternComponent::fields(f);
  edition(f);
  f.int32(0, lineCodeNumber_);
  f.flag(0, lineCodeFlag_);
  f.int32(0, effectiveLineCode_);
}

void OdDbLSPointComponent::fields(OdDbFields& f) {
  OdDbLSComponent::fields(f);
  edition(f);
  f.ref(0, strokeComponentId_, f.kHardPointer);
  f.list(0, 0, symbols_, [&f](OdDbLSPointSymbolInfo& s) {
    for (bool* flag : {&s.placementFlag0, &s.isClipped, &s.isStretched, &s.placementFlag3,
                       &s.hasOwnColor, &s.hasOwnWeight})
      f.flag(0, *flag);
    f.int16(0, s.strokeMode);
    f.int16(0, s.placementKind);
    f.int16(0, s.vertexMask);
    f.real(0, s.offsetX);
    f.real(0, s.offsetY);
    f.real(0, s.angle);
    f.int32(0, s.strokeIndex);
    f.ref(0, s.symbolComponentId, f.kHardPointer);
  });
}

void OdDbLSSymbolComponent::fields(OdDbFields& f) {
  OdDbLSComponent::fields(f);
  edition(f);
  f.ref(0, blockId_, f.kHardPointer);
  f.real(0, symbolParameter_);
  f.real(0, symbolScale_);
  f.flag(0, symbolFlag0_);
  f.flag(0, symbolFlag1_);
}

void OdDbLSCompoundComponent::fields(OdDbFields& f) {
  OdDbLSComponent::fields(f);
  edition(f);
  f.list(0, 0, components_, [&f](Part& part) {
    f.real(0, part.offset);
    f.ref(0, part.componentId, f.kHardPointer);
  });
}

// --- strokes and symbols

OdDbLSStroke& OdDbLSStrokePatternComponent::addStroke(double length, double startWidth,
                                                      double endWidth, int widthMode, int capMode) {
  // The reference returned here holds only until the next stroke is added, since the vector may
  // move its elements.
  OdDbLSStroke& s = strokes_.emplace_back();
  s.length = length;
  s.startWidth = startWidth;
  s.endWidth = endWidth;
  s.widthMode = widthMode;
  s.capMode = capMode;
  return s;
}

OdDbLSStroke& OdDbLSStrokePatternComponent::addStroke(const OdDbLSStroke* stroke) {
  if (!stroke) throw OdError(eNullPtr);
  return strokes_.emplace_back(*stroke);
}

OdDbLSPointSymbolInfo* OdDbLSPointComponent::findSymbolForStroke(int stroke) {
  // Symbols at vertices have the index -1, so a stroke counted from 0 doesn't find them.
  for (OdDbLSPointSymbolInfo& s : symbols_)
    if (s.strokeIndex == stroke) return &s;
  return nullptr;
}

OdDbLSPointSymbolInfo* OdDbLSPointComponent::findSymbolAtVertex(int mask) {
  // One common bit is enough: the mask 12, origin and end together, finds a symbol with 4 as well
  // as one with 8. The first in the list wins, and a mask of 0 finds none.
  for (OdDbLSPointSymbolInfo& s : symbols_)
    if (s.vertexMask & mask) return &s;
  return nullptr;
}

OdDbLSPointSymbolInfo& OdDbLSPointComponent::place(OdDbLSPointSymbolInfo* former,
                                                   OdDbObjectId symbol, int stroke, int mask) {
  // A former symbol is changed where it stands, keeping its flags, modes and placement kind;
  // offsets and angle begin at 0 again. A new element may move the others, so pointers from the
  // find methods don't outlast this call.
  OdDbLSPointSymbolInfo& s = former ? *former : symbols_.emplace_back();
  s.symbolComponentId = symbol;
  s.offsetX = s.offsetY = s.angle = 0;
  s.strokeIndex = stroke;
  s.vertexMask = mask;
  return s;
}

OdDbLSPointSymbolInfo& OdDbLSPointComponent::setSymbolForStroke(OdDbObjectId symbol, int stroke) {
  return place(findSymbolForStroke(stroke), symbol, stroke, 0);
}

OdDbLSPointSymbolInfo& OdDbLSPointComponent::setSymbolAtVertex(OdDbObjectId symbol, int mask) {
  // The new mask replaces the old one: setting 12 over a symbol with 4 leaves it with 12. The
  // index -1 takes it off the strokes.
  return place(findSymbolAtVertex(mask), symbol, -1, mask);
}

OdResult OdDbLSSymbolComponent::getGeomExtents(OdGeExtents3d& extents) const {
  const auto* block = blockId_.get<OdDbBlockTableRecord>();
  return block ? block->getGeomExtents(extents) : eNullObjectId;
}

// --- where they are

OdDbLSDefinition* findLineStyleDefinition(const OdDbLinetypeTableRecord& linetype) {
  const auto* dictionary = linetype.extensionDictionary().get<OdDbDictionary>();
  if (!dictionary) return nullptr;
  return dictionary->getAt(OdDbLSObject::dgnLsDefinitionKey()).get<OdDbLSDefinition>();
}

OdDbObjectId OdDbLSObject::componentDictionaryId(OdDbDatabase* drawing, bool create) {
  constexpr char kName[] = "ACAD_DGNLINESTYLECOMP";
  if (!drawing) return {};
  // Makes the dictionary if need be. The way below only looks, and leaves the drawing unchanged.
  if (create) return drawing->dictionaryNamed(kName)->objectId();
  const auto* all = drawing->getNamedObjectsDictionaryId().get<OdDbDictionary>();
  return all ? all->getAt(kName) : OdDbObjectId();
}

OdDbDictionary* OdDbLSObject::openComponentDictionary(OdDbDatabase* drawing, bool create) {
  return componentDictionaryId(drawing, create).get<OdDbDictionary>();
}

OdDbLSObject::Guid OdDbLSObject::newGuid() {
  // RFC 4122 form is 16 bytes, which fill the Guid exactly.
  const QByteArray bytes = QUuid::createUuid().toRfc4122();
  Guid guid;
  std::copy(bytes.begin(), bytes.end(), guid.begin());
  return guid;
}

void OdDbLSObject::incrementGuid(Guid& guid) {
  // Counts from the first byte and carries to the right: FF 01 becomes 00 02. When all are FF, all
  // become 0.
  for (uint8_t& byte : guid)
    if (++byte) return;
}
