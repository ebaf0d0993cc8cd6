/*
 * Turns result codes into texts and builds the exceptions that carry them. The constructors end in
 * the one that takes a text and a code, which also stores the text as UTF-8 in what_. An error
 * raised because of another one keeps a copy of it, and description() follows that chain from the
 * newest to the oldest.
 */
#include "kit/runtime/OdError.h"

#include <algorithm>
#include <iterator>

#include "kit/runtime/OdRxObject.h"

namespace {

struct Message {
  int code;
  const char* text;
};

// Must stay sorted by rising code, because odErrorText searches it by halves; an entry out of
// order could hide itself or others.
constexpr Message kMessages[] = {
    {0, "No error"},
    {1, "Make me proxy"},
    {3, "Not implemented yet"},
    {4, "Not applicable"},
    {5, "Invalid input"},
    {8, "Ambiguous output"},
    {9, "Out of memory"},
    {15, "Handle already exists"},
    {20, "Null object pointer"},
    {21, "Null object Id"},
    {25, "Illegal entity type"},
    {26, "Key not found"},
    {27, "Duplicate key"},
    {28, "Invalid index"},
    {30, "Duplicate index"},
    {31, "Already in Database"},
    {35, "Invalid extents"},
    {37, "Invalid Symbol Table name"},
    {39, "Wrong object type"},
    {40, "Wrong Database"},
    {44, "Illegal replacement"},
    {46, "Unexpected end of file"},
    {53, "File access error"},
    {58, "Unknown file type"},
    {61, "Not opened for read"},
    {62, "Not opened for write"},
    {63, "Not that kind of class"},
    {68, "Invalid variant type"},
    {83, "Object improperly read"},
    {88, "Object was erased"},
    {89, "Object was permanently erased"},
    {91, "Was open for write"},
    {104, "Duplicate Record name"},
    {106, "Empty Record name"},
    {122, "No Database"},
    {135, "Explode before transform"},
    {138, "Object not in Database"},
    {144, "General modeling failure"},
    {145, "Out of range"},
    {147, "Degenerate geometry"},
    {153, "Can not explode entity"},
    {154, "String too long"},
    {187, "Invalid owner Object"},
    {188, "Owner not set"},
    {192, "No active transactions"},
    {210, "Not supported in API"},
    {225, "Invalid context of execution"},
    {228, "Setting active Layout failed"},
    {255, "Not initialized yet"},
    {302, "Object has wrong type"},
    {309, "An arithmetic overflow"},
    {313, "Extended error"},
    {417, "Null Ptr"},
    {428, "Error encrypting data"},
};

}  // namespace

OdString odErrorText(int code) {
  // Finds the first entry whose code isn't smaller. For 2, which has no entry, that is the one for
  // 3, so the code is compared again below and the text becomes "Error 2".
  auto at = std::lower_bound(std::begin(kMessages), std::end(kMessages), code,
                             [](const Message& m, int c) { return m.code < c; });
  if (at != std::end(kMessages) && at->code == code) return at->text;
  return QStringLiteral("Error %1").arg(code);
}

OdError::OdError(OdResult code) : OdError(odErrorText(code), code) {}

// The bytes are held by a shared pointer, so copies of the error use the same ones.
OdError::OdError(const OdString& text, OdResult code)
    : code_(code), text_(text), what_(std::make_shared<const QByteArray>(text.toUtf8())) {}

// The delegated constructor has stored just the new text in what_. Once previous_ is set, what_ is
// made again from description(), so it covers the whole chain; the order of the two lines matters.
OdError::OdError(const OdError& previous, const OdString& text, OdResult code)
    : OdError(text, code) {
  previous_ = std::make_shared<const OdError>(previous);
  what_ = std::make_shared<const QByteArray>(description().toUtf8());
}

OdString OdError::description() const {
  OdString all = text_;
  // Adds text_ of each earlier error and not its description(), which would repeat the older ones.
  for (const OdError* e = previous_.get(); e; e = e->previous_.get())
    all += "\n Previous error: " + e->text_;
  return all;
}

// Keeps the two class pointers as given, without owning the classes; the text is the general one
// for the code.
OdError_NotThatKindOfClass::OdError_NotThatKindOfClass(const OdRxClass* found,
                                                       const OdRxClass* wanted)
    : OdError(eNotThatKindOfClass), found_(found), wanted_(wanted) {}

// The name goes into the message and is also kept by itself, so a handler needn't cut it out of
// the text.
OdError_DuplicateRecordName::OdError_DuplicateRecordName(const OdString& recordName)
    : OdError(odErrorText(eDuplicateRecordName) + ": " + recordName, eDuplicateRecordName),
      name(recordName) {}

OdError_FileException::OdError_FileException(OdResult code, const OdString& filePath)
    : OdError(odErrorText(code) + ": " + filePath, code), path(filePath) {}

OdError_FileNotFound::OdError_FileNotFound(const OdString& filePath, OdResult code)
    : OdError_FileException(code, filePath) {}
