// Reads W3D streams: HSF models, a tree of segments with geometry and attributes, one opcode each.
//
//   struct Lines : TK_Line { void execute() override { ... points[0] ... } };
//   BStreamFileToolkit toolkit;
//   toolkit.setHandler(TKE_Line, std::make_unique<Lines>());
//   while (... && toolkit.parse(piece.data(), piece.size()) == BStreamFileToolkit::kMore) {}
//   toolkit.finish();
#pragma once

#include <map>

#include "kit/dwf/HsfHandlers.h"
#include "kit/dwf/HsfSearch.h"

class BStreamFileToolkit {
 public:
  enum Status { kMore, kComplete, kError };
  BStreamFileToolkit();
  ~BStreamFileToolkit();

  void setHandler(TK_Opcode opcode, std::shared_ptr<BBaseOpcodeHandler> handler);
  // Takes the next piece of the stream and executes the opcodes that are whole by now; those behind
  // one of unknown length wait for finish(). Exceptions of a handler's execute step pass through.
  Status parse(const void* data, size_t size);
  // The stream has no more: an error when the model isn't complete.
  Status finish();
  const OdString& error() const { return error_; }
  // How many were passed over of each kind of geometry, and of damaged places.
  const std::map<OdString, int>& leftOut() const { return leftOut_; }
  const HsfStreamState& stream() const { return stream_; }

 private:
  struct Inflater;
  void append(const uint8_t* data, size_t size);
  void run();
  // These take what begins at done_; false when they can't, or not yet.
  bool takeOpcode();
  bool takeTermination();
  bool passDamage(const OdString& what);
  void startInflating();
  void fail(const OdString& why);

  HsfHandlers handlers_ = hsfDefaultHandlers();
  HsfStreamState stream_;
  HsfSearch search_;
  std::vector<uint8_t> buffer_;
  size_t done_ = 0;       // bytes of the buffer
  size_t nextTry_ = 0;    // size of the buffer that makes another try worth while
  bool isWhole_ = false;  // the buffer reaches to the end of the stream
  int opcodeBefore_ = TKE_Termination;
  std::unique_ptr<Inflater> inflater_;
  uint64_t unpacked_ = 0;
  Status status_ = kMore;
  OdString error_;
  std::map<OdString, int> leftOut_;
};
