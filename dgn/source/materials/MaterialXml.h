// The fields of a material, an environment or a part of one as attributes of an XML element: stated
// once, read and written. What nobody states is kept as user data.
#pragma once

#include <optional>

#include "dgn/source/materials/OdDgMaterialPattern.h"

class MaterialXml {
 public:
  explicit MaterialXml(OdDgXmlPropertyList& list, bool reading) : list_(list), reading_(reading) {}
  bool reading() const { return reading_; }

  void text(const char* name, OdString& v) {
    if (const auto p = next(name, v)) v = p->getValue();
  }
  void real(const char* name, double& v) {
    if (const auto p = next(name, OdString::number(v, 'f', 6))) v = p->getDoubleValue();
  }
  template <class T>
  void integer(const char* name, T& v) {
    if (const auto p = next(name, OdString::number(int32_t(v)))) v = T(p->getIntValue());
  }
  // Written only where it is set.
  void flag(const char* name, bool& v) {
    if (!reading_ && !v) return;
    if (const auto p = next(name, "true")) v = p->getBoolValue("true");
  }
  // The fields of a child element. What is left of one that is read stays in the list.
  template <class Fields>
  void child(const char* name, Fields fields) {
    const OdDgXmlProperty* found = list_.findProperty(name);
    if (reading_ && !(found && found->isComplex())) return;
    OdDgXmlPropertyList nested = reading_ ? found->getList() : OdDgXmlPropertyList{name};
    MaterialXml f(nested, reading_);
    fields(f);
    list_.setProperty(OdDgXmlProperty(nested));
  }
  void point2d(const OdString& name, OdGePoint2d& v) {
    real((name + ".x").toLatin1(), v.x);
    real((name + ".y").toLatin1(), v.y);
  }
  void point3d(const OdString& name, OdGePoint3d& v, const char* axes = "xyz") {
    double* const values[] = {&v.x, &v.y, &v.z};
    for (int i = 0; i < 3; ++i) real((name + '.' + axes[i]).toLatin1(), *values[i]);
  }

 private:
  // When reading, the field that a name has, if any; it is taken out.
  std::optional<OdDgXmlProperty> next(const char* name, const OdString& value) {
    if (!reading_) {
      list_.items.emplace_back(name, value);
      return {};
    }
    const OdDgXmlProperty* p = list_.findProperty(name);
    if (!p || p->isComplex()) return {};
    const OdDgXmlProperty found = *p;
    list_.removeProperty(name);
    return found;
  }
  OdDgXmlPropertyList& list_;
  bool reading_;
};
