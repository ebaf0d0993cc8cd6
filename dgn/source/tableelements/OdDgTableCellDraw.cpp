// What a cell shows: its fill, its edges and its text, in this order. One walk serves drawing and
// exploding.
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tables/OdDgLevelTable.h"

// A point and two directions; what is told from there goes right and down.
struct OdDgTableCellElement::Frame {
  // The corner is the top left one, x points right and y up. With the corner at (0, 0) and the
  // usual axes, at(3, 2) is (3, -2).
  OdGePoint3d corner;
  OdGeVector3d x, y;
  OdGePoint3d at(double right, double down) const { return corner + x * right - y * down; }
};

// Receives what paint finds out about a cell. Drawing passes it on to the view at once, Exploding
// collects it as elements; which edges there are, and where the text goes, is settled before
// either is called.
class OdDgTableCellElement::Painter {
 public:
  using Rectangle = std::array<OdGePoint3d, 5>;
  virtual ~Painter() = default;
  // False when no fill is shown.
  virtual bool fill(const Rectangle& rectangle, uint32_t color) = 0;
  // The defaults are already applied to `look`, and invisible edges don't get here.
  virtual void edge(const OdGePoint3d& from, const OdGePoint3d& to,
                    const OdDgTableCellSymbology& look) = 0;
  virtual void text(const OdDgTextNode3dPtr& node) = 0;
  // If true, a cell gives all four of its sides, so the line between two cells comes from both of
  // them.
  virtual bool wantsSharedEdgesTwice() const = 0;
};

class OdDgTableCellElement::Drawing : public Painter {
 public:
  Drawing(const OdDgTableElement& table, OdGiWorldDraw& draw)
      : table_(table),
        draw_(draw),
        traits_(draw.subEntityTraits()),
        context_(dgContextFromTraits(traits_)),
        level_(table.openLevelIn(context_)) {}

  bool fill(const Rectangle& rectangle, uint32_t color) override {
    // Reporting that nothing was filled is harmless to the edges: without a context
    // wantsSharedEdgesTwice asks for all of them anyway.
    if (!context_) return false;
    const OdGiSavedTraits saved(traits_);
    table_.setPartTraits({color, 0, 0}, level_, traits_);
    // Read back only after setPartTraits, because the secondary colour is copied from the colour
    // which that call has set. Outline and fill then have the same colour.
    OdGiTraits traits = traits_.get();
    traits.secondaryColor = traits.color;
    traits.fillType = kOdGiFillAlways;
    traits.drawFlags |= OdGiTraits::kFillInSecondaryColor;
    traits_.setAll(traits);
    draw_.geometry().polygon(int(rectangle.size()), rectangle.data());
    return true;
  }

  void edge(const OdGePoint3d& from, const OdGePoint3d& to,
            const OdDgTableCellSymbology& look) override {
    const OdGiSavedTraits saved(traits_);
    table_.setPartTraits({look.getColorIndex(), look.getLineStyleId(), look.getLineWeight()},
                         level_, traits_);
    const OdGePoint3d points[] = {from, to};
    draw_.geometry().polyline(2, points);
  }

  // The node itself would show its marker in some views.
  void text(const OdDgTextNode3dPtr& node) override {
    const OdGiSavedTraits saved(traits_);
    node->components()->forEach(kOdDgForRead,
                                [this](OdDgElement& text) { draw_.geometry().draw(&text); });
  }

  bool wantsSharedEdgesTwice() const override { return !context_; }

 private:
  // Members are initialised in the order they are declared here. context_ is taken from traits_
  // and level_ from context_, so these fields must not change places.
  const OdDgTableElement& table_;
  OdGiWorldDraw& draw_;
  OdGiSubEntityTraits& traits_;
  const OdGiContextForDgDatabase* context_;
  const OdDgLevelTableRecordPtr level_;
};

class OdDgTableCellElement::Exploding : public Painter {
 public:
  Exploding(const OdDgTableElement& table, std::vector<OdDgElementPtr>& into)
      : table_(table), into_(into) {}

