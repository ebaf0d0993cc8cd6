// Whole V7 designs: the way in for everybody who reads or writes one.
#pragma once

#include "dgn/source/v7reader/records/CIsffRecordsList.h"
#include "kit/runtime/OdStreamBuf.h"

class CIsffDesign : public CIsffRecordsList {
 public:
  std::vector<uint8_t> trailer;  // what the file holds behind its end word
  // A little is usual. More is content that a damaged element has cut off.
  bool isCutOff() const { return trailer.size() > 4096; }
  bool lacksEnd = false;     // the file stops without its end word
  IsffCountsByType damaged;  // the elements of the file that couldn't be read
};

struct I_dgLibraryImpl {
  // A design always begins with its header (getDesignHeader). Whatever else the data are, or when
  // they can't be read: eInvalidInput. The code page is that of texts, which V7 files don't name.
  static std::unique_ptr<CIsffDesign> readFile(const OdString& path,
                                               OdCodePageId codePage = kCodePage1252);
  static std::unique_ptr<CIsffDesign> readStream(OdStreamBuf& stream,
                                                 OdCodePageId codePage = kCodePage1252);
  static std::unique_ptr<CIsffDesign> readBytes(OdByteReader bytes,
                                                OdCodePageId codePage = kCodePage1252);

  // What new designs begin with: "seed3d.dgn" or "seed2d.dgn" in the current folder.
  static std::unique_ptr<CIsffDesign> readSeedFile(bool is3d);

  // Replaces the file only once the whole design is written.
  static void writeToPath(const OdString& path, CIsffDesign& design,
                          OdCodePageId codePage = kCodePage1252);
  static std::vector<uint8_t> writeBytes(CIsffDesign& design,
                                         OdCodePageId codePage = kCodePage1252);

  // How many bytes they take when they are written, however many that are.
  static uint64_t countListLength(CIsffRecordsList& list);
  static uint64_t countRecordLength(CRecHeader& record, bool is3d,
                                    OdCodePageId codePage = kCodePage1252);
};
