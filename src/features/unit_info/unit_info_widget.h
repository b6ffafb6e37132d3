// The card of a unit's screen: its figures, and the buttons that make it stronger.
#pragma once

#include <string>
#include <vector>

#include "features/collection/cards/upgrade_status.h"
#include "features/hangar/hangar_controller.h"
#include "features/mastery/mastery_tab.h"
#include "features/unit_info/locked_state_view.h"
#include "features/unit_info/nation_experience.h"
#include "features/unit_info/slots_iterator.h"
#include "features/unit_info/unit_info_view_model.h"
#include "features/unit_info/video_clues/video_clues.h"
#include "platform/tasks/one_at_a_time.h"
#include "services/audio/entity_audio.h"
#include "ui/features/controlled_features_ui_element.h"
#include "ui/items/card_parts.h"
#include "ui/items/item_picture.h"
#include "ui/items/item_titles.h"
#include "ui/items/skin_bonuses.h"
#include "ui/items/tag_views.h"
#include "ui/items/training_progress_bar_view.h"
#include "ui/screens/screen_events.h"
#include "ui/widgets/labeled_bars.h"

namespace game {
class ICurrencyRefillService;
class IJokerOfferService;
// A forward declaration is enough for the Ref to it below. Code that calls the button's members
// needs its full header.
class UIButtonWithNumericNotificator;
}  // namespace game

namespace game::unit_info {

// Carries the lock of the training buttons from the animator to the card. Reset puts the flag back
// to unlocked, so an event object that is used again doesn't bring along the lock of the time
// before.
struct TrainingButtonLockChangedEvent final : IUIControllerEvent {
  bool isLocked = false;
  void SetUp(bool locked) { isLocked = locked; }
  void Reset() override { isLocked = false; }
};

// Goes with an animation during which taps on the buttons for upgrades mean nothing.
class LockTrainingButtonBehaviour final : public AnimatorBehaviour {
 public:
  // Entering the state locks and leaving it unlocks, so the lock lasts as long as the state does,
  // whatever the length of its animation.
  void OnStateEnter(Animator& /*animator*/) override { Raise(true); }
  void OnStateExit(Animator& /*animator*/) override { Raise(false); }

 private:
  static void Raise(bool isLocked);
};

// Shows the card as it will be once the backend has heard of every tap. What that refuses is taken back with its
// answer.
class UIUnitInfoWidget final : public Component {
 public:
  // Comes before the other calls, for each card that is shown. The model is the widget's own copy,
  // but slotsIterator stays the window's: it has to outlive this widget's use of it. The sorting
  // order comes as a function, so it can be asked for at the moment it is needed and not be fixed
  // at this call.
  void Set(UnitInfoViewModel model, Ref<hangar::HangarController> hangar, SlotsIterator* slotsIterator,
           std::function<int()> getSortingOrder, CancellationToken token);

  // The window passes true when it opens or goes to another card, and false when the player
  // returns from another tab to the same card.
  void ShowUnitInfo(bool isInitial);
  // The window calls its own method of this name, which comes here first and then brings its tabs
  // and the worn skin up to date.
  void UpdateFakeCardState();  // after the backend's answer
  void UpdateMasteryUpgradeButton(mastery::MasteryUpgradeButtonsModel model);
  void HighlightMasteryButton() { _masteryWidget->ShowMasteryButtonArrow(); }
  // The token belongs to one load: the window cancels it on hiding, and the load of the next card
  // takes over from it.
  Task<> DisplayHangarUnit(CancellationToken token);
  // Waits for the upgrades that were tapped but not yet answered. A model without WaitCardUpgrade
  // gives a finished task, so callers can await this without a check. The window does so before it
  // changes the card and before it hides; on the way to the skins it starts this and doesn't wait.
  Task<> BatchLevelUpCard() { return _model.WaitCardUpgrade ? _model.WaitCardUpgrade() : CompletedTask(); }
  // The first call of an opening, ahead of ShowUnitInfo(true).
  void OnShow();
  // Follows the wait for BatchLevelUpCard, so the card is still set up while upgrades are on their
  // way.
  void OnHide();
  bool CanTrain() const;  // without asking for more coins or cards
  // While this is true the window ignores the input for the next tab and for the next or previous
  // card, as the popup covers both. It asks the game object itself, so a popup that is still
  // playing its closing animation counts as shown until it is switched off.
  bool IsClueShown() const { return _cluePopup->GetGameObject()->IsActive(); }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnDestroy() override;

