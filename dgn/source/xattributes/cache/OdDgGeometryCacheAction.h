// One step of a recorded drawing, and the steps that only give it structure. An action keeps the
// bytes of its record, and those are what is written: its setters never reach a file.
#pragma once

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdRxObject.h"

class OdDgGeometryCacheAction : public OdRxObject {
  ODRX_DECLARE(OdDgGeometryCacheAction, OdRxObject)
  virtual uint32_t getType() const = 0;
  const std::vector<uint8_t>& getRawData() const { return rawData_; }
  // And takes its values from them. True when there are none: they make no sense, or the action
  // only gives structure.
  bool setRawData(std::vector<uint8_t> bytes);
  // The bytes make no sense; the values are then the usual ones, or those that could be read.
  bool isCorrupted() const { return corrupted_; }

 protected:
  virtual void decode(OdDgFiler& f) {}  // raises for bytes that make no sense
  virtual void reset() {}               // before that, and after it has raised
  virtual bool hasValues() const { return true; }

 private:
  std::vector<uint8_t> rawData_;
  bool corrupted_ = false;
};
using OdDgGeometryCacheActionPtr = OdSmartPtr<OdDgGeometryCacheAction>;

// A proxy for a code without a class.
OdDgGeometryCacheActionPtr createGeometryCacheAction(uint16_t type);
void registerDgGeometryCacheActions();

#define ODDG_CACHE_ACTION(Class, Type)         \
  ODRX_DECLARE(Class, OdDgGeometryCacheAction) \
  static constexpr uint16_t kType = Type;      \
  uint32_t getType() const override { return Type; }

// An action whose values are the members of a struct.
template <class Values>
class OdDgGeometryCacheActionOf : public OdDgGeometryCacheAction {
 protected:
  void reset() override { v_ = {}; }
  Values v_{};
};

// Of no kind that we know, or a mark between the others.
class OdDgStructureGeometryCacheAction : public OdDgGeometryCacheAction {
 protected:
  bool hasValues() const override { return false; }
};

class OdDgProxyGeometryCacheAction : public OdDgStructureGeometryCacheAction {
  ODRX_DECLARE(OdDgProxyGeometryCacheAction, OdDgGeometryCacheAction)
  uint32_t getType() const override { return type_; }
  void setType(uint32_t type) { type_ = type; }

 private:
  uint32_t type_ = 0;
};

class OdDgPushTransformGeometryCacheAction : public OdDgGeometryCacheActionOf<OdGeMatrix3d> {
  ODDG_CACHE_ACTION(OdDgPushTransformGeometryCacheAction, 13)
  ODDG_PLAIN(OdGeMatrix3d, Transform, v_)

 protected:
  void decode(OdDgFiler& f) override { f.transformRows(v_); }
};

class OdDgBeginGeometryCacheAction : public OdDgStructureGeometryCacheAction {
 public:
  ODDG_PLAIN(uint8_t, BeginFlag, flag_)

 protected:
  void decode(OdDgFiler& f) override { f.u8(flag_); }

 private:
  uint8_t flag_ = 1;
};

class OdDgBeginSolidGeometryCacheAction : public OdDgBeginGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgBeginSolidGeometryCacheAction, 16)
};
class OdDgBeginComplexGeometryCacheAction : public OdDgBeginGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgBeginComplexGeometryCacheAction, 21)
};
class OdDgPopTransformGeometryCacheAction : public OdDgStructureGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgPopTransformGeometryCacheAction, 14)
};
class OdDgEndSolidGeometryCacheAction : public OdDgStructureGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgEndSolidGeometryCacheAction, 19)
};
class OdDgEndComplexGeometryCacheAction : public OdDgStructureGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgEndComplexGeometryCacheAction, 22)
};
class OdDgMarkHoleGeometryCacheAction : public OdDgStructureGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgMarkHoleGeometryCacheAction, 23)
};
// In files the next two are read as proxies.
class OdDgModifiedProfileBeginGeometryCacheAction : public OdDgStructureGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgModifiedProfileBeginGeometryCacheAction, 35)
};
class OdDgModifiedProfileEndGeometryCacheAction : public OdDgStructureGeometryCacheAction {
  ODDG_CACHE_ACTION(OdDgModifiedProfileEndGeometryCacheAction, 36)
};
