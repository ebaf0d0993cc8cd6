// Dimensions and leaders. The host draws them itself.
#include <QDebug>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>

#include "host/document/RBlock.h"
#include "host/entities/RDimensionEntity.h"
#include "host/entities/RTextEntity.h"
#include "host/shapes/RMath.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbDimensionText.h"
#include "kit/database/OdDbDimensionUse.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMText.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

// Model space has a layout as well, so it is ruled out by name. The answer depends on the block
// that is being filled at the moment, and for an unknown block it is no.
bool isOnSheet(const RDwgImporter& importer) {
  const RBlock* block = importer.getDocument().queryBlockDirect(importer.getCurrentBlockId());
  return block && block->getLayoutId() != RObject::INVALID_ID && !block->isModelSpace();
}

bool isSameMeasure(double a, double b) {
  constexpr double kNegligible = 1e-6;
  // Relative to the second value: 1000.0005 and 1000 are the same, 0.0005 and 0.001 are not. If
  // the second is 0, the first has to be exactly 0.
  return std::fabs(a - b) <= kNegligible * std::fabs(b);
}

// A negative factor holds on sheets only. What was drawn on one may be a block by now: there the
// length tells that its program measured.
double linearFactorOf(const RDwgImporter& importer, const OdDbDimension& dimension, double own) {
  const double factor = std::fabs(own);
  // With a factor of -2 and a length of 50, a stored value of 100 tells that the factor was used,
  // and 2 is returned. With a stored 50 it was not, and the result is 1. In model space itself
  // this isn't asked.
  const auto isFromSheet = [&] {
    return importer.getCurrentBlockId() != importer.getDocument().getModelSpaceBlockId() &&
           isSameMeasure(dimension.savedMeasurement(), factor * dimension.measurement());
  };
  return own >= 0 || isOnSheet(importer) || isFromSheet() ? factor : 1;
}

// The host has one colour for a dimension; the style may have one for each of its parts.
OdCmColor colorOf(const OdDbDimension& dimension) {
  const OdDbDimVars style = dimension.dimVars();
  // One colour for lines, extension lines and text can be kept. If they differ, or are all taken
  // from the block, the colour of the dimension itself stands for them.
  const bool isOne = style.DIMCLRD == style.DIMCLRE && style.DIMCLRD == style.DIMCLRT;
  return isOne && !style.DIMCLRD.isByBlock() ? style.DIMCLRD : dimension.color();
}

// The sign before the value, as the host has it too.
const char* signOf(const OdDbDimension& dimension) {
  return dimension.isKindOf(OdDbRadialDimension::rxClass())      ? "R"
         : dimension.isKindOf(OdDbDiametricDimension::rxClass()) ? "%%c"
                                                                 : "";
}

