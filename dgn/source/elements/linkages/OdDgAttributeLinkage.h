// Linkages as objects: made from an element's bytes when somebody asks, and turned back into bytes
// when they are added to an element. Changing one changes no element.
//
//   class OdDgThicknessLinkage : public OdDgAttributeLinkage {
//     ODDG_LINKAGE(OdDgThicknessLinkage, OdDgAttributeLinkage, 0x56D4)
//     ODDG_PLAIN(double, Thickness, thickness_)
//     void fields(OdDgFiler& f) override { f.real(thickness_); }
//    private:
//     double thickness_ = 0;
//   };
//   ODRX_DEFINE(OdDgThicknessLinkage)  // in the .cpp
//   registerDgLinkage<OdDgThicknessLinkage>("OdDgThicknessLinkage");
#pragma once

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/elements/OdDgValueList.h"
#include "dgn/source/elements/linkages/LinkageMap.h"
#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdRxObject.h"

class OdDgReferenceVisitor;

class OdDgAttributeLinkage : public OdRxObject {
  ODRX_DECLARE(OdDgAttributeLinkage, OdRxObject)
  virtual uint16_t getPrimaryId() const = 0;
  // The payload behind the header. What a file holds beyond it is kept.
  virtual void fields(OdDgFiler& f) = 0;

  // For sizes that follow a transformation of the element; the normal is null for a 2D
  // element, and for one without a plane. True when something has changed.
  virtual bool transformBy(const OdGeMatrix3d& m, const OdGeVector3d* normal) { return false; }
  // Between the 2D and the 3D form, likewise.
  virtual bool convertTo(bool is3d) { return false; }
  virtual void references(OdDgReferenceVisitor& v) {}

  void read(const LinkageMap::Linkage& from, OdDgDatabase* database = nullptr);
  std::vector<uint8_t> getData();
  // With its primary id, and with the size that its data has now when that is asked for.
  OdDgAttributeLinkageHeader getHeader(bool withSize = false);
  virtual void setHeaderFlags(
      const OdDgAttributeLinkageHeader& from);  // bit 15 and the modified bit

 protected:
  // For kinds that older files end earlier: what is missing keeps its usual value.
  static bool endsBefore(OdDgFiler& f, uint64_t size);

 private:
  OdDgAttributeLinkageHeader header_;
  std::vector<uint8_t> tail_;
};
using OdDgAttributeLinkagePtr = OdSmartPtr<OdDgAttributeLinkage>;

// Any linkage whose kind is unknown or whose bytes its class can't read.
class OdDgProxyLinkage : public OdDgAttributeLinkage {
  ODRX_DECLARE(OdDgProxyLinkage, OdDgAttributeLinkage)
  explicit OdDgProxyLinkage(uint16_t id = 0) : primaryId_(id) {}
  uint16_t getPrimaryId() const override { return primaryId_; }
  void setData(const std::vector<uint8_t>& payload) { payload_ = payload; }
  void setHeaderFlags(const OdDgAttributeLinkageHeader& from) override {  // and its id
    OdDgAttributeLinkage::setHeaderFlags(from);
    primaryId_ = from.getLinkageId();
  }
  void fields(OdDgFiler& f) override { f.rest(payload_); }

 private:
  std::vector<uint8_t> payload_;
  uint16_t primaryId_;
};

// Chooses the class for a payload, or answers null for a proxy. Several classes may share an id.
using OdDgLinkageCreator = OdDgAttributeLinkagePtr (*)(OdByteReader payload);

class LinkageFactoryMap {
 public:
  // The former creator is handed back; null removes.
  static OdDgLinkageCreator registerCreator(uint16_t id, OdDgLinkageCreator creator);
  static OdDgAttributeLinkagePtr createLinkage(const LinkageMap::Linkage& from,
                                               OdDgDatabase* database);
  // The same, made once for as long as the bytes stay as they are.
  static const OdDgAttributeLinkage& decoded(const LinkageMap::Linkage& from,
                                             OdDgDatabase* database);
  static void clear();
};

#define ODDG_LINKAGE(Class, ParentClass, Id) \
  ODRX_DECLARE(Class, ParentClass)           \
  static constexpr uint16_t kPrimaryId = Id; \
  uint16_t getPrimaryId() const override { return Id; }

// For a class that has its primary id alone.
template <class T>
void registerDgLinkage(const char* name) {
  OdRxClass::registerClass<T>(name);
  LinkageFactoryMap::registerCreator(
      T::kPrimaryId, [](OdByteReader) -> OdDgAttributeLinkagePtr { return odNew<T>(); });
}
