// Entities that show or hold something else: images, viewports, solids and regions.
#include <QDebug>
#include <set>

#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbOle2Frame.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbViewport.h"
#include "kit/graphics/OdGiRasterImage.h"
#include "kit/graphics/OdPictureFile.h"
#include "kit/modeler/OdModelerBody.h"
#include "plugin/RDwgOwnProperty.h"
#include "plugin/entities/RDwgEmbeddedPicture.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

// The usual boundary is the image's own edge.
bool isCut(const OdDbRasterImage& image) {
  if (!image.isClipped()) return false;
  const OdGePoint2dArray& boundary = image.clipBoundary();
  // Two points are opposite corners of a rectangle, three or more are a polygon and always count
  // as a cut, and none or one count as no cut.
  if (boundary.size() != 2) return boundary.size() > 2;
  const OdGeVector2d shown = boundary[1] - boundary[0];
  // The corners may come in either order, hence the absolute values. One pixel is allowed for:
  // with an image 640 pixels wide, a boundary from -0.5 to 638.5 spans 639 and is no cut, while
  // one that spans 600 is.
  return std::fabs(shown.x) < image.imageSize().x - 1 ||
         std::fabs(shown.y) < image.imageSize().y - 1;
}

bool isMissing(const OdDbRasterImageDef& definition) {
  // The file is searched for and then really loaded, so one that is there but can't be read as a
  // picture counts as missing too.
  const OdString file = RDwgServices::init()->findFile(definition.sourceFileName(), nullptr,
                                                       RDwgServices::kEmbeddedImageFile);
  return odNew<OdRxRasterServices>()->loadRasterImage(file).isNull();
}

struct RDwgImageImporter {
  static void import(RDwgImporter& importer, const OdDbRasterImage& image) {
    const auto* definition = image.imageDefId().get<OdDbRasterImageDef>();
    // The name of the file stands in the definition, so without one there is nothing to refer to.
    if (!definition) return rdwgDrop(importer, image);
    const OdGePoint2d size = image.imageSize();
    // Written as a negation so that a size that is no number is turned away as well. The divisions
    // by the size below rely on this.
    if (!(size.x >= 1 && size.y >= 1))
      return importer.noteDropped("%n picture(|s) without pixels NOT imported");
    OdGePoint3d origin;
    OdGeVector3d u, v;
    image.getOrientation(origin, u, v);
    // The source gives vectors along the whole edges, while the host wants the step from one pixel
    // to the next: an edge of 200 units with 400 pixels becomes 0.5.
    RImageData data(RDwgServices::toQString(definition->sourceFileName()),
                    importer.toRVector(origin), importer.toRVector(u / size.x),
                    importer.toRVector(v / size.y), image.brightness(), image.contrast(),
                    image.fade());
    // The size is kept as a floating point number and may exceed what an int holds; the limit
    // keeps the conversion defined.
    data.setPixelSize(QSize(int(std::min(size.x, 1e9)), int(std::min(size.y, 1e9))));
    rdwgAddEntity<RImageEntity>(importer, image, std::move(data));
    // Asked after the entity is added, so a missing file costs only a note and the place in the
    // drawing remains.
    if (isMissing(*definition))
      importer.noteDropped(
          "%N picture(|s) (is|are) missing or can't be read, only the place(|s) (is|are) kept",
          odDbFileInWords(definition->sourceFileName()));
    // The boundary is not passed on to the host's image, which therefore shows the parts that were
    // cut away.
    if (isCut(image)) importer.noteDropped("%n clipped picture(|s) arrive(s|) whole");
  }
};

// The host sees the model from above, with its Y axis up. Of another view it shows what lies in the
// middle, which files state in the view's own axes.
void takeOtherView(RDwgImporter& importer, const OdDbViewport& viewport, RViewportData& data) {
  constexpr double kNegligible = 1e-6;
  // The columns of this matrix tell where the axes of the model end up on paper. A view from above
  // with Y up keeps X pointing right, and its Z axis shrinks to a point.
  const OdGeMatrix3d toPaper = viewport.modelToPaper();
  const OdGeVector3d x = toPaper.axis(0), z = toPaper.axis(2);
  // The axes carry the scale of the view, so the tolerance has to grow and shrink with it: at a
  // scale of 0.01 it is 1e-8.
  const double most = kNegligible * toPaper.scale();
  OdGeMatrix3d toModel;
  // The sign of x.x matters, as a view turned by half a circle has no Y part either. For a usual
  // view, and for a matrix without an inverse, the centre that import() has set stays as it is.
  if ((x.x > 0 && std::fabs(x.y) <= most && z.convert2d().length() <= most) ||
      !toPaper.inverse(toModel))
    return;
  // The middle of the frame is taken back from paper into the model and then measured from the
  // target, since the host adds up the two. If it comes back as (120, 50) and the target is (100,
  // 50), the centre becomes (20, 0).
  const OdGeVector3d middle = toModel * viewport.centerPoint() - viewport.viewTarget();
  data.viewCenter = importer.toRVector(middle.convert2d());
  importer.noteDropped("turned or tilted view on a sheet arrives as seen from above");
}

