/*
 * Keeps a table's settings, strips and cells in memory and carries them to and from its records.
 * The content is built from the XAttributes when first asked for. To alter it, change() prepares
 * the element for writing, builds the content, fits it to the units of its place and marks it;
 * cells get there through a Change, which does so once for nested calls. Saving writes the records
 * anew if anything is marked as modified. Widths, heights and margins are in working units but
 * text blocks in UORs, so a change of units treats the two differently.
 */
#include "dgn/source/tableelements/OdDgTableElement.h"

#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tableelements/OdDgTableCellContentTextStyle.h"
#include "dgn/source/tableelements/OdDgTablePrototypeElement.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/text/OdDgTextStyleUnit.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "kit/graphics/OdFont.h"

ODRX_DEFINE(OdDgTableElement)

namespace {

using Cell = OdDgTableCellElement;
constexpr OdDgTableStrip::Direction kRows = OdDgTableStrip::kRows;
constexpr OdDgTableStrip::Direction kColumns = OdDgTableStrip::kColumns;
// takeSizesOfTextStyle multiplies the letter width by this and getMinimumCellSize divides by it
// again, so the two must share it.
constexpr double kLettersOfDefaultColumn = 10;

bool isOne(double factor) { return std::fabs(factor - 1) <= kGeTol; }

// uor is one UOR in working units. With a UOR of 0.001 and a text style unit of 0.01 working
// units, ofTextStyles is 0.01 / 0.001 = 10.
struct Units {
  double uor = 1;
  double ofTextStyles = 1;  // in UORs
};

// The units of the place where an element lies, if it lies anywhere.
std::optional<Units> unitsOfPlace(const OdDgElement* element) {
  // Climbs from owner to owner. A shared cell definition ends the search with both units at 1,
  // before any model above it counts; a chain with neither gives nothing.
  for (OdDgElementPtr e = element; e; e = e->ownerId().openElement()) {
    if (e->getElementType() == OdDgType::kSharedCellDefinition) return Units();
    if (const auto model = OdDgModel::cast(e)) {
      const double uor = model->convertUORsToWorkingUnits(1);
      return Units{uor, odDgTextStyleUnit(*model) / uor};
    }
  }
  return {};
}

// A table that has no place yet measures as texts do, in the active model.
Units unitsOf(const OdDgElement& table) {
  if (const auto units = unitsOfPlace(&table)) return *units;
  return unitsOfPlace(table.database()->getActiveModelId().openElement()).value_or(Units());
}

}  // namespace

// --- settings

void OdDgTableSettings::scaleSizes(double x, double y) {
  for (double* width : {&defaultColumnWidth, &margins[Cell::kLeft], &margins[Cell::kRight]})
    *width *= x;
  for (double* height : {&defaultRowHeight, &margins[Cell::kTop], &margins[Cell::kBottom],
                         &backupTextHeight, &breakLength})
    *height *= y;
  for (double& height : textHeights) height *= y;
  const bool isStacked =
      breakPosition == OdDgTableBreak::kAbove || breakPosition == OdDgTableBreak::kBelow;
  // The gap lies between the pieces of a broken table: along the height when they are stacked,
  // else along the width.
  breakGap *= isStacked ? y : x;
}

void OdDgTableSettings::fields(OdDgFiler& f) {
  f.point3d(origin);
  f.rotationMatrix3d(rotation);
  for (double* v : {&annotationScale, &defaultRowHeight, &defaultColumnWidth, &backupTextHeight,
                    &breakLength, &breakGap})
    f.real(*v);
  for (double& margin : margins) f.real(margin);
  for (double& height : textHeights) f.real(height);
  for (uint32_t& style : textStyles) f.u32(style);
  for (uint32_t* v : {&oddRowFillColor, &evenRowFillColor, &titleRows, &headerRows, &footerRows,
                      &headerColumns, &footerColumns, &edgeColor, &edgeLineStyle, &edgeWeight,
                      &textColor, &textWeight, &breakType, &breakPosition})
    f.u32(*v);
  for (bool* v : {&isAnnotationScaleOn, &isOddRowFillOn, &isEvenRowFillOn, &textColorFollows,
                  &textWeightFollows, &repeatsHeaders, &repeatsFooters})
    f.u8(*v);
}

// --- its content

OdDgTableElement::OdDgTableElement() {
  set3dElement(true);
  is3dAsOwner_ = true;
}

OdDgTableElement::~OdDgTableElement() { clearContent(); }

