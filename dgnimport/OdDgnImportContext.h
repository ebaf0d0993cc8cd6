// What the converters of elements need to know of the import that is running.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <unordered_map>

#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgnimport/DgnProperties.h"
#include "dgnimport/MLineStyles.h"
#include "dgnimport/fills/SymbolHatchPattern.h"

class OdDbDimension;
class OdDgLevelMask;
class OdDgLevelTable;

namespace TD_DGN_IMPORT {

class DgnImporter;

// What an element or a table record has become.
struct ImportedObjects {
  // The references to the blocks around it, the outermost first, then its own objects. The last one
  // stands for the element.
  std::vector<OdDbObjectId> ids;
  // A curve that has been merged into a polyline: the vertices that are its own.
  struct Vertices {
    int first, last;
  };
  std::optional<Vertices> vertices;
};

// Another value for the length of a scope: const OdDgnTemporary hidden(context.hidePatterns, true);
template <class T>
class OdDgnTemporary {
 public:
  OdDgnTemporary(T& place, T value)
      : place_(place), before_(std::exchange(place, std::move(value))) {}
  ~OdDgnTemporary() { place_ = std::move(before_); }
  OdDgnTemporary(const OdDgnTemporary&) = delete;

 private:
  T& place_;
  T before_;
};

class OdDgnImportContext {
 public:
  // That of the innermost import. Outside of imports it answers as with default options, and
  // forgets what it is told.
  static OdDgnImportContext& current();
  static bool isImporting();

  // While it lives, an import has a context of its own.
  class Scope {
   public:
    explicit Scope(DgnImporter& importer);
    ~Scope();
    Scope(const Scope&) = delete;
  };

  DgnImporter* importer = nullptr;  // null outside of imports
  const DgnProperties& options() const;

  // --- what is seen
  bool importInvisible = false;
  OdDgViewPtr activeView;                             // whose settings decide; may be null
  std::optional<std::map<uint32_t, bool>> levelMask;  // by entry id
  bool isLevelVisible(uint32_t entryId) const;        // levels that the mask doesn't know are
  OdString getLevelMaskKey() const;                   // "101": one digit for each of its levels

  // --- how elements are converted
  bool convertingCellComponents = false;  // as bare curves: without fills and regions
  bool hidePatterns = false;              // of elements that are exploded: they become hatches
  bool explodeTextNodes = false;
  std::optional<double> lineStyleScale;  // in place of that of the elements' model

  // The colour index that shows exactly the same as an entry of the palette; 0: none does.
  std::array<uint8_t, 256> colorIndexes{};
  void setColorPalette(const OdDgPalette& palette);
  void setBackgroundColor(uint32_t color);  // 0x00BBGGRR

  // --- what elements and table records have become
  // The object that stands for it, which from now on counts as used; null when there is none.
  OdDbObjectId getImportedObjectId(OdDgElementId element) const;
  const ImportedObjects* getImportedObjects(OdDgElementId element) const;
  // Puts the block references around the element in front.
  void registerImportedObjects(OdDgElementId element, ImportedObjects objects);
  std::vector<OdDbObjectId> ownerObjectIds;  // those block references
  std::set<OdGiId> skippedElements;          // that another converter has taken care of

  std::map<OdDbObjectId, OdDgnMLineStyleDescription> mlineStyles;  // that this import has made

  std::map<OdGiId, SymbolHatchPattern> symbolHatchPatterns;  // by the symbol
  uint32_t nextSymbolPatternNumber = 1;                      // of blocks for symbols that are drawn

  std::map<uint32_t, OdDbObjectId> visualStyles;  // by the entry id of the display style

  // --- names that have been given: the number that the next of the same name gets
  std::map<OdString, uint32_t> cellNameCounters, layoutNameCounters, imageNameCounters;
  std::map<OdString, OdDbObjectId> referenceBlocks;  // by file, model and what is seen of it
  std::set<const OdDgDatabase*> designs;             // whose tables have been imported

  // Whether the drawing takes the settings of the next dimension: it had nothing in it before.
  bool takesDimensionSettings = false;

  // Ties imported dimensions to what they measure. Done when all elements are there.
  std::map<OdDbObjectId, std::function<void(OdDbDimension&)>> dimensionAssociations;
  void restoreDimensionAssociations();

 private:
  std::unordered_map<OdGiId, ImportedObjects> elementObjects_;
};

// Which levels a mask shows, by the names that it knows; without a mask all of them.
std::map<uint32_t, bool> readLevelMask(const OdDgLevelMask* mask, const OdDgLevelTable& levels);

// The references whose designs are being imported, one inside the other.
class OdDgnReferenceChain {
 public:
  // While it lives, the design behind an attachment is being imported. The key tells file and
  // model.
  OdDgnReferenceChain(const OdString& key, OdDgElementId attachment, uint32_t nestDepth);
  ~OdDgnReferenceChain();
  OdDgnReferenceChain(const OdDgnReferenceChain&) = delete;

  static const std::vector<OdDgElementId>& attachments();
  // Whether another design may be imported inside: not one that is on the way already, nor deeper
  // than the attachments show.
  static bool allows(const OdString& key);
};

}  // namespace TD_DGN_IMPORT
