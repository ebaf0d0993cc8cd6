/*
 * Turns XML text into nested lists of named properties and back, and offers lookup and merging on
 * those lists. Reading trims and checks the text, parses it with TinyXML and copies the element
 * tree recursively. Attributes become simple properties; child elements become complex ones or,
 * when they hold only text, simple ones marked as elements. Writing relies on that mark to tell a
 * child element from an attribute. Names may repeat within a list, and find answers with the first
 * match.
 */
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

#include <tinyxml.h>

#include <QRegularExpression>
#include <QXmlStreamReader>
#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <mutex>

#include "dgn/source/DgDefsInternal.h"
#include "dgn/source/OdDgLimits.h"

// The name under which an element's own text is kept. Angle brackets can't occur in an XML name,
// so it can't clash with an attribute or a child.
const char OdDgXmlPropertyList::kText[] = "<ChildXmlText>";

OdDgXmlPropertyList::OdDgXmlPropertyList(const OdString& elementName) : name(elementName) {}

void OdDgXmlPropertyList::clear() { *this = {}; }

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

bool OdDgXmlPropertyList::findProperty(const OdString& wanted, OdDgXmlProperty& found,
                                       bool remove) {
  if (!hasProperty(wanted)) return false;
  found = getProperty(wanted, {}, remove);
  return true;
}

const OdDgXmlPropertyList& OdDgXmlPropertyList::getList(const OdString& wanted) const {
  // Callers get a reference, so a missing property needs a list that outlives the call.
  static const OdDgXmlPropertyList kEmpty;
  const OdDgXmlProperty* const p = findProperty(wanted);
  return p ? p->getList() : kEmpty;
}

std::vector<const OdDgXmlPropertyList*> OdDgXmlPropertyList::findLists(
    const OdString& wanted) const {
  std::vector<const OdDgXmlPropertyList*> lists;
  for (const OdDgXmlProperty& p : items)
    if (p.isComplex() && p.getName() == wanted) lists.push_back(&p.getList());
  return lists;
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
  // Has to be a copy, because removing the property below invalidates the pointer. A missing
  // property yields the usual value and isn't added to the list.
  const OdDgXmlProperty p = found ? *found : OdDgXmlProperty(wanted, usual);
  if (remove) removeProperty(wanted);
  return p;
}

const OdDgXmlProperty& OdDgXmlPropertyList::getAt(int index) const {
  if (!has(index)) throw OdError(eInvalidIndex);
  return items[size_t(index)];
}

void OdDgXmlPropertyList::insertProperty(const OdDgXmlProperty& p, int index) {
  // An index outside the list, such as -1, appends.
  items.insert(has(index) ? items.begin() + index : items.end(), p);
}

bool OdDgXmlPropertyList::removeAt(int index) {
  if (!has(index)) return false;
  items.erase(items.begin() + index);
  return true;
}

void OdDgXmlPropertyList::setPropertyUnlessDefault(const OdDgXmlProperty& p,
                                                   const OdString& usual) {
  // A usual value is expressed by absence: getValue with the same default still returns it.
  if (!p.isComplex() && p.getValue() == usual)
    removeProperty(p.getName());
  else
    setProperty(p);
}

static void join(const OdDgXmlProperty& from, OdDgXmlProperty& into) {
  // getList gives read access only, so a copy is merged and put back. This and
  // mergeXmlPropertyLists call each other, one level of nesting at a time.
  OdDgXmlPropertyList joined = into.getList();
  mergeXmlPropertyLists(from.getList(), joined);
  into.setList(joined);
}

void OdDgXmlPropertyList::mergeProperty(const OdDgXmlProperty& p) {
  // A simple property or a new name has nothing to be joined with, so it replaces the first of its
  // name or is appended.
  if (!p.isComplex() || !hasProperty(p.getName())) return setProperty(p);
  for (OdDgXmlProperty& item : items) {
    if (item.getName() != p.getName()) continue;
    item.isComplex() ? join(p, item) : setProperty(p);
  }
}

