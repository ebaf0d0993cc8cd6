// A design with line styles of its own: "Fence" is a line of dashes with a cross on every second
// one.
#pragma once

#include <cstring>
#include <tuple>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"

// Makes line styles for tests, either as the bytes of a resource file or as records in a design.
// lineCode() turns signed lengths into strokes, and both ways build on it. In a design, define()
// stores a resource and returns a link to it, larger resources take such links as their parts, and
// addStyle() gives the outermost one a name in the style table. Parts therefore have to be defined
// before what uses them.
inline OdSmartPtr<OdDgLineCodeResource> lineCode(const std::vector<double>& dashes) {
  const auto code = odNew<OdDgLineCodeResource>();
  for (double dash : dashes) {
    OdDgLineCodeStroke& s = code->strokes.emplace_back();
    s.length = std::fabs(dash);
    // Zero counts as a dash, not as a gap, so a dot can be written as 0.
    s.mode = dash >= 0;
  }
  return code;
}

// A resource file with one line code, under two names. The padding behind the first one is missing.
inline QByteArray resourceFile(uint32_t version) {
  OdByteWriter code, file;
  OdDgFiler f(code);
  lineCode({4, -2})->fields(f);
  OdByteWriter names;
  const auto words = [](OdByteWriter& out, std::initializer_list<uint32_t> all) {
    for (uint32_t word : all) out.u32(word);
  };
  constexpr uint32_t kLineCode = 0x6C734C43, kNames = 0x6C734E4D;
  words(names, {5, 3});
  // "Hedge" names the line code below, number 12. "Hidden" has another tag and a number with the
  // top bit set. "Lost" names a line code 13, which the file does not have.
  for (const auto& [name, tag, id] :
       {std::tuple("Hedge", kLineCode, 12u), std::tuple("Hidden", 7u, 0x80000003u),
        std::tuple("Lost", kLineCode, 13u)}) {
    words(names, {5, tag, id, 0, 0, 0, uint32_t(strlen(name))});
    names.put(name, strlen(name));
  }
  // The header takes 88 bytes, a type 24 and a directory entry 32. That puts the directories at
  // 136 and 168 and the data at 200.
  const uint32_t types = 88, codes = types + 48, lists = codes + 32, data = lists + 32;
  file.zeros(76);
  words(file, {types, 2, version});
  words(file, {0, kLineCode, 1, codes, 0, 0, 0, kNames, 1, lists, 0, 0});
  words(file, {0, 12, data, uint32_t(code.bytes.size()), 0, 0, 0, 0});
  words(file, {0, 1, data + uint32_t(code.bytes.size()), uint32_t(names.bytes.size()), 0, 0, 0, 0});
  file.put(code.bytes.data(), code.bytes.size());
  file.put(names.bytes.data(), names.bytes.size());
  return QByteArray(reinterpret_cast<const char*>(file.bytes.data()), int(file.bytes.size()));
}

struct LineStyles {
  explicit LineStyles(OdDgDatabase& design)
      : database(design),
        definitions(design.getLineStyleDefTable(kOdDgForWrite)),
        styles(design.getLineStyleTable(kOdDgForWrite)) {}

  // Its lengths are UORs.
  OdDgResourceLink define(const char* name, OdDgLineStyleResource* resource,
                          OdDgResourceLink::Kind kind) {
    const auto record = OdDgLineStyleDefTableRecord::createObject();
    record->setName(name);
    record->setResource(resource);
    // The link is made from the handle of the record's element id, so the record goes into the
    // table first.
    definitions->add(record);
    OdDgResourceLink link;
    link.setTypeTagFromKind(kind);
    link.handle = record->elementId().getHandle();
    return link;
  }
  uint32_t addStyle(const char* name, const OdDgResourceLink& definition) {
    const auto style = OdDgLineStyleTableRecord::createObject();
    style->setName(name);
    style->setDatabase(&database);
    style->setRefersToElementFlag(true);
    // With this type, lengths in the definition are read as UORs; the test that sets 0 gets them
    // back unscaled.
    style->setUnitsType(1);
    style->setRefersToId(database.getElementId(definition.handle));
    styles->add(style);
    return style->getEntryId();
  }

  // A cross, one UOR high and wide, around the origin.
  OdDgResourceLink defineCross(double scale) {
    const auto cell = OdDgCellHeader3d::createObject();
    // The cell lies in the same table as the definitions, so a search there has to pass over it.
    definitions->components()->append(cell);
    for (double turn : {1.0, -1.0}) {
      const auto line = OdDgLine3d::createObject();
      line->setStartPoint({-0.5, -0.5 * turn, 0});
      line->setEndPoint({0.5, 0.5 * turn, 0});
      line->setColorIndex(9);
      cell->add(line);
    }
    const auto symbol = odNew<OdDgPointSymbolResource>();
    symbol->setScale(scale);
    symbol->setSymbolHandle(cell->elementId().getHandle());
    return define("", symbol, OdDgResourceLink::kPointSymbol);
  }
  uint32_t addFence(double uors) {
    // The same dashes serve twice: as a component that is drawn, and as the base along which the
    // crosses are placed.
    const OdDgResourceLink dashes =
        define("Dashes", lineCode({2 * uors, -uors, 2 * uors, -uors}), OdDgResourceLink::kLineCode);
    const auto point = odNew<OdDgLinePointResource>();
    point->base = dashes;
    OdDgLinePointSymbolInfo& cross = point->symbols.emplace_back();
    cross.symbol = defineCross(1 / uors);  // as large as a master unit
    // Strokes count from 0 and gaps count too, so 2 is the second dash.
    cross.strokeNumber = 2;
    cross.placement = 3;
    const auto compound = odNew<OdDgCompoundLineStyleResource>();
    compound->components.resize(2);
    compound->components[0].component = dashes;
    compound->components[1].component = define("", point, OdDgResourceLink::kLinePoint);
    return addStyle("Fence", define("Fence", compound, OdDgResourceLink::kCompound));
  }

  OdDgDatabase& database;
  OdSmartPtr<OdDgLineStyleDefTable> definitions;
  OdSmartPtr<OdDgLineStyleTable> styles;
};
