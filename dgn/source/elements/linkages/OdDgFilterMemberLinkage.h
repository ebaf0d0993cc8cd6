// One criterion of a level filter table.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

// Holds a member's id, type and two texts as plain values; the texts are kept decoded, and fields
// alone turns them into stored bytes and back.
class OdDgFilterMemberLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgFilterMemberLinkage, OdDgAttributeLinkage, 0x56DD)
  ODDG_PLAIN(uint32_t, MemberId, memberId_)
  ODDG_PLAIN(int, MemberType, memberType_)
  ODDG_PLAIN(OdString, MemberName, memberName_)
  ODDG_PLAIN(OdString, SecondString, secondString_)
  void fields(OdDgFiler& f) override;

 private:
  uint32_t memberId_ = 0;
  int memberType_ = 0;
  OdString memberName_, secondString_;
};
