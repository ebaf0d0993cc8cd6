// The drawing of a design: resolves what elements say about their colour, weight and line style,
// with the settings of the view that is drawn.
#pragma once

#include <map>
#include <optional>

#include "dgn/source/db/OdDgDatabase.h"
#include "kit/graphics/OdGiDefaultContext.h"

class OdDgLevelTableRecord;
class OdDgReferenceAttachmentHeader;
class OdDgView;
struct OdGiTextStyle;

// What the instance of a shared cell puts in place of its elements' own while it is drawn.
struct OdDgInstanceOverrides {
  std::optional<uint32_t> level, color, lineStyle, lineWeight;
  std::optional<int> elementClass;
  uint32_t defaultLevel = kDgDefaultLevel;  // of elements on the default level
  OdDgElementId model;                      // the elements themselves are in none
};

// The levels of a referenced design, by their entry ids, as the reference shows them.
struct OdDgShownLevel {
  OdDgElementId record;  // the reference's own for the level, where it has one
  bool isVisible = true;
};
using OdDgShownLevels = std::map<uint32_t, OdDgShownLevel>;

class OdGiContextForDgDatabase : public OdGiDefaultContext {
  ODRX_DECLARE(OdGiContextForDgDatabase, OdGiDefaultContext)
  explicit OdGiContextForDgDatabase(OdDgDatabase* database = nullptr, OdDgElementId view = {})
      : database_(database), viewDatabase_(view.database()), view_(view) {}

  OdRxObject* database() const override { return database_.get(); }
  OdDgDatabase* dgnDatabase() const { return database_.get(); }
  OdGiDrawablePtr openDrawable(OdGiId id) override;
  OdSmartPtr<OdDgView> openView(OdDgOpenMode mode = kOdDgForRead) const;  // may be null
  // The context doesn't keep a design alive: when that goes, it has none.
  void setDatabase(OdDgDatabase* database) { database_ = database; }
  void setView(OdDgElementId view);
  OdRxObjectPtr standInView;          // a view in its place, which need not be in the design
  std::optional<bool> patternsShown;  // whatever the view says
  bool weightsShown = false;          // likewise
  bool hiddenLevelsDrawn = false;     // what is drawn keeps its level, and can be hidden with that
  bool showsPatterns() const;
  // Of a model, only what has this display priority among its references; none: all of it.
  std::optional<int64_t> part;
  bool marksTextFields = true;  // by grey boxes, which are meant for screens
  OdDgElementId findMaterial(const OdString& name) const;
  OdGiTextStyle getDefaultTextStyle() const;

  // --- settings of the whole drawing
  bool isPlotGeneration() const { return isPlotGeneration_; }  // it is made for a plotter
  void setPlotGeneration(bool on) { isPlotGeneration_ = on; }
  bool useGsModel() const { return useGsModel_; }  // devices keep what they have drawn
  void enableGsModel(bool on) { useGsModel_ = on; }
  bool referencesHaveOwnViews = false;  // on a device: the model shown leaves them out
  uint32_t getPaletteBackground() const { return paletteBackground_; }  // 0x00BBGGRR
  void setPaletteBackground(uint32_t color) { paletteBackground_ = color; }
  double getDefaultSize() const { return defaultSize_; }
  void setDefaultSize(double size) { defaultSize_ = size; }
  // Three numbers that drawing programs keep here: 0 or 1; 0 to 4; 0 to 3 or 5. Others are ignored.
  int getContextSetting(int kind) const;
  int setContextSetting(int kind, int value);  // 0 for the first, the value for the others

  // Elements by cell take theirs from the cell that is being drawn, elements by level from the
  // level. False without a database, or without a level that is needed. What levels say in place of
  // their elements counts in views that want it, unless it is switched off here.
  virtual bool resolveColor(uint32_t color, OdCmColor& out, const OdDgLevelTableRecord* level,
                            bool useLevelSymbology = true) const;
  // A weight of designs; contexts for plots answer hundredths of a millimetre.
  // dgnWeightToLineWeight makes the latter of both.
  virtual bool resolveLineWeight(uint32_t weight, uint32_t& out, const OdDgLevelTableRecord* level,
                                 bool applyViewWeightDisplay = true,
                                 bool useLevelSymbology = true) const;
  virtual bool resolveLineStyle(uint32_t style, uint32_t& out, const OdDgLevelTableRecord* level,
                                bool useLevelSymbology = true) const;

