// Explanations of a reward, for players who want to know more.
#pragma once

#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "platform/ui/scroll_view.h"
#include "ui/tooltips/tooltips.h"
#include "ui/windows/light_window.h"

namespace game {

class IRewardCardConfigurator : public virtual Object {
 public:
  virtual std::function<void()> GetShowDetailsCallback(CancellationToken token) = 0;  // null without details
};

class DefaultRewardCardConfigurator final : public Implements<IRewardCardConfigurator> {
 public:
  std::function<void()> GetShowDetailsCallback(CancellationToken /*token*/) override { return nullptr; }
};

// Leads to the rules of jokers.
class JokerRewardCardConfigurator final : public Implements<IRewardCardConfigurator> {
 public:
  explicit JokerRewardCardConfigurator(const std::shared_ptr<ITooltipSystem>& tooltipSystem)  // may be null
      : _tooltipSystem(tooltipSystem) {}

  std::function<void()> GetShowDetailsCallback(CancellationToken token) override;
  Task<> OpenRulesPopup(CancellationToken token);

 private:
  const std::weak_ptr<ITooltipSystem> _tooltipSystem;  // which keeps the callback with its last tooltip
};

// Hides itself when the player has read enough, or the token is cancelled.
class JokerPopupRulesWindow final : public RawLightUIWindow<JokerPopupRulesWindow> {
 public:
  Task<> ShowView(CancellationToken token, bool isAnimated) override;
  Task<> HideView(CancellationToken token, bool isAnimated) override;
  void ResetScroll() { _scrollRect->SetNormalizedPosition({0, 1}); }

  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 private:
  Ref<UIButton> _closeButton;
  Ref<ScrollView> _scrollRect;
  std::vector<Subscription> _waysOut;
};

}  // namespace game
