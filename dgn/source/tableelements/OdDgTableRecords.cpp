// A table from its records, and the records from a table. There is one for the whole; rows, columns
// and cells have one where they differ from its defaults. Fills and symbologies are named by keys.
// Each line of edges is stored once, in runs: as the bottom edges of a row or the right edges of a
// column, and for the first ones their top and left edges as well.
#include <set>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tableelements/OdDgTableElementSchemaXAttribute.h"
#include "dgn/source/tableelements/OdDgTableRecordSchemas.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

namespace {

using Cell = OdDgTableCellElement;
using TableRecord = OdDgTableDataTableElementSchema;
using LookRecord = OdDgSymbologyTableElementSchema;
using EdgeRun = OdDgEdgeRunTableElementSchema;
using RecordPtr = OdSmartPtr<OdDgTablePropertySchema>;
constexpr uint32_t kRecordsHandler = OdDgTableElementSchemaXAttribute::kHandlerId;
constexpr uint32_t kGeometryCacheHandler = 0x57180000;
// Key 1 stays reserved for text even when the table has no text symbology, so edge keys begin at 2
// either way.
constexpr uint32_t kDefaultKey = 0, kTextKey = 1, kFirstEdgeKey = 2;  // of symbologies
// Indexed by the host type of an edge run, so the order has to match the values of EdgeRun: 0
// gives the top side, 3 the right one. addEdgeRuns and applyEdgeRun both rely on it.
constexpr Cell::Side kSideOfHost[] = {Cell::kTop, Cell::kLeft, Cell::kBottom, Cell::kRight};

// The XAttributes of an element that hold records, sorted out.
struct StoredRecords {
  StoredRecords(const OdDgElement& element, OdDgDatabase* database);
  template <class T, class Each>
  void forEach(Each each) const {
    // Visits in the stored order, so where two records name the same key or cell, the later one
    // wins in the builder's maps and cells.
    for (const RecordPtr& record : records)
      if (record->isKindOf(T::rxClass())) each(static_cast<const T&>(*record));
  }

