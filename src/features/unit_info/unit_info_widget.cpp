/*
 * Shows the card of one unit and turns taps on its buttons into upgrades. Set hands over the
 * model, ShowUnitInfo fills the view, and OnHide drops the card; in between cards _cardConfig is
 * null, which several handlers check. The figures come from a simulated card that already counts
 * unsent taps: a tap passes its intention to the model, the card is read again, and the effects
 * play only if its pending experience has grown. Ways that need the backend or another screen,
 * such as refills, jokers, draws and offers, first send the collected taps through
 * BatchLevelUpCard.
 */
#include "features/unit_info/unit_info_widget.h"

#include <algorithm>

#include "features/shop/confirm_purchase.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "services/guidance/game_triggers.h"
#include "ui/items/meta_voice_player.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/popup_message.h"
#include "ui/popups/premise.h"
#include "ui/routes/jokers.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/purchases.h"
#include "ui/screens/window_buttons.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::unit_info {

class UnitInfoUIWindow;

namespace {

using collection::CollectionExtensions;
using mastery::MasteryUpgradeButtonsModel;
using protomodel::common::CurrencyId;

const LoggerOf<UIUnitInfoWidget> s_log;

constexpr int kCluesAboveWindow = 10;
// Names both the trigger that LockTraining sets and the place in the animator where OnWake
// attaches the lock behaviour, so the two have to stay the same.
constexpr AnimationId kLevelUp = "LevelUp";

// The position in the config's order, so a higher index is a league further ahead: the third
// league gives 2. An unknown id gives 0, the first league, and then the league alone doesn't lock
// the card.
int LeagueIndex(const std::string& leagueId, const Config& config) {
  const auto found = std::ranges::find_if(config.leagues, [&](const auto& league) { return league->id == leagueId; });
  return found == config.leagues.end() ? 0 : static_cast<int>(found - config.leagues.begin());
}

bool HasDraws() { return GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureDraw); }

}  // namespace

// The behaviour holds no reference to the widget; the event reaches it through the subscription
// made in OnWake.
void LockTrainingButtonBehaviour::Raise(bool isLocked) {
  UIService::RaiseNew<TrainingButtonLockChangedEvent>([&](auto& event) { event.SetUp(isLocked); });
}

void UIUnitInfoWidget::Visit(Fields& fields) {
  fields("_itemTitleView", _itemTitleView);
  fields("_unitSignsView", _unitSignsView);
  fields("_tagView", _tagView);
  fields("_tagViewGroup", _tagViewGroup, "_tagView");
  fields("_tagViewFadeDuration", _tagViewFadeDuration);
  fields("_tagViewHideDuration", _tagViewHideDuration);
  fields("_level", _level);
  fields("_costTraining", _costTraining);
  fields("_costLevelUp", _costLevelUp);
  fields("_costLevelUpJockers", _costLevelUpJockers);
  fields("_enoughColor", _enoughColor);
  fields("_notEnoughColor", _notEnoughColor);
  fields("_trainingButton", _trainingButton);
  fields("_goToDraw", _goToDraw);
  fields("_goToOffer", _goToOffer);
  fields("_trainingProgressBarView", _trainingProgressBarView);
  fields("_lockedPanel", _lockedPanel);
  fields("_cardTypeButton", _cardTypeButton);
  fields("_nationExperienceHandler", _nationExperienceHandler);
  fields("_nationImage", _nationImage);
  fields("_shardsCounter", _shardsCounter);
  fields("_masteryPointsCounter", _masteryPointsCounter);
  fields("_masteryWidget", _masteryWidget);
  fields("_masteryLevel", _masteryLevel);
  fields("_masteryInfoButton", _masteryInfoButton);
  fields("_levelInfoButton", _levelInfoButton);
  fields("_skillsBlock", _skillsBlock);
  fields("_masteryBlock", _masteryBlock);
  fields("_audio", _audio);
  fields("_cluePopup", _cluePopup);
  fields("_showClueButton", _showClueButton);
  fields("_battleRoleView", _battleRoleView);
  fields("_skinBonuses", _skinBonuses);
  fields("_featureElements", _featureElements);
  fields("_masteryTabFlag", _masteryTabFlag);
}

