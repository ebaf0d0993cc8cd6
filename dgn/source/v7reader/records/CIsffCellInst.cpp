/*
 * Gives the field order of complex chains and shapes, cells and shared cells, for reading and
 * writing alike. The layouts start with that of the base class and differ in how they store points
 * and matrices, so similar ones can't simply be merged.
 */
#include "dgn/source/v7reader/records/CIsffCellInst.h"

void CIsffComplexShape::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.descriptionLength();
  s.componentCount();
}

void CIsffCellHeader::layout(CIsffStream& s) {
  CElHeader::layout(s);
  s.raw(words_);
  s.longInt(name_);
  s.descriptionLength();
  s.raw(moreWords_);
  s.raw(description_);
}

OdString CIsffCellHeader::getDescription() const {
  OdString text;
  // Two words make six characters. The ninth word has no partner, so 0 stands in for it, and the
  // blanks that this adds are cut off below.
  for (size_t i = 0; i < 9; i += 2)
    text += decodeRadix50(uint32_t(description_[i]) << 16 | (i < 8 ? description_[i + 1] : 0));
  while (text.endsWith(' ')) text.chop(1);
  return text;
}

void CIsffCellHeader::setDescription(const OdString& text) {
  for (int i = 0; i < 9; ++i) {
    // Three characters fill the high half of a pair, which is the word to keep: "ABCDEF" gives
    // "ABC" in word 0 and "DEF" in word 1. Text beyond 27 characters is dropped.
    uint32_t pair = 0;
    encodeRadix50(text.mid(3 * i, 3), pair);
    description_[size_t(i)] = uint16_t(pair >> 16);
  }
}

void CIsffCell::classAndLevels(CIsffStream& s) {
  s.word(class_);
  s.raw(&levelMask_, 8);
}

void CIsffCellInst::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.descriptionLength();
  s.longInt(name_);
  classAndLevels(s);
  s.point(cellRange_.min);
  s.point(cellRange_.max);
  s.scaledMatrix(transformation_);
  s.point(origin_);
}

void CIsffSharedCellDef::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.descriptionLength();
  s.longInt(reserved_);
  classAndLevels(s);
  s.nativePoint3d(cellRange_.min);
  s.nativePoint3d(cellRange_.max);
  s.vaxMatrix(transformation_);
  s.nativePoint3d(origin_);
  s.nativeLong(reserved2_);
  name(s);
}

void CIsffSharedCellInst::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  // Must come before the origin, as bit 6 tells which form that has.
  s.word(flags_);
  s.longInt(reserved_);
  classAndLevels(s);
  s.point3d(cellRange_.min);
  s.point3d(cellRange_.max);
  s.vaxMatrix(transformation_);
  const OdGeVector3dArray fractions = vertexFractions(1);
  origin_.layout(s, isOriginAssociative(), fractions.isEmpty() ? OdGeVector3d() : fractions[0]);
  s.nativeLong(associationId_);
  name(s);
}