  std::vector<RecordPtr> records;          // of tables
  std::vector<XAttributeSetEntry> others;  // of other schemas or classes, or damaged
  OdSmartPtr<TableRecord> table;           // the first
  // Stays 1 if there is no table record.
  uint16_t schemaIndex = 1;                // of that
  bool hasDamaged = false;
};

OdByteReader bytesOf(const XAttributeSetEntry& entry) {
  return {entry.payload.getPtr(), uint64_t(entry.payload.size())};
}

// Sorts each entry under the records' handler into one of two lists. An entry that throws while
// being read, or that reads as some other class, leaves the record null and is kept as raw bytes
// in others, so that storeRecords can write it back.
StoredRecords::StoredRecords(const OdDgElement& element, OdDgDatabase* database) {
  if (!element.xAttributes()) return;
  OdDgTableSchemaReader reader(database);
  for (const XAttributeSetEntry& entry : element.xAttributes()->entries()) {
    if (entry.handlerId != kRecordsHandler) continue;
    RecordPtr record;
    try {
      record = OdDgTablePropertySchema::cast(reader.read(bytesOf(entry)));
    } catch (const OdError&) {
      hasDamaged = true;
    }
    record ? records.push_back(record) : others.push_back(entry);
    // Only the first table record counts, and the assignment in the condition stops later ones
    // from replacing it. The first two bytes of its payload are the schema index, which is read
    // here because the record alone doesn't give it to storeRecords.
    if (!table && (table = TableRecord::cast(record))) schemaIndex = bytesOf(entry).u16();
  }
}

// The settings that the record of the table has as they are, in either direction. The two side
// margins cross.
template <class Pair>
void pairSettings(OdDgTableSettings& s, Pair pair) {
  using R = TableRecord;
  // Each call hands over a member with its getter and setter. The maker uses just the setter and
  // the builder just the getter, so a setting added here is both written and read. Settings that
  // need a key or a count, such as fill colors, are handled outside this list.
  pair(s.annotationScale, &R::getAnnScale, &R::setAnnScale);
  pair(s.isAnnotationScaleOn, &R::isAnnotationScaleSet, &R::setAnnotationScaleSet);
  pair(s.origin, &R::getOrigin, &R::setOrigin);
  pair(s.rotation, &R::getRotation, &R::setRotation);
  pair(s.isOddRowFillOn, &R::isOddFillSet, &R::setOddFillSet);
  pair(s.isEvenRowFillOn, &R::isEvenFillSet, &R::setEvenFillSet);
#define PAIR(member, Name) pair(s.member, &R::get##Name, &R::set##Name)
  using namespace OdDgTableRegion;
  PAIR(titleRows, TitleRowCount);
  PAIR(headerRows, HeaderRowCount);
  PAIR(footerRows, FooterRowCount);
  PAIR(headerColumns, HeaderColumnCount);
  PAIR(footerColumns, FooterColumnCount);
  PAIR(breakType, BreakType);
  PAIR(breakPosition, BreakPosition);
  PAIR(breakLength, BreakLength);
  PAIR(breakGap, BreakGap);
  PAIR(repeatsHeaders, RepeatHeaders);
  PAIR(repeatsFooters, RepeatFooters);
  PAIR(defaultColumnWidth, DefaultColumnWidth);
  PAIR(defaultRowHeight, DefaultRowHeight);
  PAIR(backupTextHeight, BackupTextHeight);
  PAIR(margins[Cell::kTop], DefaultMarginTop);
  PAIR(margins[Cell::kBottom], DefaultMarginBottom);
  PAIR(margins[Cell::kLeft], DefaultMarginRight);
  PAIR(margins[Cell::kRight], DefaultMarginLeft);
  PAIR(textStyles[kBody], TextStyleId);
  PAIR(textStyles[kTitleRow], TitleRowTextStyle);
  PAIR(textStyles[kHeaderRow], HeaderRowTextStyle);
  PAIR(textStyles[kFooterRow], FooterRowTextStyle);
  PAIR(textStyles[kHeaderColumn], HeaderColTextStyle);
  PAIR(textStyles[kFooterColumn], FooterColTextStyle);
  PAIR(textHeights[kBody], BodyTextHeight);
  PAIR(textHeights[kTitleRow], TitleRowTextHeight);
  PAIR(textHeights[kHeaderRow], HeaderRowTextHeight);
  PAIR(textHeights[kFooterRow], FooterRowTextHeight);
  PAIR(textHeights[kHeaderColumn], HeaderColTextHeight);
  PAIR(textHeights[kFooterColumn], FooterColTextHeight);
#undef PAIR
}

// Makes the records of a table.
class RecordMaker {
 public:
  RecordMaker(const OdDgTableElement& table, const OdDgTableSettings& settings);
  // In the order in which they are stored, beginning with the given one, which is filled.
  std::vector<RecordPtr> make(const OdSmartPtr<TableRecord>& first);

 private:
  template <class T>
  T& add(std::vector<RecordPtr>& list) {
    // The list holds a smart pointer, so the returned reference stays good when the vector grows.
    // It ends when the record is popped and nothing else holds it.
    list.push_back(T::createObject());
    return static_cast<T&>(*list.back());
  }
  uint32_t keyOfFill(uint32_t color);
  uint32_t keyOfEdge(const OdDgTableCellSymbology& edge);
  void addSymbology(uint32_t key, const OdDgTableCellSymbology& symbology);
  void fillTableRecord(TableRecord& record);
  void addStrips();
  void addEdgeRuns(uint32_t hostType, uint32_t host);

