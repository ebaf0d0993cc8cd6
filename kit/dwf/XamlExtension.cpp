/*
 * Turns the XML part beside a page into W2D objects and deals them out in step with the page.
 * read() queues them with the number of the element from which they hold, and take() hands over
 * those at the front whose number has been reached. That works because the queue is in rising
 * order. read() has to come first, since it also learns the prefix by which element names are
 * turned into numbers.
 */
#include "kit/dwf/XamlExtension.h"

#include <algorithm>

#include "kit/dwf/DWFStream.h"
#include "kit/dwf/XamlMarkup.h"

namespace {

using ObjectPtr = std::unique_ptr<WT_Object>;

WT_Logical_Box area(const XamlNode& record) {
  WT_Logical_Box box;
  const std::vector<double> n = xamlNumbers(record["Area"]);
  // A number left over without a partner is ignored; fewer than two add nothing to the box.
  for (size_t i = 0; i + 1 < n.size(); i += 2) box.add(w2dNearestPoint(n[i], n[i + 1]));
  return box;
}

template <class T>
ObjectPtr numbered(const XamlNode& record) {
  auto o = std::make_unique<T>();
  o->number = record["Number"].toInt();
  o->name = record["Name"].toString();
  return o;
}

ObjectPtr nameRecord(const XamlNode& record) {
  if (record.name == "Layer") return numbered<WT_Layer>(record);
  if (record.name == "Object_Node") return numbered<WT_Object_Node>(record);
  if (record.name == "Font") {
    // A record tells only what changes; an empty name leaves the font as it is.
    auto o = std::make_unique<WT_Font>();
    o->name = record["Name"].toString();
    o->charset = uint8_t(record["Charset"].toInt());
    return o;
  }
  return nullptr;
}

ObjectPtr measureRecord(const XamlNode& record) {
  if (record.name == "Units") {
    auto o = std::make_unique<WT_Units>();
    o->name = record["Label"].toString();
    const std::vector<double> n = xamlNumbers(record["Transform"]);
    // Copied as a full set or not at all; otherwise the default transform stays.
    if (n.size() == o->transform.size()) std::copy(n.begin(), n.end(), o->transform.begin());
    return o;
  }
  if (record.name == "View") {
    auto o = std::make_unique<WT_View>();
    o->box = area(record);
    return o;
  }
  if (record.name == "Named_View") {
    auto o = std::make_unique<WT_Named_View>();
    o->box = area(record);
    o->name = record["Name"].toString();
    return o;
  }
  if (record.name == "Line_Weight") {
    auto o = std::make_unique<WT_Line_Weight>();
    o->weight = record["Weight"].toInt();
    return o;
  }
  return nullptr;
}

}  // namespace

void XamlExtension::read(DWFInputStream& part, bool withMeasures) {
  const std::vector<uint8_t> bytes = dwfReadAll(part);
  QXmlStreamReader xml(xamlText(bytes));
  if (!xml.readNextStartElement() || xml.name() != QLatin1String("W2X"))
    throw OdError("it is of an unknown kind");
  prefix_ = xml.attributes().value("NamePrefix").toString();

  int64_t element = 0;
  const auto add = [&](const XamlNode& record) {
    ObjectPtr object = nameRecord(record);
    if (!object && withMeasures) object = measureRecord(record);
    if (object) records_.push_back({element, std::move(object)});
  };
  while (xml.readNextStartElement()) {
    const XamlNode record = XamlNode::read(xml);
    // Never falls, so the queue stays sorted, as take() needs. A record without a number joins the
    // one before: 2, none, 5, 3 become 2, 2, 5, 5.
    element = std::max(element, numberOf(record["refName"]));
    if (record.name == "RenditionSync")
      std::for_each(record.children.begin(), record.children.end(), add);
    else
      add(record);
  }
  if (xml.hasError()) throw OdError(xml.errorString());
  // Set at the very end: a part that breaks off can't vouch for the weights of all lines.
  hasLineWeights_ = withMeasures;
}

int64_t XamlExtension::numberOf(const QStringRef& elementName) const {
  if (!elementName.startsWith(prefix_)) return -1;
  bool isNumber = false;
  // With the prefix A_, A_12 gives 12, while A_x gives -1.
  const int64_t number = elementName.mid(prefix_.size()).toLongLong(&isNumber);
  return isNumber ? number : -1;
}

XamlExtension::Objects XamlExtension::take(int64_t element) {
  Objects due;
  // Queued numbers start at 0, so -1, for a name without one, releases nothing.
  for (; !records_.empty() && records_.front().element <= element; records_.pop_front())
    due.push_back(std::move(records_.front().object));
  return due;
}
