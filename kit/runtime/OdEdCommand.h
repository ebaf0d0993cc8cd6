// Commands that modules add for a program with a command line.
#pragma once

#include "kit/runtime/OdRxObject.h"

class OdDbDatabase;

// The user broke off a question, or answered it with one of its keywords.
struct OdEdCancel {};
struct OdEdKeyword {
  int index;
  OdString name;
};

// Asks the user. Every question may raise OdEdCancel.
class OdEdBaseUserIO : public OdRxObject {
  ODRX_DECLARE(OdEdBaseUserIO, OdRxObject)
  virtual OdString getFilePath(const OdString& prompt, const OdString& caption,
                               const OdString& extension, const OdString& fileName,
                               const OdString& filter) = 0;
  virtual OdString getString(const OdString& prompt) = 0;
  virtual double getReal(const OdString& prompt, double byDefault) = 0;
  // Keywords are parted by blanks; an answer out of them raises OdEdKeyword.
  virtual int getInt(const OdString& prompt, int byDefault, const OdString& keywords) = 0;
  virtual int getKeyword(const OdString& prompt, const OdString& keywords,
                         int byDefault) = 0;  // its index
  virtual void putString(const OdString& text) = 0;
};

class OdEdCommandContext : public OdRxObject {
  ODRX_DECLARE(OdEdCommandContext, OdRxObject)
  virtual OdEdBaseUserIO* userIO() = 0;
};

class OdDbCommandContext : public OdEdCommandContext {
  ODRX_DECLARE(OdDbCommandContext, OdEdCommandContext)
  virtual OdDbDatabase* database() = 0;
};

// The objects that a user has picked. A drawing format has its own kind of both.
class OdSelectionSetIterator : public OdRxObject {
  ODRX_DECLARE(OdSelectionSetIterator, OdRxObject)
  virtual bool done() const = 0;
  virtual bool next() = 0;  // false at the end
};

class OdSelectionSet : public OdRxObject {
  ODRX_DECLARE(OdSelectionSet, OdRxObject)
  virtual OdSmartPtr<OdSelectionSetIterator> newIterator() const = 0;
};

class OdEdCommand : public OdRxObject {
  ODRX_DECLARE(OdEdCommand, OdRxObject)
  virtual OdString groupName() const = 0;
  virtual OdString globalName() const = 0;
  virtual void execute(OdEdCommandContext* context) = 0;
};

// Group and name are compared without regard to case.
class OdEdCommandStack {
 public:
  void addCommand(OdEdCommand* command);  // eDuplicateKey for a name that the group has
  void removeCommand(const OdString& group, const OdString& globalName);
  OdEdCommand* lookupCommand(const OdString& group,
                             const OdString& globalName) const;  // null: none

 private:
  std::vector<OdSmartPtr<OdEdCommand>> commands_;
};
OdEdCommandStack& odedRegCmds();
