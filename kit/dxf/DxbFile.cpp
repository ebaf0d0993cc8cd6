// DXB: a short binary list of flat geometry. What it can't hold is taken apart into what it can;
// texts have no place in it.
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbSimplifier.h"
#include "kit/database/OdDbSolid.h"
#include "kit/dxf/DxfFile.h"
#include "kit/runtime/OdBytes.h"

namespace {

// The length is given because the mark ends in a zero byte, at which a plain literal would stop:
// 15 characters of text, then CR, LF, 0x1A and 0 make 19.
constexpr std::string_view kMark("AutoCAD DXB 1.0\r\n\x1a\0", 19);

// The values are the bytes in the file. As the underlying type is uint8_t, a byte that isn't
// listed can still be cast to Item; readItem then matches no case.
enum Item : uint8_t {
  kEnd = 0,
  kLine = 1,
  kPoint = 2,
  kCircle = 3,
  kArc = 8,
  kTrace = 9,
  kSolid = 11,
  kSequenceEnd = 17,
  kPolyline = 19,
  kVertex = 20,
  k3dLine = 21,
  k3dFace = 22,
  kScaleFactor = 128,
  kNewLayer = 129,
  kLineExtension = 130,
  kTraceExtension = 131,
  kBlockBase = 132,
  kBulge = 133,
  kWidth = 134,
  kNumberMode = 135,
  kNewColor = 136,
  k3dLineExtension = 137
};

// Reads item after item, with state that carries over: number mode, scale, layer and colour hold
// for what follows, and extensions, bulges and widths refer to the line, area or vertex before
// them. Items must therefore be read strictly in order.
class DxbReader {
 public:
  DxbReader(OdDbDatabase& db, OdByteReader in) : db_(db), in_(in) {}

  void read() {
    // The mark isn't compared again; the format test in dxbInitialize does that.
    in_.skip(kMark.size());
    db_.initialize(OdDbDatabase::kEnglish);  // the usual one has millimetres
    space_ = db_.getModelSpaceId().get<OdDbBlockTableRecord>();
    layer_ = db_.getLayerZeroId();
    // Reading past the end raises an OdError. What was added to model space by then stays, and the
    // drawing is kept with a message.
    try {
      while (!in_.atEnd())
        if (const Item item = Item(in_.u8()); item == kEnd || !readItem(item)) break;
    } catch (const OdError&) {
      db_.messages.push_back(
          QStringLiteral("The file ends in the middle; what came before is here"));
    }
  }

 private:
  // In whole mode 250 at a scale of 0.01 gives 2.5. In real mode the scale has no effect.
  double number() { return isReal_ ? in_.f64() : in_.i16() * scale_; }
  // Millionths of a degree, or degrees.
  double angle() { return (isReal_ ? in_.f64() : in_.i32() / 1e6) * (kPi / 180); }
  // Declarations and braced lists are evaluated from left to right, so x, y and z are read in file
  // order. A flat point reads only two numbers; asking for a third would put every later item out
  // of step.
  OdGePoint3d point(bool flat = true) {
    const double x = number(), y = number();
    return {x, y, flat ? 0 : number()};
  }

  // The entity joins model space with the current layer and colour before its geometry is set, so
  // callers fill in one that is already in the database.
  template <class T>
  OdSmartPtr<T> add() {
    OdSmartPtr<T> e = odNew<T>();
    e->setLayer(layer_);
    e->setColor(color_);
    space_->appendOdDbEntity(e);
    return e;
  }
  void addLine(const OdGePoint3d& from, const OdGePoint3d& to) {
    const auto line = add<OdDbLine>();
    line->setStartPoint(from);
    line->setEndPoint(to);
    // Kept for the extension items, which start where the last line ended, be it flat or not.
    lineEnd_ = to;
  }
  // With goesOn the first two corners are the last two of the area before. After a trace P0, P1,
  // P2, P3, an extension that holds P4 and P5 gives P2, P3, P4, P5.
  template <class T>
  void addArea(bool goesOn) {
    const auto area = add<T>();
    for (int i = 0; i < 4; ++i) {
      const OdGePoint3d p = goesOn && i < 2 ? areaEnd_[i] : point();
      area->setPointAt(i, p);
      if (i >= 2) nextAreaEnd_[i - 2] = p;
    }
    std::copy(nextAreaEnd_, nextAreaEnd_ + 2, areaEnd_);
  }

