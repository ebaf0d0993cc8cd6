// The tables of a drawing: line types, dimension styles, layers, blocks with their layouts, views.
#include <QDebug>
#include <QFileInfo>

#include "host/core/RFontList.h"
#include "host/document/RBlock.h"
#include "host/document/RLayer.h"
#include "host/document/RLinetype.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDgnLSDraw.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbDimensionUse.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbViewport.h"
#include "plugin/RDwgImporter.h"
#include "plugin/RDwgOwnProperty.h"

// Runs `each` on the records of one table, each inside contain(), so that a record which raises an
// OdError is reported and the next ones still get their turn. `table` is a value of
// OdDbFields::Table passed as int; a database without that table makes no calls.
template <class Record, class Each>
void RDwgImporter::forEachRecord(const OdDbDatabase& database, int table, const char* where,
                                 Each&& each) {
  if (const OdDbSymbolTable* t = database.table(OdDbFields::Table(table)))
    t->forEach<Record>(
        [&](const Record& record) { contain(where, record.getName(), [&] { each(record); }); });
}

// Runs `part` and turns an OdError into a warning in the log and a note for the user; exceptions
// of other types pass through. What `part` had stored before it raised stays. `where` is the kind
// of thing in the singular, `what` its name.
template <class F>
void RDwgImporter::contain(const char* where, const QString& what, F&& part) {
  try {
    part();
  } catch (const OdError& e) {
    qWarning().noquote() << where << what
                         << "NOT imported, OdError:" << RDwgServices::toQString(e.description());
    // Names with an asterisk in front, such as "*Active", come from programs and would tell the
    // user little, so the note goes without them. Only %1 is filled in here: "layer" gives "%n
    // layer(|s) NOT imported", and the number and the plural are left to noteDropped().
    const bool isNamed = !what.startsWith('*');
    noteDropped(QString("%n %1(|s) NOT imported").arg(where), isNamed ? '"' + what + '"' : "");
  }
}

// Gives the object the handle it has in the drawing before it is imported. A handle of zero is
// none, and is not passed on.
void RDwgImporter::store(const QSharedPointer<RObject>& object, OdDbHandle handle) {
  if (handle) getDocument().getStorage().setObjectHandle(*object, RObject::Handle(handle));
  importObjectP(object);
}

// Line types that come from a design may have their dashes in its line style only.
static QList<double> lengthsOf(const OdDbLinetypeTableRecord& linetype) {
  QList<double> lengths;
  for (const auto& dash : linetype.dashes()) lengths.append(dash.length);
  const auto styles = OdDbDgnLSPE::cast(&linetype);
  // The line style is asked only when the record has no dashes of its own; otherwise both sets of
  // lengths would end up in one pattern. Without dashes and without a style the list stays empty.
  const auto drawn = lengths.isEmpty() && styles ? styles->createDrawCache(linetype) : nullptr;
  if (drawn)
    for (const double length : odGiPlainDashes(drawn->components)) lengths.append(length);
  return lengths;
}

// Makes one host pattern for each line type. The lengths go in at once with the constructor, while
// texts and shapes are added afterwards by the index of their dash.
void RDwgImporter::importLinetypes(const OdDbDatabase& database) {
  const bool metric = getDocument().isMetric();
  forEachRecord<OdDbLinetypeTableRecord>(
      database, OdDbFields::kLinetypes, "line type", [&](const auto& record) {
        const auto& dashes = record.dashes();
        RLinetypePattern pattern(metric, text(record.getName()), text(record.comments()),
                                 lengthsOf(record));
        // Runs over the record's own dashes, whose indexes are those of the lengths in the
        // pattern. A line type whose lengths came from a line style has none here, and so gets no
        // texts or shapes.
        for (int i = 0; i < int(dashes.size()); ++i) {
          const auto& dash = dashes[size_t(i)];
          if (dash.text.isEmpty() && !dash.shapeNumber) continue;
          const auto* style = dash.style.template get<OdDbTextStyleTableRecord>();
          // Without a text style there is no font to take the text or shape from. The dash keeps
          // its length and is drawn plain.
          if (!style) {
            qWarning().noquote()
                << "RDwgImporter::importLinetypes: associated text style not found for text: "
                << RDwgServices::toQString(dash.text);
            continue;
          }
          const QString fontFile = RDwgServices::toQString(style->fileName());
          pattern.setShapeTextStyleAt(i, fontFile);
          if (dash.shapeNumber) {
            pattern.setShapeNumberAt(i, dash.shapeNumber);
            const QString lower = fontFile.toLower();
            // Only shape files are searched for names, and the font list is asked without folder
            // and suffix: "fonts/Marks.shx" is looked up as "Marks".
            const RFont* font = lower.endsWith(".shp") || lower.endsWith(".shx")
                                    ? RFontList::get(QFileInfo(fontFile).baseName())
                                    : nullptr;
            // The font is asked by the low byte alone: shape number 388 (0x184) asks for 132
            // (0x84). The pattern has the full number already, so a font that is absent or doesn't
            // know the shape costs only the name.
            const QString name =
                font ? font->getShapeName(QChar(dash.shapeNumber & 0xFF)) : QString();
            if (!name.isEmpty()) pattern.setShapeTextAt(i, name);
          } else {
            pattern.setShapeTextAt(i, RDwgServices::toQString(dash.text));
          }
          pattern.setShapeScaleAt(i, dash.scale);
          pattern.setShapeRotationAt(i, dash.rotation);
          pattern.setShapeOffsetAt(i, toRVector(dash.offset));
        }
        // Both steps need the texts and shapes of all dashes in place. The fix goes first, so that
        // the shapes are made from the corrected pattern.
        RDxfServices::autoFixLinetypePattern(pattern);
        pattern.updateShapes();
        store(QSharedPointer<RLinetype>::create(&getDocument(), pattern), record.handle());
      });
}

