#include "kit/database/ExFieldEvaluator.h"

#include <QRegularExpression>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbField.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbText.h"
#include "kit/runtime/OdLimits.h"

ODRX_DEFINE(ExFieldEvaluatorModule)

namespace {

OdString propertyNamed(const OdDbSummaryInfo& info, const OdString& name) {
  const std::pair<const char*, const OdString&> properties[] = {
      {"Title", info.title},
      {"Subject", info.subject},
      {"Author", info.author},
      {"Keywords", info.keywords},
      {"Comments", info.comments},
      {"HyperlinkBase", info.hyperlinkBase},
      {"LastSavedBy", info.lastSavedBy}};
  for (const auto& [known, value] : properties)
    if (odEqualNoCase(name, known)) return value;
  return {};
}

// The format of a text says in which letters it is shown.
OdString inCase(OdString text, const OdString& format) {
  if (format.contains("%tc1")) return text.toUpper();
  if (format.contains("%tc2")) return text.toLower();
  const bool firstWord = format.contains("%tc3"), everyWord = format.contains("%tc4");
  for (int i = 0; i < text.size(); ++i)
    if (i == 0 ? firstWord || everyWord : everyWord && text.at(i - 1).isSpace())
      text[i] = text.at(i).toUpper();
  return text;
}

// Empty where the drawing has no answer.
OdString evaluate(const OdDbField& field, const OdDbSummaryInfo& info) {
  static const QRegularExpression variable(R"(^\\AcVar\s+(\w+)(\s.*)?$)");
  const QRegularExpressionMatch match = variable.match(field.code);
  return inCase(propertyNamed(info, match.captured(1)), match.captured(2));
}

OdString withoutFormatCodes(OdString text) {
  return text.replace('\\', "\\\\").replace('{', "\\{").replace('}', "\\}");
}

// The code of the field, with what `shown` gives for each part. Empty where a part is empty, or the
// whole too long.
template <class Shown>
OdString putTogether(const OdDbField& whole, const Shown& shown) {
  static const QRegularExpression mark(R"(%<\\_FldIdx (\d+)>%)");
  OdString text;
  int done = 0;
  for (QRegularExpressionMatchIterator marks = mark.globalMatch(whole.code); marks.hasNext();) {
    const QRegularExpressionMatch match = marks.next();
    const size_t index = match.captured(1).toUInt();
    const OdString part =
        shown(index < whole.children.size() ? whole.children[index].get<OdDbField>() : nullptr);
    if (part.isEmpty()) return {};
    text += whole.code.mid(done, match.capturedStart() - done) + part;
    done = match.capturedEnd();
    if (text.size() > OdLimits::kFieldTextLength) return {};
  }
  return text + whole.code.mid(done);
}

// The text that the field stands for now. Empty where it is as before, or can't be put together.
OdString renewedText(const OdDbField& whole, const OdDbSummaryInfo& info, bool hasFormatCodes) {
  bool changed = false;
  const OdString text = putTogether(whole, [&](const OdDbField* part) {
    if (!part) return OdString();
    const OdString value = evaluate(*part, info);
    if (value.isEmpty() || value == part->cachedText) return part->cachedText;
    changed = true;
    return hasFormatCodes ? withoutFormatCodes(value) : value;
  });
  return changed ? text : OdString();
}

// The text as it was last shown. Of some parts only the value is stored, of broken ones nothing.
OdString storedText(const OdDbField& whole) {
  return putTogether(whole, [](const OdDbField* part) {
    if (part)
      for (const OdString& text :
           {part->cachedText, part->value.formatted, inCase(part->value.text, part->code)})
        if (!text.isEmpty()) return text;
    return OdString("####");
  });
}

}  // namespace

void ExFieldEvaluatorModule::evaluateFields(OdDbDatabase& database) const {
  if (!database.hadAny(OdDbField::rxClass())) return;
  for (const OdDbObjectId id : database.allObjects()) {
    const OdDbField* field = OdDbField::of(*id.stub()->object);
    if (!field) continue;
    // Some notes leave their text to the field.
    if (auto* note = id.get<OdDbMLeader>(); note && note->content.text.isEmpty())
      note->content.text = storedText(*field);
    auto* paragraphs = id.get<OdDbMText>();
    const OdString text = renewedText(*field, database.summaryInfo, paragraphs != nullptr);
    if (text.isEmpty()) continue;
    if (paragraphs) paragraphs->setContents(text);
    if (auto* line = id.get<OdDbText>()) line->setTextString(text);
  }
}
