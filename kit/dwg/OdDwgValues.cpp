/*
 * Converts chains of result buffers to and from the two binary forms in which DWG files keep data
 * of other programs. The plain form has a two-byte group code before each value and lets the
 * code's type choose the layout; the extended form has one byte, the code less 1000, and a fixed
 * list of codes. Reader and writer of a form mirror each other, so a change to one needs the same
 * change in the other. Small helpers for text, points and bytes serve both. Text is UTF-16 from
 * 2007 on and encoded in a code page before.
 */
#include "kit/dwg/OdDwgValues.h"

#include <QtEndian>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbSymbolTable.h"
#include "kit/runtime/OdCutToFit.h"

namespace {

// Appends at the end without walking the chain; first is set by the first item alone and is what
// the readers return.
struct Chain {
  OdResBufPtr first, last;
  template <class T>
  void add(int code, const T& value) {
    const OdResBufPtr item = OdResBuf::make(code, value);
    last = last ? last->setNext(item) : first = item;
  }
};

// The count is in 16-bit units, so twice as many bytes are taken.
OdString readWide(OdByteReader& in, uint64_t units) {
  const uint8_t* p = in.take(units * 2);
  OdString s(int(units), Qt::Uninitialized);
  // An empty text has nothing to copy, and memcpy must not be given a null pointer even for zero
  // bytes.
  if (units) std::memcpy(s.data(), p, units * 2);
  return s;
}

void writeWide(OdByteWriter& out, const OdString& s) {
  // The count has two bytes, so text beyond 65535 units is cut off.
  const int n = std::min(s.size(), 0xFFFF);
  out.u16(uint16_t(n));
  out.put(s.utf16(), size_t(n) * 2);
}

// The size counts encoded bytes, which may be more than the characters they make.
OdString readNarrow(OdByteReader& in, uint64_t size, OdCodePageId codePage) {
  return odDecode(reinterpret_cast<const char*>(in.take(size)), qsizetype(size), codePage);
}

OdGePoint3d readPoint(OdByteReader& in) {
  OdGePoint3d p;
  // The comma fixes the order of the reads, which as arguments of one call would be open.
  p.x = in.f64(), p.y = in.f64(), p.z = in.f64();
  return p;
}

void writePoint(OdByteWriter& out, const OdGePoint3d& p) {
  out.f64(p.x), out.f64(p.y), out.f64(p.z);
}

OdBinaryData readBytes(OdByteReader& in) {
  const int n = in.u8();
  const uint8_t* p = in.take(uint64_t(n));
  OdBinaryData bytes(n);
  std::copy(p, p + n, bytes.begin());
  return bytes;
}

// One count byte: longer data go into several items.
void writeBytes(OdByteWriter& out, const OdBinaryData& bytes, int from) {
  // With 600 bytes, calls from 0, 255 and 510 write 255, 255 and 90.
  const int n = std::min(bytes.size() - from, 255);
  out.u8(uint8_t(n));
  out.put(bytes.getPtr() + from, size_t(n));
}

}  // namespace

