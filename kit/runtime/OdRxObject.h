// Reference-counted objects that know their class at run time, and the registry of those classes.
//
//   class OdDbLine : public OdDbEntity {
//     ODRX_DECLARE(OdDbLine, OdDbEntity)
//     ...
//   };
//   ODRX_DEFINE(OdDbLine)  // in the .cpp
//   OdRxClass::registerClass<OdDbLine>("AcDbLine").dxfName = "LINE";  // at start-up, parents first
#pragma once

#include <atomic>
#include <type_traits>
#include <utility>
#include <vector>

#include "kit/runtime/OdError.h"

class OdRxClass;
class OdRxObject;
template <class T>
class OdSmartPtr;
using OdRxObjectPtr = OdSmartPtr<OdRxObject>;

enum OdRxAttach { kAttach };  // take over the reference that a fresh object is born with

class OdRxObject {
 public:
  OdRxObject() = default;
  OdRxObject(const OdRxObject&) {}  // a copy has references of its own
  OdRxObject& operator=(const OdRxObject&) { return *this; }
  virtual ~OdRxObject() = default;

  static OdRxClass* rxClass();
  virtual OdRxClass* isA() const { return rxClass(); }
  bool isKindOf(const OdRxClass* type) const;

  // This object when it is of the class, else the protocol extension that its class (or the nearest
  // parent that has one) carries for it, else null.
  OdRxObjectPtr queryClass(const OdRxClass* type) const;
  // In place of null: OdError_NotThatKindOfClass, and eInvalidInput without a class.
  OdRxObjectPtr queryClassOrThrow(const OdRxClass* type) const;

  void addRef() const {
    if (refs_.load(std::memory_order_relaxed) >= 0) refs_.fetch_add(1, std::memory_order_relaxed);
  }
  void release() const {
    const int n = refs_.load(std::memory_order_relaxed);
    if (n < 0) return;
    if (n == 2) const_cast<OdRxObject*>(this)->onLastUserGoes();
    if (refs_.fetch_sub(1, std::memory_order_acq_rel) == 1)
      const_cast<OdRxObject*>(this)->destroy();
  }
  int numRefs() const {
    int n = refs_.load();
    return n < 0 ? 1 : n;
  }

  virtual OdRxObjectPtr clone() const;              // eNotApplicable where a class can't
  virtual void copyFrom(const OdRxObject* source);  // likewise
  enum Ordering { kLessThan = -1, kEqual = 0, kGreaterThan = 1, kNotOrderable = 2 };
  virtual Ordering compare(const OdRxObject*) const { return kNotOrderable; }
  virtual bool isEqualTo(const OdRxObject* other) const { return this == other; }

 protected:
  virtual void destroy() { delete this; }
  // The reference that goes leaves a single one, which for objects in a database is the database's
  // own.
  virtual void onLastUserGoes() {}
  void makeStatic() { refs_ = -1; }

 private:
  mutable std::atomic<int> refs_{1};
};

// Counts references; a raw pointer adds one, a fresh object is attached.
template <class T>
class OdSmartPtr {
 public:
  OdSmartPtr() = default;
  OdSmartPtr(std::nullptr_t) {}
  OdSmartPtr(const T* p) : p_(const_cast<T*>(p)) {
    if (p_) p_->addRef();
  }
  OdSmartPtr(const T* p, OdRxAttach) : p_(const_cast<T*>(p)) {}
  OdSmartPtr(const OdSmartPtr& o) : OdSmartPtr(o.p_) {}
  OdSmartPtr(OdSmartPtr&& o) noexcept : p_(std::exchange(o.p_, nullptr)) {}
  // From another class: free where it derives from T, else a strict cast.
  template <class U>
  OdSmartPtr(const OdSmartPtr<U>& o) : OdSmartPtr(strictCast(o.get())) {}
  ~OdSmartPtr() {
    if (p_) p_->release();
  }
  OdSmartPtr& operator=(OdSmartPtr o) noexcept {
    std::swap(p_, o.p_);
    return *this;
  }

  T* get() const { return p_; }
  T* operator->() const {
    if (!p_) throw OdError(eNullObjectPointer);
    return p_;
  }
  T& operator*() const { return *operator->(); }
  operator T*() const { return p_; }
  bool isNull() const { return !p_; }
  T* detach() { return std::exchange(p_, nullptr); }

 private:
  template <class U>
  static T* strictCast(U* from) {
    if constexpr (std::is_base_of_v<T, U>) {
      return from;
    } else {
      if (!from || from->isKindOf(T::rxClass()))
        return static_cast<T*>(static_cast<OdRxObject*>(from));
      throw OdError_NotThatKindOfClass(from->isA(), T::rxClass());
    }
  }
  T* p_ = nullptr;
};