  // The five points end where they began, so the vertices close the shape. The colour is used
  // twice, for the fill linkage and for the outline, and a transparency of the table is passed on.
  bool fill(const Rectangle& rectangle, uint32_t color) override {
    const auto shape = OdDgShape3d::createObject();
    for (const OdGePoint3d& point : rectangle) shape->addVertex(point);
    shape->setFillColorLinkage(color);
    if (const auto transparency = table_.findLinkage<OdDgTransparencyLinkage>())
      shape->addLinkage(transparency);
    add(*shape, color, 0, 0);
    return true;
  }

  void edge(const OdGePoint3d& from, const OdGePoint3d& to,
            const OdDgTableCellSymbology& look) override {
    const auto line = OdDgLine3d::createObject();
    line->setStartPoint(from);
    line->setEndPoint(to);
    add(*line, look.getColorIndex(), look.getLineStyleId(), look.getLineWeight());
  }

  // The node goes in whole, where Drawing takes only its texts.
  void text(const OdDgTextNode3dPtr& node) override { into_.push_back(node); }
  bool wantsSharedEdgesTwice() const override { return true; }

 private:
  void add(OdDgGraphicsElement& part, uint32_t color, uint32_t lineStyle, uint32_t weight) {
    part.setLevelEntryId(table_.getLevelEntryId());
    part.setColorIndex(color);
    part.setLineStyleEntryId(lineStyle);
    part.editHeader().display.lineWeight = weight;  // whatever the file says
    // The list holds on to the part after the caller's own pointer is gone.
    into_.push_back(&part);
  }

  const OdDgTableElement& table_;
  std::vector<OdDgElementPtr>& into_;
};

// The first cell of a merge has the size of the whole merge.
OdGeVector2d OdDgTableCellElement::getRegionSize() const {
  // A covered cell gets its own size here, like one that isn't merged. For the first cell of a
  // merge over columns of 30 and 20 the width is 50.
  if (mergeState_ != kMergeOrigin) return {width_, height_};
  const OdDgTableElementMerge merge = table_->getMerge(mergeIndex_);
  return {table_->getSizeOf(OdDgTableStrip::kColumns, merge.firstColumn, merge.columnCount),
          table_->getSizeOf(OdDgTableStrip::kRows, merge.firstRow, merge.rowCount)};
}

// A merge without a fill of its own has the stripes of its rows.
bool OdDgTableCellElement::paintFill(const Frame& frame, Painter& painter) const {
  // The result tells paint whether a fill was shown, since that may have covered lines drawn by
  // neighbours.
  const OdGeVector2d size = getRegionSize();
  const auto fill = [&](double top, double bottom, uint32_t color) {
    return painter.fill({frame.at(0, top), frame.at(size.x, top), frame.at(size.x, bottom),
                         frame.at(0, bottom), frame.at(0, top)},
                        color);
  };
  if (isFilled_) return fill(0, size.y, fillColor_);
  if (size.x <= kGeTol) return false;

  // Here row_ is the first row of the merge, as paint leaves out the covered cells.
  const uint32_t rows = isMerged() ? table_->getMerge(mergeIndex_).rowCount : 1;
  bool isPainted = false;
  double top = 0;
  for (uint32_t row = row_; row < row_ + rows; ++row) {
    const double bottom = top + table_->getSizeOf(OdDgTableStrip::kRows, row, 1);
    if (const auto color = table_->getAlternatingFill(row)) isPainted |= fill(top, bottom, *color);
    // Moves on for rows without a colour too. With rows of 10 and 15 and a colour only for the
    // second, the stripe goes from 10 to 25.
    top = bottom;
  }
  return isPainted;
}

