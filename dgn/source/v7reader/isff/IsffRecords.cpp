/*
 * Turns the elements of a stream into records and writes records back. One table says which class
 * stands for which type and level; reading, making new records and naming them all go through it.
 * For each element, readIsffRecords looks at the header word first to see whether it still belongs
 * to the list, then has readRecord choose, create and fill the record. An element that raises an
 * error costs only itself. When writing, cells may go to the splitter instead.
 */
#include "dgn/source/v7reader/isff/IsffRecords.h"

#include "dgn/source/v7reader/isff/IsffCells.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"
#include "dgn/source/v7reader/records/CIsffRasterHeader.h"
#include "dgn/source/v7reader/records/CIsffReference.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffSurface3D.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "dgn/source/v7reader/records/CIsffTag.h"
#include "dgn/source/v7reader/records/CIsffText.h"

namespace {
using Record = std::unique_ptr<CRecHeader>;
// Gives the constructors of all classes the same signature, so that the table can hold pointers to
// them.
template <class T>
Record make(uint16_t header) {
  return std::make_unique<T>(header);
}

// How the header word of a new record starts: with the level asked for, or with level 1, deleted or
// not.
enum Start { kAsked, kLevel1, kDeleted };
// One row of the table: the elements it applies to, how to create their record, and how a new one
// starts.
struct Kind {
  int type, level;  // 0: any
  Record (*make)(uint16_t header);
  Start start;
  const char* name;  // for odCounted
};
using namespace OdDgType;
using namespace IsffType;
constexpr char kSettings[] = "reference(|s) or setting(|s)", kPieces[] = "piece(|s) of B-splines",
               kOthers[] = "element(|s) of an unknown kind";
// The first row that fits counts. Group data and application data have rows for certain levels
// only; on other levels they become unknown records. Rows of the same type must have the same
// name, because isffNameOf looks at the type alone. Types with CIsffUnknown are listed for the
// sake of their names.
const Kind kKinds[] = {
    {kCellLibraryHeader, 0, make<CIsffCellHeader>, kAsked, "cell(|s)"},
    {kCell, 0, make<CIsffCellInst>, kDeleted, "cell(|s)"},
    {kLine, 0, make<CIsffLine>, kLevel1, "line(|s)"},
    {kLineString, 0, make<CIsffShape>, kLevel1, "line(|s)"},
    {kGroupData, IsffLevel::kColorMap, make<CIsffColorMap>, kDeleted, kSettings},
    {kGroupData, IsffLevel::kReferenceOfGroupData, make<CIsffReference>, kAsked, kSettings},
    {kShape, 0, make<CIsffShape>, kLevel1, "shape(|s)"},
    {kTextNode, 0, make<CIsffTextNode>, kDeleted, "text(|s)"},
    {kDesignFileHeader, IsffLevel::kDesignFileHeader, make<CIsffSettings>, kAsked, kSettings},
    {kLevelSymbology, 0, make<CIsffLevelSymbology>, kAsked, kSettings},
    {kCurve, 0, make<CIsffShape>, kLevel1, "curve(|s)"},
    {kComplexString, 0, make<CIsffComplexShape>, kDeleted, "line(|s)"},
    {kConic, 0, make<CIsffUnknown>, kAsked, "curve(|s)"},
    {kComplexShape, 0, make<CIsffComplexShape>, kDeleted, "shape(|s)"},
    {kEllipse, 0, make<CIsffArc>, kDeleted, "arc(|s)"},
    {kArc, 0, make<CIsffArc>, kDeleted, "arc(|s)"},
    {kText, 0, make<CIsffText>, kDeleted, "text(|s)"},
    {kSurface, 0, make<CIsffSurface3D>, kDeleted, "surface(|s)"},
    {kSolid, 0, make<CIsffSurface3D>, kDeleted, "surface(|s)"},
    {kBSplinePoles, 0, make<CIsffUnknown>, kAsked, kPieces},
    {kPointString, 0, make<CIsffUnknown>, kAsked, "line(|s)"},
    {kCone, 0, make<CIsffCone3D>, kDeleted, "surface(|s)"},
    {kBSplineSurface, 0, make<CIsffBSplineSurface>, kAsked, "surface(|s)"},
    {kBSplineBoundary, 0, make<CIsffUnknown>, kAsked, kPieces},
    {kBSplineKnots, 0, make<CIsffUnknown>, kAsked, kPieces},
    {kBSplineCurve, 0, make<CIsffBSplineCurve>, kDeleted, "curve(|s)"},
    {kBSplineWeights, 0, make<CIsffUnknown>, kAsked, kPieces},
    {kDimension, 0, make<CIsffDimension>, kLevel1, "dimension(|s)"},
    {kSharedCellDefinition, 0, make<CIsffSharedCellDef>, kDeleted, "cell(|s)"},
    {kSharedCellReference, 0, make<CIsffSharedCellInst>, kDeleted, "cell(|s)"},
    {kMultiline, 0, make<CIsffMultiLine>, kDeleted, "multiline(|s)"},
    {kTag, 0, make<CIsffTag>, kAsked, "tag(|s)"},
    {kDgnStoreComponent, 0, make<CIsffDgnStoreComponent>, kLevel1, kOthers},
    {kApplicationData, IsffLevel::kReference, make<CIsffReference>, kAsked, kSettings},
    {kApplicationData, IsffLevel::kNamedLevels, make<CIsffNamedLevel>, kAsked, kSettings},
    {kApplicationData, IsffLevel::kViewWindows, make<CIsffMicroStationViews>, kAsked, kSettings},
    {kApplicationData, IsffLevel::kProgramSettings, make<CIsffMicroStationTCB>, kAsked, kSettings},
    {kApplicationData, IsffLevel::kLineStyleNames, make<CIsffCustLineStyleDef>, kAsked, kSettings},
    {kApplicationData, IsffLevel::kTagSet, make<CIsffTagSet>, kAsked, kSettings},
    {kRasterHeader, 0, make<CIsffRasterHeader>, kDeleted, "image(|s)"},
    {kRasterComponent, 0, make<CIsffRasterData>, kDeleted, "image(|s)"},
    {kRasterAttachment, 0, make<CIsffRasterReference>, kAsked, "image(|s)"},
};
// Takes whatever the table lacks, so kindOf always has a row to return.
const Kind kUnknown = {0, 0, make<CIsffUnknown>, kAsked, kOthers};

const Kind& kindOf(int type, int level) {
  for (const Kind& k : kKinds)
    if (k.type == type && (!k.level || k.level == level)) return k;
  return kUnknown;
}

// The record of the element whose header was just read.
Record readRecord(CIsffInStream& s, uint16_t header) {
  const int type = isffType(header), level = isffLevel(header);
  // A cell library begins with an element that stands for a design header and only says whether
  // the library is 3D.
  if (type == kGroupData && level == IsffLevel::kDesignFileHeader && s.elementCount() == 1) {
    // This must be known before the elements that follow are read, since the class of point
    // strings depends on it.
    s.is3d = header & kIsffComplex;
    // The new header word keeps the low byte, and with it the level, but has the type of a design
    // header. The record is returned without a call of read, so it has the values it was
    // constructed with.
    return make<CIsffSettings>(uint16_t((header & 0xFF) | kDesignFileHeader << 8));
  }
  auto* maker = kindOf(type, level).make;
  if (type == kDesignFileHeader && s.elementCount() != 1)
    maker = kUnknown.make;  // the design has one header
  // The table can't decide this, as it doesn't know whether the design is 3D. A point string made
  // by makeIsffRecord is therefore a CIsffUnknown.
  if (type == kPointString) maker = s.is3d ? make<CIsffPointString3d> : make<CIsffPointString2d>;
  // The level alone isn't enough here: the content must look right too, or the element stays an
  // unknown record.
  if (type == kApplicationData && level == IsffLevel::kReferenceOrder &&
      CIsffReferenceOrder::isNext(s))
    maker = make<CIsffReferenceOrder>;
  // If reading raises an error, the half-filled record is freed here and readIsffRecords goes on
  // with the next element.
  Record record = maker(header);
  record->read(s);
  return record;
}
}  // namespace

