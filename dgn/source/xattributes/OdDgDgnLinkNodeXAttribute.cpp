// The document has "NodeData" with the name, the kind and the place in the tree, and "HandlerData"
// with what the link points to.
#include "dgn/source/xattributes/OdDgDgnLinkNodeXAttribute.h"

ODRX_DEFINE(OdDgDgnLinkNodeXAttribute)

namespace {

using List = OdDgXmlPropertyList;
using Node = OdDgLinkNode;

// Gives plain functions of one signature, so that the table can hold one for each kind; the
// pointer to T turns into a SharedLinkNode on return.
template <class T>
SharedLinkNode make() {
  return std::make_shared<T>();
}

// In the order of the types.
constexpr struct Kind {
  // The word under Handler in NodeData, which picks the kind on reading. Rows are found by
  // getType(), so they must keep the order of OdDgLinkNode::Type.
  const char* handler;
  // The element inside HandlerData that holds the target. Three kinds share RegionLink, so this
  // name alone can't tell the kind.
  const char* element;
  SharedLinkNode (*create)();
} kKinds[] = {{"", "", make<OdDgUnknownLinkNode>},
              {"LinkFolder", "", make<OdDgFolderLinkNode>},
              {"FileLink", "FileLink", make<OdDgFileLinkNode>},
              {"ModelLink", "ModelLink", make<OdDgModelLinkNode>},
              {"RegionLink", "RegionLink", make<OdDgRegionLinkNode>},
              {"PDFRegion", "PDFRegionLink", make<OdDgPdfRegionLinkNode>},
              {"ExcelSheet", "RegionLink", make<OdDgExcelSheetLinkNode>},
              {"WordHeading", "WordHeadingLink", make<OdDgWordHeadingLinkNode>},
              {"WordRegion", "RegionLink", make<OdDgWordRegionLinkNode>},
              {"URLLink", "URLLink", make<OdDgURLLinkNode>}};

constexpr char kNamespace[] = "BentleyDesignLinksPersistence.01.00";

// --- reading

// What stands in the first element of a name, as it is written there.
OdString contentOf(const OdString& xml, const OdString& name) {
  // A missing tag, or one without its closing bracket, leaves start at 0. A found one puts it at 2
  // or more, so 0 can stand for "none". An element that closes itself has no end tag, which makes
  // the result empty.
  const int tag = xml.indexOf('<' + name);
  const int start = tag < 0 ? 0 : xml.indexOf('>', tag) + 1;
  const int end = xml.lastIndexOf("</" + name + '>');
  return start && end >= start ? xml.mid(start, end - start) : OdString();
}

// An element by itself, as markup.
OdString markupOf(const OdDgXmlProperty& element) {
  // The writer takes whole lists, so the element goes into a throwaway root, which contentOf
  // strips again.
  List holder("Holder");
  holder.items.push_back(element);
  return contentOf(writeXmlPropertyList(holder), holder.name);
}

// --- writing

List handlerDataOf(const Node& node) {
  List data("HandlerData");
  if (auto* unknown = dynamic_cast<const OdDgUnknownLinkNode*>(&node)) {
    // The kept markup is parsed so that it goes out as elements again. If that fails, which shows
    // in the empty name, it goes out as plain text.
    const List parsed =
        readXmlPropertyList("<HandlerData>" + unknown->getHandlerData() + "</HandlerData>", false);
    if (!parsed.name.isEmpty()) return parsed;
    data.items.emplace_back(List::kText, unknown->getHandlerData());
  } else if (node.getType() != Node::kFolder) {
    // A folder doesn't come here and gets an empty HandlerData.
    List target(kKinds[node.getType()].element);
    target.items.emplace_back("xmlns", OdString(kNamespace));
    node.writeTarget(target);
    data.items.emplace_back(target);
  }
  return data;
}

// Whether the parts of an element have names of their own, under which they can be changed.
bool isRecord(const OdDgXmlProperty& element, const Node& node) {
  // ChildList is no record: its parts are all called AttrID, so it is replaced as a whole. So is
  // the HandlerData of an unknown node, whose parts we can't interpret.
  const OdString& name = element.getName();
  if (name == "HandlerData") return node.getType() != Node::kUnknown;
  return name == "NodeData" || name == kKinds[node.getType()].element;
}

// Brings into a file's document what has changed in our view of it.
void applyChanges(const List& before, const List& now, const Node& node, List& document) {
  // The loop goes over our view alone, so what the document has beyond it stays. After a rename,
  // NodeData differs, the inner call finds that Name has changed, and the rest of NodeData remains
  // as it was read.
  for (const OdDgXmlProperty& element : now.items) {
    const OdString& name = element.getName();
    const OdDgXmlProperty* const old = before.findProperty(name);
    if (old && markupOf(*old) == markupOf(element)) continue;
    // This is a copy, so it has to be put back with setProperty once it is changed.
    List record = document.getList(name);
    if (isRecord(element, node) && !record.items.empty()) {
      applyChanges(before.getList(name), element.getList(), node, record);
      document.setProperty(OdDgXmlProperty(record));
    } else {
      document.setProperty(element);
    }
  }
}

}  // namespace

