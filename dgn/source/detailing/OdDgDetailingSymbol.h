// Title texts, and markers that lead from one drawing to another: cells that lay their own elements
// out from a few values, around the text nodes that they are given.
//
//   const auto title = OdDgTitleText2d::createObject();
//   title->setOrigin(place);
//   title->initialize(name, scale);
//
// The elements are all the geometry that is stored. A symbol from a file keeps its own until a
// change makes it dirty; before it is next drawn, measured, copied or written, it then lays them
// out and erases those that it doesn't know.
#pragma once

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgn/source/xattributes/OdDgLinkNode.h"

class OdDgDetailingSymbol {
 public:
  enum DetailingSymbolType {
    kSectionMarker = 1,
    kTitleText = 2,
    kArrowMarker = 3,
    kDetailMarker = 4
  };
  using TextNode = OdSmartPtr<OdDgTextNode>;
  virtual ~OdDgDetailingSymbol() = default;
  virtual DetailingSymbolType getDetailingSymbolType() const = 0;

  // The nodes themselves, not copies. Places beyond the end hold null and can't be changed.
  size_t getLinkNodeCount() const { return linkNodes_.size(); }
  SharedLinkNode getLinkNode(size_t index) const { return linkNodes_.getAt(index); }
  void addLinkNode(const SharedLinkNode& node);
  void removeLinkNode(size_t index);

  TextNode getUpperTextNode(OdDgOpenMode mode = kOdDgForRead) const { return openText(0, mode); }
  TextNode getLowerTextNode(OdDgOpenMode mode = kOdDgForRead) const { return openText(1, mode); }
  void applyTextStyle(OdDgElementId style);

  bool getUseAnnotationScale() const { return useAnnotationScale_; }
  void setUseAnnotationScale(bool use);
  virtual double getAnnotationScale() const { return annotationScale_; }
  // Scales the symbol about its origin. eInvalidInput for 0 and what is no number.
  virtual void setAnnotationScale(double scale);

  bool isDirty() const { return isDirty_; }
  void rebuildGeometry(bool relayoutTexts = true) const;  // if it is dirty
  // Erases the elements that have no role, and makes those that are missing, texts aside.
  void updateComponents();
  void reloadSymbolData();    // from the XAttributes; it is then clean
  void attachTextReactors();  // by which a change of a text makes it dirty

 protected:
  // Where the symbol lies: unit vectors.
  struct Frame {
    OdGePoint3d origin;
    OdGeVector3d x, y, z;
    OdGeMatrix3d textAxes, arcAxes;
    OdGePoint3d projected(const OdGePoint3d& p) const { return p - z * z.dot(p - origin); }
  };
  struct Texts {
    std::vector<TextNode> nodes;  // two by two, above and below a line
    double width = 0;             // of the wider one of the first two
    double gap = 0;               // between a text and its line
    void placePair(size_t first, const OdGePoint3d& middle, const Frame& frame) const;
  };

  // --- what a kind tells
  // The element types of what it draws, in the order in which they are made. Of one type the first
  // element has the first role.
  virtual std::vector<int> componentTypes() const = 0;
  virtual size_t textCount() const { return 2; }
  virtual void completeComponent(OdDgGraphicsElement& component, bool isNew) {}
  virtual void layOut(const Frame& frame, const Texts& texts) = 0;
  // Types of the components that stay where they are when the symbol is placed anew.
  virtual std::vector<int> anchoredTypes() const { return {}; }

  // --- what it may use
  virtual OdDgCellHeader& cell() const = 0;
  Frame frame() const;
  // A null node leaves its role as it is. eNotThatKindOfClass for one of the other form.
  void initializeTexts(const std::vector<TextNode>& nodes);
  TextNode openText(size_t role, OdDgOpenMode mode) const;
  template <class T>
  OdSmartPtr<T> component(int type, OdDgOpenMode mode, size_t place = 0) const {
    return findComponent(cell(), type, place).open<T>(mode);
  }
  void shapeCircle(size_t place, const OdGePoint3d& center, double radius,
                   const Frame& frame) const;
  void shapeLine(const OdGePoint3d& start, const OdGePoint3d& end) const;
  void keepOnly(OdDgElement& owner, const std::vector<int>& types, size_t texts);
  double bubbleDiameter(const Texts& texts) const;
  void rebuildAfterEdit();
  static OdDgElementId findComponent(const OdDgElement& owner, int type, size_t place);
  static OdGeVector3d directionOr(OdGeVector3d v, const OdGeVector3d& usual);

  // --- what the cell hands on. Each function makes the cell's own change.
  using Change = std::function<void()>;
  void changeSymbology(const Change& change,
                       const std::function<void(OdDgGraphicsElement&)>& ofPart, bool withTexts);
  void moveOrigin(const OdGePoint3d& origin);
  void place(const Change& change, const OdGeMatrix3d& m);
  OdResult transformSymbol(const OdGeMatrix3d& m);
  void scaleDetailRadius(double factor);
  void writeSymbolXAttributes();

  double sizeFactor_ = 1, detailRadius_ = 1;
  bool flipped_ = false;

 private:
  friend class OdDgDetailingSymbolReactor;
  OdResult transformCell(const OdGeMatrix3d& m);
  void rebuild(bool relayoutTexts);
  Texts layOutTexts(const Frame& frame, bool relayout) const;
  void writeLinkNodes();
  void writeValues();

  OdDgValueList<SharedLinkNode> linkNodes_;
  double annotationScale_ = 1;
  bool useAnnotationScale_ = false;
  bool isBusy_ = false;  // changing its own elements
  mutable bool isDirty_ = false;
  bool areComponentsInitialized_ = false;  // they are its own making, not a file's
};

// Turns a change of a text, made by anybody but the symbol that holds it, into that symbol's dirt.
class OdDgDetailingSymbolReactor : public OdDgElementReactor {
  ODRX_DECLARE(OdDgDetailingSymbolReactor, OdDgElementReactor)
  explicit OdDgDetailingSymbolReactor(uint32_t revision = 0) : revision_(revision) {}
  void openedForModify(OdDgElement* text) override;
  void modifiedByUndo(OdDgElement* text) override;
  void elementModified(OdDgElement* text) override;

 private:
  uint32_t revision_;  // of the text: a new one is announced, though it hasn't changed
  bool isPending_ = false;
};