 private:
  using CardConfig = protomodel::cards::CardConfig;
  using Settings = protomodel::cards::CardsSettings::Settings;

  bool UpdateCardData(bool isInitial);
  void ShowNotOwned();
  void UpdateStatistics(bool isInitial);
  void ShowPrices();
  void ShowPrice(Ref<Label> label, std::int64_t price, bool isEnough) const;
  void SetupClueButton();
  void UpdateMasteryTabFlag();

  void OnTrainingClick();
  bool Step(UpgradeAction action);
  void Celebrate(UpgradeAction action);
  void LockTraining();
  void FadeTags();
  Task<> RefillAndTrain(int price);
  Task<> OfferShards();
  Task<> UpgradeForJokers();
  Task<> ProposeDraw();

  Task<> GoToDraw();
  Task<> GoToOffer();
  Task<> OnMasteryInfoClick();
  void ShowCardType();
  void ShowLevelTooltip();
  void ShowClue();
  void OnNewCluesCountUpdated(int count);
  void OnMasteryLevelChanged(const mastery::MasteryLevelChangedEvent& event);
  void OnJokersBought(const CardLevelSilentChangedEvent& event);
  // Keeps the last state it was told. It is a flag and not a count, so one unlocking event is
  // enough to free the buttons.
  void OnTrainingLockChanged(const TrainingButtonLockChangedEvent& event) { _trainingLocked = event.isLocked; }

  Ref<ItemTitleView> _itemTitleView;
  Ref<collection::UnitSignsView> _unitSignsView;
  Ref<UnitInfoTagView> _tagView;
  Ref<CanvasGroup> _tagViewGroup;
  // Both durations are defaults for a widget whose fields bring no values of their own.
  float _tagViewFadeDuration = 0.5f;  // seconds
  float _tagViewHideDuration = 5;
  Ref<Label> _level;
  Ref<Label> _costTraining;
  Ref<Label> _costLevelUp;
  Ref<Label> _costLevelUpJockers;
  Color _enoughColor;
  Color _notEnoughColor;
  std::vector<Ref<UIButton>> _trainingButton;
  Ref<UIButton> _goToDraw;
  Ref<UIButton> _goToOffer;
  Ref<TrainingProgressBarView> _trainingProgressBarView;
  Ref<InfoScreenLockedStateView> _lockedPanel;
  Ref<UIButton> _cardTypeButton;
  Ref<NationExperienceHandler> _nationExperienceHandler;
  Ref<Image> _nationImage;
  Ref<UILabeledBar> _shardsCounter;
  Ref<mastery::UIMasteryPointsCounter> _masteryPointsCounter;
  Ref<mastery::UIUnitMastery> _masteryWidget;
  Ref<Label> _masteryLevel;
  Ref<UIButton> _masteryInfoButton;
  Ref<UIButton> _levelInfoButton;
  Ref<GameObject> _skillsBlock;
  Ref<GameObject> _masteryBlock;
  Ref<CardInfoAudioComponent> _audio;
  Ref<MetaVideoCluePopup> _cluePopup;
  Ref<UIButtonWithNumericNotificator> _showClueButton;
  Ref<collection::BattleRoleView> _battleRoleView;
  Ref<SkinBonuses> _skinBonuses;
  std::vector<Ref<ControlledFeaturesUIElement>> _featureElements;
  Ref<UICardFlag> _masteryTabFlag;

  UnitInfoViewModel _model;
  Ref<hangar::HangarController> _hangarController;
  // Not owned: it points at the window's iterator, the same one its arrows use, and is null until
  // Set.
  SlotsIterator* _slotsIterator = nullptr;
  std::function<int()> _getSortingOrder;
  CancellationToken _token;

  std::shared_ptr<const CardConfig> _cardConfig;
  std::shared_ptr<const Settings> _settings;
  SimulatedCard _state;
  bool _isOwned = false;
  collection::UpgradeCardResult _status;
  OneAtATime _shardsOffer;
  bool _isUpgradingForJokers = false;
  bool _trainingLocked = false;
  Tween _tagsFade;
  OwnAssets _assets;
};

}  // namespace game::unit_info
