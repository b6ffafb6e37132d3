#pragma once

#include <memory>
#include <utility>

#include "framework/locators/battle_services.h"
#include "platform/lockstep/input.h"

namespace game::battle {

// A battle service: all inputs of the running battle so far, from which it can be replayed.
class GameRecording final : public Implements<IBattleService> {
 public:
  // From now on it is this source's record; a battle that goes on after a lost connection has a new one. Any source
  // serves that keeps a record.
  template <class Source>
  static void Follow(std::shared_ptr<Source> source) {
    std::shared_ptr<GameRecording> last;
    if (BattleServices::TryGet(last)) BattleServices::Unregister<GameRecording>();
    const auto& record = source->Record();
    BattleServices::Register(New<GameRecording>(std::move(source), record));
  }

  GameRecording(std::shared_ptr<const lockstep::IInputSource> source, const lockstep::Recording& record)
      : _source(std::move(source)), _record(record) {}
  const lockstep::Recording& Record() const { return _record; }

 private:
  const std::shared_ptr<const lockstep::IInputSource> _source;  // keeps the record
  const lockstep::Recording& _record;
};

}  // namespace game::battle
