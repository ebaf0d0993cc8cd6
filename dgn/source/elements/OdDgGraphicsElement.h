// Everything that is drawn: its level, symbology and fill. A class adds its geometry:
//
//   bool worldDrawOwn(OdGiWorldDraw& draw) const override;
//
// Its attributes are set before that is called, and its extents are those of what it draws.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"

class OdDgLevelTableRecord;
class OdDgLineStyleModificationLinkage;
class OdGePlane;
class OdDgView;
struct OdDgMultilineRange;
class OdGiContextForDgDatabase;
class OdGiDgLineStyleModifiers;

// How an element is to be drawn, unresolved: its own values, or those of the shared cell's instance
// that it is drawn in.
struct OdDgLook : SymbologyRecord {
  uint32_t level = kDgDefaultLevel;
  int elementClass = 0;
};

#define ODDG_PROPERTY(Name, bit)                                                    \
  bool get##Name() const { return header_.display.properties & DisplayBlock::bit; } \
  void set##Name(bool on) { setProperties(DisplayBlock::bit, on ? DisplayBlock::bit : 0); }

class OdDgGraphicsElement : public OdDgElement {
  ODRX_DECLARE(OdDgGraphicsElement, OdDgElement)
  OdDgGraphicsElement() { header_.createDisplayBlock(); }

  // --- symbology. kDgByLevel and kDgByCell are good for colour and weight. The level is that of
  // the components as well. A damaged record may have none: nothing can be set then. Setters of
  // properties do nothing, the others raise eInvalidInput.
  uint32_t getLevelEntryId() const { return header_.levelEntryId; }
  virtual void setLevelEntryId(uint32_t level);
  virtual uint32_t getColorIndex() const { return header_.display.color; }
  virtual void setColorIndex(uint32_t index);
  uint32_t getLineStyleEntryId() const { return header_.display.lineStyle; }
  void setLineStyleEntryId(uint32_t style);
  uint32_t getLineWeight() const { return header_.display.lineWeight; }
  virtual void setLineWeight(uint32_t weight);  // 0 to 31, else eInvalidInput
  // What the element changes about its line style; null for changes to single lines of a multiline.
  OdSmartPtr<const OdDgLineStyleModificationLinkage> getLineStyleModification() const;
  // The same beside the scale; null when that is nothing.
  OdSmartPtr<OdGiDgLineStyleModifiers> getLineStyleModifiers() const;
  OdCmColor getColor() const;  // eNotApplicable for an index that the design doesn't know
  void setColor(const OdCmColor& color);                 // by its red, green and blue
  void setColorFromColorObject(const OdCmColor& color);  // by its index, where it has one
  OdDgElementId getLineStyleId() const;  // null for one that isn't there, as is a level's
  void setLineStyleId(OdDgElementId style);
  OdDgElementId getLevelId() const;
  void setLevelId(OdDgElementId level);
  void setLevelByEntryId(uint32_t level);  // that the design has; else eNoDatabase or eKeyNotFound

  uint32_t getGraphicGroup() const { return header_.display.graphicGroup; }
  void setGraphicGroup(uint32_t group);  // eInvalidInput above 0xFFFF
  enum Class {
    kPrimary = 0,
    kPattern = 1,
    kConstruction = 2,
    kLinearPatterned = 5,  // its pattern is seen in its place
    kConstructionRule = 6
  };
  int getElementClass() const { return header_.display.properties & DisplayBlock::kClassMask; }
  virtual void setElementClass(int elementClass);
  int getDisplayPriority() const;
  void setDisplayPriority(int priority);
  // The first pair asks no overrule.
  ODDG_PROPERTY(Invisible, kInvisible)
  bool isInvisibleOverridable() const;
  void setInvisibleOverridable(bool on);
  bool is3dElement() const { return header_.display.properties & DisplayBlock::k3d; }
  void set3dElement(bool on);
  ODDG_PROPERTY(FacesViewer, kBit12)
  ODDG_PROPERTY(PropertyBit13, kBit13)
  ODDG_PROPERTY(PropertyBit14, kBit14)
  ODDG_PROPERTY(IsHole, kBit15)  // in the area around it
  double getThickness() const;
  void setThickness(double thickness);

  // --- fill and material
  virtual bool isClosedElement() const;  // that an area lies inside of it
  bool isClosedType() const;             // that it can be given a fill: as those, and every cell
  // The loop around that area; of a multiline the one between two of its lines.
  virtual OdGePoint3dArray getAreaBoundary(double deviation, OdDgMultilineRange between) const;
  enum FillType { kNoFill = 0, kColorFill = 1, kGradientFill = 2 };
  FillType getFillType() const;
  bool hasFill() const { return getFillType() != kNoFill; }
  uint32_t getClosedFillColorIndex() const;  // an index; 0 without one
  OdDgGradientFill getGradientFill() const;
  // Each replaces the former fill; an element that isn't of a closed type gets none.
  void setFillColorLinkage(uint32_t index, bool enable = true);
  void setGradientFillLinkage(const OdDgGradientFill& gradient, bool enable = true);
  void removeFill();
  virtual double getTransparency() const;  // 1 is invisible
  virtual void setTransparency(double transparency, bool withComponents = true);
  // An element may be rendered in a style of its own; 0 for none, or for one that isn't there.
  uint32_t getDisplayStyleNumber() const;
  void setDisplayStyleNumber(uint32_t style);
  bool canHaveMaterial() const;
  OdDgElementId getMaterial() const;
  // Null takes it away, as does an entry id that no material has. Raises eNotThatKindOfClass and
  // eWrongDatabase.
  void setMaterial(OdDgElementId material);
  void setMaterialByEntryId(uint32_t entryId);
  void removeMaterial();

