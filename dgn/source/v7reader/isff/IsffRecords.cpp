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
template <class T>
Record make(uint16_t header) {
  return std::make_unique<T>(header);
}

// How the header word of a new record starts: with the level asked for, or with level 1, deleted or
// not.
enum Start { kAsked, kLevel1, kDeleted };
struct Kind {
  int type, level;  // -1: any
  Record (*make)(uint16_t header);
  Start start;
};
const Kind kKinds[] = {
    {IsffType::kCellLibraryHeader, -1, make<CIsffCellHeader>, kAsked},
    {IsffType::kCell, -1, make<CIsffCellInst>, kDeleted},
    {IsffType::kLine, -1, make<CIsffLine>, kLevel1},
    {IsffType::kLineString, -1, make<CIsffShape>, kLevel1},
    {IsffType::kGroupData, 1, make<CIsffColorMap>, kDeleted},
    {IsffType::kGroupData, 9, make<CIsffReference>, kAsked},
    {IsffType::kShape, -1, make<CIsffShape>, kLevel1},
    {IsffType::kTextNode, -1, make<CIsffTextNode>, kDeleted},
    {IsffType::kDesignFileHeader, IsffLevel::kDesignFileHeader, make<CIsffSettings>, kAsked},
    {IsffType::kLevelSymbology, -1, make<CIsffLevelSymbology>, kAsked},
    {IsffType::kCurve, -1, make<CIsffShape>, kLevel1},
    {IsffType::kComplexString, -1, make<CIsffComplexShape>, kDeleted},
    {IsffType::kComplexShape, -1, make<CIsffComplexShape>, kDeleted},
    {IsffType::kEllipse, -1, make<CIsffArc>, kDeleted},
    {IsffType::kArc, -1, make<CIsffArc>, kDeleted},
    {IsffType::kText, -1, make<CIsffText>, kDeleted},
    {IsffType::kSurface, -1, make<CIsffSurface3D>, kDeleted},
    {IsffType::kSolid, -1, make<CIsffSurface3D>, kDeleted},
    {IsffType::kCone, -1, make<CIsffCone3D>, kDeleted},
    {IsffType::kBSplineSurface, -1, make<CIsffBSplineSurface>, kAsked},
    {IsffType::kBSplineCurve, -1, make<CIsffBSplineCurve>, kDeleted},
    {IsffType::kDimension, -1, make<CIsffDimension>, kLevel1},
    {IsffType::kSharedCellDefinition, -1, make<CIsffSharedCellDef>, kDeleted},
    {IsffType::kSharedCellReference, -1, make<CIsffSharedCellInst>, kDeleted},
    {IsffType::kMultiline, -1, make<CIsffMultiLine>, kDeleted},
    {IsffType::kTag, -1, make<CIsffTag>, kAsked},
    {IsffType::kDgnStoreComponent, -1, make<CIsffDgnStoreComponent>, kLevel1},
    {IsffType::kApplicationData, IsffLevel::kReference, make<CIsffReference>, kAsked},
    {IsffType::kApplicationData, IsffLevel::kNamedLevels, make<CIsffNamedLevel>, kAsked},
    {IsffType::kApplicationData, IsffLevel::kViewWindows, make<CIsffMicroStationViews>, kAsked},
    {IsffType::kApplicationData, 9, make<CIsffMicroStationTCB>, kAsked},
    {IsffType::kApplicationData, IsffLevel::kLineStyleNames, make<CIsffCustLineStyleDef>, kAsked},
    {IsffType::kApplicationData, 24, make<CIsffTagSet>, kAsked},
    {IsffType::kRasterHeader, -1, make<CIsffRasterHeader>, kDeleted},
    {IsffType::kRasterComponent, -1, make<CIsffRasterData>, kDeleted},
    {IsffType::kRasterAttachment, -1, make<CIsffRasterReference>, kAsked},
};
const Kind kUnknown = {-1, -1, make<CIsffUnknown>, kAsked};

const Kind& kindOf(int type, int level) {
  for (const Kind& k : kKinds)
    if (k.type == type && (k.level < 0 || k.level == level)) return k;
  return kUnknown;
}

// The record of the element whose header was just read.
Record readRecord(CIsffInStream& s, uint16_t header) {
  const int type = isffType(header), level = isffLevel(header);
  // A cell library begins with an element that stands for a design header and only says whether
  // the library is 3D.
  if (type == IsffType::kGroupData && level == IsffLevel::kDesignFileHeader &&
      s.elementCount() == 1) {
    s.is3d = header & kIsffComplex;
    return make<CIsffSettings>(uint16_t((header & 0xFF) | IsffType::kDesignFileHeader << 8));
  }
  auto* maker = kindOf(type, level).make;
  if (type == IsffType::kDesignFileHeader && s.elementCount() != 1)
    maker = kUnknown.make;  // the design has one header
  if (type == IsffType::kPointString)
    maker = s.is3d ? make<CIsffPointString3d> : make<CIsffPointString2d>;
  if (type == IsffType::kApplicationData && level == IsffLevel::kReferenceOrder &&
      CIsffReferenceOrder::isNext(s))
    maker = make<CIsffReferenceOrder>;
  Record record = maker(header);
  record->read(s);
  return record;
}
}  // namespace

Record makeIsffRecord(int type, int level) {
  type &= 0x7F;
  const Kind& kind = kindOf(type, level & 0x3F);
  if (kind.start != kAsked) level = 1;
  return kind.make(
      uint16_t((kind.start == kDeleted ? kIsffDeleted : 0) | type << 8 | (level & 0x3F)));
}

void readIsffRecords(CIsffInStream& s, CIsffRecordsList& list, CIsffInStream::Components which,
                     bool (*belongs)(uint16_t header)) {
  const CIsffInStream::List scope(s, which.end);
  const int64_t last = which.count < 0 ? INT64_MAX : s.elementCount() + which.count;
  auto* namedLevels = dynamic_cast<CIsffNamedLevel*>(
      list.findRecord(IsffType::kApplicationData, IsffLevel::kNamedLevels));
  while (s.elementCount() < last && !s.isListEnd()) {
    const uint64_t at = s.nextElement();
    const uint16_t header = s.nextHeader();
    if (which.areMarked && !(header & kIsffComplex)) return;
    if (belongs && !(header & kIsffDeleted) && !belongs(header)) return;
    try {
      s.readElementHeader();
      const bool isFiller = !isffType(header) && !s.bytesLeft();  // of zeros there can be millions
      if (header & kIsffDeleted || isFiller) continue;
      Record record = readRecord(s, header);
      auto* const levels = dynamic_cast<CIsffNamedLevel*>(record.get());
      if (levels && namedLevels) {
        namedLevels->merge(*levels);
        continue;
      }
      if (levels) namedLevels = levels;
      list.append(std::move(record));
    } catch (const OdError& e) {
      qWarning("readIsffRecords: Element of type %d at byte %llu is left out: %s", isffType(header),
               qulonglong(at), e.what());
      ++s.damaged[isffType(header)];
    }
  }
}

void writeIsffRecords(CIsffOutStream& s, CIsffRecordsList& list) {
  for (const Record& record : list)
    if (!record->isDeleted() && !(s.splitter && s.splitter->splitLargeCell(s, *record)))
      record->write(s);
}