// The host has one set of settings for all dimensions. What one of them has of its own to say
// besides the value goes into its label.
QString labelOf(const RDwgImporter& importer, const OdDbDimension& dimension,
                const RDimensionData& data, const QString& typed, const OdDbDimVars& own) {
  // Finds the shortest label with which the host shows what the dimension showed. That is an empty
  // one if the host's settings give the same, one with <> if just words or tolerances are special,
  // and the finished text if the host would write another number.
  const bool isAngle = odDbMeasuresAngle(dimension);
  const double measured = dimension.measurement();
  const QString sign = signOf(dimension);
  const auto textOf = [&](const QString& words, const OdDbDimVars& vars) -> QString {
    return isAngle ? odDbAngleText(words, measured, vars)
                   : odDbLengthText(words, measured, sign, vars);
  };
  // Begins as a copy of the dimension's own settings and then takes those the host has for the
  // whole document. What isn't taken below is equal in both and can't make a difference when they
  // are compared.
  OdDbDimVars usual = own;
  const auto take = [&](auto& value, KV::KnownVariable variable) {
    using T = std::decay_t<decltype(value)>;
    // A variable that the document lacks gives the default value of its type, such as 0 or an
    // empty text.
    value = importer.getDocument().getKnownVariable(variable).template value<T>();
  };
  take(usual.DIMLUNIT, KV::DIMLUNIT);
  take(usual.DIMDEC, KV::DIMDEC);
  take(usual.DIMRND, KV::DIMRND);
  take(usual.DIMPOST, KV::DIMPOST);
  take(usual.DIMAUNIT, KV::DIMAUNIT);
  take(usual.DIMADEC, KV::DIMADEC);
  take(usual.DIMALT, KV::DIMALT);
  take(usual.DIMALTF, KV::DIMALTF);
  take(usual.DIMALTD, KV::DIMALTD);
  take(usual.DIMALTU, KV::DIMALTU);
  take(usual.DIMALTRND, KV::DIMALTRND);
  take(usual.DIMAPOST, KV::DIMAPOST);

  QString label = odDbWithStyleWords(typed, own, isAngle);
  // The host puts this sign before the value itself; left in, a radius would read "RR5".
  if (!sign.isEmpty()) label.replace(sign + "<>", "<>");
  // True for a radius with "r=<>", where words stand before the value that aren't the host's sign.
  // "R<>" and "<> mm" are no such case.
  const bool hasOtherSign =
      !sign.isEmpty() && own.DIMPOST.indexOf("<>") > 0 && !own.DIMPOST.startsWith(sign + "<>");
  // Without the zeros at their end, and with fractions as decimals: 3/4 and 0.750 are one number.
  const auto numbersIn = [&](OdDbDimVars vars) {
    enum { kDecimal = 2, kEngineering, kArchitectural, kFractional };
    constexpr int kNoTrailingZeros = 8, kNoTrailingZerosOfAngles = 2;
    static const QRegularExpression emptyParts("(?<!\\d)0['\"]");  // of 45%%d0'0"
    if (vars.DIMLUNIT == kArchitectural || vars.DIMLUNIT == kFractional) {
      // Fractions are rounded to powers of one half: four places mean sixteenths. Such a number
      // needs just as many decimals, as 1/16 = 0.0625 shows, so DIMDEC can stay when the format
      // changes to decimals.
      vars.DIMRND = std::max(vars.DIMRND, std::pow(2, -vars.DIMDEC));
      vars.DIMLUNIT = vars.DIMLUNIT == kArchitectural ? kEngineering : kDecimal;
    }
    vars.DIMZIN = vars.DIMALTZ = kNoTrailingZeros;
    vars.DIMAZIN = kNoTrailingZerosOfAngles;
    // The label already holds the words around the value, and here the main number alone is
    // compared.
    vars.DIMPOST = QString();
    vars.DIMALT = false;
    // Takes minutes and seconds, or feet and inches, that are zero out of the text. The digit
    // before is checked so that 10' doesn't lose its end.
    return textOf(label, vars).remove(emptyParts);
  };
  // The numbers themselves, where the host would write others. It measures what is seen from above
  // and along the axes.
  const bool isMeasuredAlike = isSameMeasure(data.getMeasuredValue(), measured);
  if (!isMeasuredAlike || own.DIMLIM || hasOtherSign || numbersIn(own) != numbersIn(usual))
    return textOf(typed, own);
  // The tolerance follows the value directly, before any words that come after it.
  label.replace("<>", "<>" + odDbFormatTolerance(own, isAngle));
  // An empty label lets the host write the value by its own settings, also after an edit.
  // Otherwise the words remain, and <> still follows the measured length.
  return label == odDbWithStyleWords({}, usual, isAngle) ? QString() : label;
}

