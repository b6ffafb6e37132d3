#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <tuple>

#include "platform/ui/label.h"
#include "telemetry/analytics/navigation_type.h"
#include "ui/items/item_picture.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game::quests {
class UIBattlePassDailyQuestsWidget;
}

namespace game::battle_pass {

class BattlePassBuyLevelPopup;
class BattlePassExperienceSlider;
class BattlePassLevelElementController;
class BattlePassPopupBase;
class BattlePassRestartPopup;
class BattlePassRulesPopup;
class BattlePassSkipDailyQuestPopup;
class UIBattlePassRewardsWidget;

struct BattlePassWindowModel {
  std::optional<NavigationType> navigationType;
  std::string source;  // where the player comes from, for analytics
  bool opensOnRewards = false;
  bool opensOnQuests = false;  // then there is no page of rewards
  bool hasAds = false;
};

// The season's name, level and time, above the pages of rewards, daily and weekly quests.
class BattlePassUIWindow final : public LightUIWindow<BattlePassUIWindow>, public Implements<IUIWindowInputSwitchTab> {
 public:
  Event<> OnBuyWindowClick;
  Event<> OnBuySubscriptionClicked;

  void SetModel(BattlePassWindowModel model);  // before it is shown
  Ref<UIBattlePassRewardsWidget> Rewards() const { return _rewardsWidget; }
  void SwitchTab() override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  void OnUpdate() override;
  void OnBackClick() override;
  void OnClose() override { HidePopup(); }  // An invitation, for example, leads away from an open one.

 private:
  struct Waiting {
    int rewards = 0;
    int dailyQuests = 0;
    int weeklyQuests = 0;
    static Waiting OfPlayer();
  };

  void ChoosePage();
  void Refresh(bool immediately);
  void CloseOldQuestions();
  void ShowTimer();
  void OnTabSwitched(const std::string& name, bool isSelected);
  void ShowRules();
  bool HidePopup();  // false when there is none
  void AskToRestart();
  void AskToBuyLevel();
  void AskToSkip(const std::string& questId);
  void BuyLevel();
  void SkipQuest(const std::string& questId, bool isFree);
  Task<> LoadArt();

  Ref<UITabController> _tabController;
  Ref<UIToggleButton> _rewardsToggle;
  Ref<UINumericNotificator> _rewardsCount;
  Ref<UINumericNotificator> _dailyQuestsCount;
  Ref<UINumericNotificator> _weeklyQuestsCount;
  Ref<UIBattlePassRewardsWidget> _rewardsWidget;
  Ref<quests::UIBattlePassDailyQuestsWidget> _dailyQuestsWidget;

  Ref<GameObject> _seasonState;
  Ref<BattlePassLevelElementController> _levelElement;
  Ref<BattlePassExperienceSlider> _experienceSlider;
  Ref<Label> _battlePassName;
  Ref<GameObject> _timer;
  Ref<Label> _timerText;
  Ref<Image> _backBattlePassImage;
  Ref<UIButton> _buyBattlePassButton;
  Ref<GameObject> _purchasedState;
  Ref<UIButton> _infoButton;

  Ref<BattlePassRestartPopup> _battlePassRestartPopup;
  Ref<BattlePassRulesPopup> _battlePassRulesPopup;
  Ref<BattlePassSkipDailyQuestPopup> _battlePassSkipDailyQuestPopup;
  Ref<BattlePassBuyLevelPopup> _battlePassBuyLevelPopup;
  std::vector<Ref<BattlePassPopupBase>> _popups;

  BattlePassWindowModel _model;
  bool _hasChosenPage = false;                // the page stays until the player closes the window
  std::tuple<std::string, int, int> _season;  // with its level, and the next one's price, when last shown
  std::int64_t _day = 0;                      // of the daily quests that were last shown
  bool _isSeasonRunning = false;
  std::string _art;
  OwnAssets _assets;
  Subscription _onProfile;
};

}  // namespace game::battle_pass
