// The rules of a draw or a gacha: all that it can give, and how likely each thing is.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "features/events/window/active_events.h"
#include "features/events/window/rewards_list_view.h"
#include "platform/ui/label.h"
#include "ui/states/overlay_state.h"
#include "ui/widgets/button.h"
#include "ui/widgets/progress_bars.h"

namespace game::events {

struct DrawRulesPayload {
  std::string EventId;
};

struct DrawRulesViewPayload {
  std::string Description;   // may be empty
  RewardItems SpecialItems;  // after one of these the count to the guarantee begins anew
  RewardItems GuaranteedItems;
  RewardItems StandardItems;
  int Attempt = 0;
  int RequiredAttempt = 0;  // below 1 there is no guarantee
};

// Nullopt, with an error in the log, when the event isn't configured or doesn't run.
std::optional<DrawRulesViewPayload> RulesOf(const std::string& eventId);

class DrawRulesView final : public RawLightUIWindow<DrawRulesView> {
 public:
  void Initialize(const DrawRulesViewPayload& payload);
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 private:
  void OnAwake() override;

  struct Group {
    Ref<GameObject> group;
    Ref<RewardsListView> rewards;
    void Visit(Fields& fields);
    void Show(const RewardItems& items) const;
  };

  std::vector<Ref<UIButton>> _closeButtons;
  Ref<Label> _description;
  Ref<GameObject> _progressLayout;
  Ref<ProgressBar> _guaranteedRewardProgress;
  Ref<Label> _progressText;
  Group _special;
  Group _guaranteed;
  Group _standard;
};

class DrawRulesController final : public OverlayState<DrawRulesView, IStateController<DrawRulesPayload>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(DrawRulesPayload payload) override;
};

}  // namespace game::events
