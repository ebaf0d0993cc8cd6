/*
 * Turns property values into their stored forms and back: defaults into the text of a schema,
 * values of items into binary XML. A node is read into members, and a node inside it becomes a
 * structure or an array by recursion. Each member keeps the item it came from, and writing clones
 * that item until setValue replaces the whole member. After that the tree is built from the typed
 * value.
 */
#include "dgn/source/itemtypes/OdDgItemTypeValues.h"

#include <QLocale>
#include <algorithm>

#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

using ComplexArray = OdDgItemTypeComplexPropertyArrayInstance;
using Instance = OdDgItemTypePropertyInstance;
using InstanceValue = OdDgItemTypePropertyInstanceValue;

// --- defaults

// With six decimals, or as many as it needs.
static OdString numberText(double number) {
  // The short form stays only if it reads back as the same number: 0.5 gives 0.500000, but
  // 0.0000001 would give 0.000000 and so takes the shortest exact form.
  const OdString usual = OdString::number(number, 'f', 6);
  return usual.toDouble() == number ? usual
                                    : OdString::number(number, 'f', QLocale::FloatingPointShortest);
}

static double numberOf(const OdString& text) { return OdDgXmlProperty({}, text).getDoubleValue(); }

// Takes off at most one character at each end, and only where it is the given one, so text without
// the marks passes unchanged.
static OdString inside(OdString text, QChar first, QChar last) {
  if (text.startsWith(first)) text.remove(0, 1);
  if (text.endsWith(last)) text.chop(1);
  return text;
}

OdString OdDgItemTypePropertyValue::toExpression() const {
  const OdGePoint3d p = getPoint3d();
  switch (getType()) {
    case kString:
      return '"' + getString() + '"';
    case kDouble:
      return numberText(getDouble());
    case kInt32:
      return OdString::number(getInt32());
    case kBool:
      return getBool() ? "True" : "False";
    case kDateTime:
      return '@' + OdString::number(odDgTicksFromDate(getDateTime()));
    case kPoint3d:
      return '{' + numberText(p.x) + ',' + numberText(p.y) + ',' + numberText(p.z) + '}';
    default:
      return {};
  }
}

OdDgItemTypePropertyValue OdDgItemTypePropertyValue::fromExpression(const OdString& expression,
                                                                    uint32_t type) {
  OdDgItemTypePropertyValue value;
  // In {1,2,3} coordinate(1) drops the braces and reads the second part, 2.
  const auto coordinate = [&](int i) {
    return numberOf(inside(expression, '{', '}').section(',', i, i));
  };
  // The type comes from the caller and isn't guessed from the text. One that matches no line
  // leaves the value empty.
  if (type == kString) value.setString(inside(expression, '"', '"'));
  if (type == kDouble) value.setDouble(numberOf(expression));
  if (type == kInt32) value.setInt32(OdDgXmlProperty({}, expression).getIntValue());
  if (type == kBool) value.setBool(odEqualNoCase(expression, "True"));
  if (type == kDateTime)
    value.setDateTime(odDgDateFromTicks(inside(expression, '@', '@').toULongLong()));
  if (type == kPoint3d) value.setPoint3d({coordinate(0), coordinate(1), coordinate(2)});
  return value;
}

// --- values of items

OdDgItemTypeMembers ComplexArray::getEntry(size_t index) const {
  return index < entries_.size() ? entries_[index] : OdDgItemTypeMembers();
}

void ComplexArray::addEntry(const OdDgItemTypeMembers& entry) { entries_.push_back(entry); }

// These constructors stand here because the header declares the value class while
// OdDgItemTypePropertyInstance is still incomplete.
OdDgItemTypePropertyInstanceValue::OdDgItemTypePropertyInstanceValue() = default;
OdDgItemTypePropertyInstanceValue::OdDgItemTypePropertyInstanceValue(
    const OdDgItemTypeMembers& members)
    : value_(members) {}
OdDgItemTypePropertyInstanceValue::OdDgItemTypePropertyInstanceValue(const ComplexArray& entries)
    : value_(entries) {}

template <class T, class... Types>
constexpr bool kIsOneOf = (std::is_same_v<T, Types> || ...);

