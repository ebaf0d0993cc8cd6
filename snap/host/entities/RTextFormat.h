#pragma once

#include <QList>
#include <QString>

#include "host/core/RColor.h"

class RTextBasedData;

// A piece of text between two formatting codes.
struct RTextRun {
  QString text, font;
  bool bold = false, italic = false;
  RColor color;
  double height = 1, widthFactor = 1;
};

// The lines of a text with their runs, formatting codes read.
QList<QList<RTextRun>> parseText(const RTextBasedData& text);
