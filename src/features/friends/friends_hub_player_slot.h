#pragma once

#include <functional>
#include <string>

#include "features/friends/hub_slot_state.h"
#include "framework/pools/local_pool.h"
#include "platform/scene/math.h"

namespace game {
class CanvasGroup;
class Image;
class Label;
class PlayerNameController;
class PlayerPortraitController;
class UIButton;
}  // namespace game

namespace game::friends {

struct FriendsHubModel {
  HubPlayer player;
  bool isFriendNew = false;
  // Called with the player's id when the action has ended, however it went.
  std::function<void(const std::string&)> onApplyButtonClicked;
  std::function<void(const std::string&)> onDenyButtonClicked;
  std::function<float()> onProgress;  // from 0 to 1; null where nothing runs out
};

// The row of another player, in the friends' window and on invitations. What its buttons do follows from how the two
// stand to each other.
class FriendsHubPlayerSlot final : public Component {
 public:
  void Setup(FriendsHubModel model);
  void UpdateSlotState(protomodel::player::PlayerStatus status, bool isDataUpdated);
  void SetNewTag(bool isNew);
  void DisableInteraction();
  std::string PlayerId() const;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  using Callback = std::function<void(const std::string&)>;

  void Apply();
  void Deny();
  Task<> Run(HubSlotState::Action action, Callback callback);
  Task<> OpenProfile();
  void ShowButtons();

  Ref<PlayerPortraitController> _playerPortraitController;
  Ref<PlayerNameController> _nickNameText;
  Ref<Label> _onlineStatusText;
  Ref<Label> _ratingText;
  Ref<Label> _applyButtonText;
  Ref<UIButton> _applyButton;
  Ref<UIButton> _denyButton;
  Ref<UIButton> _openProfileButton;
  Ref<Image> _progressBar;
  Ref<Image> _applyButtonImg;
  Ref<CanvasGroup> _applyButtonCanvas;
  Ref<GameObject> _flagNew;
  Color _greenColor;
  Color _normalColor;

  FriendsHubModel _model;
  const HubSlotState* _state = nullptr;
  int _setups = 0;  // tells an action that ends late whether the row still shows the same player
  bool _isActing = false;
};

class FriendsHubPlayerSlotPool final : public BaseLocalPool<FriendsHubPlayerSlot> {};

}  // namespace game::friends