  const OdDgTableElement& table_;
  const OdDgTableSettings& settings_;
  // Kept apart because keys for fills and symbologies turn up while other records are being made.
  // make joins the three lists at the end.
  std::vector<RecordPtr> records_, fills_, symbologies_;
  Cell::FillMap fillKeys_;
  std::map<OdDgTableCellSymbology, uint32_t> edgeKeys_;
};

RecordMaker::RecordMaker(const OdDgTableElement& table, const OdDgTableSettings& settings)
    : table_(table), settings_(settings) {
  OdDgTableCellSymbology usual;
  // An edge equal to a default-constructed symbology gets key 0, while the record stored under
  // that key carries the table's own edge color, style and weight. The map must have this entry
  // before keyOfEdge runs, as the next key is worked out from its size.
  edgeKeys_[usual] = kDefaultKey;
  usual.setColorIndex(settings.edgeColor);
  usual.setLineStyleId(settings.edgeLineStyle);
  usual.setLineWeight(settings.edgeWeight);
  addSymbology(kDefaultKey, usual);
}

uint32_t RecordMaker::keyOfFill(uint32_t color) {
  // The size is taken before the insertion, so the first color gets key 1 and the second key 2.
  // Key 0 is never given to a fill.
  const auto [known, isNew] = fillKeys_.try_emplace(color, uint32_t(fillKeys_.size() + 1));
  if (isNew) {
    auto& record = add<OdDgFillTableElementSchema>(fills_);
    record.setKey(known->second);
    record.setColor(color);
  }
  return known->second;
}

uint32_t RecordMaker::keyOfEdge(const OdDgTableCellSymbology& edge) {
  // The default entry is in the map but doesn't use up an edge key, hence the minus one. With only
  // the default present this gives 2 + 1 - 1 = 2, and the next new look gets 3.
  const auto next = uint32_t(kFirstEdgeKey + edgeKeys_.size() - 1);
  const auto [known, isNew] = edgeKeys_.try_emplace(edge, next);
  if (isNew) addSymbology(next, edge);
  return known->second;
}

void RecordMaker::addSymbology(uint32_t key, const OdDgTableCellSymbology& symbology) {
  auto& record = add<LookRecord>(symbologies_);
  record.setKey(key);
  record.setVisible(symbology.getVisible());
  record.setColor(symbology.getColorIndex());
  record.setLineStyle(symbology.getLineStyleId());
  record.setWeight(symbology.getLineWeight());
  record.setUnset(record.kColor, symbology.getColorFollowsDefault());
  record.setUnset(record.kLineStyle, symbology.getLineStyleFollowsDefault());
  record.setUnset(record.kWeight, symbology.getLineWeightFollowsDefault());
}

void RecordMaker::fillTableRecord(TableRecord& record) {
  // Works on a copy, because the table itself must stay in UORs. Sizes and origin are divided by
  // the unit scale: at a scale of 1000, a width of 5000 is stored as 5. buildFromXAttributes
  // multiplies them back.
  OdDgTableSettings s = settings_;
  const double unit = table_.getUnitScale();
  s.scaleSizes(1 / unit, 1 / unit);
  s.origin = OdGePoint3d() + s.origin.asVector() / unit;
  pairSettings(s, [&](const auto& member, auto, auto set) { (record.*set)(member); });
  record.setRowCount(table_.getRowCount());
  record.setColumnCount(table_.getColumnCount());
  // With the fill off, a reused record keeps the key it had. That does no harm on reading, since
  // collectFills looks at the key only if the fill is on.
  if (s.isOddRowFillOn) record.setOddFillSymbKey(keyOfFill(s.oddRowFillColor));
  if (s.isEvenRowFillOn) record.setEvenFillSymbKey(keyOfFill(s.evenRowFillColor));

  const bool hasTextSymbology = !s.textColorFollows || !s.textWeightFollows;
  // One symbology serves for both color and weight, so it is written as soon as either has its own
  // value. The flags then tell which of the two still follows the default. If both follow, there
  // is no key and symbologyOf falls back to the default look.
  record.setTextSymbKey(hasTextSymbology ? kTextKey : kOdDgNoTableKey);
  if (!hasTextSymbology) return;
  OdDgTableCellSymbology text;
  text.applyDefaults(s.textColor, 0, s.textWeight);
  text.setColorFollowsDefault(s.textColorFollows);
  text.setLineWeightFollowsDefault(s.textWeightFollows);
  addSymbology(kTextKey, text);
}

void RecordMaker::addStrips() {
  // Both sizes are compared in UORs, before any division by the unit scale. A strip of the usual
  // size still gets a record if it is locked or has a fixed minimum.
  const auto needsRecord = [](const OdDgTableStrip& strip, double usual) {
    return strip.getLock() || strip.getFixedMinimum() != 0 ||
           std::fabs(strip.getSize() - usual) > kGeTol;
  };
  for (uint32_t i = 0; i < table_.getColumnCount(); ++i) {
    const OdDgTableColumnElementPtr column = table_.getColumn(i);
    if (!needsRecord(*column, settings_.defaultColumnWidth)) continue;
    auto& record = add<OdDgColumnTableElementSchema>(records_);
    record.setIndex(i);
    record.setWidthLock(column->getWidthLock());
    record.setWidth(column->getWidth() / table_.getUnitScale());
  }
  for (uint32_t i = 0; i < table_.getRowCount(); ++i) {
    const OdDgTableRowElementPtr row = table_.getRow(i);
    if (!needsRecord(*row, settings_.defaultRowHeight)) continue;
    auto& record = add<OdDgRowTableElementSchema>(records_);
    record.setIndex(i);
    record.setHeightLock(row->getHeightLock());
    record.setHeight(row->getHeight() / table_.getUnitScale());
    record.setFixedMinimumHeight(row->getFixedMinimum() / table_.getUnitScale());
  }
}

// Walks the cells of one row or column and starts a new run wherever the key changes. Edges with
// keys 0, 0, 3, 0 give three runs: start 0 with span 2, start 2 with span 1, and start 3 with span
// 1. The span isn't set for the first cell, so a new record has to start with a span of 1.
void RecordMaker::addEdgeRuns(uint32_t hostType, uint32_t host) {
  const bool isOfColumn = hostType == EdgeRun::kLeftEdges || hostType == EdgeRun::kRightEdges;
  const auto cells =
      table_.cellsOf(isOfColumn ? OdDgTableStrip::kColumns : OdDgTableStrip::kRows, host);
  EdgeRun* run = nullptr;
  for (uint32_t i = 0; i < cells.size(); ++i) {
    const uint32_t key = keyOfEdge(cells[i]->getEdge(kSideOfHost[hostType]));
    if (run && run->getSymbKey() == key) {
      run->setSpan(run->getSpan() + 1);
      continue;
    }
    run = &add<EdgeRun>(records_);
    run->setHostType(hostType);
    run->setHost(host);
    // Top and left edges are stored for the first row or column alone, so their host is 0 and is
    // marked as unset.
    run->setUnset(run->kHost, hostType == EdgeRun::kTopEdges || hostType == EdgeRun::kLeftEdges);
    run->setStart(i);
    run->setSymbKey(key);
    run->setUnset(run->kSymbKey, key == kDefaultKey);
  }
}

std::vector<RecordPtr> RecordMaker::make(const OdSmartPtr<TableRecord>& first) {
  // The given record goes first and is filled in place, so the caller's object changes too.
  records_ = {first};
  fillTableRecord(*first);
  addStrips();
  const uint32_t rows = table_.getRowCount(), columns = table_.getColumnCount();
  for (uint32_t row = 0; row < rows; ++row)
    for (const OdDgTableCellElementPtr& cell : table_.cellsOf(OdDgTableStrip::kRows, row)) {
      // The color needs its key before writeCellDataRecord runs, because that looks it up in
      // fillKeys_. Edge keys are numbered cell by cell here, ahead of the runs, which go line by
      // line.
      if (cell->isFilled()) keyOfFill(cell->getFillColor());
      for (Cell::Side side : Cell::kSides) keyOfEdge(cell->getEdge(side));
      // The record is added before it is known whether the cell needs one. If nothing was written,
      // it is still the last in the list and can be popped.
      if (!cell->writeCellDataRecord(add<OdDgCellTableElementSchema>(records_), fillKeys_))
        records_.pop_back();
    }
  // Without this check, a table with no rows or no columns would be asked for the cells of a row 0
  // or column 0 that it doesn't have.
  if (rows && columns) {
    addEdgeRuns(EdgeRun::kTopEdges, 0);
    for (uint32_t row = 0; row < rows; ++row) addEdgeRuns(EdgeRun::kBottomEdges, row);
    addEdgeRuns(EdgeRun::kLeftEdges, 0);
    for (uint32_t column = 0; column < columns; ++column) addEdgeRuns(EdgeRun::kRightEdges, column);
  }
  // This has to wait until all cells and runs are done, since each of them may still have added a
  // fill or a symbology.
  records_.insert(records_.end(), fills_.begin(), fills_.end());
  records_.insert(records_.end(), symbologies_.begin(), symbologies_.end());
  for (uint32_t i = 0; i < table_.getMergeCount(); ++i) {
    const OdDgTableElementMerge merge = table_.getMerge(i);
    auto& record = add<OdDgMergeDataTableElementSchema>(records_);
    record.setRowIndex(merge.firstRow);
    record.setColIndex(merge.firstColumn);
    record.setRowCount(merge.rowCount);
    record.setColCount(merge.columnCount);
  }
  // The list is moved out and the key maps stay filled, so a maker is good for one call.
  return std::move(records_);
}

}  // namespace