// Simple values are overwritten and complex ones merged: a=2, b={d=3} merged into a=1, b={c=1}
// gives a=2, b={c=1, d=3}.
void mergeXmlPropertyLists(const OdDgXmlPropertyList& from, OdDgXmlPropertyList& into) {
  for (const OdDgXmlProperty& p : from.items) {
    const OdDgXmlProperty* const there = into.findProperty(p.getName());
    // The item's place is worked out from the pointer because findProperty allows no changes
    // through it.
    if (p.isComplex() && there && there->isComplex())
      join(p, into.items[size_t(there - into.items.data())]);
    else
      into.setProperty(p);
  }
}

bool OdDgXmlProperty::getBoolValue(const OdString& trueText, const OdString& falseText,
                                   bool exact) const {
  // Covers two cases at once: a complex property is false and an exact match is true. Otherwise an
  // exact falseText goes before a match that ignores case: with "T" and "t" as the two texts, "t"
  // is false.
  if (complex_ || value_ == trueText) return !complex_;
  return !exact && value_ != falseText && odEqualNoCase(value_, trueText);
}

int OdDgXmlProperty::getIntValue() const {
  // Reads the leading digits, so "12abc" gives 12 and "abc" gives 0. Values beyond int are
  // clamped: "3000000000" gives 2147483647.
  const long long value = std::strtoll(value_.toLatin1().constData(), nullptr, 10);
  return int(std::clamp<long long>(value, INT_MIN, INT_MAX));
}

double OdDgXmlProperty::getDoubleValue() const { return leadingNumber(value_); }

OdGePoint2d OdDgXmlProperty::getPoint2dValue() const {
  // Receives the place where the first number ends. In "1.5, 2" that is 3; skipping the comma and
  // the blank leads to 5, where the second number starts.
  int at = 0;
  const double x = leadingNumber(value_, &at);
  while (at < value_.size() && (value_[at] == ',' || value_[at] == ' ')) ++at;
  return {x, leadingNumber(value_.mid(at))};
}

void OdDgXmlProperty::setPoint2dValue(const OdGePoint2d& p, int precision) {
  setValue(OdString::number(p.x, 'f', precision) + ", " + OdString::number(p.y, 'f', precision));
}

// TinyXML recurses, so deep nesting has to be told beforehand. What it makes of odd markup can't be
// foreseen: a text with enough tags to be a danger passes only as plain, well-formed XML.
static bool mayBeTooDeep(const OdString& xml) {
  // Nesting can't go deeper than the number of opening brackets, so short texts skip the second
  // parser.
  if (xml.count('<') <= OdDgLimits::kXmlDepth) return false;
  QXmlStreamReader reader(xml);
  reader.setNamespaceProcessing(false);
  for (int depth = 0; !reader.atEnd();) {
    reader.readNext();
    depth += reader.isStartElement() - reader.isEndElement();
    // A DTD or a processing instruction is refused here. The XML declaration is reported as the
    // start of the document and passes.
    if (depth > OdDgLimits::kXmlDepth || reader.isDTD() || reader.isProcessingInstruction())
      return true;
  }
  // A text that the strict reader can't finish is refused too, since its real depth is unknown.
  return reader.hasError();
}

static OdDgXmlPropertyList readElement(const TiXmlElement& e) {
  OdDgXmlPropertyList list;
  list.name = OdString::fromUtf8(e.Value());
  for (const TiXmlAttribute* a = e.FirstAttribute(); a; a = a->Next())
    list.items.emplace_back(OdString::fromUtf8(a->Name()), OdString::fromUtf8(a->Value()));
  for (const TiXmlElement* child = e.FirstChildElement(); child;
       child = child->NextSiblingElement()) {
    OdDgXmlPropertyList inner = readElement(*child);
    // An element with nothing but text is folded into a simple property: <b>5</b> becomes b with
    // value 5, and the last argument marks it as an element. With attributes beside the text it
    // stays a list.
    if (inner.items.size() == 1 && inner.items[0].getName() == inner.kText)
      list.items.emplace_back(inner.name, inner.items[0].getValue(), true);
    else
      list.items.emplace_back(std::move(inner));
  }
  // Text is kept only for an element without child elements, and only its first node is looked at.
  if (!e.FirstChildElement() && e.FirstChild())
    list.items.emplace_back(list.kText, OdString::fromUtf8(e.FirstChild()->Value()));
  return list;
}

