// A block of text: texts as components, and what their lines share.
#pragma once

#include <map>

#include "dgn/source/text/OdDgText.h"

class OdDgTextNode : public OdDgTextBase {
  ODRX_DECLARE(OdDgTextNode, OdDgTextBase)
  OdDgTextNode() { makeComplex(); }

  void add(OdDgElement* text);  // as the last one
  OdDgElementIteratorPtr createIterator() const { return createChildIterator(true, true); }
  ODDG_VALUE(uint32_t, TextNodeNumber, number_)  // that some views show
  ODDG_VALUE(uint16_t, MaxLength, maxLength_)    // of a line, in characters; 0: any
  void setColorIndex(uint32_t index) override;   // always as its own
  // Of its letters. What the node itself says counts where one of its texts has that height: some
  // programs leave nonsense there.
  double getLetterHeight() const;
  // The types of line spacing that aren't the gap between two lines: the distance between their
  // tops, and a factor of their heights.
  enum { kSpacingFromLineTop = 2, kSpacingAtLeast = 3 };
  // Never negative.
  double getLineSpacing() const { return lineSpacing_; }
  void setLineSpacing(double spacing);

  // Breaks the texts into lines, as their white space and the widths say, and moves each to its
  // place around the node's origin. Lines of vertical text are columns. Indents and tab stops are
  // in UORs, whose length counts for a node that is in no model.
  struct Block {
    double width = 0, height = 0;
    double largestCharacter = 0;  // its height, of vertical text its width
    double lastDescent = 0;       // how far the last line reaches below itself
  };
  // Factors of the line width for texts of which more is known than their widths in the fonts here:
  // that they once began a line for lack of room, or that they never do.
  using Rooms = std::map<const OdDgElement*, double>;
  Block layoutLines(int justification, double maxLineWidth = 0, bool downgradeChildren = false,
                    double lengthOfUor = 1, const Rooms& rooms = {});
  Block layoutVerticalLines(int justification, double maxColumnLength = 0,
                            bool downgradeChildren = false, double lengthOfUor = 1);
  // The box around the texts where they are, along the node's own axes.
  Block getChildTextExtents() const;

  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void viewportDrawOwn(OdGiViewportDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;
  OdResult explodeOwn(
      std::vector<OdDgElementPtr>& into) const override;  // into copies of the texts

 protected:
  void beforeAppend(OdDgDatabase& database) override;  // it gets its number
  void fields(OdDgFiler& f) override;
  void scaleLengths(double along, double across) override;
  void takeSettings(const TextStyleData& settings) override;
  void applyDatabaseDefaultsToChildren(OdDgDatabase& database, bool withComponents) override;
  bool acceptsMultiplier(double value) const override { return value > 0; }

 private:
  void drawContent(OdGiCommonDraw& draw) const;
  void drawMarker(OdGiCommonDraw& draw) const;
  OdGeExtents3d markerExtents(const OdGeMatrix3d& axes) const;

  uint32_t number_ = 0;
  uint16_t maxLength_ = 0;
  double lineSpacing_ = 0;
};
ODDG_TEXT_2D_AND_3D(OdDgTextNode, OdDgType::kTextNode)
