// What a file gets of a drawing: writers make a list first and then write what it holds. While it
// lives, the drawing has only what the format and the release know. Entities that they don't know
// stand there as simpler ones that look the same; what nothing can stand for is erased, with all
// that belongs to it, and told in the drawing's messages.
#pragma once

#include <map>
#include <optional>
#include <unordered_map>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbSimplifier.h"

class OdDbSaveList {
 public:
  // The fields of the file say where it goes. Classes that isBuiltIn knows need no entry among the
  // drawing's classes, which are counted anew.
  OdDbSaveList(OdDbFields& file, std::function<bool(const OdRxClass&)> isBuiltIn);
  ~OdDbSaveList();
  OdDbSaveList(const OdDbSaveList&) = delete;

  const std::vector<OdDbObject*>& all() const { return all_; }          // by handle
  const std::vector<OdDbObject*>& objects() const { return objects_; }  // no entities or records
  // Of its entry among the drawing's classes; 0 for one that is built in.
  int classNumber(const OdDbObject& object) const;
  // Whether an entity's parts end with a mark: a polyline's do, and a block reference's attributes.
  static bool hasEnd(const OdDbObject& object);
  // What DXF files call an object.
  QByteArray dxfNameOf(const OdDbObject& object);

 private:
  struct Empty {};
  OdDbSaveList(OdDbFields& file, std::function<bool(const OdRxClass&)> isBuiltIn, Empty);
  // What the objects of one class have in common.
  struct Kind {
    bool isEntity = false;
    bool isRecord = false;   // or a table
    bool isAlone = false;    // nothing else follows from such objects
    bool isUniform = false;  // the rest holds for all of them
    bool isKnown = false, isBuiltIn = false;
    QByteArray dxfName;
  };
  const Kind& kindOf(const OdDbObject& object);
  bool knows(const OdDbObject& object);
  bool knowsForeign(const OdDbObject& object) const;
  bool isKnown(const OdDbObject& object, const OdRxClass& savedAs) const;

  void simplify();
  void simplifyIn(OdDbBlockTableRecord& block);
  void complete();
  void completeParts(OdDbObject& object);
  void list();
  void countClass(const OdDbObject& object, bool isEntity);
  OdString classNameOf(const OdDbObject& object) const;
  void hide(OdDbObject& object);
  void report();

  OdDbFields& file_;
  OdDbDatabase& drawing_;
  const std::function<bool(const OdRxClass&)> isBuiltIn_;
  std::vector<OdDbObject*> all_, objects_;
  std::unordered_map<const OdRxClass*, Kind> kinds_;
  std::pair<const OdRxClass*, const Kind*> lastKind_{};  // neighbours are mostly alike
  std::unordered_map<OdString, size_t> classes_;         // their places by name

  OdDbSimplifier simplifier_{[this](const OdDbEntity& e) { return knows(e); }};
  std::vector<std::pair<OdDbBlockTableRecord*, std::vector<OdDbObjectId>>> ownLists_;
  std::vector<OdDbObjectId> standIns_;
  std::optional<OdDbMeshVertices> ofMeshes_;  // stand-ins among them
  std::vector<OdDbObject*> hidden_, erasedParts_;  // parts that were erased before
  int invisible_ = 0;
  std::map<OdString, int> lost_, saved_;  // by name, and by what they are saved as
};
