/*
 * Stores two kinds of XAttribute around a document of binary XML, with the schema's name kept in
 * the document's second namespace. In both, fields() handles the fixed values first and then calls
 * documentFields, which on reading takes all the bytes that are left. references() lets a visitor
 * replace colour indexes or the library's element id. As the tree is constant, a changed colour
 * travels up through copied nodes to setRootNode.
 */
#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgBinXMLXAttribute)
ODRX_DEFINE(OdDgItemTypeXAttribute)

// The second namespace is the name of the schema with its version.
static constexpr size_t kSchemaNamespace = 1;
static constexpr char kVersion[] = ".01.00";
static constexpr int kVersionLength = sizeof kVersion - 1;
static constexpr uint32_t kSignature = 0x01010000;

void OdDgBinXMLDocument::setName(const OdString& name) {
  if (name == name_) return;
  name_ = name;
  // Does nothing while the document has no namespaces; documentFields then adds them from name_ on
  // writing.
  data_.setNamespace(kSchemaNamespace,
                     {data_.getNamespace(kSchemaNamespace).prefix, name + kVersion});
}

void OdDgBinXMLDocument::documentFields(OdDgFiler& f) {
  if (f.reading()) return data_.readBinary(f.in().part(f.left()));
  if (!data_.getNamespaceCount()) {
    data_.setFlagByte(0);
    data_.addNamespace({"instanceId", {}});
    data_.addNamespace({"xmlns", name_ + kVersion});
  }
  data_.writeBinary(f.out());
}

void OdDgBinXMLXAttribute::fields(OdDgFiler& f) {
  // Has to precede documentFields, which adds the namespaces and so ends this condition.
  if (!f.reading() && !data_.getNamespaceCount()) data_.setName(name_);
  f.constant(kSignature);
  f.terminatedText(name_);
  f.kept(words_);
  documentFields(f);
}

// Programs keep other bytes under the type of colours too, so nothing but a plain index counts.
static std::optional<OdDgBECXMLColor> visitedColor(const OdDgBECXMLVariant& value,
                                                   OdDgReferenceVisitor& v) {
  constexpr size_t kIndexAt = 2;
  const auto* given = value.get<OdDgBECXMLColor>();
  if (!given || given->flags != OdDgBECXMLColor::kIndex) return {};
  OdDgBECXMLColor color = *given;
  v.color(color.index);
  // The file has one byte for an index, so a larger one leaves the colour unchanged.
  if (color.index == given->index || color.index > UINT8_MAX) return {};
  // With the raw byte in step, bytesOf still finds the colour unchanged and writes it at its old
  // length.
  if (color.asRead.size() > kIndexAt) color.asRead[kIndexAt] = uint8_t(color.index);
  return color;
}

// The node that it becomes; none where it stays as it is.
static std::optional<OdDgBinXMLNode> visitedNode(const OdDgBinXMLNode& node,
                                                 OdDgReferenceVisitor& v) {
  std::optional<OdDgBinXMLNode> changed;
  // Copies the node at the first change only. Edits replace items place by place, so the indexes
  // of node stay right for the copy.
  const auto edit = [&]() -> OdDgBinXMLNode& { return changed ? *changed : changed.emplace(node); };
  for (size_t i = 0; i < node.getItemCount(); ++i) {
    const OdDgBinXMLItem& item = *node.items()[i];
    if (item.isNode()) {
      if (const auto inner = visitedNode(*item.asNode(), v)) edit().setNode(i, *inner);
    } else if (const auto color = visitedColor(item.asValue()->getValue(), v)) {
      edit().setValue(i, OdDgBinXMLValue(item.getName(), *color));
    }
  }
  return changed;
}

void OdDgBinXMLXAttribute::references(OdDgReferenceVisitor& v) {
  if (!getRootNode()) return;
  if (const auto root = visitedNode(*getRootNode(), v)) setRootNode(*root);
}

void OdDgItemTypeXAttribute::references(OdDgReferenceVisitor& v) {
  if (elementId_ && elementId_ != kNoElement) v.element(elementId_);
}

void OdDgItemTypeXAttribute::fields(OdDgFiler& f) {
  f.constant(kSignature);
  f.constant(kElementIdTag);
  f.u32(elementId_);
  documentFields(f);
  if (!f.reading()) return;
  // The file holds 32 bits, so kNoElement comes back as FFFFFFFF and has to be widened.
  if (elementId_ == UINT32_MAX) elementId_ = kNoElement;
  if (data_.getNamespaceCount() <= kSchemaNamespace) return;
  name_ = data_.getNamespace(kSchemaNamespace).uri;
  // Cuts six letters whatever they are: Doors.01.00 becomes Doors.
  name_.chop(kVersionLength);
}
