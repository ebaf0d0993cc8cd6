// Turns the records of a V7 design into elements, tables and views of a database.
//
// Each class of record has one function that makes an element of it and copies what only this class
// has (Converters.h). Level, symbology, attribute data and components are the same for all, and
// follow here. A record that can't be converted is left out, and counted with those that
// fail for the same reason; its neighbours arrive.
//
// While a design is converted its models are in UORs, as the records are.
#pragma once

#include <functional>
#include <map>
#include <unordered_map>

#include "dgn/source/elements/OdDgTwoForms.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "kit/runtime/OdRxSystemServices.h"

class OdDgModel;
struct AssocPointData;

class Dgn7Converter {
 public:
  // Elements that come without a design take the form of the active model, and refer to nothing.
  explicit Dgn7Converter(OdDgDatabase& database, CIsffDesign* design = nullptr);

  void convertDesign();
  // What can't be a component of the parent is left out, too.
  void convertRecordsInto(const CIsffRecordsList& records, OdDgElement& parent);
  void countDamaged(const IsffCountsByType& elements);  // which never became records
  // What has to wait until all elements are there; and tells what was left out.
  void finish();

  // --- for the functions in Converters.h
  OdDgDatabase& database() const { return database_; }
  CIsffDesign* design() const { return design_; }  // may be null
  bool is3d() const { return is3d_; }
  template <class T>
  OdSmartPtr<T> make() const {
    return odNewInForm<T>(is3d_);
  }
  void warning(const OdString& text) const;
  // Runs a step that may fail on its own, and counts it among the things that are left out.
  template <class Step>
  bool guard(const char* what, Step step) {
    try {
      step();
      return true;
    } catch (const OdError& e) {
      odTrace(what + (": " + e.description()));
      ++leftOut_[OdString("damaged ") + what];
      return false;
    }
  }

  // The element that was made of a record, and the one that has an association id; null for none.
  OdDgElementId elementOf(const CRecHeader& record) const;
  OdDgElementId lookupMappedId(uint32_t associationId) const;

  // Done once all elements are there.
  void later(std::function<void()> step) { later_.push_back(std::move(step)); }

  // Line styles have numbers in V7 designs, and entry ids of their own in the database.
  struct LineStyle {
    uint32_t entryId = 0;
    // By a resource file; else its elements keep the plain style that they name besides.
    bool isDefined = false;
  };
  void addLineStyleMapping(uint32_t number, const LineStyle& style);
  const LineStyle* findLineStyle(uint32_t number) const;  // null when the design doesn't name it

  // By the association id of the set's record: what became of the set, and of its definitions.
  struct TagSet {
    OdDgElementId set;
    std::map<uint16_t, uint16_t> definitions;
  };
  std::map<uint32_t, TagSet> tagSets;

  // Where the points of the records lie that are tied to other elements, as far as that is known.
  using ResolvedPoints = std::unordered_map<const AssocPointData*, OdGePoint3d>;
  mutable ResolvedPoints resolvedPoints;

 private:
  void convertV7Record(CRecHeader& record, OdDgElement& parent);

  OdDgDatabase& database_;
  CIsffDesign* design_;
  bool is3d_ = false;
  std::unordered_map<const CRecHeader*, OdDgElementId> elements_;
  std::map<uint32_t, LineStyle> lineStyles_;
  std::map<OdString, int> leftOut_;  // by what they are called
  std::vector<std::function<void()>> later_;
};
