// The elements of page markup, and the shapes and brushes that their properties describe. A
// property is an attribute, an element of its own (<Path.Data>), or the key of a shared resource.
#pragma once

#include <QHash>
#include <QXmlStreamReader>

#include "kit/dwf/W2dObjects.h"
#include "kit/dwf/XamlGeometry.h"

struct XamlNode {
  OdString name;
  QXmlStreamAttributes attributes;
  std::vector<XamlNode> children;

  // The element that the reader stands on, with all below it.
  static XamlNode read(QXmlStreamReader& xml);

  QStringRef operator[](const char* attribute) const {
    return attributes.value(QLatin1String(attribute));
  }
};

// The bytes must outlive the result.
QByteArray xamlText(const std::vector<uint8_t>& bytes);

struct XamlBrush {
  const XamlNode* node = nullptr;  // none for a bare colour
  std::optional<WT_RGBA32> color;  // none for pictures, patterns and what can't be seen
};

// The shared resources of a page, and with them the properties of its elements.
class XamlResources {
 public:
  void add(const XamlNode& dictionary);

  XamlBrush brush(const XamlNode& owner, const char* property) const;
  XamlOutline outline(const XamlNode& owner, const char* property) const;
  OdGeMatrix2d matrix(const XamlNode& owner, const char* property) const;

 private:
  // Null where the property is absent or a plain attribute.
  const XamlNode* element(const XamlNode& owner, const char* property) const;

  QHash<OdString, XamlNode> byKey_;
};
