/*
 * Gives cells free names, and lets a design hold cells that are too long for one element. While
 * the design is written, a long cell hands its components to new shared cell definitions and is
 * written with one instance of each instead. The splitter owns these definitions: they are written
 * behind all elements, and its destructor moves the components back into their cells. Until then
 * the design in memory is changed, so nobody else should use it.
 */
#include "dgn/source/v7reader/isff/IsffCells.h"

#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"

OdString CellNameSet::makeUniqueName(const OdString& base) {
  // Only the part in front of the first blank is used. The number then takes the place of its last
  // characters: "COLUMN" gives "COLUM0", later "COLU10", and from 100000 on nothing of the base is
  // left. "AB" simply becomes "AB0".
  const OdString stem = base.section(' ', 0, 0);
  for (int i = 0; i < 1000000; ++i) {
    const OdString number = OdString::number(i);
    const OdString name = stem.left(6 - number.size()) + number;
    // The insertion is also the test: it fails for a name that is taken, and a free one is
    // reserved for the next calls.
    if (names_.insert(name).second) return name;
  }
  throw OdError(eInvalidInput);
}

void CellNameSet::add(const CIsffRecordsList& list) {
  for (const auto& r : list) {
    // Records without a cell name add an empty string, which does no harm, as a made name has at
    // least one digit.
    if (r->getType() != IsffType::kCellLibraryHeader) names_.insert(isffCellName(*r));
    if (const CIsffRecordsList* components = r->getComponents()) add(*components);
  }
}

OdString isffCellName(const CRecHeader& cell) {
  OdString name;
  if (const auto* library = dynamic_cast<const CIsffCellHeader*>(&cell)) name = library->getName();
  if (const auto* inst = dynamic_cast<const CIsffCellInst*>(&cell)) name = inst->getName();
  if (const auto* shared = dynamic_cast<const CIsffSharedCellDef*>(&cell)) name = shared->getName();
  while (name.endsWith(' ')) name.chop(1);
  return name;
}

namespace {
struct Extent {
  uint64_t levels = 0;
  uint16_t classes = 0;
  OdGeExtents3d range;

  void add(CRecHeader& r) {
    // Level 1 is bit 0 and level 63 is bit 62. Level 0 has no bit, and the shift would be
    // negative.
    if (const int level = r.getLevel()) levels |= uint64_t(1) << (level - 1);
    if (const auto* element = dynamic_cast<const CElHeader*>(&r)) range.addExt(element->getRange());
    // The lowest four bits of the properties are the class, so class 3 sets bit 0x0008.
    if (const auto* displayed = dynamic_cast<const CDispHeader*>(&r))
      classes |= uint16_t(1 << (displayed->getProperties() & 15));
    if (const CIsffRecordsList* components = r.getComponents())
      for (const auto& component : *components) add(*component);
  }
};

uint64_t lengthOf(CRecHeader& record, const CIsffOutStream& s) {
  return I_dgLibraryImpl::countRecordLength(record, s.is3d, s.codePage);
}
}  // namespace

void setExtentOfComponents(CIsffSharedCellDef& definition, CRecHeader* cell) {
  Extent all;
  if (cell) all.add(*cell);
  for (const auto& component : *definition.getComponents()) all.add(*component);
  // When nothing inside has a valid range, a single point at the origin is stored instead of
  // inverted extents.
  if (!all.range.isValidExtents()) all.range = {{}, {}};
  definition.setLevelMask(all.levels);
  definition.setClass(all.classes);
  definition.setRange(all.range);
  definition.setCellRange(all.range);
}

bool IsffCellSplitter::splitLargeCell(CIsffOutStream& s, CRecHeader& record) {
  const int type = record.getType();
  if ((type != OdDgType::kCell && type != OdDgType::kSharedCellDefinition) ||
      lengthOf(record, s) < kMaxLength)
    return false;
  if (!names_) names_ = std::make_unique<CellNameSet>(design_);

  splits_.push_back({record.getComponents(), {}});
  auto& definitions = splits_.back().definitions;
  uint64_t length = 0;
  for (auto& component : record.getComponents()->take()) {
    const uint64_t more = lengthOf(*component, s);
    // Components stay in their order. With lengths of 60000, 30000 and 20000, the first two share
    // a definition and the third begins another, as 110000 exceeds 98304. One that is too long by
    // itself gets its own definition.
    if (length + more > kMaxLength || definitions.empty()) {
      definitions.push_back(
          std::make_unique<CIsffSharedCellDef>(uint16_t(OdDgType::kSharedCellDefinition << 8)));
      definitions.back()->setName(names_->makeUniqueName(isffCellName(record)));
      length = 0;
    }
    length += more;
    definitions.back()->getComponents()->append(std::move(component));
  }
  for (const auto& definition : definitions) {
    setExtentOfComponents(*definition);
    // The instance lies on the lowest level that its components use, or on 63 when the mask is
    // empty.
    int level = 1;
    while (level < 63 && !(definition->getLevelMask() >> (level - 1) & 1)) ++level;
    auto instance = std::make_unique<CIsffSharedCellInst>(
        uint16_t(OdDgType::kSharedCellReference << 8 | level));
    instance->setName(definition->getName());
    instance->setRange(definition->getRange());
    instance->setCellRange(definition->getRange());
    instance->setProperties(definition->getProperties());
    instance->setClass(definition->getClass());
    instance->setLevelMask(definition->getLevelMask());
    record.getComponents()->append(std::move(instance));
  }
  // The cell now holds instances only. It is written here, and true keeps the caller from writing
  // it again.
  record.write(s);
  return true;
}

// Indexes are used because a split while writing can move the entries of splits_, which would
// break iterators.
void IsffCellSplitter::writeDefinitions(CIsffOutStream& s) {
  // Writing a definition can split a cell inside it, which adds more of them.
  for (size_t i = 0; i < splits_.size(); ++i)
    for (size_t j = 0; j < splits_[i].definitions.size(); ++j) splits_[i].definitions[j]->write(s);
}

IsffCellSplitter::~IsffCellSplitter() {
  // The last split is undone first, so a cell within a definition is whole again before it returns
  // to its own cell.
  for (auto split = splits_.rbegin(); split != splits_.rend(); ++split) {
    // Drops the instances that splitLargeCell put in.
    split->cell->take();
    for (const auto& definition : split->definitions)
      for (auto& component : definition->getComponents()->take())
        split->cell->append(std::move(component));
  }
}
