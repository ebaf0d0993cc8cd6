/*
 * Reads and writes the sheet record in three parts of 56, 32 and 224 bytes, and tells whether a
 * sheet differs from a plain one. A record that ends before a part leaves that part's members as
 * they were.
 */
#include "dgn/source/elements/linkages/OdDgSheetModelLinkage.h"

ODRX_DEFINE(OdDgSheetModelLinkage)
ODRX_DEFINE(OdDgSheetAnnotationScaleLinkage)
ODRX_DEFINE(OdDgSheetModelExtensionLinkage)

bool OdDgSheetModelLinkage::isNonDefault() const {
  const auto differs = [](double value, double usual) { return std::fabs(value - usual) > kGeTol; };
  for (double value :
       {originX_, originY_, rotation_, topMargin_, leftMargin_, bottomMargin_, rightMargin_})
    if (differs(value, 0)) return true;
  const OdDgSheetModelLinkage usual;
  // Any flag is enough, so a new linkage, which has two, answers true.
  return sheetFlags_ || differs(sheetFactor_, 1) ||
         (differs(width_, 0) && differs(width_, usual.width_)) ||
         (differs(height_, 0) && differs(height_, usual.height_));
}

void OdDgSheetModelLinkage::fields(OdDgFiler& f) {
  if (endsBefore(f, 56)) return;
  f.u32(sheetFlags_);
  f.u32(carried_[0]);
  for (double* v : {&originX_, &originY_, &rotation_, &width_, &height_}) f.real(*v);
  f.u32(carried_[1]);
  f.u32(carried_[2]);

  if (endsBefore(f, 32)) return;
  if (!f.reading()) {
    const uint32_t system =
        paperUnit_.system == 1 || paperUnit_.system == 2 ? uint32_t(paperUnit_.system) : 0;
    // Bits 0 to 2 hold the base and bits 3 to 5 the system; the higher ones stay as they were
    // read. Base 1 and system 1 give 1 | 1 << 3 = 9, the initial unitWord_.
    unitWord_ = (unitWord_ & ~0x3Fu) | (paperUnit_.base == 1) | system << 3;
  }
  f.u32(unitWord_);
  f.u32(carried_[3]);
  f.real(paperUnit_.numerator);
  f.real(paperUnit_.denominator);
  OdString label = paperUnit_.label.left(3);
  f.text(label, 4);
  if (f.reading()) {
    const uint32_t system = unitWord_ >> 3 & 7;
    paperUnit_.base = (unitWord_ & 7) == 1;
    paperUnit_.system = system == 1 || system == 2 ? int32_t(system) : 0;
    paperUnit_.label = label;
  }

  if (endsBefore(f, 224)) return;
  f.bytes(carriedDoubles_.data(), carriedDoubles_.size());
  for (double* v : {&topMargin_, &leftMargin_, &bottomMargin_, &rightMargin_, &sheetFactor_})
    f.real(*v);
}