  // While it lives, a cell's symbology holds for its elements. Values that are by cell themselves
  // leave the outer cell's in force.
  class Cell {
   public:
    Cell(OdGiContextForDgDatabase& context, const SymbologyRecord& symbology);
    ~Cell() { context_.cell_ = outer_; }
    Cell(const Cell&) = delete;

   private:
    OdGiContextForDgDatabase& context_;
    const SymbologyRecord outer_;
  };

  class Instance {
   public:
    Instance(OdGiContextForDgDatabase& context, const OdDgInstanceOverrides& overrides)
        : context_(context), outer_(context.instance_) {
      context.instance_ = &overrides;
    }
    ~Instance() { context_.instance_ = outer_; }
    Instance(const Instance&) = delete;

   private:
    OdGiContextForDgDatabase& context_;
    const OdDgInstanceOverrides* outer_;
  };
  const OdDgInstanceOverrides* instance() const { return instance_; }  // null outside of one

  // While it lives, the elements belong to the design that a reference shows.
  class Reference {
   public:
    struct Settings {
      OdDgShownLevels levels;
      OdDgElementPtr view;  // with the reference's flags; null without any view
      double lineStyleScale = 1;
    };
    Reference(OdGiContextForDgDatabase& context, const OdDgReferenceAttachmentHeader& attachment,
              OdDgDatabase* shown, Settings settings);
    ~Reference();
    Reference(const Reference&) = delete;

   private:
    OdGiContextForDgDatabase& context_;
    const OdDgDatabasePtr database_;
    const Settings settings_;
    const Settings* outer_;
  };
  // The outermost first; none for the design's own elements.
  const std::vector<const OdDgReferenceAttachmentHeader*>& attachments() const {
    return attachments_;
  }
  // These have something to say only in a reference.
  std::optional<double> lineStyleScale() const;
  const OdDgShownLevel* findShownLevel(uint32_t entryId) const;
  bool hidesLevel(uint32_t entryId) const;

  // A few elements of a damaged file can show one another millions of times. Told of each shared
  // cell or reference that is about to be drawn; false, with a warning, when it is too much.
  bool mayDrawNested(bool isReference);

 private:
  uint32_t resolve(uint32_t SymbologyRecord::*member, uint32_t value,
                   const OdDgLevelTableRecord* level, bool useLevelSymbology, bool& ok) const;
  class DatabaseHolder {
   public:
    explicit DatabaseHolder(OdDgDatabase* database) { *this = database; }
    DatabaseHolder& operator=(OdDgDatabase* database) {
      alive_ = database ? database->whileAlive() : nullptr;
      return *this;
    }
    OdDgDatabase* get() const { return alive_ ? *alive_ : nullptr; }
    OdDgDatabase* operator->() const { return get(); }
    operator OdDgDatabase*() const { return get(); }

   private:
    std::shared_ptr<OdDgDatabase* const> alive_;
  };
  DatabaseHolder database_, viewDatabase_;
  OdDgElementId view_;
  bool isPlotGeneration_ = false, useGsModel_ = false;
  uint32_t paletteBackground_ = 0;
  double defaultSize_ = 5.0 / 36;
  int settings_[3] = {1, 0, 3};
  SymbologyRecord cell_;
  const OdDgInstanceOverrides* instance_ = nullptr;
  std::vector<const OdDgReferenceAttachmentHeader*> attachments_;
  const Reference::Settings* reference_ = nullptr;
  int nestedCells_ = 0, nestedReferences_ = 0;
};

// As traits have it: an index, or red, green and blue for one beyond the palette.
OdCmColor odDgColor(const OdDgDatabase* database, uint32_t index);

// Null when the traits belong to another kind of drawing.
OdGiContextForDgDatabase* dgContextFromTraits(const OdGiSubEntityTraits& traits);

// Weights 0 to 31 in 1/100 mm, and the nearest weight of a width. Others stay as they are.
int dgnWeightToLineWeight(uint32_t weight);
uint32_t lineWeightToDgnWeight(int hundredths);
