/*
 * Keeps the ids of a design's models in index order, numbers new models, and turns the index into
 * bytes and back. A new model's number avoids those of the erased ones and follows the last number
 * that the design remembers. Reading makes models and hands them to the caller without entering
 * them here; addLoaded() is the way in for a model that keeps its handle. readIndex() and
 * writeIndex() share one layout, so a change to one needs the same change to the other.
 */
#include "dgn/source/models/OdDgModelTable.h"

#include <algorithm>
#include <set>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgViewGroup.h"

ODRX_DEFINE(OdDgModelTable)

bool OdDgModelTable::has(OdDgElementId model) const {
  return std::find(ids_.begin(), ids_.end(), model) != ids_.end();
}

OdString getModelStorageName(uint32_t number) { return odFormat("#%06x", number); }

bool getModelNumberOfStorage(const OdString& name, uint32_t& number) {
  bool ok = false;
  const uint32_t value = name.mid(1).toUInt(&ok, 16);
  // Seven characters are the '#' and the six digits that getModelStorageName() pads to; larger
  // numbers make longer names, as "#1000000" for 0x1000000. On false the caller's number stays
  // untouched.
  if (!ok || !name.startsWith('#') || name.size() < 7) return false;
  number = value;
  return true;
}

OdDgElementId OdDgModelTable::getAt(uint32_t number) const {
  return numbers_.find(database(), ids_, number, false,
                       [](OdDgElement& e) { return static_cast<OdDgModel&>(e).getEntryId(); });
}

OdDgElementId OdDgModelTable::getAt(const OdString& name) const {
  OdDgElementId found;
  if (!name.isEmpty())
    forEach(kOdDgForRead, [&](OdDgModel& model) {
      // The walk goes on after a hit, so the test for null is what makes the first of several
      // equal names win.
      if (found.isNull() && odEqualNoCase(model.getName(), name)) found = model.elementId();
    });
  return found;
}

static std::set<uint32_t> numbersOf(const std::vector<OdDgElementId>& models) {
  std::set<uint32_t> numbers;
  for (OdDgElementId id : models)
    if (const auto model = id.open<OdDgModel>(kOdDgForRead, true))
      numbers.insert(model->getEntryId());
  return numbers;
}

uint32_t OdDgModelTable::getLargestModelId() const {
  const std::set<uint32_t> taken = numbersOf(ids_);
  return taken.empty() ? 0 : *taken.rbegin();
}

void OdDgModelTable::add(OdDgModel* model, bool withViews) {
  prepareWrite();
  if (!model) return;
  if (model->isDatabaseResident() && model->database() != database()) throw OdError(eWrongDatabase);
  if (model->isDatabaseResident())
    model->setOwnerId(elementId());
  else
    design().addElement(model, elementId());
  // Behind the highest one; UINT32_MAX is none.
  const std::set<uint32_t> taken = numbersOf(ids_);
  // With a last number of 4 and a highest one of 7 the model gets 8. The sums are unsigned and
  // wrap at the top: a last number of UINT32_MAX - 1 leads to UINT32_MAX, which the loop steps
  // over to 0 and on to the first free number.
  uint32_t number = design().getLastModelNumber() + 1;
  if (!taken.empty()) number = std::max(number, getLargestModelId() + 1);
  while (number == UINT32_MAX || taken.count(number)) ++number;
  model->setEntryId(number);
  design().setLastModelNumber(number);
  ids_.push_back(model->elementId());
  model->setWorkingUnit(design().getWorkingUnitKind());
  if (withViews) OdDgViewGroupTable(design()).createViewGroupForModel(*model);
}

void OdDgModelTable::addLoaded(OdDgModel* model) {
  design().addElement(model, elementId(), model->header().elementId);
  ids_.push_back(model->elementId());
}

namespace {

constexpr uint32_t kSignature = 0xAA00BA11;
constexpr uint64_t kEntrySize = 32;
enum EntryFlag { k3d = 1, kLocked = 2, kModelFlag3 = 4, kIndexFlag = 8 };

}  // namespace

