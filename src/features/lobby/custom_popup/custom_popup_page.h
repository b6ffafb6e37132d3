// The pages of a custom popup, and their buttons.
#pragma once

#include <functional>
#include <memory>

#include "platform/assets/asset_reference.h"
#include "protomodel/custompopup/customPopup.proto.h"
#include "ui/widgets/button.h"

namespace protomodel::events {
struct InGameEvent;
}
namespace game::events {
class RewardsListView;
}
namespace game::purchases {
class TimerPlate;
}
namespace game {
class IAssetProvider;
class Image;
class ScrollView;
}  // namespace game

namespace game::lobby {

using protomodel::custompopup::CustomPopupButtonConfig;
using protomodel::custompopup::CustomPopupPageConfig;
using ButtonAction = std::function<void(const CustomPopupButtonConfig&)>;

class CustomPopupButton final : public Component {
 public:
  void Setup(const CustomPopupButtonConfig& config, ButtonAction action);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();
  void ShowText();

  Ref<Label> _text;
  Ref<UIButton> _button;
  Ref<GameObject> _effectContainer;
  CustomPopupButtonConfig _config;
  ButtonAction _action;
};

// A title, a text that scrolls when it is long, a picture, and buttons in the order of their indices. One of them may
// lead to the settings, from which the player comes back with another language.
class CustomPopupPage : public Component {
 public:
  virtual Task<> SetUp(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
                       std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token);
  const std::string& Id() const { return _id; }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ShowTexts();
  Task<> LoadAndSetBackground(std::string address, std::shared_ptr<IAssetProvider> assetProvider,
                              CancellationToken token);
  Task<> LoadAndSetButtons(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked, CancellationToken token);
  Task<> SetUpScrollRect(CancellationToken token);

  AssetReference<GameObject> _buttonDefaultRef;
  AssetReference<GameObject> _buttonAgreeRef;
  AssetReference<GameObject> _buttonRejectRef;
  Ref<Image> _background;
  Ref<Label> _title;
  Ref<Label> _description;
  Ref<Transform> _buttonsLayout;
  Ref<ScrollView> _scrollRect;
  std::string _id;
  std::string _titleTerm;
  std::string _descriptionTerm;
};

// Adds the prizes of an event's leaderboard, and the time that is left to win them.
class CustomPopupLeaderboardPage final : public CustomPopupPage {
 public:
  Task<> SetUp(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
               std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token) override;
  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  Ref<purchases::TimerPlate> _timerPlate;
  Ref<events::RewardsListView> _rewardsListView;
  std::shared_ptr<const protomodel::events::InGameEvent> _inGameEvent;
};

}  // namespace game::lobby