// Fills an empty table, in UORs. What names a row, column or cell that isn't there is left out.
class OdDgTableBuilder {
 public:
  // Needs a table whose content has been cleared, because strips and cells are appended, and a
  // stored table record that isn't null. buildFromXAttributes sees to both.
  OdDgTableBuilder(OdDgTableElement& table, const StoredRecords& stored)
      : table_(table), content_(table.content_), stored_(stored) {}

  // Later steps overwrite the edges of earlier ones.
  void build() {
    // Settings come first: the fill flags are needed by collectFills. Symbologies and fills must
    // be known before cells and runs refer to them by key, and cells must exist before sizes,
    // contents, edges and merges can be applied.
    pairSettings(content_.settings,
                 [this](auto& member, auto get, auto) { member = (*stored_.table.*get)(); });
    collectSymbologies();
    collectFills();
    createCells();
    applySizes();
    stored_.forEach<OdDgCellTableElementSchema>([this](const auto& record) {
      if (const auto cell = table_.getCell(record.getRowIndex(), record.getColIndex()))
        cell->readCellDataRecord(record, fills_);
    });
    stored_.forEach<EdgeRun>([this](const EdgeRun& run) { applyEdgeRun(run); });
    stored_.forEach<OdDgMergeDataTableElementSchema>([this](const auto& m) {
      // The product is taken in 64 bits, as 65536 by 65536 would wrap to 0 in 32 and slip past the
      // limit.
      if (mayCover(uint64_t(m.getRowCount()) * m.getColCount()))
        table_.appendMerge({m.getRowIndex(), m.getColIndex(), m.getRowCount(), m.getColCount()});
    });
    if (isCut_) table_.warn("is damaged: parts of it are missing");
  }

