// What an element remembers between its opening and its closing, and for transactions.
#pragma once

#include <cstdint>

// What is new or changed in an element. It begins as that of a new one.
struct OdDgChangeState {
  bool writable = true;
  bool isNew = true;
  bool modified = false;
  bool graphicsChanged = false;
  bool linkagesChanged = false;
  bool undone = false;
  bool isAppendInQuestion = false;  // undone, and nobody has been told yet
  bool erasedWhenClosed = false;

  void announced() { isNew = modified = graphicsChanged = linkagesChanged = undone = false; }
  void closed(bool isErased) {
    writable = isAppendInQuestion = false;
    erasedWhenClosed = isErased;
  }
  // Of the element whose place this one takes.
  void takeOver(const OdDgChangeState& former) {
    isNew = former.isNew;
    undone = former.undone;
    modified = former.modified;
    graphicsChanged = former.graphicsChanged;
    erasedWhenClosed = former.erasedWhenClosed;
  }
};

struct OdDgUndoState {
  uint32_t keptUpTo = 0;  // how many undo records there were with the last one of its state
  int disabled = 0;
  bool isEnrolled = false;  // the open transactions hold it
};
