// The root of everything that a design holds: lines, cells, tables, styles, views, models. One
// class serves as the object that callers use and as the record that files hold:
//
//   class OdDgAcme : public OdDgGraphicsElement {
//     ODDG_ELEMENT(OdDgAcme, OdDgGraphicsElement, 77, 0)  // element type and kind in files
//     const OdGePoint3d& getOrigin() const { return origin_; }
//     void setOrigin(const OdGePoint3d& p) { prepareWrite(); origin_ = p; }
//     bool worldDrawOwn(OdGiWorldDraw& draw) const override;
//    protected:
//     void fields(OdDgFiler& f) override { f.point3d(origin_); }
//     OdResult transformByOwn(const OdGeMatrix3d& m) override;
//    private:
//     OdGePoint3d origin_;
//   };
//   ODRX_DEFINE(OdDgAcme)
//   registerDgElement<OdDgAcme>("OdDgAcme");  // in the family's registration function
//
// Reading, writing, copying, undo and the change between 2D and 3D follow from `fields`.
#pragma once

#include <functional>

#include "dgn/source/elements/CDGDispHeader.h"
#include "dgn/source/elements/OdDgElementId.h"
#include "dgn/source/elements/OdDgElementIterator.h"
#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"
#include "dgn/source/xattributes/OdDgXAttribute.h"
#include "kit/graphics/OdGsModel.h"

class CDGComplexGeneral;
class OdDgElementReactor;
class OdDgIdMapping;
class OdDgReferenceVisitor;
struct OdDgGrip;
struct OdDgGripView;
struct OdDgSnap;

// What has happened to an element, told when the last user who had it open for write lets it go.
class OdDgElementEvents {
 public:
  virtual void elementErased(OdDgElement* element, bool erased) {}
  virtual void elementDeleted(OdDgElement* element) {}
  virtual void openedForModify(OdDgElement* element) {}  // at once
  virtual void elementModified(OdDgElement* element) {}
  virtual void graphicsModified(OdDgElement* element) {}
  virtual void linkagesModified(OdDgElement* element) {}
  virtual void modifiedByUndo(OdDgElement* element) {}
  virtual void appendUndone(OdDgElement* element) {}
  virtual void appendRedone(OdDgElement* element) {}  // an abort has brought it back after that
  virtual void elementClosed(OdDgElementId element) {}

 protected:
  ~OdDgElementEvents() = default;
};

// An element hears of the events of those that have it as a persistent reactor.
class OdDgElement : public OdGiDrawable, public OdDgElementEvents {
  ODRX_DECLARE(OdDgElement, OdGiDrawable)
  OdDgElement();
  ~OdDgElement() override;

  virtual int getElementType() const { return header_.type; }
  virtual int getElementSubType() const { return 255; }

  // For an element whose content tells that another class of its type fits better: the kind of that
  // class.
  virtual int getSpecialSubType() const { return -1; }

  // --- the place in a database
  OdDgElementId elementId() const { return id_; }
  OdDgElementId ownerId() const;
  OdDgDatabase* database() const;  // also that of an element which is meant for one; may be null
  bool isDatabaseResident() const { return id_.stub() && id_.stub()->handle; }
  bool isErased() const { return id_.stub() && id_.stub()->erased; }
  void setDatabase(OdDgDatabase* database);  // of a free-standing element; else eAlreadyInDb
  void setOwnerId(OdDgElementId owner);      // eNotInDatabase without an id

  // --- changes
  // Every operation that changes an element calls this first. eNotOpenForWrite unless the element
  // is new or open for write. In a transaction it keeps what the element was, once for each level.
  void prepareWrite();
  bool isWriteEnabled() const { return writable_; }
  void reopenForWrite();
  void downgradeToRead();                                      // tells already now what has changed
  bool isGraphicsChanged() const { return graphicsChanged_; }  // since it was last closed
  // Until it is allowed again as often. Holds for the components as well.
  void disableUndoRecording(bool disable);
  OdResult erase(bool erasing = true);  // or bring back. This and the next two need write access.
  // Gives the id, the owner and the reactors to a new object, which from now on is the element.
  // This one keeps its components. eIllegalReplacement when this one has no id or that one has.
  void handOverTo(OdDgElement* successor);
  // Each takes the id of the other, which from now on names it. eNoDatabase and eWrongDatabase.
  void swapIdWith(OdDgElementId other);
  void addReactor(OdDgElementReactor* reactor);
  void removeReactor(OdDgElementReactor* reactor);
  const std::vector<OdSmartPtr<OdDgElementReactor>>& getReactors() const;
  // Other elements that are told. Files don't keep them.
  void addPersistentReactor(OdDgElementId element);
  void removePersistentReactor(OdDgElementId element);