// The reader is passed by value, so the caller's own position doesn't move. An OdError ends the
// reading with a message, and the items completed before it are still returned.
OdResBufPtr odReadDwgValues(OdByteReader in, OdDbDatabase& db, OdDb::DwgVersion version) {
  Chain chain;
  try {
    // A single byte left over can't hold a code and is ignored.
    while (in.left() >= 2) {
      const int code = in.i16();
      switch (OdResBuf::typeOfCode(code)) {
        case OdResBuf::kText:
          if (const uint64_t n = in.u16(); version >= OdDb::kR2007) {
            chain.add(code, readWide(in, n));
          } else {
            // The code page stands between the count and the text, so it must be read first.
            const OdCodePageId codePage = db.codePageFor(in.u8());
            chain.add(code, readNarrow(in, n, codePage));
          }
          break;
        case OdResBuf::kBool:
          chain.add(code, in.u8() != 0);
          break;
        case OdResBuf::kInt8:
          chain.add(code, int(in.i8()));
          break;
        case OdResBuf::kInt16:
          chain.add(code, int(in.i16()));
          break;
        case OdResBuf::kInt32:
          chain.add(code, in.i32());
          break;
        case OdResBuf::kInt64:
          chain.add(code, in.i64());
          break;
        case OdResBuf::kReal:
        case OdResBuf::kAngle:
          chain.add(code, in.f64());
          break;
        case OdResBuf::kPoint:
          chain.add(code, readPoint(in));
          break;
        case OdResBuf::kBinary:
          chain.add(code, readBytes(in));
          break;
        case OdResBuf::kHandle:
          chain.add(code, db.getOdDbObjectId(in.u64(), true));
          break;
        case OdResBuf::kNone:
          // Without a type the length of the value is unknown, so there is no way to step over it
          // to the next item.
          throw OdError(eDwgObjectImproperlyRead);
      }
    }
  } catch (const OdError&) {
    db.messages.push_back("Data that another program keeps in the drawing are cut off");
  }
  return chain.first;
}

std::vector<uint8_t> odWriteDwgValues(const OdResBufPtr& chain, const OdDbDatabase& db,
                                      OdDb::DwgVersion version) {
  OdByteWriter out;
  for (OdResBufPtr item = chain; item; item = item->next()) {
    const int code = item->restype();
    const OdResBuf::Type type = item->type();
    // Skipped before the code is written; a code without a value would shift all that follows.
    if (type == OdResBuf::kNone) continue;
    out.i16(int16_t(code));
    switch (type) {
      case OdResBuf::kText:
        if (version >= OdDb::kR2007) {
          writeWide(out, item->getString());
        } else {
          // Encoded first and then cut, because the count is one of bytes.
          const QByteArray narrow = odEncode(item->getString(), db.codePage()).left(0xFFFF);
          out.u16(uint16_t(narrow.size()));
          out.u8(uint8_t(db.codePage()));
          out.put(narrow.constData(), size_t(narrow.size()));
        }
        break;
      case OdResBuf::kBool:
        out.u8(item->getBool());
        break;
      case OdResBuf::kInt8:
        out.u8(uint8_t(item->getInt()));
        break;
      case OdResBuf::kInt16:
        out.i16(int16_t(item->getInt()));
        break;
      case OdResBuf::kInt32:
        out.i32(item->getInt());
        break;
      case OdResBuf::kInt64:
        out.i64(item->getInt64());
        break;
      case OdResBuf::kReal:
      case OdResBuf::kAngle:
        out.f64(item->getDouble());
        break;
      case OdResBuf::kPoint:
        writePoint(out, item->getPoint3d());
        break;
      case OdResBuf::kBinary: {
        const OdBinaryData bytes = item->getBinary();
        writeBytes(out, bytes, 0);
        // Each further piece is an item of its own with the code repeated: 600 bytes become three
        // items, and reading them gives three, not one. Empty data still make one item with the
        // count 0.
        for (int from = 255; from < bytes.size(); from += 255)
          out.i16(int16_t(code)), writeBytes(out, bytes, from);
        break;
      }
      case OdResBuf::kHandle:
        out.u64(item->getHandle());
        break;
      case OdResBuf::kNone:
        break;
    }
  }
  // A member of a local object is not moved by a plain return, so the move is spelled out to save
  // a copy.
  return std::move(out.bytes);
}

