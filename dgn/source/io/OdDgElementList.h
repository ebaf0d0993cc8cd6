// The lists of element records that a V8 file is made of: a storage with streams "$1", "$2", …, and
// beside it, under the same name with an "A", the XAttributes of those elements.
#pragma once

#include <functional>
#include <map>

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/io/storage/OdDgOle2Storage.h"

// Told, in a line of text, what was damaged and had to be mended or left out.
using OdDgWarning = std::function<void(const OdString&)>;

// A stream whose content is packed behind a plain beginning.
std::vector<uint8_t> unpackStream(const std::vector<uint8_t>& stored, uint64_t plainSize);
std::vector<uint8_t> packStream(const std::vector<uint8_t>& content, uint64_t plainSize);

// One record becomes a free-standing element of the class that its type and kind select, or a
// proxy. `kind` serves records of tables that don't tell their kind themselves. Raises what the
// class raises.
OdDgElementPtr readElementRecord(OdByteReader record, OdDgDatabase* database,
                                 OdDgXAttributeSet xAttributes = {}, uint32_t kind = 0,
                                 const OdDgWarning& warning = {});

// The record of a free-standing or stored element, with those of its components, at all depths,
// behind it. They are read back one by one.
std::vector<uint8_t> writeElementWithComponents(OdDgElement& element);

// How many records a list announces.
uint64_t numElementRecords(const OdDgOle2Storage& parent, const OdString& name);

class OdDgElementListReader {
 public:
  OdDgElementListReader(OdDgDatabase& database, OdDgWarning warning)
      : database_(database), warning_(std::move(warning)) {}

  // Adds the elements to the database under their own handles, complex ones with their components,
  // and answers those of the top. A record that can't be read costs that element and is told. Null:
  // no list.
  std::vector<OdDgElementPtr> read(const OdDgOle2Storage& parent, const OdString& name,
                                   OdDgElementId owner = {});

 private:
  using XAttributes = std::map<uint64_t, OdDgXAttributeSet>;
  static std::vector<OdByteReader> splitRecords(const std::vector<uint8_t>& chunk);
  void readXAttributes(const std::vector<uint8_t>& chunk, XAttributes& sets);
  void readChunk(const std::vector<uint8_t>& chunk, XAttributes& xAttributes, OdDgElementId owner,
                 std::vector<OdDgElementPtr>& top);

  OdDgDatabase& database_;
  OdDgWarning warning_;
};

class OdDbHostAppProgressMeter;

class OdDgElementListWriter {
 public:
  // The meter makes a step for each record.
  explicit OdDgElementListWriter(OdDbHostAppProgressMeter* meter = nullptr) : meter_(meter) {}
  void add(OdDgElement& element);  // with its components
  // Makes both storages; the second only when there is something for it.
  void write(OdDgOle2Storage& parent, const OdString& name);

 private:
  struct Chunk {
    OdByteWriter records, xAttributes;
    uint32_t recordCount = 0, setCount = 0;
  };
  void addRecord(Chunk& chunk, OdDgElement& element);
  OdDbHostAppProgressMeter* meter_;
  std::vector<Chunk> chunks_;
};
