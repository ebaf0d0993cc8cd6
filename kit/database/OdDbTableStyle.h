// The style "Standard" that programs expect for tables. Those that a file holds are carried as they
// are (OdDbProxyObject); our tables have their own settings.
#pragma once

#include "kit/database/OdDbObject.h"

class OdDbTableStyle : public OdDbObject {
  ODDB_DECLARE(OdDbTableStyle, OdDbObject)
  OdDbObjectId textStyle;
  // Of the margin, the text and the title.
  double margin = 0.06, textHeight = 0.18, titleHeight = 0.25;

  // DWG files since 2004.
  void fields(OdDbFields& f) override;
  const OdRxClass* saveAs(const OdDbFields& f) const override;  // DXF files have none

 private:
  // What is shown of the cells of one kind.
  struct Cells {
    const char* name;
    double height;
    int alignment;
    int merging;
  };
  void cellFields(OdDbFields& f, const Cells& cells, OdDbObjectId style, int borders);
  void fieldsBefore2010(OdDbFields& f);
};
