/*
 * Answers what code for drawings of all formats asks of a database, where that database is a
 * design. The design comes in as a plain object or is found through the drawing context; odDgAs
 * checks its class, and the question goes on to the design's tables, header or views. Models take
 * the part of layouts, and a model's open views are found through its view group. The three calls
 * that set up views end in one helper, which gives the context its view before the device is set
 * up. No state is kept here: what must last goes into the design, the context or the device.
 */
#include "dgn/source/db/OdDgDatabasePE.h"

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/db/gs/OdDgDeviceSetup.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"

namespace {

// Turns an iterator of element ids into one of opened objects. An element is opened when object()
// asks for it, not before, so stepping over elements costs no opening. A null iterator counts as
// an empty list.
struct ObjectIterator : OdRxObjectIterator {
  explicit ObjectIterator(OdDgElementIteratorPtr elements) : ids(std::move(elements)) {}
  bool done() const override { return !ids || ids->done(); }
  // Tells whether there is an element after the step: standing on the last of three, it returns
  // false, and done() holds from then on.
  bool next() override {
    if (ids) ids->step();
    return !done();
  }
  OdRxObjectPtr object() const override { return done() ? nullptr : ids->item().openElement(); }
  const OdDgElementIteratorPtr ids;  // may be null
};

// Passes the closing of a design on to a listener that knows nothing of OdDgDatabaseReactor. The
// listener is held by reference, so it must live until this reactor is removed or the design has
// closed.
struct OdDgGsXrefUnloadReactor : OdDgDatabaseReactor {
  explicit OdDgGsXrefUnloadReactor(OdDbDatabaseListener& told) : listener(told) {}
  void databaseClosing(OdDgDatabase* database) override { listener.databaseGoes(*database); }
  OdDbDatabaseListener& listener;
};

// In working units. None for a style that is more than lines and gaps.
std::vector<double> plainDashesOf(const OdDgLineStyleTableRecord& style, OdDgDatabase& database) {
  const auto definition = style.findDefinition();
  // A definition of another kind than a line code can't be told as dashes. A style without a
  // definition goes on, and getPlainDashes decides.
  if (definition && !definition->resourceAs<OdDgLineCodeResource>()) return {};
  // A stroke that is wide at either end rules the whole style out, as a list of dashes has no
  // place for widths. Widths up to kGeTol, or with widthMode off, count as none.
  for (const OdGiDgLinetypeComponent& c : style.getComponents())
    for (const OdGiDgLinetypeStroke& s : c.strokes)
      if (s.widthMode && std::max(std::fabs(s.startWidth), std::fabs(s.endWidth)) > kGeTol)
        return {};
  std::vector<double> dashes = style.getPlainDashes();
  const auto model = database.getDefaultModelId().open<OdDgModel>();
  // With the flag set, the lengths are scaled by the default model's factor between master and
  // working units: with a factor of 1000 a dash of 0.5 becomes 500. Without the flag or the model
  // they stay as they are.
  if (model && style.getRefersToElementFlag())
    for (double& dash : dashes)
      dash *= model->getUnitConversionFactor(kMasterUnits, model->getWorkingUnit());
  return dashes;
}

// Raises an error for a context of another kind, and eNoDatabase for one that has no design, so
// callers needn't check the result.
OdDgDatabasePtr designOf(const OdGiContext& context) {
  OdDgDatabase* design = odDgAs<OdGiContextForDgDatabase>(context)->dgnDatabase();
  if (!design) throw OdError(eNoDatabase);
  return design;
}

struct OdDgDatabasePE : OdDbBaseDatabasePE {
  OdDbBaseHostAppServices& getAppServices(OdRxObject& database) const override {
    return odDgAs<OdDgDatabase>(database)->getHostAppServices();
  }
  OdString getFilename(OdRxObject& database) const override {
    return odDgAs<OdDgDatabase>(database)->getFilename();
  }
  // setupPalette demands a context of this class or one derived from it, and raises an error for
  // others.
  OdSmartPtr<OdGiContext> createGiContext(OdRxObject& database) const override {
    return odNew<OdGiContextForDgDatabaseToExport>(odDgAs<OdDgDatabase>(database));
  }
  const OdDbBaseUnitsFormatter& getUnitsFormatter(OdRxObject& database) const override {
    return odDgAs<OdDgDatabase>(database)->getUnitsFormatter();
  }
  QDateTime getCreationTime(OdRxObject& database) const override {
    return odDgAs<OdDgDatabase>(database)->getSummaryInformation().getCreatedTime();
  }
  QDateTime getUpdateTime(OdRxObject& database) const override {
    return odDgAs<OdDgDatabase>(database)->getSummaryInformation().getLastSavedTime();
  }
  int getHeaderCount(OdRxObject& database) const override {
    return odDgAs<OdDgDatabase>(database)->getHeaderSmallCount();
  }
  OdCodePageId getCodePage() const override { return kCodePage1252; }
  // One of the two must be given. A given reactor wins, and the listener is then left unused.
  // Callers should keep the result, since it is what removeReactor needs, above all when the
  // reactor was made here.
  OdRxObjectPtr addReactor(OdRxObject& database, OdRxObject* given,
                           OdDbDatabaseListener* listener) const override {
    if (!given && !listener) throw OdError(eNullObjectPointer);
    // Going through OdRxObjectPtr checks the class, as in odDgAs. A null stays null, and then the
    // listener gets a reactor of its own.
    OdSmartPtr<OdDgDatabaseReactor> reactor = OdRxObjectPtr(given);
    if (!reactor) reactor = odNew<OdDgGsXrefUnloadReactor>(*listener);
    odDgAs<OdDgDatabase>(database)->addReactor(reactor);
    return reactor;
  }
  void removeReactor(OdRxObject& database, OdRxObject* reactor) const override {
    odDgAs<OdDgDatabase>(database)->removeReactor(OdDgDatabaseReactor::cast(reactor));
  }