// The host has one font for all dimensions: that of the style which our own exporter writes, or
// that of most dimensions.
void RDwgImporter::importDimStyles(const OdDbDatabase& database) {
  // Stays null in a drawing that has neither dimensions nor our own style; the document then keeps
  // the dimension font it has.
  OdDbObjectId textStyle;
  if (database.hadAny(OdDbDimension::rxClass()))
    textStyle = isDesign_ ? database.header().DIMTXSTY : dimensionUse_->usualVars().DIMTXSTY;
  bool found = false;
  forEachRecord<OdDbDimStyleTableRecord>(database, OdDbFields::kDimStyles, "dimension style",
                                         [&](const auto& record) {
                                           // The walk through the table can't be ended early, so
                                           // the records after the match are passed over here.
                                           if (found) return;
                                           qDebug() << "dim style" << record.getName();
                                           if (record.getName() != "KELMODimStyle") return;
                                           found = true;
                                           // Our style overrides the choice made above only if it
                                           // names a text style itself.
                                           if (record.vars.DIMTXSTY)
                                             textStyle = record.vars.DIMTXSTY;
                                         });
  const auto* style = textStyle.get<OdDbTextStyleTableRecord>();
  if (!style) return;
  // The typeface goes first; a style without one is known by its font file only.
  const OdString typeface = style->font().typeface;
  const QString font = text(typeface.isEmpty() ? style->fileName() : typeface);
  qDebug() << "set dim font:" << font;
  getDocument().setDimensionFont(font, &getTransaction());
}

// The line types must be in the document by now: a layer finds its own there by name, and falls
// back to the continuous one when the name is unknown.
void RDwgImporter::importLayers(const OdDbDatabase& database) {
  const RObject::Id continuous = getDocument().getLinetypeId("CONTINUOUS");
  forEachRecord<OdDbLayerTableRecord>(
      database, OdDbFields::kLayers, "layer", [&](const auto& record) {
        RObject::Id linetype = continuous;
        if (const auto* l = record.linetypeObjectId().template get<OdDbLinetypeTableRecord>())
          linetype = getDocument().getLinetypeId(text(l->getName()));
        if (linetype == RObject::INVALID_ID) linetype = continuous;

        QString name = text(record.getName());
        RDxfServices::fixLayerName(name);
        bool frozen = record.isFrozen(), off = record.isOff();
        // Frozen layers are switched off here, and `off` must be worked out first because the next
        // line uses it. With freezeHidden a layer that was only frozen, or only off, ends up both;
        // without it, it ends up off and not frozen. A layer that was neither stays visible.
        if (!settings_.showFrozen) {
          off = frozen || off;
          frozen = settings_.freezeHidden && off;
        }
        const OdCmColor& color = record.color();
        constexpr int kWhite = 255;
        const RColor shown = color == OdCmColor::index(kWhite)
                                 ? RDwgServices::paperWhite()
                                 : RColor(color.red(), color.green(), color.blue());
        const auto layer =
            QSharedPointer<RLayer>::create(&getDocument(), name, frozen, false, shown, linetype,
                                           RLineweight::Lineweight(record.lineWeight()), off);
        layer->setPlottable(record.isPlottable());
        // Noted under the name as fixLayerName() left it, which is the one the layer has in the
        // document.
        if (record.isLocked()) found_.lockedLayers.append(name);
        if (settings_.customProperties) importXData(record, *layer);
        // Needs importXData() before it, which brings the properties. "collapsed" with "1" becomes
        // the field and is removed, with "0" it stays a plain property. When custom properties
        // aren't imported, these three lines change nothing. The last of them comes after the
        // record's own plot flag and can only switch plotting off.
        if (rdwgTakeFlag(*layer, getAppId(), "collapsed", "1")) layer->setCollapsed(true);
        if (rdwgTakeFlag(*layer, getAppId(), "snappable", "0")) layer->setSnappable(false);
        if (rdwgTakeFlag(*layer, getAppId(), "plottable", "0"))
          layer->setPlottable(false);  // of releases before R13
        store(layer, record.handle());
      });
}

