// What displayed records and elements have in common: their look, and attribute data.
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/linkages/OdDgDBLinkage.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/v7reader/convert/Converters.h"

namespace {

// Rules of surfaces and solids have classes of their own, which mean nothing elsewhere.
int elementClass(int v7Class, OdDgElement& parent) {
  // Class 4 or 6 stays as it is only below a surface or solid; in a plain cell 4 becomes primary
  // and 6 construction. Other classes pass through untouched, without a look at the owners.
  constexpr int kPrimaryRule = 4, kConstructionRule = 6;
  if (v7Class != kPrimaryRule && v7Class != kConstructionRule) return v7Class;
  // The walk starts at the parent itself and climbs from owner to owner until one can't be opened,
  // so a rule nested several levels deep inside a solid still counts as one of its own.
  for (OdDgElementPtr e = &parent; e; e = e->ownerId().openElement())
    if (e->getElementType() == OdDgType::kSurface || e->getElementType() == OdDgType::kSolid)
      return v7Class;
  return v7Class == kPrimaryRule ? OdDgGraphicsElement::kPrimary
                                 : OdDgGraphicsElement::kConstruction;
}

OdDgAttributeLinkagePtr convertDatabaseRow(const CDMRSAttrib& a) {
  const auto row = OdDgDMRSLinkage::createObject();
  row->setTableId(a.getLinkageId());
  // The row number has 24 bits: the first word gives the lower 16, the low byte of the second word
  // the upper 8. The high byte of that word is the link type. Words 0x1234 and 0x0501 give row
  // 0x011234 and type 5. The cast widens the byte before it is shifted.
  row->setRowId(a.words[0] | uint32_t(a.words[1] & 0xFF) << 16);
  row->setLinkType(uint8_t(a.words[1] >> 8));
  return row;
}

OdDgAttributeLinkagePtr convertLineStyle(Dgn7Converter& converter, const CCustStyleAttrib& a,
                                         OdDgElement& element) {
  const Dgn7Converter::LineStyle* const style = converter.findLineStyle(a.getStyleNumber());
  // A number that the converter can't find gives no linkage at all, so its modifiers are dropped
  // too.
  if (!style) return nullptr;
  // A style that is known but has no definition leaves the element's own style alone; its
  // modifiers are still converted below. The kind is checked first because the cast itself checks
  // nothing.
  if (style->isDefined && element.isKindOf(OdDgGraphicsElement::rxClass()))
    static_cast<OdDgGraphicsElement&>(element).setLineStyleEntryId(style->entryId);
  return convertV7LineStyleModifiers(a);
}

// Goes along as it is, whatever it means.
OdDgAttributeLinkagePtr convertOther(const CUnknownAttrib& a) {
  constexpr uint16_t kWithPrefix = 21038;
  constexpr int kPrefix = 8;  // bytes that only V7 designs have
  switch (a.getLinkageId()) {
    case kIsffFill:  // too short to be one
    case kIsffVertex:
    case kIsffLineStyle:
    case kIsffPattern:
    case kIsffAssociation:
    case kIsffText:
      return nullptr;
  }
  const int skipped = a.getLinkageId() == kWithPrefix ? kPrefix : 0;
  // Data shorter than the prefix is dropped, since the copy below would otherwise begin behind its
  // end. For the other linkages nothing is skipped and the test can't fail.
  if (a.data.size() < skipped) return nullptr;
  const auto other = odNew<OdDgProxyLinkage>(a.getLinkageId());
  other->setData({a.data.begin() + skipped, a.data.end()});
  return other;
}

// Tells an element with a symbol pattern which shared cell the symbol is.
void addSharedCellDependency(OdDgDatabase& database, const OdString& name, OdDgElement& element) {
  constexpr uint16_t kPatternSymbol = 10004;
  const OdDgElementId cell =
      name.isEmpty() ? OdDgElementId()
                     : database.findNonModelElement(OdDgType::kSharedCellDefinition, name);
  // Without a name or a matching definition there is nothing to point to, and an element that
  // didn't get into the database takes no dependency.
  if (cell.isNull() || !element.isDatabaseResident()) return;
  OdDgDepLinkageElementId link;
  link.setApplicationKey(kPatternSymbol);
  link.appendRoot(cell.getHandle());
  element.addLinkage(&link);
}

}  // namespace