  // An object that is no element, such as the design itself, gets a null id rather than an error.
  OdGiId getObjectId(const OdRxObject& object) const override {
    const auto element = OdDgElement::cast(&object);
    return element ? element->elementId() : OdDgElementId();
  }
  // Uses getElementId and not getElementIdForHandle, so that asking for an unknown handle never
  // makes an id for it.
  OdGiId getObjectIdByHandle(OdRxObject& database, uint64_t handle) const override {
    return odDgAs<OdDgDatabase>(database)->getElementId(handle);
  }
  OdGiDrawablePtr openObject(OdGiId id) const override {
    return OdDgElementId::from(id).openElement();
  }
  // For read the design lends an empty table where it has none, so no check for null is needed
  // here, unlike for display styles.
  OdRxObjectIteratorPtr newLevelIterator(OdRxObject& database) const override {
    return odNew<ObjectIterator>(odDgAs<OdDgDatabase>(database)->getLevelTable()->createIterator());
  }
  OdRxObjectIteratorPtr newDisplayStyleIterator(OdRxObject& database) const override {
    const auto styles = odDgAs<OdDgDatabase>(database)->getDisplayStyleTable();
    return odNew<ObjectIterator>(styles ? styles->createIterator() : nullptr);
  }
  OdSmartPtr<OdTextIterator> createTextIterator(OdRxObject& database, const OdString& text,
                                                bool isRaw, OdFont* font,
                                                const OdGiTextStyle& style) const override {
    // Called for its check alone: a database that is no design raises an error, though the text
    // iterator is made without it.
    odDgAs<OdDgDatabase>(database);
    return createDgnTextIterator(text, isRaw, font, style);
  }
  bool getTextStyle(OdRxObject& database, OdGiId id, OdGiTextStyle& style) const override {
    // An id of another design is refused before it is opened. Whenever the result is false, the
    // caller's style stays untouched.
    if (OdDgElementId::from(id).database() != odDgAs<OdDgDatabase>(database)) return false;
    const auto record = OdDgElementId::from(id).open<OdDgTextStyleTableRecord>();
    if (record) style = record->getGiTextStyle();
    return record;
  }
  // The description is cleared before anything can be refused, so a false result leaves no dashes
  // of an earlier call in it.
  bool getLinetypeFromLineStyle(OdRxObject* database, OdGiId id,
                                OdDbLinetypeDescription& linetype) const override {
    constexpr double kBuiltInShapeScale = 0.06179526174844955;
    linetype.clear();
    const OdDgLineStyleTableRecordPtr style = OdDgElementId::from(id).openElement();
    if (!database || !style) return false;
    // Built-in styles have their dashes by entry id alone; custom ones are worked out from the
    // style's record and need the design for its units.
    const bool isBuiltIn = !odDgIsCustomLineStyle(style->getEntryId());
    const std::vector<double> dashes =
        isBuiltIn ? odDgBuiltInDashes(style->getEntryId())
                  : plainDashesOf(*style, *odDgAs<OdDgDatabase>(*database));
    // A pattern needs at least a line and a gap. This also catches the empty list by which
    // plainDashesOf refuses a style.
    if (dashes.size() < 2) return false;
    for (double dash : dashes) {
      linetype.dashes.push_back({dash, isBuiltIn ? kBuiltInShapeScale : 0});
      // Lengths add up without their signs: dashes of 4 and -2 make a pattern of 6.
      linetype.patternLength += std::fabs(dash);
    }
    return true;
  }