// Its parts may live on in other hands.
void OdDgTableElement::clearContent() {
  for (const Strips& all : content_.strips)
    for (const auto& strip : all) strip->setTable(nullptr);
  // A cell holds a bare pointer to its table, which would dangle once the table is gone.
  for (const Cells& row : content_.cells)
    for (const OdDgTableCellElementPtr& cell : row) cell->setTable(nullptr);
  content_ = {};
}

const OdDgTableElement::Content& OdDgTableElement::content() const {
  if (!isBuilt_) const_cast<OdDgTableElement*>(this)->buildFromXAttributes();
  return content_;
}

OdDgTableElement::Content& OdDgTableElement::change() {
  prepareWrite();
  // The cells have to be there before the units are settled, since their text blocks may need
  // scaling.
  content();
  takeUnitOfItsPlace();
  content_.isChanged = true;
  return content_;
}

OdDgTableElement::Change::Change(OdDgTableElement* table) {
  // With notifies_ off an outer Change is already at work, and this one has nothing to do.
  // Otherwise a resident table is opened for writing before change() touches it; if that throws,
  // nothing has been altered.
  if (!table || !table->notifies_) return;
  if (table->isDatabaseResident())
    opened_ = table->elementId().openElementOrThrow(kOdDgForWrite, true);
  table->change();
  quiet_.emplace(table->notifies_, false);
}

bool OdDgTableElement::isModified() const {
  if (!isBuilt_) return false;
  bool modified = content_.isChanged;
  for (const Strips& all : content_.strips)
    for (const auto& strip : all) modified |= strip->isModified();
  forEachCell([&](const Cell& cell) { modified |= cell.isModified(); });
  return modified;
}

void OdDgTableElement::setModifiedAll(bool modified) {
  forEachCell([=](Cell& cell) { cell.setModified(modified); });
  for (const Strips& all : content_.strips)
    for (const auto& strip : all) strip->setModified(modified);
  content_.isChanged = modified;
}

// Copies and undo carry all that is in memory: the records tell less, and mean nothing without the
// prototype of their design.
void OdDgTableElement::fields(OdDgFiler& f) {
  const bool isFile = f.filerKind() == f.kFile;
  if (f.reading()) {
    clearContent();
    isBuilt_ = false;
    unitScale_ = 1;
    // 0 stands for not known yet, and getTextStyleUnit looks it up when asked.
    styleUnit_ = 0;
  }
  if (isFile) return f.rest(data_);

  // Has to come before isBuilt_ is written, as the content goes along only when that is set.
  if (!f.reading() && f.filerKind() == f.kWblockClone) content();
  uint64_t size = data_.size();
  f.u32(size);
  f.bytes(data_, size);
  f.real(unitScale_);
  f.real(styleUnit_);
  f.u8(isBuilt_);
  if (isBuilt_) contentFields(f);
}

void OdDgTableElement::contentFields(OdDgFiler& f) {
  const auto list = [&f](auto& items, auto each) {
    uint64_t count = items.size();
    f.u32(count);
    f.list(items, count, 1, each);
  };
  content_.settings.fields(f);
  f.u16(content_.schemaIndex);
  f.u8(content_.isChanged);
  f.u8(content_.isUnreadable);
  list(content_.merges, [&f](OdDgTableElementMerge& merge) { f.kept(merge); });
  try {
    for (Direction direction : {kRows, kColumns})
      list(content_.strips[direction], [&](OdSmartPtr<OdDgTableStrip>& strip) {
        // When reading, the slots are still empty, and a part must exist before it can read its
        // fields.
        if (!strip) strip = createStrip(direction);
        strip->fields(f);
      });
    list(content_.cells, [&](Cells& row) {
      list(row, [&](OdDgTableCellElementPtr& cell) {
        if (!cell) cell = Cell::createObject();
        cell->setTable(this);
        cell->fields(f);
      });
    });
  } catch (const OdError&) {
    // clearContent() would call into those null parts, so the content is dropped as a whole
    // instead.
    if (f.reading()) content_ = {};  // half of it is null
    throw;
  }
}

void OdDgTableElement::copyFrom(const OdRxObject* source) {
  const OdDgTableElementPtr other = cast(source);
  if (!other) return;
  OdDgGraphicsElement::copyFrom(source);
  loadXAttributes(other->xAttributes() ? *other->xAttributes() : OdDgXAttributeSet());
}

// --- units and sizes

