/*
 * Reads, writes and compares what links point to. Each kind names its parts once, in fields(), and
 * the OdDgLinkFields passed to it decides whether they are taken from an XML element or added to
 * it. readTarget and writeTarget start this, and two targets are equal if they write the same
 * text. Folders and unknown nodes have no such parts and compare their own members instead. Kinds
 * built on the file link call its fields() first, so the file comes before the place in it.
 */
#include "dgn/source/xattributes/OdDgLinkNode.h"

#include <algorithm>

#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

// The words of files for the codes 1 and 2.
static constexpr const char* kModelTypes[] = {"Design", "Sheet"};
static constexpr const char* kDesignRegions[] = {"Refernce", "View"};  // so spelled in files
static constexpr const char* kDocumentRegions[] = {"Bookmark", "Heading"};

// Takes the parts of an XML element, or adds them to it.
class OdDgLinkFields {
 public:
  // Keeps a reference, so the element must outlive this object. Copies work on the same element.
  OdDgLinkFields(OdDgXmlPropertyList& element, bool reading)
      : element_(element), reading_(reading) {}

  void text(const char* name, OdString& value) {
    if (reading_)  // it stands in a list where the element has attributes
      value = element_.getValue(name) + element_.getList(name).getValue(element_.kText);
    else
      element_.items.emplace_back(name, value, true);
  }

  void number(const char* name, int32_t& value) {
    // On writing, the value comes back unchanged from its own digits; on reading, text() replaces
    // them before they are parsed.
    OdString digits = OdString::number(value);
    text(name, digits);
    value = OdDgXmlProperty(name, digits).getIntValue();
  }

  void type(const char* name, OdDgLinkTargetType& type, const char* const (&words)[2]) {
    // The code wins over the text if it is 1 or 2. For models, "Sheet" is read as code 2, while an
    // unknown word gets code 0 and is written back from the text.
    OdString word = type.code == 1 || type.code == 2 ? words[type.code - 1] : type.text;
    text(name, word);
    if (reading_) type = {word == words[0] ? 1u : word == words[1] ? 2u : 0u, word};
  }

  // A document of its own, within a text.
  template <class Each>
  void document(const char* name, const char* root, Each each) {
    // The inner document is stored as the text of one element. On writing it must be filled by
    // each() before it is turned into text.
    OdDgXmlPropertyList inner(root);
    if (reading_) inner = readXmlPropertyList(element_.getValue(name), false);
    each(OdDgLinkFields(inner, reading_));
    if (!reading_) element_.items.emplace_back(name, writeXmlPropertyList(inner).trimmed(), true);
  }

  template <class Entry>
  void list(const char* name, const char* entryName, std::vector<Entry>& entries) {
    if (reading_) {
      entries.clear();
      for (const OdDgXmlPropertyList* part : element_.getList(name).findLists(entryName)) {
        // OdDgLinkFields needs an element that it could change, so each part is copied.
        OdDgXmlPropertyList copy = *part;
        entries.emplace_back().fields(OdDgLinkFields(copy, true));
      }
      return;
    }
    // An empty list still writes its outer element.
    OdDgXmlPropertyList all(name);
    for (Entry& entry : entries) {
      OdDgXmlPropertyList part(entryName);
      entry.fields(OdDgLinkFields(part, false));
      all.items.emplace_back(part);
    }
    element_.items.emplace_back(all);
  }

 private:
  OdDgXmlPropertyList& element_;
  const bool reading_;
};

// The type is compared before hasSameTarget, which casts to its own class without a check. The
// source plays no part.
bool OdDgLinkNode::isEqual(const SharedLinkNode& other) const {
  return other && getType() == other->getType() && name_ == other->name_ &&
         isValid() == other->isValid() && hasSameTarget(*other);
}

// Children are cloned with all below them, so the two trees share no nodes.
OdDgFolderLinkNode::OdDgFolderLinkNode(const OdDgFolderLinkNode& other) : OdDgLinkNode(other) {
  for (const SharedLinkNode& child : other.children_) addChild(child->clone());
}