void OdDgModelTable::readIndex(OdByteReader in, std::vector<OdDgModelPtr>& models) const {
  // Past the signature and the word behind it: the count stands at byte 8, where writeIndex()
  // patches it in.
  in.skip(8);
  const uint64_t count = in.u32();
  in.skip(4);
  for (uint64_t i = 0; i < count; ++i) {
    const uint64_t start = in.tell();
    OdDgFiler f(in.part(kEntrySize));
    uint16_t type = 0, flags = 0, size = 0, name = 0, description = 0, skipped = 0, extra = 0,
             word = 0;
    uint32_t number = 0;
    double time = 0;
    f.u16(type), f.u16(flags), f.u32(number), f.real(time);
    for (uint16_t* v : {&size, &name, &description, &skipped, &extra, &word}) f.u16(*v);

    const OdDgModelPtr model = type == OdDgModel::kSheetModel
                                   ? OdDgModelPtr(OdDgSheetModel::createObject())
                                   : OdDgModel::createObject();
    model->setDatabase(database());
    OdString text;
    OdDgFiler(in.part(name)).text(text, name / 2);
    model->setName(text);
    OdDgFiler(in.part(description)).text(text, description / 2);
    model->setDescription(text);
    const uint64_t end = std::min(start + size, in.size());
    if (in.tell() + extra <= end) OdDgFiler(in.part(extra)).rest(model->indexData.extra);
    model->setEntryId(number);
    model->setLastModifiedTime(time);
    model->setType(OdDgModel::Type(type));
    model->set3dFlag(flags & k3d);
    model->setIndexFlag(flags & kModelFlag3);
    model->indexData.flag = flags & kIndexFlag;
    model->setIndexWord(word);
    model->setHeaderFlagBit11(flags & kLocked);
    models.push_back(model);
    // An entry must be at least as long as what was read of it, or seek() would go back and take
    // the same bytes for the next one. The model is in the list already, so the caller has it even
    // when this throws.
    if (size < in.tell() - start) throw OdError(eInvalidInput);
    in.seek(end);
  }
}

std::vector<uint8_t> OdDgModelTable::writeIndex() const {
  OdByteWriter out;
  uint32_t count = 0;
  for (uint32_t word : {kSignature, 4u, 0u, 0u}) out.u32(word);
  forEach(kOdDgForRead, [&](OdDgModel& m) {
    // The entry's size has 16 bits.
    const OdDgModel::IndexData& data = m.indexData;
    // Room for both texts in UTF-16 units, of which the name takes its share first. Without extra
    // bytes it is (65535 - 32) / 2 = 32751, and the longest entry has 32 + 65502 = 65534 bytes.
    const int room = (0xFFFF - int(kEntrySize) - int(data.extra.size())) / 2;
    const OdString name = m.getName().left(room);
    const OdString description = m.getDescription().left(room - name.size());
    const size_t texts = size_t(name.size() + description.size()) * 2;
    out.u16(m.getType());
    out.u16(uint16_t((m.is3d() ? k3d : 0) | (m.getHeaderFlagBit11() ? kLocked : 0) |
                     (m.getIndexFlag() ? kModelFlag3 : 0) | (data.flag ? kIndexFlag : 0)));
    out.u32(m.getEntryId());
    out.f64(currentTimeStampMs());
    for (size_t v :
         {size_t(kEntrySize) + texts + data.extra.size(), size_t(name.size()) * 2,
          size_t(description.size()) * 2, size_t(0), data.extra.size(), size_t(m.getIndexWord())})
      out.u16(uint16_t(v));
    out.u32(0);
    out.put(name.utf16(), size_t(name.size()) * 2);
    out.put(description.utf16(), size_t(description.size()) * 2);
    out.put(data.extra.data(), data.extra.size());
    ++count;
  });
  // Erased models get no entry, so the count isn't known before the walk is over. Byte 8 is the
  // third word of the header.
  out.patch(8, count);
  return out.bytes;
}