// The subscriptions are made once and not for each card, so an event can arrive while no card is
// shown. OnJokersBought and OnMasteryLevelChanged check for that.
void UIUnitInfoWidget::OnWake() {
  for (const auto& button : _trainingButton) button->Clicked.Subscribe(this, &UIUnitInfoWidget::OnTrainingClick);
  _goToDraw->ClickedAsync.Subscribe(this, &UIUnitInfoWidget::GoToDraw);
  _goToOffer->ClickedAsync.Subscribe(this, &UIUnitInfoWidget::GoToOffer);
  _cardTypeButton->Clicked.Subscribe(this, &UIUnitInfoWidget::ShowCardType);
  _levelInfoButton->Clicked.Subscribe(this, &UIUnitInfoWidget::ShowLevelTooltip);
  _masteryInfoButton->ClickedAsync.Subscribe(this, &UIUnitInfoWidget::OnMasteryInfoClick);
  _showClueButton->OnClick.Subscribe(this, &UIUnitInfoWidget::ShowClue);
  _cluePopup->OnNewCluesCountUpdated.Subscribe(this, &UIUnitInfoWidget::OnNewCluesCountUpdated);
  _cluePopup->GetGameObject()->SetActive(false);
  UIService::Subscribe<mastery::MasteryLevelChangedEvent>(this, &UIUnitInfoWidget::OnMasteryLevelChanged);
  UIService::Subscribe<CardLevelSilentChangedEvent>(this, &UIUnitInfoWidget::OnJokersBought);
  UIService::Subscribe<TrainingButtonLockChangedEvent>(this, &UIUnitInfoWidget::OnTrainingLockChanged);
  _trainingProgressBarView->GetComponent<Animator>()->AddBehaviour(kLevelUp, New<LockTrainingButtonBehaviour>());
}

void UIUnitInfoWidget::OnDestroy() { _assets.Release(); }

// Has to run before ShowUnitInfo, which reads the model and moves the iterator to its slot. The
// iterator is a plain pointer that the widget doesn't own, so it must outlive its use here.
void UIUnitInfoWidget::Set(UnitInfoViewModel model, Ref<hangar::HangarController> hangar, SlotsIterator* slotsIterator,
                           std::function<int()> getSortingOrder, CancellationToken token) {
  _model = std::move(model);
  _hangarController = hangar;
  _slotsIterator = slotsIterator;
  _getSortingOrder = std::move(getSortingOrder);
  _token = std::move(token);
  _masteryWidget->Construct(_model.GoToMasteryProgressionState, _model.MasteryButtons);
  UpdateMasteryTabFlag();
}

void UIUnitInfoWidget::UpdateMasteryTabFlag() {
  _masteryTabFlag->Setup("!", ShopFlagType::Discount);
  SetVisible(_masteryTabFlag, _model.MasteryButtons.CanUpgradeNow());
}

void UIUnitInfoWidget::UpdateMasteryUpgradeButton(MasteryUpgradeButtonsModel model) {
  // Copied, because the next line moves the model away and the tab's flag is then read from the
  // stored one.
  _model.MasteryButtons = model;
  _masteryWidget->UpdateMasteryUpgradeButton(std::move(model));
  UpdateMasteryTabFlag();
}

