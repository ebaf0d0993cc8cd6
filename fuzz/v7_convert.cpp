// A V7 design that becomes elements, is drawn and saved; the same bytes as the symbol of a line
// style.
#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgn8File.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/v7reader/convert/Dgn7Converter.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/dgn.h"

struct QuietServices : OdDgHostAppServices {
  void warning(const OdString&) override {}
};

// The try block spans the whole function, so bytes that fail as a symbol end only this conversion,
// and the caller goes on to read them as a design.
static void convertSymbol(OdByteReader bytes, OdDgHostAppServices& services) try {
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  database->setHostAppServices(&services);
  database->initializeNewDatabase(false);
  const auto cell = OdDgCellHeader3d::createObject();
  // The cell belongs to the database, outside any model, before the records are converted into it.
  database->addNonModelElement(cell);
  CIsffInStream stream(bytes);
  CIsffRecordsList records;
  readIsffRecords(stream, records);
  Dgn7Converter converter(*database);
  converter.convertRecordsInto(records, *cell);
  converter.finish();
} catch (const OdError&) {
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const DgnModule module;
  static OdStaticRxObject<QuietServices> services;
  // Qt's messages are dropped, since damaged input could otherwise flood the output.
  qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
  convertSymbol(OdByteReader(data, size), services);
  try {
    // Bytes that are no design throw here, which skips the conversion, the drawing and the saving.
    const auto design = I_dgLibraryImpl::readBytes(OdByteReader(data, size));
    const OdDgDatabasePtr database = OdDgDatabase::createObject();
    database->setHostAppServices(&services);
    // The converter is a temporary that ends with this statement, while the design it points to
    // lives on to the end of the block.
    Dgn7Converter(*database, design.get()).convertDesign();
    OdGiContextForDgDatabase context(database.get());
    OdGiGeometrySimplifier sink;
    database->getModelTable()->forEach(
        kOdDgForRead, [&](OdDgModel& m) { OdGiBaseVectorizer(sink, &context).draw(m); });
    // The file object exists only for this statement: saving is exercised and its result is thrown
    // away.
    OdDgn8FileController(*database, [](const OdString&) {}).save(*odNew<OdDgFile>());
  } catch (const OdError&) {
  }
  return 0;
}
