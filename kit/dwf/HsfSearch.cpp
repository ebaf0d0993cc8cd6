#include "kit/dwf/HsfSearch.h"

#include <algorithm>

#include "kit/runtime/OdLimits.h"

namespace {

// Evidence counts one for an opcode that can be read, which one random byte in four is.
constexpr int kConvincing = 16;
constexpr int kForAName = 9;
constexpr int kEnoughBeforeAnUnknownEnd = 11;
constexpr int kImpossible = -1;
constexpr int kMaxOpcodes = 256;
// A longer record might be a leap over sound ones that happens to land well.
constexpr uint64_t kMaxUncheckedSize = 300;
constexpr uint64_t kEffortOfATry = 16;

// Of a record that is a length and a string.
bool holdsText(const HsfReader& record, size_t lengthSize) {
  return std::all_of(record.data() + 1 + lengthSize, record.data() + record.tell(),
                     [](uint8_t c) { return c >= ' '; });
}

}  // namespace

std::optional<size_t> HsfSearch::find(const std::vector<uint8_t>& data, size_t from,
                                      HsfReader::End end, const HsfStreamState& stream) {
  const uint64_t maxEffort =
      OdLimits::kW3dEffortPerByte * data.size() + OdLimits::kW3dEffortBesides;
  const bool afterAZero = end == HsfReader::kAfterAZero;
  for (size_t at = afterAZero ? from + 1 : from; at < data.size() && effort_ < maxEffort; ++at) {
    if (afterAZero && data[at - 1] != 0) continue;
    if (goesOn(data.data() + at, data.size() - at, stream)) return at;
  }
  return std::nullopt;
}

bool HsfSearch::goesOn(const uint8_t* data, size_t size, HsfStreamState stream) {
  int evidence = 0, before = TKE_Termination;
  size_t at = 0;
  for (int i = 0; i < kMaxOpcodes && at < size; ++i) {
    HsfReader in(data + at, size - at, stream);
    const uint8_t opcode = in.u8();
    if (opcode == TKE_Termination) {
      if (in.atEnd()) return true;
      if (!stream.inAttributesOfGeometry) return false;
      stream.inAttributesOfGeometry = false;
      ++at;
      continue;
    }
    // Runs of ones are flags, not pauses; and a comment swallows anything.
    if (!handlers_[opcode] || opcode == TKE_Comment || (opcode == TKE_Pause && i == 0))
      return false;
    handlers_[opcode]->opcode = opcode;
    bool isRead = true;
    try {
      handlers_[opcode]->read(in);
    } catch (const OdError&) {
      isRead = false;
    }
    effort_ += kEffortOfATry + in.tell();
    const int more = isRead ? evidenceOf(in, before) : kImpossible;
    if (more == kImpossible) return false;
    evidence += more;
    if (evidence >= (in.end == HsfReader::kHere ? kConvincing : kEnoughBeforeAnUnknownEnd))
      return true;
    // Any bytes would do for such a record, and unless it is a text nothing is lost with it.
    const bool isText = opcode == TKE_Text_With_Encoding || opcode == TKE_Text_Font;
    if (i == 0 && in.end != HsfReader::kHere && !isText) return false;
    before = opcode;
    at += in.tell();
  }
  return false;
}

int HsfSearch::evidenceOf(const HsfReader& record, int opcodeBefore) const {
  constexpr uint64_t kTellingSize = 6;  // of a record with a text
  const uint8_t opcode = record.data()[0];
  const uint64_t size = record.tell();
  switch (opcode) {
    case TKE_Tag:
      return opcodeBefore == TKE_Open_Segment ? kForAName : 0;
    case TKE_Open_Segment:
    case TKE_Include_Segment:
    case TKE_Style_Segment:
    case TKE_User_Options:
      if (!holdsText(record, opcode == TKE_User_Options ? 2 : 1)) return kImpossible;
      return size >= kTellingSize && opcode != opcodeBefore ? kForAName : 1;
    case TKE_Shell: {
      const auto& shell = static_cast<const TK_Shell&>(*handlers_[TKE_Shell]);
      if (!shell.faces.empty()) return kConvincing;
      // One that is packed by connectivity has at least stated a size that is there.
      return record.leftOut && size > kMaxUncheckedSize / 4 ? kEnoughBeforeAnUnknownEnd : 0;
    }
    case TKE_Polyline:
    case TKE_Polygon:
    case TKE_NURBS_Curve:
    case TKE_NURBS_Surface:
    case TKE_Mesh:
      return 1;
    default:
      if (size > kMaxUncheckedSize) return kImpossible;
      // A run of one byte tells nothing.
      return opcode != opcodeBefore || (size > 1 && record.data()[1] != opcode);
  }
}