double OdDgTableElement::getUnitScale() const {
  // 0 means not looked up yet. Without a database the answer is 1 but is not kept, so the real
  // scale can still be found later.
  if (!unitScale_ && database()) unitScale_ = unitsOf(*this).uor;
  return unitScale_ ? unitScale_ : 1;
}

double OdDgTableElement::getTextStyleUnit() const {
  if (!styleUnit_ && database()) styleUnit_ = unitsOf(*this).ofTextStyles;
  return styleUnit_ ? styleUnit_ : 1;
}

// Where the units are others, the table and its texts keep their size.
void OdDgTableElement::takeUnitOfItsPlace() {
  const std::optional<Units> units = unitsOfPlace(this);
  if (!units) return;
  // Going from a UOR of 0.01 to one of 0.001 working units gives 10: a text 5 UORs high becomes 50
  // and still measures 0.05. Sizes of strips and cells are in working units already and need no
  // scaling.
  const double factor = getUnitScale() / units->uor;
  if (isOne(getTextStyleUnit() / units->ofTextStyles) && isOne(factor)) return;
  // Before the new units are stored, because scaleTextBlock reads each block with the text style
  // unit the table has until now.
  forEachCell([&](Cell& cell) { cell.scaleTextBlock({factor, factor, 1, units->ofTextStyles}); });
  unitScale_ = units->uor;
  styleUnit_ = units->ofTextStyles;
  content_.isChanged = true;
}

void OdDgTableElement::scaleOwn(double factor) {
  if (!unitScale_) content();
  unitScale_ *= factor;
  if (!isBuilt_) return;
  forEachCell([=](Cell& cell) { cell.scale(factor); });
  for (const Strips& all : content_.strips)
    for (const auto& strip : all) strip->scale(factor);
  content_.settings.scaleSizes(factor, factor);
  content_.settings.origin = OdGePoint3d() + content_.settings.origin.asVector() * factor;
}

void OdDgTableElement::scaleSizes(double x, double y, double annotationRatio) {
  if (isOne(x) && isOne(y)) return;
  // Works on the content directly, so callers go through change() first. Margins and texts are
  // scaled in the cells, while widths and heights are scaled in the strips, which then hand them
  // on.
  forEachCell([&](Cell& cell) {
    cell.scaleMargins(x, y);
    cell.scaleTextBlock({x, y, annotationRatio, getTextStyleUnit()});
  });
  content_.settings.scaleSizes(x, y);
  for (const Direction direction : {kRows, kColumns})
    for (const auto& strip : strips(direction)) {
      strip->scale(direction == kRows ? y : x);
      strip->applySize(strip->getSize(), false);  // to its cells
    }
}

void OdDgTableElement::scaleTableSizes(double xFactor, double yFactor) {
  change();
  scaleSizes(xFactor, yFactor, 1);
}

OdResult OdDgTableElement::transformByOwn(const OdGeMatrix3d& m) {
  OdDgTableSettings& s = change().settings;
  const OdGeVector3d x = m * s.rotation.axis(0), y = m * s.rotation.axis(1);
  const OdGeVector3d z = m * s.rotation.axis(2);
  const auto unit = [](const OdGeVector3d& v) { return v.length() > kGeTol ? v.normal() : v; };
  // How much longer an axis has become. A matrix that doubles along the table's x and triples
  // along its y gives 2 for the widths and 3 for the heights; an axis of no length counts as not
  // stretched.
  const auto stretch = [&s](const OdGeVector3d& v, int axis) {
    const double before = s.rotation.axis(axis).length();
    return before > kGeTol ? v.length() / before : 1;
  };
  scaleSizes(stretch(x, 0), stretch(y, 1), 1);
  s.origin = m * s.origin;
  // After the sizes, which needed the former axes. The new ones are brought back to length 1, or
  // the stretch would count twice.
  s.rotation = OdGeMatrix3d::coordSystem({}, unit(x), unit(y), unit(z));
  return eOk;
}

double OdDgTableElement::getAppliedAnnotationScale() const {
  return isAnnotationScaleOn() && getAnnotationScale() > kGeTol ? getAnnotationScale() : 1;
}

void OdDgTableElement::setAnnotationScale(double scale) {
  OdDgTableSettings& s = change().settings;
  // Sizes already contain the scale applied so far, so they change by the ratio: from 2 to 5 it is
  // 2.5. While the scale is off it is only stored.
  const double ratio = (scale > kGeTol ? scale : 1) / getAppliedAnnotationScale();
  if (s.isAnnotationScaleOn) scaleSizes(ratio, ratio, ratio);
  s.annotationScale = scale;
}