// A copy in its place, on the table's level and in the table's text colour where it has none.
OdDgTextNode3dPtr OdDgTableCellElement::placedText(const Frame& cell) const {
  const OdDgTextNode3dPtr node = getTextElement();
  if (!node) return nullptr;
  OdGeVector2d size = getRegionSize();
  Frame frame = cell;
  // Turned text gets a frame of its own, in which it runs to the right as usual. Clockwise it
  // starts at the top right corner and runs down; counterclockwise it starts at the bottom left
  // and runs up. The sides are swapped to match, so a cell of 40 by 10 counts as 10 by 40, and the
  // code below needs no cases.
  if (orientation_ == kClockwise) frame = {cell.at(size.x, 0), -cell.y, cell.x};
  if (orientation_ == kCounterClockwise) frame = {cell.at(0, size.y), cell.y, -cell.x};
  if (orientation_ == kClockwise || orientation_ == kCounterClockwise) std::swap(size.x, size.y);

  const double width = textSize_.width, height = textSize_.height, descent = textSize_.lastDescent;
  // These give the lower left point of the text. The alignment counts down the columns: 5 is
  // right[1] with down[2], centred at the bottom. With a text of height 2 in a cell of height 10,
  // the middle is 6 down, so the text lies between 4 and 6.
  const double right[] = {margins_[kLeft], (size.x - width) / 2, size.x - width - margins_[kRight]};
  const double down[] = {height + margins_[kTop] + descent, (size.y + height) / 2,
                         size.y - margins_[kBottom] - descent};
  const OdGePoint3d origin =
      alignment_ < 9 ? frame.at(right[alignment_ / 3], down[alignment_ % 3]) : frame.corner;
  // Read from right to left: the node's origin moves to zero, its own rotation is undone (for a
  // rotation the transpose is the inverse), then it is turned into the frame and moved to its
  // place.
  node->transformBy(OdGeMatrix3d::translation(origin.asVector()) *
                    rotationFromAxes(frame.x, frame.y) * node->getAxes().transpose() *
                    OdGeMatrix3d::translation(-node->getOrigin().asVector()));

  // By the headers: these copies don't count among the users of the level.
  node->editHeader().levelEntryId = table_->getLevelEntryId();
  node->components()->forEachOf<OdDgText>(kOdDgForWrite, [this](OdDgText& text) {
    text.editHeader().levelEntryId = table_->getLevelEntryId();
    // A text with this flag keeps its own colour.
    if (text.getColorFlag()) return;
    text.setColorIndex(table_->isTextColorFollowingDefault() ? table_->getDefaultEdgeColor()
                                                             : table_->getTextColor());
  });
  return node;
}

void OdDgTableCellElement::paint(const Frame& frame, bool isFirstRowOfPiece,
                                 Painter& painter) const {
  // A line between two cells is the first one's, unless the second one's fill has covered it.
  const bool isCovered = mergeState_ == kCovered;
  // The order counts. A covered cell must not fill, as the first cell fills the whole merge, and
  // paintFill must come before the question to the painter, which would otherwise keep it from
  // being called.
  const bool hasAllEdges =
      isCovered || paintFill(frame, painter) || painter.wantsSharedEdgesTwice();
  const auto edge = [&](Side side, const OdGePoint3d& from, const OdGePoint3d& to) {
    // A copy, so that the defaults don't end up in the stored edge.
    OdDgTableCellSymbology look = edges_[side];
    look.applyDefaults(table_->getDefaultEdgeColor(), table_->getDefaultEdgeLineStyle(),
                       table_->getDefaultEdgeWeight());
    if (look.getVisible()) painter.edge(from, to, look);
  };
  // An unfilled cell inside the table gives only its bottom and right sides, as the other two came
  // from the cells above and to the left. The first row of a piece has no row above it in that
  // piece, so it gives its top too. Cells of a merge use their own size here, not that of the
  // merge.
  if (hasAllEdges || !row_ || isFirstRowOfPiece) edge(kTop, frame.corner, frame.at(width_, 0));
  edge(kBottom, frame.at(0, height_), frame.at(width_, height_));
  if (hasAllEdges || !column_) edge(kLeft, frame.corner, frame.at(0, height_));
  edge(kRight, frame.at(width_, 0), frame.at(width_, height_));

  if (isCovered || !hasText_) return;
  if (const OdDgTextNode3dPtr node = placedText(frame)) painter.text(node);
}

void OdDgTableCellElement::draw(const OdGePoint3d& corner, const OdGeVector3d& x,
                                const OdGeVector3d& y, OdGiWorldDraw& worldDraw,
                                bool isFirstRowOfPiece) const {
  if (!table_) return;
  Drawing painter(*table_, worldDraw);
  paint({corner, x, y}, isFirstRowOfPiece, painter);
}

void OdDgTableCellElement::explode(const OdGePoint3d& corner, const OdGeVector3d& x,
                                   const OdGeVector3d& y, std::vector<OdDgElementPtr>& into) const {
  if (!table_) return;
  Exploding painter(*table_, into);
  // The flag makes no difference, because Exploding asks for all edges.
  paint({corner, x, y}, false, painter);
}
