#include "kit/database/ExFieldEvaluator.h"

#include <QRegularExpression>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbField.h"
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

// The text that the field stands for now. Empty where it is as before, or can't be put together.
OdString renewedText(const OdDbField& whole, const OdDbSummaryInfo& info, bool hasFormatCodes) {
  static const QRegularExpression mark(R"(%<\\_FldIdx (\d+)>%)");
  OdString text;
  int done = 0;
  bool changed = false;
  for (QRegularExpressionMatchIterator marks = mark.globalMatch(whole.code); marks.hasNext();) {
    const QRegularExpressionMatch match = marks.next();
    const size_t index = match.captured(1).toUInt();
    const auto* child =
        index < whole.children.size() ? whole.children[index].get<OdDbField>() : nullptr;
    if (!child) return {};
    OdString shown = child->cachedText;
    if (const OdString value = evaluate(*child, info); !value.isEmpty() && value != shown) {
      shown = hasFormatCodes ? withoutFormatCodes(value) : value;
      changed = true;
    }
    if (shown.isEmpty()) return {};
    text += whole.code.mid(done, match.capturedStart() - done) + shown;
    done = match.capturedEnd();
    if (text.size() > OdLimits::kFieldTextLength) return {};
  }
  return changed ? text + whole.code.mid(done) : OdString();
}

}  // namespace

void ExFieldEvaluatorModule::evaluateFields(OdDbDatabase& database) const {
  if (!database.hadAny(OdDbField::rxClass())) return;
  for (const OdDbObjectId id : database.allObjects()) {
    const OdDbField* field = OdDbField::of(*id.stub()->object);
    if (!field) continue;
    auto* paragraphs = id.get<OdDbMText>();
    const OdString text = renewedText(*field, database.summaryInfo, paragraphs != nullptr);
    if (text.isEmpty()) continue;
    if (paragraphs) paragraphs->setContents(text);
    if (auto* line = id.get<OdDbText>()) line->setTextString(text);
  }
}