void OdDgTableElement::setAnnotationScaleOn(bool on) {
  OdDgTableSettings& s = change().settings;
  // Switching on a scale of 10 multiplies the sizes by 10, switching it off by 0.1. Repeating the
  // same state gives a ratio of 1, and the sizes stay.
  const double after = on && s.annotationScale > kGeTol ? s.annotationScale : 1;
  const double ratio = after / getAppliedAnnotationScale();
  scaleSizes(ratio, ratio, ratio);
  s.isAnnotationScaleOn = on;
}

// --- text styles

uint32_t OdDgTableElement::getTextStyleOfRegion(uint32_t regionKind) const {
  const auto& styles = settings().textStyles;
  const bool hasOwn =
      regionKind < styles.size() && styles[regionKind] != OdDgTableSettings::kNoTextStyle;
  return hasOwn ? styles[regionKind] : getTextStyleId();
}

// The defaults alone.
void OdDgTableElement::takeSizesOfTextStyle(bool withMargins) {
  if (!database()) return;
  const auto style = odDgTableTextStyle(*database(), getTextStyleId());
  const double scale = getUnitScale() * getTextStyleUnit() * getAppliedAnnotationScale();
  const double height = std::fabs(style->getHeight()) * scale;
  const double width = std::fabs(style->getWidth()) * scale;
  OdDgTableSettings& s = content_.settings;
  // For letters 1 high and 1 wide the margins are 0.2 above and below and 0.4 at the sides, and a
  // default column is 10 + 0.8 = 10.8 wide. The margins must be set first, as both default sizes
  // include them.
  if (withMargins) s.margins = {height / 5, height / 5, width * 2 / 5, width * 2 / 5};
  const double descent = height * OdFont::kDescent / OdFont::kCapital;
  s.defaultRowHeight = height + 2 * descent + s.margins[Cell::kTop] + s.margins[Cell::kBottom];
  s.defaultColumnWidth =
      width * kLettersOfDefaultColumn + s.margins[Cell::kLeft] + s.margins[Cell::kRight];
  s.backupTextHeight = height;
}

void OdDgTableElement::refreshFromTextStyle() {
  prepareWrite();
  if (!database()) return;
  // A copy, since the former defaults are needed after the new ones have replaced them.
  const OdDgTableSettings before = change().settings;
  takeSizesOfTextStyle(true);
  // Only strips that had the former default follow. If it goes from 0.5 to 0.8, a row of 0.5
  // becomes 0.8 but one of 0.7 stays.
  const auto follow = [this](Direction direction, double former, double now) {
    for (const auto& strip : strips(direction))
      if (std::fabs(strip->getSize() - former) <= kGeTol) strip->applySize(now, true);
  };
  follow(kRows, before.defaultRowHeight, getDefaultRowHeight());
  follow(kColumns, before.defaultColumnWidth, getDefaultColumnWidth());
}

// Changes the default sizes and the strips that follow them; texts already in the cells are not
// restyled here.
void OdDgTableElement::setTextStyleId(uint32_t entryId) {
  change().settings.textStyles[OdDgTableRegion::kBody] = entryId;
  refreshFromTextStyle();
}

OdGeVector2d OdDgTableElement::getMinimumCellSize() const {
  // Room for one letter between the side margins: of a default width of 10.8 with margins of 0.8
  // that leaves 0.8 + 10 / 10 = 1.8.
  const double margins = getDefaultMarginLeft() + getDefaultMarginRight();
  return {margins + (getDefaultColumnWidth() - margins) / kLettersOfDefaultColumn,
          getDefaultRowHeight()};
}

// --- symbology

std::optional<uint32_t> OdDgTableElement::getAlternatingFill(uint32_t row) const {
  if (getRegionKind(kRows, row) != OdDgTableRegion::kBody) return {};
  const OdDgTableSettings& s = settings();
  // Counted from the first body row, which is odd: with one title and one header row, row 2 gives
  // 0 and is odd, row 3 gives 1 and is even. The test for the body above keeps the unsigned
  // difference from wrapping.
  const bool isOdd = (row - s.titleRows - s.headerRows) % 2 == 0;
  if (!(isOdd ? s.isOddRowFillOn : s.isEvenRowFillOn)) return {};
  return isOdd ? s.oddRowFillColor : s.evenRowFillColor;
}

