#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"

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
  if (!f.reading() && !data_.getNamespaceCount()) data_.setName(name_);
  f.constant(kSignature);
  f.terminatedText(name_);
  f.kept(words_);
  documentFields(f);
}

void OdDgItemTypeXAttribute::fields(OdDgFiler& f) {
  f.constant(kSignature);
  f.constant(kElementIdTag);
  f.u32(elementId_);
  documentFields(f);
  if (!f.reading()) return;
  if (elementId_ == UINT32_MAX) elementId_ = kNoElement;
  if (data_.getNamespaceCount() <= kSchemaNamespace) return;
  name_ = data_.getNamespace(kSchemaNamespace).uri;
  name_.chop(kVersionLength);
}
