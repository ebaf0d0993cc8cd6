// The reactors that are told of events. While they are told they may remove themselves or others:
// who is no longer there isn't told, nor who has come meanwhile.
#pragma once

#include <algorithm>
#include <vector>

template <class Reactor>
class OdDgReactorList {
 public:
  const std::vector<Reactor>& all() const { return all_; }
  void add(const Reactor& reactor) { all_.push_back(reactor); }  // again, if it is there already
  void remove(const Reactor& reactor) {
    const auto it = std::find(all_.begin(), all_.end(), reactor);
    if (it != all_.end()) all_.erase(it);
  }
  void clear() { all_.clear(); }

  template <class Tell>
  void tell(Tell each) const {
    const std::vector<Reactor> before = all_;
    for (const Reactor& reactor : before)
      if (std::find(all_.begin(), all_.end(), reactor) != all_.end()) each(reactor);
  }

 private:
  std::vector<Reactor> all_;
};
