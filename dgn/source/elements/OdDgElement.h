// The root of everything that a design holds: lines, cells, tables, styles, views, models. One
// class serves as the object that callers use and as the record that files hold:
//
//   class OdDgAcme : public OdDgGraphicsElement {
//     ODDG_ELEMENT(OdDgAcme, OdDgGraphicsElement, 77, 0)  // type and kind: OdDgElementTypes.h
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
#include <optional>

#include "dgn/source/elements/CDGDispHeader.h"
#include "dgn/source/elements/ElementClassMap.h"
#include "dgn/source/elements/OdDgAttachedData.h"
#include "dgn/source/elements/OdDgChangeState.h"
#include "dgn/source/elements/OdDgElementId.h"
#include "dgn/source/elements/OdDgElementIterator.h"
#include "dgn/source/elements/OdDgElementWatchers.h"

class CDGComplexGeneral;
class OdDgIdMapping;
class OdDgReferenceVisitor;
class OdDgUndoFiler;
struct OdDgGrip;
struct OdDgGripView;
struct OdDgSnap;

// An element hears of the events of those that have it as a persistent reactor.
class OdDgElement : public OdGiDrawable, public OdDgElementEvents, public OdDgAttachedData {
  ODRX_DECLARE(OdDgElement, OdGiDrawable)
  OdDgElement();
  ~OdDgElement() override;
  // ===== To read, draw and convert designs
  virtual int getElementType() const { return header_.type; }
  virtual int getElementSubType() const { return 255; }

  // For an element whose content tells that another class of its type fits better: the kind of that
  // class.
  virtual int getSpecialSubType() const { return -1; }

  // By which the design knows an element that belongs to no model. Empty for one without a name.
  virtual OdString getLookupName() const { return getStringLinkage(1); }
  // A design has one of these, and what refers to it doesn't tell which.
  virtual bool isOneOfItsKind() const { return false; }

  // --- the place in a database
  OdDgElementId elementId() const { return id_; }
  OdDgStub* getElementIdStub() const { return id_.stub(); }
  OdDgElementId ownerId() const;
  OdDgDatabase* database() const;  // also that of an element which is meant for one; may be null
  bool isDatabaseResident() const { return id_.stub() && id_.stub()->handle; }
  bool isErased() const { return id_.stub() && id_.stub()->erased; }
  // Of a free-standing element; else eAlreadyInDb.
  void setDatabase(OdDgDatabase* database, bool withComponents = true);
  void setOwnerId(OdDgElementId owner);  // needs write access; eNotInDatabase without an id

  // --- changes
  // Every operation that changes an element calls this first. eNotOpenForWrite unless the element
  // is new or open for write. In a transaction it keeps what the element was, once for each level.
  // Without `autoUndo` the caller records how to take the change back; without `recordModified`
  // nobody hears of it.
  void prepareWrite(bool autoUndo = true, bool recordModified = true);
  // Another one after each change, so that what was worked out from an element can tell whether it
  // still holds. Components have their own.
  uint32_t revision() const { return revision_; }
  bool isWriteEnabled() const { return state_.writable; }
  void reopenForWrite();
  void downgradeToRead();  // tells already now what has changed
  bool isGraphicsChanged() const { return state_.graphicsChanged; }  // since it was last closed
  // Or bring back. Outside of transactions an erased element is gone for good: this object lives on
  // without an id. Needs write access.
  OdResult erase(bool erasing = true);

  // --- components, of complex elements; null for others
  CDGComplexGeneral* components() const { return components_.get(); }
  OdDgElementIteratorPtr createChildIterator(bool atBeginning = true,
                                             bool skipErased = true) const;  // over none, of others
  virtual void addChildElement(OdDgElement* child);  // does nothing where there can be none
  virtual bool isAllowedChild(const OdRxClass* type) const { return true; }

  // --- geometry. The first applies to components and to the sizes that linkages hold as well.
  OdResult transformBy(const OdGeMatrix3d& m);
  OdResult getTransformedCopy(const OdGeMatrix3d& m, OdDgElementPtr& copy) const;
  bool isMoving() const { return isMoving_; }  // while it transforms its components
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

  // --- drawing
  uint32_t setAttributes(OdGiSubEntityTraits& traits) const final;
  bool worldDraw(OdGiWorldDraw& draw) const final;
  void viewportDraw(OdGiViewportDraw& draw) const final;
  uint32_t viewportDrawLogicalFlags(OdGiViewportDraw& draw) const final;
  Type drawableType() const final;

