// The popups inside the battle pass's window, of which one is shown at a time.
#pragma once

#include <string>

#include "platform/ui/label.h"
#include "ui/effects/popup_tween_animation.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/ui_window.h"

namespace game::battle_pass {

class BattlePassPopupBase : public Component {
 public:
  Task<> Show();
  Task<> Hide() { return _animation->Hide(false); }
  bool IsShown() const { return GetGameObject()->IsActive(); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  virtual void OnShow() {}
  void HideNow() { Hide().Forget(); }

 private:
  void Deactivate() { GetGameObject()->SetActive(false); }

  Ref<PopupTweenAnimation> _animation;
  Ref<UIBackButton> _uiBackButton;
  Ref<UIBackButton> _uiBackgroundButton;
};

class BattlePassBuyLevelPopup final : public BattlePassPopupBase {
 public:
  Event<> Confirmed;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnShow() override;

 private:
  void Confirm();

  Ref<UIButton> _button;
  Ref<Label> _text;
  Ref<Label> _costText;
};

// Begins a finished pass again. Rewards that wait have to be taken before.
class BattlePassRestartPopup final : public BattlePassPopupBase {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnShow() override;

 private:
  Task<> Restart();

  Ref<UIButton> _refreshButton;
  Ref<GameObject> _nonActiveState;
  std::string _resetSoundPath = "event:/JINGLES/BattlepassReboot";
};

// Has a page for each of the window's pages, under the same name.
class BattlePassRulesPopup final : public BattlePassPopupBase {
 public:
  void ShowPage(const std::string& tab);
  void SwitchTab() { _uiTabController->SwitchNextTab(); }
  void Visit(Fields& fields) override;

 private:
  Ref<UITabController> _uiTabController;
};

class BattlePassSkipDailyQuestPopup final : public BattlePassPopupBase {
 public:
  Event<const std::string&, bool> SkipClicked;  // the quest's id, and whether it is free
  Event<> SubscribeClicked;

  void ShowFor(std::string dailyQuestId);
  bool IsQuestOpen() const;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override { _onAvailability.End(); }
  void OnShow() override { ShowButtons(); }

 private:
  void ShowButtons();
  void SkipWithAd() { Skip(false); }
  void SkipForFree() { Skip(true); }
  void Skip(bool isFree);
  void Subscribe();

  Ref<UIButton> _buttonAdAvailable;
  Ref<GameObject> _buttonAdUnavailable;
  Ref<UIButton> _buttonFree;
  Ref<UIButton> _buttonSubscribe;
  std::string _dailyQuestId;
  Subscription _onAvailability;
};

}  // namespace game::battle_pass
