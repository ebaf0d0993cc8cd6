// Brings the fields in the texts of a drawing up to date.
#pragma once

#include "kit/runtime/OdRxModule.h"

class OdDbDatabase;

class ExFieldEvaluatorModule : public OdRxModule {
  ODRX_DECLARE(ExFieldEvaluatorModule, OdRxModule)
  void initApp() override {
    OdRxClass::registerClass<ExFieldEvaluatorModule>("ExFieldEvaluatorModule");
  }

  // Fields that name a property of the drawing (Title, Subject, Author, Keywords, Comments,
  // HyperlinkBase, LastSavedBy) show it, unless it is empty. All others keep what they showed when
  // the drawing was saved.
  void evaluateFields(OdDbDatabase& database) const;
};