  // Returns false to stop the reading. An item has no length in the file, so one that isn't known
  // can't be skipped.
  bool readItem(Item item) {
    switch (item) {
      case kLine:
      case k3dLine: {
        // Read in a statement of its own: the order in which arguments are evaluated is
        // unspecified, and two reads in one call could swap the ends.
        const OdGePoint3d from = point(item == kLine);
        addLine(from, point(item == kLine));
        return true;
      }
      case kLineExtension:
      case k3dLineExtension:
        // The copy keeps the start apart from lineEnd_, which addLine overwrites while it holds
        // its arguments by reference.
        addLine(OdGePoint3d(lineEnd_), point(item == kLineExtension));
        return true;
      case kPoint:
        add<OdDbPoint>()->setPosition(point());
        return true;
      case kCircle: {
        const auto circle = add<OdDbCircle>();
        circle->setCenter(point());
        circle->setRadius(number());
        return true;
      }
      case kArc: {
        const auto arc = add<OdDbArc>();
        arc->setCenter(point());
        arc->setRadius(number());
        arc->setStartAngle(angle());
        arc->setEndAngle(angle());
        return true;
      }
      case kTrace:
      case kTraceExtension:
        addArea<OdDbTrace>(item == kTraceExtension);
        return true;
      case kSolid:
        addArea<OdDbSolid>(false);
        return true;
      case k3dFace: {
        const auto face = add<OdDbFace>();
        for (int i = 0; i < 4; ++i) face->setVertexAt(i, point(false));
        return true;
      }
      case kPolyline:
        polyline_ = add<OdDb2dPolyline>();
        polyline_->setClosed(in_.i16() != 0);
        // No vertex yet: a bulge or width that comes before the first one is read but not applied.
        vertex_ = nullptr;
        return true;
      case kVertex:
        if (!polyline_) return false;
        vertex_ = odNew<OdDb2dVertex>();
        vertex_->setLayer(layer_);
        vertex_->setPosition(point());
        polyline_->appendVertex(vertex_);
        return true;
      case kBulge: {
        // In whole mode 65536 stands for a bulge of 1, a half circle, and 32768 for 0.5. The value
        // is read even if there is no vertex, so that the next item is found.
        const double bulge = isReal_ ? in_.f64() : in_.i32() / 65536.0;
        if (vertex_) vertex_->setBulge(bulge);
        return true;
      }
      case kWidth: {
        const double start = number(), end = number();
        if (vertex_) vertex_->setStartWidth(start), vertex_->setEndWidth(end);
        return true;
      }
      case kSequenceEnd:
        polyline_ = nullptr;
        return true;
      case kScaleFactor:
        // A real number in either mode. It acts only on whole numbers read from here on.
        scale_ = in_.f64();
        return true;
      case kNewLayer: {
        // The name ends at a zero byte, which is read but not kept. An empty name means layer 0.
        QByteArray name;
        while (const uint8_t c = in_.u8()) name += char(c);
        if (name.isEmpty()) name = "0";
        layer_ = db_.recordNamed(OdDbFields::kLayers,
                                 odDecode(name.constData(), name.size(), db_.codePage()));
        return true;
      }
      case kBlockBase:
        space_->setOrigin(point());
        return true;
      case kNumberMode:
        // Always a 16-bit number, whatever mode was in force before, as are the colour and the
        // closed flag.
        isReal_ = in_.i16() != 0;
        return true;
      case kNewColor:
        color_ = OdCmColor::index(in_.i16());
        return true;
      case kEnd:
        // read stops at kEnd before calling here; the case only completes the list. Bytes without
        // a case come to the message below.
        break;
    }
    db_.messages.push_back(
        QStringLiteral("The file goes on with something unknown; what came before is here"));
    return false;
  }