 private:
  void collectSymbologies() {
    stored_.forEach<LookRecord>([this](const LookRecord& record) {
      OdDgTableCellSymbology symbology;
      symbology.setVisible(record.getVisible());
      symbology.applyDefaults(record.getColor(), record.getLineStyle(), record.getWeight());
      // The default can't follow itself, so its unset flags are ignored and its values are taken
      // as they are.
      if (record.getKey() != kDefaultKey) {
        symbology.setColorFollowsDefault(record.isUnset(record.kColor));
        symbology.setLineStyleFollowsDefault(record.isUnset(record.kLineStyle));
        symbology.setLineWeightFollowsDefault(record.isUnset(record.kWeight));
      }
      symbologies_[record.getKey()] = symbology;
    });
    OdDgTableSettings& s = content_.settings;
    // If no record has key 0, the brackets add a default-constructed symbology. The edge settings
    // have to be set before symbologyOf is called for the text, because it fills in from them.
    const OdDgTableCellSymbology usual = symbologies_[kDefaultKey];
    s.edgeColor = usual.getColorIndex();
    s.edgeLineStyle = usual.getLineStyleId();
    s.edgeWeight = usual.getLineWeight();
    const OdDgTableCellSymbology text = symbologyOf(stored_.table->getTextSymbKey());
    s.textColorFollows = text.getColorFollowsDefault();
    s.textWeightFollows = text.getLineWeightFollowsDefault();
    s.textColor = text.getColorIndex();
    s.textWeight = text.getLineWeight();
  }

