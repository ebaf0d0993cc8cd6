// Numbers that drawings use, shared by everything above. Those that files hold have a fixed type: a
// damaged file may bring any value.
#pragma once

namespace OdDb {

// Two numbers stand for most releases: the one in development and the one that shipped.
enum DwgVersion : int {
  kVersionUnknown = 0,
  kR2_5 = 9,
  kR2_6 = 10,
  kR9 = 11,
  kR10 = 13,
  kR12 = 16,
  kR13 = 19,
  kR14Beta = 20,
  kR14 = 21,
  kR2000 = 23,
  kR2004 = 25,
  kR2007 = 27,
  kR2010 = 29,
  kR2013 = 31,
  kR2018 = 33,
  kNewest = kR2018
};

enum SaveType { kDwg = 0, kDxf = 1, kDxb = 2 };

// Hundredths of a millimetre, from the fixed list of line weights.
enum LineWeight : short { kLnWtByLayer = -1, kLnWtByBlock = -2, kLnWtByDefault = -3 };

// DWG files hold line weights as their place in that list.
int lineWeightIndex(int lineWeight);
int lineWeightAt(int index);

enum TextHorzMode : int { kTextLeft, kTextCenter, kTextRight, kTextAlign, kTextMid, kTextFit };
enum TextVertMode : int { kTextBase, kTextBottom, kTextVertMid, kTextTop };
enum LineSpacingStyle : int { kAtLeast = 1, kExactly = 2 };

}  // namespace OdDb
