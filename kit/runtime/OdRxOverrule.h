// Answers questions in place of objects, while it is registered for their class. Each kind of
// question has a class of its own below this one, which leaves every answer to the object; an
// application derives from that and overrides what it wants to answer.
#pragma once

#include "kit/runtime/OdRxObject.h"

class OdRxOverrule : public OdRxObject {
  ODRX_DECLARE(OdRxOverrule, OdRxObject)
  virtual bool isApplicable(const OdRxObject& object) const { return true; }

  // For objects of the class and of those derived from it. Of several the first that applies
  // answers.
  static void add(const OdRxClass* type, OdRxOverrule* overrule);
  static void remove(const OdRxClass* type, const OdRxOverrule* overrule);
  static void setIsOverruling(bool on);  // of all together; on from the start

  static bool isAnyRegistered() { return anyRegistered_; }

  // Who answers questions of a kind for an object.
  template <class Kind>
  static OdSmartPtr<Kind> of(const OdRxObject& object) {
    static const OdStaticRxObject<Kind> theObjectItself;
    const OdRxOverrule* found = anyRegistered_ ? find(Kind::rxClass(), object) : nullptr;
    return found ? static_cast<const Kind*>(found) : &theObjectItself;
  }

 private:
  static const OdRxOverrule* find(const OdRxClass* kind, const OdRxObject& object);
  static bool anyRegistered_;
};