  // A key without a record isn't an error: it gives a symbology that takes the table's edge
  // defaults.
  OdDgTableCellSymbology symbologyOf(uint32_t key) const {
    const auto found = symbologies_.find(key);
    auto symbology = found == symbologies_.end() ? OdDgTableCellSymbology() : found->second;
    const OdDgTableSettings& s = content_.settings;
    symbology.applyDefaults(s.edgeColor, s.edgeLineStyle, s.edgeWeight);
    return symbology;
  }

  void collectFills() {
    stored_.forEach<OdDgFillTableElementSchema>(
        [this](const auto& fill) { fills_[fill.getKey()] = fill.getColor(); });
    // A fill whose key has no record is switched off and its color set to 0, so that the table
    // never shows a color that wasn't stored.
    const auto resolve = [this](uint32_t key, bool& isOn, uint32_t& color) {
      isOn = isOn && fills_.count(key);
      color = isOn ? fills_[key] : 0;
    };
    OdDgTableSettings& s = content_.settings;
    resolve(stored_.table->getOddFillSymbKey(), s.isOddRowFillOn, s.oddRowFillColor);
    resolve(stored_.table->getEvenFillSymbKey(), s.isEvenRowFillOn, s.evenRowFillColor);
  }

  void createCells() {
    const uint32_t rows = stored_.table->getRowCount(), columns = stored_.table->getColumnCount();
    for (auto direction : {OdDgTableStrip::kRows, OdDgTableStrip::kColumns})
      for (uint32_t i = 0; i < (direction == OdDgTableStrip::kRows ? rows : columns); ++i)
        content_.strips[direction].push_back(table_.createStrip(direction));
    content_.cells.resize(rows);
    for (uint32_t row = 0; row < rows; ++row)
      for (uint32_t column = 0; column < columns; ++column) {
        content_.cells[row].push_back(Cell::createObject());
        content_.cells[row].back()->initialize(row, column, &table_, 0, 0, true);
      }
    table_.updateIndices();
    table_.updateRegionKinds();
  }

  void applySizes() {
    stored_.forEach<OdDgRowTableElementSchema>([this](const auto& record) {
      const OdDgTableRowElementPtr row = table_.getRow(record.getIndex());
      if (!row) return;
      // An unset height leaves the row as createStrip made it, while lock and fixed minimum are
      // taken in either case.
      if (!record.isUnset(record.kHeight)) row->applyHeight(record.getHeight(), false);
      row->setHeightLock(record.getHeightLock());
      row->setFixedMinimum(record.getFixedMinimumHeight());
    });
    stored_.forEach<OdDgColumnTableElementSchema>([this](const auto& record) {
      const OdDgTableColumnElementPtr column = table_.getColumn(record.getIndex());
      if (!column) return;
      if (!record.isUnset(record.kWidth)) column->applyWidth(record.getWidth(), false);
      column->setWidthLock(record.getWidthLock());
    });
  }

