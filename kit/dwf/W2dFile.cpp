/*
 * Fetches drawing objects one by one and gives each to the action set for its class or, without
 * one, to the rendition.
 */
#include "kit/dwf/W2dFile.h"

#include <algorithm>

#include "kit/dwf/W2dParser.h"
#include "kit/runtime/OdLimits.h"

WT_File::WT_File() = default;
WT_File::WT_File(DWFInputStream& stream) : parser_(std::make_unique<W2dParser>(*this, stream)) {}
WT_File::~WT_File() = default;

std::unique_ptr<WT_Object> WT_File::readNext() { return parser_->next(); }

void WT_File::addLoss(const OdString& what) {
  if (losses_.size() < OdLimits::kW2dLossTexts && !std::count(losses_.begin(), losses_.end(), what))
    losses_.push_back(what);
}

bool WT_File::processNext() {
  std::unique_ptr<WT_Object> object;
  try {
    // When this throws, object stays null, so an error ends the caller's loop just as the end
    // does.
    object = readNext();
  } catch (const OdError& e) {
    error_ = e.description();
  }
  if (!object) return false;
  if (const auto& action = actions_[size_t(object->id())])
    action(*object);
  else
    applyDefault(*object);
  return true;
}