struct RDwgViewportImporter {
  static void import(RDwgImporter& importer, const OdDbViewport& viewport) {
    if (importer.isOverallViewport(viewport.handle())) return;  // the sheet itself
    RViewportData data(&importer.getDocument());
    data.viewportNumber = viewport.number();
    data.center = importer.toRVector(viewport.centerPoint());
    data.width = viewport.width();
    data.height = viewport.height();
    data.scale = viewport.customScale();
    data.viewCenter = importer.toRVector(viewport.viewCenter());
    data.viewTarget = importer.toRVector(viewport.viewTarget());
    // Has to follow the lines above, because it replaces viewCenter for a turned or tilted view
    // and leaves it alone otherwise.
    takeOtherView(importer, viewport, data);
    // The cast gives null when there is no host viewport to take or it is of another class; then a
    // new entity is made. Both ways go on through importCommon().
    auto entity = importer.takeHostViewport().dynamicCast<RViewportEntity>();
    if (entity)
      entity->setData(data);
    else
      entity = QSharedPointer<RViewportEntity>::create(&importer.getDocument(), data);
    // The hidden state is set after this call, so the viewport's own switch has the last word on
    // it.
    importer.importCommon(viewport, entity);
    // Whether the entity can be seen only tells of its frame.
    entity->getData().setHidden(!viewport.isOn());
    // A frozen layer that can't be seen anyway makes no difference and is passed over. One note is
    // made for a viewport, however many such layers it has.
    if (std::any_of(viewport.frozenLayers.begin(), viewport.frozenLayers.end(),
                    [&](OdDbObjectId layer) { return importer.isSeen(layer); }))
      importer.noteDropped("%n view(|s) on (a sheet|sheets) show(s|) layers that are hidden there");
    rdwgFoldProperty(*entity, importer.getAppId(), "rotation", [&](const QString& value) {
      const double angle = value.toDouble();  // 0 for what is no number
      // The result tells whether the value was used. An angle within the tolerance, or a text that
      // is no number, leaves the rotation untouched and returns false.
      const bool isTurned = std::fabs(angle) >= KV::PointTolerance;
      if (isTurned) entity->getData().rotation = angle;
      return isTurned;
    });
  }
};

// The edges that are shown of its faces, each once.
struct RDwg3dSolidImporter {
  static void import(RDwgImporter& importer, const OdDb3dSolid& solid) {
    int lostFaces = 0;
    // Fills lostFaces as well, so it must run before the count is read. Faces can be lost while
    // others still arrive.
    const std::vector<OdModelerMesh> meshes = solid.meshes(lostFaces);
    if (meshes.empty()) {
      qWarning() << "3dSolid NOT exploded";
      return importer.noteDropped("%n solid(|s) NOT imported: the bod(y|ies) can't be read");
    }
    // Called once for each lost face, so that the note counts faces and not solids.
    for (int i = 0; i < lostFaces; ++i) importer.noteDropped("%n face(|s) of solids NOT imported");

    // This must stay a named object: it lasts until the end of import() and so covers all lines
    // below. A temporary would be gone before the first one.
    const RDwgImporter::WithoutXData linesHaveNone(importer);
    for (const OdModelerMesh& mesh : meshes) {
      // Corner numbers count within one mesh, so the set starts empty for each: the pair 1 and 2
      // means another edge in the next mesh.
      std::set<std::pair<int, int>> drawn;
      for (const OdModelerMesh::Face& face : mesh.faces)
        for (int i = 0; i < (face.corners[3] ? 3 : 2); ++i) {
          // A negative number hides the edge that starts at that corner. For the corner where the
          // edge ends the sign speaks of the next edge, so it is removed.
          const int from = face.corners[i], to = std::abs(face.corners[i + 1]);
          // The smaller number goes first in the pair, so an edge that one face runs from 3 to 7
          // and its neighbour from 7 to 3 is drawn once. A hidden edge is not entered, and a
          // neighbour that shows it can still draw it.
          if (from < 0 || !drawn.insert(std::minmax(from, to)).second) continue;
          // Corners are numbered from 1, points from 0.
          rdwgAddEntity<RLineEntity>(importer, solid,
                                     RLineData(importer.toRVector(mesh.points[size_t(from - 1)]),
                                               importer.toRVector(mesh.points[size_t(to - 1)])));
        }
    }
  }
};

