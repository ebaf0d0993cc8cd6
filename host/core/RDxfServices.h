#pragma once

#include <QString>

class QTextCodec;
class RLinetypePattern;

// Names as the host wants them, and corrections for drawings by the host's older DXF library. That
// library isn't recognised: the version stays 0.0.0 unless setVersion says otherwise, and under
// version 0 every text and number passes unchanged.
class RDxfServices {
 public:
  void reset() { *this = RDxfServices(); }
  void detectVersion2Format(const QString& fileName);

  void setVersion(int major, int minor, int patch);
  int getMajorVersion() const { return major_; }
  int getMinorVersion() const { return minor_; }
  int getPatchVersion() const { return patch_; }
  QTextCodec* getCodec() const { return codec_; }
  void setCodec(QTextCodec* codec) { codec_ = codec; }
  // Whether the DIMZIN and DIMAZIN of a version 2 drawing can be trusted.
  bool getUseDimzin() const { return useDimzin_; }
  bool getUseDimazin() const { return useDimazin_; }
  void setUseDimzin(bool on) { useDimzin_ = on; }
  void setUseDimazin(bool on) { useDimazin_ = on; }

  // Layers are found by the name without outer blanks, so they are made with that name.
  static void fixLayerName(QString& name) { name = name.trimmed(); }
  static void fixBlockName(QString& name);
  static QString fixFontName(const QString& name);
  static void autoFixLinetypePattern(RLinetypePattern& pattern);
  static void fixDimensionLabel(QString& text, QString& upperTolerance, QString& lowerTolerance);

  // Version 2 drawings. The path of a corrected copy that the caller removes, or a null string.
  QString collectVersion2Info(const QString& fileName) const;
  void fixVersion2String(QString& text) const;
  void fixVersion2HatchData(QString& patternName, double& angle, double& scale, bool solid) const;
  QString getVersion2LayerName(const QString& name) const { return name; }
  QString getVersionBlockName(const QString& name) const;
  QString getVersion2Font(const QString& name) const { return name; }
  QString getVersion2DimensionLabel(const QString& handle) const;
  QString getVersion2PatternName(const QString& name) const { return name; }
  double getVersion2PatternAngle(double angle, const QString& patternName) const { return angle; }
  double getVersion2PatternScale(double scale, const QString& patternName) const { return scale; }

 private:
  int major_ = 0, minor_ = 0, patch_ = 0;
  QTextCodec* codec_ = nullptr;
  bool useDimzin_ = false, useDimazin_ = false;
};
