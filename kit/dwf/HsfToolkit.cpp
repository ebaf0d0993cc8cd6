/*
 * Cuts a stream that arrives in pieces into opcodes and passes them to handlers. parse() has
 * append() put the bytes into buffer_, unpacked while inflater_ exists, and run() then takes
 * opcodes from done_ on until one isn't whole, and drops what was taken. Before finish() sets
 * isWhole_, trouble counts as data still to come; after it, passDamage() searches for a place to
 * go on. Once status_ has left kMore, parse() ignores further data.
 */
#include "kit/dwf/HsfToolkit.h"

#include <zlib.h>

#include "kit/dwf/DWFStream.h"
#include "kit/runtime/OdLimits.h"

namespace {

constexpr char kCutShort[] = "the stream ends before the model does";

bool isAttribute(int opcode) {
  return opcode == TKE_Color || opcode == TKE_Color_RGB || opcode == TKE_Visibility ||
         opcode == TKE_Modelling_Matrix || opcode == TKE_Text_Font || opcode == TKE_Text_Alignment;
}

}  // namespace

struct BStreamFileToolkit::Inflater {
  z_stream z{};
  Inflater() {
    if (inflateInit(&z) != Z_OK) throw OdError(eOutOfMemory);
  }
  ~Inflater() { inflateEnd(&z); }
};

// Defaulted here, where Inflater is complete: unique_ptr needs that to delete it.
BStreamFileToolkit::BStreamFileToolkit() = default;
BStreamFileToolkit::~BStreamFileToolkit() = default;

void BStreamFileToolkit::setHandler(TK_Opcode opcode, std::shared_ptr<BBaseOpcodeHandler> handler) {
  handlers_[opcode] = std::move(handler);
}

void BStreamFileToolkit::append(const uint8_t* data, size_t size) {
  if (!inflater_) {
    buffer_.insert(buffer_.end(), data, data + size);
    return;
  }
  z_stream& z = inflater_->z;
  z.next_in = const_cast<uint8_t*>(data);
  z.avail_in = uInt(size);
  for (int status = Z_OK; status != Z_STREAM_END;) {
    uint8_t block[1 << 14];
    z.next_out = block;
    z.avail_out = sizeof block;
    status = inflate(&z, Z_NO_FLUSH);
    // Z_BUF_ERROR is no damage: when the input ran out just as a block was filled, the next round
    // has nothing to give, leaves room in the block and so returns below.
    if (status != Z_OK && status != Z_STREAM_END && status != Z_BUF_ERROR)
      return fail("damaged packed data");
    const size_t n = sizeof block - z.avail_out;
    unpacked_ += n;
    if (unpacked_ > OdLimits::kDwfUnpacked) return fail("unpacks to more than a model holds");
    buffer_.insert(buffer_.end(), block, block + n);
    if (status != Z_STREAM_END && z.avail_out) return;  // all taken in
  }
  const uint8_t* rest = z.next_in;
  size = z.avail_in;
  // Reset first, so that the call below takes the bytes behind the packed part as plain ones; rest
  // points into the caller's data and stays good.
  inflater_.reset();
  append(rest, size);
}

// An opcode whose data are not all there is read again from its start: not before the buffer has
// doubled, or long ones would take time without end.
void BStreamFileToolkit::run() {
  while (status_ == kMore && done_ < buffer_.size()) {
    const uint8_t opcode = buffer_[done_];
    if (opcode == TKE_Start_Compression && !inflater_)
      startInflating();
    else if (!(opcode == TKE_Termination ? takeTermination() : takeOpcode()))
      break;
    opcodeBefore_ = opcode;
  }
  buffer_.erase(buffer_.begin(), buffer_.begin() + long(done_));
  done_ = 0;
  // With 1000 bytes left over, parse() tries again at 2000; with none, at its next call.
  nextTry_ = 2 * buffer_.size();
}

void BStreamFileToolkit::startInflating() {
  // A copy, since append() refills buffer_ with the unpacked content; the 1 skips the opcode
  // itself.
  const std::vector<uint8_t> packed(buffer_.begin() + long(done_) + 1, buffer_.end());
  buffer_.clear();
  done_ = 0;
  inflater_ = std::make_unique<Inflater>();
  append(packed.data(), packed.size());
}

// It ends the attributes of a single piece of geometry, or the stream. In the midst of a model it
// is a sign of damage.
bool BStreamFileToolkit::takeTermination() {
  if (stream_.inAttributesOfGeometry) {
    stream_.inAttributesOfGeometry = false;
    ++done_;
    return true;
  }
  // Which byte is the last is known only after finish(); right behind TKE_Stop_Compression the end
  // is taken at once.
  const bool isLast = isWhole_ && done_ + 1 == buffer_.size();
  if (!isLast && opcodeBefore_ != TKE_Stop_Compression) return passDamage("an end amid the model");
  status_ = kComplete;
  return true;
}

bool BStreamFileToolkit::takeOpcode() {
  HsfReader in(buffer_.data() + done_, buffer_.size() - done_, stream_);
  const uint8_t opcode = in.u8();
  const std::shared_ptr<BBaseOpcodeHandler> handler = handlers_[opcode];
  if (!handler) return passDamage(odFormat("an opcode that can't be read: %d", opcode));
  handler->opcode = opcode;
  try {
    handler->read(in);
  } catch (const OdError& e) {
    return passDamage(e.code() == eEndOfFile ? OdString(kCutShort) : e.description());
  }
  size_t next = done_ + in.tell();
  // The handler couldn't tell where its data end; searching for that place needs the whole stream.
  if (in.end != HsfReader::kHere) {
    if (!isWhole_) return false;
    next = search_.find(buffer_, next, in.end, stream_).value_or(buffer_.size());
  }
  // Moved on before execute(), so that after an exception from it the next run() goes on behind
  // this opcode instead of executing it twice.
  done_ = next;
  if (in.leftOut) ++leftOut_[in.leftOut];
  if (opcode == TKE_Open_Segment || opcode == TKE_Close_Segment)
    stream_.inAttributesOfGeometry = false;
  // Handlers know the attributes of segments only.
  if (!stream_.inAttributesOfGeometry || !isAttribute(opcode)) handler->execute();
  return true;
}

bool BStreamFileToolkit::passDamage(const OdString& what) {
  if (!isWhole_) return false;
  const std::optional<size_t> next =
      search_.find(buffer_, done_ + 1, HsfReader::kHereOrLater, stream_);
  // A hit that leaves a single byte gains nothing of the model, so it fails like no hit at all.
  if (!next || *next + 1 == buffer_.size()) {
    fail(what);
    return false;
  }
  ++leftOut_["places that can't be read"];
  done_ = *next;
  return true;
}

BStreamFileToolkit::Status BStreamFileToolkit::parse(const void* data, size_t size) {
  if (status_ != kMore) return status_;
  append(static_cast<const uint8_t*>(data), size);
  if (buffer_.size() >= nextTry_) run();
  return status_;
}

BStreamFileToolkit::Status BStreamFileToolkit::finish() {
  isWhole_ = true;
  run();
  if (status_ == kMore) fail("the stream ends before the model does");
  return status_;
}

void BStreamFileToolkit::fail(const OdString& why) {
  status_ = kError;
  error_ = why;
}
