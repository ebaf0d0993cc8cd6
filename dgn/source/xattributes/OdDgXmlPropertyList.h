// An XML element as a list of named values: attributes, texts, and nested lists.
#pragma once

#include <vector>

#include "kit/geometry/OdGeValues.h"

class OdDgXmlProperty;

class OdDgXmlPropertyList {
 public:
  // The name of a value that stands for the text between an element's tags.
  static const char kText[];

  OdString name;  // of the element
  std::vector<OdDgXmlProperty> items;

  OdDgXmlPropertyList() = default;
  explicit OdDgXmlPropertyList(const OdString& elementName);
  const OdString& getName() const { return name; }
  void setName(const OdString& elementName) { name = elementName; }
  void clear();  // the name too

  bool hasProperty(const OdString& name) const { return find(name) >= 0; }
  const OdDgXmlProperty* findProperty(
      const OdString& name) const;  // the first; null when there is none
  // Copies the first of that name, which may leave the list; false when there is none.
  bool findProperty(const OdString& name, OdDgXmlProperty& found, bool remove = false);
  const OdDgXmlPropertyList& getList(const OdString& name) const;  // the first, or an empty one
  std::vector<const OdDgXmlPropertyList*> findLists(const OdString& name) const;
  OdString getValue(const OdString& name, const OdString& usual = {}) const;
  void setProperty(const OdDgXmlProperty& p);  // in place of the first of that name, or behind all
  bool removeProperty(const OdString& name);
  // The first of that name, or one with the usual value; it may leave the list.
  OdDgXmlProperty getProperty(const OdString& name, const OdString& usual, bool remove = false);
  const OdDgXmlProperty& getAt(int index) const;  // eInvalidIndex for a place that isn't there
  void insertProperty(const OdDgXmlProperty& p, int index);  // there: behind all
  bool removeAt(int index);
  // A value that equals the usual one is not kept.
  void setPropertyUnlessDefault(const OdDgXmlProperty& p, const OdString& usual);
  // A nested list is joined into every one of its name rather than replacing them.
  void mergeProperty(const OdDgXmlProperty& p);

 private:
  int find(const OdString& name) const;
  bool has(int index) const;
};

class OdDgXmlProperty {
 public:
  OdDgXmlProperty() = default;
  explicit OdDgXmlProperty(const OdString& name) : name_(name) {}
  OdDgXmlProperty(const OdString& name, const OdString& value, bool element = false)
      : name_(name), value_(value), element_(element) {}
  OdDgXmlProperty(const OdString& name, double value, int precision) : name_(name) {
    setDoubleValue(value, precision);
  }
  OdDgXmlProperty(const OdString& name, int value)
      : OdDgXmlProperty(name, OdString::number(value)) {}
  OdDgXmlProperty(const OdString& name, bool value, const OdString& trueText,
                  const OdString& falseText)
      : OdDgXmlProperty(name, value ? trueText : falseText) {}
  OdDgXmlProperty(const OdString& name, const OdGePoint2d& value) : name_(name) {
    setPoint2dValue(value, 6);
  }
  explicit OdDgXmlProperty(OdDgXmlPropertyList list)
      : name_(list.name), list_(std::move(list)), complex_(true) {}

  const OdString& getName() const { return name_; }
  void setName(const OdString& name) { name_ = name; }
  bool isComplex() const { return complex_; }  // a nested list, without a value
  bool isElement() const { return element_; }  // written as <name>value</name>, not as an attribute
  const OdDgXmlPropertyList& getList() const { return list_; }
  OdDgXmlPropertyList& editList() { return list_; }  // of a nested list; its name stays
  void setList(const OdDgXmlPropertyList& list) { *this = OdDgXmlProperty(list); }
  void clear() { *this = {}; }

  // Numbers have a period, whatever the locale; what isn't one reads as 0.
  const OdString& getValue() const { return value_; }
  int getIntValue() const;
  double getDoubleValue() const;
  // True for the true text, unless it must be exact in capital letters as well.
  bool getBoolValue(const OdString& trueText, const OdString& falseText = {},
                    bool exact = false) const;
  OdGePoint2d getPoint2dValue() const;
  void setValue(const OdString& value) { *this = {name_, value}; }
  void setElementValue(const OdString& value) { *this = {name_, value, true}; }
  void setDoubleValue(double value, int precision) {
    setValue(OdString::number(value, 'f', precision));
  }
  void setPoint2dValue(const OdGePoint2d& p, int precision);

 private:
  OdString name_, value_;
  OdDgXmlPropertyList list_;
  bool complex_ = false, element_ = false;
};

// A nested list is joined into the first one of its name.
void mergeXmlPropertyLists(const OdDgXmlPropertyList& from, OdDgXmlPropertyList& into);

// Empty for text that is no XML, or nested beyond all reason. Blanks within texts count as one when
// condensed.
OdDgXmlPropertyList readXmlPropertyList(const OdString& xml, bool condense = true);
// Behind what a list holds already; it stays as it is for such text.
void readXmlPropertyList(const OdString& xml, OdDgXmlPropertyList& into, bool condense = true);
// On one line, or on many with four blanks for each level.
OdString writeXmlPropertyList(const OdDgXmlPropertyList& list, bool indented = false);
