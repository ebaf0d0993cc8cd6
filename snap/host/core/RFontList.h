#pragma once

#include <QChar>
#include <QHash>
#include <QString>

// A font whose characters are shapes, as line types use them.
class RFont {
 public:
  explicit RFont(const QHash<QChar, QString>& shapeNames) : shapeNames_(shapeNames) {}
  QString getShapeName(QChar character) const { return shapeNames_.value(character); }

 private:
  QHash<QChar, QString> shapeNames_;
};

namespace RFontList {
const RFont* get(const QString& name);  // null for unknown names
// Whether a text's font is drawn from a CAD font file, not by a font of the system.
bool isCadFont(const QString& name, const QString& file);
}  // namespace RFontList
