// The rows and columns of a table. They belong to it: changing one opens the table for writing, and
// one that has left its table has no cells.
#pragma once

#include "dgn/source/tableelements/OdDgTableValues.h"
#include "kit/runtime/OdRxObject.h"

class OdDgTableElement;

// What rows and columns share. The size of a row is its height, of a column its width.
class OdDgTableStrip : public OdRxObject {
  ODRX_DECLARE(OdDgTableStrip, OdRxObject)
  enum Direction { kRows, kColumns };
  virtual Direction direction() const = 0;

  ODDG_PLAIN(uint32_t, RegionKind, regionKind_)  // these two are kept right by the table
  ODDG_PLAIN(uint32_t, Index, index_)
  OdDgTableElement* getTable() const { return table_; }
  void setTable(OdDgTableElement* table) { table_ = table; }
  bool isModified() const { return isModified_; }
  void setModified(bool modified) { isModified_ = modified; }

  double getSize() const { return size_; }
  void setSize(double size);  // no less than its cells need, merged ones apart
  void applySize(double size, bool keepContentMinimum);  // likewise, without opening the table
  bool getLock() const { return isLocked_; }             // is stored, and limits nothing
  void setLock(bool locked);
  // The least height that some files give a row, or 0. It is only carried, and scaled with the
  // table.
  ODDG_PLAIN(double, FixedMinimum, fixedMinimum_)
  void scale(double factor);  // without its cells

  void fields(OdDgFiler& f);
  void copyFrom(const OdRxObject* source) override;  // of its own class; the table stays

 private:
  uint32_t regionKind_ = OdDgTableRegion::kBody, index_ = 0;
  double size_ = 1, fixedMinimum_ = 0;
  bool isLocked_ = false, isModified_ = false;
  OdDgTableElement* table_ = nullptr;
};

class OdDgTableRowElement : public OdDgTableStrip {
  ODRX_DECLARE(OdDgTableRowElement, OdDgTableStrip)
  Direction direction() const override { return kRows; }
  double getHeight() const { return getSize(); }
  void setHeight(double height) { setSize(height); }
  void applyHeight(double height, bool keepMinimum) { applySize(height, keepMinimum); }
  bool getHeightLock() const { return getLock(); }
  void setHeightLock(bool locked) { setLock(locked); }
  double getWidth() const;  // of the table
};
using OdDgTableRowElementPtr = OdSmartPtr<OdDgTableRowElement>;

class OdDgTableColumnElement : public OdDgTableStrip {
  ODRX_DECLARE(OdDgTableColumnElement, OdDgTableStrip)
  Direction direction() const override { return kColumns; }
  double getWidth() const { return getSize(); }
  void setWidth(double width) { setSize(width); }
  void applyWidth(double width, bool keepMinimum) { applySize(width, keepMinimum); }
  bool getWidthLock() const { return getLock(); }
  void setWidthLock(bool locked) { setLock(locked); }
  double getHeight() const;  // of the table
};
using OdDgTableColumnElementPtr = OdSmartPtr<OdDgTableColumnElement>;