// Fills the view anew for a card, where UpdateFakeCardState follows changes of the one on show. If
// the config lacks the card, it stops halfway and leaves the remaining parts as they were.
void UIUnitInfoWidget::ShowUnitInfo(bool isInitial) {
  // A lock left from the card before must not hold for this one.
  _trainingLocked = false;
  const bool isAvailable = _model.MasteryButtons.ButtonState != MasteryUpgradeButtonsModel::State::NotAvailable;
  const auto showBlocks = [this](bool isShown) {
    SetVisible(_skillsBlock, isShown);
    SetVisible(_masteryBlock, isShown);
  };
  const bool isUnit = !CardCollection::IsBuilding(_model.CardId, *MetaServer::Config());  // buildings gain neither
  // Shown before the feature elements update themselves and corrected after them: the flags may
  // hide a block that the card allows, but can't bring in one that it doesn't.
  showBlocks(isAvailable && isUnit);
  for (const auto& element : _featureElements) element->UpdateView();
  if (!isAvailable || !isUnit) showBlocks(false);  // also if the feature flags have just shown them
  _slotsIterator->SetSlot(_model.Slot);
  if (!UpdateCardData(isInitial)) return;
  _masteryPointsCounter->Init(_model.CardId);
  SetupClueButton();
  UpdateStatistics(true);
}

// Returns whether there is such a card.
bool UIUnitInfoWidget::UpdateCardData(bool isInitial) {
  const auto config = MetaServer::Config();
  _cardConfig = CardCollection::GetCardConfig(_model.CardId, *config);
  _settings = CardCollection::GetCardsSettings(_model.CardId, *config);
  if (!_cardConfig || !_settings) {
    s_log.Error("{0} {1} for card {2} is null", "UpdateCardData", "cardConfig", _model.CardId);
    return false;
  }
  // Holds the taps so far, sent or not. Without a card in the inventory the view gets a default
  // one with the id and the starting level filled in.
  const auto owned = _model.GetCard(_model.CardId);
  _isOwned = owned.has_value();
  _state = owned.value_or(SimulatedCard());
  if (!_isOwned) {
    _state.card.id = _model.CardId;
    _state.card.level = _settings->defaultLevel;
  }
  // Reckoned with the simulated coins, so training is no longer on offer once unsent taps have
  // used them up.
  _status = CollectionExtensions::CanUpgradeStatus(_state.card, *_cardConfig, _state.coins);
  _skinBonuses->SetSkinByCard(_model.CardId);
  _masteryWidget->Init(_state.card);
  _masteryWidget->UpdateView(isInitial);
  _masteryLevel->SetText(TranslateWith("UnitInfoScreen/CURRENT_MASTERY_LEVEL", _state.card.masteryLevel));
  _nationExperienceHandler->UpdateView(_model.CardId, _state.pendingExperience,
                                       _trainingButton.front()->GetTransform()->Position());
  // Needs the _status worked out above, which tells whether an offer leads to the card.
  if (!_isOwned) ShowNotOwned();
  _nationImage->SetSprite(
      VisualConfigProvider::NationResourcesConfig().GetResource(_cardConfig->nation).UnitInfoWindowIcon);
  SetVisible(_battleRoleView, !_cardConfig->BattleRoleText.empty());
  if (!_cardConfig->BattleRoleText.empty()) _battleRoleView->Init({_cardConfig->BattleRoleText});
  return true;
}

void UIUnitInfoWidget::ShowNotOwned() {
  const auto config = MetaServer::Config();
  const int league = LeagueIndex(_cardConfig->leagueId, *config);
  // With draws switched on, a player in league 2 sees a card of league 3 as locked and one of
  // league 2 as within reach. Exactly one of the two ways, offer or draw, is marked.
  const bool isOffered = _status.ProposalType == ProposalType::Offer;
  // Where there are no draws, the way to the card is the one that is shown for a league ahead.
  _trainingProgressBarView->ApplyLevel({.isLocked = MetaServer::Profile()->LeagueIdx(*config) < league || !HasDraws(),
                                        .instantly = true,
                                        .availableInDraw = !isOffered,
                                        .availableInOffer = isOffered});
  _lockedPanel->Initialize(league);
}

