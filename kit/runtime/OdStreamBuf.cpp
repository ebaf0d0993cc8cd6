/*
 * Implements the byte streams over a vector and over a QFile with the same bounds. newPosition
 * keeps a seek between 0 and the length, and getBytes refuses a read past the end before it takes
 * anything, while putBytes may pass the end and grow the stream. A broken bound raises eEndOfFile,
 * a failing file OdError_FileException.
 */
#include "kit/runtime/OdStreamBuf.h"

#include <QFileInfo>
#include <algorithm>

ODRX_DEFINE(OdStreamBuf)
ODRX_DEFINE(OdMemoryStream)
ODRX_DEFINE(OdFileBuf)

namespace {

uint64_t newPosition(int64_t offset, OdStreamBuf::SeekType from, uint64_t pos, uint64_t length) {
  const uint64_t base = from == OdStreamBuf::kSeekFromStart     ? 0
                        : from == OdStreamBuf::kSeekFromCurrent ? pos
                                                                : length;
  // Unsigned, so that even the smallest int64_t has a magnitude, and min keeps the difference from
  // wrapping when base lies past the length. From the end of 100 bytes, -30 passes as 30 <= 100
  // and the sum wraps round to 70; +1 raises as 1 > 0.
  if (offset < 0 ? uint64_t(0) - uint64_t(offset) > base
                 : uint64_t(offset) > length - std::min(base, length))
    throw OdError(eEndOfFile);
  return base + uint64_t(offset);
}

}  // namespace

std::vector<uint8_t> OdStreamBuf::readAll() {
  const uint64_t back = tell();
  std::vector<uint8_t> all(length());
  rewind();
  if (!all.empty()) getBytes(all.data(), all.size());
  seek(int64_t(back), kSeekFromStart);
  return all;
}

uint64_t OdMemoryStream::seek(int64_t offset, SeekType from) {
  return pos_ = newPosition(offset, from, pos_, bytes_.size());
}

void OdMemoryStream::getBytes(void* buffer, uint64_t n) {
  // pos_ never exceeds the size, so the difference can't wrap, whereas pos_ + n could for a huge
  // n.
  if (n > bytes_.size() - pos_) throw OdError(eEndOfFile);
  // An empty vector may have a null data(), which memcpy mustn't get even for no bytes.
  if (n) std::memcpy(buffer, bytes_.data() + pos_, n);
  pos_ += n;
}

void OdMemoryStream::putBytes(const void* buffer, uint64_t n) {
  if (n > bytes_.size() - pos_) bytes_.resize(pos_ + n);
  if (n) std::memcpy(bytes_.data() + pos_, buffer, n);
  pos_ += n;
}

OdFileBuf::OdFileBuf(const OdString& path, QIODevice::OpenMode mode) : file_(path) {
  const QFileInfo info(path);
  // Paths come out of drawings as well: a pipe or a device must never be opened for them.
  if (info.exists() && !info.isFile()) throw OdError_FileException(eFileAccessErr, path);
  if (!file_.open(mode)) throw OdError_FileException(eFileAccessErr, path);
}

uint64_t OdFileBuf::seek(int64_t offset, SeekType from) {
  const uint64_t pos = newPosition(offset, from, tell(), length());
  if (!file_.seek(qint64(pos))) throw OdError_FileException(eFileAccessErr, fileName());
  return pos;
}

void OdFileBuf::getBytes(void* buffer, uint64_t n) {
  if (n > length() - tell()) throw OdError(eEndOfFile);
  if (file_.read(static_cast<char*>(buffer), qint64(n)) != qint64(n))
    throw OdError_FileException(eFileAccessErr, fileName());
}

void OdFileBuf::putBytes(const void* buffer, uint64_t n) {
  if (file_.write(static_cast<const char*>(buffer), qint64(n)) != qint64(n))
    throw OdError_FileException(eFileAccessErr, fileName());
}

void OdFileBuf::truncate() {
  if (!file_.resize(file_.pos())) throw OdError_FileException(eFileAccessErr, fileName());
}

void OdFileBuf::close() {
  // QFile::close returns nothing, so the result of the flush is taken before it; the error is
  // raised only once the file is closed.
  const bool flushed = file_.flush();
  file_.close();
  if (!flushed || file_.error() != QFileDevice::NoError)
    throw OdError_FileException(eFileAccessErr, fileName());
}
