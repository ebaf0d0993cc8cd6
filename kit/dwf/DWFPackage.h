// DWF packages: a ZIP archive with a manifest that lists sections, each with its resources.
#pragma once

#include <QByteArray>
#include <array>

#include "kit/dwf/DWFStream.h"

struct DWFPackageInfo {
  enum Kind { kPackage = 0, kW2dStream = 2, kOldStream = 3, kZip = 4, kUnknown = 5 };
  Kind kind = kUnknown;
  int version = 0;  // 600 for 06.00
  QByteArray type;  // "dwf", "w2d", "zip"

  // From the first twelve bytes of a file.
  static DWFPackageInfo of(const std::array<uint8_t, 12>& head);
};

struct DWFProperty {
  OdString name, category, value;
};

struct DWFResourceRelationship {
  OdString type;
  OdString resourceId;  // the object id of the resource that it leads to
};

struct DWFResource {
  enum Kind { kPlain, kGraphic, kImage, kFont };
  Kind kind = kPlain;
  OdString role, mime, href, objectId;
  // Rows of a 4 x 4 matrix, the translation in the last one. All 0 where the package gives none.
  std::array<double, 16> transform{};
  std::array<double, 4> extents{};  // of an image: x0, y0, x1, y1
  OdString logfontName;             // of a font
  std::vector<DWFResourceRelationship> relationships;

  bool isPage() const;  // graphics as page markup; others are W2D streams
};

struct DWFPaper {
  enum Units { kInches = 0, kMillimeters = 1 };
  double width = 215.9f, height = 279.4f;
  uint32_t color = 0xFFFFFF;  // red in the third byte
  Units units = kMillimeters;
};

class DWFPackageReader;

// Types of sections that can be drawn.
constexpr char kDwfPlotSection[] = "com.autodesk.dwf.ePlot";
constexpr char kDwfModelSection[] = "com.autodesk.dwf.eModel";

class DWFSection {
 public:
  OdString type, name, title;
  std::vector<DWFResource> resources;

  // Adds the properties, the paper and the placement of the resources, which the manifest lacks.
  void readDescriptor(DWFPackageReader& reader);

  const DWFProperty* property(const OdString& name, const OdString& category) const;
  std::vector<const DWFResource*> resourcesByRole(const OdString& role) const;
  const DWFResource* resourceById(const OdString& objectId) const;
  const DWFResource* resourceByHref(const OdString& href) const;
  const DWFPaper& paper() const { return paper_; }
  const OdString& units() const {
    return units_;
  }  // of a model, as in "mm"; empty where not stated

 private:
  friend class DWFPackageReader;
  std::vector<DWFProperty> properties_;
  DWFPaper paper_;
  OdString units_;
  OdString folder_;  // of the descriptor, with the last separator
};

// Reads nothing before it is asked. Whatever can't be read raises DWFException.
class DWFPackageReader {
 public:
  DWFPackageReader(std::vector<uint8_t> file, const OdString& password);
  ~DWFPackageReader();

  std::vector<DWFSection> manifestSections();
  // The unpacked bytes of a part; its path may have either separator.
  DWFInputStreamPtr open(const OdString& href);
  bool has(const OdString& href);
  // Why the package is read without its own directory or manifest; mostly empty.
  const OdString& damage() const { return damage_; }

 private:
  struct Archive;
  Archive& archive();
  OdString findManifest();
  std::vector<DWFSection> sectionsByFolder();
  std::vector<uint8_t> file_;
  QByteArray password_;
  OdString damage_;
  std::unique_ptr<Archive> archive_;
};