  void applyEdgeRun(const EdgeRun& run) {
    if (run.getHostType() >= std::size(kSideOfHost)) return;
    const OdDgTableCellSymbology symbology = symbologyOf(run.getSymbKey());
    const auto direction = run.isOfColumn() ? OdDgTableStrip::kColumns : OdDgTableStrip::kRows;
    const auto along = run.isOfColumn() ? OdDgTableStrip::kRows : OdDgTableStrip::kColumns;
    // The span comes from the file and may be far larger than the table. It is charged at no more
    // than the length of the line, as the loop below ends at the first cell that isn't there: a
    // span of a million in a table of 10 columns counts as 10.
    if (!mayCover(std::min<uint64_t>(run.getSpan(), table_.strips(along).size()))) return;
    for (uint32_t i = 0; i < run.getSpan(); ++i) {
      Cell* cell = table_.cellAt(direction, run.getHost(), run.getStart() + i);
      if (!cell) break;
      cell->setEdge(kSideOfHost[run.getHostType()], symbology);
    }
  }

  // Runs and merges share one budget, so that many overlapping records can't make loading endless.
  // A table of 3 rows and 4 columns has all = 4 * 5 = 20, and a merge claiming 1000 cells adds
  // just 20. Since covered_ only grows, everything after the first refusal that claims cells is
  // refused too, and build warns once.
  bool mayCover(uint64_t cells) {
    const uint64_t all = uint64_t(table_.getRowCount() + 1) * (table_.getColumnCount() + 1);
    covered_ += std::min(cells, all);
    const bool isAllowed = covered_ <= OdDgLimits::kTableCoverings * all;
    isCut_ |= !isAllowed;
    return isAllowed;
  }

  OdDgTableElement& table_;
  OdDgTableElement::Content& content_;
  const StoredRecords& stored_;
  std::map<uint32_t, OdDgTableCellSymbology> symbologies_;
  Cell::FillMap fills_;
  uint64_t covered_ = 0;
  bool isCut_ = false;
};

void OdDgTableElement::warn(const char* what) const {
  if (database()) database()->getHostAppServices().warning(OdString("A table ") + what);
}

void OdDgTableElement::buildFromXAttributes() {
  // Notifications are off while the content is rebuilt, and the former value returns on every way
  // out, including the early returns.
  const QScopedValueRollback<bool> quiet(notifies_, false);
  clearContent();
  isBuilt_ = true;
  const StoredRecords stored(*this, database());
  // No records at all means an empty table, not an unreadable one, so this return comes before the
  // flag is set.
  if (stored.records.empty() && stored.others.empty()) return;
  content_.schemaIndex = stored.schemaIndex;
  // Set ahead of the checks so that each early return leaves it on. It is cleared only once the
  // table is known to be readable and within the limit.
  content_.isUnreadable = true;
  if (!stored.table) return warn("can't be read and isn't shown");
  const uint64_t rows = stored.table->getRowCount(), columns = stored.table->getColumnCount();
  // Rows and columns are checked on their own as well, because 0 rows by a billion columns has a
  // product of 0 but would still create a billion strips.
  if (std::max({rows, columns, rows * columns}) > OdDgLimits::kTableCells)
    return warn("has too many cells and isn't shown");
  if (stored.hasDamaged) warn("is damaged: parts of it are missing");
  content_.isUnreadable = false;

  OdDgTableBuilder(*this, stored).build();
  // The builder leaves sizes as they were stored, divided by the unit scale. scaleOwn turns them
  // into UORs, 5 into 5000 at a scale of 1000. The scale must be read before unitScale_ is reset.
  const double unit = getUnitScale();
  unitScale_ = 1;
  scaleOwn(unit);
  // Rows and columns keep the sizes that they were stored with: those came from the real font. So
  // do the defaults, unless they are left over from another style.
  const OdDgTableSettings asStored = content_.settings;
  takeSizesOfTextStyle(false);
  for (const auto size :
       {&OdDgTableSettings::defaultRowHeight, &OdDgTableSettings::defaultColumnWidth}) {
    constexpr double kDifferenceOfFonts = 0.1;
    double& ofStyle = content_.settings.*size;
    // With a style size of 100, a stored 108 differs by 8, which is within 10, and is kept. A
    // stored 115 differs by 15 and gives way to the 100.
    if (std::fabs(asStored.*size - ofStyle) <= kDifferenceOfFonts * ofStyle)
      ofStyle = asStored.*size;
  }
  // Has to come last, because applying sizes marks rows and columns as modified.
  setModifiedAll(false);
}