void importDimCommon(RDwgImporter& importer, const OdDbDimension& dimension, RDimensionData& data) {
  // For such files the label comes from the importer, by the handle of the dimension, and is used
  // without the comparison in labelOf.
  const bool version2 = importer.getVersion2Compatibility();
  QString label = version2 ? importer.getVersion2DimensionLabel(dimension.objectId().handleText())
                           : importer.text(dimension.dimensionText());
  if (version2) importer.fixVersion2String(label);
  OdDbDimVars style = odDbDrawnDimVars(dimension);
  // Settled before the label is made, as labelOf gets this same style. The sign has done its work
  // here, and what follows sees a factor that isn't negative.
  style.DIMLFAC = linearFactorOf(importer, dimension, style.DIMLFAC);
  if (!version2) label = labelOf(importer, dimension, data, label, style);
  QString upper, lower;
  // Takes the label apart: tolerances it finds go to the two other strings, since the host stores
  // them separately.
  importer.fixDimensionLabel(label, upper, lower);
  data.setText(label);
  data.setUpperTolerance(upper);
  data.setLowerTolerance(lower);
  // Designs store the middle, whatever leads to it.
  data.setTextPosition(importer.toRVector(importer.isDesign() ? dimension.textPosition()
                                                              : odDbTextMiddle(dimension)));
  const bool round = dynamic_cast<RDimRadialData*>(&data) || dynamic_cast<RDimAngularData*>(&data);
  // In files of version 2 the text position counts as chosen by hand, except for radial and
  // angular dimensions, where the flag of the dimension decides alone.
  data.setCustomTextPosition(!dimension.isUsingDefaultTextPosition() || (version2 && !round));

  data.setLinearFactor(style.DIMLFAC);
  // The host has one text height for all dimensions, so that the scale makes up for another one.
  const auto usual = [&](KV::KnownVariable v) {
    // A variable that is missing gives -1, which no real height or scale has, so the tests below
    // can tell.
    return importer.getDocument().getKnownVariable(v, -1.0).toDouble();
  };
  // A scale of 0 means that it follows from the viewport. On a sheet there is none to follow, and
  // sizes hold as they are.
  if (style.DIMSCALE == 0 && isOnSheet(importer)) style.DIMSCALE = 1;
  const double usualHeight = usual(KV::DIMTXT);
  // With a text height of 5 in the style, 2.5 in the document and a scale of 1, the new scale is
  // 2, and the host draws 2.5 * 2 = 5. Without a usable height in the document the scale is left
  // alone.
  if (usualHeight > KV::PointTolerance) style.DIMSCALE *= style.DIMTXT / usualHeight;
  if (!RMath::fuzzyCompare(style.DIMSCALE, usual(KV::DIMSCALE))) data.setDimScale(style.DIMSCALE);

  const auto* block = dimension.dimBlockId().get<OdDbBlockTableRecord>();
  if (!block) return;
  // There is a stored picture, so the host must not work the dimension out anew by itself. Without
  // a picture this point isn't reached, and the host is free to do so.
  data.setAutoUpdatesBlocked(true);
  // If the picture isn't to be shown, its pieces are still gone through, to tell what their texts
  // lose.
  if (!importer.settings().drawnDimensions || !importer.isDimensionPicture(*block))
    return block->forEachEntity(
        [&](const OdDbEntity& piece) { rdwgTellTextLosses(importer, piece); });
  data.setDimBlockName(importer.blockName(*block));
  // The host shows the block as it is.
  importer.importEntities(*block, dimension.blockTransform());
}

template <class Entity, class Data>
void addDimension(RDwgImporter& importer, const OdDbDimension& dimension, Data data) {
  // Where the importers of measured dimensions meet. Points and rotation have to be in the data by
  // now, because the label depends on what the host measures with them. The colour is passed
  // along, as it may come from the style and not from the entity.
  importDimCommon(importer, dimension, data);
  rdwgAddEntity<Entity>(importer, dimension, std::move(data), colorOf(dimension));
}

// What the dimension was drawn with. Definition points are never plotted. A dimension in here is
// damage, and may be this very one.
std::vector<OdDbEntityPtr> pictureOf(const OdDbDimension& dimension) {
  // The pieces belong to the caller. None are left if taking the dimension apart gave nothing
  // visible, and callers must be ready for that.
  std::vector<OdDbEntityPtr> pieces;
  dimension.explode(pieces);
  const auto isUnseen = [](const OdDbEntityPtr& piece) {
    return odEqualNoCase(piece->layer(), "Defpoints") || piece->isKindOf(OdDbDimension::rxClass());
  };
  pieces.erase(std::remove_if(pieces.begin(), pieces.end(), isUnseen), pieces.end());
  return pieces;
}

// The host knows neither lengths of arcs, radii with a jog nor angles beyond 180 degrees: what they
// show arrives in their place.
template <class Dimension>
struct DrawnDimensionImporter {
  static void import(RDwgImporter& importer, const Dimension& dimension) {
    const std::vector<OdDbEntityPtr> picture = pictureOf(dimension);
    // Without a picture nothing could stand for the dimension, so its loss is told.
    if (picture.empty()) return rdwgDrop(importer, dimension);
    for (const OdDbEntityPtr& piece : picture) importer.importSubEntity(*piece, dimension);
  }
};

