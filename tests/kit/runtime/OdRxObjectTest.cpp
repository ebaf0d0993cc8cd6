/*
 * Checks how runtime classes, smart pointers and protocol extensions work together. The fixture
 * registers four classes before each test and takes them back afterwards, because casts and
 * extensions go through the class objects. Extensions are found by walking from an object's class
 * towards its parents.
 */
#include "kit/runtime/OdRxObject.h"

#include <gtest/gtest.h>

namespace {

struct Base : OdRxObject {
  ODRX_DECLARE(Base, OdRxObject)
};
struct Derived : Base {
  ODRX_DECLARE(Derived, Base)
};
struct Other : OdRxObject {
  ODRX_DECLARE(Other, OdRxObject)
};
struct Protocol : OdRxObject {
  ODRX_DECLARE(Protocol, OdRxObject)
};
ODRX_DEFINE(Base)
ODRX_DEFINE(Derived)
ODRX_DEFINE(Other)
ODRX_DEFINE(Protocol)

class RxObject : public testing::Test {
 protected:
  void SetUp() override {
    OdRxClass::registerClass<Base>("Base");
    OdRxClass::registerClass<Derived>("Derived");
    OdRxClass::registerClass<Other>("Other");
    OdRxClass::registerClass<Protocol>("Protocol");
  }
  void TearDown() override {
    // Derived goes before Base, so that no class loses its parent while it is still registered.
    for (OdRxClass* c :
         {Derived::rxClass(), Base::rxClass(), Other::rxClass(), Protocol::rxClass()})
      OdRxClass::unregisterClass(c);
  }
};

TEST_F(RxObject, CastsAndCounts) {
  OdSmartPtr<Derived> d = Derived::createObject();
  EXPECT_EQ(d->numRefs(), 1);
  OdSmartPtr<Base> b = d;
  EXPECT_EQ(d->numRefs(), 2);
  OdRxObjectPtr any = b;
  EXPECT_EQ(OdSmartPtr<Derived>(any).get(), d.get());
  EXPECT_TRUE(Other::cast(any).isNull());
  EXPECT_TRUE(Base::cast(nullptr).isNull());
  EXPECT_TRUE(OdSmartPtr<Other>(OdRxObjectPtr()).isNull());
  try {
    // Unlike cast(), which gives null, converting a pointer of the wrong class throws. A null
    // pointer converts without complaint.
    OdSmartPtr<Other> wrong = any;
    FAIL();
  } catch (const OdError_NotThatKindOfClass& e) {
    EXPECT_EQ(e.found(), Derived::rxClass());
    EXPECT_EQ(e.wanted(), Other::rxClass());
  }
  OdStaticRxObject<Base> onStack;
  { OdSmartPtr<Base> counted = &onStack; }
  // The object starts with one reference of its own. The counted pointer raised that to 2 and its
  // end brought it back to 1, so nothing tried to delete an object on the stack.
  EXPECT_EQ(onStack.numRefs(), 1);
}

TEST_F(RxObject, ExtensionsAreInheritedAndReplaced) {
  OdStaticRxObject<Protocol> first, second;
  EXPECT_TRUE(Base::rxClass()->addX(Protocol::rxClass(), &first).isNull());
  OdSmartPtr<Derived> d = Derived::createObject();
  EXPECT_EQ(Protocol::cast(d).get(), &first);
  // The extension of the nearer class wins. Once it is removed, the one on Base shows through
  // again.
  Derived::rxClass()->addX(Protocol::rxClass(), &second);
  EXPECT_EQ(Protocol::cast(d).get(), &second);
  EXPECT_EQ(Derived::rxClass()->delX(Protocol::rxClass()).get(), &second);
  EXPECT_EQ(Protocol::cast(d).get(), &first);
  EXPECT_TRUE(Protocol::cast(Other::createObject()).isNull());
  EXPECT_EQ(Base::rxClass()->delX(Protocol::rxClass()).get(), &first);
}

TEST_F(RxObject, RegistrationRefusesWhatIsTakenOrGone) {
  OdRxClass* base = Base::rxClass();
  try {
    OdRxClass::registerClass("Base", OdRxObject::rxClass());
    FAIL();
  } catch (const OdError& e) {
    EXPECT_EQ(e.code(), eExtendedError);
  }
  // The refused registration must leave the first holder of the name in place.
  EXPECT_EQ(OdRxClass::find("Base"), base);
  OdRxClass& passing = OdRxClass::registerClass("Passing", OdRxObject::rxClass());
  OdRxClass::unregisterClass(&passing);
  EXPECT_EQ(OdRxClass::find("Passing"), nullptr);
}

}  // namespace