  OdRxObjectIteratorPtr newLayoutIterator(OdRxObject& database) const override {
    return odNew<ObjectIterator>(odDgAs<OdDgDatabase>(database)->getModelTable()->createIterator());
  }
  OdGiId findLayoutNamed(OdRxObject& database, const OdString& name) const override {
    return odDgAs<OdDgDatabase>(database)->getModelTable()->getAt(name);
  }
  OdGiId getActiveLayoutId(OdRxObject& database) const override {
    return odDgAs<OdDgDatabase>(database)->getActiveModelId();
  }
  void setCurrentLayout(OdRxObject& database, const OdString& name) const override {
    const auto design = odDgAs<OdDgDatabase>(database);
    // A name that no model has changes nothing; without the check setActiveModelId would raise
    // eInvalidInput.
    if (const OdDgElementId id = design->getModelTable()->getAt(name); id.isValid())
      design->setActiveModelId(id);
  }
  OdGiId getLayoutOf(const OdGiDrawable& object) const override {
    // The class is checked first because the static_cast below relies on it: only models and
    // reference attachments get past, and both are elements.
    const bool isPart = object.isKindOf(OdDgReferenceAttachmentHeader::rxClass());
    if (!isPart && !object.isKindOf(OdDgModel::rxClass())) return nullptr;
    const OdDgModelPtr model = odDgModelOf(static_cast<const OdDgElement&>(object));
    return model ? model->elementId() : OdDgElementId();
  }

  std::vector<NamedView> getNamedViews(OdRxObject& database, OdGiId id) const override {
    const auto design = odDgAs<OdDgDatabase>(database);
    const OdDgElementId wanted = OdDgElementId::from(id);
    // The id of the active model asks for all named views, another id for the one view that has
    // it. The id of a model that isn't active therefore finds nothing.
    const bool all = wanted == design->getActiveModelId();
    std::vector<NamedView> views;
    OdDgNamedViewTable(*design).forEach(kOdDgForRead, [&](OdDgView& view) {
      if (!all && view.elementId() != wanted) return;
      // The origin is turned by the view's rotation, and the size is added along the turned axes.
      // Unrotated, an origin of (10, 5) and a size of (4, 3) give a box from (10, 5) to (14, 8).
      const OdGePoint3d corner = view.getRotation() * view.getOrigin();  // with a camera too
      views.push_back({view.getName(), {corner, corner + view.getDelta()}});
    });
    return views;
  }
  // Start with a null id for the first open view and pass each result back in; null comes after
  // the last one.
  OdGiId getNextVisibleViewId(OdGiContext& context, OdGiId view) const override {
    return openView(designOf(context)->getViewGroupIdOfActiveModel(), OdDgElementId::from(view));
  }
  OdGiId findVisibleViewOfLayout(OdRxObject& database, const OdString& name) const override {
    const auto design = odDgAs<OdDgDatabase>(database);
    OdDgElementId found;
    OdDgViewGroupTable(*design).forEach(kOdDgForRead, [&](OdDgViewGroup& group) {
      const auto model = group.getModelId().open<OdDgModel>();
      if (!model || model->getName() != name) return;
      // The walk doesn't stop at a hit: of several groups that show the model the last with an
      // open view wins, and one without leaves the earlier find alone.
      if (const OdDgElementId id = openView(group.elementId()); id.isValid()) found = id;
    });
    return found;
  }

