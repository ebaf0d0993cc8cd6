/*
 * Holds one property of an item type and converts it from and to its XML element. Type, units and
 * array limits have fields of their own, while the default value, category and priority live in
 * custom attributes and are parsed when asked for. Reading takes out what it knows and keeps the
 * rest, which writing puts back at the end. Units go back into their custom attributes only after
 * a change.
 */
#include "dgn/source/itemtypes/OdDgItemTypeProperty.h"

#include <iterator>

ODRX_DEFINE(OdDgItemTypeProperty)

namespace {

using Property = OdDgItemTypeProperty;
using Units = OdDgItemTypePropertyUnits;

// The place in this table is the type's code, so the order is fixed: "double" is 2. Place 0 is for
// names that codeOf doesn't find.
constexpr const char* kTypeNames[] = {"",        "string",   "double", "int",
                                      "boolean", "dateTime", "point3d"};
// Indexed by the kind of unit. A named unit doesn't need its place, as getUnitName returns the
// stored name before it looks here.
constexpr const char* kUnitNames[] = {"",
                                      "",
                                      "Working Units",
                                      "Square Working Units",
                                      "Cubic Working Units",
                                      "Angular Working Units"};

constexpr char kArrayBehavior[] = "ArrayBehaviorAttributes";
constexpr char kCalculated[] = "CalculatedECPropertySpecification";
constexpr char kNamedUnit[] = "UnitSpecification";
constexpr char kExtendedType[] = "ExtendType", kMemberExtendedType[] = "MemberExtendedType";

// The extended types that stand for working units; square, cubic and angular ones follow.
constexpr int kCoordinates = 7, kDistance = 8, kAngle = 11;
// Property 3 of item type 5 gets 3 * 1048576 + 5 = 3145733. Struct ids, which start at 0x80001,
// still fit into the lower 20 bits.
constexpr int kIdShift = 20;  // the id of the item type stands below that of the property

uint32_t codeOf(const OdString& typeName) {
  for (uint32_t code = 1; code < std::size(kTypeNames); ++code)
    if (typeName == kTypeNames[code]) return code;
  return 0;
}

}  // namespace

OdString Units::getUnitName() const {
  if (kind_ == kNamed) return name_;
  // The cast makes a negative kind very large, so one comparison catches both ends and gives an
  // empty name.
  return size_t(kind_) < std::size(kUnitNames) ? kUnitNames[kind_] : "";
}

void Units::setUnitName(const OdString& name) {
  name_ = name;
  kind_ = name.isEmpty() ? kNone : kNamed;
  // The fixed names win over kNamed: "Square Working Units" sets that kind, and any other text
  // that isn't empty remains a named unit.
  for (int32_t kind = kWorking; kind <= kAngularWorking; ++kind)
    if (name == kUnitNames[kind]) kind_ = kind;
}

OdRxObjectPtr Property::clone() const {
  const auto copy = odNew<Property>(*this);
  copy->modified_ = true;
  return copy;
}

bool Property::setType(uint32_t type) {
  type_ = type;
  // A code of 0 or beyond the table leaves the name alone, which is how setTypeName keeps the name
  // of a struct.
  if (type && type < std::size(kTypeNames)) typeName_ = kTypeNames[type];
  unitsChanged_ |= units_.getKind() != Units::kNone;  // points have their own code for them
  setIsStruct(!type);
  return isStruct_;
}

bool Property::setTypeName(const OdString& name) {
  typeName_ = name;
  return setType(codeOf(name));
}

bool Property::setIsArray(bool isArray) {
  isArray_ = isArray;
  setCustom(
      kArrayBehavior, OdDgEcSchemas::kEditor,
      {{"OneElementAsArray", "True"}, {"ShowEmpty", "True"}, {"SupportsAddAndRemove", "True"}});
  return true;
}

bool Property::hasDefaultValue() const { return hasCustom(kCalculated); }

Property::Value Property::getDefaultValue() const {
  if (!hasDefaultValue()) return {};
  // The expression is text without a type. It is read as the type of the value last set or, if
  // none is noted, as the property's own.
  return Value::fromExpression(getCustomText(kCalculated, "ECExpression"),
                               defaultType_ ? defaultType_ : type_);
}

void Property::setDefaultValue(const Value& value) {
  setCustom(kCalculated, OdDgEcSchemas::kStandard,
            {{"ECExpression", value.toExpression()},
             {"IsDefaultValueOnly", "True"},
             {"EnforceUnits", "True"}});
  defaultType_ = value.getType();
}

void Property::clearDefaultValue() {
  custom_.removeProperty(kCalculated);
  modified_ = true;
}

void Property::setUnits(const Units& units) {
  units_ = units;
  unitsChanged_ = modified_ = true;
}

uint32_t Property::getPriority() const {
  return hasCustom("PropertyPriority")
             ? uint32_t(getCustomText("PropertyPriority", "Priority").toLongLong())
             : kNoPriority;
}