  // --- the record
  const CDGDispHeader& header() const { return header_; }
  CDGDispHeader& editHeader() {
    prepareWrite();
    return header_;
  }
  double getLastModifiedTime() const { return header_.lastModified; }  // milliseconds since 1970
  // The box that the record tells, in UORs; eInvalidExtents without one.
  OdResult getElementRange(OdGeExtents3d& range) const;
  virtual bool getHeaderFlagBit11() const { return header_.has(CDGDispHeader::kBit11); }
  virtual void setHeaderFlagBit11(bool on) { editHeader().set(CDGDispHeader::kBit11, on); }
  // Raises eEndOfFile, or what its fields raise, for a record that can't be read; a warning tells
  // of a header that had to be mended. Needs write access.
  void readFromFiler(OdByteReader record, OdDgFiler::Kind kind, OdDgDatabase* database,
                     OdString* warning = nullptr);
  // Of a record whose header is known already, read by a filer of that kind.
  void readFromFiler(CDGDispHeader header, OdByteReader record, OdDgFiler::Kind kind,
                     OdDgDatabase* database, OdString* warning = nullptr);
  // Makes the record ready, and writes it.
  void writeToFiler(OdByteWriter& out, OdDgFiler::Kind kind);
  // Brings up to date what else the element is stored in: linkages, XAttributes, ranges.
  void prepareRecord(OdDgFiler::Kind kind);
  // What stands between header and linkages, through a filer of that direction.
  void readFieldsOnly(OdDgFiler& filer);
  void writeFieldsOnly(OdDgFiler& filer);
  // The last step of reading, also for an element without any.
  void loadXAttributes(OdDgXAttributeSet set);

  // --- copies
  OdRxObjectPtr clone() const override;  // with its components
  // Its own XAttributes stay, behind the new ones; its own components go.
  void copyFrom(const OdRxObject* source) override;
  // The element itself, or a new one of the other form, where its type has both.
  virtual OdDgElementPtr convertTo(bool is3d) const;
  OdDgElementPtr convertTo2d() const { return convertTo(false); }
  OdDgElementPtr convertTo3d() const { return convertTo(true); }
  // Colour, weight, line style and level as far as it has them, for an element that comes out of
  // another one; and the database, where it has none.
  virtual void copySymbologyFrom(const OdDgElement& other, bool withComponents = true);
  // The other elements, levels, styles and colours that this one names in its own record.
  virtual void copySymbologyTo(OdDgReferenceVisitor& v);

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
  virtual OdResult transformWithAttachments(const OdGeMatrix3d& m);
  OdResult getTransformedCopyOwn(const OdGeMatrix3d& m, OdDgElementPtr& copy) const;
  virtual OdResult openHookOwn(OdDgOpenMode mode) { return eOk; }  // both may refuse
  virtual OdResult onErase(bool erasing) { return eOk; }
  virtual void onClose() {}

  // ===== To edit designs: undo, copies, grips, tags. Who reads, draws or converts them does
  // without. The sources are in dgn/source/editing.

  // --- changes that can be taken back, and who hears of them
  // Takes back an operation that a class has recorded; see OdDgUndoFiler.h. Those of other classes
  // go to the parent, and raise eNotThatKindOfClass here.
  virtual void applyUndoRecord(OdDgUndoFiler& filer, const OdRxClass* type);
  // Until it is allowed again as often. Holds for the components as well.
  void disableUndoRecording(bool disable);
  bool isChangedInTransaction() const { return undo_.keptUpTo; }  // in one that is still open
  // Gives the id, the owner and the reactors to a new object, which from now on is the element.
  // This one keeps its components. eIllegalReplacement when this one has no id or that one has.
  // This and the next one need write access.
  void handOverTo(OdDgElement* successor);
  // Each takes the id of the other, which from now on names it. eNoDatabase and eWrongDatabase.
  void swapIdWith(OdDgElementId other);
  void addReactor(OdDgElementReactor* reactor);
  void removeReactor(OdDgElementReactor* reactor);
  const std::vector<OdSmartPtr<OdDgElementReactor>>& getReactors() const;
  // Other elements that are told. Files don't keep them.
  void addPersistentReactor(OdDgElementId element);
  void removePersistentReactor(OdDgElementId element);

