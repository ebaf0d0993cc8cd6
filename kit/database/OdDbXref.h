// External references: blocks that stand for the model of another drawing. A file holds only the
// path; the entities are there from when the reference is loaded, and are not saved.
#pragma once

#include <vector>

#include "kit/database/OdDbObjectId.h"

class OdDbBlockTableRecord;

// The block that stands for the drawing with exactly this path; null when there is none.
OdDbObjectId odDbFindXref(const OdDbDatabase& drawing, const OdString& path);

// A new, empty one. Raises eDuplicateRecordName for a name that is taken.
OdDbObjectId odDbAttachXref(OdDbDatabase& drawing, const OdString& path, const OdString& blockName,
                            bool overlay = false);

// Fills it with a copy of the other drawing's model. Its layers, styles and blocks come along,
// named as those of a bound reference are: "plan$0$Walls".
void odDbLoadXref(OdDbBlockTableRecord& xref, const OdDbDatabase& source);

// While it lives, the loaded entities of all external references count as erased.
class OdDbUnloadedXrefs {
 public:
  explicit OdDbUnloadedXrefs(const OdDbDatabase& drawing);
  ~OdDbUnloadedXrefs();
  OdDbUnloadedXrefs(const OdDbUnloadedXrefs&) = delete;

 private:
  void hide(OdDbObjectId id);
  std::vector<OdDbObjectId> hidden_;
};
