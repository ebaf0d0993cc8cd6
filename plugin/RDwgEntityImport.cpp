// The entities of a drawing, block by block, and what they all share.
#include <QDebug>
#include <QScopeGuard>
#include <algorithm>

#include "host/document/RLayer.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RHatchEntity.h"
#include "host/entities/RTextEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionaryVar.h"
#include "plugin/entities/RDwgBlockViews.h"
#include "plugin/entities/RDwgEntityImporter.h"
#include "plugin/entities/RDwgWorldGeometry.h"

// An importer attached to the entity's class goes first; without one the stored proxy graphics are
// imported instead. Both kinds of exception end here, so a damaged entity is logged and counted
// while the caller goes on with the next one.
void RDwgImporter::importEntity(const OdDbEntity& entity) {
  const OdRxClass* type = entity.isA();
  const auto* importer =
      static_cast<const RDwgEntityImporter*>(type->getX(RDwgEntityImporter::rxClass()));
  // Many drawings hold a picture of what other programs can't know; some have nothing in them.
  constexpr int kEmptyPicture = 8;
  if (!importer && entity.rare().proxyGraphics.size() <= kEmptyPicture)
    return rdwgDrop(*this, entity);
  const auto lost = [&] {
    qWarning().noquote() << "RDwgImporter::importEntity: entity NOT imported: "
                         << entity.objectId().handleText();
    noteDropped("%n damaged " + odDbWordsFor(rdwgKindOf(entity)) + " NOT imported");
  };
  try {
    if (importer)
      importer->import(*this, entity);
    else
      RDwgProxyEntityImporter::import(*this, entity);
  } catch (const OdError& e) {
    RDwgServices::printErrorStackTrace(e);
    lost();
  } catch (const std::exception& e) {
    qWarning() << "std exception: " << e.what();
    lost();
  }
}

// Imports a piece of an entity in the name of the whole: layer, extended data and handle come from
// the whole, while a colour or linetype of the piece's own wins. The setters refine what
// setPropertiesFrom has copied, so that call has to come first.
void RDwgImporter::importSubEntity(const OdDbEntity& piece, const OdDbEntity& of,
                                   bool keepsLayerColor) {
  const OdDbEntityPtr copy = piece.clone();
  copy->setPropertiesFrom(&of);
  // A ByBlock colour gives way to that of the whole, a ByLayer one replaces it only with
  // keepsLayerColor, any other always does. In a blue whole a red piece stays red and a ByBlock
  // piece turns blue.
  if (piece.color().isByLayer() ? keepsLayerColor : !piece.color().isByBlock())
    copy->setColor(piece.color());
  copy->setLayer(of.layerId());  // outside a drawing it would find no default
  const OdString linetype = piece.linetype();
  const bool hasOwn = !linetype.isEmpty() && !odEqualNoCase(linetype, "ByLayer") &&
                      !odEqualNoCase(linetype, "ByBlock");
  copy->setLinetype(hasOwn ? piece.linetypeId() : of.linetypeId());
  if (const OdResBufPtr data = of.xData()) copy->setXData(data);

  RDocument& document = getDocument();
  // importEntity doesn't tell what it stored, so the new entities are taken to be those past the
  // old count: with 5 before and 7 after, entries 5 and 6 get the handle of the whole. This relies
  // on new ones joining the end of the list.
  const size_t before = document.queryBlockEntities(getCurrentBlockId()).size();
  importEntity(*copy);
  const RStorage::IdList& ids = document.queryBlockEntities(getCurrentBlockId());
  for (size_t i = before; i < ids.size(); ++i)
    document.getStorage().setObjectHandle(*document.queryEntityDirect(ids[i]),
                                          RObject::Handle(of.handle()));
}