  OdGsDevicePtr setupLayoutViews(OdGsDevice& device, OdGiContext& context,
                                 OdGiId layout) const override {
    const OdDgModelPtr model = OdDgElementId::from(layout).openElementOrThrow();
    const OdDgElementId group =
        designOf(context)->getViewGroupTable()->getViewGroupOfModel(model->getEntryId());
    // Where no view of the group is open the id is null, and setup leaves the context's view as it
    // was.
    return setup(device, context, model->elementId(), openView(group));
  }
  OdGsDevicePtr setupActiveLayoutViews(OdGsDevice& device, OdGiContext& context) const override {
    const OdDgDatabasePtr design = designOf(context);
    // Takes the design's active view group as it is, where setupLayoutViews looks the group up by
    // its model.
    return setup(device, context, design->getActiveModelId(),
                 openView(design->getActiveViewGroupId()));
  }
  OdGsDevicePtr setupLayoutView(OdGsDevice& device, OdGiContext& context,
                                OdGiId id) const override {
    const OdDgViewPtr view = OdDgElementId::from(id).openElementOrThrow();
    const OdDgElementId model = view->getModelId();
    // A view that names no model is shown with the active one. Whether the view is open isn't
    // asked here.
    return setup(device, context, model.isValid() ? model : designOf(context)->getActiveModelId(),
                 view->elementId());
  }
  void setupPalette(OdGsDevice& device, OdGiContext& context, OdGiId layout,
                    uint32_t background) const override {
    const auto own = odDgAs<OdGiContextForDgDatabaseToExport>(context);
    const OdDgDatabasePtr design = designOf(context);
    // A top byte of 0 means that no background was given, and the model's own is taken. Black must
    // therefore come as 0xFF000000, say, and not as 0.
    if (!(background >> 24)) {
      const OdDgElementId model = layout ? OdDgElementId::from(layout) : design->getActiveModelId();
      background = OdDgModelPtr(model.openElementOrThrow())->getBackgroundColor();
    }
    OdDgPalette palette = getColorPalette(design);
    // The last entry is the background. It must be in place before the white entries are dealt
    // with, as that function has only the palette to judge by. Device and context then get the
    // same entry, so that they agree.
    palette.back() = background & 0xFFFFFF;
    clearWhiteEntriesForWhiteBackground(palette);
    device.setLogicalPalette({palette.begin(), palette.end()});
    device.setBackgroundColor(palette.back());
    own->setPaletteBackground(palette.back());
  }
  void applyPlotSettings(OdGsPixelRect& clip, OdGsDevice& device, OdRxObject& database,
                         unsigned dotsPerInch) const override {
    applyPageSetup(clip, device, *odDgAs<OdDgDatabase>(database), dotsPerInch);
  }
  void zoomToExtents(const OdGeExtents2d& pixels, OdGsDevice& device, OdRxObject& database,
                     OdDbExtentsAdjuster* adjuster, uint32_t flags, OdGiId view) const override {
    // The size has to be set first, because zoomToModel is given the device but not the pixels.
    device.onSize(pixels);
    // Stands in for a missing adjuster. Of the flags only kLeaveHalfAUnit is passed on.
    OdDbExtentsAdjuster none;
    zoomToModel(*odDgAs<OdGsDeviceForDgModel>(device), *odDgAs<OdDgDatabase>(database),
                adjuster ? *adjuster : none, flags & kLeaveHalfAUnit, OdDgElementId::from(view));
  }
  void loadPlotStyleTable(OdGiContext& context, OdRxObject& database) const override {
    const auto design = odDgAs<OdDgDatabase>(database);
    const auto plot = OdGiContextForDgDatabaseToPlotStyleSupport::cast(&context);
    // A cast that may give null, not odDgAs: a context without plot styles is no error here. Nor
    // is a table that can't be found; nothing is loaded then.
    if (!plot || !plot->isPlotGeneration() || design->getStoredString().isEmpty()) return;
    const OdString path = design->getHostAppServices().findFile(design->getStoredString());
    if (!path.isEmpty()) plot->loadPlotStyleTable(path);
  }

 private:
  static OdGsDevicePtr setup(OdGsDevice& device, OdGiContext& context, OdDgElementId model,
                             OdDgElementId view) {
    const auto own = odDgAs<OdGiContextForDgDatabase>(context);
    // A null view must not wipe out one that the context already has, but setupModelViews is still
    // told of it.
    if (view.isValid()) own->setView(view);
    return setupModelViews(model, view, device, *own);
  }

  // The open view of a group behind a given one, or its first.
  static OdDgElementId openView(OdDgElementId group, OdDgElementId behind = {}) {
    OdDgElementId found;
    bool isNext = behind.isNull();
    if (const auto views = group.open<OdDgViewGroup>())
      views->forEachView(kOdDgForRead, [&](OdDgView& view) {
        if (!view.getVisibleFlag()) return;
        // Tested before isNext is updated, so that the given view isn't its own successor. With A
        // open, B closed and C open, null gives A, A gives C and C gives null. B gives null too,
        // since closed views are left out before the comparison.
        if (isNext && found.isNull()) found = view.elementId();
        isNext |= view.elementId() == behind;
      });
    return found;
  }
};

}  // namespace

OdDbBaseDatabasePE& odDgDatabasePE() {
  // Made at the first call and kept to the end of the program, so the reference may be held on to.
  static OdStaticRxObject<OdDgDatabasePE> extension;
  return extension;
}
