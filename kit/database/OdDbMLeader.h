// Leaders with their text or block as one object, and the styles they follow.
#pragma once

#include "kit/database/OdDbEntity.h"

class OdDbBlockReference;
class OdDbMText;

// Of a text's ends at which a leader may arrive: 0 top of its first line, 1 middle of it, 2 middle
// of the text, 3 middle of the last line, 4 bottom of it, 9 centre. The leader runs on under the
// last line for 5, the first for 6, and all for 8.
struct OdDbMLeaderAttachments {
  int left = 1, right = 1, top = 9, bottom = 9;
};

class OdDbMLeaderStyle : public OdDbObject {
  ODDB_DECLARE(OdDbMLeaderStyle, OdDbObject)
  int contentType = 2;  // 0 none, 1 block, 2 text
  int drawOrder = 1, leaderDrawOrder = 0, maxLeaderPoints = 2;
  double firstSegmentAngle = 0, secondSegmentAngle = 0;
  int leaderType = 1;  // 0 none, 1 straight, 2 spline
  OdCmColor leaderColor{OdCmColor::kByBlock}, textColor{OdCmColor::kByBlock},
      blockColor{OdCmColor::kByBlock};
  OdDbObjectId leaderLinetype, arrow, textStyle, block;
  int leaderWeight = OdDb::kLnWtByBlock;
  bool landing = true, dogleg = true;
  double landingGap = 0.09, doglegLength = 0.36, arrowSize = 0.18, textHeight = 0.18,
         alignSpace = 0.18;
  OdString description, defaultText;
  OdDbMLeaderAttachments attachments;
  int textAngleType = 1, textAlignment = 0, attachmentDirection = 0;
  bool textFrame = false, alwaysLeft = false, blockScaled = true, blockRotated = true;
  OdGeScale3d blockScale;
  double blockRotation = 0, scale = 1, breakSize = 0.125;
  int blockConnection = 0;
  bool overwrites = false, annotative = false, extendsToText = false;

  void fields(OdDbFields& f) override;
};

class OdDbMLeader : public OdDbEntity {
  ODDB_DECLARE(OdDbMLeader, OdDbEntity)
  enum ContentType : int { kNoneContent = 0, kBlockContent = 1, kMTextContent = 2 };
  enum LeaderType : int { kStraightLeader = 1, kSplineLeader = 2 };
  // Bits of `overrides`: what it doesn't take from its style.
  enum Override : int {
    kLeaderTypeOverride = 1 << 0,
    kLandingGapOverride = 1 << 5,
    kDoglegOverride = 1 << 6,
    kArrowOverride = 1 << 8 | 1 << 9,  // block and size
    kTextStyleOverride = 1 << 11,
    kTextAngleOverride = 1 << 13,
    kTextColorOverride = 1 << 15,
    kTextFrameOverride = 1 << 17,
    kTextOverride = 1 << 18,
    kAttachmentsOverride = 1 << 12 | 1 << 26 | 1 << 28 | 1 << 29 | 1 << 30
  };
  struct Break {
    OdGePoint3d start, end;
  };
  // A line from its arrow (or from its first point) up to the landing of its leader.
  struct Line {
    OdGePoint3dArray points;
    struct SegmentBreaks {
      int segment = 0;
      std::vector<Break> breaks;
    };
    std::vector<SegmentBreaks> breaks;
    int index = 0, type = 1, weight = OdDb::kLnWtByLayer, overrides = 0;
    OdCmColor color{OdCmColor::kByBlock};
    OdDbObjectId linetype, arrow;
    double arrowSize = 0;
  };
  struct Leader {
    bool isValid = true, unused = true;
    OdGePoint3d landing;  // where its lines end and the dogleg begins
    OdGeVector3d doglegDirection{1, 0, 0};
    double doglegLength = 0;
    std::vector<Break> breaks;
    int index = 0, attachmentDirection = 0;
    std::vector<Line> lines;
  };
  std::vector<Leader> leaders;

  // The end of the dogleg, and that of the line under the text where there is one.
  OdGePoint3dArray landingOf(const Leader& leader) const;
  // From the arrow to the landing; a spline in short pieces.
  OdGePoint3dArray pathOf(const Leader& leader, const Line& line) const;

  // The text as an entity of its own; null where there is none.
  OdSmartPtr<OdDbMText> mText() const;
  // The rectangle around the text, a landing gap away from its letters; null where there is none.
  OdDbEntityPtr frame() const;
  // The block as an entity of its own, with its labels as attributes; null where there is none. A
  // label without its definition is left out.
  OdSmartPtr<OdDbBlockReference> blockReference() const;
  void setMText(const OdDbMText& text);

  OdDbObjectId style;
  ContentType contentType = kMTextContent;
  int leaderType = 1, leaderWeight = OdDb::kLnWtByBlock, overrides = 0;
  OdCmColor leaderColor{OdCmColor::kByBlock}, textColor{OdCmColor::kByBlock},
      blockColor{OdCmColor::kByBlock};
  OdDbObjectId leaderLinetype, arrow, textStyle, block;
  bool landing = true, dogleg = true, textFrame = false, annotative = false, extendsToText = false;
  double doglegLength = 0.36, arrowSize = 0.18, scale = 1, blockRotation = 0;
  OdDbMLeaderAttachments attachments;
  int textAngleType = 1, textAlignment = 0, attachmentDirection = 0, blockConnection = 0,
      justification = 0;
  OdGeScale3d blockScale;
  // The text of an attribute of the block.
  struct BlockLabel {
    OdDbObjectId definition;
    int index = 0;
    double width = 0;
    OdString text;
  };
  std::vector<BlockLabel> blockLabels;

  // What is shown, with all factors applied.
  struct Content {
    double scale = 1, textHeight = 0.18, arrowSize = 0.18, landingGap = 0.09;
    OdGePoint3d base;
    int leftAttachment = 1, rightAttachment = 1, topAttachment = 9, bottomAttachment = 9;
    int alignment = 0, connection = 0;
    bool hasText = false, hasBlock = false;

    OdString text;
    OdGeVector3d normal{0, 0, 1}, direction{1, 0, 0};
    OdGePoint3d location;
    OdDbObjectId textStyle, block;
    double rotation = 0, width = 0, height = 0, spacingFactor = 1;
    int spacingStyle = 1, attachment = 1, flow = 1;
    OdCmColor textColor{OdCmColor::kByBlock}, fillColor{OdCmColor::kByBlock},
        blockColor{OdCmColor::kByBlock};
    double fillScale = 1.5;
    int fillTransparency = 0;
    bool fill = false, maskFill = false;
    int columnType = 0;
    bool autoHeight = false, columnsReversed = false, wordBreak = true;
    double columnWidth = 0, columnGutter = 0;
    OdGeDoubleArray columnHeights;

    OdGeScale3d blockScale;
    OdGeMatrix3d blockTransform;

    OdGePoint3d planeOrigin;
    OdGeVector3d planeX{1, 0, 0}, planeY{0, 1, 0};
    bool normalReversed = false;
  };
  Content content;

  OdGeVector3d normal() const override { return content.planeX.cross(content.planeY); }
  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  // The text's box in a coordinate system of its own, and where that lies.
  bool textBox(OdGeExtents3d& box, OdGeMatrix3d& place) const;
  void contextFields(OdDbFields& f);
  void leaderFields(OdDbFields& f);
  void lineFields(OdDbFields& f, Line& line);
  void textFields(OdDbFields& f);
  void blockFields(OdDbFields& f);
};