// The level asked for chooses the row before it may be replaced by 1. So a text asked for on level
// 5 starts on level 1 and deleted, and writeIsffRecords leaves it out as long as it is deleted; a
// tag stays on level 5.
Record makeIsffRecord(int type, int level) {
  type &= 0x7F;
  const Kind& kind = kindOf(type, level & 0x3F);
  if (kind.start != kAsked) level = 1;
  return kind.make(
      uint16_t((kind.start == kDeleted ? kIsffDeleted : 0) | type << 8 | (level & 0x3F)));
}

// The first row of the type will do, since the others have the same name.
const char* isffNameOf(int type) {
  for (const Kind& k : kKinds)
    if (k.type == type) return k.name;
  return kOthers;
}

void readIsffRecords(CIsffInStream& s, CIsffRecordsList& list, CIsffInStream::Components which,
                     bool (*belongs)(uint16_t header)) {
  // Limits the stream to this list until the function returns, by whichever way.
  const CIsffInStream::List scope(s, which.end);
  // The stream's count goes on through the whole design, so the limit is relative to it: after 12
  // elements, a count of 5 ends the list at 17. A negative count means no limit.
  const int64_t last = which.count < 0 ? INT64_MAX : s.elementCount() + which.count;
  // Looks for named levels that an earlier call has left in the list, so that later ones are
  // merged into them too.
  auto* namedLevels =
      dynamic_cast<CIsffNamedLevel*>(list.findRecord(kApplicationData, IsffLevel::kNamedLevels));
  while (s.elementCount() < last && !s.isListEnd()) {
    const uint64_t at = s.nextElement();
    // The header word is only looked at. When one of the two tests below ends the list, the
    // element is still unread and falls to whoever reads next.
    const uint16_t header = s.nextHeader();
    if (which.areMarked && !(header & kIsffComplex)) return;
    // A deleted element isn't asked whether it belongs, so it can't end a list whose other
    // elements follow behind it.
    if (belongs && !(header & kIsffDeleted) && !belongs(header)) return;
    try {
      s.readElementHeader();
      const bool isFiller = !isffType(header) && !s.bytesLeft();  // of zeros there can be millions
      if (header & kIsffDeleted || isFiller) continue;
      Record record = readRecord(s, header);
      auto* const levels = dynamic_cast<CIsffNamedLevel*>(record.get());
      // A list keeps one record of named levels. Further ones add their content to it and are
      // dropped.
      if (levels && namedLevels) {
        namedLevels->merge(*levels);
        continue;
      }
      // The pointer stays good after the move below, which hands over ownership but leaves the
      // record where it is.
      if (levels) namedLevels = levels;
      list.append(std::move(record));
    } catch (const OdError& e) {
      // Only an OdError counts as damage to the element; other exceptions leave the function.
      qWarning("readIsffRecords: Element of type %d at byte %llu is left out: %s", isffType(header),
               qulonglong(at), e.what());
      ++s.damaged[isffType(header)];
    }
  }
}

void writeIsffRecords(CIsffOutStream& s, CIsffRecordsList& list) {
  // The order of the tests matters: a deleted cell must not reach the splitter, which would write
  // it. When splitLargeCell answers true, it has written the cell itself. Without a splitter, long
  // cells are written as they are.
  for (const Record& record : list)
    if (!record->isDeleted() && !(s.splitter && s.splitter->splitLargeCell(s, *record)))
      record->write(s);
}
