// The one exception of the platform, and the numbers that it and every returned status share.
#pragma once

#include <exception>
#include <memory>

#include "kit/runtime/OdString.h"

enum OdResult : int {
  eOk = 0,
  eMakeMeProxy = 1,
  eNotImplementedYet = 3,
  eNotApplicable = 4,
  eInvalidInput = 5,
  eAmbiguousOutput = 8,
  eOutOfMemory = 9,
  eHandleInUse = 15,
  eNullObjectPointer = 20,
  eNullObjectId = 21,
  eIllegalEntityType = 25,
  eKeyNotFound = 26,
  eDuplicateKey = 27,
  eInvalidIndex = 28,
  eDuplicateIndex = 30,
  eAlreadyInDb = 31,
  eInvalidExtents = 35,
  eInvalidSymbolTableName = 37,
  eWrongObjectType = 39,
  eWrongDatabase = 40,
  eIllegalReplacement = 44,
  eEndOfFile = 46,
  eFileAccessErr = 53,
  eUnknownFileType = 58,
  eNotOpenForRead = 61,
  eNotOpenForWrite = 62,
  eNotThatKindOfClass = 63,
  eInvalidVariantType = 68,
  eDwgObjectImproperlyRead = 83,
  eWasErased = 88,
  ePermanentlyErased = 89,
  eWasOpenForWrite = 91,
  eDuplicateRecordName = 104,
  eEmptyRecordName = 106,
  eNoDatabase = 122,
  eExplodeBeforeTransform = 135,
  eNotInDatabase = 138,
  eGeneralModelingFailure = 144,
  eOutOfRange = 145,
  eDegenerateGeometry = 147,
  eCannotExplodeEntity = 153,
  eStringTooLong = 154,
  eInvalidOwnerObject = 187,
  eOwnerNotSet = 188,
  eNoActiveTransactions = 192,
  eNotSupportedInApi = 210,
  eInvalidContext = 225,
  eSetActiveLayoutFailed = 228,
  eNotInitializedYet = 255,
  eWrongObjectTypeExtended = 302,
  eArithmeticOverflow = 309,
  eExtendedError = 313,
  eNullPtr = 417,
  eEncryptingError = 428,
};

// The text of a status or numbered message; a number without one is named as such.
OdString odErrorText(int code);

class OdError : public std::exception {
 public:
  explicit OdError(OdResult code);
  explicit OdError(const OdString& text, OdResult code = eInvalidInput);
  // Keeps the earlier error as the reason of this one.
  OdError(const OdError& previous, const OdString& text, OdResult code = eInvalidInput);

  OdResult code() const { return code_; }
  // Own text, then "\n Previous error: " and the text of each earlier one.
  OdString description() const;
  const char* what() const noexcept override { return what_->constData(); }

 private:
  OdResult code_;
  OdString text_;
  std::shared_ptr<const QByteArray> what_;
  std::shared_ptr<const OdError> previous_;
};

class OdRxClass;

// A strict cast met an object of another class.
class OdError_NotThatKindOfClass : public OdError {
 public:
  OdError_NotThatKindOfClass(const OdRxClass* found, const OdRxClass* wanted);
  const OdRxClass* found() const { return found_; }
  const OdRxClass* wanted() const { return wanted_; }

 private:
  const OdRxClass* found_;
  const OdRxClass* wanted_;
};

struct OdError_InvalidIndex : OdError {
  OdError_InvalidIndex() : OdError(eInvalidIndex) {}
};
struct OdError_InvalidVariantType : OdError {
  OdError_InvalidVariantType() : OdError(eInvalidVariantType) {}
};
struct OdError_DuplicateRecordName : OdError {
  explicit OdError_DuplicateRecordName(const OdString& recordName);
  OdString name;
};
struct OdError_FileException : OdError {
  OdError_FileException(OdResult code, const OdString& filePath);
  OdString path;
};
struct OdError_FileNotFound : OdError_FileException {
  explicit OdError_FileNotFound(const OdString& filePath, OdResult code = eFileAccessErr);
};
