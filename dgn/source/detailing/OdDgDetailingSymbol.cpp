// A symbol's elements: which has what role, and how they are made and laid out.
#include "dgn/source/detailing/OdDgDetailingSymbol.h"

#include <algorithm>

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"

ODRX_DEFINE(OdDgDetailingSymbolReactor)

using Symbol = OdDgDetailingSymbol;

namespace {

// Texts with an even place stand on the line with their bottom, and those with an odd place hang
// from it with their top.
constexpr int kCenterTop = 6, kCenterBottom = 8;  // justifications
constexpr double kGapOfEmptyTexts = 2.5, kGapWithoutTexts = 5, kUsualSizeFactor = 2.5;

// The component is opened before it leaves the list, so that the pointer still holds it when it is
// erased. An id that opens nothing is taken off the list all the same.
void eraseComponent(OdDgElement& owner, OdDgElementId id) {
  const OdDgElementPtr component = id.openElement(kOdDgForWrite);
  owner.components()->remove(id);
  if (component) component->erase();
}

// Only the layout's own doing: the text still follows its style.
OdDgTextNode::Block layOutText(OdDgTextNode& node, const OdGeMatrix3d& axes, int justification) {
  // The turn leads from the node's present axes to the wanted ones. Turning alone would swing the
  // node about the zero point, so the translation brings its origin back: a quarter turn takes (2,
  // 0) to (0, 2), and the shift by (2, -2) undoes that.
  const OdGeMatrix3d turn = axes * node.getAxes().inverse();
  node.transformBy(OdGeMatrix3d::translation(node.getOrigin() - turn * node.getOrigin()) * turn);
  // The override mark is kept across setJustification, so that a justification set by the layout
  // doesn't count as the user's own.
  const bool isOwn = node.getJustificationOverride();
  node.setJustification(uint32_t(justification));
  node.setJustificationOverride(isOwn);
  return node.layoutLines(justification);
}

}  // namespace

// --- roles

// Other programs store the circles of a symbol as ellipses, and its texts without a node.
static int roleTypeOf(const OdDgElement& part, const OdDgElement& owner) {
  // These equivalents hold among the direct components of a cell. Inside another owner, such as a
  // complex shape, an ellipse stays an ellipse and doesn't pass for an arc.
  const int type = part.getElementType();
  if (owner.getElementType() != OdDgType::kCell) return type;
  return type == OdDgType::kEllipse ? OdDgType::kArc
         : type == OdDgType::kText  ? OdDgType::kTextNode
                                    : type;
}

// In a node of its own, as the last component.
static void wrapText(OdDgElement& owner, const OdDgTextPtr& text) {
  const auto node = odNewInForm<OdDgTextNode>(text->is3dElement());
  node->copySymbologyFrom(*text);
  node->setElementClass(text->getElementClass());
  node->setFontEntryId(text->getFontEntryId());
  node->setLengthMultiplier(std::fabs(text->getLengthMultiplier()));
  node->setHeightMultiplier(std::fabs(text->getHeightMultiplier()));
  node->setAxes(text->getAxes());
  node->setOrigin(text->getPosition());
  owner.components()->append(node);
  // The text leaves the owner's list before the node takes it in, so it is at no time a component
  // of both. The caller's pointer holds it in between.
  owner.components()->remove(text->elementId());
  node->add(text);
}

// Counts only elements of the wanted role, because place goes down after the type has matched:
// with place 1 the first arc is passed over and the second returned. The id is null if there are
// too few.
OdDgElementId Symbol::findComponent(const OdDgElement& owner, int type, size_t place) {
  for (OdDgElementId id : owner.components()->ids())
    if (const OdDgElementPtr e = id.openElement(); e && roleTypeOf(*e, owner) == type && !place--)
      return id;
  return {};
}