// The id of the new host layout. Raises when the drawing's isn't there.
RObject::Id RDwgImporter::importLayout(OdDbObjectId id) {
  // Raises before anything is created, so no half-filled layout is left. importBlocks() doesn't
  // catch it, and contain() then drops the block along with its layout.
  const OdSmartPtr<OdDbLayout> from = id.safeOpenObject();
  const auto to = QSharedPointer<RLayout>::create(&getDocument(), text(from->getLayoutName()));
  to->tabOrder = from->getTabOrder();
  to->minLimits = toRVector(from->limMin);
  to->maxLimits = toRVector(from->limMax);
  to->insertionBase = toRVector(from->insBase);
  to->minExtents = toRVector(from->extMin);
  to->maxExtents = toRVector(from->extMax);
  to->leftMargin = from->marginLeft;
  to->bottomMargin = from->marginBottom;
  to->rightMargin = from->marginRight;
  to->topMargin = from->marginTop;
  to->plotPaperSize = RVector(from->paperWidth, from->paperHeight);
  to->paperSizeName = RDwgServices::toQString(from->paperSizeName);
  to->plotOrigin = toRVector(from->plotOrigin);
  to->plotWindowMin = toRVector(from->windowMin);
  to->plotWindowMax = toRVector(from->windowMax);
  to->printScaleNumerator = from->scaleNumerator;
  to->printScaleDenominator = from->scaleDenominator;
  to->plotPaperUnits = from->plotPaperUnits;
  to->plotRotation = from->plotRotation;
  to->plotType = from->plotType;
  to->useStandardScale = from->plotFlags & OdDbPlotSettings::kUseStandardScale;
  to->standardScale = from->standardScale;
  to->standardScaleType = from->standardScaleType;
  importXData(*from, *to);
  store(to, from->handle());
  // The sheet itself is the first viewport; those of other programs may come without.
  const std::vector<OdDbObjectId> viewports = from->viewports();
  // Viewports made by the user are numbered from 2, so the first one with a number of 1 or less is
  // taken for the sheet, and the search ends there.
  for (OdDbObjectId id : viewports)
    if (const auto* sheet = id.get<OdDbViewport>(); sheet->number() <= 1) {
      found_.overallViewports.insert(id.handle());
      // Nobody can switch it off. The sheet wasn't in use, which says nothing of the others.
      if (!sheet->isOn())
        for (OdDbObjectId other : viewports) other.get<OdDbViewport>()->setOn(true);
      break;
    }
  return to->getId();
}

bool RDwgImporter::isDimensionPicture(const OdDbBlockTableRecord& block) const {
  return dimensionUse_->isPicture(block);
}

// Only the drawn form of a dimension is called "*D…" in the host.
QString RDwgImporter::blockName(const OdDbBlockTableRecord& block) const {
  const QString name = text(block.getName());
  const QString handle = '_' + RDwgServices::toQString(block.objectId().handleText());
  const bool isPicture = isDimensionPicture(block);
  // The handle keeps the new names apart. With the handle 2F, a picture called "Door" becomes
  // "*D_2F", and a block "*D7" that is no picture becomes "*U_2F". Where name and use agree, the
  // name goes on to the next line.
  if (isPicture != name.startsWith("*D")) return (isPicture ? "*D" : "*U") + handle;
  return name.isEmpty() ? "Unnamed" + handle : getVersion2BlockName(name);
}

