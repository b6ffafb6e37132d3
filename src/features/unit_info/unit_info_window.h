// A unit's screen: its model stands in the hangar, and the pages beside it have its card, its skins and its mastery.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "features/unit_info/unit_customization_widget.h"
#include "features/unit_info/unit_info_widget.h"
#include "ui/guidance/card_place.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game::skills {
class UnitSkillsWidget;
}

namespace game::unit_info {

// The window itself holds little logic for upgrades or skins: it passes these to its two widgets
// and decides which page is seen and which card it is about. The interfaces let general input
// switch tabs and cards, and let guidance ask which card is here and whether it can be paid for.
class UnitInfoUIWindow final : public LightUIWindow<UnitInfoUIWindow>,
                               public Implements<IUIWindowInputSwitchTab, IUIWindowInputSwitchContent, ICardPlace> {
 public:
  // Raised by the three SwitchTo methods, after the tab is set. Opening the screen on Info doesn't
  // raise it.
  Event<> OnTabChanged;

  // The reference is into the model, so copy the id to keep it past the next Init or the end of
  // HideView.
  const std::string& CardId() const override { return _model.CardId; }
  bool IsPayable() const override { return _unitInfoWidget->CanTrain(); }
  bool OpenPreviousWindow() const override { return false; }

  void Init(UnitInfoViewModel model, CancellationToken token);  // for each opening, and for each card that follows
  Task<> ShowView(CancellationToken token, bool isAnimated) override;
  Task<> HideView(CancellationToken token, bool isAnimated) override;
  // A separate step from ShowView. For a card reached by the arrows, SwitchCard starts it itself.
  Task<> LoadScene();

  Task<> SwitchToInfo();
  Task<> SwitchToCustomization();
  Task<> SwitchToMastery();
  Task<> SelectSkin(std::string skinId) { return _unitCustomizationWidget->SelectSkin(std::move(skinId)); }
  void HighlightMasteryButton() { _unitInfoWidget->HighlightMasteryButton(); }
  void UpdateFakeCardState();
  void UpdateMasteryLevelUpBlock(mastery::MasteryUpgradeButtonsModel model);
  Ref<skills::UnitSkillsWidget> SkillsWidget() const { return _unitSkillsWidget; }

  // Does nothing while the clue popup is open, and skips the skins when their button is hidden.
  void SwitchTab() override;
  void ShowNextContent() override;
  void ShowPrevContent() override;

  void Visit(Fields& fields) override;

 private:
  // The values serve as indexes into the tables of animator triggers and camera positions, so the
  // order matters.
  enum class Tab : std::uint8_t { Info, Customization, Mastery };

  void OnAwake() override;
  void ShowTab(Tab tab);
  void MoveCamera();
  void UpdateArrows();
  void UpdateTabs();
  void ShowSkinFromElsewhere();
  // The slot is taken by value, as the coroutine needs it after its first wait. A null slot ends
  // it at once.
  Task<> SwitchCard(Ref<CardSlot> slot);
  // The neighbour is looked up at the moment of the call, from the place UpdateArrows last gave
  // the iterator.
  Task<> ShowNextCard() { return SwitchCard(_slotsIterator.NextSlot()); }
  Task<> ShowPrevCard() { return SwitchCard(_slotsIterator.PrevSlot()); }

  Task<> OnCustomizationClick(Ref<UIToggleButton>) { return SwitchToCustomization(); }
  Task<> OnInfoClick(Ref<UIToggleButton>) { return SwitchToInfo(); }
  Task<> OnMasteryClick(Ref<UIToggleButton>) { return SwitchToMastery(); }
  void OnModelLoading(bool isInProgress);
  void OnSkinApplying(bool isInProgress);

  // The length of the camera's move between tabs.
  float _timeSwitching = 0.5f;  // seconds
  Ref<UIToggleButton> _customizationButton;
  std::vector<Ref<Label>> _customizationButtonTexts;
  Ref<UIToggleButton> _infoButton;
  Ref<UIToggleButton> _masteryButton;
  Ref<Animator> _animator;
  Ref<UIUnitInfoWidget> _unitInfoWidget;
  Ref<UIUnitCustomizationWidget> _unitCustomizationWidget;
  Ref<hangar::HangarController> _hangarController;
  Ref<UIButton> _prevCardButton;
  Ref<UIButton> _nextCardButton;
  Ref<skills::UnitSkillsWidget> _unitSkillsWidget;
  Ref<UIButton> _manageMasteryButton;
  std::string _customizationWithCounterLocale;
  std::string _customizationLocale;

  // The widget keeps a pointer to this from Init on, so it has to stay at one address for the
  // window's life.
  SlotsIterator _slotsIterator;
  UnitInfoViewModel _model;
  std::string _wornSkin;  // as the profile had it last
  Tab _tab = Tab::Info;
  CancellationToken _token;  // of the state
  // Loading and camera are cancelled apart: a change of tab starts a new move but leaves the
  // model's load running.
  LatestLoad _modelLoad;
  LatestLoad _cameraMove;
};

}  // namespace game::unit_info
