// The lists of element records that a V8 file is made of: a storage with streams "$1", "$2", …, and
// beside it, under the same name with an "A", the XAttributes of those elements.
#pragma once

#include <map>

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/io/OdDgBlock.h"

// One record becomes a free-standing element of the class that its type and kind select, or a
// proxy. `kind` serves records of tables that don't tell their kind themselves. Raises what the
// class raises.
OdDgElementPtr readElementRecord(OdByteReader record, OdDgDatabase* database, uint32_t kind = 0);

// The record of a free-standing or stored element, with those of its components, at all depths,
// behind it. They are read back one by one.
std::vector<uint8_t> writeElementWithComponents(OdDgElement& element);

class OdDbHostAppProgressMeter;

// Counts, and behind them the XAttributes of each element that has any.
class OdDgXAttributeChunk : public OdDgZipChunk {
  ODRX_DECLARE(OdDgXAttributeChunk, OdDgZipChunk)
  explicit OdDgXAttributeChunk(const OdString& name = {});
  void addXAttributeSet(OdDgXAttributeSet set);
  // A set that is damaged is told. One element gets it: of several with one id the first.
  void loadXAttributeSets(const OdDgWarning& warning);
  OdDgXAttributeSet takeXAttributeSet(uint64_t elementId);

 private:
  std::map<uint64_t, OdDgXAttributeSet> sets_;  // that have been loaded
};
using OdDgXAttributeChunkPtr = OdSmartPtr<OdDgXAttributeChunk>;

// Counts, and behind them records. Those of components follow their complex element.
class OdDgElementChunk : public OdDgZipChunk {
  ODRX_DECLARE(OdDgElementChunk, OdDgZipChunk)
  explicit OdDgElementChunk(const OdString& name = {});
  OdDgXAttributeChunkPtr linkedChunk;  // of the same name; may be null
  uint32_t numElementRecords() const;  // that it announces

  // Adds the elements to the database under their own handles, complex ones with their components,
  // and appends those of the top. A record that can't be read costs that element.
  // Answers how many there are.
  uint32_t loadElements(OdDgDatabase& database, OdDgElementId owner,
                        std::vector<OdDgElementPtr>& top, const OdDgWarning& warning);
  // With its components, and into the linked chunk its XAttributes. The meter makes a step for each
  // record.
  void writeElements(OdDgElement& element, OdDbHostAppProgressMeter* meter = nullptr);

 private:
  std::vector<OdByteReader> records();
};
using OdDgElementChunkPtr = OdSmartPtr<OdDgElementChunk>;

class OdDgXAttributeBlock : public OdDgBlock {
  ODRX_DECLARE(OdDgXAttributeBlock, OdDgBlock)
  using OdDgBlock::OdDgBlock;
  void readChunk(const OdDgOle2Stream& from) override;
};

class OdDgElementBlock : public OdDgBlock {
  ODRX_DECLARE(OdDgElementBlock, OdDgBlock)
  using OdDgBlock::OdDgBlock;
  // Null for none; eNotThatKindOfClass for another kind.
  void setXAttributeBlock(const OdDgBlockPtr& block) { xAttributes_ = block; }

  // Takes the chunks out, and answers the elements of the top.
  std::vector<OdDgElementPtr> loadElements(OdDgDatabase& database, OdDgElementId owner = {},
                                           const OdDgWarning& warning = {});
  uint64_t lostElements = 0;  // in loading
  // Into new chunks. Needs the other block.
  void writeElements(OdDgElementIterator& elements, OdDbHostAppProgressMeter* meter = nullptr);
  OdDgElementChunkPtr newElementChunk();

 private:
  OdSmartPtr<OdDgXAttributeBlock> xAttributes_;
};