// Works in two passes: the first erases what exceeds the wanted number of each role, the second
// makes what is missing. For {kArc, kArc, kLine} a third circle goes, and a lone one gets a
// second. Missing texts are not made, as they are counted apart from the types.
void Symbol::keepOnly(OdDgElement& owner, const std::vector<int>& types, size_t texts) {
  std::map<int, size_t> wanted{{OdDgType::kTextNode, texts}};
  for (int type : types) ++wanted[type];
  bool hasWrapped = false;
  // The loop goes over a copy of the ids, since erasing, wrapping and moving change the list
  // itself.
  for (OdDgElementId id : std::vector<OdDgElementId>(owner.components()->ids())) {
    const OdDgElementPtr e = id.openElement();
    if (!e) continue;
    const int role = roleTypeOf(*e, owner);
    if (!wanted[role]) {
      eraseComponent(owner, id);
      continue;
    }
    --wanted[role];
    if (e->getElementType() == OdDgType::kText) {
      wrapText(owner, id.open<OdDgText>(kOdDgForWrite));
      // A wrapped text lands at the end, so the nodes that come after it must follow. From node A,
      // text B, node C the wrapping makes A, C, B, and moving C restores A, B, C.
      hasWrapped = true;
    } else if (hasWrapped && role == OdDgType::kTextNode) {
      owner.components()->moveToEnd(id);  // the order of the texts tells their roles
    }
  }
  std::map<int, size_t> places;
  for (int type : types) {
    // The counter per type gives the second kArc in the list place 1, so it finds the second
    // circle and not the first one again.
    auto part = findComponent(owner, type, places[type]++).open<OdDgGraphicsElement>(kOdDgForWrite);
    const bool isNew = !part;
    if (isNew) {
      // The 3d flag goes to createElement just for types that have a class for each form; the form
      // is then set on the element itself in either case.
      const bool hasForms = odDgFormsOf(type) == OdDgForms::kTwoClasses;
      part = ElementClassMap::createElement(type, hasForms && cell().is3dElement());
      part->set3dElement(cell().is3dElement());
      part->copySymbologyFrom(cell());
      part->setElementClass(cell().getElementClass());
      owner.components()->append(part);
    }
    // Runs once the part is in the list, so that a kind can find it there by its role. Parts of a
    // nested owner are left out, which lets a kind call keepOnly from completeComponent without
    // being called for them in turn.
    if (&owner == &cell()) completeComponent(*part, isNew);
  }
}

void Symbol::updateComponents() {
  const QScopedValueRollback<bool> busy(isBusy_, true);
  // Both flags live outside the elements, so their values from before this change are handed to
  // the transaction along with it.
  if (cell().isDatabaseResident())
    cell().database()->transactions().record(
        cell(), [this, wasDirty = isDirty_, were = areComponentsInitialized_] {
          isDirty_ = wasDirty;
          areComponentsInitialized_ = were;
        });
  // From here on writeValues takes the symbol for one of its own making, and adds the value part
  // that a file may have lacked.
  areComponentsInitialized_ = true;
  keepOnly(cell(), componentTypes(), textCount());
}

void Symbol::initializeTexts(const std::vector<TextNode>& nodes) {
  // All nodes are checked before the first change, so a node of the wrong form leaves the symbol
  // as it was.
  for (const TextNode& node : nodes)
    if (node && node->is3dElement() != cell().is3dElement()) throw OdError(eNotThatKindOfClass);
  {
    const QScopedValueRollback<bool> busy(isBusy_, true);
    CDGComplexGeneral& components = *cell().components();
    std::vector<TextNode> roles = nodes, former;
    // The present nodes are fetched by place now, because erasing one would shift the places of
    // those behind it.
    for (size_t i = 0; i < nodes.size(); ++i)
      former.push_back(component<OdDgTextNode>(OdDgType::kTextNode, kOdDgForRead, i));
    for (size_t i = 0; i < nodes.size(); ++i) {
      // A node that is given again, even for another role, must not be erased here. Otherwise a
      // new node replaces the former one, and a null keeps it in its role.
      if (!former[i] || std::count(nodes.begin(), nodes.end(), former[i].get())) continue;
      if (nodes[i])
        eraseComponent(cell(), former[i]->elementId());
      else
        roles[i] = former[i];
    }
    updateComponents();
    // Their order is all that tells their roles.
    for (const TextNode& node : roles) {
      // Sending them to the end one after another sorts them: from C, A, B, moving A, then B, then
      // C leaves A, B, C.
      if (node && components.containsChild(node->elementId()))
        components.moveToEnd(node->elementId());
      else
        components.append(node);
    }
  }
  // The reactors ignore what happens while the symbol is busy, so the flag is set by hand, and the
  // layout runs after the busy scope, within which it would return at once.
  isDirty_ = true;
  rebuildGeometry();
}

// A layout that is due comes first, so the caller gets the node where it belongs. The result is
// null if the role has no text.
Symbol::TextNode Symbol::openText(size_t role, OdDgOpenMode mode) const {
  rebuildGeometry();
  const TextNode node = component<OdDgTextNode>(OdDgType::kTextNode, mode, role);
  // Outside of a database nobody is told of changes.
  if (node && mode == kOdDgForWrite && !node->isDatabaseResident()) isDirty_ = true;
  return node;
}

