// The invitation to follow the game's pages, each of which gives a reward once.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/light_window.h"

namespace game {
struct CompanyWebLinks;
class UICurrencyItem;
}  // namespace game

namespace game::lobby {

using CollectReward = std::function<Task<>(std::string rewardId)>;

// A toggle that is on while its reward can be collected. Its parameter is the id of the reward.
class UIOneTimeReward final : public Component {
 public:
  void Init(CollectReward onCollectReward) { _onCollectReward = std::move(onCollectReward); }
  Ref<UIToggleButton> Toggle() const { return _toggleButton; }
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Task<> OnToggleButtonClickEvent(Ref<UIToggleButton> button);

  Ref<UICurrencyItem> _currencyItem;
  Ref<UIToggleButton> _toggleButton;
  CollectReward _onCollectReward;
};

struct SubscribeForUpdateModel {
  std::vector<std::string> CollectedRewards;
  CollectReward OnCollectReward;
};

class UIPopupSubscribeForUpdatesWidget final : public Component {
 public:
  void Init(const SubscribeForUpdateModel& model);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OpenOnClick(Ref<Button> button, const std::string& linkTerm);

  Ref<CompanyWebLinks> _companyWebLinks;
  std::vector<Ref<UIOneTimeReward>> _uiOneTimeReward;
  Ref<Button> _discordButton;
  Ref<Button> _fbButton;
  Ref<Button> _tiktokButton;
  Ref<Button> _instagramButton;
  Ref<Button> _youtubeButton;
  std::vector<Subscription> _clicks;
};

class SubscribeForUpdateUIWindow final : public LightUIWindow<SubscribeForUpdateUIWindow> {
 public:
  void Init(const SubscribeForUpdateModel& model) { _widget->Init(model); }
  void Visit(Fields& fields) override;

 private:
  Ref<UIPopupSubscribeForUpdatesWidget> _widget;
};

}  // namespace game::lobby
