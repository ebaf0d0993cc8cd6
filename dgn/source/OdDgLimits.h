// What a design file may ask of us while it is read, drawn and imported. A few bytes can claim
// gigabytes or lead in a circle: each limit here stops one such thing.
//
// None may be narrower than the format without its reason beside it. What the format itself can't
// hold (255 points of a dimension) is no limit of ours, and stands with its layout. Those of the
// drawing platform are in kit/runtime/OdLimits.h. Include this in sources only: then a new limit
// costs a short build.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace OdDgLimits {

// --- bytes

// What one stream unpacks to. Programs cut their lists into streams of half a megabyte, but the
// attributes of one element, such as a terrain, aren't cut.
constexpr uint64_t kUnpackedStream = uint64_t(2) << 30;
// What packed XML unpacks to. Designs hold some hundred kilobytes; parsed, it takes many times
// that.
constexpr uint64_t kUnpackedXml = 64 << 20;
// What all clips of a picture unpack to: a million points, where people draw a dozen.
constexpr uint64_t kUnpackedRasterClips = 16 << 20;
// Items of a binary XML document: one takes fifty times its bytes in memory.
constexpr size_t kBinXmlItems = 1 << 20;
// Times that the bytes of a resource file are read: fonts and letters may share theirs, as a few
// do.
constexpr uint64_t kResourceReadings = 8;
// Bytes of a stored picture that is drawn; a run of four bytes fills a line. It is saved anyway.
constexpr int64_t kPictureBytes = int64_t(1) << 28;
// Pixels of a stored picture for each that its runs tell. Blank lines may be left out, but a
// picture that is told less has a wrong size.
constexpr int64_t kPictureSparseness = 64;
// Level ids that masks keep a bit for. Ids have 32 bits, but are dealt out from 64 upwards, and one
// damaged id would cost half a gigabyte for each mask.
constexpr uint32_t kLevelEntryId = 0x100000;
// Cells of a table, the repeated ones included. Only those that differ are stored, so two counts
// can ask for any number; all are held in memory. A table with more is told and not shown.
constexpr uint64_t kTableCells = 250000;

// How often the runs of edges and the merges of a table may cover all its cells: each of a few
// bytes can. The rest is told as missing.
constexpr uint64_t kTableCoverings = 16;
// Places in a recorded body that look like one node: itself, and bytes that happen to. Up to six
// have been seen; each is compared with those of the nodes that it names.
constexpr size_t kBodyNodePlaces = 100;

// --- things within one another. The formats set no bound, but these are read, drawn, copied or
// destroyed by recursion, and some may name themselves. Real designs stay below a dozen.

// Elements, as components of others or drawn by them. The loss of deeper ones is told on reading.
constexpr int kElementDepth = 100;
constexpr int kV7ElementDepth = 64;  // a V7 element counts the words of all it holds in 16 bits
// Cells that become blocks; deeper ones arrive exploded.
constexpr size_t kBlockDepth = 64;
// People ask for 99 and mean all. Designs that refer to each other would be drawn that often.
constexpr size_t kReferenceDepth = 16;
constexpr int kXmlDepth = 1000;
constexpr size_t kBinXmlDepth = 256;
constexpr int kRasterClipDepth = 16;
constexpr int kLinkFolderDepth = 200;
constexpr int kTemplateGroupDepth = 256;
constexpr int kV7AssociationDepth = 32;  // points that hang on points

// --- drawing

// Shared cells and references that are drawn within one outermost: a few that show one another
// twice make millions. The cut is told.
constexpr int kNestedCells = 100000, kNestedReferences = 1000;
// Paths of references that an import follows, for the same reason. The rest is told as lost.
constexpr size_t kReferencePaths = 20000;
// Lines and dashes in one family of a pattern. More is a black area that takes minutes to draw.
constexpr double kPatternLines = 15000, kPatternPieces = 150000;
// How finely surfaces are drawn, whatever their elements or the deviation ask for: rules of a
// B-spline surface, segments round a cone, lines across a sweep. The surface stays whole.
constexpr uint32_t kSurfaceRules = 1000;
constexpr int kConeSegments = 1000, kSweepDensity = 100;
// Contours of a terrain: their elevations, and their segments for so many triangles, where small
// terrains may be denser. Beyond these the interval is damaged or meant for other units, and that
// kind of contours is told and not shown.
constexpr double kContourElevations = 100000;
constexpr size_t contourSegments(size_t triangles) {
  return std::min(2000 + 100 * triangles, 4000000 + 4 * triangles);
}
// Their labels, for the same reason. Contours with more are shown without any, which is told.
constexpr size_t contourLabels(size_t triangles) { return 2000 + 2 * triangles; }

}  // namespace OdDgLimits