// Lives in static or automatic storage: its references are not counted.
template <class T>
class OdStaticRxObject : public T {
 public:
  template <class... Args>
  explicit OdStaticRxObject(Args&&... args) : T(std::forward<Args>(args)...) {
    this->makeStatic();
  }
};

template <class T, class... Args>
OdSmartPtr<T> odNew(Args&&... args) {
  return OdSmartPtr<T>(new T(std::forward<Args>(args)...), kAttach);
}

class OdRxClass : public OdRxObject {
 public:
  using Creator = OdRxObject* (*)();  // a new object with one reference, or null
  static OdRxClass* rxClass();
  OdRxClass* isA() const override { return rxClass(); }

  // Registers a class; eExtendedError when the name is taken (the first stays).
  static OdRxClass& registerClass(const OdString& name, OdRxClass* parent,
                                  Creator create = nullptr);
  template <class T>
  static OdRxClass& registerClass(const OdString& name) {
    Creator create = nullptr;
    if constexpr (!std::is_abstract_v<T> && std::is_default_constructible_v<T>)
      create = []() -> OdRxObject* { return new T; };
    OdRxClass& c = registerClass(name, T::Parent::rxClass(), create);
    T::classSlot() = &c;
    c.slot_ = &T::classSlot();
    return c;
  }
  static OdRxClass* find(const OdString& name);  // null when there is none
  static void unregisterClass(
      const OdRxClass* type);  // with its extensions; eNotInitializedYet when it isn't registered
  static const std::vector<OdRxClass*>& all();  // in the order of registration

  // While it lives, new classes belong to the owner (any address), so that they can go together.
  class Owner {
   public:
    explicit Owner(const void* owner) : outer_(std::exchange(current_, owner)) {}
    ~Owner() { current_ = outer_; }
    Owner(const Owner&) = delete;

   private:
    friend class OdRxClass;
    static const void* current_;
    const void* outer_;
  };
  static void removeAllOf(const void* owner);

  const OdString& name() const { return name_; }
  OdRxClass* parent() const { return parent_; }
  bool isDerivedFrom(const OdRxClass* type) const {
    for (const OdRxClass* c = this; c; c = c->parent_)
      if (c == type) return true;
    return false;
  }
  OdRxObjectPtr create() const;  // eNotInitializedYet for a class without a creator
  void setCreator(Creator create) { create_ = create; }

  // One extension per protocol; the former one is handed back.
  OdRxObjectPtr addX(const OdRxClass* protocol, OdRxObject* extension);
  OdRxObjectPtr delX(const OdRxClass* protocol);
  OdRxObject* getX(const OdRxClass* protocol) const;  // own or inherited, else null

  // What the class section of a drawing says of the class.
  OdString dxfName;
  OdString appName;
  int dwgVersion = 0;
  int maintenanceVersion = 0;
  int proxyFlags = 0;
  int customFlags = 0;

 protected:
  OdRxClass(const OdString& name, OdRxClass* parent, Creator create)
      : name_(name), parent_(parent), create_(create) {}

 private:
  friend class OdRxObject;
  OdString name_;
  OdRxClass* parent_;
  Creator create_;
  OdRxClass** slot_ = nullptr;
  const void* owner_ = Owner::current_;
  std::vector<std::pair<const OdRxClass*, OdRxObjectPtr>> extensions_;
};

#define ODRX_DECLARE(Class, ParentClass)                                                    \
 public:                                                                                    \
  using Parent = ParentClass;                                                               \
  static OdRxClass*& classSlot();                                                           \
  static OdRxClass* rxClass() {                                                             \
    OdRxClass* c = classSlot();                                                             \
    if (!c) throw OdError(eNotInitializedYet);                                              \
    return c;                                                                               \
  }                                                                                         \
  OdRxClass* isA() const override { return rxClass(); }                                     \
  /* Silent: null for an object of another class. */                                        \
  static OdSmartPtr<Class> cast(const OdRxObject* o) {                                      \
    return o ? OdSmartPtr<Class>(static_cast<const Class*>(o->queryClass(rxClass()).get())) \
             : nullptr;                                                                     \
  }                                                                                         \
  static OdSmartPtr<Class> createObject() {                                                 \
    return OdSmartPtr<Class>(static_cast<Class*>(rxClass()->create().detach()), kAttach);   \
  }

#define ODRX_DEFINE(Class)         \
  OdRxClass*& Class::classSlot() { \
    static OdRxClass* slot;        \
    return slot;                   \
  }
