// The item types that users have defined, a library of them to an element. Its record holds them as
// the XML text of a schema, which is made anew only after a change. A text that is too long for one
// record goes on in components.
//
//   const auto library = OdDgItemTypeLibrary::createObject();
//   library->setName("Furniture");
//   library->addItemType(sofa);
//   database->getTagDefinitionSetTable()->add(library);
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/itemtypes/OdDgItemType.h"
#include "dgn/source/tables/OdDgStoreWords.h"
#include "dgn/source/tables/OdDgTagDefinitionXml.h"

// It hands out its own item types, not copies. What becomes of them is taken back with an aborted
// transaction. Looking for one that isn't there gives null; changes that the library refuses do
// nothing.
class OdDgItemTypeLibrary : public OdDgElement {
  ODDG_ELEMENT(OdDgItemTypeLibrary, OdDgElement, OdDgType::kDgnStoreHeader,
               OdDgKind::kItemTypeLibrary)
  OdDgItemTypeLibrary();
  ~OdDgItemTypeLibrary() override;
  // By its name or that of its schema, whatever the letters' case.
  static OdSmartPtr<OdDgItemTypeLibrary> find(OdDgDatabase& database, const OdString& name);

  OdString getSchemaName() const;
  OdString getName() const;  // the same without the beginning that all libraries have
  // The text becomes the label and, escaped, the name. False when it needed escapes.
  bool setName(const OdString& text);
  OdString getLookupName() const override { return getName(); }
  const OdString& getDisplayLabel() const { return schema_.displayLabel; }
  void setDisplayLabel(const OdString& text);
  const OdString& getDescription() const { return schema_.description; }
  void setDescription(const OdString& text);

  size_t getItemTypeCount() const { return schema_.itemTypes.size(); }
  OdDgItemTypePtr getItemType(size_t index) const;
  OdDgItemTypePtr getItemTypeByName(const OdString& name) const {
    return getItemType(schema_.itemTypes.placeOf(name));
  }
  void setItemType(const OdDgItemTypePtr& type);  // in place of its namesake, or behind all
  void addItemType(const OdDgItemTypePtr& type) { setItemType(type); }
  void setItemTypeAt(size_t index, const OdDgItemTypePtr& type);  // needs a name that no other has
  void removeItemType(size_t index);
  void removeItemTypeByName(const OdString& name) {
    removeItemType(schema_.itemTypes.placeOf(name));
  }
  bool isModified() const;  // or any item type, since the text was read or made

  // A record that can't be understood is kept whole. In raw mode those bytes are written, whatever
  // becomes of the item types; outside of it there are none.
  bool isRawDataMode() const { return isRaw_; }
  void setRawDataMode(bool raw);
  size_t getRawDataSize() const { return rawData_.size(); }
  const std::vector<uint8_t>& getRawData() const { return rawData_; }
  void setRawData(const std::vector<uint8_t>& record);

  OdString getSchemaXmlText() const { return holder_.getXmlString(); }  // as last read or written
  void onLoaded() override;

 protected:
  void beforeAppend(OdDgDatabase& database) override { watchTransactions(database); }
  virtual bool isEditable() const { return true; }
  void fields(OdDgFiler& f) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;
  void readECSchema(const OdString& text);  // eInvalidInput, and no change, for what is no schema

  OdDgTagDefinitionXml holder_;
  bool isRaw_ = false;
  std::vector<uint8_t> rawData_;

 private:
  struct Schema {
    Schema();
    OdString name, displayLabel, description, version = "01.00", prefix;
    OdString defaultNamespace, ecNamespace;
    std::vector<OdDgXmlPropertyList> references;
    OdDgEcComponentList<OdDgItemType> itemTypes;
    std::vector<OdDgXmlProperty> otherContent;
    uint32_t nextClassId = 1, nextStructId = 0x80001;
    uint32_t& nextIdFor(const OdDgItemType& type);
    void count(const OdDgItemType& type);
  };
  class Keeper;
  void watchTransactions(OdDgDatabase& database);
  void keepItemTypes();
  bool beginChange();
  void writeECSchema();
  void storeFurtherPieces();
  void readRecord(OdDgFiler& f, const std::vector<uint8_t>& furtherPieces = {});
  void writeRecord(OdDgFiler& f);

  Schema schema_;
  OdDgStoreWords words_;
  bool modified_ = true;
  OdSmartPtr<Keeper> keeper_;
};

// The schema of a program, not of users. It hands out copies of its item types, and can be changed
// only by its text.
class OdDgXMLSchemaContainer : public OdDgItemTypeLibrary {
  ODDG_ELEMENT(OdDgXMLSchemaContainer, OdDgItemTypeLibrary, OdDgType::kDgnStoreHeader,
               OdDgKind::kXmlSchemaContainer)
  // An empty text changes nothing; eInvalidInput for another that is no schema.
  void setSchemaXmlText(const OdString& text);

 protected:
  bool isEditable() const override { return false; }
};