void setLinear(const RDwgImporter& importer, const OdDbAlignedDimension& from, RDimLinearData& to) {
  // A tilted one is all in the plane of its line, however far behind that lies what it measures.
  const auto inPlane = [&](const OdGePoint3d& p) {
    const OdGeVector3d normal = from.normal();
    // Moves the point along the normal until it is level with the dimension line. With a normal of
    // (0, -1, 0), a line at y = 5 and the point (2, 0, 3), the way is -5 along the normal, which
    // leads to (2, 5, 3). This takes a normal of length 1.
    return rdwgIsTilted(from) ? p + normal * normal.dot(from.dimLinePoint() - p) : p;
  };
  to.setExtensionPoint1(importer.toRVector(inPlane(from.xLine1Point())));
  to.setExtensionPoint2(importer.toRVector(inPlane(from.xLine2Point())));
  to.setDefinitionPoint(importer.toRVector(from.dimLinePoint()));
}

// Some people draw the line from a note to its place with a dimension that measures nothing. The
// host would show none.
bool isLeader(const OdDbAlignedDimension& dimension) {
  if (dimension.measurement() >= KV::PointTolerance) return false;
  RTextData typed;
  // Set before the text, so that its format codes are understood and don't count as visible
  // letters.
  typed.setSimple(false);
  typed.setText(dimension.dimensionText());
  // A single blank is typed text that shows nothing, and makes a leader. No text at all means that
  // the measured value is shown, so that doesn't count. The picture is looked at last, being the
  // most work.
  return !typed.getText().isEmpty() && typed.getPlainText().trimmed().isEmpty() &&
         !pictureOf(dimension).empty();
}

template <class Entity, class Data>
void importLinear(RDwgImporter& importer, const OdDbAlignedDimension& dimension, Data data) {
  // Comes before any data is filled, because the pieces arrive in place of a dimension and not
  // beside it.
  if (isLeader(dimension))
    return DrawnDimensionImporter<OdDbAlignedDimension>::import(importer, dimension);
  setLinear(importer, dimension, data);
  addDimension<Entity>(importer, dimension, data);
}

struct RDwgDimAlignedImporter {
  static void import(RDwgImporter& importer, const OdDbAlignedDimension& dimension) {
    importLinear<RDimAlignedEntity>(importer, dimension, RDimAlignedData(&importer.getDocument()));
  }
};

struct RDwgDimRotatedImporter {
  static void import(RDwgImporter& importer, const OdDbRotatedDimension& dimension) {
    RDimRotatedData data(&importer.getDocument());
    // Set before importLinear, which gets a copy of the data and measures along this direction for
    // the label.
    data.setRotation(rdwgAngleFromAbove(dimension, dimension.rotation()));
    importLinear<RDimRotatedEntity>(importer, dimension, data);
  }
};

struct RDwgDimAngularImporter {
  static void import(RDwgImporter& importer, const OdDb2LineAngularDimension& dimension) {
    RDimAngularData data(&importer.getDocument());
    // The two lines are passed on as they are, each by its ends. The position of the arc tells
    // which of the angles between them is meant.
    data.setExtensionLine1Start(importer.toRVector(dimension.xLine1Start()));
    data.setExtensionLine1End(importer.toRVector(dimension.xLine1End()));
    data.setExtensionLine2Start(importer.toRVector(dimension.xLine2Start()));
    data.setExtensionLine2End(importer.toRVector(dimension.xLine2End()));
    data.setDimArcPosition(importer.toRVector(dimension.arcPoint()));
    addDimension<RDimAngularEntity>(importer, dimension, data);
  }
};

// Two lines that both begin in the vertex.
struct RDwgDimAngular3PImporter {
  static void import(RDwgImporter& importer, const OdDb3PointAngularDimension& dimension) {
    // Beyond half a turn the picture takes over. If there is none, the dimension still arrives as
    // an ordinary angle instead of being lost.
    if (dimension.measurement() > kPi && !pictureOf(dimension).empty())
      return DrawnDimensionImporter<OdDb3PointAngularDimension>::import(importer, dimension);
    RDimAngularData data(&importer.getDocument());
    data.setExtensionLine1Start(importer.toRVector(dimension.centerPoint()));
    data.setExtensionLine2Start(importer.toRVector(dimension.centerPoint()));
    data.setExtensionLine1End(importer.toRVector(dimension.xLine1Point()));
    data.setExtensionLine2End(importer.toRVector(dimension.xLine2Point()));
    data.setDimArcPosition(importer.toRVector(dimension.arcPoint()));
    addDimension<RDimAngularEntity>(importer, dimension, data);
  }
};