// The way in for children, which keeps out null; cloning and comparing rely on that.
void OdDgFolderLinkNode::addChild(const SharedLinkNode& child) {
  if (child) children_.push_back(child);
}

// The order of children counts, and folders of different length are unequal.
bool OdDgFolderLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  const auto& others = static_cast<const OdDgFolderLinkNode&>(node).children_;
  return std::equal(children_.begin(), children_.end(), others.begin(), others.end(),
                    [](const SharedLinkNode& a, const SharedLinkNode& b) { return a->isEqual(b); });
}

// Needed because fields() is empty here: by the text of their targets, any two unknown nodes would
// be equal.
bool OdDgUnknownLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  const auto& other = static_cast<const OdDgUnknownLinkNode&>(node);
  return handlerName_ == other.handlerName_ && handlerData_ == other.handlerData_;
}

// --- what they point to

void OdDgFolderLinkNode::fields(OdDgLinkFields) {}
void OdDgUnknownLinkNode::fields(OdDgLinkFields) {}

void OdDgLinkNode::readTarget(const OdDgXmlPropertyList& from) {
  OdDgXmlPropertyList element = from;
  fields(OdDgLinkFields(element, true));
}

// fields() isn't const, as it also serves reading, so it runs on a clone. The parts are added
// behind what the element already holds.
void OdDgLinkNode::writeTarget(OdDgXmlPropertyList& to) const {
  clone()->fields(OdDgLinkFields(to, false));
}

bool OdDgLinkNode::hasSameTarget(const OdDgLinkNode& node) const {
  OdDgXmlPropertyList own("Target"), other("Target");
  writeTarget(own);
  node.writeTarget(other);
  return writeXmlPropertyList(own) == writeXmlPropertyList(other);
}

void OdDgURLLinkNode::fields(OdDgLinkFields f) { f.text("URL", url_); }

void OdDgFileLinkNode::fields(OdDgLinkFields f) {
  f.document("Moniker", "MSDocMoniker", [this](OdDgLinkFields moniker) {
    moniker.text("FileName", fileName_);
    moniker.text("FullPath", fullPath_);
  });
}

void OdDgModelLinkNode::fields(OdDgLinkFields f) {
  OdDgFileLinkNode::fields(f);
  f.text("ModelName", modelName_);
  f.type("ModelType", type_, kModelTypes);
}

// The caller picks the words, since code 1 is a reference in a design but a bookmark in a
// document.
void OdDgLinkRegion::regionFields(OdDgLinkFields f, const char* const (&types)[2]) {
  f.text("RegionName", regionName_);
  f.type("RegionType", type_, types);
}

void OdDgRegionLinkNode::fields(OdDgLinkFields f) {
  OdDgFileLinkNode::fields(f);
  f.text("ModelName", modelName_);
  regionFields(f, kDesignRegions);
}

void OdDgWordRegionLinkNode::fields(OdDgLinkFields f) {
  OdDgFileLinkNode::fields(f);
  regionFields(f, kDocumentRegions);
}

void OdDgExcelSheetLinkNode::fields(OdDgLinkFields f) {
  OdDgFileLinkNode::fields(f);
  // The sheet's name is stored under ModelName.
  f.text("ModelName", sheetName_);
}

void OdDgPdfRegionInfo::fields(OdDgLinkFields f) {
  regionFields(f, kDocumentRegions);
  f.number("PDFRegionSequenceNumber", sequenceNumber);
}

void OdDgPdfRegionLinkNode::fields(OdDgLinkFields f) {
  OdDgFileLinkNode::fields(f);
  f.list("PDFRegionInfoArray", "PDFRegionInfo", regions_);
}

// Doesn't call the fields() of its base, because the sequence number has another name here and the
// style comes first.
void OdDgWordHeadingInfo::fields(OdDgLinkFields f) {
  f.number("WordHeadingStyle", headingStyle);
  regionFields(f, kDocumentRegions);
  f.number("WordHeadingSequenceNumber", sequenceNumber);
}

void OdDgWordHeadingLinkNode::fields(OdDgLinkFields f) {
  OdDgFileLinkNode::fields(f);
  f.list("WordHeadingInfoArray", "WordHeadingInfo", headings_);
}