void Property::enterCategory(const OdString& label, uint32_t priority) {
  // The category's name stays empty here, because the names of schema and item type are known only
  // when writeECProperty fills it in.
  setCustom("Category", OdDgEcSchemas::kEditor,
            {{"Name", ""}, {"DisplayLabel", label}, {"Priority", "100000"}, {"Expand", "True"}});
  setCustom(kComponent, OdDgEcSchemas::kDesign);
  setCustom("PropertyPriority", OdDgEcSchemas::kEditor, {{"Priority", OdString::number(priority)}});
}

// --- in the schema

void Property::readUnits() {
  units_.setUnitName(getCustomText(kNamedUnit, "UnitName"));
  // Codes 7 and 8 both mean plain working units; 9, 10 and 11 give square, cubic and angular ones.
  // Other codes leave the units as the named unit set them.
  for (const char* name : {kExtendedType, kMemberExtendedType})
    if (const int code = getCustomText(name, "Standard").toInt();
        code >= kCoordinates && code <= kAngle)
      units_.setKind(Units::kWorking + std::max(0, code - kDistance));
}

void Property::writeUnits() {
  // All three go first, so that a change of kind leaves no attribute of the old one behind.
  for (const char* name : {kNamedUnit, kExtendedType, kMemberExtendedType})
    custom_.removeProperty(name);
  const int32_t kind = units_.getKind();
  if (kind == Units::kNone) return;
  if (kind == Units::kNamed)
    return setCustom(kNamedUnit, OdDgEcSchemas::kUnits, {{"UnitName", units_.getUnitName()}});
  const bool isPoint = type_ == Value::kPoint3d, isLength = kind == Units::kWorking;
  // Plain working units give 7 for a point and 8 for other types. Square, cubic and angular ones
  // add 1, 2 or 3 to 8, whatever the type.
  int code = isLength && isPoint ? kCoordinates : kDistance;
  if (kind > Units::kWorking && kind <= Units::kAngularWorking) code += kind - Units::kWorking;
  setCustom(isLength && !isPoint ? kMemberExtendedType : kExtendedType, OdDgEcSchemas::kEditor,
            {{"Standard", OdString::number(code)}});
}

void Property::readECProperty(OdDgXmlPropertyList from) {
  takeCommon(from, "propertyName");
  typeName_ = from.getProperty("typeName", {}, true).getValue();
  type_ = codeOf(typeName_);
  readOnly_ = takeFlag(from, "readOnly");
  isArray_ = from.name == "ECArrayProperty";
  // The XML decides here, not the type code as in setType: an ECProperty with an unknown type name
  // is not made a struct.
  isStruct_ = takeFlag(from, "isStruct", from.name == "ECStructProperty");
  minOccurs_ = from.getProperty("minOccurs", "0", true).getIntValue();
  const OdDgXmlProperty most = from.getProperty("maxOccurs", "unbounded", true);
  maxOccurs_ = most.getValue() == "unbounded" ? kUnbounded : most.getIntValue();
  // The shift drops the item type's id: 3145733 gives 3.
  id_ = uint32_t(getCustomText(kComponent, "ID").toLongLong()) >> kIdShift;
  readUnits();
  otherContent_ = std::move(from.items);
  modified_ = false;
}

OdDgXmlPropertyList Property::writeECProperty(const OdString& schemaName, const OdString& typeName,
                                              uint32_t typeId) {
  // An array of structs is written as an array, so it needs the isStruct flag below for
  // readECProperty to recognise it.
  OdDgXmlPropertyList to(isArray_    ? "ECArrayProperty"
                         : isStruct_ ? "ECStructProperty"
                                     : "ECProperty");
  to.items.emplace_back("description", description_);
  to.items.emplace_back("typeName", typeName_);
  to.items.emplace_back("readOnly", readOnly_, "true", "false");
  if (isArray_ && isStruct_) to.items.emplace_back("isStruct", OdString("true"));
  to.items.emplace_back("propertyName", name_);
  if (!displayLabel_.isEmpty()) to.items.emplace_back("displayLabel", displayLabel_);
  // An array of structs from 0 to unbounded leaves its limits out, and reading falls back on the
  // same values. Arrays of other types state them in any case.
  if (isArray_ && (!isStruct_ || minOccurs_ || maxOccurs_ != kUnbounded)) {
    to.items.emplace_back("minOccurs", minOccurs_);
    to.items.emplace_back("maxOccurs",
                          maxOccurs_ == kUnbounded ? "unbounded" : OdString::number(maxOccurs_));
  }
  // Units that weren't changed keep their attributes as read, including codes that readUnits
  // doesn't know.
  if (unitsChanged_) writeUnits();
  // The id and the category's name are worked out at each write, so they follow a renamed schema
  // or item type.
  updateCustom(kComponent, "ID", OdString::number((id_ << kIdShift) + typeId));
  updateCustom("Category", "Name", schemaName + ':' + typeName);
  writeCustom(to,
              {"Localizable", "StandardValues", kComponent, kArrayBehavior, "Category",
               "PropertyPriority", kCalculated, kNamedUnit, kExtendedType, kMemberExtendedType,
               "UpgradedTagDefAttributes", "AlwaysExpand"},
              {isArray_ ? "AlwaysExpand" : kArrayBehavior});
  to.items.insert(to.items.end(), otherContent_.begin(), otherContent_.end());
  modified_ = false;
  return to;
}