// Blocks first that others refer to, then the spaces and the anonymous blocks. The drawn blocks of
// dimensions only come with their dimensions.
void RDwgImporter::importEntities(OdDbDatabase& database) {
  const OdDbSymbolTable* blocks = database.table(OdDbFields::kBlocks);
  if (!blocks) return;
  // The set holds addresses of block records; one left from an earlier run could make a different
  // block at the same address be skipped.
  walkedBlocks_.clear();
  blockViews_ = std::make_shared<RDwgBlockViews>(*this);
  // The views last until this method ends, and the guard drops them when it ends by an exception
  // too.
  const auto forgetViews = qScopeGuard([this] { blockViews_.reset(); });
  for (const bool anonymous : {false, true})
    blocks->forEach<OdDbBlockTableRecord>([&](const OdDbBlockTableRecord& block) {
      // The first round takes names without a leading star, the second those with one, such as
      // *Model_Space. Pictures of dimensions are passed over in both.
      if (block.getName().startsWith('*') == anonymous && !isDimensionPicture(block))
        importEntities(block);
    });
  removeUnseenBlocks(database);
}

// Walks one block in drawing order into the host's block of that name. With a placement other than
// the identity, entities come in as transformed copies through importSubEntity, which gives the
// results the handle of the source.
void RDwgImporter::importEntities(const OdDbBlockTableRecord& block,
                                  const OdGeMatrix3d& placement) {
  const RObject::Id id = getDocument().getBlockId(blockName(block));
  if (id == RObject::INVALID_ID) return;
  // A further call for the same block does nothing, whatever its placement, until the set is
  // cleared. A block that the host doesn't know has returned above and isn't marked.
  if (!walkedBlocks_.insert(&block).second) return;
  // The outer id is read here, before the change below, and put back on every way out, so that one
  // block can be imported in the midst of another.
  const auto back = qScopeGuard([this, outer = getCurrentBlockId()] { setCurrentBlockId(outer); });
  setCurrentBlockId(id);

  // A damaged list may name an entity twice. Most lists rise, and so can't.
  const std::vector<OdDbObjectId> ids = odDbDrawingOrder(block);
  // Equal neighbours count as falling. Handles 5, 7, 9 rise strictly and can't repeat, so the set
  // stays empty and costs nothing; 5, 5 or 5, 9, 7 makes the loop remember each handle it takes.
  const auto falls = [](OdDbObjectId a, OdDbObjectId b) { return a.handle() >= b.handle(); };
  const bool mayRepeat = std::adjacent_find(ids.begin(), ids.end(), falls) != ids.end();
  QSet<OdDbHandle> seen;
  for (const OdDbObjectId entityId : ids) {
    if (entityId.isErased() || seen.contains(entityId.handle())) continue;
    if (mayRepeat) seen.insert(entityId.handle());
    const auto* entity = entityId.get<OdDbEntity>();
    if (!entity)
      qWarning() << "RDwgImporter::importEntity: odEntity is NULL.";
    else if (placement.isIdentity())
      importEntity(*entity);
    else if (const OdDbEntityPtr placed = entity->getTransformedCopy(placement))
      importSubEntity(*placed, *entity, true);
  }
}

// Whether it lies, and looks, where a drawing can be.
static bool hasPlace(const REntity& entity) {
  RBox box;
  if (entity.getType() == RObject::BlockReference) {  // its block may still be empty
    box.growToInclude(static_cast<const RBlockReferenceEntity&>(entity).getData().getPosition());
  } else if (entity.getType() == RObject::Text) {  // to measure its letters takes long
    // A rough square stands in for the measured text: 20 characters of height 2.5 reach 50 units
    // right and up from the position. An absurd height or position still shows in the box.
    const RTextData& text = static_cast<const RTextEntity&>(entity).getData();
    const double most = text.getTextHeight() * text.getText().size();
    box.growToInclude(text.getPosition());
    box.growToInclude(text.getPosition() + RVector(most, most));
  } else {
    box = entity.getBoundingBox();
  }
  // The frame of a viewport may lie in place on the sheet while it looks at an impossible point,
  // so the centre of its view has to pass as well.
  if (entity.getType() == RObject::Viewport)
    box.growToInclude(static_cast<const RViewportEntity&>(entity).getData().viewCenter);
  return RDwgServices::hasPlace(box);
}

