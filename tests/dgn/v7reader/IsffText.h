// Elements of a V7 design, written down field by field.
#pragma once

#include <QByteArray>

// One element to a line, its components below it with a star: "12/5 H W2 C\n*3/5 H L1 L2 {L3} L4 L5
// {L6}". It begins with type and level; then come
//   b1 w1 L1 n1 f1   byte, word, long, native long, long with the sign bit turned over
//   d1               VAX double: 0, 1, 2, 3, 4, 10, 0.5, -1
//   sABC z0 xFF01    characters ("_" is a blank), so many zero bytes, bytes in hexadecimal
//   H or R           display header or only its range: low 1, 2, 3, high 4, 5, 6, graphic group 7
//   A                where the attribute data begins
//   W2 W4 C          words up to the end of the components (a word or a long), and their number
//   {...} [...]      only in 3D, only in 2D files
QByteArray isffBytes(const QByteArray& text, bool is3d);
