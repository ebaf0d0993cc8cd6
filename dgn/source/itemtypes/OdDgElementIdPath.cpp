// The path is the first entry of the first path linkage.
#include "dgn/source/itemtypes/OdDgElementIdPath.h"

#include <algorithm>

#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"

ODRX_DEFINE(OdDgElementIdPath)

OdDgElementIdPath::Path OdDgElementIdPath::getPath() const {
  const auto linkage = peekLinkage<OdDgDepLinkagePath>();
  if (!linkage || !linkage->getRootCount()) return {};
  const std::vector<uint64_t>& handles = linkage->getRoot(0).elementIds;
  return Path(handles.begin(), handles.end());
}

// Root 0 gets the new handles and keeps its value; other roots and linkages pass through as they
// were. An empty path on an element without the linkage leaves nothing behind: the linkage made
// here has one root and stands last, so it is erased again.
void OdDgElementIdPath::setPath(const Path& path) {
  auto all = getLinkages(OdDgDepLinkagePath::kPrimaryId);
  auto own = std::find_if(all.begin(), all.end(), [](const OdDgAttributeLinkagePtr& l) {
    return l->isKindOf(OdDgDepLinkagePath::rxClass());
  });
  // insert() returns the place of the new linkage; the old iterator is no longer valid.
  if (own == all.end()) own = all.insert(own, OdDgDepLinkagePath::createObject());
  auto& linkage = static_cast<OdDgDepLinkagePath&>(**own);
  if (!linkage.getRootCount()) linkage.appendRoot({});
  linkage.setRoot(0, {linkage.getRoot(0).value, path});
  // An empty path stays where something else would take its place.
  if (path.empty() && linkage.getRootCount() == 1 && own + 1 == all.end()) all.erase(own);
  setLinkages(OdDgDepLinkagePath::kPrimaryId, all);
}

// Like the other two edits, this reads the whole path, changes the copy and writes it back, since
// the handles are held nowhere but in the linkage.
void OdDgElementIdPath::setHandle(uint64_t handle, uint32_t index) {
  Path path = getPath();
  path.setAt(index, handle);
  setPath(path);
}

void OdDgElementIdPath::addHandle(uint64_t handle) {
  Path path = getPath();
  path.push_back(handle);
  setPath(path);
}

void OdDgElementIdPath::removeHandle(uint32_t index) {
  Path path = getPath();
  path.removeAt(index);
  setPath(path);
}