// Also false for a layer that isn't in found_.layerIds; importCommon enters layers there as it
// meets them.
bool RDwgImporter::isSeen(OdDbObjectId layer) const {
  const auto id = found_.layerIds.find(layer);
  if (id == found_.layerIds.end()) return false;
  const RLayer* known = getDocument().queryLayerDirect(id->second);
  return known && !known->isOff() && !known->isFrozen();
}

// Index 255 counts for every entity, true colour white only for filled areas: solid hatches, Solid
// and Trace. A line in true colour white is therefore left to toRColor.
static bool isPaperWhite(const OdCmColor& color, const REntity& entity) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  constexpr int kWhiteIndex = 255;
  if (color.method() == OdCmColor::kByIndex) return color.colorIndex() == kWhiteIndex;
  if (color.method() != OdCmColor::kByColor || color.rgbValue() != kWhite) return false;
  const auto* hatch = dynamic_cast<const RHatchEntity*>(&entity);
  return hatch ? hatch->getData().isSolid()
               : entity.getType() == RObject::Solid || entity.getType() == RObject::Trace;
}

// Fills in what entities of all types share and stores the result in the current block. The colour
// comes as an argument, and the source isn't asked for its own.
void RDwgImporter::importCommon(const OdDbEntity& source, const QSharedPointer<REntity>& entity,
                                const OdCmColor& color) {
  // Tested first, so that a refused entity neither enters its layer or linetype in the maps nor
  // has a missing layer counted.
  if (!hasPlace(*entity))
    return noteDropped("%n " + odDbWordsFor(rdwgKindOf(source)) +
                       " with impossible coordinates NOT imported");
  REntityData& data = entity->getData();
  const OdDbObjectId layer = source.layerId();
  // The map saves a search by name for each entity. A missing layer is entered too, with the id of
  // layer 0, so it is noted once and not again for every entity on it.
  auto l = found_.layerIds.find(layer);
  if (l == found_.layerIds.end()) {
    const QString name = getVersion2LayerName(text(source.layer())).trimmed();
    RObject::Id id = getDocument().getLayerId(name);
    if (id == RObject::INVALID_ID) {
      // Its record is damaged; the entity isn't.
      qWarning().noquote() << "RDwgEntityImporter::import: Invalid layer found: " << name
                           << " / original name: " << RDwgServices::toQString(source.layer());
      noteDropped("%n layer(|s) (is|are) missing: (its|their) entities are on layer 0");
      id = getDocument().getLayerId("0");
    }
    l = found_.layerIds.emplace(layer, id).first;
  }
  data.setLayerId(l->second);

  // Looked up once per linetype like the layers, but without a substitute: whatever getLinetypeId
  // returns is kept and used.
  const OdDbObjectId linetype = source.linetypeId();
  auto t = found_.linetypeIds.find(linetype);
  if (t == found_.linetypeIds.end())
    t = found_.linetypeIds.emplace(linetype, getDocument().getLinetypeId(text(source.linetype())))
            .first;
  data.setLinetypeId(t->second);

  data.setLineweight(RLineweight::Lineweight(source.lineWeight()));
  // A scale of zero, below zero or NaN becomes 1.
  data.setLinetypeScale(source.linetypeScale() > 0 ? source.linetypeScale() : 1.0);
  data.setColor(isPaperWhite(color, *entity) ? RDwgServices::paperWhite()
                                             : RDwgServices::toRColor(color));
  data.setBlockId(getCurrentBlockId());
  data.setHidden(!source.isVisible());
  if (settings_.customProperties) importXData(source, *entity);
  store(entity, source.handle());
}
