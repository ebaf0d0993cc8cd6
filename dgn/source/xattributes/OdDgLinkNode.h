// Trees of links: folders, and leaves that name a file, a place in a file or a web address.
#pragma once

#include <cstdint>
#include <memory>

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/elements/OdDgValueList.h"
#include "kit/runtime/OdString.h"

class OdDgLinkFields;
class OdDgLinkNode;
class OdDgXmlPropertyList;
using SharedLinkNode = std::shared_ptr<OdDgLinkNode>;

// What kind of model or place a link names. Files hold a word; the text counts only for code 0.
struct OdDgLinkTargetType {
  enum : uint32_t { kOther = 0, kDesign = 1, kSheet = 2 };  // of models
  enum : uint32_t { kReference = 1, kView = 2 };            // of regions of a design
  enum : uint32_t { kBookmark = 1, kHeading = 2 };          // of regions of a document
  uint32_t code = kOther;
  OdString text;
};

class OdDgLinkNode {
 public:
  enum Type : uint32_t {
    kUnknown,
    kFolder,
    kFile,
    kModel,
    kRegion,
    kPdfRegion,
    kExcelSheet,
    kWordHeading,
    kWordRegion,
    kUrl
  };
  virtual ~OdDgLinkNode() = default;
  virtual Type getType() const = 0;
  bool isValid() const { return valid_ || getType() == kFolder; }
  void setValid(bool valid) { valid_ = valid; }
  ODDG_PLAIN(OdString, Name, name_)
  // The document that it was read from, which says more than a node knows. Empty for a new node.
  ODDG_PLAIN(OdString, Source, source_)
  virtual SharedLinkNode clone() const = 0;  // with all below it
  bool isEqual(const SharedLinkNode& other) const;
  // What it points to, as the parts of an XML element.
  void readTarget(const OdDgXmlPropertyList& from);
  void writeTarget(OdDgXmlPropertyList& to) const;

 protected:
  virtual bool hasSameTarget(const OdDgLinkNode& ofSameType) const;
  virtual void fields(OdDgLinkFields f) = 0;

 private:
  OdString name_, source_;
  bool valid_ = true;
};

#define ODDG_LINK_NODE(Class, type)              \
 protected:                                      \
  void fields(OdDgLinkFields f) override;        \
                                                 \
 public:                                         \
  Type getType() const override { return type; } \
  SharedLinkNode clone() const override { return std::make_shared<Class>(*this); }

// Of a kind that we don't know: it keeps what a file says of it.
class OdDgUnknownLinkNode : public OdDgLinkNode {
  ODDG_LINK_NODE(OdDgUnknownLinkNode, kUnknown)
  ODDG_PLAIN(OdString, HandlerName, handlerName_)
  ODDG_PLAIN(OdString, HandlerData, handlerData_)  // XML

 protected:
  bool hasSameTarget(const OdDgLinkNode& ofSameType) const override;

 private:
  OdString handlerName_, handlerData_;
};

class OdDgFolderLinkNode : public OdDgLinkNode {
  ODDG_LINK_NODE(OdDgFolderLinkNode, kFolder)
  explicit OdDgFolderLinkNode(const OdString& name = {}) { setName(name); }
  OdDgFolderLinkNode(const OdDgFolderLinkNode& other);  // copies the children
  OdDgFolderLinkNode& operator=(const OdDgFolderLinkNode&) = delete;
  const std::vector<SharedLinkNode>& children() const { return children_; }
  size_t getChildCount() const { return children_.size(); }
  SharedLinkNode getChild(size_t index) const { return children_.getAt(index); }  // or null
  void addChild(const SharedLinkNode& child);                                     // unless null

 protected:
  bool hasSameTarget(const OdDgLinkNode& ofSameType) const override;

 private:
  OdDgValueList<SharedLinkNode> children_;
};

class OdDgURLLinkNode : public OdDgLinkNode {
  ODDG_LINK_NODE(OdDgURLLinkNode, kUrl)
  ODDG_PLAIN(OdString, Url, url_)

 private:
  OdString url_;
};

class OdDgFileLinkNode : public OdDgLinkNode {
  ODDG_LINK_NODE(OdDgFileLinkNode, kFile)
  ODDG_PLAIN(OdString, FileName, fileName_)
  ODDG_PLAIN(OdString, FullPath, fullPath_)

 private:
  OdString fileName_, fullPath_;
};

class OdDgModelLinkNode : public OdDgFileLinkNode {
  ODDG_LINK_NODE(OdDgModelLinkNode, kModel)
  ODDG_PLAIN(OdString, ModelName, modelName_)
  ODDG_PLAIN(uint32_t, ModelType, type_.code)
  ODDG_PLAIN(OdString, ModelTypeName, type_.text)

 private:
  OdString modelName_;
  OdDgLinkTargetType type_;
};

// A named place in a file.
class OdDgLinkRegion {
 public:
  ODDG_PLAIN(OdString, RegionName, regionName_)
  ODDG_PLAIN(uint32_t, RegionType, type_.code)
  ODDG_PLAIN(OdString, RegionTypeName, type_.text)

 protected:
  void regionFields(OdDgLinkFields f, const char* const (&types)[2]);

 private:
  OdString regionName_;
  OdDgLinkTargetType type_;
};

class OdDgRegionLinkNode : public OdDgFileLinkNode, public OdDgLinkRegion {
  ODDG_LINK_NODE(OdDgRegionLinkNode, kRegion)
  ODDG_PLAIN(OdString, ModelName, modelName_)

 private:
  OdString modelName_;
};

class OdDgWordRegionLinkNode : public OdDgFileLinkNode, public OdDgLinkRegion {
  ODDG_LINK_NODE(OdDgWordRegionLinkNode, kWordRegion)
};

class OdDgExcelSheetLinkNode : public OdDgFileLinkNode {
  ODDG_LINK_NODE(OdDgExcelSheetLinkNode, kExcelSheet)
  ODDG_PLAIN(OdString, SheetName, sheetName_)

 private:
  OdString sheetName_;
};

struct OdDgPdfRegionInfo : OdDgLinkRegion {
  int32_t sequenceNumber = 0;
  void fields(OdDgLinkFields f);
};

struct OdDgWordHeadingInfo : OdDgPdfRegionInfo {
  int32_t headingStyle = 0;
  void fields(OdDgLinkFields f);
};

class OdDgPdfRegionLinkNode : public OdDgFileLinkNode {
  ODDG_LINK_NODE(OdDgPdfRegionLinkNode, kPdfRegion)
  size_t getRegionInfoCount() const { return regions_.size(); }
  OdDgPdfRegionInfo getRegionInfo(size_t index) const { return regions_.getAt(index); }  // or empty
  void addRegionInfo(const OdDgPdfRegionInfo& region) { regions_.push_back(region); }

 private:
  OdDgValueList<OdDgPdfRegionInfo> regions_;
};

class OdDgWordHeadingLinkNode : public OdDgFileLinkNode {
  ODDG_LINK_NODE(OdDgWordHeadingLinkNode, kWordHeading)
  size_t getHeadingInfoCount() const { return headings_.size(); }
  OdDgWordHeadingInfo getHeadingInfo(size_t index) const { return headings_.getAt(index); }
  void addHeadingInfo(const OdDgWordHeadingInfo& heading) { headings_.push_back(heading); }

 private:
  OdDgValueList<OdDgWordHeadingInfo> headings_;
};

#undef ODDG_LINK_NODE
