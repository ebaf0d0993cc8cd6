// Classes that record their changes themselves.
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/models/OdDgModel.h"
#include "tests/support/newDesign.h"

namespace {

// Its reading is in no record, and so no copy of it can bring that back.
struct Gauge : OdDgLine3d {
  static constexpr uint16_t kSetReading = 40;
  double reading = 0;
  int recorded = 0;

  void setReading(double value) {
    prepareWrite(false);
    if (OdDgUndoFiler* filer = database()->getUndoFiler()) {
      // Writes the old value before it is overwritten. The operation is filed under the class of
      // the line, which applyUndoRecord compares with.
      filer->writeOperation(OdDgLine3d::rxClass(), kSetReading).f64(reading);
      ++recorded;
    }
    reading = value;
  }
  void applyUndoRecord(OdDgUndoFiler& filer, const OdRxClass* type) override {
    if (type != OdDgLine3d::rxClass()) return OdDgLine3d::applyUndoRecord(filer, type);
    // Values are read in the order of writing, the operation number before the reading.
    if (filer.operation().u16() == kSetReading) reading = filer.operation().f64();
  }
};

struct Undo : NewDesign {
  OdSmartPtr<Gauge> gauge = odNew<Gauge>();
  Undo() { database->getActiveModelId().open<OdDgModel>(kOdDgForWrite)->addElement(gauge); }
};

// The records hold 0, 1 and 2. The inner abort takes back the last one and gives 2; the outer
// abort also takes back those of the ended level, 2 to 1 to 0.
TEST_F(Undo, OperationsAreTakenBackToTheMarkOfTheirTransaction) {
  database->startTransaction();
  gauge->setReading(1);
  database->startTransaction();
  gauge->setReading(2);
  database->endTransaction();
  database->startTransaction();
  gauge->setReading(3);
  gauge->erase();
  database->abortTransaction();
  EXPECT_EQ(gauge->reading, 2);
  EXPECT_FALSE(gauge->isErased());
  database->abortTransaction();
  EXPECT_EQ(gauge->reading, 0);
}

// Each change lacks a filer for another reason: no transaction, recording off in the database,
// recording off in the element.
TEST_F(Undo, ThereIsNoFilerWhereNothingIsRecorded) {
  gauge->setReading(1);
  database->startTransaction();
  database->disableUndoRecording(true);
  gauge->setReading(2);
  database->disableUndoRecording(false);
  gauge->disableUndoRecording(true);
  gauge->setReading(3);
  database->abortTransaction();
  EXPECT_EQ(gauge->recorded, 0);
  EXPECT_EQ(gauge->reading, 3);
}

}  // namespace
