/*
 * Names object types for display and manages custom properties, which have two levels: titles, and
 * keys with their values under each title. Setting a property creates its title on demand, and
 * removing the last key of a title drops the title too. Reading creates nothing.
 */
#include "host/document/RObject.h"

#include <QDebug>

// The type's number is the index into the table, so the names must stand in the order of the enum,
// and the argument must be below TypeCount.
QString RObject::getTypeName(Type type) {
  static const char* const names[] = {"DocumentVariables",
                                      "Layer",
                                      "Linetype",
                                      "Block",
                                      "Layout",
                                      "View",
                                      "Point",
                                      "Line",
                                      "XLine",
                                      "Ray",
                                      "Arc",
                                      "Circle",
                                      "Ellipse",
                                      "Solid",
                                      "Trace",
                                      "Face",
                                      "Spline",
                                      "Polyline",
                                      "Text",
                                      "Attribute",
                                      "AttributeDefinition",
                                      "Hatch",
                                      "Image",
                                      "Leader",
                                      "Viewport",
                                      "BlockReference",
                                      "DimAligned",
                                      "DimRotated",
                                      "DimRadial",
                                      "DimDiametric",
                                      "DimOrdinate",
                                      "DimAngular"};
  // Stops the build when a type is added without a name, but can't notice two names in the wrong
  // order.
  static_assert(std::size(names) == TypeCount);
  return QString::fromLatin1(names[type]);
}

// The default serves both for an unknown title and for an unknown key under a known one.
QVariant RObject::getCustomProperty(const QString& title, const QString& key,
                                    const QVariant& defaultValue) const {
  const auto properties = customProperties_.constFind(title);
  return properties == customProperties_.constEnd() ? defaultValue
                                                    : properties->value(key, defaultValue);
}

void RObject::setCustomProperty(const QString& title, const QString& key, const QVariant& value) {
  // A value already stored under the same title and key is replaced.
  customProperties_[title].insert(key, value);
}

void RObject::removeCustomProperty(const QString& title, const QString& key) {
  const auto properties = customProperties_.find(title);
  if (properties == customProperties_.end()) return;
  properties->remove(key);
  // Without this, a title with no keys left would still turn up for code that walks through the
  // titles.
  if (properties->isEmpty()) customProperties_.erase(properties);
}

QDebug operator<<(QDebug debug, const RObject& object) {
  QDebugStateSaver saver(debug);
  debug.noquote().nospace() << RObject::getTypeName(object.getType()) << " 0x"
                            << QString::number(object.getHandle(), 16) << " (id " << object.getId()
                            << ")";
  return debug;
}