void Symbol::applyTextStyle(OdDgElementId style) {
  cell().prepareWrite();
  {
    const QScopedValueRollback<bool> busy(isBusy_, true);
    // Node and texts both carry the style, so both are changed, under the busy mark that keeps the
    // reactors quiet.
    cell().components()->forEachOf<OdDgTextNode>(kOdDgForWrite, [style](OdDgTextNode& node) {
      node.applyTextStyle(style);
      node.components()->forEachOf<OdDgText>(
          kOdDgForWrite, [style](OdDgText& text) { text.applyTextStyle(style); });
    });
  }
  isDirty_ = true;
  rebuildGeometry();
}

// --- the layout

OdGeVector3d Symbol::directionOr(OdGeVector3d v, const OdGeVector3d& usual) {
  return v.normalizeSafe() ? v : usual;
}

// An axis without length is replaced by that of a proper rotation, so the vectors stay usable
// under a degenerate transformation.
Symbol::Frame Symbol::frame() const {
  const OdGeMatrix3d& m = cell().getTransformation();
  const OdGeMatrix3d whole = rotationFromAxes(m.axis(0), m.axis(1));
  Frame f;
  f.origin = cell().getOrigin();
  f.x = directionOr(m.axis(0), whole.axis(0));
  f.y = directionOr(m.axis(1), whole.axis(1));
  f.z = cell().is3dElement() ? directionOr(m.axis(2), whole.axis(2)) : OdGeVector3d::kZAxis;
  // With x = (-1, 0, 0), y = (0, 1, 0) and z = (0, 0, 1) the product is -1, and the texts get (1,
  // 0, 0) as their x.
  const bool isMirrored = f.x.cross(f.y).dot(f.z) < 0;
  f.textAxes = rotationFromAxes(isMirrored ? -f.x : f.x, f.y);  // letters are never mirrored
  // The second axis comes from z and x instead of f.y, so circles stay round where the cell is
  // skewed.
  if (cell().is3dElement()) f.arcAxes = rotationFromAxes(f.x, f.z.cross(f.x));
  return f;
}

// Without relayout the texts are just measured, and keep their turn and justification. The loop
// ends at the first missing node.
Symbol::Texts Symbol::layOutTexts(const Frame& frame, bool relayout) const {
  Texts texts;
  double height = 0;
  for (size_t i = 0; i < textCount(); ++i) {
    const TextNode node = component<OdDgTextNode>(OdDgType::kTextNode, kOdDgForWrite, i);
    if (!node) break;
    const OdDgTextNode::Block block =
        relayout ? layOutText(*node, frame.textAxes, i % 2 ? kCenterTop : kCenterBottom)
                 : node->getChildTextExtents();
    if (i < 2) texts.width = std::max(texts.width, block.width);
    height = std::max(height, block.largestCharacter);
    texts.nodes.push_back(node);
  }
  // A largest character of 3 gives a gap of 1.5. The two constants step in where there is no
  // height to go by.
  texts.gap = height > kGeTol       ? height / 2
              : texts.nodes.empty() ? kGapWithoutTexts
                                    : kGapOfEmptyTexts;
  return texts;
}

void Symbol::Texts::placePair(size_t first, const OdGePoint3d& middle, const Frame& frame) const {
  for (size_t i = first; i < std::min(first + 2, nodes.size()); ++i) {
    const OdGePoint3d target = middle + frame.y * (i % 2 ? -gap : gap);
    nodes[i]->transformBy(OdGeMatrix3d::translation(target - nodes[i]->getOrigin()));
  }
}

// Characters 2 high give a gap of 1, and with the usual factor 2.5 a diameter of 10. A factor of
// about zero, as reloadSymbolData sets when none is stored, means the usual one.
double Symbol::bubbleDiameter(const Texts& texts) const {
  return 4 * texts.gap * (std::fabs(sizeFactor_) > kGeTol ? sizeFactor_ : kUsualSizeFactor);
}

// Opened as an elliptic curve, since the role may be filled by an ellipse from a file. Angles are
// set for an arc alone, to close it to a full circle.
void Symbol::shapeCircle(size_t place, const OdGePoint3d& center, double radius,
                         const Frame& frame) const {
  const auto circle = component<OdDgEllipticCurve>(OdDgType::kArc, kOdDgForWrite, place);
  circle->setOrigin(center);
  circle->setAxes(frame.arcAxes);
  circle->setPrimaryAxis(radius);
  circle->setSecondaryAxis(radius);
  if (const auto arc = OdDgArc::cast(circle)) {
    arc->setStartAngle(0);
    arc->setSweepAngle(k2Pi);
  }
}

