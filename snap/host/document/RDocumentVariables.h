#pragma once

#include <QVector>

#include "host/core/KV.h"
#include "host/document/RObject.h"
#include "host/shapes/RVector.h"

// The settings that every document has; invalid until they are set. Colours are kept as RColor, and
// a QColor converts to one, but it can't say by block.
class RDocumentVariables : public RObjectOf<RDocumentVariables, RObject::DocumentVariables> {
 public:
  using RObjectOf::RObjectOf;

  QVariant getKnownVariable(KV::KnownVariable variable, const QVariant& defaultValue = {}) const;
  void setKnownVariable(KV::KnownVariable variable, const QVariant& value);
  void setKnownVariable(KV::KnownVariable variable, const RVector& value) {
    setKnownVariable(variable, QVariant::fromValue(value));
  }
  static QString getVariableName(KV::KnownVariable variable);  // "DIMSCALE"
  const QString& getDimensionFont() const { return dimensionFont_; }
  void setDimensionFont(const QString& name) { dimensionFont_ = name; }

 private:
  QVector<QVariant> known_;
  QString dimensionFont_;
};
