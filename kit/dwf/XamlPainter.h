// Draws the elements of page markup as objects of a W2D stream.
#pragma once

#include <deque>
#include <optional>

#include "kit/dwf/DWFFont.h"
#include "kit/dwf/XamlExtension.h"
#include "kit/dwf/XamlMarkup.h"

class WT_File;
class WT_OpcResourceMaterializer;

// What an element has from itself and from the canvases around it.
struct XamlState {
  OdGeMatrix2d toLogical;
  std::shared_ptr<const WT_Point_Set> clip;
  OdString link;
  bool isVisible = true;
  bool isPattern = false;
  bool isCutAway = false;  // by clips that have nothing in common
};

class XamlPainter {
 public:
  // Tells the file what is lost, and takes pictures and fonts from the parts.
  XamlPainter(WT_File& file, WT_OpcResourceMaterializer& parts) : file_(file), parts_(parts) {}

  // The part beside the page; raises OdError at damage, behind which nothing is used.
  void readExtension(DWFInputStream& part, bool withMeasures) {
    extension_.read(part, withMeasures);
  }
  void addResources(const XamlNode& dictionary);

  XamlState stateOf(const XamlNode& element, XamlState state);
  // The records of the extension that are due before an element of that name.
  void reach(const QStringRef& elementName) { putRecords(extension_.takeUpTo(elementName)); }
  void reachEnd() { putRecords(extension_.takeRest()); }
  void draw(const XamlNode& element, const XamlState& around);

  // What was drawn and not yet taken; null for nothing.
  std::unique_ptr<WT_Object> take();

 private:
  void clipTo(const WT_Contour_Set& outline, XamlState& state);
  void putRecords(XamlExtension::Objects records);
  void putState(const XamlState& state);

  void drawPattern(const XamlNode& brush, const XamlOutline& shape, const OdGeMatrix2d& m);
  void fillPath(const XamlNode& path, const XamlOutline& shape, const OdGeMatrix2d& m);
  void strokePath(const XamlNode& path, const XamlOutline& shape, const OdGeMatrix2d& m);
  void putDashes(std::vector<double> dashes, double thickness);
  void drawImage(const XamlNode& brush, const WT_Logical_Box& filled, const OdGeMatrix2d& m);
  void drawGlyphs(const XamlNode& glyphs, const OdGeMatrix2d& m);
  WT_Font fontOf(const XamlNode& glyphs);

  std::vector<uint8_t> part(const QStringRef& uri) const;  // empty where it is missing

  template <class T>
  void put(T object) {
    ready_.push_back(std::make_unique<T>(std::move(object)));
  }
  void putColor(const WT_RGBA32& color) {
    WT_Color c;
    c.rgba = color;
    put(c);
  }

  WT_File& file_;
  WT_OpcResourceMaterializer& parts_;
  XamlExtension extension_;
  XamlResources resources_;
  std::deque<std::unique_ptr<WT_Object>> ready_;
  XamlState told_;  // as the objects so far have it
  int tiles_ = 0;
  std::optional<WT_Font> namedFont_;
  QHash<OdString, DWFFontFace> faces_;
};
