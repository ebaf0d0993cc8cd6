/*
 * Keeps the surface of a terrain in memory, answers questions about it and carries it from and to
 * XAttributes. Loading fills the members from the XAttributes; after that the setters change the
 * members and note the stale parts in changed_, and prepareRecordOwn writes those parts back. What
 * is computed from the surface is kept in derived_ by const getters. A method that changes the
 * surface therefore calls prepareWrite first and onTrianglesChanged or onFeaturesChanged last, or
 * old results and XAttributes would live on.
 */
#include "dgn/source/terrain/OdDgTerrainControlElement.h"

#include <utility>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/terrain/OdDgTerrain.h"
#include "dgn/source/xattributes/OdDgTerrainXAttributes.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgTerrainControlElement)

using Control = OdDgTerrainControlElement;

namespace {

constexpr uint32_t kMarkHandlerId = 0x58EC014B;  // of a 1 that other programs expect

// The first of a kind is changed, and stays the only one.
template <class T, class Change>
void change(OdDgElement& element, Change change) {
  // The smart pointer keeps x alive while those with its handler id are taken off the element, so
  // that it can go back on afterwards.
  OdSmartPtr<T> x = element.findXAttribute<T>();
  if (!x) x = T::createObject();
  change(*x);
  element.removeXAttributes(T::kHandlerId);
  element.addXAttribute(x);
}

}  // namespace

void Control::warn(const char* what) const {
  const OdString terrain = name_.isEmpty() ? OdString("A terrain") : "The terrain \"" + name_ + '"';
  if (database()) database()->getHostAppServices().warning(terrain + ' ' + what);
}

void Control::setName(const OdString& name) {
  prepareWrite();
  name_ = name;
  changed_ |= kName;
}

void Control::storeTransformation(const OdGeMatrix3d& m) {
  prepareWrite();
  transformation_ = m;
  changed_ |= kTransformation;
}

// The terrain has a transformation too, so both are set; storeTransformation changes the one here
// alone.
void Control::setTransformation(const OdGeMatrix3d& m) {
  storeTransformation(m);
  if (const auto terrain = getTerrainId().open<OdDgTerrain>(kOdDgForWrite))
    terrain->setTransformation(m);
}

// Searches the owning model for the terrain that names this element, and remembers a hit in
// terrain_. A miss isn't remembered, so the next call searches again. Without a model as owner the
// answer is the null id.
OdDgElementId Control::getTerrainId() const {
  const auto model = terrain_.isNull() ? ownerId().open<OdDgModel>() : nullptr;
  if (!model) return terrain_;
  for (auto it = model->createGraphicElementsIterator(true, false); !it->done(); it->step()) {
    const auto terrain = it->item().open<OdDgTerrain>();
    if (terrain && terrain->getTerrainControlElementId() == elementId())
      return terrain_ = it->item();
  }
  return {};
}

void Control::setIntegerSetting(int32_t value) {
  prepareWrite();
  settings_.integer = value;
  changed_ |= kSummary;
}

void Control::setRealSetting(double value) {
  prepareWrite();
  settings_.real = value;
  changed_ |= kSummary;
}

// --- the surface

void Control::onTrianglesChanged() {
  changed_ |= kTriangles | kSummary;
  // All of it may depend on the triangles, the source points included.
  derived_ = {};
}

void Control::onFeaturesChanged() {
  changed_ |= kFeatures | kSummary;
  // The boundary, normals, high and low points outlast a change of features.
  derived_.sourcePoints.reset();
}

void Control::setVertices(const OdGePoint3dArray& vertices) {
  prepareWrite();
  surface_.vertices = vertices;
  // Triangles name vertices by index, so the old ones would join the wrong points of the new
  // array.
  surface_.triangles.clear();
  changed_ |= kVertices;
  onTrianglesChanged();
}

// Checks the range alone: with 5 vertices the indices 0 to 4 pass and 5 throws, but a triangle
// that names one vertex twice passes as well.
void Control::check(const OdDgTerrainTriangle& triangle) const {
  for (uint32_t v : triangle.vertices)
    if (v >= surface_.vertexCount()) throw OdError(eInvalidInput);
}