  OdDbDatabase& db_;
  OdByteReader in_;
  OdDbBlockTableRecord* space_ = nullptr;
  bool isReal_ = false;  // numbers are else whole multiples of the scale
  double scale_ = 1;
  OdDbObjectId layer_;
  OdCmColor color_;
  OdGePoint3d lineEnd_, areaEnd_[2], nextAreaEnd_[2];
  OdSmartPtr<OdDb2dPolyline> polyline_;
  OdSmartPtr<OdDb2dVertex> vertex_;
};

// Collects the whole file in out_ and hands it to the stream at the end. Layer and colour are
// written only when they change, which relies on the reader carrying them over from item to item.
class DxbWriter {
 public:
  DxbWriter(OdDbDatabase& db, OdStreamBuf* stream) : db_(db), stream_(stream) {}

  void write() {
    out_.put(kMark.data(), kMark.size());
    // Real numbers are chosen before anything else, so no scale is needed and coordinates keep
    // their full precision.
    item(kNumberMode);
    out_.i16(1);
    // The simplifier gets the same test that decides below whether an entity goes out whole, so
    // that it aims at pieces writeEntity can write.
    OdDbSimplifier simplify([](const OdDbEntity& e) { return holds(e); });
    db_.getModelSpaceId().get<OdDbBlockTableRecord>()->forEachEntity([&](const OdDbEntity& e) {
      if (holds(e)) return writeEntity(e);
      for (const OdDbEntityPtr& piece : simplify(e)) writeEntity(*piece);
    });
    item(kEnd);
    simplify.report(db_);
    stream_->putBytes(out_.bytes.data(), out_.bytes.size());
  }

 private:
  // Flat means normal to Z and at height zero, within kGeTol. A circle at z = 5 isn't flat, and
  // neither is an entity whose extents can't be found.
  static bool isFlat(const OdDbEntity& e) {
    OdGeExtents3d box;
    const auto isZero = [](double z) { return std::fabs(z) <= kGeTol; };
    return e.normal() == OdGeVector3d::kZAxis && e.getGeomExtents(box) == eOk &&
           isZero(box.min.z) && isZero(box.max.z);
  }
  static bool holds(const OdDbEntity& e) {
    // Lines and faces have items with a z, so they fit at any height. The other types below fit
    // only if flat. The exact class is compared, so that derived classes don't slip through.
    if (e.isA() == OdDbLine::rxClass() || e.isA() == OdDbFace::rxClass()) return true;
    for (const OdRxClass* type :
         {OdDbPoint::rxClass(), OdDbCircle::rxClass(), OdDbArc::rxClass(), OdDbSolid::rxClass(),
          OdDbTrace::rxClass(), OdDb2dPolyline::rxClass()})
      if (e.isA() == type) return isFlat(e);
    return false;
  }

  void item(Item i) { out_.u8(i); }
  // Drops z, which is right only for entities that passed isFlat; lines and faces write their z
  // themselves.
  void point(const OdGePoint3d& p) { out_.f64(p.x), out_.f64(p.y); }
  void area(const OdDbSolid& area) {
    for (int i = 0; i < 4; ++i) point(area.getPointAt(i));
  }

