#pragma once

// A plug-in's proxy in its slot. The host deletes it when another one or none takes its place, but
// not at the end of the process, when the plug-in's library may be gone.
template <class Proxy>
class ROwnedProxy {
 public:
  Proxy* get() const { return proxy_; }
  void set(Proxy* proxy) {
    if (proxy != proxy_) delete proxy_;
    proxy_ = proxy;
  }

 private:
  Proxy* proxy_ = nullptr;
};