// Writes the content back as records. The argument is the design by whose schemas the present
// records are to be read, which isn't the table's own when it has come from another design.
void OdDgTableElement::storeRecords(OdDgDatabase* designOfFormer) {
  if (keepsItsRecords()) return;
  // Read before the entries are removed below, as it supplies the entries to keep and the table
  // record to reuse.
  const StoredRecords former(*this, designOfFormer);
  const auto prototype = database() ? createPrivateTableSchema(*database()) : nullptr;
  const uint16_t schemaIndex = prototype ? prototype->getSchemaIndex() : 1;

  OdDgXAttributeSet set = xAttributes() ? *xAttributes() : OdDgXAttributeSet();
  set.ownerId = elementId().getHandle();
  set.removeEntries(kGeometryCacheHandler);
  set.removeEntries(kRecordsHandler);
  if (!findXAttribute<OdDgExtendedElementTypeXAttribute>()) {
    OdDgExtendedElementTypeXAttribute type;
    type.setElementHandlerId(kExtendedType);
    set.addEntry({type.kHandlerId, 1, false, 0, type.getPayload()});
  }
  // What isn't understood stays, unless another design would misread it.
  std::set<uint32_t> taken;
  for (const XAttributeSetEntry& entry : former.others) {
    // An entry with the table's own schema index depends on a schema of the former design, where
    // the same number may mean something else in another one. A payload under two bytes has no
    // index and is kept.
    const bool isOwn = entry.payload.size() >= 2 && bytesOf(entry).u16() == former.schemaIndex;
    if (isOwn && designOfFormer != database()) continue;
    set.addEntry(entry);
    // The id is read back from the set, so that the numbering below goes by what was really
    // stored.
    taken.insert(set.entries().back().xAttributeId);
  }

  // Counts up from 1 and skips the ids in taken: if 2 is taken, the records get 1, 3 and 4.
  uint32_t number = 0;
  bool losesValues = false;
  // Reusing the former record keeps those of its values that fillTableRecord doesn't set.
  const auto first = former.table ? former.table : TableRecord::createObject();
  for (const RecordPtr& record : RecordMaker(*this, settings()).make(first)) {
    if (prototype) {
      const OdDgTableSchemaLayout& layout = prototype->getLayout();
      // A class that the design's schema lacks keeps the layout it has. The layout must be in
      // place before the payload is made and before the check for values without a place.
      if (const auto& places = layout.classes[record->getSchemaType()]) record->setLayout(places);
      record->setSchemaWord1(layout.word1);
      record->setSchemaWord2(layout.word2);
    }
    while (taken.count(++number)) continue;
    OdDgTableElementSchemaXAttribute x(record, schemaIndex);
    set.addEntry({kRecordsHandler, number, false, 0, x.getPayload()});
    losesValues |= record->hasValueWithoutPlace();
  }
  if (losesValues) warn("loses settings for which the tables of this design have no place");
  loadXAttributes(std::move(set));
  content_.schemaIndex = schemaIndex;
  content_.isUnreadable = false;
  setModifiedAll(!prototype);  // without one they are good for no design
}
