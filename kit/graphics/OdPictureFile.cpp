/*
 * Encodes a picture as PNG in memory first, since the name of its file comes from a hash of those
 * bytes.
 */
#include "kit/graphics/OdPictureFile.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QImage>
#include <QSaveFile>

OdString odWritePictureFile(const QImage& picture, const OdString& folder) {
  QBuffer png;
  if (!picture.save(&png, "PNG") || !QDir().mkpath(folder)) return {};
  const OdString path = QDir(folder).filePath(
      QCryptographicHash::hash(png.data(), QCryptographicHash::Sha1).toHex().left(16) + ".png");
  QSaveFile file(path);
  // An existing file of this name counts as written. QSaveFile puts a new one in place only at
  // commit, so no half-written file gets the name.
  const bool isThere = QFile::exists(path) || (file.open(QIODevice::WriteOnly) &&
                                               file.write(png.data()) > 0 && file.commit());
  return isThere ? path : OdString();
}
