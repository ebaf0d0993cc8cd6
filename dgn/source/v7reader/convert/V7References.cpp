/*
 * Converts attached designs and the record that gives their order. An attachment gets its file,
 * placement and clipping at once, but its levels and the level masks of the views are put off
 * until the converter runs its later work. The order is put off as well, since it names
 * attachments by handle and has to find the elements made from all reference records. Work put off
 * keeps references to the records, so the design must outlive it.
 */
#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffReference.h"
#include "dgn/source/v7reader/records/CIsffTables.h"

namespace {

// The levels of the attached design, as this attachment shows them. The design may not be there.
void convertLevels(const CIsffReference& r, const OdDgReferenceAttachmentHeader& attachment) {
  const auto table = attachment.getLevelTable(kOdDgForWrite);
  // Without a table only the levels are left out; the caller still adds the masks.
  if (!table) return;
  const CIsffReference::Overrides overrides = r.getSymbologyOverrideFlags();
  for (uint32_t n = 1; n <= kIsffLevels; ++n) {
    // A level that the attached design brought along is kept and only gets the look that this
    // attachment gives it. New ones are made just for missing numbers.
    auto level = table->getLevelIdByNumber(n).open<OdDgLevelTableRecord>(kOdDgForWrite);
    if (!level) {
      level = OdDgLevelTableRecord::createObject();
      level->setName(odFormat("Level %d", int(n)));
      level->setLevelNumber(n);
      // The name may belong to a level with another number, such as a level 70 called "Level 5".
      // Then number 5 gets no level, as names in the table must not clash.
      if (!table->getAt(level->getName()).isNull()) continue;
      table->add(level);
    }
    // The record counts its levels from 0, the table from 1.
    setOverrideSymbology(*level, r.getLevelSymbology(int(n) - 1));
    level->setUseOverrideColorFlag(overrides.color);
    level->setUseOverrideLineStyleFlag(overrides.style);
    level->setUseOverrideLineWeightFlag(overrides.weight);
    // Levels are all switched on here, so that the masks of the views alone decide what is shown.
    level->setIsDisplayedFlag(true);
    level->setIsPlotFlag(true);
    level->setIsFrozenFlag(false);
    level->setLevelFlag10(false);
  }
}

void addLevelMasks(const CIsffReference& r, OdDgReferenceAttachmentHeader& attachment) {
  for (int view = 0; view < kIsffViews; ++view) {
    const auto mask = OdDgLevelMask::createObject();
    mask->setViewIndex(uint16_t(view));
    attachment.add(mask);
    // Level 1 is bit 0 of the view's mask, level 2 bit 1: a mask of 5 shows levels 1 and 3.
    for (uint32_t n = 1; n <= kIsffLevels; ++n)
      mask->setLevelIsVisible(n, r.getLevelMask(view) >> (n - 1) & 1);
  }
}

}  // namespace

OdDgElementPtr convertV7Reference(Dgn7Converter& c, const CIsffReference& r) {
  const auto attachment = OdDgReferenceAttachmentHeader::createObject();
  const OdString path = r.getFileSpecification();
  // Without a folder the index is -1, so the name below starts at 0 and takes all of the path, and
  // no full name is set. For "ref\a.dgn" the name is "a.dgn".
  const int folder = path.lastIndexOf('\\');
  if (folder >= 0) attachment->setFullFileName(path);
  attachment->setFileName(path.mid(folder + 1));
  attachment->setLogicalName(r.getLogicalName());
  attachment->setDescription(r.getDescription());
  attachment->setReferenceOrigin(r.getReferenceOrigin());
  attachment->setMasterOrigin(r.getMasterOrigin());
  attachment->setRotation(r.getTransformation());
  attachment->setScale(r.getScale());
  attachment->setDisplayFlag(r.getDisplayed());
  attachment->setFlag1Bit0(r.getWord1Bit1());
  attachment->setClipPointsCount(r.getClipPointCount());
  for (int i = 0; i < r.getClipPointCount(); ++i) attachment->setClipPoint(i, r.getClipPoint(i));

  // New levels change the masks, so these come last.
  c.later([attachment, &r] {
    convertLevels(r, *attachment);
    addLevelMasks(r, *attachment);
  });
  return attachment;
}

// V7 designs number their attachments.
OdDgElementPtr convertV7ReferenceOrder(Dgn7Converter& c, const CIsffReferenceOrder& r) {
  const auto order = OdDgReferenceOrder::createObject();
  c.later([order, &c, &r] {
    // Indexed by reference number, with zero for a number that no reference has. Only the first
    // reference with a number whose element has a handle is kept.
    std::array<uint64_t, 256> handles{};  // by number, of the first that has it
    for (const auto& record : *c.design())
      if (const auto* const reference = dynamic_cast<const CIsffReference*>(record.get()))
        if (uint64_t& handle = handles[reference->getReferenceNumber()]; !handle)
          handle = c.elementOf(*reference).getHandle();
    // Cleared after the search, because a reference with number 0 would have filled it.
    handles[0] = 0;  // names none
    std::vector<uint64_t> attachments;
    // Entries without an attachment stay in the list as zero, so the others keep their places.
    for (int i = 0; i < r.getCount(); ++i) attachments.push_back(handles[r.getEntry(i)]);
    order->setAttachments(attachments);
  });
  return order;
}
