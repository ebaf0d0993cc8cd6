/*
 * Converts template parameters to a tree of binary XML and back. Reading walks the tree with the
 * current path of names and gathers all leaves of one path in one parameter, each leaf as a typed
 * value. Writing gives each parameter its own chain from the root, and reading joins equal paths
 * again. Variants without a matching type are carried along whole.
 */
#include "dgn/source/itemtypes/OdDgTemplateParameter.h"

#include <QHash>
#include <QStringList>

using Color = OdDgTemplateParameterColor;
using StoredColor = OdDgBECXMLColor;
using Value = OdDgTemplateParameterValue;

void Value::takeColor(const StoredColor& color) {
  // Several flags may be set, so the order decides. RGB comes before index because colorVariant
  // writes RGB colours with both flags. A special code of 0 counts as none, and a colour without a
  // usable flag leaves the type at kNone.
  if (color.flags & StoredColor::kSpecialCode && color.specialCode)
    color_.kind_ = color.specialCode == 1 ? Color::kFirstSpecial : Color::kSecondSpecial;
  else if (color.flags & StoredColor::kName)
    color_.kind_ = Color::kNamed;
  else if (color.flags & StoredColor::kRgb)
    color_.kind_ = Color::kRgb;
  else if (color.flags & StoredColor::kIndex)
    color_.kind_ = Color::kIndexed;
  else
    return;
  color_.color_ = color;
  type_ = kColor;
}

OdDgBECXMLVariant Value::colorVariant() const {
  // Indexed by Kind, so it must keep the order of that enum.
  constexpr uint16_t kFlags[] = {StoredColor::kSpecialCode, StoredColor::kSpecialCode,
                                 StoredColor::kIndex, StoredColor::kIndex | StoredColor::kRgb,
                                 StoredColor::kNamed};
  const uint32_t kind = color_.kind_;
  // setKind takes any number; one beyond the table gives an empty variant.
  if (kind > Color::kNamed) return {};
  StoredColor color = color_.color_;
  color.flags = kFlags[kind];
  color.specialCode = kind <= Color::kSecondSpecial ? uint8_t(kind + 1) : 0;
  if (kind == Color::kNamed && !color.trailingBytes.empty()) color.flags |= color.kTrailingBytes;
  return color;
}

Value Value::fromBECXMLVariant(const OdDgBECXMLVariant& variant) {
  Value value;
  // Acts only if the variant holds exactly the member's type; otherwise member and type stay as
  // they are.
  const auto take = [&](auto& member, Type type) {
    const auto* const held = variant.get<std::decay_t<decltype(member)>>();
    if (!held) return;
    member = *held;
    value.type_ = type;
  };
  OdDgBECXMLVariant::SmallValue small;
  take(small, kByte);
  value.byte_ = small.value;
  take(value.bool_, kBool);
  take(value.byte_, kByte);
  take(value.int16_, kInt16);
  take(value.double_, kDouble);
  take(value.point_, kPoint);
  take(value.string_, kString);
  if (const auto* color = variant.get<StoredColor>()) value.takeColor(*color);
  // Kept so that toBECXMLVariant can return it through its default case.
  if (value.type_ == kNone) value.other_ = variant;
  return value;
}

OdDgBECXMLVariant Value::toBECXMLVariant() const {
  switch (type_) {
    case kBool:
      return bool_;
    case kByte:
      return byte_;
    case kInt16:
      return int16_;
    case kDouble:
      return double_;
    case kPoint:
      return point_;
    case kColor:
      return colorVariant();
    case kString:
      return string_;
    default:
      return other_;
  }
}

// --- as a tree: a chain of nodes to a parameter, whose last two names stand once for each value

namespace {

struct Collector {
  void collectTemplateParameters(const OdDgBinXMLNode& node) {
    for (const OdDgBinXMLItemPtr& item : node.items()) {
      path.push_back(item->getName());
      if (item->isNode())
        collectTemplateParameters(*item->asNode());
      else
        parameterOfPath().addValue(Value::fromBECXMLVariant(item->asValue()->getValue()));
      // Without this the next sibling would be filed under this item's name.
      path.pop_back();
    }
  }

  OdDgTemplateParameter& parameterOfPath() {
    if (const auto found = places.find(path); found != places.end()) return parameters[*found];
    // Holds the index the new parameter is about to get. Indexes stay good when the vector grows
    // and moves its elements; pointers wouldn't.
    places.insert(path, parameters.size());
    OdDgTemplateParameter& parameter = parameters.emplace_back();
    for (const OdString& name : qAsConst(path)) parameter.addPathName(name);
    return parameter;
  }

  std::vector<OdDgTemplateParameter>& parameters;
  QHash<QStringList, size_t> places{};
  QStringList path{};
};

// Levels/Level/Value with the values 3 and 4 gives one Levels node holding two Level nodes, each
// with one Value leaf. A path of one name puts its leaves straight into the given node.
void writeParameter(const OdDgTemplateParameter& parameter, size_t depth, OdDgBinXMLNode& to) {
  const size_t namesLeft = parameter.getPathLength() - depth;
  OdDgBinXMLNode node(parameter.getPathName(depth));
  if (namesLeft > 2) {
    writeParameter(parameter, depth + 1, node);
    return to.addNode(node);
  }
  for (size_t i = 0; i < parameter.getValueCount(); ++i) {
    const OdDgBinXMLValue leaf(parameter.getPathName(parameter.getPathLength() - 1),
                               parameter.getValue(i).toBECXMLVariant());
    // The node is used again for each value, so the leaf of the one before has to go.
    node.removeItem(0);
    node.addValue(leaf);
    namesLeft == 2 ? to.addNode(node) : to.addValue(leaf);
  }
}

}  // namespace

void readTemplateParameters(const OdDgBinXMLNode& root, std::vector<OdDgTemplateParameter>& into) {
  Collector collector{into};
  // Runs backwards because a later insert replaces an earlier one: of equal paths, the first
  // parameter gets the new values.
  for (size_t i = into.size(); i--;) {
    QStringList path;
    for (size_t k = 0; k < into[i].getPathLength(); ++k) path << into[i].getPathName(k);
    collector.places.insert(path, i);
  }
  collector.collectTemplateParameters(root);
}

void writeTemplateParameters(const std::vector<OdDgTemplateParameter>& parameters,
                             OdDgBinXMLXAttribute& to) {
  OdDgBinXMLNode root;
  for (const OdDgTemplateParameter& parameter : parameters) {
    // Thrown before setRootNode, so the attribute keeps its old tree.
    if (!parameter.getPathLength()) throw OdError(eInvalidIndex);
    writeParameter(parameter, 0, root);
  }
  to.setRootNode(root);
}
