#pragma once

#include "platform/core/object.h"

namespace game {

// A part of a window whose state a need can ask for: the shop's selected group, or how far a lootbox's reveal has come.
class INeedValueSource : public virtual Object {
 public:
  virtual int NeedValue() const = 0;  // what the part's need event would say now
};

}  // namespace game