// Shared by the fill attributes of elements and by multilines, which keep their fill colour in the
// record itself. The colour is stored as given, so a caller has to cut it to its range first.
OdDgAttributeLinkagePtr makeV7Fill(uint32_t color) {
  const auto fill = odNew<OdDgFillColorLinkage>();
  fill->setColor(color);
  return fill;
}

// Returns null if none of the four modifiers is given, so callers must test the result before they
// use it. It changes no element: the style itself is set by the caller, and multilines also add
// the target of the changes.
OdSmartPtr<OdDgLineStyleModificationLinkage> convertV7LineStyleModifiers(
    const CCustStyleAttrib& a) {
  using Given = OdGiDgLineStyleOptions;
  // The bits of the record are tested directly with the constants of OdGiDgLineStyleOptions, so
  // both must keep the same layout.
  const uint32_t given = a.getModifiers();
  if (!(given & (Given::kScale | Given::kStartWidth | Given::kEndWidth | Given::kShift)))
    return nullptr;
  const auto changes = odNew<OdDgLineStyleModificationLinkage>();
  if (given & Given::kScale) changes->setScale(a.getScale());
  if (given & Given::kEndWidth) changes->setEndWidth(a.getModifierValue4());
  if (given & Given::kStartWidth) changes->setStartWidth(a.getModifierValue3());
  // A shift needs its mode as well as its distance; the other modifiers are a value alone.
  if (given & Given::kShift) {
    changes->setShiftMode(1);
    changes->setShift(a.getModifierValue5());
  }
  return changes;
}

// Always returns a pattern, which the caller has to add to the element. The element itself is
// needed only for the symbol's dependency. Multilines call this too, once for each of their
// patterns, and then tell which lines the pattern lies between.
OdSmartPtr<OdDgPatternLinkage> convertV7Pattern(Dgn7Converter& converter, const CPatternAttrib& a,
                                                OdDgElement& element) {
  const uint16_t options = a.getOptions();
  const IsffSymbology look(a.getSymbology());
  OdSmartPtr<OdDgPatternLinkage> p;
  // The order of the tests decides the kind: a cell wins over spacings, and two spacings win over
  // one. With only the second spacing given the pattern is a proxy, as it is with none.
  if (options & a.kCell) {
    p = odNew<OdDgSymbolPatternLinkage>();
    // Put off because the dependency needs an element that is in the database and a cell
    // definition that can be found by name. The work holds the element by a smart pointer and has
    // its own copy of the name, so it doesn't depend on the attribute; the converter is held by
    // reference and must still be there.
    converter.later([&converter, name = a.getCellName().trimmed(), e = OdDgElementPtr(&element)] {
      addSharedCellDependency(converter.database(), name, *e);
    });
  } else if ((options & a.kSpacing1) && (options & a.kSpacing2)) {
    p = odNew<OdDgCrossPatternLinkage>();
  } else if (options & a.kSpacing1) {
    p = odNew<OdDgLinearPatternLinkage>();
  } else {
    p = odNew<OdDgProxyPatternLinkage>();
  }

  // A spacing brings its angle along, even one that isn't given.
  if (options & a.kSpacing1) p->setSpace1(a.getSpacing1());
  if (options & a.kSpacing2) p->setSpace2(a.getSpacing2());
  if (options & (a.kSpacing1 | a.kAngle1)) p->setAngle1(a.getAngle1());
  if (options & (a.kSpacing2 | a.kAngle2)) p->setAngle2(a.getAngle2());
  if (options & a.kScale) p->setScale(a.getScale());
  if (options & a.kTolerance) p->setAuxValue1(a.getTolerance());
  if (options & a.kOffset) p->setOffset(a.getOffset());
  if (options & a.kMatrix) {
    if (a.getMatrix()(2, 2) == 0)
      p->setRotation2d(a.getMatrix());
    else
      p->setRotation(matrixToQuaternion(a.getMatrix()));
  }
  // Here the kinds part: those with a known shape take their look from the symbology, each part
  // only if its bit is set, and return. The proxy goes on to collect the words and values that
  // have no place in the others.
  if (p->getType() != p->kProxyPattern) {
    p->setAuxFlag1(options & a.kSnappable);
    if (options & a.kStyle) p->setLineStyle(look.style);
    if (options & a.kWeight) p->setLineWeight(look.weight);
    if (options & a.kColor) p->setLineColor(look.color);
    return p;
  }
  if (options & a.kBit13Word) p->setAuxWord1(a.getBit13Word());
  // These three are announced by the second option word, not by the first; testing the first would
  // read values that aren't there.
  if (a.getSecondOptions() & a.kSecondDouble) p->setAuxValue2(a.getSecondDouble());
  if (a.getSecondOptions() & a.kSecondWord) p->setAuxWord2(a.getSecondWord());
  if (a.getSecondOptions() & a.kExtraByte) p->setAuxFlag2(a.getExtraByte());
  return p;
}