// Handles have their highest byte first here, unlike everywhere else.
OdResBufPtr odReadDwgExtendedData(OdByteReader in, OdDbDatabase& db, OdDb::DwgVersion version) {
  Chain chain;
  while (!in.atEnd()) {
    // A stored byte 5 stands for code 1005. Unlike odReadDwgValues, this function catches nothing:
    // an error goes to the caller, and the items read so far are lost.
    const int code = 1000 + in.u8();
    switch (code) {
      case 1000:
        if (version >= OdDb::kR2007) {
          chain.add(code, readWide(in, in.u16()));
        } else {
          const uint64_t n = in.u8();
          // Here the code page has two bytes, the higher first: 00 1E is read as 0x1E00 and
          // swapped to 30.
          const OdCodePageId codePage = qbswap(quint16(in.u16()));
          chain.add(code, readNarrow(in, n, db.codePageFor(codePage)));
        }
        break;
      case 1002:
        chain.add(code, in.u8() ? "}" : "{");
        break;
      case 1003: {
        // The file refers to the layer by handle, the chain by name. A handle that leads to no
        // record becomes layer 0.
        const auto* layer =
            db.getOdDbObjectId(qbswap(quint64(in.u64()))).get<OdDbSymbolTableRecord>();
        chain.add(code, layer ? layer->getName() : OdString("0"));
        break;
      }
      case 1004:
        chain.add(code, readBytes(in));
        break;
      case 1005:
        chain.add(code, db.getOdDbObjectId(qbswap(quint64(in.u64())), true));
        break;
      case 1010:
      case 1011:
      case 1012:
      case 1013:
        chain.add(code, readPoint(in));
        break;
      case 1040:
      case 1041:
      case 1042:
        chain.add(code, in.f64());
        break;
      case 1070:
        chain.add(code, int(in.i16()));
        break;
      case 1071:
        chain.add(code, in.i32());
        break;
      default:
        throw OdError(eDwgObjectImproperlyRead);
    }
  }
  return chain.first;
}

std::vector<uint8_t> odWriteDwgExtendedData(const OdResBufPtr& chain, const OdDbDatabase& db,
                                            OdDb::DwgVersion version) {
  OdByteWriter out;
  for (OdResBufPtr item = chain; item; item = item->next()) {
    const int code = item->restype();
    out.u8(uint8_t(code - 1000));
    switch (code) {
      case 1000:
        if (version >= OdDb::kR2007) {
          writeWide(out, item->getString());
        } else {
          const QByteArray narrow =
              odEncode(odCutToFit(item->getString(), db.codePage(), 255), db.codePage());
          out.u8(uint8_t(narrow.size()));
          out.u8(uint8_t(db.codePage() >> 8)), out.u8(uint8_t(db.codePage()));
          out.put(narrow.constData(), size_t(narrow.size()));
        }
        break;
      case 1002:
        // Any text other than a closing brace is written as an opening one.
        out.u8(item->getString() == "}");
        break;
      case 1003: {
        const OdDbObjectId layer = db.table(OdDbFields::kLayers)->getAt(item->getString());
        // A name that the layer table doesn't have falls back to the handle of layer 0, as in
        // reading.
        out.u64(qbswap(quint64((layer.isNull() ? db.getLayerZeroId() : layer).handle())));
        break;
      }
      case 1004: {
        const OdBinaryData bytes = item->getBinary();
        writeBytes(out, bytes, 0);
        // The 4 is the code 1004 less 1000, repeated before each further piece.
        for (int from = 255; from < bytes.size(); from += 255)
          out.u8(4), writeBytes(out, bytes, from);
        break;
      }
      case 1005:
        out.u64(qbswap(quint64(item->getHandle())));
        break;
      case 1010:
      case 1011:
      case 1012:
      case 1013:
        writePoint(out, item->getPoint3d());
        break;
      case 1040:
      case 1041:
      case 1042:
        out.f64(item->getDouble());
        break;
      case 1070:
        out.i16(int16_t(item->getInt()));
        break;
      case 1071:
        out.i32(item->getInt());
        break;
      default:
        // Takes back the code byte written above, so that the item leaves no trace and the next
        // one starts in the right place.
        out.bytes.pop_back();  // no item of extended data
    }
  }
  return std::move(out.bytes);
}
