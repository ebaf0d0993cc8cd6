// What elements use of their design, as they report it themselves.
#pragma once

#include <set>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"

// An element and all within it that isn't erased, each before its components. Those of one that
// `enter` answers false for are passed over. There is no limit to the depth.
template <class Enter>
void walkElementTree(OdDgElementId root, Enter enter) {
  std::vector<OdDgElementId> open{root};
  while (!open.empty()) {
    const OdDgElementPtr e = open.back().openElement();
    open.pop_back();
    if (e && enter(*e) && e->components())
      e->components()->forEach(kOdDgForRead,
                               [&](OdDgElement& c) { open.push_back(c.elementId()); });
  }
}

class OdDgUses : private OdDgReferenceVisitor {
 public:
  explicit OdDgUses(OdDgDatabase& database) : database_(database) {}
  void addUsesOf(OdDgElement& element);  // without its components
  void add(OdDgElementId used);
  // Each once, in the order they were met.
  const std::vector<OdDgElementId>& all() const { return inOrder_; }
  bool contains(OdDgElementId id) const { return handles_.count(id.getHandle()); }

 private:
  void element(uint64_t& handle) override;
  void model(uint32_t&) override {}
  void color(uint32_t&) override {}
  void record(int tableKind, uint32_t& entryId) override;
  void addCellsDependedOnBy(const OdDgElement& element);
  void addItemTypeLibrariesOf(const OdDgElement& element);

  OdDgDatabase& database_;
  std::set<std::pair<int, uint32_t>> records_;
  std::set<uint64_t> handles_;
  std::set<OdString> libraryNames_;
  std::vector<OdDgElementId> inOrder_;
};
