// Progress of an import, from the bytes that its readers have taken.
#pragma once

#include "kit/database/OdDbDatabase.h"
#include "kit/dwf/DWFStream.h"
#include "kit/runtime/OdDbHostAppServices.h"

namespace TD_DWF_IMPORT {

// The meter of one import: a hundred steps.
class ProgressScope {
 public:
  explicit ProgressScope(OdDbDatabase& database)
      : meter_(database.appServices().getProgressMeter()) {
    meter_.setLimit(100);
    meter_.start({});
  }
  ~ProgressScope() { meter_.stop(); }
  ProgressScope(const ProgressScope&) = delete;

  int position() const { return position_; }
  void advanceTo(int position) {
    for (; position_ < std::min(position, 100); ++position_) meter_.meterProgress();
  }

 private:
  OdDbHostAppProgressMeter& meter_;
  int position_ = 0;
};

// Moves the meter over one resource's share of the whole.
class ProgressMonitor : public DWFMonitoredInputStream::Monitor {
 public:
  ProgressMonitor(ProgressScope& scope, uint64_t total, double share)
      : scope_(scope), base_(scope.position()), total_(total), share_(share) {}
  void notify(const void*, uint64_t, uint64_t read) override {
    read_ += read;
    if (total_) scope_.advanceTo(base_ + int(share_ * double(read_) / double(total_)));
  }

 private:
  ProgressScope& scope_;
  int base_;
  uint64_t total_, read_ = 0;
  double share_;
};

// A stream of the platform as a source for the readers of DWF files.
class DWFInputStreamWrapper : public DWFInputStream {
 public:
  explicit DWFInputStreamWrapper(OdStreamBuf& stream) : stream_(stream) {}
  uint64_t available() const override { return stream_.length() - stream_.tell(); }
  uint64_t read(void* buffer, uint64_t n) override {
    n = std::min(n, available());
    if (n) stream_.getBytes(buffer, n);
    return n;
  }
  int64_t seek(int origin, int64_t offset) override {
    if (origin < OdStreamBuf::kSeekFromStart || origin > OdStreamBuf::kSeekFromEnd) return 0;
    return int64_t(stream_.seek(offset, OdStreamBuf::SeekType(origin)));
  }

 private:
  OdStreamBuf& stream_;
};

}  // namespace TD_DWF_IMPORT