// Draws what UpdateCardData has put into _state and _status, so that has to run first. The tags
// depend on the config and not on the level, which is why they are set only the first time; that
// is also when the bar jumps instead of moving.
void UIUnitInfoWidget::UpdateStatistics(bool isInitial) {
  _itemTitleView->Init(ItemTitleModel::Of(_model.CardId));
  _unitSignsView->Init(_model.GetUnitSigns(_model.CardId));
  if (isInitial)
    _tagView->SetTags(static_cast<simulation::EntityTag>(_cardConfig->visibleTags), _assets.Get(), _token).Forget();
  _level->SetText(std::to_string(_state.card.level));
  // No price for the next level means that there is none: the bar is filled, and then its count
  // gives way to the word for the maximum.
  if (const auto* const cost = _settings->upCostByLevel.Find(_state.card.level)) {
    _shardsCounter->Set(_state.card.shards, *cost);
  } else {
    _shardsCounter->Set(1, 1);  // fills the bar
    _shardsCounter->Set(Translate("Common/MAX"));
  }
  // Keeps the bar as ShowNotOwned has set it.
  if (!_isOwned) return;
  // If a level has 5 sub-levels, a card at sub-level 4 still has training ahead, while at 5
  // isSubLevelMaxed is set.
  _trainingProgressBarView->ApplyLevel({.subLevel = _state.card.subLevel,
                                        .isMaxed = _status.State == UpgradeCardState::MaxLevelReached,
                                        .instantly = isInitial,
                                        .availableInOffer = _status.ProposalType == ProposalType::Offer,
                                        .isSubLevelMaxed = _state.card.subLevel >= _settings->subLevels,
                                        .availableForJokers = _status.State == UpgradeCardState::UseJokersAvailable});
  ShowPrices();
}

void UIUnitInfoWidget::ShowPrices() {
  const auto coins = CardCollection::CardSubLevelUpCost(_state.card, *_settings);
  const auto shards = _settings->upCostByLevel.Get(_state.card.level);
  ShowPrice(_costTraining, coins, _state.coins >= coins);
  ShowPrice(_costLevelUp, shards, _state.card.shards >= shards);
  // Always in the colour for enough, since the jokers make up for the missing shards.
  ShowPrice(_costLevelUpJockers, shards, true);
}

void UIUnitInfoWidget::ShowPrice(Ref<Label> label, std::int64_t price, bool isEnough) const {
  SetText(label, price);
  label->SetColor(isEnough ? _enoughColor : _notEnoughColor);
}

// Without new taps the currencies show the profile's coins by themselves.
void UIUnitInfoWidget::UpdateFakeCardState() {
  // UpdateCardData overwrites _isOwned, so the old value is needed to notice that the card has
  // come or gone.
  const bool wasOwned = _isOwned;
  if (!_cardConfig || !UpdateCardData(false)) return;
  if (_isOwned != wasOwned) return ShowUnitInfo(true);  // a card that has come has more to show
  UpdateStatistics(false);
  if (_state.pendingExperience > 0)
    UIService::RaiseNew<FakeCurrencyChanged>([&](auto& event) { event.SetUp(CurrencyId::Coins, _state.coins); });
}

// Upgrades

bool UIUnitInfoWidget::CanTrain() const {
  // True only for steps that can be taken right away. Missing coins, missing shards and jokers go
  // their own ways in OnTrainingClick.
  return _status.State == UpgradeCardState::TrainingAvailable || _status.State == UpgradeCardState::LevelUpAvailable;
}

// Serves all training buttons. What a tap does depends on the status and not on the button that
// was hit.
void UIUnitInfoWidget::OnTrainingClick() {
  if (!_isOwned || _trainingLocked) return;
  switch (_status.State) {
    case UpgradeCardState::TrainingAvailable: Step(UpgradeAction::SubLevelUpCard); break;
    case UpgradeCardState::LevelUpAvailable: Step(UpgradeAction::LevelUpCard); break;
    case UpgradeCardState::NotEnoughMoney:
      // The price is taken before anything is awaited, so it is that of the very step the player
      // tapped.
      RefillAndTrain(CardCollection::CardSubLevelUpCost(_state.card, *_settings)).Forget();
      break;
    case UpgradeCardState::NotEnoughShards: OfferShards().Forget(); break;
    case UpgradeCardState::UseJokersAvailable: UpgradeForJokers().Forget(); break;
    default: break;
  }
}

