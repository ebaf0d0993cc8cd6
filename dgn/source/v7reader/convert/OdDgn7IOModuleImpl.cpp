#include "dgn/source/v7reader/convert/OdDgn7IOModuleImpl.h"

#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/v7reader/convert/Dgn7Converter.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"

namespace {

struct OdDgn7IOModuleImpl : OdDgn7IOModule {
  void initApp() override { odrxLoadModule("DA_Da"); }
  void uninitApp() override { odrxUnloadModule("DA_Da"); }

  void readDesignFile(OdDgDatabase& database, const OdString& path) override {
    const auto design = I_dgLibraryImpl::readFile(path);
    Dgn7Converter(database, design.get()).convertDesign();
  }

  void readDesignStream(OdDgDatabase& database, OdStreamBuf& stream) override {
    const auto design = I_dgLibraryImpl::readStream(stream);
    Dgn7Converter(database, design.get()).convertDesign();
  }

  void convertV7ElementData(OdDgElement& parent, OdByteReader elements) override {
    if (!parent.database()) throw OdError(eNoDatabase);
    CIsffInStream s(elements);
    CIsffRecordsList records;
    readIsffRecords(s, records);
    Dgn7Converter converter(*parent.database());
    converter.convertRecordsInto(records, parent);
    converter.finish();
  }
};

}  // namespace

const OdRxStaticModule kOdDgn7Modules[] = {odStaticModule<OdDgn7IOModuleImpl>("DA_Dov7EV"),
                                           {nullptr, nullptr}};
