/*
 * Edits, names and files multiline style records. Changes to single profiles pass through
 * editProfile, which asks for write access and checks the index, while whole lists pass through
 * setProfiles, which guards their size.
 */
#include "dgn/source/tables/OdDgMultilineStyleTable.h"

ODRX_DEFINE(OdDgMultilineStyleTableRecord)
ODRX_DEFINE(OdDgMultilineStyleTable)

void OdDgMultilineStyleTableRecord::setProfiles(const std::vector<OdDgMultilineProfile>& profiles) {
  // The count is filed in a single byte, so 255 is the most it can tell. The check comes first and
  // leaves a refused record untouched.
  if (profiles.size() > 255) throw OdError(eInvalidInput);
  prepareWrite();
  profiles_ = profiles;
}

size_t OdDgMultilineStyleTableRecord::addProfile() {
  std::vector<OdDgMultilineProfile> all = profiles_;
  all.emplace_back();
  setProfiles(all);
  return all.size() - 1;
}

void OdDgMultilineStyleTableRecord::removeProfile(size_t index) {
  // Called for its checks alone: a bad index throws here, before erase could go past the end.
  editProfile(index);
  profiles_.erase(profiles_.begin() + long(index));
}

OdDgMultilineProfile& OdDgMultilineStyleTableRecord::editProfile(size_t index) {
  prepareWrite();
  return const_cast<OdDgMultilineProfile&>(getProfile(index));
}

OdString OdDgMultilineStyleTableRecord::getName() const {
  const OdString name = OdDgTableRecord::getName();
  // The base class's name goes first; the one in the record's own field steps in when that is
  // empty.
  return name.isEmpty() ? name_ : name;
}

void OdDgMultilineStyleTableRecord::storeName(const OdString& name) {
  name_ = name.left(63);
  OdDgTableRecord::storeName(name_);
}

void OdDgMultilineStyleTableRecord::fields(OdDgFiler& f) {
  auto count = uint32_t(profiles_.size());
  for (uint32_t& word : words_) f.u32(word);
  f.kept(start_);
  f.text(name_, 64);
  f.kept(behindName_);
  for (double& angle : angles_) f.real(angle);
  for (OdDgMultilineSymbology& cap : caps_) cap.fields(f);
  f.kept(behindCaps_);
  f.u8(count);
  f.kept(behindCount_);
  f.u32(fillColor_);
  f.u16(flags_);
  f.kept(behindFlags_);
  f.list(profiles_, count, 32, [&f](OdDgMultilineProfile& p) { p.fields(f); });
}

void OdDgMultilineStyleTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgTableRecord::copySymbologyTo(v);
  for (OdDgMultilineSymbology& cap : caps_) cap.references(v);
  // Profiles hand over only the style and colour that they set themselves.
  for (OdDgMultilineProfile& p : profiles_) p.symbology.references(v);
}

void OdDgMultilineStyleTableRecord::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgTableRecord::remapLinkageIds(mapping);
  words_[1] = 0;
}