// Takes one step on the simulated card and returns whether it had an effect. The measure is the
// pending experience: from 30 to 45 the gain is 15, which is celebrated and passed to the nation's
// display. If it hasn't grown, there is no effect to show.
bool UIUnitInfoWidget::Step(UpgradeAction action) {
  // Has to be read first, since UpdateFakeCardState replaces _state.
  const auto before = _state.pendingExperience;
  ReportButtonClick(action == UpgradeAction::LevelUpCard ? UIElementId::UnitInfo_LevelUpButton
                                                         : UIElementId::UnitInfo_TrainButton);
  _model.OnSendUpgradeIntention(_model.CardId, action);
  UpdateFakeCardState();
  const auto gained = _state.pendingExperience - before;
  if (gained <= 0) return false;
  Celebrate(action);
  // The backend has to know of a new nation level before the player can be told of it.
  if (_nationExperienceHandler->Gain(_model.CardId, gained, _state.pendingExperience)) BatchLevelUpCard().Forget();
  return true;
}

// Only a level-up locks the button; plain training may be tapped as fast as the player likes.
void UIUnitInfoWidget::Celebrate(UpgradeAction action) {
  if (action == UpgradeAction::LevelUpCard) {
    _hangarController->PlayLevelUp();
    _audio->PlayLevelUp();
    LockTraining();
  } else {
    _hangarController->PlayTraining();
    _audio->PlayUpgrade();
  }
  FadeTags();
}

// Until the animation has ended: the next training is where the level was raised, and a double tap doesn't mean it.
void UIUnitInfoWidget::LockTraining() {
  const auto animator = _trainingProgressBarView->GetComponent<Animator>();
  // The lock ends with the animation. An animator that doesn't run would never reach that end, and
  // the button would stay dead.
  if (!animator->IsActiveAndEnabled()) return;
  // Set at once, so a second tap finds the lock before the animator has acted on its trigger.
  _trainingLocked = true;
  animator->SetTrigger(kLevelUp);
}

// They would stand in the way of the effect.
void UIUnitInfoWidget::FadeTags() {
  // Ends a running fade, so two of them don't pull at the same alpha. After quick taps the tags
  // are back two fades and one pause after the last tap.
  _tagsFade.Kill();
  _tagsFade = Sequence()
                  .Append(FadeTo(_tagViewGroup, 0, _tagViewFadeDuration))
                  .AppendInterval(_tagViewHideDuration)
                  .Append(FadeTo(_tagViewGroup, 1, _tagViewFadeDuration))
                  .BindTo(Ref(this));
}

// Buys the missing coins and then trains, provided that the tapped step is still the next one. If
// the tap was made at level 4, sub-level 2, and another device has meanwhile reached sub-level 3,
// the pairs differ and nothing is trained here.
Task<> UIUnitInfoWidget::RefillAndTrain(int price) {
  // Kept to notice a switch to another card during the awaits.
  const auto cardId = _model.CardId;
  // Taken from the simulated card before the sending; afterwards the profile should stand at the
  // same pair.
  const std::pair training(_state.card.level, _state.card.subLevel);
  co_await BatchLevelUpCard();
  const Premise isNext(  // and hasn't been done on another device
      [=] {
        const auto profile = MetaServer::Profile();
        const auto& card = profile->inventory.OrEmpty().cards.Get(cardId).OrEmpty();
        return std::pair(card.level, card.subLevel) == training;
      },
      _token);
  const auto check = co_await GlobalServices::Get<ICurrencyRefillService>()->CheckAndRefill(CurrencyId::Coins, price,
                                                                                            true, isNext.UntilOver());
  if (!CanPay(check) || !isNext.Holds() || _model.CardId != cardId) co_return;
  UpdateFakeCardState();
  // The status is new after the refill. Only training fits here, because the price was that of a
  // sub-level and not of a level-up.
  if (_status.State == UpgradeCardState::TrainingAvailable) Step(UpgradeAction::SubLevelUpCard);
}

