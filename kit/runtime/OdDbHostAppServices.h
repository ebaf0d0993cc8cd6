// What a program offers to the drawings and design files that it opens.
#pragma once

#include <QStringList>

#include "kit/runtime/OdRxObject.h"

// Told how long work is going on. The stock one is quiet.
class OdDbHostAppProgressMeter {
 public:
  virtual ~OdDbHostAppProgressMeter() = default;
  virtual void start(const OdString& text) {}
  virtual void setLimit(int steps) {}
  virtual void meterProgress() {}  // one step
  virtual void stop() {}
};

class OdDbBaseHostAppServices : public OdRxObject {
  ODRX_DECLARE(OdDbBaseHostAppServices, OdRxObject)
  enum FindFileHint {
    kDefault = 0,
    kFontFile = 1,
    kCompiledShapeFile = 2,
    kTrueTypeFontFile = 3,
    kEmbeddedImageFile = 4,
    kXRefDrawing = 5,
    kPatternFile = 6
  };
  enum FontType { kFontTypeUnknown, kFontTypeShx, kFontTypeTrueType, kFontTypeShape, kFontTypeBig };

  // The path of a file that a drawing names, empty when there is none: the name as it stands, then
  // below the search folders and, for fonts, those of the system and the font folder.
  virtual OdString findFile(const OdString& fileName, OdRxObject* database = nullptr,
                            FindFileHint hint = kDefault);
  QStringList searchFolders;

  // Where pictures go that a file carries inside itself; drawings refer to them there.
  virtual OdString pictureFolder() const;
  // Likewise shape fonts that are made from other fonts.
  virtual OdString fontFolder() const;

  virtual OdString getPreferableFont(const OdString& fontName, FontType) { return fontName; }
  virtual bool getPassword(const OdString& drawing, bool isXref, OdString& password) {
    return false;
  }
  virtual OdDbHostAppProgressMeter& getProgressMeter();
  virtual void warning(const OdString& text);
  void warning(const OdError& error) { warning(error.description()); }
};

// For drawings.
class OdDbHostAppServices : public OdDbBaseHostAppServices {
  ODRX_DECLARE(OdDbHostAppServices, OdDbBaseHostAppServices)
  // Whether dimensions without an up-to-date block get a new one.
  bool recomputeDimBlocksRequired = true;
};
