// The part beside a DWFx page that holds what page markup has no words for: units, views, layers,
// nodes, true line weights and the names of fonts.
//
//   <W2X NamePrefix="A_">
//     <RenditionSync refName="A_2"><Line_Weight Weight="14"/></RenditionSync> ...
//
// The page numbers its elements (Name="A_2"), and a record holds from the element that it names on.
#pragma once

#include <deque>
#include <memory>

#include "kit/dwf/W2dObjects.h"

class DWFInputStream;

class XamlExtension {
 public:
  using Objects = std::vector<std::unique_ptr<WT_Object>>;

  // Raises OdError at damage; the records before it stay. Without withMeasures, those in logical
  // units are left out.
  void read(DWFInputStream& part, bool withMeasures);
  // Whether the weights of all lines are told here. Those of the page are widened to be seen.
  bool hasLineWeights() const { return hasLineWeights_; }

  // Hands over the records that are due before the element of that name.
  Objects takeUpTo(const QStringRef& elementName) { return take(numberOf(elementName)); }
  Objects takeRest() { return take(INT64_MAX); }

 private:
  struct Record {
    int64_t element;
    std::unique_ptr<WT_Object> object;
  };
  int64_t numberOf(const QStringRef& elementName) const;  // -1: it has none
  Objects take(int64_t element);

  OdString prefix_;
  std::deque<Record> records_;
  bool hasLineWeights_ = false;
};
