// What we write into DWG files of R12, beside what other programs wrote there.
#include <gmock/gmock.h>

#include <QDir>

#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgR12Groups.h"
#include "kit/dwg/OdDwgR12Writer.h"
#include "tests/kit/dwg/SavedDrawing.h"

namespace {

using File = OdDwgR12File;
using Bytes = std::vector<uint8_t>;

Bytes bytesOf(const OdByteReader& data) { return {data.data(), data.data() + data.size()}; }

// The objects of a DXF file, one by one.
template <class Each>
void forEachObject(const Bytes& dxf, Each each) {
  DxfGroups in(reinterpret_cast<const char*>(dxf.data()), dxf.size());
  std::vector<DxfGroup> groups;
  for (DxfGroup g; in.next(g);) {
    if (g.code != 0) continue;
    in.object(groups);
    each(g.view(), groups);
  }
}

class R12Saving : public SavedDrawing {
 protected:
  std::vector<QString> samples() {
    const QString first = samplePath("dwg/r12.dwg");
    std::vector<QString> all;
    if (first.isEmpty()) return all;
    all.push_back(first);
    const QDir more(QFileInfo(first).dir().filePath("r12"));
    for (const QString& name : more.entryList({"*.dwg"})) all.push_back(more.filePath(name));
    return all;
  }
};

}  // namespace

TEST_F(R12Saving, entitiesAreThoseOfTheProgramsThatMadeTheDrawings) {
}
