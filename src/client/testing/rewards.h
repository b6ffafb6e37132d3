// Reveals of rewards in journeys, which play through them or only count them.
#pragma once

#include <string>

#include "client/testing/journey.h"
#include "platform/core/errors.h"
#include "ui/routes/reward_states.h"

namespace game {

// Through the reveal of what has been gained, back to the window from which it came.
void TakeRewards(Journey& journey, const std::string& window);

// For journeys that are about something else. Reveals have journeys of their own.
class CountedReveals final : public Implements<IRewardStateResolver> {
 public:
  inline static int s_count = 0;
  inline static bool s_isBroken = false;

  InstructionPtr Show(const GainedRewards&) override {
    if (s_isBroken) throw InvalidOperationException("The reveal is broken.");
    ++s_count;
    return StateMachineInstruction::None;
  }

  static void Expect(Journey& journey, int count);
};

}  // namespace game
