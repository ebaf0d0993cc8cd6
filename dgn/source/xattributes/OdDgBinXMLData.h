// A document of binary XML: a tree of named nodes whose leaves are typed values.
//
//   OdDgBinXMLNode root("Door");
//   root.addValue(OdDgBinXMLValue("Width", 0.9));
//   data.setRootNode(root);
//
// Whatever takes an item stores a copy of it: fill a node before adding it.
#pragma once

#include <memory>

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/elements/OdDgValueList.h"
#include "dgn/source/xattributes/OdDgBECXMLVariant.h"
#include "kit/runtime/OdBytes.h"

class OdDgBinXMLItem;
class OdDgBinXMLNode;
class OdDgBinXMLValue;
using OdDgBinXMLItemPtr = std::shared_ptr<OdDgBinXMLItem>;

class OdDgBinXMLItem {
 public:
  virtual ~OdDgBinXMLItem() = default;
  ODDG_PLAIN(OdString, Name, name_)
  virtual bool isNode() const = 0;
  virtual OdDgBinXMLItemPtr clone() const = 0;  // with all that it holds
  const OdDgBinXMLNode* asNode() const;         // null for a value
  const OdDgBinXMLValue* asValue() const;       // null for a node

 protected:
  explicit OdDgBinXMLItem(const OdString& name) : name_(name) {}

 private:
  OdString name_;
};

class OdDgBinXMLValue : public OdDgBinXMLItem {
 public:
  explicit OdDgBinXMLValue(const OdString& name = {}, OdDgBECXMLVariant value = {})
      : OdDgBinXMLItem(name), value_(std::move(value)) {}
  bool isNode() const override { return false; }
  OdDgBinXMLItemPtr clone() const override { return std::make_shared<OdDgBinXMLValue>(*this); }
  const OdDgBECXMLVariant& getValue() const { return value_; }
  void setValue(const OdDgBECXMLVariant& value) { value_ = value; }

 private:
  OdDgBECXMLVariant value_;
};

// Places beyond the end hold null and can't be changed.
class OdDgBinXMLNode : public OdDgBinXMLItem {
 public:
  explicit OdDgBinXMLNode(const OdString& name = {}) : OdDgBinXMLItem(name) {}
  bool isNode() const override { return true; }
  OdDgBinXMLItemPtr clone() const override;

  const std::vector<OdDgBinXMLItemPtr>& items() const { return items_; }
  size_t getItemCount() const { return items_.size(); }
  OdDgBinXMLItemPtr getItem(size_t index) const { return items_.getAt(index); }
  void setNode(size_t index, const OdDgBinXMLNode& node) { items_.setAt(index, node.clone()); }
  void setValue(size_t index, const OdDgBinXMLValue& value) { items_.setAt(index, value.clone()); }
  void setItem(size_t index, const OdDgBinXMLItemPtr& item);  // null changes nothing
  void addNode(const OdDgBinXMLNode& node) { items_.push_back(node.clone()); }
  void addValue(const OdDgBinXMLValue& value) { items_.push_back(value.clone()); }
  void addItem(const OdDgBinXMLItemPtr& item);  // likewise
  void removeItem(size_t index) { items_.removeAt(index); }

 private:
  friend class OdDgBinXMLReader;
  OdDgValueList<OdDgBinXMLItemPtr> items_;
};

class OdDgBinXMLData {
 public:
  struct Namespace {
    OdString prefix, uri;
  };
  using Strings = std::vector<OdString>;

  // Preset strings are known to both sides and aren't stored. Reading raises eEndOfFile, or
  // eInvalidInput for a tree beyond all reason, and then changes nothing. Writing raises
  // eInvalidInput for such a tree.
  void readBinary(OdByteReader bytes, const Strings& preset = {});
  void writeBinary(OdByteWriter& bytes, const Strings& preset = {}) const;

  // Places beyond the end hold two empty texts and can't be changed.
  size_t getNamespaceCount() const { return namespaces_.size(); }
  Namespace getNamespace(size_t index) const { return namespaces_.getAt(index); }
  void setNamespace(size_t index, const Namespace& pair) { namespaces_.setAt(index, pair); }
  void addNamespace(const Namespace& pair) { namespaces_.push_back(pair); }
  void removeNamespace(size_t index) { namespaces_.removeAt(index); }

  const OdDgBinXMLNode* getRootNode() const { return root_.get(); }  // null in a new one
  // A root that has a name gives it to the document.
  void setRootNode(const OdDgBinXMLNode& root);
  void setRootNodeFrom(const OdDgBinXMLItemPtr& root);  // what is no node changes nothing
  ODDG_PLAIN(OdString, Name, name_)
  ODDG_PLAIN(uint8_t, FlagByte, flagByte_)

 private:
  friend class OdDgBinXMLReader;
  OdString name_;
  uint8_t flagByte_ = 0;
  OdDgValueList<Namespace> namespaces_;
  std::shared_ptr<const OdDgBinXMLNode> root_;
};