// Looks for a way to more shards: first an offer for jokers, and only if none can be shown, a
// draw.
Task<> UIUnitInfoWidget::OfferShards() {
  // Held until the coroutine ends, the proposal of a draw included, so further taps in that time
  // do nothing.
  const auto turn = _shardsOffer.TryEnter();
  if (!turn) co_return;
  co_await BatchLevelUpCard();
  const auto jokers = GlobalServices::Get<IJokerOfferService>();
  if (jokers->TryShowOfferByShards(_state.card, *MetaServer::Config(), *MetaServer::Profile(), true, nullptr))
    co_return;
  co_await ProposeDraw();
}

Task<> UIUnitInfoWidget::ProposeDraw() {
  if (!HasDraws())
    return Tell({Translate("Shop/NOT_ENOUGH_SHARDS_HEADER"), Translate("UnitInfoScreen/INSUFFICIENT_CARDS"),
                 Translate("UnitInfoScreen/UNDERSTAND_BUTTON")},
                _token);
  // The window gets its content and its way to the draw before it is shown.
  UIServiceCritical::Get<ConfirmPurchaseUIWindow>()->Logic()->ShowNotEnoughShardsState([this] { GoToDraw().Forget(); });
  return UIServiceCritical::Show(Type::Of<ConfirmPurchaseUIWindow>(), true);
}

Task<> UIUnitInfoWidget::UpgradeForJokers() {
  // The flag outlives this coroutine. If an offer opens, onEnd clears it when that is over; if
  // none opens, the last line does. Otherwise the button would ignore the next taps for jokers.
  if (std::exchange(_isUpgradingForJokers, true)) co_return;
  co_await BatchLevelUpCard();
  // The offer may end after the widget is gone, hence the check of the reference.
  const auto onEnd = [self = Ref(this)](bool) {
    if (self) self->_isUpgradingForJokers = false;
  };
  const auto jokers = GlobalServices::Get<IJokerOfferService>();
  if (!jokers->TryShowOfferByShards(_state.card, *MetaServer::Config(), *MetaServer::Profile(), false, onEnd))
    _isUpgradingForJokers = false;
}

// The player has paid for the next level.
void UIUnitInfoWidget::OnJokersBought(const CardLevelSilentChangedEvent&) {
  if (!_cardConfig) return;
  UpdateFakeCardState();
  // Checked again rather than assumed: only if the card now has what the level costs is the step
  // taken.
  if (_status.State == UpgradeCardState::LevelUpAvailable) Step(UpgradeAction::LevelUpCard);
}

// Ways to other screens

Task<> UIUnitInfoWidget::GoToDraw() {
  // Comes before the sending, so a player who is turned away only sees the popup.
  if (UIServiceUtils::IsPlayerInTeamAtHub()) co_return co_await UIServiceUtils::OpenDeniedPlayerInTeamPopup();
  co_await BatchLevelUpCard();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToDraw("");
}

Task<> UIUnitInfoWidget::GoToOffer() {
  if (UIServiceUtils::IsPlayerInTeamAtHub()) co_return co_await UIServiceUtils::OpenDeniedPlayerInTeamPopup();
  co_await BatchLevelUpCard();
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToOffer(_status.Source, Type::Of<UnitInfoUIWindow>(), true, true, true,
                                                         [this] {
                                                           // Runs on the way back: the card may have changed,
                                                           // and another unit may stand in the hangar.
                                                           UpdateFakeCardState();
                                                           DisplayHangarUnit(_token).Forget();
                                                         });
}

Task<> UIUnitInfoWidget::OnMasteryInfoClick() {
  // After OnHide the model is empty and has no such function, so a late click ends here.
  return _model.GoToMasteryInfo ? _model.GoToMasteryInfo(_state.card) : CompletedTask();
}

// The window takes clicks until it has faded out, when its card is gone already.
void UIUnitInfoWidget::ShowCardType() {
  if (!_cardConfig) return;
  const auto& look = VisualConfigProvider::CardTypeResourcesConfig().GetCardTypeInfo(_cardConfig->type);
  TooltipExtensions::ShowSimpleTooltip(
      {.title = Translate(look.tooltipTitle), .description = Translate(look.tooltipDesc)},
      _cardTypeButton->GetTransform()->Position());
}

