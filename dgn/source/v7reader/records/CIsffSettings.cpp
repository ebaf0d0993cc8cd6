/*
 * Lays out the design header and its views, and gives callers adjusted copies of the units and
 * settings. A few settings have no field of their own: they are bytes of eightBytes or of the
 * tail, and the getter and setter for the settings translate them.
 */
#include "dgn/source/v7reader/records/CIsffSettings.h"

IsffWorkingUnits CIsffSettings::getWorkingUnits() const {
  IsffWorkingUnits units = units_;
  // Only the copy is changed; the layout writes the name as it was set.
  units.masterUnitName = units.masterUnitName.trimmed().toLower();
  return units;
}

IsffDesignSettings CIsffSettings::getDesignSettings() const {
  IsffDesignSettings settings = settings_;
  settings.firstByte = settings.eightBytes[0];
  // The cast to int8_t keeps the sign, so a stored 0xFF is returned as -1.
  settings.lastByte = tail_.isEmpty() ? 0 : int8_t(tail_.last());
  return settings;
}

void CIsffSettings::setDesignSettings(const IsffDesignSettings& settings) {
  // This replaces the global origin too, as it is part of the settings.
  settings_ = settings;
  auto& bytes = settings_.eightBytes;
  bytes[0] = uint8_t(settings.firstByte);
  std::fill(bytes.begin() + 4, bytes.end(), uint8_t(0));
  if (!tail_.isEmpty()) tail_.last() = uint8_t(settings.lastByte);
}

CIsffViewInfo& CIsffSettings::getViewInfo(int i) {
  if (i < 0 || i >= int(views_.size())) throw OdError_InvalidIndex();
  return views_[size_t(i)];
}

void CIsffViewInfo::layout(CIsffStream& s) {
  s.word(flags_);
  s.raw(&levelMask_, 8);
  s.point3d(origin_);
  s.point3d(delta_);
  s.vaxMatrix(rotation_, &unused_);
  s.vaxDouble(double_);
  s.longInt(viewLong_);
}

void CIsffSettings::layout(CIsffStream& s) {
  // Tested before anything is read, so a header that is too short fails as a whole.
  if (s.isReading() && s.bytesLeft() < 1260) throw OdError(eUnknownFileType);
  // The stream must know the dimension before the fields are laid out.
  s.is3d = is3D();
  CElHeader::layout(s);
  s.word(settings_.headerWord);
  s.vaxDouble(units_.value);
  s.longInt(longAWordB_.longA);
  s.word(longAWordB_.wordB);
  s.raw(bytes_);
  for (CIsffViewInfo& v : views_) v.layout(s);
  s.longInt(longC_);
  s.longInt(units_.subunitsPerMasterUnit);
  s.longInt(units_.uorsPerSubunit);
  s.fixedString(units_.masterUnitName, 2);
  s.fixedString(units_.subunitName, 2);
  for (double& v : settings_.doubles) s.vaxDouble(v);
  for (uint32_t& v : settings_.longs) s.longInt(v);
  s.raw(settings_.bytes);
  s.word(settings_.word);
  s.raw(settings_.moreBytes);
  s.vaxDouble(settings_.double7);
  s.raw(settings_.eightBytes);
  s.raw(settings_.words);
  s.point3d(settings_.pointA);
  s.point3d(settings_.pointB);
  for (double* v : {&settings_.origin.x, &settings_.origin.y, &settings_.origin.z}) s.vaxDouble(*v);
  // Takes all that remains, so its last byte is the last of the header, which lastByte stands for.
  s.rest(tail_);
}
