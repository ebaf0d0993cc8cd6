// Elements of the two extended types tell in their XAttributes alone what they are. Each class says
// beside its registration how it is known:
//
//   registerDgExtendedKind<OdDgAcme>(0x12340000);                   // by its extended type,
//   registerDgExtendedKind<OdDgAcme>({kFirstHandler, kSecondHandler});  // or by having all of
//   these
#pragma once

#include <cstdint>
#include <initializer_list>
#include <vector>

struct OdDgExtendedKind {
  int elementType = 0, kind = 0;
  uint32_t extendedType = 0;  // 0 for any
  std::vector<uint32_t> handlerIds;
};
void registerDgExtendedKind(const OdDgExtendedKind& kind);

template <class T>
void registerDgExtendedKind(uint32_t extendedType) {
  registerDgExtendedKind({T::kElementType, T::kElementSubType, extendedType, {}});
}

template <class T>
void registerDgExtendedKind(std::initializer_list<uint32_t> handlerIds) {
  registerDgExtendedKind({T::kElementType, T::kElementSubType, 0, handlerIds});
}