void UIUnitInfoWidget::ShowLevelTooltip() {
  if (!_cardConfig) return;
  TooltipExtensions::Show<UnitLevelTooltip>(UnitLevelTooltipValues{_state.card.level, _settings->maxLevel},
                                            _levelInfoButton->GetTransform()->Position());
}

// Clues

void UIUnitInfoWidget::SetupClueButton() {
  const auto clues = MetaVideoCluePopup::HasCluesForUnit(_model.CardId);
  SetVisible(_showClueButton, clues.hasClues);
  // Goes the same way as later changes of the count, so the button needs no other place to be
  // updated.
  OnNewCluesCountUpdated(clues.newCount);
  _cluePopup->Initialize(_model.CardId);
}

void UIUnitInfoWidget::OnNewCluesCountUpdated(int count) { _showClueButton->SetNotificatorValue(count); }
// The order is asked for at each opening, as the window's may have changed: at 40 the popup lies
// at 50.
void UIUnitInfoWidget::ShowClue() { _cluePopup->Show(_getSortingOrder() + kCluesAboveWindow); }

// The hangar

Task<> UIUnitInfoWidget::DisplayHangarUnit(CancellationToken token) {
  // A copy, since the model may belong to another card when the hangar has loaded.
  const auto cardId = _model.CardId;
  co_await _hangarController->LoadHangar(cardId, hangar::CameraHorizontalPosition::UnitInfo, false, true, token);
  const auto slot = hangar::HangarController::Slot();
  // After a quick switch from A to B the load for A may end when B is standing there already. Then
  // neither the skin nor the voice of A may follow.
  if (token.IsCancelled() || !slot->Unit() || slot->Unit()->cardId != cardId) co_return;
  co_await _hangarController->ApplyCurrentSkinToCurrentSlot();
  GlobalServices::Get<IMetaVoicePlayer>()->TryPlayVoice(cardId, MetaVoiceTarget::Info, token);
}

void UIUnitInfoWidget::OnMasteryLevelChanged(const mastery::MasteryLevelChangedEvent& event) {
  if (!_cardConfig || event.UnitId != _model.CardId) return;
  // Read from the profile, because _state gets the new mastery only with the last line.
  const auto& card = MetaServer::Profile()->inventory.OrEmpty().cards.Get(event.UnitId).OrEmpty();
  const auto checkpoint = VisualConfigProvider::MasteryConfig().RarityIncreaseCheckpoint;
  // With a checkpoint of 5, levels 5 and 10 get the greater effect and 7 the plain one. A
  // checkpoint of 0 is handled apart, as the remainder of a division by zero is undefined.
  const bool isRarityIncrease = checkpoint == 0 ? card.masteryLevel == 0 : card.masteryLevel % checkpoint == 0;
  _hangarController->PlayMastery(isRarityIncrease);
  _audio->PlayMasteryUpgrade(isRarityIncrease);
  UpdateFakeCardState();
}

void UIUnitInfoWidget::OnShow() {
  _hangarController->SwitchCameraActive(true);
  _trainingProgressBarView->ResetAnimator();
}

void UIUnitInfoWidget::OnHide() {
  // The animation that would end the lock may be cut off by the hiding.
  _trainingLocked = false;
  _isUpgradingForJokers = false;  // An offer that hasn't opened yet goes with the card.
  _cluePopup->Hide(true);
  _tagsFade.Kill();
  // The fade that was just killed may have stopped halfway, and the next card would start with
  // pale tags.
  _tagViewGroup->SetAlpha(1);
  GlobalServices::Get<IJokerOfferService>()->WindowClosed();
  // From here on, late clicks and events that check it do nothing until the next card is set.
  _cardConfig = nullptr;
  _model = {};  // Its functions are those of a state that ends now.
}

}  // namespace game::unit_info