  // --- components, of complex elements; null for others
  CDGComplexGeneral* components() const { return components_.get(); }
  OdDgElementIteratorPtr createChildIterator(bool atBeginning = true,
                                             bool skipErased = true) const;  // over none, of others
  virtual bool isAllowedChild(const OdRxClass* type) const { return true; }

  // --- geometry. The first applies to components and to the sizes that linkages hold as well.
  OdResult transformBy(const OdGeMatrix3d& m);
  OdResult getTransformedCopy(const OdGeMatrix3d& m, OdDgElementPtr& copy) const;
  void scale(double factor);  // a change of units: no rotation, nothing but lengths
  // The direction that the element's own plane has as Z; false when it has none.
  virtual bool getElementNormal(OdGeVector3d& normal) const { return false; }
  // Into simpler elements for the same database: those that it is made of, or what it draws. The
  // last two add them to a model or a cell; eWrongObjectType for another owner.
  OdResult explode(std::vector<OdDgElementPtr>& into) const;
  OdResult explodeGeometry(std::vector<OdDgElementPtr>& into) const;
  OdResult explodeToOwner(OdDgElement* owner, std::vector<OdDgElementId>* ids = nullptr) const;
  OdResult explodeGeometryToOwner(OdDgElement* owner,
                                  std::vector<OdDgElementId>* ids = nullptr) const;
  OdResult getGeomExtents(OdGeExtents3d& extents) const final;
  // As a view shows the element; eInvalidExtents where it doesn't. Null for no view.
  OdResult getGeomExtentsInPlane(OdDgElementId view, OdGeExtents3d& extents) const;

  // --- for programs in which users edit elements; see OdDgGripPointsPE.h
  OdResult getOsnapPoints(const OdDgSnap& snap, OdGePoint3dArray& points) const;
  bool isContentSnappable() const;
  OdResult getGripData(const OdDgGripView& view, std::vector<OdDgGrip>& grips) const;
  OdResult getGripPoints(OdGePoint3dArray& points) const;
  OdResult getStretchPoints(OdGePoint3dArray& points) const;
  OdResult moveGripDataAt(const std::vector<OdRxObjectPtr>& data, const OdGeVector3d& offset,
                          int flags);
  OdResult moveGripPointsAt(const std::vector<int>& indices, const OdGeVector3d& offset);
  OdResult moveStretchPointsAt(const std::vector<int>& indices, const OdGeVector3d& offset);
  void gripStatus(int status) const;
  bool transformQuery1() const;
  bool transformQuery2() const;
  void highlight(bool on, const OdGiPath* part = nullptr);
  OdGsNode* getGsNode() const;
  void setGsNode(OdGsNode* node);

  // --- drawing
  uint32_t setAttributes(OdGiSubEntityTraits& traits) const final;
  bool worldDraw(OdGiWorldDraw& draw) const final;
  void viewportDraw(OdGiViewportDraw& draw) const final;
  uint32_t viewportDrawLogicalFlags(OdGiViewportDraw& draw) const final;
  Type drawableType() const final;

  // --- attached data. Linkages of one id keep their order.
  std::vector<OdDgAttributeLinkagePtr> getLinkages(uint16_t id) const;
  std::vector<OdDgAttributeLinkagePtr> getAllLinkages() const;
  void addLinkage(OdDgAttributeLinkage* linkage);
  void addLinkageFromData(uint16_t id, const std::vector<uint8_t>& payload);
  void removeLinkages(uint16_t id);
  void setLinkages(uint16_t id, const std::vector<OdDgAttributeLinkagePtr>& linkages);  // all of it
  // The first of a class, or null. Replacing takes away all of the class and adds the given one, if
  // any; others of the same id stay.
  template <class T>
  OdSmartPtr<T> findLinkage() const {
    for (const OdDgAttributeLinkagePtr& l : getLinkages(T::kPrimaryId))
      if (l->isKindOf(T::rxClass())) return static_cast<T*>(l.get());
    return nullptr;
  }
  // For those who only read: decoded once and shared, until the element's linkage changes.
  template <class T>
  OdSmartPtr<const T> peekLinkage() const {
    return static_cast<const T*>(peekLinkage(T::kPrimaryId, T::rxClass()));
  }
  std::vector<OdSmartPtr<const OdDgAttributeLinkage>> peekLinkages(uint16_t id) const;
  template <class T>
  void replaceLinkage(T* linkage) {
    replaceLinkages({T::rxClass()}, T::kPrimaryId, linkage);
  }
  void replaceLinkages(const std::vector<OdRxClass*>& classes, uint16_t id,
                       OdDgAttributeLinkage* linkage);
  const LinkageMap& linkages() const { return linkages_; }
  LinkageMap& editLinkages();  // as bytes

  // Texts that an element keeps in linkages: 1 is its name, 2 its description.
  OdString getStringLinkage(uint32_t stringId) const;
  void setStringLinkage(uint32_t stringId, const OdString& text);  // empty removes it

