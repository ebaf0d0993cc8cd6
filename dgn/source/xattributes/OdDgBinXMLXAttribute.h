// XAttributes that hold a document of binary XML.
#pragma once

#include "dgn/source/xattributes/OdDgBinXMLData.h"
#include "dgn/source/xattributes/OdDgXAttribute.h"

// What both kinds have: the name of a schema, and a tree.
class OdDgBinXMLDocument {
 public:
  const OdString& getName() const { return name_; }
  void setName(const OdString& name);
  const OdDgBinXMLNode* getRootNode() const { return data_.getRootNode(); }
  void setRootNode(const OdDgBinXMLNode& root) { data_.setRootNode(root); }
  void setRootNodeFrom(const OdDgBinXMLItemPtr& root) { data_.setRootNodeFrom(root); }

 protected:
  void documentFields(OdDgFiler& f);
  OdString name_;
  OdDgBinXMLData data_;
};

class OdDgBinXMLXAttribute : public OdDgXAttribute, public OdDgBinXMLDocument {
  ODDG_XATTRIBUTE(OdDgBinXMLXAttribute, OdDgXAttribute, 0x56FF0001)
  void references(OdDgReferenceVisitor& v) override;  // the colours of the palette in its tree

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t words_[2] = {1, 0};  // carried
};

// An item on an element. The element id names its library, the name that library's schema, and the
// data name its item type.
class OdDgItemTypeXAttribute : public OdDgXAttribute, public OdDgBinXMLDocument {
  ODDG_XATTRIBUTE(OdDgItemTypeXAttribute, OdDgXAttribute, 0x56FF0000)
  static constexpr uint64_t kNoElement = UINT64_MAX;
  ODDG_PLAIN(uint64_t, ElementId, elementId_)  // files keep the low 32 bits
  OdString getDataName() const { return data_.getName(); }
  void setDataName(const OdString& name) { data_.setName(name); }
  void references(OdDgReferenceVisitor& v) override;  // the library

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint64_t elementId_ = 0;
};