struct RDwgDimOrdinateImporter {
  static void import(RDwgImporter& importer, const OdDbOrdinateDimension& dimension) {
    RDimOrdinateData data(&importer.getDocument());
    data.setOrigin(importer.toRVector(dimension.origin()));
    data.setDefiningPoint(importer.toRVector(dimension.definingPoint()));
    data.setLeaderEndPoint(importer.toRVector(dimension.leaderEndPoint()));
    // Tells which coordinate of the point is shown, measured from the origin set above.
    data.setMeasuringXAxis(dimension.isUsingXAxis());
    addDimension<RDimOrdinateEntity>(importer, dimension, data);
  }
};

struct RDwgDimDiametricImporter {
  static void import(RDwgImporter& importer, const OdDbDiametricDimension& dimension) {
    RDimDiametricData data(&importer.getDocument());
    data.setChordPoint(importer.toRVector(dimension.chordPoint()));
    data.setFarChordPoint(importer.toRVector(dimension.farChordPoint()));
    addDimension<RDimDiametricEntity>(importer, dimension, data);
  }
};

struct RDwgDimRadialImporter {
  static void import(RDwgImporter& importer, const OdDbRadialDimension& dimension) {
    RDimRadialData data(&importer.getDocument());
    data.setCenter(importer.toRVector(dimension.center()));
    data.setChordPoint(importer.toRVector(dimension.chordPoint()));
    addDimension<RDimRadialEntity>(importer, dimension, data);
  }
};

struct RDwgLeaderImporter {
  static void import(RDwgImporter& importer, const OdDbLeader& leader) {
    const RDocument& document = importer.getDocument();
    RLeaderData data(&importer.getDocument());
    for (int i = 0; i < leader.numVertices(); ++i)
      data.appendVertex(importer.toRVector(leader.vertexAt(i)));
    data.setArrowHead(leader.hasArrowHead());
    OdDbDimVars style = leader.dimVars();
    // As for dimensions: a scale that would follow from the viewport becomes 1 on a sheet.
    if (style.DIMSCALE == 0 && isOnSheet(importer)) style.DIMSCALE = 1;
    // Overrides are set only where the leader differs from the document, so that the others go on
    // following its settings. A missing variable gives -1 and so leads to an override.
    if (style.DIMASZ != document.getKnownVariable(KV::DIMASZ, -1.0).toDouble()) {
      data.setDimaszOverride(style.DIMASZ);
      qDebug() << "read dimaszOverride:" << style.DIMASZ;
    }
    if (style.DIMSCALE != document.getKnownVariable(KV::DIMSCALE, -1.0).toDouble()) {
      data.setDimScaleOverride(style.DIMSCALE);
      qDebug() << "read dimScaleOverride:" << style.DIMSCALE;
    }
    if (const auto* block = style.DIMLDRBLK.get<OdDbBlockTableRecord>()) {
      const RObject::Id id = document.getBlockId(importer.blockName(*block));
      // If the block of the arrow hasn't arrived in the document, the leader keeps the host's
      // usual arrow.
      if (id != RObject::INVALID_ID) data.setDimLeaderBlockId(id);
    }
    rdwgAddEntity<RLeaderEntity>(importer, leader, std::move(data), leader.lineColor());
  }
};

