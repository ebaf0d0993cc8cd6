// The textual objects of a W2D stream: (Name argument 'text' 1,2 (Name ...)).
#pragma once

#include <map>

#include "kit/dwf/W2dInput.h"
#include "kit/dwf/W2dObjects.h"

struct W2dItem {
  enum Kind { kWord, kText, kList };
  Kind kind = kWord;
  QByteArray word;
  OdString text;
  std::vector<W2dItem> list;

  double number() const;  // 0 for anything else
  int32_t integer() const;
  OdString string() const { return kind == kText ? text : OdString::fromLatin1(word); }
};

// The arguments of one object, taken in order; missing ones read as 0 or empty.
class W2dArguments {
 public:
  explicit W2dArguments(const std::vector<W2dItem>& items, size_t first = 0)
      : items_(items), next_(first) {}
  bool atEnd() const { return next_ >= items_.size(); }
  size_t left() const { return items_.size() - std::min(next_, items_.size()); }
  const W2dItem& item();
  double number() { return item().number(); }
  int32_t integer() { return item().integer(); }
  uint16_t angle() { return uint16_t(integer()); }
  OdString string() { return item().string(); }
  WT_Logical_Point point();
  WT_RGBA32 color();
  // The arguments of the first nested (name ...); null when there is none.
  const std::vector<W2dItem>* named(const char* name) const;

 private:
  const std::vector<W2dItem>& items_;
  size_t next_;
};

// A string in any of its forms: 'quoted', "hexadecimal", {counted UTF-16}, or a bare word.
OdString w2dString(W2dInput& in);
W2dItem w2dList(W2dInput& in);  // behind its opening parenthesis
QByteArray w2dWord(W2dInput& in);
