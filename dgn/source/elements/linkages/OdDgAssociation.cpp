/*
 * Reads and writes association points as a type byte followed by the fields of the class for that
 * type. readAssociation takes the type first, since it decides which object is created, and then
 * lets the object read the rest. EACH_ASSOCIATION drives definition, registration and creation
 * alike, so a type whose class isn't listed there is read as unknown.
 */
#include "dgn/source/elements/linkages/OdDgAssociation.h"

ODRX_DEFINE(OdDgAssocPointRoot)
ODRX_DEFINE(OdDgUnknownAssociation)
#define EACH_ASSOCIATION(DO)      \
  DO(OdDgLinearAssociation)       \
  DO(OdDgIntersectAssociation)    \
  DO(OdDgArcAssociation)          \
  DO(OdDgMultilineAssociation)    \
  DO(OdDgBSplineCurveAssociation) \
  DO(OdDgProjectionAssociation)   \
  DO(OdDgOriginAssociation)       \
  DO(OdDgIntersect2Association)   \
  DO(OdDgMeshVertexAssociation)   \
  DO(OdDgMeshEdgeAssociation)     \
  DO(OdDgBSplineSurfaceAssociation)
EACH_ASSOCIATION(ODRX_DEFINE)

void registerDgAssociations() {
  OdRxClass::registerClass<OdDgAssocPointRoot>("OdDgAssocPointRoot");
  OdRxClass::registerClass<OdDgUnknownAssociation>("OdDgUnknownAssociation");
#define REGISTER(Class) OdRxClass::registerClass<Class>(#Class);
  EACH_ASSOCIATION(REGISTER)
#undef REGISTER
}

static OdDgAssocPointRootPtr createAssociation(uint8_t type) {
#define CREATE(Class) \
  if (type == Class::kType) return odNew<Class>();
  EACH_ASSOCIATION(CREATE)
#undef CREATE
  const auto unknown = odNew<OdDgUnknownAssociation>();
  // getType answers 0 for this class, so the type from the file is kept here for writeAssociation
  // to give back.
  unknown->storedType = type;
  return unknown;
}

OdDgAssocPointRootPtr readAssociation(OdDgFiler& f) {
  const OdDgAssocPointRootPtr association = createAssociation(f.in().u8());
  association->fields(f);
  return association;
}

void writeAssociation(OdDgFiler& f, OdDgAssocPointRoot& association) {
  const auto unknown = OdDgUnknownAssociation::cast(&association);
  f.out().u8(unknown ? unknown->storedType : uint8_t(association.getType()));
  association.fields(f);
}

// Bytes that a record leaves free.
static void zeros(OdDgFiler& f, size_t n) {
  // Written as zeros; when reading, what stands there is dropped. n may be 16 at most.
  uint8_t free[16] = {};
  f.bytes(free, n);
}

void OdDgUnknownAssociation::fields(OdDgFiler& f) {
  // Seven bytes, the element with its attachment and sixteen more make 40 with the type. The
  // element is read on its own so that forEachElement can reach it.
  f.kept(before_);
  element(f);
  f.kept(after_);
}

void OdDgLinearAssociation::fields(OdDgFiler& f) {
  zeros(f, 1);
  f.u16(vertex);
  f.u16(numerator);
  f.u16(divisor);
  // A stored 0 becomes 1, so that numerator / divisor can be worked out.
  if (!divisor) divisor = 1;
  element(f);
  f.u16(auxCount);
  zeros(f, 14);
}

void OdDgIntersectAssociation::fields(OdDgFiler& f) {
  zeros(f, 1);
  f.u8(index);
  zeros(f, 5);
  elements(f);
}

void OdDgArcAssociation::fields(OdDgFiler& f) {
  zeros(f, 1);
  f.i16(arcMode);
  zeros(f, 4);
  element(f);
  f.real(arcValue);
  zeros(f, 8);
}

void OdDgMultilineAssociation::fields(OdDgFiler& f) {
  // Index and flags share a word: index 5 with only flag1 set gives 0x105. When reading, bits
  // above 0x200 aren't kept.
  uint16_t line = uint16_t(indexByte | flag1 << 8 | flag2 << 9);
  zeros(f, 1);
  f.u16(vertex);
  f.u16(line);
  zeros(f, 2);
  indexByte = uint8_t(line);
  flag1 = line & 0x100;
  flag2 = line & 0x200;
  element(f);
  f.real(offset);
  f.u16(auxCount);
  zeros(f, 6);
}

void OdDgBSplineCurveAssociation::fields(OdDgFiler& f) {
  zeros(f, 7);
  element(f);
  f.real(parameter);
  zeros(f, 8);
}

void OdDgProjectionAssociation::fields(OdDgFiler& f) {
  zeros(f, 1);
  f.u16(vertex);
  f.u16(auxValue);
  zeros(f, 2);
  element(f);
  f.real(parameter);
  zeros(f, 8);
}

void OdDgOriginAssociation::fields(OdDgFiler& f) {
  zeros(f, 1);
  f.i16(option);
  zeros(f, 4);
  element(f);
  zeros(f, 16);
}

void OdDgIntersect2Association::fields(OdDgFiler& f) {
  f.u8(index0);
  f.u8(index1);
  f.u8(index2);
  f.u16(value1);
  f.u16(value2);
  elements(f);
}

void OdDgMeshVertexAssociation::fields(OdDgFiler& f) {
  zeros(f, 3);
  f.u32(vertexIndex);
  element(f);
  zeros(f, 8);
  f.u32(auxIndex);
  zeros(f, 4);
}

// The parameter takes the eight bytes that the vertex record leaves free, so auxIndex stands at
// the same place in both.
void OdDgMeshEdgeAssociation::fields(OdDgFiler& f) {
  zeros(f, 3);
  f.u32(edgeIndex);
  element(f);
  f.real(parameter);
  f.u32(auxIndex);
  zeros(f, 4);
}

void OdDgBSplineSurfaceAssociation::fields(OdDgFiler& f) {
  zeros(f, 7);
  element(f);
  f.real(uParameter);
  f.real(vParameter);
  zeros(f, 4);
}
