// The tab that lists the battle modes.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/team_hub/maps/map_selection_popup.h"
#include "features/team_hub/modes/battle_mode_rules_popup.h"
#include "features/team_hub/modes/battles_manager_model.h"
#include "framework/assets/asset_provider.h"
#include "platform/graphics/sprite.h"
#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/task.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace game::team_hub {

// How a player stands to one mode.
struct ModeStanding {
  bool isVisible = false;
  bool isAvailable = false;
  int currentRating = 0;
  int targetRating = 0;
  std::string rewardId;  // the rating reward that unlocks it
};

// Closed is a mode that the player has reached and the backend doesn't offer now.
enum class ModeButtonLook : std::uint8_t { Available, Unavailable, ReadyToUnlock, Closed, Hidden };

// A button that hides completely is seen only once its mode is available and its rating is reached.
ModeButtonLook LookOf(const ModeStanding& standing, bool hidesCompletely);

class BattleModeButton final : public Component {
 public:
  void Initialize(const ModeStanding& standing, std::function<Task<>()> onStartButtonClick);
  bool UseSmallSprite() const { return _useSmallSprite; }
  void SetArt(Ref<Sprite> sprite);
  void UpdateSelectedMapName(const std::string& mapName);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> OnStartClicked() { return _onStartButtonClick ? _onStartButtonClick() : CompletedTask(); }
  void OnUnlockClicked();

  bool _hideCompletly = false;
  bool _useSmallSprite = false;
  Ref<GameObject> _available;
  Ref<UIButton> _startButton;
  std::vector<Ref<Label>> _ratingTexts;
  std::vector<Ref<Image>> _arts;
  std::vector<Ref<GameObject>> _toHide;  // active while the button is hidden
  std::vector<Ref<GameObject>> _toShow;

  // These may be null.
  Ref<GameObject> _unavailable;
  Ref<GameObject> _readyToUnlock;
  Ref<GameObject> _closed;
  Ref<UIButton> _unlockButton;
  Ref<Label> _mapNameText;

  std::function<Task<>()> _onStartButtonClick;
  std::string _rewardId;
};

class UIBattlesManagerWidget final : public Component {
 public:
  bool IsTutorialActive = false;  // Then the key doesn't switch tabs.

  Task<> Initialize(const BattlesManagerModel& model, const std::shared_ptr<IAssetProvider>& assetProvider);
  void Deinitialize();

  // Both say whether a popup was open.
  Task<bool> TryHidePopup();
  bool TrySwitchPopupTab();
  void Visit(Fields& fields) override;

 private:
  struct ModeButton {
    BattleMode battleMode{};
    std::vector<Ref<BattleModeButton>> buttons;

    void Visit(Fields& fields);
  };

  static Task<> LoadArt(ModeButton mode, std::shared_ptr<IAssetProvider> assetProvider);
  void ShowModes(const BattlesManagerModel& model);
  void UpdateMapNames();
  Task<> ShowMapSelection();

  std::vector<ModeButton> _startBattleButtons;
  Ref<MapSelectionPopup> _mapSelectionPopup;
  std::vector<Ref<UIButton>> _mapSelectionButtons;
  Ref<BattleModeRulesPopup> _battleModeRulesPopup;
  Ref<UIButton> _battleModeRulesButton;
  std::vector<Subscription> _subscriptions;
};

}  // namespace game::team_hub