// Counts on the line being there, so updateComponents has to come before it.
void Symbol::shapeLine(const OdGePoint3d& start, const OdGePoint3d& end) const {
  const auto line = component<OdDgLine>(OdDgType::kLine, kOdDgForWrite);
  line->setStartPoint(start);
  line->setEndPoint(end);
}

void Symbol::rebuild(bool relayoutTexts) {
  const QScopedValueRollback<bool> busy(isBusy_, true);
  OdDgDatabase* const database = cell().database();
  const bool canBeAborted = database && database->numActiveTransactions();
  const OdDgQuietChanges quiet(canBeAborted ? nullptr : database);  // no undo knows of those
  // The order matters: the parts must exist before they are shaped, the texts be measured before
  // layOut uses their size, and new or wrapped nodes be in place before they are watched. The flag
  // is cleared last.
  updateComponents();
  const Frame where = frame();
  layOut(where, layOutTexts(where, relayoutTexts));
  attachTextReactors();
  isDirty_ = false;
}

// The layout only follows from what the symbol holds, so whoever reads it may bring it about.
void Symbol::rebuildGeometry(bool relayoutTexts) const {
  // The busy check also ends the recursion when a step of the layout reads the symbol through a
  // method that calls this one.
  if (!isDirty_ || isBusy_) return;
  // Notes the open mode before the cell is opened for write, and goes back to reading on each way
  // out, also after an exception.
  struct Writable {
    OdDgElement& cell;
    const bool was = cell.isWriteEnabled();
    ~Writable() {
      if (!was) cell.downgradeToRead();
    }
  } writable{cell()};
  cell().elementId().openElement(kOdDgForWrite, true);
  const_cast<Symbol*>(this)->rebuild(relayoutTexts);
}

// Texts are laid out anew only if the symbol was dirty before the edit; otherwise they are just
// moved. The flag is raised after updateComponents, which records its earlier value for undo.
void Symbol::rebuildAfterEdit() {
  updateComponents();  // whoever follows an element hears when this erases it
  const bool wasDirty = std::exchange(isDirty_, true);
  rebuildGeometry(wasDirty);
}

// --- changes of its texts

static void watch(OdDgElement& text) {
  // One reactor per text is enough, so repeated calls of attachTextReactors add nothing.
  for (const auto& reactor : text.getReactors())
    if (reactor->isKindOf(OdDgDetailingSymbolReactor::rxClass())) return;
  text.addReactor(odNew<OdDgDetailingSymbolReactor>(text.revision()));
}

void Symbol::attachTextReactors() {
  cell().components()->forEachOf<OdDgTextNode>(kOdDgForRead, [](OdDgTextNode& node) {
    watch(node);
    node.components()->forEach(kOdDgForRead, watch);
  });
}

// Climbs from a text or node through its owners to the nearest cell, and gives null if there is
// none.
static OdDgElementPtr cellAround(const OdDgElement& text) {
  OdDgElementPtr owner = text.ownerId().openElement();
  while (owner && owner->getElementType() != OdDgType::kCell)
    owner = owner->ownerId().openElement();
  return owner;
}

void OdDgDetailingSymbolReactor::openedForModify(OdDgElement* text) {
  const OdDgElementPtr cell = cellAround(*text);
  const auto* const symbol = dynamic_cast<const Symbol*>(cell.get());
  // Decided afresh at each opening: the symbol's own changes open the text while it is busy, and
  // so leave no mark.
  isPending_ = symbol && !symbol->isBusy_;
}

// The text fits again what the symbol has around it.
void OdDgDetailingSymbolReactor::modifiedByUndo(OdDgElement* text) {
  // This can clear the mark but not set it.
  isPending_ &= text->isChangedInTransaction();
}

void OdDgDetailingSymbolReactor::elementModified(OdDgElement* text) {
  // With 4 remembered, a text still at revision 4 is passed over; at 5 the new number is kept and
  // a pending change marks the symbol. The layout itself waits until somebody reads the symbol.
  if (std::exchange(revision_, text->revision()) == text->revision()) return;
  const OdDgElementPtr cell = std::exchange(isPending_, false) ? cellAround(*text) : nullptr;
  if (const auto* symbol = dynamic_cast<const Symbol*>(cell.get())) symbol->isDirty_ = true;
}