bool OdDgDgnLinkNodeXAttribute::setXmlString(const OdString& xml) {
  const List document = readXmlPropertyList(xml, false);
  const List& data = document.getList("NodeData");
  // These checks come before the first change to a member, so a document refused here leaves node,
  // parent and children as they were.
  if (document.name != "DgnLinkNode") return false;
  for (const char* needed : {"Name", "ParentAttrID", "Handler"})
    if (!data.hasProperty(needed)) return false;

  // The first row, the unknown kind, stands if no handler matches.
  const Kind* kind = kKinds;
  for (const Kind& k : kKinds)
    if (data.getValue("Handler") == k.handler) kind = &k;
  // Each reading makes a new node, so whoever shares the earlier one doesn't see it change.
  node_ = kind->create();
  node_->setSource(xml);
  node_->setName(data.getValue("Name"));
  node_->setValid(data.getValue("ValidFlag", "true") == "true");
  if (auto* unknown = dynamic_cast<OdDgUnknownLinkNode*>(node_.get())) {
    unknown->setHandlerName(data.getValue("Handler"));
    if (const OdDgXmlProperty* const target = document.findProperty("HandlerData"))
      unknown->setHandlerData(contentOf(markupOf(*target), "HandlerData"));
  }
  node_->readTarget(document.getList("HandlerData").getList(kind->element));
  // Ids pass through signed numbers: describe() writes 0xFFFFFFFF as -1, and the cast brings it
  // back.
  parentId_ = uint32_t(data.findProperty("ParentAttrID")->getIntValue());
  childIds_.clear();
  for (const OdDgXmlProperty& child : data.getList("ChildList").items)
    if (child.getName() == "AttrID") addChildId(uint32_t(child.getIntValue()));
  return OdDgXmlXAttribute::setXmlString(xml);
}

void OdDgDgnLinkNodeXAttribute::readData(OdByteReader payload, OdDgDatabase* database) {
  OdDgXmlXAttribute::readData(payload, database);
  if (!setXmlString(getXmlString())) throw OdError(eInvalidInput);
}

// Needs a node, which writeData makes sure of. A branch lists its children and a leaf has its
// ValidFlag instead.
OdDgXmlPropertyList OdDgDgnLinkNodeXAttribute::describe() const {
  const auto* const unknown = dynamic_cast<const OdDgUnknownLinkNode*>(node_.get());
  const auto number = [](uint32_t id) { return OdString::number(int32_t(id)); };
  List data("NodeData");
  data.items = {
      {"Name", node_->getName(), true},
      {"NodeType", isBranch() ? "Branch" : "Leaf", true},
      {"Handler", unknown ? unknown->getHandlerName() : kKinds[node_->getType()].handler, true},
      {"ParentAttrID", number(parentId_), true}};
  if (isBranch()) {
    List children("ChildList");
    for (uint32_t id : childIds_) children.items.emplace_back("AttrID", number(id), true);
    data.items.emplace_back(children);
  } else {
    data.items.emplace_back("ValidFlag", node_->isValid() ? "true" : "false", true);
  }
  List document("DgnLinkNode");
  document.items.emplace_back(data);
  document.items.emplace_back(handlerDataOf(*node_));
  return document;
}

void OdDgDgnLinkNodeXAttribute::writeData(OdByteWriter& payload) {
  if (!node_) return;
  const List now = describe();
  OdString xml = writeXmlPropertyList(now);
  // The source is read into a second attribute, whose describe() tells how things stood then. A
  // node without a readable source goes out just as describe() gives it.
  if (OdDgDgnLinkNodeXAttribute asRead; asRead.setXmlString(node_->getSource())) {
    const List before = asRead.describe();
    List document = readXmlPropertyList(node_->getSource(), false);
    applyChanges(before, now, *node_, document);
    // If both descriptions agree, the source goes out character for character instead of being
    // written anew.
    xml = xml == writeXmlPropertyList(before) ? node_->getSource() : writeXmlPropertyList(document);
  }
  // The base class is named because our own setXmlString would parse the text and replace node_.
  OdDgXmlXAttribute::setXmlString(xml);
  OdDgXmlXAttribute::writeData(payload);
}
