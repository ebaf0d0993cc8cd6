// Everything that has a handle in a drawing.
#pragma once

#include <memory>
#include <vector>

#include "kit/database/OdDb.h"
#include "kit/database/OdDbObjectId.h"
#include "kit/database/OdResBuf.h"

class OdDbFields;
struct OdDbForeignData;

// Objects that belong to one entity and follow it in a file: vertices, attributes, and their end
// mark.
struct OdDbSubObjects {
  OdDbSubObjects() = default;
  OdDbSubObjects(
      const OdDbSubObjects& o);  // a copy has copies of the parts, which are in no database

  std::vector<OdDbObjectId> ids;
  std::vector<OdSmartPtr<OdDbObject>>
      loose;  // of an entity that is in no database; they go in with it
  OdDbObjectId end;
  // DWG files before 2004 name only the first and the last of a chain: their reader then finds both
  // here, and completes the list.
  bool isChain = false;

  // The parts that are there and of a class, in their order.
  template <class Part, class Each>
  void forEach(Each each) const;

  // The references of a DWG file; optional ones begin with a bit that says whether there are any.
  void referenceFields(OdDbFields& f, bool optional);
};

class OdDbObject : public OdRxObject {
  ODRX_DECLARE(OdDbObject, OdRxObject)
  OdDbObject() = default;
  OdDbObject(const OdDbObject& o);  // a copy is free-standing: no id, no owner, no reactors

  OdDbObjectId objectId() const { return OdDbObjectId(stub_); }
  OdDbHandle handle() const { return stub_ ? stub_->handle : 0; }
  OdDbDatabase* database() const { return stub_ ? stub_->database : nullptr; }
  OdDbObjectId ownerId() const { return owner_; }
  void setOwnerId(OdDbObjectId id) { owner_ = id; }

  bool isErased() const { return erased_; }
  virtual void erase(bool erasing = true);  // with its sub-objects

  // The data of this class, stated once for all formats; see OdDbFields.h.
  virtual void fields(OdDbFields&) {}
  // In DXF files, what all objects of a family have in front of that.
  virtual void sharedFields(OdDbFields&) {}
  // The class under which a file gets the object; it goes with what fields() writes.
  virtual const OdRxClass* saveAs(const OdDbFields&) const { return isA(); }
  // What is carried of an object whose class is unknown; null for all others.
  virtual OdDbForeignData* foreign() { return nullptr; }
  const OdDbForeignData* foreign() const { return const_cast<OdDbObject*>(this)->foreign(); }
  // Called once when the whole drawing has been read.
  virtual void afterLoad() {}
  virtual OdDbSubObjects* subObjects() { return nullptr; }
  const OdDbSubObjects* subObjects() const { return const_cast<OdDbObject*>(this)->subObjects(); }

  OdDbObjectId extensionDictionary() const {
    return extras_ ? extras_->dictionary : OdDbObjectId();
  }
  void setExtensionDictionary(OdDbObjectId id) { extras().dictionary = id; }
  OdDbObjectId createExtensionDictionary();  // the present one when there is one

  const std::vector<OdDbObjectId>& persistentReactors() const;
  void addPersistentReactor(OdDbObjectId id);
  void removePersistentReactor(OdDbObjectId id);

  // Extended data: chains that each begin with a 1001 item naming their application.
  // A copy; empty name: all, one behind the other.
  OdResBufPtr xData(const OdString& application = {}) const;
  // Of all of them, without a copy.
  template <class Each>
  void forEachXDataItem(Each each) const {
    if (!extras_) return;
    for (const XData& x : extras_->xdata)
      for (const OdResBuf* item = x.chain; item; item = item->next()) each(*item);
  }
  // Replaces the data of the application that the chain names; a chain of the 1001 item alone
  // removes it. The chain belongs to the object from now on.
  void setXData(const OdResBufPtr& chain);
  // What a file of that release gets: with data that older releases have no fields for.
  virtual OdResBufPtr xDataToSave(OdDb::DwgVersion) const { return xData(); }

  // Groups of a DXF file that no field of the class took; written back as they were.
  struct RawGroup {
    int code;
    QByteArray value;
  };
  const std::vector<RawGroup>& unknownGroups() const;
  void setUnknownGroups(std::vector<RawGroup> groups) { extras().unknown = std::move(groups); }

 private:
  friend class OdDbDatabase;
  struct XData {
    OdString application;
    OdResBufPtr chain;
  };
  struct Extras {
    OdDbObjectId dictionary;
    std::vector<OdDbObjectId> reactors;
    std::vector<XData> xdata;
    std::vector<RawGroup> unknown;
  };
  Extras& extras() {
    if (!extras_) extras_ = std::make_unique<Extras>();
    return *extras_;
  }

  OdDbStub* stub_ = nullptr;
  OdDbObjectId owner_;
  std::unique_ptr<Extras> extras_;  // most objects have none of it
  bool erased_ = false;
};
using OdDbObjectPtr = OdSmartPtr<OdDbObject>;

// ODDB_DECLARE adds to ODRX_DECLARE what every concrete drawing object has.
#define ODDB_DECLARE(Class, ParentClass) \
  ODRX_DECLARE(Class, ParentClass)       \
  OdRxObjectPtr clone() const override { return odNew<Class>(*this); }

template <class T>
T* OdDbObjectId::get() const {
  OdDbObject* o = stub_ ? stub_->object : nullptr;
  return o && !o->isErased() && o->isKindOf(T::rxClass()) ? static_cast<T*>(o) : nullptr;
}
template <class Part, class Each>
void OdDbSubObjects::forEach(Each each) const {
  for (OdDbObjectId id : ids)
    if (Part* part = id.get<Part>()) each(*part);
  for (const OdDbObjectPtr& o : loose)
    if (o->isKindOf(Part::rxClass())) each(static_cast<Part&>(*o));
}
inline bool OdDbObjectId::isErased() const { return isValid() && stub_->object->isErased(); }
