#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

#include <tinyxml.h>

#include <QLocale>

const char OdDgXmlPropertyList::kText[] = "<ChildXmlText>";

int OdDgXmlPropertyList::find(const OdString& wanted) const {
  for (size_t i = 0; i < items.size(); ++i)
    if (items[i].getName() == wanted) return int(i);
  return -1;
}

bool OdDgXmlPropertyList::has(int index) const { return index >= 0 && index < int(items.size()); }

const OdDgXmlProperty* OdDgXmlPropertyList::findProperty(const OdString& wanted) const {
  const int i = find(wanted);
  return i < 0 ? nullptr : &items[size_t(i)];
}

OdString OdDgXmlPropertyList::getValue(const OdString& wanted, const OdString& usual) const {
  const OdDgXmlProperty* p = findProperty(wanted);
  return p ? p->getValue() : usual;
}

void OdDgXmlPropertyList::setProperty(const OdDgXmlProperty& p) {
  const int i = find(p.getName());
  if (i < 0)
    items.push_back(p);
  else
    items[size_t(i)] = p;
}

bool OdDgXmlPropertyList::removeProperty(const OdString& wanted) {
  const int i = find(wanted);
  if (i >= 0) items.erase(items.begin() + i);
  return i >= 0;
}

OdDgXmlProperty OdDgXmlPropertyList::getProperty(const OdString& wanted, const OdString& usual,
                                                 bool remove) {
  const OdDgXmlProperty* const found = findProperty(wanted);
  const OdDgXmlProperty p = found ? *found : OdDgXmlProperty(wanted, usual);
  if (remove) removeProperty(wanted);
  return p;
}

const OdDgXmlProperty& OdDgXmlPropertyList::getAt(int index) const {
  if (!has(index)) throw OdError(eInvalidIndex);
  return items[size_t(index)];
}

void OdDgXmlPropertyList::insertProperty(const OdDgXmlProperty& p, int index) {
  items.insert(has(index) ? items.begin() + index : items.end(), p);
}

bool OdDgXmlPropertyList::removeAt(int index) {
  if (!has(index)) return false;
  items.erase(items.begin() + index);
  return true;
}

void OdDgXmlPropertyList::setPropertyUnlessDefault(const OdDgXmlProperty& p,
                                                   const OdString& usual) {
  if (!p.isComplex() && p.getValue() == usual)
    removeProperty(p.getName());
  else
    setProperty(p);
}

void OdDgXmlPropertyList::mergeProperty(const OdDgXmlProperty& p) {
  const int i = find(p.getName());
  if (i < 0 || !p.isComplex() || !items[size_t(i)].isComplex()) {
    setProperty(p);
    return;
  }
  OdDgXmlPropertyList joined = items[size_t(i)].getList();
  mergeXmlPropertyLists(p.getList(), joined);
  items[size_t(i)] = OdDgXmlProperty(joined);
}

void mergeXmlPropertyLists(const OdDgXmlPropertyList& from, OdDgXmlPropertyList& into) {
  for (const OdDgXmlProperty& p : from.items) into.mergeProperty(p);
}

namespace {

// The number that a text begins with.
OdString leading(const OdString& s, const char* allowed) {
  int n = 0;
  const OdString t = s.trimmed();
  while (n < t.size() && strchr(allowed, t[n].toLatin1() ? t[n].toLatin1() : '?')) ++n;
  return t.left(n);
}

double toDouble(OdString s) {
  for (s = leading(s, "+-.0123456789eE"); !s.isEmpty(); s.chop(1)) {
    bool ok;
    const double v = QLocale::c().toDouble(s, &ok);
    if (ok) return v;
  }
  return 0;
}

}  // namespace

bool OdDgXmlProperty::getBoolValue(const OdString& trueText, const OdString& falseText,
                                   bool exact) const {
  if (complex_ || value_ == trueText) return !complex_;
  return !exact && value_ != falseText && odEqualNoCase(value_, trueText);
}

int OdDgXmlProperty::getIntValue() const { return leading(value_, "+-0123456789").toInt(); }

double OdDgXmlProperty::getDoubleValue() const { return toDouble(value_); }

OdGePoint2d OdDgXmlProperty::getPoint2dValue() const {
  const OdString x = leading(value_, "+-.0123456789eE");
  OdString rest = value_.trimmed().mid(x.size());
  while (rest.startsWith(',') || rest.startsWith(' ')) rest.remove(0, 1);
  return {toDouble(x), toDouble(rest)};
}

void OdDgXmlProperty::setPoint2dValue(const OdGePoint2d& p, int precision) {
  setValue(OdString::number(p.x, 'f', precision) + ", " + OdString::number(p.y, 'f', precision));
}

// TinyXML itself recurses, so deep nesting is told from the text.
static bool isTooDeep(const QByteArray& xml) {
  int depth = 0;
  for (int i = 0; i + 1 < xml.size(); ++i) {
    if (xml[i] == '<' && xml[i + 1] == '/')
      --depth;
    else if (xml[i] == '<' && ++depth > 1000)
      return true;
    else if (xml[i] == '/' && xml[i + 1] == '>')
      --depth;
  }
  return false;
}

static OdDgXmlPropertyList readElement(const TiXmlElement& e) {
  OdDgXmlPropertyList list;
  list.name = OdString::fromUtf8(e.Value());
  for (const TiXmlAttribute* a = e.FirstAttribute(); a; a = a->Next())
    list.items.emplace_back(OdString::fromUtf8(a->Name()), OdString::fromUtf8(a->Value()));
  for (const TiXmlElement* child = e.FirstChildElement(); child;
       child = child->NextSiblingElement()) {
    const OdDgXmlPropertyList inner = readElement(*child);
    if (inner.items.size() == 1 && inner.items[0].getName() == inner.kText)
      list.items.emplace_back(inner.name, inner.items[0].getValue(), true);
    else
      list.items.emplace_back(inner);
  }
  if (!e.FirstChildElement() && e.FirstChild())
    list.items.emplace_back(list.kText, OdString::fromUtf8(e.FirstChild()->Value()));
  return list;
}

OdDgXmlPropertyList readXmlPropertyList(const OdString& xml, bool condense) {
  const QByteArray utf8 = xml.toUtf8();
  if (isTooDeep(utf8)) return {};
  TiXmlBase::SetCondenseWhiteSpace(condense);
  TiXmlDocument document;
  document.Parse(utf8.constData(), nullptr, TIXML_ENCODING_UTF8);
  const TiXmlElement* root = document.Error() ? nullptr : document.RootElement();
  return root ? readElement(*root) : OdDgXmlPropertyList();
}

static void writeElement(const OdDgXmlPropertyList& list, TiXmlElement& e) {
  for (const OdDgXmlProperty& p : list.items) {
    const QByteArray name = p.getName().toUtf8(), value = p.getValue().toUtf8();
    if (p.isComplex() || p.isElement()) {
      TiXmlElement child(name.constData());
      if (p.isComplex())
        writeElement(p.getList(), child);
      else
        child.InsertEndChild(TiXmlText(value.constData()));
      e.InsertEndChild(child);
    } else if (p.getName() == list.kText) {
      e.InsertEndChild(TiXmlText(value.constData()));
    } else {
      e.SetAttribute(name.constData(), value.constData());
    }
  }
}

OdString writeXmlPropertyList(const OdDgXmlPropertyList& list) {
  TiXmlElement root(list.name.toUtf8().constData());
  writeElement(list, root);
  TiXmlPrinter printer;
  printer.SetStreamPrinting();
  root.Accept(&printer);
  return OdString::fromUtf8(printer.CStr()) + "\r\n";
}
