// What the converters of elements need to know of the import that is running.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <unordered_set>

#include "dgn/source/tables/OdDgColorTable.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/MLineStyles.h"
#include "dgnimport/ModelLook.h"
#include "dgnimport/fills/SymbolHatchPattern.h"
#include "dgnimport/references/ImportedReferences.h"

class OdDbDimension;
class OdDbEntity;
class OdDgReferenceAttachmentHeader;

namespace TD_DGN_IMPORT {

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
  // The context of the innermost import. Outside of imports it answers as with default options.
  static OdDgnImportContext& current();
  static OdDgnImportContext& outermost();
  static bool isImporting();

  // While it lives, an import has a context of its own; so has, without an importer, the conversion
  // of a single thing.
  class Scope {
   public:
    explicit Scope(DgnImporter* importer);
    ~Scope();
    Scope(const Scope&) = delete;
  };

  DgnImporter* importer = nullptr;  // null outside of imports
  bool nestedImport = false;        // it makes a drawing for a reference of another import
  const DgnProperties& options() const;

  // --- what is seen
  bool importInvisible = false;
  ModelLook look;                                        // of the model that is being converted
  std::unordered_set<const OdDbEntity*> hiddenByLevels;  // and by nothing else

  // --- how elements are converted
  bool convertingCellComponents = false;  // as bare curves: without fills and regions
  bool hidePatterns = false;              // of elements that are exploded
  bool explodeTextNodes = false;          // as the option says, but for notes and tables

  double pixelSize = 1;  // that the line types of the styles 1 to 7 were made with

  // The colour index that shows exactly the same as an entry of the palette; 0: none does.
  std::array<uint8_t, 256> colorIndexes{};
  void setColorPalette(const OdDgPalette& palette);
  // Of the model that is shown, also below what it refers to: elements in it hide what is behind.
  std::optional<uint32_t> background;  // 0x00BBGGRR
  OdCmColor backgroundColor() const;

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

  std::map<uint64_t, OdDbObjectId> visualStyles;  // by the handle of the display style

  // --- names that have been given: the number that the next of the same name gets
  std::map<OdString, uint32_t> cellNameCounters, layoutNameCounters, imageNameCounters;

  ImportedReferences references;
  std::set<const OdDgDatabase*> designs;        // whose tables have been imported
  std::map<OdString, OdString> processedFonts;  // their shape fonts, by their names; empty for none

  // Ties imported dimensions to what they measure. Done when all elements are there.
  std::map<OdDbObjectId, std::function<void(OdDbDimension&)>> dimensionAssociations;
  void restoreDimensionAssociations();
};

// The references whose designs are being imported, one inside the other.
class OdDgnReferenceChain {
 public:
  // While it lives, the design behind an attachment is being imported. The key tells file and
  // model.
  OdDgnReferenceChain(const OdString& key, const OdDgReferenceAttachmentHeader& attachment);
  ~OdDgnReferenceChain();
  OdDgnReferenceChain(const OdDgnReferenceChain&) = delete;

  // The outermost first.
  static const std::vector<const OdDgReferenceAttachmentHeader*>& attachments();
  static bool contains(const OdString& key);
};

}  // namespace TD_DGN_IMPORT