  std::vector<OdDgXAttributePtr> getXAttributes(uint32_t handlerId) const;
  std::vector<OdDgXAttributePtr> getAllXAttributes() const;
  template <class T>
  OdSmartPtr<T> findXAttribute() const {
    for (const OdDgXAttributePtr& x : getXAttributes(T::kHandlerId))
      if (x->isKindOf(T::rxClass())) return static_cast<T*>(x.get());
    return nullptr;
  }
  // For those who only read: decoded once and shared, until the element's XAttribute changes.
  template <class T>
  OdSmartPtr<const T> peekXAttribute() const {
    return static_cast<const T*>(peekXAttribute(T::kHandlerId, T::rxClass()));
  }
  std::vector<OdSmartPtr<const OdDgXAttribute>> peekXAttributes(uint32_t handlerId) const;
  void addXAttribute(OdDgXAttribute* xAttribute);
  void removeXAttributes(uint32_t handlerId);
  void removeXAttribute(uint32_t handlerId, uint32_t number);
  void replaceXAttribute(OdDgXAttribute* xAttribute);  // that of its kind and number, if any
  const OdDgXAttributeSet* xAttributes() const { return xAttributes_.get(); }

  // --- the record
  const CDGDispHeader& header() const { return header_; }
  CDGDispHeader& editHeader() {
    prepareWrite();
    return header_;
  }
  bool getHeaderFlagBit11() const { return header_.has(CDGDispHeader::kBit11); }
  void setHeaderFlagBit11(bool on) { editHeader().set(CDGDispHeader::kBit11, on); }
  // Raises eInvalidInput or eEndOfFile for a record that can't be read; a warning tells of a header
  // that had to be mended.
  void readFromFiler(OdByteReader record, OdDgFiler::Kind kind, OdDgDatabase* database,
                     OdString* warning = nullptr);
  void writeToFiler(OdByteWriter& out, OdDgFiler::Kind kind);
  // The last step of reading, also for an element without any.
  void loadXAttributes(OdDgXAttributeSet set);

  // --- copies
  OdRxObjectPtr clone() const override;              // with its components
  void copyFrom(const OdRxObject* source) override;  // its own XAttributes stay, behind the new
  // The element itself, or a new one of the other form, where its type has both.
  virtual OdDgElementPtr convertTo(bool is3d) const;
  OdDgElementPtr convertTo2d() const { return convertTo(false); }
  OdDgElementPtr convertTo3d() const { return convertTo(true); }
  // With the components, into the mapping's destination, where the copy is nobody's yet. The second
  // one brings along what the element refers to. Null when something stands for the element
  // already. See OdDgDatabase::cloneElementsToOwnerId.
  OdDgElementPtr deepClone(OdDgIdMapping& mapping);
  OdDgElementPtr wblockClone(OdDgIdMapping& mapping);
  // The other elements, levels, styles and colours that this one names, in its own record and in
  // what is attached to it.
  virtual void copySymbologyTo(OdDgReferenceVisitor& v);
  void collectLinkageReferences(OdDgReferenceVisitor& v);
  void collectXAttributeReferences(OdDgReferenceVisitor& v);
  // Make a copy name other copies.
  void remapSymbologyIds(OdDgIdMapping& mapping);
  virtual void remapLinkageIds(OdDgIdMapping& mapping);
  virtual void remapXAttributeIds(OdDgIdMapping& mapping);

  // Told when the whole file that the element comes from has been read.
  virtual void onLoaded() {}

  OdGiId drawableId() const override { return id_; }

  // --- what classes answer to the questions above, unless an overrule does (OdDgOverrules.h)
  virtual uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const { return kNone; }
  virtual bool worldDrawOwn(OdGiWorldDraw& draw) const { return true; }
  virtual void viewportDrawOwn(OdGiViewportDraw& draw) const {}
  virtual uint32_t viewportDrawLogicalFlagsOwn(OdGiViewportDraw& draw) const { return 0; }
  virtual Type drawableTypeOwn() const { return kGeometry; }
  // Of an element that isn't drawn: an empty box, and eNotApplicable.
  virtual OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const;
  virtual OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const {
    return getGeomExtentsOwn(extents);
  }
  virtual OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const {
    return eCannotExplodeEntity;
  }
  OdResult transformWithAttachments(const OdGeMatrix3d& m);
  OdResult getTransformedCopyOwn(const OdGeMatrix3d& m, OdDgElementPtr& copy) const;
  void highlightOwn(bool on, const OdGiPath* part);
  OdDgElementPtr deepCloneOwn(OdDgIdMapping& mapping);
  OdDgElementPtr wblockCloneOwn(OdDgIdMapping& mapping);
  virtual OdResult openHookOwn(OdDgOpenMode mode) { return eOk; }  // both may refuse
  virtual OdResult onErase(bool erasing) { return eOk; }
  virtual void onClose() {}