  void copySymbologyFrom(const OdDgElement& other, bool withComponents = true) override;
  void remapSymbologyIds(OdDgIdMapping& mapping) override;  // its new level is in use
  // The level that new elements of the design get. Components get the database alone.
  void applyDatabaseDefaults(OdDgDatabase* database = nullptr, bool withComponents = true);

  // --- drawing
  virtual OdString getShownText() const { return {}; }  // of texts and tags
  // For parts that say themselves what they look like. They lie on the level that is given.
  struct PartLook {
    std::optional<uint32_t> color, lineStyle, lineWeight;
    std::optional<double> lineStyleScale = {};  // beside the model's; none: the element's stays
  };
  void setPartTraits(const PartLook& look, const OdDgLevelTableRecord* level,
                     OdGiSubEntityTraits& traits) const;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;
  // Of its extents; of an element that is hidden, of what it would draw. None where that is
  // nothing.
  std::optional<OdGePoint3d> lowestCorner() const;
  // Left to programs (OdDgElementIntersectionPE): eNotImplementedYet without one. A plane has the
  // elements projected onto it.
  OdResult intersectWith(const OdDgGraphicsElement& other, int how, OdGePoint3dArray& points,
                         const OdGePlane* plane = nullptr) const;
  void list() const;  // its properties, by a program's overrule
  OdDgLook lookIn(const OdGiContextForDgDatabase* context) const;
  OdSmartPtr<OdDgLevelTableRecord> openLevelIn(const OdGiContextForDgDatabase* context) const;
  // By the element's own settings and those of the view that is drawn.
  bool isDisplayedInView(const OdGiContextForDgDatabase* context) const;
  // By the level and the view's masks. The view may be null.
  bool isVisible(const OdDgView* view) const;

 protected:
  // The last step of applyDatabaseDefaults.
  virtual void applyDatabaseDefaultsToChildren(OdDgDatabase& database, bool withComponents) {}
  // Some elements face every viewer.
  virtual bool looksDifferentInViews() const { return getFacesViewer(); }
  virtual bool hasSize() const { return true; }  // else no view shows it
  // A group whose components decide for themselves whether a view shows them.
  virtual bool isMereGroup() const { return false; }
  virtual bool hasFaceColors() const { return false; }  // beside the element's own
  // Whether fills are to be seen in what is being drawn, and whether the element has one to show.
  static bool queryContextDisplayFlag(const OdGiCommonDraw& draw);
  static bool showsFill(const OdGiCommonDraw& draw);
  // False without a gradient to be seen. The outline may be wanted besides.
  bool drawGradientFill(const OdGiCommonDraw& draw, bool& isOutlined) const;
  static constexpr uint16_t kOf2d = 0;  // display properties of a new element of a 2D form
  // For those that have two: the 2D form keeps points without z.
  virtual bool is3dForm() const { return getElementSubType() & 1; }
  void point(OdDgFiler& f, OdGePoint3d& p) const;
  OdGePoint3d inOwnForm(const OdGePoint3d& p) const {
    return is3dForm() ? p : OdGePoint3d(p.convert2d());
  }
  void onOwnerChanged(OdDgElement& owner) override;

 private:
  void updateLevelUsage();
  void storeLevel(uint32_t level);
  OdDgElementId resolveMaterial(const OdGiContextForDgDatabase* context,
                                const OdCmColor& color) const;
  DisplayBlock& editDisplay();
  void setProperties(uint16_t mask, int bits);
  void setLineStyleTraits(const OdGiContextForDgDatabase& context, uint32_t style, uint32_t weight,
                          std::optional<double> givenScale, OdGiTraits& traits) const;

  std::optional<uint32_t> countedLevel_;  // among whose users it counts
};
using OdDgGraphicsElementPtr = OdSmartPtr<OdDgGraphicsElement>;
#undef ODDG_PROPERTY

// Makes elements of what a graphics element draws; attached by those who know how to make them.
class OdDgExplodeGeometryPE : public OdRxObject {
  ODRX_DECLARE(OdDgExplodeGeometryPE, OdRxObject)
  virtual OdResult explode(const OdDgGraphicsElement& element,
                           std::vector<OdDgElementPtr>& into) const = 0;
};

// How far drawn lines may lie from a curve, in the units that the curve is drawn in; 0 leaves it to
// the curve.
double scaledDrawDeviation(const OdGiCommonDraw& draw, OdGiDeviationType type,
                           const OdGePoint3d& at);
