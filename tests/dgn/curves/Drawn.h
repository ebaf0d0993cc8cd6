// What elements draw, and their records.
#pragma once

#include <gtest/gtest.h>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/io/OdDgElementList.h"
#include "kit/geometry/OdGeCurve3d.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "kit/graphics/OdGiTextStyle.h"

using Points = std::vector<OdGePoint3d>;

// One output call, flattened so that tests can compare it. Text and style are filled only for
// texts and stay empty for the other kinds.
struct Drawn {
  enum Kind { kLine, kPolygon, kCurve, kFace, kText } kind;
  Points points;  // of curves: 9 at even parameters; of texts: the origin, and one unit along
  OdGiTraits traits;
  OdString text;
  OdGiTextStyle style;
};

// Stands at the end of the drawing chain and notes each output call in its order.
struct DrawnList : OdGiGeometrySimplifier {
  std::vector<Drawn> all;

 protected:
  void add(Drawn::Kind kind, int count, const OdGePoint3d* points) {
    // The traits are copied at the time of the call, so each entry keeps those in force when it
    // was drawn.
    all.push_back({kind, {points, points + count}, traits(), {}, {}});
  }
  void polylineOut(int count, const OdGePoint3d* points) override {
    add(Drawn::kLine, count, points);
  }
  void polygonOut(int count, const OdGePoint3d* points) override {
    add(Drawn::kPolygon, count, points);
  }
  void curveOut(const OdGeCurve3d& curve) override {
    const OdGeInterval range = curve.interval();
    Points points;
    // Both ends are included: a range from 0.5 to 2.5 is sampled at 0.5, 0.75 and so on up to 2.5.
    for (int i = 0; i <= 8; ++i)
      points.push_back(curve.evalPoint(range.lower + range.length() * i / 8));
    add(Drawn::kCurve, 9, points.data());
  }
  // Keeps only the vertices. Shells that differ just in how faces join them look alike to the
  // tests.
  void shellOut(int count, const OdGePoint3d* points, int, const int*, const OdGiEdgeData*,
                const OdGiFaceData*, const OdGiVertexData*) override {
    add(Drawn::kFace, count, points);
  }
  // The style is copied through the pointer, so it must not be null.
  void textOut(const OdGePoint3d& position, const OdGeVector3d&, const OdGeVector3d& direction,
               const OdString& text, bool, const OdGiTextStyle* style) override {
    all.push_back({Drawn::kText, {position, position + direction}, traits(), text, *style});
  }
};

inline std::vector<Drawn> drawn(const OdGiDrawable& object, OdDgDatabase* database = nullptr,
                                OdGiRegenType type = kOdGiStandardDisplay) {
  DrawnList list;
  // Has to be set before drawing starts, as it steers how finely curves are broken up.
  list.deviation = 1e-3;
  OdGiContextForDgDatabase context(database);
  OdGiBaseVectorizer(list, &context, type).draw(object);
  return list.all;
}

// Both ends are passed for each list, so lists of different length are unequal and neither is read
// past its end.
inline bool isNear(const Points& a, const Points& b, double tol = 1e-9) {
  return std::equal(
      a.begin(), a.end(), b.begin(), b.end(),
      [tol](const OdGePoint3d& p, const OdGePoint3d& q) { return p.isEqualTo(q, tol); });
}
// Traits and styles are left out of the comparison; a test that cares about them has to look at
// the entries itself.
inline bool isNear(const std::vector<Drawn>& a, const std::vector<Drawn>& b, double tol = 1e-9) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [tol](const Drawn& x, const Drawn& y) {
    return x.kind == y.kind && x.text == y.text && isNear(x.points, y.points, tol);
  });
}

// Elements of one design by way of a file's list, as another one reads them.
inline std::vector<OdDgElementPtr> readBack(const std::vector<OdDgElementId>& ids,
                                            OdDgDatabase& into) {
  const auto list = odNew<OdDgElementBlock>("Dgn^G");
  list->setXAttributeBlock(odNew<OdDgXAttributeBlock>("Dgn^GA"));
  OdDgElementIterator elements(ids, nullptr);
  list->writeElements(elements);
  // A warning while loading fails the running test, even when the elements come back right.
  return list->loadElements(into, {}, [](const OdString& w) { ADD_FAILURE() << qPrintable(w); });
}

// An element's record, those of its components behind it.
inline std::vector<uint8_t> recordOf(OdDgElement& e, OdDgFiler::Kind kind = OdDgFiler::kFile) {
  OdByteWriter out;
  e.writeToFiler(out, kind);
  if (e.components())
    e.components()->forEach(kOdDgForRead, [&](OdDgElement& child) {
      const std::vector<uint8_t> record = recordOf(child, kind);
      out.put(record.data(), record.size());
    });
  return out.bytes;
}
