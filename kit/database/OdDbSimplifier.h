// Old releases and DXB files know few kinds of entities. What they don't know goes into them as
// simpler ones that look the same: a spline as a polyline, a text of several lines as several
// texts.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbLosses.h"

class OdDbSimplifier {
 public:
  explicit OdDbSimplifier(std::function<bool(const OdDbEntity&)> holds)
      : holds_(std::move(holds)) {}
  // Free-standing entities of kinds that the format holds; none when nothing can stand for the
  // entity.
  std::vector<OdDbEntityPtr> operator()(const OdDbEntity& entity);
  // Leaves messages in the database on what was replaced or lost.
  void report(OdDbDatabase& database) const;

 private:
  std::function<bool(const OdDbEntity&)> holds_;
  std::map<OdString, int> simpler_;  // by the words for them
  OdDbLosses lost_;
};
