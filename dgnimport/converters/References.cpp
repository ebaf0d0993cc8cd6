// What a design shows of other models and of drawings becomes a block reference.
#include "dgn/source/OdDgLimits.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Visibility.h"
#include "dgnimport/converters/Clips.h"
#include "dgnimport/references/DrawingReferences.h"
#include "dgnimport/references/ReferenceLook.h"

namespace TD_DGN_IMPORT {

namespace {

void tellMissing(const OdDgReferenceAttachmentHeader& attachment, DgnImporter& importer) {
  const OdString file = odDbFileInWords(attachment.getFileName());
  // Without a database the file itself is at fault; with one, only the model is lacking, and the
  // message names the model, adding the file if the attachment names one.
  if (!attachment.getReferencedDatabase())
    return importer.addMessage("%N referenced file(|s) (is|are) missing or can't be read", file);
  importer.addMessage("%N referenced model(|s) do(es|)n't exist",
                      '"' + attachment.getModelName() + '"' +
                          (attachment.getFileName().isEmpty() ? OdString() : " in " + file));
}

// Whether the level that the attachment lies on is seen, where that counts. A layer that is off
// hides a block reference, but not what it shows.
bool isLevelSeen(const OdDgReferenceAttachmentHeader& attachment) {
  // An attachment that ignores its level counts as seen, whatever the state of that level.
  return attachment.getIgnoreLevelFlag() ||
         isLevelShown(attachment.database(), attachment.getLevelEntryId());
}

// The blocks that are made while it lives are there for a reference. The outermost one tells them.
class BorrowedBlocks {
 public:
  // Create it before the first block is made: the handle seed is noted here, and blocks are later
  // told apart by it.
  BorrowedBlocks(const OdDbDatabase& drawing, DgnImporter& importer)
      : drawing_(drawing), importer_(importer) {}
  ~BorrowedBlocks() {
    // While a chain of references is open, this is an inner one. The outer one noted a lower seed,
    // so it will find these blocks too, and telling them here would list them twice.
    if (!OdDgnReferenceChain::attachments().empty()) return;
    // New objects get handles from the seed upward. If that was 0x50, a block with 0x4F is older
    // and one with 0x50 or more was made in the meantime.
    for (OdDbObjectId id : drawing_.table(OdDbFields::kBlocks)->records())
      if (id.handle() >= since_) importer_.borrowedBlocks.push_back(id.handle());
  }
  // A copy would tell the same blocks again when it is destroyed.
  BorrowedBlocks(const BorrowedBlocks&) = delete;

 private:
  const OdDbDatabase& drawing_;
  DgnImporter& importer_;
  // Initialized from drawing_, so it has to stay declared after it.
  const OdDbHandle since_ = drawing_.handseed();
};

class OdDgReferenceAttachmentImportPE : public OdDgnImportPE {
  bool allowImportElement(const OdDgElement& element) const override {
    const auto& attachment = static_cast<const OdDgReferenceAttachmentHeader&>(element);
    const OdDgnImportContext& context = OdDgnImportContext::current();
    // The level keeps an attachment out only where the current look has a level mask. Otherwise it
    // is converted, and insert() passes the state of its level on to setSeen().
    return context.importInvisible || !context.look.levelMask || isLevelSeen(attachment);
  }

  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& attachment = static_cast<const OdDgReferenceAttachmentHeader&>(element);
    const OdDgnImportContext& context = OdDgnImportContext::current();
    const int mode = context.options().xRefImportMode;
    const ReferenceDisplayContext display = displayContextOf(attachment);
    if (!context.importer || mode == DgnProperties::kLeftOut) return;
    // Told before the depth check, which may return without a word.
    if (display.isCutOff() && display.isDisplayed())
      context.importer->addMessage("reference within " +
                                   OdString::number(OdDgLimits::kReferenceDepth) +
                                   " others NOT imported");
    if (!display.isWithinNestDepth()) return;
    // Hidden within a block it could never be shown again, however large it is.
    if (!display.isDisplayed() && !owner.isLayout()) return;

    // Lives until the function returns, by whichever way, so blocks made by any of the imports
    // below are caught.
    const BorrowedBlocks borrowed(*owner.database(), *context.importer);
    const OdString drawing = findReferencedDrawing(attachment);
    // A drawing that is found goes first; the model is looked for only without one.
    if (!drawing.isEmpty())
      return insert(attachment, importDwgReference(attachment, drawing, *owner.database()), owner);
    const OdDgModelPtr shown = display.model();
    if (!shown) {
      // Nobody misses what would not have been seen, so a hidden attachment is dropped silently.
      if (display.isDisplayed() && isLevelSeen(attachment))
        tellMissing(attachment, *context.importer);
      return;
    }
    if (isOnTheWay(attachment, *shown)) return;
    if (attachment.getUseCameraFlag()) {
      if (display.isDisplayed() && isLevelSeen(attachment))
        context.importer->addMessage("%n reference(|s) in perspective (is|are) NOT imported",
                                     '"' + attachment.getLogicalName() + '"');
      return;
    }
    // Underlays are made by a route of their own; the other modes end in a block that insert()
    // places.
    if (mode == DgnProperties::kAsUnderlays) return createDgnUnderlay(attachment, *shown, owner);
    insert(attachment, importDgnReference(attachment, *shown, *owner.database(), mode), owner);
  }

  static void insert(const OdDgReferenceAttachmentHeader& attachment, const PlacedBlock& shown,
                     OdDbBlockTableRecord& owner) {
    if (shown.block.isNull()) return;
    const auto reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(shown.block);
    // The part with the model's own elements stands for the attachment.
    const OdDgnImportContext& context = OdDgnImportContext::current();
    const ImportedObjects* known = context.getImportedObjects(attachment.elementId());
    // A copy, since appending the reference may change the entry that known points to. After that,
    // known is only tested for null.
    const ImportedObjects before = known ? *known : ImportedObjects();
    appendImportedEntity(attachment, reference, owner);
    // An attachment can be inserted several times, once for each part of its look. A part with
    // another key gives the entry back to what was there before; the first insertion keeps it in
    // any case, and so does one without a part.
    if (known &&
        context.look.part.value_or(attachment.getAttachmentKey()) != attachment.getAttachmentKey())
      context.importer->setImportedObjects(attachment.elementId(), before);
    // Moved off the layer of its level, which could otherwise hide it although the level is to be
    // ignored.
    if (attachment.getIgnoreLevelFlag()) reference->setLayer(owner.database()->getLayerZeroId());
    reference->setBlockTransform(shown.placement);
    setSeen(*reference, displayContextOf(attachment).isDisplayed(), isLevelSeen(attachment));
    applyReferenceClip(attachment, *reference);
  }
};

}  // namespace

void attachDgnReferencesImport(OdDgnImportPEs& all) {
  all.attach<OdDgReferenceAttachmentHeader, OdDgReferenceAttachmentImportPE>();
}

}  // namespace TD_DGN_IMPORT