void RDwgImporter::importBlocks(const OdDbDatabase& database) {
  forEachRecord<OdDbBlockTableRecord>(
      database, OdDbFields::kBlocks, "block", [&](const auto& record) {
        RObject::Id layout = RObject::INVALID_ID;
        // Some programs leave empty sheets behind whose layout is gone.
        const bool isRemoved = !record.getLayoutId().isNull() && !record.getLayoutId().isValid();
        // An empty sheet is passed over in silence. One with entities goes on to importLayout(),
        // which raises, so that the loss is reported.
        if (isRemoved && record.entities().empty()) return;
        // The layout is stored before its block, which refers to it by id.
        if (!record.getLayoutId().isNull()) layout = importLayout(record.getLayoutId());
        if (!settings_.drawnDimensions && isDimensionPicture(record)) return;
        QString name = blockName(record);
        RDxfServices::fixBlockName(name);
        const auto block =
            QSharedPointer<RBlock>::create(&getDocument(), name, toRVector(record.origin()));
        if (layout != RObject::INVALID_ID) block->setLayoutId(layout);
        // A reference that was found has its entities in the block, so only an empty one counts as
        // lost.
        if (!isDesign_ && record.isFromExternalReference() && record.entities().empty())
          noteDropped("%n external reference(|s) NOT imported", odDbFileInWords(record.pathName()));
        importXData(record, *block);
        // Answers true for each text, so the property is removed even when it changes nothing.
        // "True" and "TRUE" hide the block as well, other texts show it, and the model space is
        // never hidden from here.
        rdwgFoldProperty(*block, getAppId(), "hidden", [&](const QString& hidden) {
          if (!block->isModelSpace()) block->setHidden(hidden.toLower() == "true");
          return true;
        });
        store(block, record.handle());
      });
}

// Records tell the middle of a view as it is seen, from their target on; the host sees all from
// above.
static OdGePoint2d middleOf(const OdDbAbstractViewTableRecord& view) {
  // Takes back the twist, lays the plane of the view into space, then adds the target. Seen from
  // above, with the target at (10, 5) and the centre at (2, 3), the middle is (12, 8); with a
  // twist of 90 degrees the centre turns to (3, -2) and the middle is (13, 3).
  const OdGeMatrix3d turned = OdGeMatrix3d::rotation(-view.viewTwist, OdGeVector3d::kZAxis);
  const OdGePoint3d seen = OdGeMatrix3d::planeToWorld(view.viewDirection) *
                           (turned * OdGePoint3d(view.centerPoint.x, view.centerPoint.y, 0));
  return (view.target + seen.asVector()).convert2d();
}

// The box isn't the area seen: it starts at the middle and is as large as the view, so that
// impossible coordinates and impossible sizes fail the same test.
static bool hasPlace(const OdDbAbstractViewTableRecord& view) {
  const RVector middle = RDwgServices::toRVector(middleOf(view));
  return RDwgServices::hasPlace(RBox(middle, middle + RVector(view.width, view.height)));
}

// Tests against a square around the middle that holds the view at each angle: a view of 6 by 8
// reaches 5 to every side. It may say yes to a view that just misses the things, but not no to one
// from above that shows some.
static bool mayShow(const OdDbAbstractViewTableRecord& view, const RBox& things) {
  const RVector middle = RDwgServices::toRVector(middleOf(view));
  const double reach = std::hypot(view.width, view.height) / 2;  // however it is turned
  return things.c1.x <= middle.x + reach && things.c2.x >= middle.x - reach &&
         things.c1.y <= middle.y + reach && things.c2.y >= middle.y - reach;
}

void RDwgImporter::importViews(const OdDbDatabase& database) {
  forEachRecord<OdDbViewTableRecord>(database, OdDbFields::kViews, "view", [&](const auto& record) {
    // Noted here because contain() hears only of what raises, and the numbers alone don't.
    if (!hasPlace(record))
      return noteDropped("%n view(|s) with impossible coordinates NOT imported");
    store(QSharedPointer<RView>::create(&getDocument(), text(record.getName()),
                                        toRVector(middleOf(record)), record.width, record.height),
          record.handle());
  });
}

// The table also holds saved arrangements of viewports; only the active one is what the user last
// saw.
void RDwgImporter::importVPorts(const OdDbDatabase& database) {
  forEachRecord<OdDbViewportTableRecord>(
      database, OdDbFields::kViewports, "viewport", [&](const auto& record) {
        // Compares exactly, as these are untouched starting values and not results of a
        // calculation.
        const bool isAsNew = record.height == 1 && record.width == 1 &&
                             record.centerPoint == OdGePoint2d();  // nobody has looked yet
        if (!odEqualNoCase(record.getName(), "*Active") || isAsNew || !hasPlace(record)) return;
        // Designs may be seen by degrees on earth, while references arrive in metres.
        const RBox all = isDesign_ ? getDocument().getBoundingBox() : RBox();
        // For a design the entities must be in the document by now, as the box is theirs. Other
        // files get an empty box, which skips the test.
        if (all.isValid() && !mayShow(record, all)) return;
        // A screen split into windows has several records named "*Active". Each that gets this far
        // overwrites the three variables, so the last one stays.
        getDocument().setVariable("ViewportCenter",
                                  QVariant::fromValue(toRVector(middleOf(record))));
        getDocument().setVariable("ViewportWidth", record.width);
        getDocument().setVariable("ViewportHeight", record.height);
      });
}
