/*
 * States the data of a computed text: its code, child fields, referenced objects, evaluation state
 * and last value. OdDbField::fields() leads the walk and calls Value::fields() for the main value
 * and for each datum, which in turn picks the content's form by type. DXF and DWG differ in the
 * order of the parts and in how texts and points are stored, so the calls branch on format and
 * release.
 */
#include "kit/database/OdDbField.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"

ODRX_DEFINE(OdDbField)

namespace {

// Unlike other long texts of DXF files, these begin under their own code and go on under the other.
void continuedText(OdDbFields& f, int code, int restCode, OdString& text) {
  constexpr int kLength = 250;
  if (f.dwg()) return f.text(code, text);
  OdString start = text.left(kLength);
  std::vector<OdString> rest;
  // A text of 600 characters gives a start of 250 and a rest of 250 and 100.
  for (int at = kLength; at < text.size(); at += kLength) rest.push_back(text.mid(at, kLength));
  f.text(code, start);
  f.listItems(restCode, OdDbFields::kAnyCount, rest,
              [&](OdString& part) { f.text(restCode, part); });
  // Joins the pieces again after reading; after writing this yields the same text.
  for (const OdString& part : rest) start += part;
  text = start;
}

// In DWG files the text of a value is a run of bytes with a zero at its end.
void textAsBytes(OdDbFields& f, OdString& text) {
  const OdCodePageId codePage = f.since(OdDb::kR2007) ? kCodePageUtf16 : f.database()->codePage();
  OdBinaryData bytes;
  if (!f.reading())
    for (const char byte : odEncode(text + QChar(0), codePage)) bytes.append(uint8_t(byte));
  f.bytes(0, 0, bytes);
  if (!f.reading()) return;
  // Cuts at the first zero, which drops the end mark and anything behind it.
  text = odDecode(reinterpret_cast<const char*>(bytes.getPtr()), bytes.size(), codePage)
             .section(QChar(0), 0, 0);
}

void contentFields(OdDbFields& f, OdDbField::Value& v) {
  using Value = OdDbField::Value;
  switch (v.type) {
    case Value::kUnknown:
    case Value::kInteger:
      return f.int32(91, v.integer);
    case Value::kReal:
      return f.real(140, v.real);
    case Value::kObject:
      return f.ref(330, v.object, OdDbFields::kSoftPointer);
    case Value::kText:
      return f.dxf() ? continuedText(f, 1, 2, v.text) : textAsBytes(f, v.text);
    case Value::kPoint2d:
    case Value::kPoint3d:
      if (f.dxf()) return f.point(11, v.point);
      // DWG files hold points as plain bytes, so there the data lands in v.bytes and v.point stays
      // untouched. Dates and general values go the same way in both formats.
      [[fallthrough]];
    default:
      return f.bytes(92, 310, v.bytes);
  }
}

}  // namespace

void OdDbField::Value::fields(OdDbFields& f) {
  const bool r2007 = f.since(OdDb::kR2007);
  if (r2007) f.int32(93, flags);
  f.int32(90, type);
  // Flags and type must be known by now, as they decide whether content follows and in which form.
  // Before 2007 no flags are stored, so content is always expected.
  if (!r2007 || !(flags & kAbsent)) contentFields(f, *this);
  if (!r2007) return;
  f.int32(94, unit);
  f.text(300, format);
  f.text(302, formatted);
  if (f.dwg()) return;
  // A local variable, because the end mark is written as it stands and ignored when read.
  OdString end = QStringLiteral("ACVALUE_END");
  f.text(304, end);
}

const OdDbField* OdDbField::of(const OdDbObject& entity) {
  const auto* extension = entity.extensionDictionary().get<OdDbDictionary>();
  // A missing dictionary at either step gives null.
  const auto* all = extension ? extension->getAt("ACAD_FIELD").get<OdDbDictionary>() : nullptr;
  return all ? all->getAt("TEXT").get<OdDbField>() : nullptr;
}

void OdDbField::fields(OdDbFields& f) {
  // Named once and called in one of two places: before the value in DXF, at the very end in DWG.
  const auto dataFields = [&] {
    f.list(93, 6, data, [&](Datum& datum) {
      f.text(6, datum.key);
      datum.value.fields(f);
    });
  };
  f.subclass("AcDbField");
  f.text(1, evaluator);
  continuedText(f, 2, 3, code);
  f.refs(90, 360, children, OdDbFields::kHardOwner);
  f.refs(97, 331, objects, OdDbFields::kSoftPointer);
  if (!f.since(OdDb::kR2007)) f.text(4, format);
  f.int32(91, evaluationOptions);
  f.int32(92, filingOptions);
  f.int32(94, state);
  f.int32(95, status);
  f.int32(96, errorCode);
  f.text(300, errorMessage);
  if (f.dxf()) {
    dataFields();
    OdString key = QStringLiteral("ACFD_FIELD_VALUE");
    f.text(7, key);
  }
  value.fields(f);
  continuedText(f, 301, 9, cachedText);
  // Derived from the text when writing; the number read back is dropped.
  int length = cachedText.size();
  f.int32(98, length);
  if (f.dwg()) dataFields();
}
