// How an element depends on others, its roots: on whole elements, or on points of them. The roots
// of one linkage are all of one kind; each kind has a class of its own.
//
//   if (const auto link = findDependencyLinkage<OdDgDepLinkageElementId>(element, kMyKey))
//     for (size_t i = 0; i < link->getRootCount(); ++i) use(link->getRoot(i));
#pragma once

#include "dgn/source/elements/linkages/OdDgAssociation.h"
#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgElement;

class OdDgDependencyLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDependencyLinkage, OdDgAttributeLinkage, 0x56D0)
  enum RootKind : uint8_t {
    kElementId = 0,
    kElementIdV = 1,
    kAssocPoint = 2,
    kAssocPointI = 3,
    kFarElementId = 4,
    kFarElementIdV = 5,
    kPath = 6
  };
  static constexpr size_t kMaxRoots = 0xFFFF;  // with more it can't be stored: eInvalidInput
  virtual RootKind getRootKind() const = 0;
  virtual size_t getRootCount() const = 0;
  // The elements of all roots, whatever their kind; of a path the first one.
  std::vector<uint64_t> getElementIds() const;

  // Who made it, and for what.
  uint16_t getApplicationKey() const { return applicationKey_; }
  void setApplicationKey(uint16_t key) { applicationKey_ = key; }
  uint16_t getApplicationValue() const { return applicationValue_; }
  void setApplicationValue(uint16_t value) { applicationValue_ = value; }
  uint16_t getCopyOption() const { return copyOption_; }  // 0 to 3; 0: not copied with the element
  void setCopyOption(uint16_t option) { copyOption_ = option & 3; }
  // Free for makers.
  ODDG_PLAIN_BIT(FlagBit1, otherFlags_, 1u << 1)
  ODDG_PLAIN_BIT(FlagBit2, otherFlags_, 1u << 2)
  ODDG_PLAIN_BIT(FlagBit14, otherFlags_, 1u << 14)
  ODDG_PLAIN_BIT(FlagBit15, otherFlags_, 1u << 15)

  void fields(OdDgFiler& f) override;
  // An element that lies behind an attachment belongs to another design.
  void references(OdDgReferenceVisitor& v) override;

  // Takes the place of the first one with the same application key.
  void storeInMap(LinkageMap& map);

 protected:
  virtual void rootFields(OdDgFiler& f) = 0;
  virtual void forEachElement(const OdDgAssocPointRoot::Visit& visit) = 0;

 private:
  uint16_t copyOption_ = 1;
  uint16_t otherFlags_ = 0;
  uint16_t applicationKey_ = 0, applicationValue_ = 0;
};

// Roots of several values.
struct OdDgElementIdV {
  uint64_t elementId = 0;
  double value = 0;
};
struct OdDgAssocPointI {
  OdDgAssocPointRootPtr point;
  int32_t integer1 = 0, integer2 = 0;
};
struct OdDgFarElementId {
  uint64_t elementId = 0, refAttachmentId = 0;  // the attachment that leads to the element, or 0
};
struct OdDgFarElementIdV {
  uint64_t elementId = 0;
  double value = 0;
  uint64_t refAttachmentId = 0;
};
struct OdDgElementPath {
  double value = 0;
  std::vector<uint64_t> elementIds;
};

template <class RootType, OdDgDependencyLinkage::RootKind kKind>
class OdDgDependencyLinkageTemplate : public OdDgDependencyLinkage {
 public:
  using Root = RootType;
  static constexpr RootKind kRootKind = kKind;
  RootKind getRootKind() const override { return kKind; }
  size_t getRootCount() const override { return roots_.size(); }
  // eInvalidIndex for a place that isn't there.
  const Root& getRoot(size_t i) const { return roots_[checked(i)]; }
  void setRoot(size_t i, const Root& root) { roots_[checked(i)] = root; }
  void removeRoot(size_t i) { roots_.erase(roots_.begin() + long(checked(i))); }
  void appendRoot(const Root& root) { roots_.push_back(root); }

 protected:
  void rootFields(OdDgFiler& f) override;
  void forEachElement(const OdDgAssocPointRoot::Visit& visit) override;

 private:
  size_t checked(size_t i) const {
    if (i >= roots_.size()) throw OdError(eInvalidIndex);
    return i;
  }
  std::vector<Root> roots_;
};

#define ODDG_DEPENDENCY(Class, Root, kind)                                                \
  class Class : public OdDgDependencyLinkageTemplate<Root, OdDgDependencyLinkage::kind> { \
    ODRX_DECLARE(Class, OdDgDependencyLinkage)                                            \
  };
ODDG_DEPENDENCY(OdDgDepLinkageElementId, uint64_t, kElementId)
ODDG_DEPENDENCY(OdDgDepLinkageElementIdV, OdDgElementIdV, kElementIdV)
ODDG_DEPENDENCY(OdDgDepLinkageAssocPoint, OdDgAssocPointRootPtr, kAssocPoint)
ODDG_DEPENDENCY(OdDgDepLinkageAssocPointI, OdDgAssocPointI, kAssocPointI)
ODDG_DEPENDENCY(OdDgDepLinkageFarElementId, OdDgFarElementId, kFarElementId)
ODDG_DEPENDENCY(OdDgDepLinkageFarElementIdV, OdDgFarElementIdV, kFarElementIdV)
ODDG_DEPENDENCY(OdDgDepLinkagePath, OdDgElementPath, kPath)
#undef ODDG_DEPENDENCY

// The first one of its class that an application has put on an element; null when there is none.
OdSmartPtr<OdDgDependencyLinkage> findDependencyLinkage(const OdDgElement& element,
                                                        const OdRxClass* type,
                                                        uint16_t applicationKey,
                                                        int applicationValue);
template <class T = OdDgDependencyLinkage>
OdSmartPtr<T> findDependencyLinkage(const OdDgElement& element, uint16_t applicationKey,
                                    int applicationValue = -1) {
  return findDependencyLinkage(element, T::rxClass(), applicationKey, applicationValue);
}

void registerDgDependencies();