struct RDwgRegionImporter {
  static void import(RDwgImporter& importer, const OdDbRegion& region) {
    std::vector<OdDbEntityPtr> pieces;
    // A region that breaks up into nothing is treated like one that fails, so that it is reported
    // and doesn't vanish silently.
    if (region.explode(pieces) != eOk || pieces.empty()) return rdwgDrop(importer, region);
    for (const OdDbEntityPtr& piece : pieces) importer.importSubEntity(*piece, region);
  }
};

// Documents arrive as the picture that they carry, else as their frame.
struct RDwgOle2FrameImporter {
  static void import(RDwgImporter& importer, const OdDbOle2Frame& frame) {
    const QImage picture = rdwgEmbeddedPicture(frame.compoundDocument);
    // The name stays empty both when there is no picture and when its file can't be written, so
    // either case leads to the frame below.
    const QString file = picture.isNull()
                             ? QString()
                             : odWritePictureFile(picture, RDwgServices::init()->pictureFolder());
    if (!file.isEmpty()) return addPicture(importer, frame, file, picture.size());
    importer.noteDropped("%n embedded document(|s) NOT imported: only the frame arrives");
    const OdDbOle2Frame::Rectangle& r = frame.position;
    // The first corner is repeated at the end to close the outline.
    const OdGePolyline3d outline(
        OdGePoint3dArray{r.lowerLeft, r.lowerRight, r.upperRight, r.upperLeft, r.lowerLeft});
    if (const OdDbEntityPtr line = odDbCurveOf(outline)) importer.importSubEntity(*line, frame);
  }

 private:
  static void addPicture(RDwgImporter& importer, const OdDbOle2Frame& frame, const QString& file,
                         const QSize& size) {
    constexpr int kUsualLight = 50;  // of brightness and contrast
    const OdDbOle2Frame::Rectangle& r = frame.position;
    // The frame gives the place and the picture gives the pixels, so the steps come from dividing
    // one by the other: a frame 100 units wide with 400 pixels makes 0.25. A picture that isn't
    // null has at least one pixel each way, so neither division is by zero.
    RImageData data(file, importer.toRVector(r.lowerLeft),
                    importer.toRVector((r.lowerRight - r.lowerLeft) / size.width()),
                    importer.toRVector((r.upperLeft - r.lowerLeft) / size.height()), kUsualLight,
                    kUsualLight, 0);
    data.setPixelSize(size);
    rdwgAddEntity<RImageEntity>(importer, frame, std::move(data));
  }
};

// The host has no multilines. Those of a design are too often what it is about to be left out.
struct RDwgMlineImporter {
  static void import(RDwgImporter& importer, const OdDbMline& mline) {
    std::vector<OdDbEntityPtr> pieces;
    if (mline.explode(pieces) != eOk) return rdwgDrop(importer, mline);
    for (const OdDbEntityPtr& piece : pieces) importer.importSubEntity(*piece, mline);
  }
};

}  // namespace

// Each entry ties a class of the drawing database to the struct whose static import() takes its
// objects.
RDwgEntityImportList rdwgObjectImports() {
  return {rdwgEntityImport<OdDbRasterImage, RDwgImageImporter>(),
          rdwgEntityImport<OdDbOle2Frame, RDwgOle2FrameImporter>(),
          rdwgEntityImport<OdDbViewport, RDwgViewportImporter>(),
          rdwgEntityImport<OdDb3dSolid, RDwg3dSolidImporter>(),
          rdwgEntityImport<OdDbRegion, RDwgRegionImporter>()};
}

// Kept as a list of its own, so that a caller can take multilines or leave them without touching
// the other kinds.
RDwgEntityImportList rdwgDesignImports() {
  return {rdwgEntityImport<OdDbMline, RDwgMlineImporter>()};
}