// The parent is asked for only to settle the element's class, so it has to be the element that
// will own this one, or one whose owners can be followed.
void applyV7DisplayProperties(const CDispHeader& r, OdDgGraphicsElement& e, OdDgElement& parent) {
  const uint16_t properties = r.getProperties();
  const IsffSymbology look(r.getSymbology());
  // Level 0 in the record stands for no level and becomes the default level; other numbers are
  // used as entry ids, which the level table gives its levels by number.
  e.setLevelEntryId(r.getLevel() ? uint32_t(r.getLevel()) : kDgDefaultLevel);
  e.setColorIndex(look.color);
  e.setLineStyleEntryId(look.style);
  e.setLineWeight(look.weight);
  e.setGraphicGroup(r.getGraphicGroup());
  // The low four bits of the properties are the class, the flags lie above them: 0x0006 is class
  // 6, which elementClass may still change.
  e.setElementClass(elementClass(properties & 15, parent));
  e.setFacesViewer(properties & DisplayBlock::kBit12);
  e.setPropertyBit13(properties & DisplayBlock::kBit13);
  e.setPropertyBit14(properties & DisplayBlock::kBit14);
  e.setIsHole(properties & DisplayBlock::kBit15);

  OdGeExtents3d range = r.getRange();
  // Only z is put in order here, and x and y are taken as they come. A range from z 5 to z 2
  // becomes 2 to 5.
  if (range.max.z < range.min.z) std::swap(range.min.z, range.max.z);
  e.editHeader().display.setRange(range);
}

// Finds the kind of an attribute by trying the classes in turn. Null means that there is nothing
// to add, either because the converter for that kind gave nothing or because no class fitted.
static OdDgAttributeLinkagePtr convertLinkage(Dgn7Converter& converter, CBaseAttrib& attrib,
                                              OdDgElement& element) {
  if (const auto* row = dynamic_cast<CDMRSAttrib*>(&attrib)) return convertDatabaseRow(*row);
  // A fill colour is an index of one byte, so whatever lies above it is cut off: 0x0103 gives 3.
  if (const auto* fill = dynamic_cast<CFillAttrib*>(&attrib)) return makeV7Fill(fill->color & 0xFF);
  if (const auto* style = dynamic_cast<CCustStyleAttrib*>(&attrib))
    return convertLineStyle(converter, *style, element);
  if (const auto* pattern = dynamic_cast<CPatternAttrib*>(&attrib))
    return convertV7Pattern(converter, *pattern, element);
  const auto* other = dynamic_cast<CUnknownAttrib*>(&attrib);
  return other ? convertOther(*other) : nullptr;
}

void applyV7Linkages(Dgn7Converter& converter, CDispHeader& record, OdDgElement& element) {
  // Each attribute runs under a guard of its own, not the loop as a whole, so what the guard deals
  // with concerns one linkage at a time.
  for (const auto& attrib : record.getAttributes())
    converter.guard("link(|s) of elements to other data", [&] {
      if (const auto linkage = convertLinkage(converter, *attrib, element))
        element.addLinkage(linkage);
    });
}