// TinyXML drops a text of nothing but blanks, unless it is marked as character data.
static OdString withBlankTextsKept(const OdString& xml) {
  // Matches an opening tag that doesn't close itself, followed by nothing but blanks up to a
  // closing tag. The possessive quantifiers keep long texts from causing backtracking.
  static const QRegularExpression kBlanks(R"((<\w[^<>]*+(?<!/)>)((?: |&#32;|&#x20;)++)(?=</))");
  OdString kept;
  int done = 0;
  for (auto matches = kBlanks.globalMatch(xml); matches.hasNext();) {
    const QRegularExpressionMatch match = matches.next();
    const OdString blanks = match.captured(2);
    kept += xml.midRef(done, match.capturedStart(2) - done);
    // Character references aren't resolved within CDATA, so blanks are counted and written out: a
    // plain one followed by &#32; makes 1 + 1 = 2.
    kept += "<![CDATA[" + OdString(blanks.count(' ') + blanks.count('&'), ' ') + "]]>";
    done = match.capturedEnd();
  }
  return kept + xml.midRef(done);
}

OdDgXmlPropertyList readXmlPropertyList(const OdString& xml, bool condense) {
  // Cuts the text at its first null character. Without one, indexOf gives -1, for which left
  // returns the whole text.
  OdString text = xml.left(xml.indexOf(QChar()));
  if (text.startsWith(QChar::ByteOrderMark)) text.remove(0, 1);
  if (mayBeTooDeep(text)) return {};
  if (!condense) text = withBlankTextsKept(text);
  static std::mutex oneAtATime;  // TinyXML has one switch for the whole process
  const std::lock_guard<std::mutex> lock(oneAtATime);
  // Parse consults this switch as it runs, so setting it and parsing must stay under the same
  // lock.
  TiXmlBase::SetCondenseWhiteSpace(condense);
  TiXmlDocument document;
  // The text has just been converted to UTF-8, so that encoding is passed whatever the declaration
  // says.
  document.Parse(text.toUtf8().constData(), nullptr, TIXML_ENCODING_UTF8);
  const TiXmlElement* root = document.Error() ? nullptr : document.RootElement();
  return root ? readElement(*root) : OdDgXmlPropertyList();
}

void readXmlPropertyList(const OdString& xml, OdDgXmlPropertyList& into, bool condense) {
  const OdDgXmlPropertyList read = readXmlPropertyList(xml, condense);
  // An empty name is the sign of a failed read, and then the target stays as it was. Otherwise
  // items are appended without merging, so names can repeat.
  if (read.name.isEmpty()) return;
  into.name = read.name;
  into.items.insert(into.items.end(), read.items.begin(), read.items.end());
}

static void writeElement(const OdDgXmlPropertyList& list, TiXmlElement& e) {
  for (const OdDgXmlProperty& p : list.items) {
    const QByteArray name = p.getName().toUtf8(), value = p.getValue().toUtf8();
    // Complex and marked properties become child elements, kText becomes text and the rest
    // attributes. Of several attributes with one name, the last value remains.
    if (p.isComplex() || p.isElement()) {
      TiXmlElement child(name.constData());
      if (p.isComplex())
        writeElement(p.getList(), child);
      else
        child.InsertEndChild(TiXmlText(value.constData()));
      // TinyXML inserts a copy, so the child must be complete by now.
      e.InsertEndChild(child);
    } else if (p.getName() == list.kText) {
      e.InsertEndChild(TiXmlText(value.constData()));
    } else {
      e.SetAttribute(name.constData(), value.constData());
    }
  }
}

OdString writeXmlPropertyList(const OdDgXmlPropertyList& list, bool indented) {
  TiXmlElement root(list.name.toUtf8().constData());
  writeElement(list, root);
  TiXmlPrinter printer;
  // Stream printing leaves out indentation and line breaks; the line end added below comes in both
  // forms.
  if (!indented) printer.SetStreamPrinting();
  root.Accept(&printer);
  return OdString::fromUtf8(printer.CStr()) + "\r\n";
}
