/*
 * Loads V7 designs into a database, from a path, from a stream or from the element data held by
 * one element. The two entry points for whole designs parse everything first and then let a
 * Dgn7Converter walk the result. The third has only a bare list of records, so it takes the
 * converter through its steps itself and has to end with finish().
 */
#include "dgn/source/v7reader/convert/OdDgn7IOModuleImpl.h"

#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/v7reader/convert/Dgn7Converter.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace {

// V7 designs don't name the code page of their texts.
OdCodePageId hostCodePage() {
  return odSystemServices() ? odSystemServices()->systemCodePage() : kCodePage1252;
}

struct OdDgn7IOModuleImpl : OdDgn7IOModule {
  void initApp() override { odrxLoadModule("DA_Da"); }
  void uninitApp() override { odrxUnloadModule("DA_Da"); }

  void readDesignFile(OdDgDatabase& database, const OdString& path) override {
    const auto design = I_dgLibraryImpl::readFile(path, hostCodePage());
    Dgn7Converter(database, design.get()).convertDesign();
  }

  void readDesignStream(OdDgDatabase& database, OdStreamBuf& stream) override {
    const auto design = I_dgLibraryImpl::readStream(stream, hostCodePage());
    Dgn7Converter(database, design.get()).convertDesign();
  }

  void convertV7ElementData(OdDgElement& parent, OdByteReader elements) override {
    // The converter writes into the parent's database, so an element that belongs to none is
    // refused before anything is read.
    if (!parent.database()) throw OdError(eNoDatabase);
    CIsffInStream s(elements);
    s.codePage = hostCodePage();
    CIsffRecordsList records;
    readIsffRecords(s, records);
    Dgn7Converter converter(*parent.database());
    converter.convertRecordsInto(records, parent);
    // The stream counts damage while it is read, so the number is complete only after
    // readIsffRecords().
    converter.countDamaged(s.damaged);
    converter.finish();
  }
};

}  // namespace

const OdRxStaticModule kOdDgn7Modules[] = {odStaticModule<OdDgn7IOModuleImpl>("DA_Dov7EV"),
                                           {nullptr, nullptr}};
