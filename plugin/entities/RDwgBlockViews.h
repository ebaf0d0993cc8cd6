// The host shows a block whole, and from its top. For a reference that is clipped or tilted it gets
// a view: a block of its own, with copies of what is seen. The block itself arrives as well,
// unless it was borrowed from another design and nothing shows it whole (RDwgUnseenBlocks.cpp).
#pragma once

#include <array>
#include <map>
#include <unordered_map>
#include <vector>

#include "plugin/entities/RDwgClip.h"

class RBlockReferenceData;

class RDwgBlockViews {
 public:
  explicit RDwgBlockViews(RDwgImporter& importer) : importer_(importer) {}

  // References to views, one for each place where the block is shown. None where the host's own
  // reference shows the same, and where no view can be made, which is told.
  std::vector<RBlockReferenceData> viewsFor(const OdDbBlockReference& reference);
  const QSet<RObject::Id>& all() const { return all_; }  // that have been made

 private:
  // What can be seen of a block.
  struct Contents {
    std::vector<std::pair<const OdDbEntity*, OdGeExtents3d>> entities;
    OdGeExtents3d box;
  };
  // From the coordinates of a block to those of its view.
  struct Look {
    OdGeMatrix3d turn;
    RDwgClip clip;
  };

  const Contents& contentsOf(const OdDbBlockTableRecord& block);
  OdGeExtents3d boxOf(const OdDbEntity& entity);
  bool hasRoom() const;

  RBlockReferenceData show(const OdDbBlockTableRecord& block, const OdGeMatrix3d& placement,
                           const RDwgClip& clip);
  RObject::Id makeView(const OdDbBlockTableRecord& block, const Look& look);
  void addReference(const OdDbBlockReference& reference, const Look& look);
  void addEntity(const OdDbEntity& entity, const OdGeExtents3d& box, const Look& look);
  void addLines(const OdDbEntity& source, RDwgLines lines, const OdGeMatrix3d& turn);
  void addWhole(const OdDbEntity& entity, const OdGeMatrix3d& turn);

  RDwgImporter& importer_;
  QSet<RObject::Id> all_;
  std::unordered_map<const OdDbBlockTableRecord*, Contents> contents_;
  // Whole blocks that are seen from the same side share their view.
  std::map<std::pair<const OdDbBlockTableRecord*, std::array<double, 9>>, RObject::Id> wholeViews_;
  QHash<QString, int> lastNumbers_;  // in the names of views, by those of their blocks
  std::vector<const OdDbBlockTableRecord*> open_;  // whose views are being filled
  int measuredDepth_ = 0;
  size_t work_ = 0;  // entities that were looked at, and points of lines
};
