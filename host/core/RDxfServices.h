#pragma once

#include <QString>
#include <functional>

class QTextCodec;
class RLinetypePattern;

// Names as the host wants them, and corrections for drawings by the host's older DXF library. Which
// drawings those are says the detector; without one the version stays 0.0.0. Names, labels and
// patterns pass as they are.
class RDxfServices {
 public:
  void reset() { *this = RDxfServices(); }
  void detectVersion2Format(const QString& fileName);
  // It sets version, codec and flags for the files that it knows. Empty removes it.
  using Detector = std::function<void(const QString& fileName, RDxfServices& found)>;
  static void setDetector(Detector detector);

  int getMajorVersion() const { return major_; }
  int getMinorVersion() const { return minor_; }
  int getPatchVersion() const { return patch_; }
  void setVersion(int major, int minor, int patch) {
    major_ = major;
    minor_ = minor;
    patch_ = patch;
  }
  QTextCodec* getCodec() const { return codec_; }
  void setCodec(QTextCodec* codec) { codec_ = codec; }
  // Whether the DIMZIN and DIMAZIN of a version 2 drawing can be trusted.
  bool getUseDimzin() const { return useDimzin_; }
  void setUseDimzin(bool on) { useDimzin_ = on; }
  bool getUseDimazin() const { return useDimazin_; }
  void setUseDimazin(bool on) { useDimazin_ = on; }

  // Entities look for their layer by the name without outer blanks, so it is made with that name.
  static void fixLayerName(QString& name) { name = name.trimmed(); }
  static void fixBlockName(QString& name) {}
  static QString fixFontName(const QString& name) { return name; }
  static void fixDimensionLabel(QString& text, QString& upperTolerance, QString& lowerTolerance) {}
  static void autoFixLinetypePattern(RLinetypePattern& pattern) {}

  // The path of a corrected copy, which the caller removes, or a null string.
  QString collectVersion2Info(const QString& fileName) const { return {}; }
  void fixVersion2String(QString& text) const {}
  void fixVersion2HatchData(QString& patternName, double& angle, double& scale, bool solid) const {}
  QString getVersion2LayerName(const QString& name) const { return name; }
  QString getVersionBlockName(const QString& name) const { return name; }
  QString getVersion2Font(const QString& name) const { return name; }
  QString getVersion2DimensionLabel(const QString& handle) const { return {}; }
  QString getVersion2PatternName(const QString& name) const { return name; }
  double getVersion2PatternAngle(double angle, const QString& patternName) const { return angle; }
  double getVersion2PatternScale(double scale, const QString& patternName) const { return scale; }

 private:
  int major_ = 0, minor_ = 0, patch_ = 0;
  QTextCodec* codec_ = nullptr;
  bool useDimzin_ = false, useDimazin_ = false;
};
