// Named templates for multilines.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/tables/OdDgMultilineSymbology.h"
#include "dgn/source/tables/OdDgTable.h"

// A record without a number. Access to a single profile checks the index and raises eInvalidIndex
// beyond the last one; changes go through editProfile or setProfiles, which ask for write access
// before anything is altered.
class OdDgMultilineStyleTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgMultilineStyleTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kMultilineStyles)
  OdDgMultilineStyleTableRecord() {
    header_.set(CDGDispHeader::kComponent, true);
    // Agrees with isNumbered below, which answers false.
    entryId_ = kNoEntryId;
  }
  OdString getName() const override;
  // A copy; changes to it count only after setProfiles.
  std::vector<OdDgMultilineProfile> getProfiles() const { return profiles_; }
  size_t getProfilesCount() const { return profiles_.size(); }
  // The reference holds until the list of profiles is next replaced, grown or shrunk.
  const OdDgMultilineProfile& getProfile(size_t index) const {
    if (index >= profiles_.size()) throw OdError(eInvalidIndex);
    return profiles_[index];
  }
  // eInvalidInput for more than 255.
  void setProfiles(const std::vector<OdDgMultilineProfile>& profiles);
  // With 255 profiles already there it raises eInvalidInput and adds nothing.
  size_t addProfile();  // answers its index
  // Later profiles move down: once the one at 1 is gone, the former 2 answers to 1.
  void removeProfile(size_t index);
  double getProfileOffset(size_t index) const { return getProfile(index).offset; }
  void setProfileOffset(size_t index, double offset) { editProfile(index).offset = offset; }
  uint32_t getProfileLevel(size_t index) const { return getProfile(index).symbology.level; }
  // What a profile sets itself. What it doesn't comes from the multiline.
#define ODDG_PROFILE_VALUE(Name, member)                                                     \
  bool getProfile##Name##FromElement(size_t i) const {                                       \
    return !getProfile(i).symbology.getUse##Name();                                          \
  }                                                                                          \
  void setProfileUse##Name(size_t i, bool on) { editProfile(i).symbology.setUse##Name(on); } \
  uint32_t getProfile##Name(size_t i) const { return getProfile(i).symbology.member; }       \
  void setProfile##Name(size_t i, uint32_t value) {                                          \
    editProfile(i).symbology.member = value;                                                 \
    setProfileUse##Name(i, true);                                                            \
  }
  // Setting a value also sets its use flag: after setProfileColor(0, 5),
  // getProfileColorFromElement(0) is false. The plain getter answers the stored number even while
  // the flag is off, so the flag has to be asked as well.
  ODDG_PROFILE_VALUE(Color, color)
  ODDG_PROFILE_VALUE(Style, style)
  ODDG_PROFILE_VALUE(Weight, weight)
#undef ODDG_PROFILE_VALUE
  ODDG_VALUE(OdDgMultilineSymbology, StartCap, caps_[0])
  ODDG_VALUE(OdDgMultilineSymbology, EndCap, caps_[1])
  ODDG_VALUE(OdDgMultilineSymbology, JointCap, caps_[2])
  ODDG_VALUE(double, OriginCapAngle, angles_[0])  // in degrees, those of multilines are not
  ODDG_VALUE(double, EndCapAngle, angles_[1])
  ODDG_FLAG(Fill, flags_, 2)
  ODDG_VALUE(uint32_t, FillColor, fillColor_)
  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  void remapLinkageIds(OdDgIdMapping& mapping) override;

 protected:
  void fields(OdDgFiler& f) override;
  // Shortens to 63 characters and puts the result both in name_ and where the base class keeps
  // names, so the two agree.
  void storeName(const OdString& name) override;
  bool isNumbered() const override { return false; }

 private:
  // Takes write access before it looks up the index, so the caller may change the profile through
  // the reference at once.
  OdDgMultilineProfile& editProfile(size_t index);
  // The name in the record's own field, which getName uses if the base class has none.
  OdString name_;
  double angles_[2] = {};
  OdDgMultilineSymbology caps_[3];
  std::vector<OdDgMultilineProfile> profiles_;
  uint32_t fillColor_ = 0;
  uint16_t flags_ = 0;
  // These mean nothing to us.
  uint32_t words_[2] = {};  // the second is 0 in a copy
  uint8_t start_[2] = {}, behindName_[6] = {}, behindCaps_[12] = {}, behindCount_[3] = {},
          behindFlags_[14] = {};
};

class OdDgMultilineStyleTable : public OdDgTable {
  ODDG_TABLE(OdDgMultilineStyleTable, OdDgMultilineStyleTableRecord)
  OdDgMultilineStyleTable() : OdDgTable(12, kAnyNames) {
    header_.set(CDGDispHeader::kControl, true);
  }
};
