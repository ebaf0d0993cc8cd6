// A part of a text that is computed. A text entity with fields owns one for all of its text, as
// "TEXT" in "ACAD_FIELD" of its extension dictionary. The code of that one is the text with a mark
// for each child,
//
//   Drawn by %<\_FldIdx 0>%
//
// and the code of a child says what is to stand there: \AcVar Author \f "%tc1". The entity itself
// holds the outcome of the last evaluation.
#pragma once

#include "kit/database/OdDbObject.h"

class OdDbField : public OdDbObject {
  ODDB_DECLARE(OdDbField, OdDbObject)
  struct Value {
    enum Type : int {
      kUnknown = 0,
      kInteger = 1,
      kReal = 2,
      kText = 4,
      kDate = 8,
      kPoint2d = 16,
      kPoint3d = 32,
      kObject = 64,
      kGeneral = 512
    };
    enum Flags : int { kAbsent = 1 };
    int flags = 0;
    Type type = kUnknown;
    int integer = 0;
    double real = 0;
    OdString text;
    OdGePoint3d point;
    OdDbObjectId object;
    OdBinaryData bytes;  // of a date, and of the types that have no member here
    int unit = 0;
    OdString format, formatted;

    void fields(OdDbFields& f);
  };
  struct Datum {
    OdString key;
    Value value;
  };

  OdString evaluator, code, format;
  std::vector<OdDbObjectId> children, objects;  // objects: those that the code speaks of
  int evaluationOptions = 0, filingOptions = 0, state = 0, status = 0, errorCode = 0;
  OdString errorMessage;
  Value value;
  OdString cachedText;      // the value as it was last shown
  std::vector<Datum> data;  // the evaluator's own

  // The field for all of an entity's text; null when it has none.
  static const OdDbField* of(const OdDbObject& entity);

  void fields(OdDbFields& f) override;
};
