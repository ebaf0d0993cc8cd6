#include "host/core/RDxfServices.h"

static RDxfServices::Detector theDetector;  // not in the header: a plug-in would get one of its own

void RDxfServices::setDetector(Detector detector) { theDetector = std::move(detector); }

void RDxfServices::detectVersion2Format(const QString& fileName) {
  if (theDetector) theDetector(fileName, *this);
}
