// What a DWG, DXF or DWF file may ask of us, and what the geometry made from any file may cost.
// A few bytes can claim gigabytes or lead in a circle: each limit here stops one such thing.
//
// None may be narrower than the format without its reason beside it. What a format itself can't
// hold is no limit of ours, and stands with its layout. The limits of designs are in
// dgn/source/OdDgLimits.h. Include this in sources only: then a new limit costs a short build.
#pragma once

#include <cstddef>
#include <cstdint>

namespace OdLimits {

// --- DWG files

// Times the size of the file that all its sections may unpack to. The packing reaches more only
// for a drawing of nothing but one repeated byte. A section beyond it is told as damaged.
constexpr uint64_t kDwgUnpackRatio = 256;
// Bytes in a page of 2007. Its size has 64 bits, but programs write pages of 64 kB.
constexpr uint64_t kDwgPageSize = 1 << 28;
// Copies of a system page of 2007. Programs repeat one until it fills some hundred bytes.
constexpr uint64_t kDwgPageCopies = 1 << 16;
// Sections of a file before 2004. The count has 32 bits; there are six kinds of them.
constexpr uint32_t kDwgLocators = 16;
// Faults of one file that are told. The reading goes on; nobody reads more.
constexpr size_t kDwgFaultTexts = 1000;

// --- the drawing database

// Objects that need each other while they are cloned, which recurses. Blocks in blocks don't count;
// the longest sound way, from an entity over its style to a line type's font, has five steps.
constexpr int kCloneDepth = 64;
// Dictionaries within dictionaries, which are walked by recursion. Drawings nest three or four.
constexpr int kDictionaryDepth = 64;
// Letters of a field's text: a damaged code may name a long property over and over.
constexpr int kFieldTextLength = 1 << 20;
// Cells of a table, which are all held in memory. The counts allow 2^64; no sheet shows a million.
constexpr int64_t kTableCells = 1 << 20;
// Copies of a block that one array of them is drawn and exploded with. Four bytes can ask for a
// thousand million. The array itself is read, imported and saved whole.
constexpr size_t kArrayPlacements = 10000;
// Lines of a hatch that is exploded or saved for a release without hatches. Of more nothing can be
// seen but a black area, and the hatch is refused.
constexpr size_t kHatchLines = 200000;
// Times that an entity is taken apart for an old release of DXF: blocks may contain themselves.
// References stay references in all releases, so sound entities need three rounds.
constexpr int kSimplifyDepth = 16;
// What the views of all clipped and tilted blocks of a drawing may cost, in entities that are
// looked at and points of lines, and how deep they go: blocks may hold one another millions of
// times. A dozen sheets of a large building take half a million. Beyond it blocks arrive as they
// are.
constexpr size_t kViewWork = 10'000'000;
constexpr int kViewDepth = 64;

// --- DWF

// Bytes that a stream, a part or a picture unpacks to. Sheets take a few megabytes; what is made of
// the bytes takes several times as much memory. More is refused in words.
constexpr uint64_t kDwfUnpacked = 256u << 20;
// Lists within an object of a sheet, which are read by recursion, and all their items. Known
// objects nest four deep; an item takes fifty times its bytes in memory.
constexpr int kW2dListDepth = 32, kW2dListItems = 1 << 20;
// Different losses of one sheet that are told: each is compared with those before it.
constexpr size_t kW2dLossTexts = 100;
// Markup within one shape of a page, which is read by recursion, and all its nodes. A path with
// its brush and figures is five deep.
constexpr int kXamlDepth = 64, kXamlNodes = 1 << 20;
// Canvases within one another. Each keeps a matrix and a clip; pages nest a dozen.
constexpr size_t kXamlCanvases = 10000;
// All tiles of the patterns on a page together: each draws its picture once more.
constexpr int kXamlTiles = 20000;
// Points of one path, its arcs' chords included: an arc of twenty bytes gives a hundred.
constexpr size_t kXamlPathPoints = 1 << 22;
// Chords for one arc of a page. With them a whole turn strays by 0.03 % of its radius.
constexpr double kXamlArcChords = 128;
// Steps, for each byte of a model and besides, that the searches for the ends of unknown records
// may take together: each may read to the end of the stream. What follows then is told as lost.
constexpr uint64_t kW3dEffortPerByte = 256, kW3dEffortBesides = 1 << 20;
// Segments of a model within one another that get blocks of their own; deeper ones share a block.
// Nothing is lost, and whoever walks the blocks recurses.
constexpr size_t kW3dBlockDepth = 100;
// Entities that one include of a model is taken apart into: segments may include one another.
constexpr int kW3dExploded = 1000000;

// --- geometry and graphics

// Chords of one curve, and of one of its smooth pieces, however small a deviation is asked for.
constexpr int kCurveChords = 20000, kPieceChords = 1000;
// Turns of one helix, each of which takes 24 control points. Long threads have some hundred.
constexpr double kHelixTurns = 1000;
// Those of a surface along a helix: a hundred take seconds, and ten times as many a hundredfold.
constexpr double kSurfaceTurns = 100;
// Surfaces in the record of one, each of which is compared with the corners of its face. There
// should be a single one, but curves may look like some.
constexpr int kSurfacesOfFace = 10;
// Steps in cutting the ears off one polygon, which is cubic at worst: about a second.
constexpr size_t kEarComparisons = 200'000'000;
// Objects that draw others, perhaps themselves, by recursion. Drawings nest blocks ten deep.
constexpr int kDrawNesting = 100;
// Dots in a row of a recorded drawing, whose number takes four bytes. The rest is told as lost.
constexpr int kRowDots = 10000;
// Bytes of a picture that is decoded only to learn its palette.
constexpr int64_t kPaletteImageBytes = 1 << 28;
// Pixels of the picture that an embedded document shows. A whole A0 sheet, scanned with 300 dots
// per inch, has half as many.
constexpr int64_t kEmbeddedPixels = 1 << 28;
// Loops of a filled letter: each is compared with each. One with more is drawn as outlines.
constexpr size_t kGlyphLoops = 200;
// Repetitions of a line style's pattern along one line, and strokes of all its components. A line
// with more would be black, and is drawn unbroken.
constexpr int kLinetypePatterns = 50000;
constexpr double kLinetypeStrokes = 1e6;
// Components of one line style, and compounds within compounds, which may name one another without
// end. The richest styles have some dozen in two floors.
constexpr size_t kLinetypeComponents = 1000, kLinetypeCompoundDepth = 16;

}  // namespace OdLimits