  // --- what users point at and take hold of; see OdDgGripPointsPE.h
  OdResult getOsnapPoints(const OdDgSnap& snap, OdGePoint3dArray& points) const;
  OdResult getOsnapPointsWithTransform(OdDgSnap snap, const OdGeMatrix3d& insertion,
                                       OdGePoint3dArray& points) const;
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
  void highlightOwn(bool on, const OdGiPath* part);
  OdGsNode* getGsNode() const;
  void setGsNode(OdGsNode* node);

  // --- copies within a design and into others; see OdDgIdMapping.h
  // With the components, into the mapping's destination, where the copy is nobody's yet. The second
  // one brings along what the element refers to. Null when something stands for the element
  // already; in a mapping that shares elements the second one answers the element itself, open
  // for write. See OdDgDatabase::cloneElementsToOwnerId.
  OdDgElementPtr deepClone(OdDgIdMapping& mapping);
  OdDgElementPtr wblockClone(OdDgIdMapping& mapping);
  OdDgElementPtr deepCloneOwn(OdDgIdMapping& mapping);
  OdDgElementPtr wblockCloneOwn(OdDgIdMapping& mapping);
  bool isCloneResult() const { return isCloneResult_; }  // that it came out of one of these
  // Make a copy name other copies.
  virtual void remapSymbologyIds(OdDgIdMapping& mapping);
  virtual void remapLinkageIds(OdDgIdMapping& mapping);
  virtual void remapXAttributeIds(OdDgIdMapping& mapping);
  // What stands for the element in another design already, where a copy would belong to that owner.
  virtual OdDgElementId findSameIn(OdDgDatabase& design, const OdDgElementPtr& owner) const;
  // What comes along with a copy though the element neither names it nor has it as a component.
  virtual std::vector<OdDgElementId> belongings() const;
  // Of a copy that replaces an element which others know by a number.
  virtual void takeNumberOf(const OdDgElement& replaced) {}
  // Of a copy that has got its id. Without an owner it belongs to no model.
  virtual void placeIn(OdDgElement* owner);

  // --- tags
  // The point that tags are tied to; none for an element without a place.
  virtual std::optional<OdGePoint3d> referencePoint() const { return std::nullopt; }

 protected:
  // What stands in the record between the header and the linkages.
  virtual void fields(OdDgFiler& f) {}
  virtual OdResult transformByOwn(const OdGeMatrix3d& m) { return eOk; }
  virtual void scaleOwn(double factor);  // as transformByOwn does, unless a class knows better

  // For members that live in linkages, XAttributes or components: after the first two were read,
  // and before anything is written.
  virtual void attachedDataLoaded() {}
  virtual void prepareRecordOwn(OdDgFiler::Kind kind) {}
  virtual bool movesComponentsItself() const { return false; }  // when transformed or scaled
  virtual void beforeAppend(OdDgDatabase& database) {}  // to a design that isn't being loaded
  virtual void onOwnerChanged(OdDgElement& owner) {}
  virtual bool canUnloadWhenErased() const { return true; }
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
  bool isMoving_ = false;

 private:
  friend class OdDgDatabase;
  friend class OdDgTransactions;
  friend class OdDgUndoFiler;
  friend class OdDgElementId;
  friend class CDGComplexGeneral;

  OdResult handOut(OdResult status, const std::vector<OdDgElementPtr>& parts,
                   std::vector<OdDgElementPtr>& into) const;
  OdDgDatabase* holderDatabase() const final { return database(); }
  uint64_t holderHandle() const final { return id_.getHandle(); }
  void prepareHolder(bool forLinkages) final;
  OdDgElementPtr cloneInto(OdDgIdMapping& mapping, bool bringsAlong);
  void markAsClone();
  void swapGsNodes(OdDgElement& other);
  void checkWriteEnabled() const;
  void markModified();  // all of prepareWrite but keeping the former state
  void beginUndo();
  void giveUpId();  // it is like a new element again
  void outliveDatabase();
  void sendCloseNotifications();
  template <class... Args>
  void notify(void (OdDgElementEvents::*event)(Args...), Args... args);
  std::function<void()> keepState();  // that brings back what the element is now

  OdDgElementId id_;
  OdDgDatabase* database_ = nullptr;  // while there is no id
  std::unique_ptr<CDGComplexGeneral> components_;
  OdDgElementWatchers& watchers();
  OdDgReactorList<OdDgElementId>& editPersistentReactors();
  std::shared_ptr<OdDgElementWatchers> watchers_;  // few elements have any
  OdDgChangeState state_;
  OdDgUndoState undo_;
  uint32_t revision_ = 0;
  bool isPreparing_ = false;
  bool isCloneResult_ = false;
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
