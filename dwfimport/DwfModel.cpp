/*
 * Turns a stream of model segments into nested blocks. Opening a segment makes its block and
 * pushes its state on a stack; geometry is queued there as functions and drawn when the segment
 * closes, because its matrix may arrive late. Closing then inserts the block into that of the
 * segment around it, or into model space for an outermost one. Library segments get a block but no
 * insertion of their own, and appear where they are included by name. The section import feeds the
 * toolkit piece by piece and closes what is still open before it judges the result.
 */
#include "dwfimport/DwfModel.h"

#include "dwfimport/DwfImporter.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/runtime/OdLimits.h"

namespace TD_DWF_IMPORT {

namespace {

int segmentCounter = 1;

OdString decodeName(const QByteArray& name) { return odDecode(name, kCodePageDefault); }

bool isLibrary(const OdString& blockName) {
  return blockName.startsWith("_Include Library_") || blockName.startsWith("_Style Library_");
}

// A block has one colour to give to what lies in it: that of faces, of which one sees the most.
void colourInserted(OdDbBlockReference& reference, const W3dAttributes& attributes) {
  const auto colour = attributes.colours.find(TKO_Geo_Face);
  if (colour != attributes.colours.end()) reference.setColor(colour->second);
}

// For matrices that no block reference can have: its content, transformed one by one.
void explodeIntoBlock(const DwfModel::Output& to, const OdDbBlockTableRecord& from,
                      const OdGeMatrix3d& matrix, int& budget) {
  from.forEachEntity([&](const OdDbEntity& entity) {
    // The budget is shared by the whole recursion, as nested references can multiply a small model
    // into a huge number of entities. What was copied before it ran out stays in the block.
    if (--budget < 0) throw OdError("a model with too many skewed parts");
    if (auto* reference = dynamic_cast<const OdDbBlockReference*>(&entity)) {
      if (auto* inner = reference->blockTableRecord().get<OdDbBlockTableRecord>())
        explodeIntoBlock(to, *inner, matrix * reference->blockTransform(), budget);
      return;
    }
    const OdDbEntityPtr copy = entity.clone();
    to.block.appendOdDbEntity(copy);
    if (copy->transformBy(matrix) == eOk) return;
    // The copy is in the block already, so one that can't take the matrix is erased before its
    // substitute is added.
    copy->erase();
    if (const OdDbEntityPtr other = entity.getTransformedCopy(matrix))
      to.block.appendOdDbEntity(other);  // a circle becomes an ellipse
  });
}

}  // namespace

// Sends (x, y, z) to (x, -z, y): the point (1, 2, 3) of a model lands at (1, -3, 2).
OdGeMatrix3d w3dUpright() {
  return OdGeMatrix3d::coordSystem({}, OdGeVector3d(1, 0, 0), OdGeVector3d(0, 0, 1),
                                   OdGeVector3d(0, -1, 0));
}

OdDbDatabase& DwfModel::database() const { return importer_.database(); }

void DwfModel::Output::append(OdDbEntity& entity, uint32_t kind) const {
  block.appendOdDbEntity(&entity);
  const auto colour = attributes.colours.find(kind);
  if (colour != attributes.colours.end()) entity.setColor(colour->second);
  // An inserted segment has kind 0, which shares no bit with the hidden kinds, so it stays
  // visible.
  entity.setVisible(!(kind & attributes.hidden));
}

void DwfModel::openSegment(const QByteArray& name) {
  const OdString decoded = decodeName(name);
  OdDbSymbolTable& blocks = *database().table(OdDbFields::kBlocks);
  OdString blockName = odDbValidName(decoded);
  if (blockName.isEmpty())
    blockName = "*U";
  else if (blocks.has(blockName))
    blockName = uniqueSymbolName(blockName + '_', blocks, segmentCounter);

  W3dSegmentState segment;
  // Wherever a library's segment is opened, it is no part of the segment around it: what it doesn't
  // colour itself takes the colour of where it is included.
  if (isLibrary(blockName))
    for (uint32_t kind : kW3dKinds)
      segment.attributes.colours[kind] = OdCmColor(OdCmColor::kByBlock);
  else
    segment.attributes = attributes();
  if (open_.size() >= OdLimits::kW3dBlockDepth) {
    // Without a reference of its own, such a segment draws into the block it shares, and closing
    // it inserts nothing.
    segment.block = open_.back().block;  // deeper ones would only make deeper blocks
  } else {
    const OdSmartPtr<OdDbBlockTableRecord> block = odNew<OdDbBlockTableRecord>();
    block->setName(blockName);
    segment.block = blocks.add(block);
    if (!isLibrary(blockName)) {
      segment.reference = odNew<OdDbBlockReference>();
      segment.reference->setBlockTableRecord(segment.block);
      colourInserted(*segment.reference, segment.attributes);
      // Turned once, at the outermost level: inner references lie inside that block and turn along
      // with it.
      if (open_.empty()) segment.reference->setBlockTransform(w3dUpright());
    }
  }
  // Kept under the name in the stream, not that of the block, as includes ask for the former.
  // After a second "Bolt", whose block has a longer name, "Bolt" leads to the newer block.
  importer_.w3dSegments[decoded.isEmpty() ? blockName : decoded] = segment.block;
  open_.push_back(std::move(segment));
}

void DwfModel::reopenSegment() {
  if (!open_.empty()) ++open_.back().closeCount;
}

void DwfModel::closeSegment() {
  if (open_.empty()) return;
  // After one open and one reopen, the first closing takes the count from 1 to 0, and the second
  // ends the segment.
  if (open_.back().closeCount > 0) {
    --open_.back().closeCount;
    return;
  }
  // Taken off the stack first, so that the top is now the segment around it, where the insertion
  // belongs.
  W3dSegmentState segment = std::move(open_.back());
  open_.pop_back();
  auto& block = *segment.block.get<OdDbBlockTableRecord>();
  for (W3dSegmentState::Pending& p : segment.pending) {
    // The matrix is the one the segment ends with. Colours, text settings and visibility stay as
    // they were when the geometry was added.
    p.attributes.matrix = segment.attributes.matrix;
    try {
      p.draw({block, p.attributes});
    } catch (const OdError& e) {
      importer_.addDamage(block.getName(), e.description());
    }
  }
  // Leaves out insertions of libraries and of segments that drew nothing.
  if (!segment.reference || block.listedEntities().empty()) return;
  const OdDbObjectId parent = open_.empty() ? database().getModelSpaceId() : open_.back().block;
  parent.get<OdDbBlockTableRecord>()->appendOdDbEntity(segment.reference);
}

void DwfModel::closeAll() {
  while (!open_.empty()) closeSegment();
}

// Geometry before the first segment, or after the last one, gets one of its own.
DwfModel::W3dSegmentState& DwfModel::current() {
  if (open_.empty()) openSegment("Model");
  return open_.back();
}

W3dAttributes& DwfModel::attributes() {
  return open_.empty() ? outermost_ : open_.back().attributes;
}

void DwfModel::addW3dEntity(Draw draw) {
  // Copies the attributes now, since later changes in the segment mustn't reach geometry that came
  // before them.
  W3dSegmentState& segment = current();
  segment.pending.push_back({std::move(draw), segment.attributes});
}

void DwfModel::includeSegment(const QByteArray& name) {
  const auto found = importer_.w3dSegments.find(decodeName(name));
  if (found == importer_.w3dSegments.end()) return;
  const OdDbObjectId block = found->second;
  for (const W3dSegmentState& s : open_)
    if (s.block == block) return;  // it would contain itself
  // A block that is empty at this moment isn't inserted, even if something is drawn into it later.
  if (block.get<OdDbBlockTableRecord>()->listedEntities().empty()) return;
  addW3dEntity([block](const Output& out) {
    const OdSmartPtr<OdDbBlockReference> reference = odNew<OdDbBlockReference>();
    reference->setBlockTableRecord(block);
    try {
      reference->setBlockTransform(out.matrix());
    } catch (const OdError&) {
      // A block reference can't take a skewed matrix, so the content is copied in instead, and the
      // reference is dropped.
      int budget = OdLimits::kW3dExploded;
      explodeIntoBlock(out, *block.get<OdDbBlockTableRecord>(), out.matrix(), budget);
      return;
    }
    out.append(*reference, 0);
    colourInserted(*reference, out.attributes);
  });
}

int DwfImporter::importW3dSection(DWFPackageReader& reader, DWFSection& section,
                                  ProgressScope& progress, int layoutCount) {
  readDescriptor(reader, section);
  static const QStringList kUnits = {"in", "ft", "mi", "mm", "cm", "m", "km"};
  // INSUNITS counts inches as 1, and the list follows its order: "mm" is at index 3 and gives 4.
  // Other units leave the value as it was.
  if (kUnits.contains(section.units())) modelUnits_ = kUnits.indexOf(section.units()) + 1;
  const auto resources = section.resourcesByRole("3d streaming graphics");
  if (resources.empty()) return kCannotOpenFile;
  const DWFResource& model = *resources[0];
  if (model.mime == "application/x-w3d-s") return kDecryptionError;

  BStreamFileToolkit toolkit;
  DwfModel converter(*this);
  converter.install(toolkit);
  OdString error;
  try {
    DWFInputStreamPtr stream = reader.open(model.href);
    ProgressMonitor monitor(progress, stream->available(), 100.0 / layoutCount);
    DWFMonitoredInputStream source(std::move(stream), monitor);
    uint8_t piece[16384];
    while (const uint64_t n = source.read(piece, sizeof piece))
      if (toolkit.parse(piece, n) != BStreamFileToolkit::kMore) break;
    toolkit.finish();
    error = toolkit.error();
  } catch (const DWFException& e) {
    // What was parsed before the error is kept and closed below like a whole model.
    error = e.description();
  }
  // Outermost segments reach model space when they close, so this has to come before the look at
  // what it holds.
  converter.closeAll();
  const auto* space = database().getModelSpaceId().get<OdDbBlockTableRecord>();
  readSomething_ = readSomething_ || !space->listedEntities().empty();
  for (const auto& [kind, count] : toolkit.leftOut())
    addMessage((section.title.isEmpty() ? OdString("the drawing") : section.title) +
               ": left out of the model: " + kind + odFormat(" (%d)", count));
  if (!error.isEmpty()) {
    addDamage(section.title, error);
    lostSomething_ = true;
  }
  // Damage is told by the message and lostSomething_, so that importPackage doesn't report the
  // section as left out.
  return kSuccess;
}

}  // namespace TD_DWF_IMPORT