OdDgTableCellSymbology OdDgTableElement::getDefaultEdge() const {
  OdDgTableCellSymbology edge;
  edge.applyDefaults(getDefaultEdgeColor(), getDefaultEdgeLineStyle(), getDefaultEdgeWeight());
  return edge;
}

// What follows the defaults holds their values as well.
static void spreadDefaults(OdDgTableSettings& s, const std::vector<OdDgTableElement::Cells>& rows) {
  if (s.textColorFollows) s.textColor = s.edgeColor;
  if (s.textWeightFollows) s.textWeight = s.edgeWeight;
  for (const OdDgTableElement::Cells& row : rows)
    for (const OdDgTableCellElementPtr& cell : row)
      for (Cell::Side side : Cell::kSides) {
        OdDgTableCellSymbology edge = cell->getEdge(side);
        edge.applyDefaults(s.edgeColor, s.edgeLineStyle, s.edgeWeight);
        // Stored, not set: setEdge would also change the neighbour and skip the edges inside of a
        // merge, while here each cell gets its turn.
        cell->storeEdge(side, edge);
      }
}

void OdDgTableElement::setDefaultEdgeSymbology(uint32_t color, uint32_t lineStyle,
                                               uint32_t weight) {
  OdDgTableSettings& s = change().settings;
  s.edgeColor = color;
  s.edgeLineStyle = lineStyle;
  s.edgeWeight = weight;
  spreadDefaults(s, content_.cells);
}

void OdDgTableElement::setTextColor(uint32_t color, bool followsDefault) {
  OdDgTableSettings& s = change().settings;
  // Kept even when it is to follow the default, but then the next spreadDefaults replaces it by
  // the edge colour.
  s.textColor = color;
  s.textColorFollows = followsDefault;
}

void OdDgTableElement::setTextWeight(uint32_t weight, bool followsDefault) {
  OdDgTableSettings& s = change().settings;
  s.textWeight = weight;
  s.textWeightFollows = followsDefault;
}

// --- what it names

void OdDgTableElement::copySymbologyTo(OdDgReferenceVisitor& v) {
  using Visitor = OdDgReferenceVisitor;
  OdDgGraphicsElement::copySymbologyTo(v);
  forEachCell([&v](Cell& cell) { cell.copySymbologyTo(v); });
  if (database()) {
    uint64_t prototype =
        database()->getPrototypeElementTable()->getAt(getSchemaIndex()).getHandle();
    v.element(prototype);  // it is found by its name, wherever the table comes
  }

  OdDgTableSettings& s = content_.settings;
  bool changed = odDgVisit(v, &Visitor::color, s.edgeColor);
  changed |= odDgVisit(v, &Visitor::lineStyle, s.edgeLineStyle);
  // A text colour that follows the edges gets the visited edge colour here. That is why it is
  // visited below only when it does not follow; otherwise it would be mapped twice.
  if (changed) spreadDefaults(s, content_.cells);
  for (uint32_t& style : s.textStyles)
    if (style != s.kNoTextStyle) changed |= odDgVisit(v, &Visitor::textStyle, style);
  if (s.isOddRowFillOn) changed |= odDgVisit(v, &Visitor::color, s.oddRowFillColor);
  if (s.isEvenRowFillOn) changed |= odDgVisit(v, &Visitor::color, s.evenRowFillColor);
  if (!s.textColorFollows) changed |= odDgVisit(v, &Visitor::color, s.textColor);
  // Marks the table for prepareRecordOwn, so that the records are written with the new references.
  content_.isChanged |= changed;
}

// In another design the records have to be those of its prototype.
void OdDgTableElement::remapXAttributeIds(OdDgIdMapping& mapping) {
  OdDgGraphicsElement::remapXAttributeIds(mapping);
  if (mapping.origDb() == database()) return;
  takeUnitOfItsPlace();
  storeRecords(mapping.origDb());
}

void OdDgTableElement::writeToXAttributes() {
  change();
  storeRecords(database());
}

void OdDgTableElement::prepareRecordOwn(OdDgFiler::Kind) {
  // First, because a change of units marks the content as changed, which isModified() then sees.
  // An untouched table keeps its records, unless the XAttribute for its extended type is still
  // missing.
  takeUnitOfItsPlace();
  if (isModified() || !findXAttribute<OdDgExtendedElementTypeXAttribute>())
    storeRecords(database());
}
