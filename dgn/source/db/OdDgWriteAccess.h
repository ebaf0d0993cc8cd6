// While it lives an element can be changed; afterwards it is open as it was before.
#pragma once

#include "dgn/source/elements/OdDgElement.h"

class OdDgWriteAccess {
 public:
  explicit OdDgWriteAccess(OdDgElement& element)
      : element_(element), wasWritable_(element.isWriteEnabled()) {
    if (!wasWritable_) element.reopenForWrite();
  }
  ~OdDgWriteAccess() {
    try {
      if (!wasWritable_) element_.downgradeToRead();
    } catch (const OdError&) {  // of a reactor, and no reason to take the change back
    }
  }
  OdDgWriteAccess(const OdDgWriteAccess&) = delete;

 private:
  OdDgElement& element_;
  const bool wasWritable_;
};
