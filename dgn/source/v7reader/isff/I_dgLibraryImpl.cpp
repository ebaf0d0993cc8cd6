/*
 * Reads whole designs from paths, streams or memory and writes them back. The reading functions
 * end in readRecords, which runs the records through a CIsffInStream; readFile, readStream and
 * readBytes first check that the data begins like a design. Writing builds the complete file in
 * memory before a path is touched. The two counting functions run the same layouts through a
 * length counter and keep just the size.
 */
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"

#include <QSaveFile>

#include "dgn/source/v7reader/isff/IsffCells.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"

static std::unique_ptr<CIsffDesign> readRecords(OdByteReader bytes, OdCodePageId codePage) {
  CIsffInStream s(bytes);
  s.codePage = codePage;
  auto design = std::make_unique<CIsffDesign>();
  readIsffRecords(s, *design);
  design->lacksEnd = s.nextElement() + 2 > bytes.size();
  // The trailer begins behind the two bytes of the end word. Without an end word that position can
  // lie past the data, so it is limited to give an empty trailer.
  const uint64_t behind = std::min(s.nextElement() + 2, bytes.size());
  design->trailer.assign(bytes.data() + behind, bytes.data() + bytes.size());
  design->damaged = s.damaged;
  return design;
}

template <class Read>
static std::unique_ptr<CIsffDesign> readPath(const OdString& path, Read read) {
  try {
    // Opened inside the try block, so that an error from opening is also rethrown with the path.
    OdFileBuf file(path, QIODevice::ReadOnly);
    return read(file);
  } catch (const OdError& e) {
    throw OdError(e, path, eInvalidInput);
  }
}

std::unique_ptr<CIsffDesign> I_dgLibraryImpl::readFile(const OdString& path,
                                                       OdCodePageId codePage) {
  return readPath(path, [codePage](OdStreamBuf& file) { return readStream(file, codePage); });
}

std::unique_ptr<CIsffDesign> I_dgLibraryImpl::readSeedFile(bool is3d) {
  // Goes straight to readRecords, so the checks in readBytes aren't made for seed files.
  return readPath(is3d ? "seed3d.dgn" : "seed2d.dgn", [](OdStreamBuf& file) {
    return readRecords(OdByteReader(file.readAll()), kCodePage1252);
  });
}

std::unique_ptr<CIsffDesign> I_dgLibraryImpl::readStream(OdStreamBuf& stream,
                                                         OdCodePageId codePage) {
  return readBytes(OdByteReader(stream.readAll()), codePage);
}

// Other files are told by their first element, before their whole length is taken for elements.
static bool beginsLikeDesign(OdByteReader bytes) {
  // Uses a stream of its own, so the real reading starts again at the first byte. Deleted elements
  // at the front are passed over, and the first one left decides by its level and type.
  CIsffInStream s(bytes);
  try {
    while (!s.isListEnd() && s.nextHeader() & kIsffDeleted) s.readElementHeader();
  } catch (const OdError&) {
    return false;  // one of them is longer than the data
  }
  const uint16_t first = s.isListEnd() ? 0 : s.nextHeader();
  return isffLevel(first) == IsffLevel::kDesignFileHeader &&
         (isffType(first) == OdDgType::kDesignFileHeader ||
          isffType(first) == OdDgType::kGroupData);
}

std::unique_ptr<CIsffDesign> I_dgLibraryImpl::readBytes(OdByteReader bytes, OdCodePageId codePage) {
  if (!beginsLikeDesign(bytes)) throw OdError(eInvalidInput);
  auto design = readRecords(bytes, codePage);
  // The first check also lets through designs that begin with group data, so whether there is a
  // design header is known only after reading.
  if (!design->getDesignHeader()) throw OdError(eInvalidInput);
  return design;
}

std::vector<uint8_t> I_dgLibraryImpl::writeBytes(CIsffDesign& design, OdCodePageId codePage) {
  CIsffOutStream s;
  s.codePage = codePage;
  IsffCellSplitter splitter(design);
  s.splitter = &splitter;
  writeIsffRecords(s, design);
  // The definitions have to come after the records and before the end word, because a reader takes
  // no elements from behind it.
  splitter.writeDefinitions(s);
  s.writeEndOfDesign(design.trailer);
  return std::move(s.bytes.bytes);
}

void I_dgLibraryImpl::writeToPath(const OdString& path, CIsffDesign& design,
                                  OdCodePageId codePage) {
  // Done before the file is opened, so a design that can't be encoded leaves the path alone.
  // QSaveFile replaces an existing file only on commit, so a failed write keeps the old one.
  const std::vector<uint8_t> bytes = writeBytes(design, codePage);
  QSaveFile file(path);
  if (!file.open(QIODevice::WriteOnly) ||
      file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size())) !=
          qint64(bytes.size()) ||
      !file.commit())
    throw OdError_FileException(eFileAccessErr, path);
}

uint64_t I_dgLibraryImpl::countListLength(CIsffRecordsList& list) {
  CIsffOutStream counter(CIsffOutStream::kLengthCounter);
  writeIsffRecords(counter, list);
  return counter.bytes.tell();
}

uint64_t I_dgLibraryImpl::countRecordLength(CRecHeader& record, bool is3d, OdCodePageId codePage) {
  CIsffOutStream counter(CIsffOutStream::kLengthCounter);
  // A single record has no design header in front of it to set this, and a point takes 12 bytes in
  // 3D but 8 in 2D. The code page matters too, as it can change the length of encoded text.
  counter.is3d = is3d;
  counter.codePage = codePage;
  record.write(counter);
  return counter.bytes.tell();
}
