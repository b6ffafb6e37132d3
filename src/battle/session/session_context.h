// The profile and the session before a battle, for the screens after it. Both are global services.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/core/object.h"

namespace protomodel::player {
struct Profile;
}

namespace game::session {

class ISessionContextProvider : public virtual Object {
 public:
  virtual std::int32_t BattlesCount() const = 0;  // shown results since the start; each return to one counts
  virtual void IncrementBattlesCounter() = 0;
};

class IProfileSnapshotCreator : public virtual Object {
 public:
  virtual void SnapshotBeforeBattle(const protomodel::player::Profile& profile) = 0;
  virtual std::shared_ptr<protomodel::player::Profile> GetProfileBeforeBattle() const = 0;  // null before the first
};

}  // namespace game::session