OdDgTerrainTriangle Control::getTriangle(uint32_t index) const {
  if (index >= getTriangleCount()) throw OdError(eInvalidIndex);
  return surface_.triangles[index];
}

void Control::setTriangle(uint32_t index, const OdDgTerrainTriangle& triangle) {
  prepareWrite();
  if (index >= getTriangleCount()) throw OdError(eInvalidIndex);
  // Comes before the assignment, so that a throw leaves the surface as it was.
  check(triangle);
  surface_.triangles[index] = triangle;
  onTrianglesChanged();
}

void Control::addTriangle(const OdDgTerrainTriangle& triangle) {
  prepareWrite();
  check(triangle);
  surface_.triangles.push_back(triangle);
  onTrianglesChanged();
}

void Control::removeTriangle(uint32_t index) {
  prepareWrite();
  if (index >= getTriangleCount()) return;
  // The triangles behind it move down by one, so a loop that removes several has to begin with the
  // highest index.
  surface_.triangles.erase(surface_.triangles.begin() + index);
  onTrianglesChanged();
}

OdDgTerrainFeature Control::getFeature(uint32_t index) const {
  return index < getFeatureCount() ? surface_.features[index] : OdDgTerrainFeature();
}

void Control::setFeature(uint32_t index, const OdDgTerrainFeature& feature) {
  prepareWrite();
  if (index >= getFeatureCount()) return;
  surface_.features[index] = feature;
  onFeaturesChanged();
}

void Control::addFeature(const OdDgTerrainFeature& feature) {
  prepareWrite();
  surface_.features.push_back(feature);
  onFeaturesChanged();
}

void Control::removeFeature(uint32_t index) {
  prepareWrite();
  if (index >= getFeatureCount()) return;
  surface_.features.erase(surface_.features.begin() + index);
  onFeaturesChanged();
}

// --- what follows from it

OdDgVertexIndices Control::getBoundary() const {
  // A boundary that was loaded with the surface is there already and is taken as it stands.
  if (!derived_.boundary) derived_.boundary = surface_.boundary();
  return *derived_.boundary;
}

OdGeVector3dArray Control::getVertexNormals() const {
  if (!derived_.normals) derived_.normals = surface_.vertexNormals();
  return *derived_.normals;
}

OdGePoint3dArray Control::getHighPoints() const {
  if (!derived_.highPoints) derived_.highPoints = surface_.highPoints();
  return *derived_.highPoints;
}

OdGePoint3dArray Control::getLowPoints(double depth) const {
  // One result is kept, for the depth of the last search. After a call with 2, another with 2
  // reuses it, and one with 3 replaces it.
  if (!derived_.lowPoints || std::fabs(depth - lowPointDepth_) > kGeTol) {
    derived_.lowPoints = surface_.lowPoints(depth);
    lowPointDepth_ = depth;
  }
  return *derived_.lowPoints;
}

OdGePoint3dArray Control::getSourceVertexPoints() const {
  if (!derived_.sourcePoints) derived_.sourcePoints = surface_.sourceVertexPoints();
  return *derived_.sourcePoints;
}

OdArray<OdGePoint3dArray> Control::getMajorContours(const OdGePoint3dArray& points,
                                                    OdArray<uint8_t>& depressions,
                                                    double interval) const {
  // The triangles index into points, which must have the order of the vertices. The caller may
  // have moved them into the model, and then the interval counts in the model's units.
  if (std::fabs(interval) > kGeTol)
    majorContours_ = odDgTerrainContours(points, surface_.triangles, interval);
  if (majorContours_.areTooMany)
    warn("is shown without its major contours: their interval is too small for it");
  depressions = majorContours_.depressions;
  return majorContours_.lines;
}

