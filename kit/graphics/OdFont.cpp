#include "kit/graphics/OdFont.h"

namespace {

// Of the characters from space to tilde, in thousandths.
constexpr short kAdvances[] = {
    278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333,  278, 278, 556, 556, 556,
    556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556, 1015, 667, 667, 722, 722, 667,
    611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667, 778, 722, 667,  611, 722, 667, 944, 667,
    667, 611, 278, 278, 278, 469, 556, 333, 556, 556, 500, 556, 556, 278,  556, 556, 222, 222, 500,
    222, 833, 556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500,  500, 334, 260, 334, 584};
static_assert(std::size(kAdvances) == '~' - ' ' + 1);

bool reachesBelow(QChar c) { return OdString("gjpqyQ,;()[]{}|_").contains(c); }

}  // namespace

double OdFont::advance(QChar c) {
  const ushort u = c.unicode();
  if (u >= ' ' && u <= '~') return kAdvances[u - ' '] / 1000.0;
  if (c.isMark() || u < ' ') return 0;
  return u >= 0x2E80 ? 1 : 0.556;  // ideographs fill the square
}

OdGeExtents2d OdFont::textExtents(const OdString& text, double height) {
  OdGeExtents2d box;
  box.addPoint({0, 0});
  double width = 0;
  bool below = false;
  for (QChar c : text) {
    width += advance(c);
    below = below || reachesBelow(c);
  }
  const double em = height / kCapital;
  box.addPoint({width * em, below ? -kDescent * em : 0});
  if (!text.isEmpty()) box.addPoint({0, height});
  return box;
}
