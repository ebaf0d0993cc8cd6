// Reads a W2D stream object by object.
//
//   WT_File file(stream);
//   file.on<WT_Text>([&](const WT_Text& text) { ... file.rendition().font ... });
//   while (file.processNext()) {}
//   if (!file.error().isEmpty()) ...
#pragma once

#include <functional>
#include <memory>

#include "kit/dwf/W2dObjects.h"

class DWFInputStream;
class W2dParser;

// Where the objects come from: a W2D stream here, a page of markup in WT_XAML_File.
class WT_File {
 public:
  explicit WT_File(DWFInputStream& stream);
  virtual ~WT_File();

  // Replaces what happens to objects of a class; applyDefault() is what happens without.
  template <class T>
  void on(std::function<void(const T&)> action) {
    onAny(T::kId,
          [action = std::move(action)](const WT_Object& o) { action(static_cast<const T&>(o)); });
  }
  void onAny(WT_ID id, std::function<void(const WT_Object&)> action) {
    actions_[size_t(id)] = std::move(action);
  }
  void applyDefault(const WT_Object& o) { o.applyTo(rendition_); }

  // False at the end of the drawing, and where the stream can't be read any further: then error()
  // says why. Exceptions of an action pass through, and reading can go on after them.
  bool processNext();
  const OdString& error() const { return error_; }
  // What was passed over, each kind once.
  const std::vector<OdString>& losses() const { return losses_; }
  void addLoss(const OdString& what);

  WT_Rendition& rendition() { return rendition_; }

 protected:
  WT_File();
  // The next object; none at the end. Raises OdError where it can't be read.
  virtual std::unique_ptr<WT_Object> readNext();

 private:
  std::unique_ptr<W2dParser> parser_;
  std::array<std::function<void(const WT_Object&)>, size_t(WT_ID::Count)> actions_;
  WT_Rendition rendition_;
  OdString error_;
  std::vector<OdString> losses_;
};
