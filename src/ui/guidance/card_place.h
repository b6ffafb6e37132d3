#pragma once

#include <string>

#include "platform/core/object.h"

namespace game {

// A place in the interface that is about one card. By it a tutorial knows to which card a button belongs.
class ICardPlace : public virtual Object {
 public:
  virtual const std::string& CardId() const = 0;
  // Whether the player can pay for what its buttons offer next. Most places offer nothing else.
  virtual bool IsPayable() const { return true; }
};

}  // namespace game