InstanceValue propertyValueFromVariant(const OdDgBECXMLVariant& variant) {
  InstanceValue result;
  const auto take = [&result](const auto& value) {
    using T = std::decay_t<decltype(value)>;
    // A small number above 1 can't be a truth value and becomes a byte; 0 and 1 become bools.
    // Colours match neither branch, so the result stays empty.
    if constexpr (std::is_same_v<T, OdDgBECXMLVariant::SmallValue>)
      value.value > 1 ? result.setByte(value.value) : result.setBool(value.value);
    else if constexpr (!kIsOneOf<T, OdDgBECXMLColor, std::vector<OdDgBECXMLColor>>)
      result.value_.emplace<T>(value);
  };
  std::visit(take, variant.getValue());
  return result;
}

OdDgBECXMLVariant propertyValueToVariant(const InstanceValue& from) {
  // The return type is spelled out because std::visit needs the same one from each branch.
  const auto give = [](const auto& value) -> OdDgBECXMLVariant {
    using T = std::decay_t<decltype(value)>;
    if constexpr (std::is_same_v<T, bool>)
      return OdDgBECXMLVariant::SmallValue{value};
    else if constexpr (kIsOneOf<T, std::monostate, OdDgItemTypeMembers, ComplexArray>)
      return OdString();
    else
      return value;
  };
  return std::visit(give, from.value_);
}

// --- as binary XML: a value is a leaf, a structure a node of members, an array a node of nodes

OdDgItemTypeMembers Instance::readMembers(const OdDgBinXMLNode& from) {
  OdDgItemTypeMembers members;
  for (const OdDgBinXMLItemPtr& item : from.items()) {
    Instance& member = members.emplace_back();
    member.name_ = item->getName();
    member.value_ = item->isNode() ? readStructure(*item->asNode())
                                   : propertyValueFromVariant(item->asValue()->getValue());
    // The link to the item read lets write() give back details that the typed value can't hold,
    // such as a colour.
    member.asRead_ = item;
  }
  return members;
}

// One child node is enough to make an array, named after the first such node. With nodes A, B, A
// and a leaf, both A nodes become entries, while B and the leaf are carried beside them. A node
// with leaves only, or with nothing, is a structure.
InstanceValue Instance::readStructure(const OdDgBinXMLNode& from) {
  const auto isNode = [](const OdDgBinXMLItemPtr& item) { return item->isNode(); };
  const auto first = std::find_if(from.items().begin(), from.items().end(), isNode);
  if (first == from.items().end()) return Value(readMembers(from));
  ComplexArray array;
  array.name_ = (*first)->getName();
  for (const OdDgBinXMLItemPtr& item : from.items()) {
    if (item->isNode() && item->getName() == array.name_)
      array.entries_.push_back(readMembers(*item->asNode()));
    else
      array.besideEntries_.push_back(item);
  }
  return Value(array);
}

void Instance::writeMembers(const OdDgItemTypeMembers& members, OdDgBinXMLNode& to) {
  for (const Instance& member : members) to.addItem(member.write());
}

OdDgBinXMLItemPtr Instance::write() const {
  if (asRead_) {
    // The item is shared and const, so a clone takes the name, which may have been set since
    // reading without touching the value.
    const OdDgBinXMLItemPtr copy = asRead_->clone();
    copy->setName(name_);
    return copy;
  }
  // Relies on the order of Type, which must match the alternatives of value_: all before
  // kComplexProperty are leaves, the empty value among them.
  if (value_.getType() < Value::kComplexProperty)
    return std::make_shared<OdDgBinXMLValue>(name_, propertyValueToVariant(value_));
  const auto node = std::make_shared<OdDgBinXMLNode>(name_);
  // Each getter answers empty for the other type, so only a structure adds members here and only
  // an array adds entries below.
  writeMembers(value_.getComplexProperty(), *node);
  const ComplexArray array = value_.getComplexPropertyArray();
  for (const OdDgItemTypeMembers& members : array.entries_) {
    OdDgBinXMLNode entry(array.name_);
    writeMembers(members, entry);
    node->addNode(entry);
  }
  // Carried items follow the entries, wherever they stood among them when read.
  for (const OdDgBinXMLItemPtr& item : array.besideEntries_) node->addItem(item);
  return node;
}
