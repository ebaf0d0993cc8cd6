#include "host/document/RDocumentVariables.h"

#include <QMetaEnum>

QVariant RDocumentVariables::getKnownVariable(KV::KnownVariable variable,
                                              const QVariant& defaultValue) const {
  const QVariant value = known_.value(variable);
  return value.isValid() ? value : defaultValue;
}

void RDocumentVariables::setKnownVariable(KV::KnownVariable variable, const QVariant& value) {
  if (known_.isEmpty()) known_.resize(KV::KnownVariableCount);
  known_[variable] = value;
}

QString RDocumentVariables::getVariableName(KV::KnownVariable variable) {
  return QMetaEnum::fromType<KV::KnownVariable>().valueToKey(variable);
}
