// The banners at the main menu's side. Those with a timer keep it up to date by themselves.
#pragma once

#include <vector>

#include "ui/features/controlled_features_ui_element.h"
#include "ui/widgets/button.h"

namespace protomodel::config {
struct Config;
}

namespace game {
class ProgressBar;
}

namespace game::lobby {

// Shows its banners one after another, in one place. A banner that is the only active one stays.
class BannerRotator final : public Component {
 public:
  void Initialize(const CancellationToken& token);  // only the first call starts it
  void Visit(Fields& fields) override;

 private:
  Task<> Rotate(CancellationToken token);
  Task<> ShowOnce(Ref<FeatureControlledUIElementBase> banner, CancellationToken token);
  bool HasSeveralActive() const;

  std::vector<Ref<FeatureControlledUIElementBase>> _banners;
  float _fadeInTime = 1;  // seconds
  float _fadeOutTime = 1;
  float _waitTime = 5;
  bool _isSetUp = false;
};

// Counts down to the next daily reward. It goes when all days have been collected.
class DailyRewardsMenuBanner final : public ControlledFeaturesUIElement {
 public:
  Event<> OnShowSDailyRewardsClick;

  bool LastActiveState() const override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { UpdateTimer(); }
  void OnLateFrame() override;

 private:
  void UpdateTimer();

  Ref<Label> _timerText;
  Ref<UINumericNotificator> _badge;
};

// Leads to the tutorial's chapters while some are left.
class GoToBootcampBanner final : public FeatureControlledUIElementBase {
 public:
  Event<> Clicked;

  Ref<CanvasGroup> GetCanvasGroup() const override { return _canvasGroup; }
  bool LastActiveState() const override;
  void UpdateView() override { Show(LastActiveState()); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { UpdateView(); }

 private:
  Task<> CheckFeature();

  Ref<UIButton> _button;
  Ref<CanvasGroup> _canvasGroup;
  bool _isFeatureEnabled = false;
};

// Shows how full the horn of plenty is. It goes where the player has none.
class RearSupportMenuBanner final : public Component {
 public:
  Event<> OnOpenRearSupportClicked;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { UpdateProgress(); }
  void OnLateFrame() override;

 private:
  void UpdateProgress();

  Ref<ProgressBar> _progress;
  Ref<GameObject> _fullState;
  Ref<Label> _timerText;
  Ref<UIButton> _button;
};

// Remembers on this device when the lobby has last shown an offer.
class OfferCooldownHandler {
 public:
  static bool IsUnderCooldown(const protomodel::config::Config& config);
  static void SaveTimestamp();
};

}  // namespace game::lobby
