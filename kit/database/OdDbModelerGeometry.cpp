/*
 * Carries the data of modeler shapes into and out of DWG and DXF files, and has the modeler read
 * them when extents or meshes are wanted. bodyFields() picks the form by file format and kind of
 * data: raw bytes up to an end record, blocks of scrambled text, or scrambled lines. Each helper
 * works in both directions, and the body in memory is always plain. An OdError from the modeler is
 * caught here and becomes a result code or an empty list.
 */
#include "kit/database/OdDbModelerGeometry.h"

#include <QList>

#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/modeler/OdModelerBody.h"

ODRX_DEFINE(OdDbModelerGeometry)
ODRX_DEFINE(OdDbRegion)
ODRX_DEFINE(OdDbBody)
ODRX_DEFINE(OdDb3dSolid)

// Text is written with its characters turned around; this undoes itself.
static char scrambled(char c) { return uint8_t(c) > 32 && uint8_t(c) < 127 ? char(159 - c) : c; }

namespace {

// The literal is split because a hex escape takes in every hex digit behind it: without the break,
// the E of End would belong to \x03.
constexpr char kBinaryEnd[] =
    "\x0E\x03"
    "End\x0E\x02of\x0E\x04"
    "ACIS\x0D\x04"
    "data";
constexpr char kNewerBinaryEnd[] =
    "\x0E\x03"
    "End\x0E\x02of\x0E\x03"
    "ASM\x0D\x04"
    "data";

// In DWG files binary data end with a record that says so; they have no length.
void binaryFields(OdDbFields& f, QByteArray& body) {
  OdBinaryData chunk;
  if (!f.reading()) {
    for (char c : body) chunk.append(uint8_t(c));
    f.fixedBytes(chunk.size(), chunk);
    return;
  }
  body.clear();
  // The end is looked for after each byte, so nothing behind the record is consumed and the next
  // field starts in its place.
  while (!body.endsWith(kBinaryEnd) && !body.endsWith(kNewerBinaryEnd)) {
    int byte = 0;
    f.byte(0, byte);
    body.append(char(byte));
  }
}

// Blocks of scrambled characters, each behind its length; an empty one ends them.
void textFields(OdDbFields& f, QByteArray& body) {
  constexpr int kBlock = 4096;
  if (f.reading()) body.clear();
  for (int at = 0;;) {
    // Replaced by the file's number when reading. When writing, 5000 characters go out as 4096,
    // 904 and a final 0, which the reader needs to stop.
    int size = std::min(kBlock, body.size() - at);
    f.int32(0, size);
    if (size <= 0) return;
    OdBinaryData block;
    for (int i = 0; !f.reading() && i < size; ++i) block.append(uint8_t(scrambled(body[at + i])));
    f.fixedBytes(size, block);
    for (int i = 0; f.reading() && i < block.size(); ++i) body.append(scrambled(char(block[i])));
    at += size;
  }
}

// A line of text under group 1, and what is too long for one group under 3 behind it.
void lineFields(OdDbFields& f, QByteArray& body) {
  struct Line {
    OdString start;
    std::vector<OdString> rest;
  };
  constexpr int kLength = 255;
  std::vector<Line> lines;
  if (!f.reading())
    for (QByteArray text : body.split('\n')) {
      if (text.endsWith('\r')) text.chop(1);
      if (text.isEmpty()) continue;
      // An A, 65, becomes 159 - 65 = 94, and 94 becomes 65 again. Blanks and control characters
      // stay.
      for (char& c : text) c = scrambled(c);
      Line line{QString::fromLatin1(text.left(kLength)), {}};
      // A line of 600 characters is cut into 255, 255 and 90.
      for (int at = kLength; at < text.size(); at += kLength)
        line.rest.push_back(QString::fromLatin1(text.mid(at, kLength)));
      lines.push_back(line);
    }
  f.listItems(1, OdDbFields::kAnyCount, lines, [&](Line& line) {
    f.text(1, line.start);
    f.listItems(3, OdDbFields::kAnyCount, line.rest, [&](OdString& s) { f.text(3, s); });
  });
  if (!f.reading()) return;
  for (const Line& line : lines) {
    QByteArray text = line.start.toLatin1();
    for (const OdString& s : line.rest) text += s.toLatin1();
    // The pieces are joined first, then turned back as one line. Each line gets a newline, so line
    // ends and empty lines may differ from the body that was written.
    for (char& c : text) c = scrambled(c);
    body += text + '\n';
  }
}

}  // namespace

void OdDbModelerGeometry::bodyFields(OdDbFields& f) {
  f.subclass("AcDbModelerGeometry");
  // Tells text from binary when writing; when reading, the file's number replaces it and decides
  // which helper runs.
  int version = isBinary() ? 2 : 1;
  if (f.dxf()) {
    // Since 2013 binary data stand in a section of their own.
    bool elsewhere = isBinary();
    f.flag(290, elsewhere, 0);
    if (elsewhere) {
      // Only the identifier passes here; the body is neither read nor written by this branch.
      f.text(2, guid_, "");
      return;
    }
    f.int16(70, version);
    lineFields(f, body_);
    return;
  }
  bool empty = body_.isEmpty(), unused = false;
  f.flag(0, empty);
  if (!empty) {
    f.flag(0, unused);
    f.int16(70, version);
    if (version == 1)
      textFields(f, body_);
    else
      binaryFields(f, body_);
  }
  if (f.reading()) return;  // what follows is a picture of the shape, which is made anew
  f.flag(0, unused);
  f.flag(0, unused);
  if (f.since(OdDb::kR2007)) f.constant(0, 0, OdDbFields::kBitInt32);
}

OdResult OdDbModelerGeometry::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  try {
    // Only edges count, so a body that yields none ends in eInvalidExtents.
    for (const OdGeCurve3dPtr& c : OdModelerBody(body_).edges()) e.addExt(c->extents());
  } catch (const OdError& error) {
    return error.code();
  }
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

void OdDb3dSolid::fields(OdDbFields& f) {
  bodyFields(f);
  f.subclass("AcDb3dSolid");
  if (f.since(OdDb::kR2007)) f.ref(350, history_, OdDbFields::kSoftOwner);
}

std::vector<OdModelerMesh> OdDb3dSolid::meshes(int& lostFaces) const {
  try {
    return OdModelerBody(body()).meshes(lostFaces, seenFrom);
  } catch (const OdError&) {
    // An unreadable body looks like one without meshes, and explode() answers eCannotExplodeEntity
    // to both.
    return {};
  }
}

OdResult OdDb3dSolid::explode(std::vector<OdDbEntityPtr>& into) const {
  try {
    int lost = 0;
    const std::vector<OdModelerMesh> all = meshes(lost);
    if (all.empty()) return eCannotExplodeEntity;
    for (const OdModelerMesh& from : all) {
      OdSmartPtr<OdDbPolyFaceMesh> mesh = odNew<OdDbPolyFaceMesh>();
      mesh->setPropertiesFrom(this);
      for (const OdGePoint3d& p : from.points) mesh->points.append(p);
      // appendLoop() stops before the first 0, so a face with 0 as its fourth corner becomes a
      // triangle.
      for (const OdModelerMesh::Face& face : from.faces) mesh->appendLoop(face.corners, 4);
      into.push_back(mesh);
    }
  } catch (const OdError&) {
    return eCannotExplodeEntity;
  }
  return eOk;
}
