// What applications keep in a design beside its drawing: bytes behind a signature that tells whose
// they are.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgApplicationData : public OdDgElement {
  ODDG_ELEMENT(OdDgApplicationData, OdDgElement, OdDgType::kApplicationData, OdDgKind::kProgramData)
  virtual uint16_t getSignature() const { return signature_; }
  virtual void setSignature(uint16_t signature);
  ODDG_VALUE(std::vector<uint8_t>, Data, data_)
  int getSpecialSubType() const override;

 protected:
  void fields(OdDgFiler& f) override {
    f.u16(signature_);
    f.rest(data_);
  }

 private:
  uint16_t signature_ = 0;
  std::vector<uint8_t> data_;
};
