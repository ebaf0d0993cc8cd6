#include "kit/database/OdDbLSObject.h"

#include <QUuid>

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
  int edition = 1;
  f.int16(0, edition);
  if (edition != 1) throw OdError(eMakeMeProxy);
}

const OdRxClass* OdDbLSObject::saveAs(const OdDbFields& f) const {
  return f.dxf() ? OdDbObject::rxClass() : isA();
}

void OdDbLSObject::identityFields(OdDbFields& f) {
  f.text(0, description);
  OdBinaryData bytes;
  for (uint8_t byte : guid) bytes.append(byte);
  f.fixedBytes(int(guid.size()), bytes);
  if (f.reading() && bytes.size() == int(guid.size()))
    std::copy(bytes.begin(), bytes.end(), guid.begin());
}

void OdDbLSDefinition::fields(OdDbFields& f) {
  edition(f);
  f.real(0, styleScale);
  f.real(0, unitScale);
  f.int16(0, unitKind);
  f.flag(0, flags[2]);
  f.int32(0, word);
  for (size_t i : {4, 0, 1, 3}) f.flag(0, flags[i]);
  f.ref(0, component, f.kHardPointer);
  identityFields(f);
}

void OdDbLSComponent::fields(OdDbFields& f) {
  edition(f);
  f.int16(0, componentType);
  identityFields(f);
}

void OdDbLSStrokePatternComponent::fields(OdDbFields& f) {
  OdDbLSComponent::fields(f);
  edition(f);
  f.flag(0, iterationLimit);
  f.flag(0, segmentMode);
  f.int16(0, phaseMode);
  f.int32(0, maxIterations);
  f.real(0, phase);
  f.real(0, phaseFraction);
  f.list(0, 0, strokes, [&f](OdDbLSStroke& s) {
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
  OdDbLSStrokePatternComponent::fields(f);
  edition(f);
  f.int32(0, lineCodeNumber);
  f.flag(0, lineCodeFlag);
  f.int32(0, effectiveLineCode);
}

void OdDbLSPointComponent::fields(OdDbFields& f) {
  OdDbLSComponent::fields(f);
  edition(f);
  f.ref(0, strokePattern, f.kHardPointer);
  f.list(0, 0, symbols, [&f](OdDbLSPointSymbolInfo& s) {
    for (bool& flag : s.placementFlags) f.flag(0, flag);
    f.int16(0, s.strokeMode);
    f.int16(0, s.placementKind);
    f.int16(0, s.vertexMask);
    f.real(0, s.offsetX);
    f.real(0, s.offsetY);
    f.real(0, s.angle);
    f.int32(0, s.strokeIndex);
    f.ref(0, s.symbol, f.kHardPointer);
  });
}

void OdDbLSSymbolComponent::fields(OdDbFields& f) {
  OdDbLSComponent::fields(f);
  edition(f);
  f.ref(0, block, f.kHardPointer);
  f.real(0, symbolParameter);
  f.real(0, symbolScale);
  f.flag(0, symbolFlag0);
  f.flag(0, symbolFlag1);
}

void OdDbLSCompoundComponent::fields(OdDbFields& f) {
  OdDbLSComponent::fields(f);
  edition(f);
  f.list(0, 0, parts, [&f](Part& part) {
    f.real(0, part.offset);
    f.ref(0, part.component, f.kHardPointer);
  });
}

// --- the symbols of a point component

template <class IsThere>
static OdDbLSPointSymbolInfo& replaceSymbol(std::vector<OdDbLSPointSymbolInfo>& symbols,
                                            OdDbObjectId symbol, IsThere isThere) {
  auto it = std::find_if(symbols.begin(), symbols.end(), isThere);
  if (it == symbols.end()) it = symbols.emplace(it);
  it->symbol = symbol;
  it->offsetX = it->offsetY = it->angle = 0;
  return *it;
}

OdDbLSPointSymbolInfo& OdDbLSPointComponent::setSymbolForStroke(OdDbObjectId symbol, int stroke) {
  OdDbLSPointSymbolInfo& s =
      replaceSymbol(symbols, symbol, [stroke](auto& s) { return s.strokeIndex == stroke; });
  s.strokeIndex = stroke;
  s.vertexMask = 0;
  return s;
}

OdDbLSPointSymbolInfo& OdDbLSPointComponent::setSymbolAtVertex(OdDbObjectId symbol, int mask) {
  OdDbLSPointSymbolInfo& s =
      replaceSymbol(symbols, symbol, [mask](auto& s) { return s.vertexMask & mask; });
  s.strokeIndex = -1;
  s.vertexMask = mask;
  return s;
}

// --- where they are

OdDbLSDefinition* OdDbLSDefinition::of(const OdDbLinetypeTableRecord& linetype) {
  const auto* dictionary = linetype.extensionDictionary().get<OdDbDictionary>();
  return dictionary ? dictionary->getAt(kDefinitionKey).get<OdDbLSDefinition>() : nullptr;
}

OdDbDictionary* OdDbLSObject::componentDictionary(OdDbDatabase& drawing) {
  return drawing.dictionaryNamed("ACAD_DGNLINESTYLECOMP");
}

std::array<uint8_t, 16> OdDbLSObject::newGuid() {
  const QByteArray bytes = QUuid::createUuid().toRfc4122();
  std::array<uint8_t, 16> guid;
  std::copy(bytes.begin(), bytes.end(), guid.begin());
  return guid;
}

void OdDbLSObject::incrementGuid(std::array<uint8_t, 16>& guid) {
  for (uint8_t& byte : guid)
    if (++byte) return;
}