  void writeEntity(const OdDbEntity& e) {
    // Pieces that are in no database know no usual layer.
    const OdDbObjectId layer = e.layerId() ? e.layerId() : db_.getLayerZeroId();
    // layer_ starts null, so the first entity always writes its layer.
    if (layer != layer_) {
      layer_ = layer;
      item(kNewLayer);
      const QByteArray name =
          odEncode(layer.get<OdDbSymbolTableRecord>()->getName(), db_.codePage());
      // One byte more than the name takes in the zero that QByteArray keeps behind its data:
      // "Walls" goes out as 6 bytes. The reader needs that zero to find the end.
      out_.put(name.constData(), size_t(name.size()) + 1);
    }
    if (const int color = e.color().colorIndex(); color != color_) {
      color_ = color;
      item(kNewColor);
      out_.i16(int16_t(color));
    }
    if (auto* line = dynamic_cast<const OdDbLine*>(&e)) {
      // Compared with exactly 0, without a tolerance, so even a tiny height is kept by writing the
      // line with z.
      const bool flat = line->startPoint().z == 0 && line->endPoint().z == 0;
      item(flat ? kLine : k3dLine);
      for (const OdGePoint3d& p : {line->startPoint(), line->endPoint()}) {
        point(p);
        if (!flat) out_.f64(p.z);
      }
    } else if (auto* p = dynamic_cast<const OdDbPoint*>(&e)) {
      item(kPoint);
      point(p->position());
    } else if (auto* circle = dynamic_cast<const OdDbCircle*>(&e)) {
      // An arc also passes the cast to OdDbCircle, so both come here and share centre and radius.
      // Only an arc adds its angles, in degrees: pi / 2 is written as 90.
      auto* arc = dynamic_cast<const OdDbArc*>(&e);
      item(arc ? kArc : kCircle);
      point(circle->center());
      out_.f64(circle->radius());
      if (arc)
        for (double a : {arc->startAngle(), arc->endAngle()}) out_.f64(a * 180 / kPi);
    } else if (auto* solid = dynamic_cast<const OdDbSolid*>(&e)) {
      // Traces are caught by the cast to OdDbSolid too, so the exact class has to pick the item.
      item(e.isA() == OdDbTrace::rxClass() ? kTrace : kSolid);
      area(*solid);
    } else if (auto* face = dynamic_cast<const OdDbFace*>(&e)) {
      item(k3dFace);
      for (int i = 0; i < 4; ++i) point(face->getVertexAt(i)), out_.f64(face->getVertexAt(i).z);
    } else if (auto* polyline = dynamic_cast<const OdDb2dPolyline*>(&e)) {
      item(kPolyline);
      out_.i16(polyline->isClosed());
      polyline->forEachVertex<OdDb2dVertex>([&](const OdDb2dVertex& v) {
        // Control points only shape a curve and don't lie on it, so they are left out.
        if (v.isControlPoint()) return;
        item(kVertex);
        point(v.position());
        // Width and bulge must come right after their vertex, since the reader gives them to the
        // last one read. Zeros are left out.
        if (v.startWidth() != 0 || v.endWidth() != 0) {
          item(kWidth);
          out_.f64(v.startWidth()), out_.f64(v.endWidth());
        }
        if (v.bulge() != 0) {
          item(kBulge);
          out_.f64(v.bulge());
        }
      });
      item(kSequenceEnd);
    }
  }

  OdDbDatabase& db_;
  OdStreamBuf* stream_;
  OdByteWriter out_;
  OdDbObjectId layer_;
  // No colour item is written until an entity has an index other than this one.
  int color_ = 256;
};

}  // namespace

void dxbInitialize() {
  // The release and the thumbnail flag are left unnamed in the writer's callback: they make no
  // difference to a DXB file.
  odDbAddFileFormat({OdDb::kDxb,
                     [](OdByteReader start) {
                       // The size is tested first, so that a shorter file isn't read beyond its
                       // end.
                       return start.size() >= kMark.size() &&
                              std::string_view(reinterpret_cast<const char*>(start.data()),
                                               kMark.size()) == kMark;
                     },
                     [](OdDbDatabase& db, OdStreamBuf* stream, bool) {
                       const std::vector<uint8_t> bytes = stream->readAll();
                       DxbReader(db, OdByteReader(bytes)).read();
                     },
                     [](OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion, bool) {
                       DxbWriter(db, stream).write();
                     }});
}
