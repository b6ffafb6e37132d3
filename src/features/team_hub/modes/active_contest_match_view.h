/*
 * Declares a scene component with two groups of objects, one for a contest that is running and one
 * for a contest that has not started, each with its own timer label. The references to scene
 * objects come first, the state of the current countdown after them.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "protomodel/events/contest_config.h"

namespace game::team_hub {

// Shows a contest mode's price and remaining time, or the time until it can be played. It refreshes itself.
class ActiveContestMatchView final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  // Keeps the callback from reaching a view that is disabled but may live on and be enabled again.
  void OnDisable() override { _onProfile.End(); }

 private:
  void RefreshState();
  void ShowRunning(const protomodel::events::ContestConfig& contest);
  void ShowCountdown(bool isRunning, std::optional<std::int64_t> time);
  Task<> Tick(CancellationToken token);

  protomodel::events::ContestMode _contestMode{};
  Color _enoughTicketsColor;
  Color _notEnoughTicketsColor;
  Ref<Label> _eventPriceText;
  Ref<Image> _ticketImage;
  Ref<GameObject> _adsPlacement;
  std::vector<Ref<GameObject>> _activeItems;
  Ref<Label> _activeTimerText;
  std::vector<Ref<GameObject>> _notStartedItems;
  Ref<Label> _notStartedTimerText;

  // The optional keeps "no time" apart from a time of zero.
  std::optional<std::int64_t> _activeTimer;  // Unix milliseconds
  Ref<Label> _currentTimerText;
  Subscription _onProfile;
};

}  // namespace game::team_hub
