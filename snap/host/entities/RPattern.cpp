/*
 * Reads hatch patterns from files in the host's "patterns" directories and hands them out by name.
 * Each get function loads its own file into a static map on the first call, so later changes to
 * the files go unnoticed until the program is started again, and the pointers it returns stay
 * valid while the program runs. Since the patterns handed out are const, a caller scales or
 * rotates a copy.
 */
#include "host/entities/RPattern.h"

#include <QDir>
#include <QFile>
#include <QMap>

#include "host/core/KV.h"
#include "host/shapes/RMath.h"

void RPatternLine::scale(double factor) {
  basePoint = basePoint * factor;
  offset = offset * factor;
  for (double& dash : dashes) dash *= factor;
}

// The offset is kept in drawing coordinates, not along the line, so it has to turn together with
// the angle.
void RPatternLine::rotate(double by) {
  angle = RMath::getNormalizedAngle(angle + by);
  basePoint.rotate(by);
  offset.rotate(by);
}

void RPattern::scale(double factor) {
  for (RPatternLine& line : lines_) line.scale(factor);
}

void RPattern::rotate(double angle) {
  for (RPatternLine& line : lines_) line.rotate(angle);
}

namespace {

using Patterns = QMap<QString, RPattern>;

// A pattern file has a line "*NAME, description" for each pattern and below it one line for each
// family: angle in degrees, base point x and y, offset along and across the lines, dashes.
void readPatterns(const QString& fileName, Patterns& patterns) {
  QFile file(fileName);
  if (!file.open(QIODevice::ReadOnly)) return;
  RPattern* pattern = nullptr;
  for (const QByteArray& row : file.readAll().split('\n')) {
    const QString line = QString::fromUtf8(row).section(';', 0, 0).trimmed();
    if (line.startsWith('*')) {
      const QString name = line.mid(1).section(',', 0, 0).trimmed().toUpper();
      // While this is null, the rows below a name that is already known are skipped as well.
      pattern = patterns.contains(name) ? nullptr : &patterns[name];  // the first file wins
    } else if (!line.isEmpty() && pattern) {
      QList<double> numbers;
      for (const QString& item : line.split(',')) numbers.append(item.trimmed().toDouble());
      // Angle, base point and offset are required; with just these five numbers the dashes stay
      // empty, which means a solid line.
      if (numbers.size() < 5) continue;
      RPatternLine family;
      family.angle = numbers[0] * RMath::Pi / 180;
      family.basePoint = {numbers[1], numbers[2]};
      family.offset = RVector(numbers[3], numbers[4]).rotate(family.angle);
      family.dashes = numbers.mid(5);
      pattern->addPatternLine(family);
    }
  }
}

const RPattern* find(const Patterns& patterns, const QString& name) {
  // The names were stored in capitals, so the wanted one is raised too.
  const auto pattern = patterns.constFind(name.toUpper());
  return pattern == patterns.constEnd() ? nullptr : &*pattern;
}

Patterns load(const QString& fileName) {
  Patterns patterns;
  for (const QString& directory : KV::getDirectoryList("patterns")) {
    readPatterns(directory + QDir::separator() + fileName, patterns);
  }
  return patterns;
}

}  // namespace

const RPattern* RPatternListMetric::get(const QString& name) {
  static const Patterns patterns = load("acadiso.pat");
  return find(patterns, name);
}

const RPattern* RPatternListImperial::get(const QString& name) {
  static const Patterns patterns = load("acad.pat");
  return find(patterns, name);
}
