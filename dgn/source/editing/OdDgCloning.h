// The steps of copying elements, for those who do something in between. Everybody else calls
// OdDgDatabase::cloneElementsToOwnerId.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/editing/OdDgIdMapping.h"

class OdDgCloning {
 public:
  // The copies bring along what they refer to, or go on referring to it.
  OdDgCloning(OdDgIdMapping& mapping, OdDgDatabase& from, bool bringsAlong, int duplicates = 1);

  // A copy still refers to what its original refers to, in terms of the design that it comes from.
  // Without an owner it gets the place that its kind has. Null when something stands for the
  // original already.
  OdDgElementPtr copy(OdDgElement& original, const OdDgElementPtr& owner = nullptr);
  // What an element does when it is asked for its copy.
  static OdDgElementPtr copyOwn(OdDgElement& original, OdDgIdMapping& mapping, bool bringsAlong);
  // A new element that takes the place which a copy would have.
  void replaceCopy(OdDgElement& original, OdDgElement& by, const OdDgElementPtr& owner);
  // The level, line style and colour of an element will be needed.
  void wantSymbology(OdDgElement& of);
  void copyWanted();
  void rememberOwner(OdDgElementId owner) {
    if (m_.owner_.isNull()) m_.owner_ = owner;
  }

  // Gives the copies their places and makes them refer to each other.
  void finish();
  // Puts the ids of copies in place of those of their originals.
  static std::unique_ptr<OdDgReferenceVisitor> createTranslator(OdDgIdMapping& mapping);
  // And the sizes that linkages hold, where the units differ.
  static void translateLinkages(OdDgElement& copy, OdDgIdMapping& mapping);

 private:
  using Copy = OdDgIdMapping::Copy;
  OdDgElementPtr copyOrFind(OdDgElement& original);
  OdDgElementPtr copyWithComponents(OdDgElement& original, OdDgElementId replaced,
                                    bool isComponent = false);
  OdDgElementPtr openOwner(const OdDgElement& original, OdDgOpenMode mode) const;
  void want(const std::vector<OdDgElementId>& elements) {
    m_.wanted_.insert(m_.wanted_.end(), elements.begin(), elements.end());
  }
  void place(const Copy& c);

  OdDgIdMapping& m_;
  OdDgDatabase& to_;
  bool bringsAlong_;
};