OdArray<OdGePoint3dArray> Control::getMinorContours(const OdGePoint3dArray& points,
                                                    OdArray<uint8_t>& depressions, double interval,
                                                    double majorInterval) const {
  // With an interval of 1 and a major one of 5, the lines at 0, 5 and 10 are left out here, so
  // that they aren't drawn twice.
  if (std::fabs(interval) > kGeTol)
    minorContours_ = odDgTerrainContours(points, surface_.triangles, interval, majorInterval);
  if (minorContours_.areTooMany)
    warn("is shown without its minor contours: their interval is too small for it");
  depressions = minorContours_.depressions;
  return minorContours_.lines;
}

// --- the XAttributes

// The pieces of two surfaces must not be joined.
void Control::copyFrom(const OdRxObject* source) {
  // Empties this element's XAttributes before the base class copies. A null source, the element
  // itself or one of another class leaves them alone.
  if (source && source != this && source->isKindOf(rxClass())) {
    prepareWrite();
    loadXAttributes({});
  }
  OdDgElement::copyFrom(source);
}

void Control::attachedDataLoaded() {
  OdDgTerrainStorage::Contents contents = OdDgTerrainStorage::read(*this);
  surface_ = std::move(contents.surface);
  settings_ = contents.settings;
  derived_ = {};
  // An empty one is left unset, so that getBoundary finds it from the surface when asked.
  if (!contents.boundary.isEmpty()) derived_.boundary = contents.boundary;
  const auto name = findXAttribute<OdDgTerrainStringXAttribute>();
  name_ = name ? name->getString() : OdString();
  const auto transformation = findXAttribute<OdDgTerrainTransformationXAttribute>();
  transformation_ = transformation ? transformation->getTransformation() : OdGeMatrix3d();
  // Comes last because the sentence uses name_, which has to be the loaded one by now.
  if (contents.isDamaged) warn("is damaged: parts of it are missing");
}

void Control::fields(OdDgFiler& f) {
  // A copy has to know which parts its XAttributes lack, so changed_ goes along. A file has no
  // place for it: after reading from one, the XAttributes hold everything and nothing is stale.
  if (f.filerKind() != OdDgFiler::kFile)
    f.u32(changed_);
  else if (f.reading())
    changed_ = 0;
  f.rest(record_);
}

void Control::prepareRecordOwn(OdDgFiler::Kind kind) {
  if (!changed_) return;
  if (changed_ & kName)
    change<OdDgTerrainStringXAttribute>(*this, [this](auto& x) { x.setString(name_); });
  if (changed_ & kTransformation)
    change<OdDgTerrainTransformationXAttribute>(
        *this, [this](auto& x) { x.setTransformation(transformation_); });

  // A copy, because cleaning for a file drops and reorders vertices while the element keeps its
  // own.
  OdDgTerrainSurface surface = surface_;
  OdDgVertexIndices boundary = getBoundary();
  if (changed_ & kVertices) {
    if (kind == OdDgFiler::kFile) {
      surface.cleanUp();
      // Cleaning gives the vertices new indices, so the boundary from before no longer fits.
      // Triangles, features and summary below are written from the same cleaned copy, or their
      // indices would miss the stored vertices.
      boundary = surface.boundary();
    }
    OdDgTerrainStorage::writeVertices(surface, *this);
  }
  if (changed_ & kTriangles) OdDgTerrainStorage::writeTriangles(surface, boundary, *this);
  // They name vertices, and one may be the boundary.
  if (changed_ & kSurface) OdDgTerrainStorage::writeFeatures(surface, boundary, *this);
  if (changed_ & (kSurface | kSummary))
    OdDgTerrainStorage::writeSummary(surface, boundary, settings_, *this);
  // The summary's bit can go, as any surface bit that stays has it written again next time.
  changed_ &= kSurface;

  odDgEnsureExtendedType(*this, kDgTerrainControlType);
  // The mark is added once; one that is there already is left alone.
  if (!getXAttributes(kMarkHandlerId).empty()) return;
  const auto mark = odNew<OdDgProxyXAttribute>(kMarkHandlerId);
  // The 1 takes four bytes, the lowest first.
  mark->setData({1, 0, 0, 0});
  addXAttribute(mark);
}