 protected:
  // What stands in the record between the header and the linkages.
  virtual void fields(OdDgFiler& f) {}
  virtual OdResult transformByOwn(const OdGeMatrix3d& m) { return eOk; }
  virtual void scaleOwn(double factor);  // as transformByOwn does, unless a class knows better

  // For members that live in linkages or XAttributes: after these were read, and before they are
  // written.
  virtual void attachedDataLoaded() {}
  virtual void prepareAttachedData() {}
  virtual void beforeAppend(OdDgDatabase& database) {}  // to a design that isn't being loaded
  virtual void onOwnerChanged(OdDgElement& owner) {}
  virtual void onHandOver(OdDgElement& successor) {}  // both before it happens
  virtual void onSwapId(OdDgElementId other) {}
  virtual void onChildClosed(OdDgElement& child) {}  // that has been changed

  // Over a list of ids that the element has.
  OdDgElementIteratorPtr iterate(const std::vector<OdDgElementId>& ids, bool atBeginning,
                                 bool skipErased) const;
  void makeComplex();  // called by the constructors of classes with components
  void onLastUserGoes() override;
  void destroy() override;

  CDGDispHeader header_;
  // For classes that have one form for 2D and 3D: a new element is what its owner is, unless it has
  // been told or read otherwise.
  bool is3dAsOwner_ = false;

 private:
  friend class OdDgDatabase;
  friend class OdDgTransactions;
  friend class OdDgElementId;
  friend class CDGComplexGeneral;

  OdResult handOut(OdResult status, const std::vector<OdDgElementPtr>& parts,
                   std::vector<OdDgElementPtr>& into) const;
  const OdDgAttributeLinkage* peekLinkage(uint16_t id, const OdRxClass* type) const;
  const OdDgXAttribute* peekXAttribute(uint32_t handlerId, const OdRxClass* type) const;
  void checkWriteEnabled() const;
  void markModified();  // all of prepareWrite but keeping the former state
  void beginUndo();
  void giveUpId();  // it is like a new element again
  void outliveDatabase();
  void sendCloseNotifications();
  template <class... Args>
  void notify(void (OdDgElementEvents::*event)(Args...), Args... args);
  // Calls a change on every linkage object, and stores those that answer true.
  template <class Change>
  void changeLinkages(Change change);
  std::function<void()> keepState();  // that brings back what the element is now

  OdDgElementId id_;
  OdDgDatabase* database_ = nullptr;  // while there is no id
  LinkageMap linkages_;
  std::unique_ptr<OdDgXAttributeSet> xAttributes_;
  std::unique_ptr<CDGComplexGeneral> components_;
  struct Watchers;  // few elements have any
  Watchers& watchers();
  std::vector<OdDgElementId>& editPersistentReactors();
  std::unique_ptr<Watchers> watchers_;
  uint32_t keptUpTo_ = 0;  // how many undo records there were with the last one of its state
  int undoDisabled_ = 0;
  bool isEnrolled_ = false;  // the open transactions hold it

  // Since it was last closed.
  bool writable_ = true;
  bool isWriting_ = false;
  bool isNew_ = true;
  bool modified_ = false;
  bool graphicsChanged_ = false;
  bool linkagesChanged_ = false;
  bool undone_ = false;
  bool isAppendInQuestion_ = false;  // undone, and nobody has been told yet
  bool erasedWhenClosed_ = false;
};

template <class T>
OdSmartPtr<T> OdDgElementId::open(OdDgOpenMode mode, bool openErased) const {
  const OdDgElementPtr e = openElement(mode, openErased);
  return e && e->isKindOf(T::rxClass()) ? static_cast<T*>(e.get()) : nullptr;
}

#define ODDG_ELEMENT(Class, ParentClass, Type, SubType)                \
  ODRX_DECLARE(Class, ParentClass)                                     \
  static constexpr int kElementType = Type, kElementSubType = SubType; \
  int getElementType() const override { return Type; }                 \
  int getElementSubType() const override { return SubType; }

class OdDgElementReactor : public OdRxObject, public OdDgElementEvents {
  ODRX_DECLARE(OdDgElementReactor, OdRxObject)
  virtual void transformed(OdDgElement* element, const OdGeMatrix3d& m) {}  // at once
};

// Which class stands for a record: by element type, and by the kind that some types have besides.
class ElementClassMap {
 public:
  static void setClass(int type, int subType, OdRxClass* elementClass);
  static void removeClass(int type, int subType);
  static OdDgElementPtr createElement(int type, int subType);  // null when there is no class
  static void clear();
};

template <class T>
void registerDgElement(const char* name) {
  ElementClassMap::setClass(T::kElementType, T::kElementSubType,
                            &OdRxClass::registerClass<T>(name));
}