// A leader of the host for every line, each with the dogleg that leads on to the text.
struct RDwgMLeaderImporter {
  static void import(RDwgImporter& importer, const OdDbMLeader& mleader) {
    int index = 0;
    for (const OdDbMLeader::Leader& leader : mleader.leaders) {
      qDebug() << "leader index:" << index++;
      // The same for all lines of this leader, so it is worked out once and added to the end of
      // each below.
      const OdGePoint3dArray behind = mleader.landingOf(leader);
      for (const OdDbMLeader::Line& line : leader.lines) {
        qDebug() << "vertices: " << line.points.size();
        RLeaderData data(&importer.getDocument());
        for (const OdGePoint3d& p : mleader.pathOf(leader, line))
          data.appendVertex(importer.toRVector(p));
        takeArrow(importer, mleader, data);
        for (const OdGePoint3d& p : behind) data.appendVertex(importer.toRVector(p));
        const OdCmColor& color = mleader.leaderColor;
        // A colour taken from the block means that of the note itself, which the new leaders no
        // longer belong to.
        rdwgAddEntity<RLeaderEntity>(importer, mleader, std::move(data),
                                     color.isByBlock() ? mleader.color() : color);
      }
    }
    // Text, frame and block arrive as entities of their own beside the leaders, with the note as
    // the source of their properties.
    if (const OdSmartPtr<OdDbMText> text = mleader.mText(); text && !text->contents().isEmpty())
      importer.importSubEntity(*text, mleader);
    if (const OdDbEntityPtr frame = mleader.frame()) importer.importSubEntity(*frame, mleader);
    // A note with text has no block, and nothing is told. It is a loss only if the note says that
    // its content is a block.
    if (const OdSmartPtr<OdDbBlockReference> block = mleader.blockReference())
      importBlock(importer, mleader, *block);
    else if (mleader.contentType == OdDbMLeader::kBlockContent)
      importer.noteDropped("block of MULTILEADER NOT imported");
  }

  static void importBlock(RDwgImporter& importer, const OdDbMLeader& mleader,
                          const OdDbBlockReference& block) {
    importer.importSubEntity(block, mleader, true);
    // Labels beyond the attributes that the reference has are told one by one: three labels and
    // one attribute give two messages.
    for (size_t i = block.subObjects()->loose.size(); i < mleader.blockLabels.size(); ++i)
      importer.noteDropped("attribute of MULTILEADER NOT imported");
  }

  // Notes have nothing to do with the sizes that the drawing has for dimensions.
  static void takeArrow(RDwgImporter& importer, const OdDbMLeader& note, RLeaderData& data) {
    // With a scale of 1 the arrow has just the size that the note gives. Both are set even where
    // they match the document, so later changes to its dimension settings don't reach the note.
    data.setDimaszOverride(note.content.arrowSize);
    data.setDimScaleOverride(1);
    const auto* block = note.arrow.get<OdDbBlockTableRecord>();
    // An arrow can be switched off in two ways, by a size of 0 or by the block that stands for
    // none. Without a block it is the usual arrow.
    data.setArrowHead(note.content.arrowSize > 0 && !(block && block->getName() == "_NONE"));
    if (block && data.hasArrowHead())
      data.setDimLeaderBlockId(importer.getDocument().getBlockId(importer.blockName(*block)));
  }
};

}  // namespace

// Connects each kind of dimension or leader with its importer. Arc lengths and radii with a jog go
// straight to the importer of pictures, while linear and three-point angular ones turn to it case
// by case.
RDwgEntityImportList rdwgDimensionImports() {
  return {rdwgEntityImport<OdDbAlignedDimension, RDwgDimAlignedImporter>(),
          rdwgEntityImport<OdDbRotatedDimension, RDwgDimRotatedImporter>(),
          rdwgEntityImport<OdDb2LineAngularDimension, RDwgDimAngularImporter>(),
          rdwgEntityImport<OdDb3PointAngularDimension, RDwgDimAngular3PImporter>(),
          rdwgEntityImport<OdDbArcDimension, DrawnDimensionImporter<OdDbArcDimension>>(),
          rdwgEntityImport<OdDbOrdinateDimension, RDwgDimOrdinateImporter>(),
          rdwgEntityImport<OdDbDiametricDimension, RDwgDimDiametricImporter>(),
          rdwgEntityImport<OdDbRadialDimension, RDwgDimRadialImporter>(),
          rdwgEntityImport<OdDbRadialDimensionLarge,
                           DrawnDimensionImporter<OdDbRadialDimensionLarge>>(),
          rdwgEntityImport<OdDbLeader, RDwgLeaderImporter>(),
          rdwgEntityImport<OdDbMLeader, RDwgMLeaderImporter>()};
}
