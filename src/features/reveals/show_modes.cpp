/*
 * Plays a reveal in one of two ways on top of a common ending. The base mode fills the pool's
 * cards in Init and brings them in one by one in ShowAllRewards, on the final panel. The lootbox
 * mode first loads a scene and presents the items singly, driven by animation events and taps,
 * with _showingState and _countRewards saying how far it has come. The popup mode goes to the
 * ending as soon as its popup has appeared. Init must precede Show, since it replaces the data,
 * token and subscriptions of the reveal before.
 */
#include "features/reveals/show_modes.h"

#include <algorithm>

#include "features/reveals/lootbox_model.h"
#include "features/reveals/reward_windows.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/needs/need_event_sender.h"
#include "meta/server/meta_server.h"
#include "meta/server/profile_observer.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/world/camera.h"
#include "protomodel/config/config.h"
#include "services/scenes/scene_loader.h"
#include "services/scenes/scene_names.h"
#include "ui/effects/animator_drivers.h"
#include "ui/items/rarity_views.h"
#include "ui/routes/lobby_scene.h"
#include "ui/visual/item_looks.h"

namespace game::reveals {
namespace {

using namespace std::chrono_literals;
using protomodel::cards::Rarity;

const LoggerOf<LootboxRewardsShowMode> s_log;

constexpr auto kCardsAnimationDelay = 150ms;
constexpr auto kFinishDelay = 500ms;
constexpr auto kOpeningTime = 2500ms;
constexpr auto kQuickestLook = 200ms;  // An earlier tap was meant for what was there before.

const std::string kLootboxScene(SceneName::Lootbox);

// Gives the highest rarity among shards, generals and mastery points, the last judged by the card
// they belong to. Other items don't count, so a batch of currency alone gives the level of Common.
int LootBoxLevelByRarity(const Items& items) {
  const auto config = MetaServer::Config();
  auto best = Rarity::Common;
  for (const auto& item : items) {
    if (item->As<CardShardItem>()) best = std::max(best, config->cards.At(item->Id)->rarity);
    if (item->As<GeneralItem>()) best = std::max(best, config->generalCards.At(item->Id)->rarity);
    if (const auto* const points = item->As<MasteryPointItem>())
      best = std::max(best, config->cards.At(points->CardId)->rarity);
  }
  return static_cast<int>(best);
}

}  // namespace

void BaseRewardsShowMode::Init(const RewardWidgetParts& parts, RewardScreenData data) {
  _parts = parts;
  _data = std::move(data);
  _token = _reveal.Begin(DestroyToken());
  // The reveal ends with whichever comes first: the destruction of this component or the
  // cancelling of the caller's token.
  _cancellation = _data.token.Register([this] { _reveal.Cancel(); });
  _onFinalShown.End();
  _firstRewardShownAt.reset();
  _allRewardsShown = false;
  // The widget is used again for later reveals, so the cards of the last one go back to the pool
  // before new ones are taken.
  _parts.cardsPool->ReleaseMany(_cardsInstances);
  for (const auto& item : _data.items) AddItem(item);
}

void BaseRewardsShowMode::AddItem(const std::shared_ptr<Item>& item) {
  const auto card = _parts.cardsPool->GetOrCreate(_parts.cardsContainer);
  SetVisible(card, true);
  card->SetModel({.showSpecialReward = IsSpecial(*item)});
  card->clickShowsTooltip = true;
  card->Initialize(item);
  _cardsInstances.push_back(card);
  OnItemAdded(*card);
}

bool BaseRewardsShowMode::IsSpecial(const Item& item) const {
  return std::ranges::count(_data.specialRewardIds, item.Id) > 0;
}

Task<> BaseRewardsShowMode::Show() {
  // An animated reveal hides the panel until ShowAllRewards. One without animation counts as fully
  // shown from the start.
  _parts.finalPanel->SetActive(!_data.animated);
  _allRewardsShown = !_data.animated;
  return CompletedTask();
}

void BaseRewardsShowMode::ShowAllRewards() {
  if (_data.animated) {
    _parts.finalPanel->ShowAnimated();
    // The cards wait until the panel has come in. The subscription ends itself after the first
    // event, so a later one can't bring the cards in again.
    _onFinalShown = _parts.finalPanel->OnInFinishEvent.Subscribe([this] {
      ShowAllRewardCardsAsync(_token).Forget();
      _onFinalShown.End();
    });
  } else {
    _parts.finalPanel->ShowImmediately();
    ShowAllRewardCardsAsync(_token).Forget();
  }
  _parts.sounds->Play(LootBoxSoundEvent::AllRewards);
  OnAllRewardsShown();
}

Task<> BaseRewardsShowMode::ShowAllRewardCardsAsync(CancellationToken token) {
  co_await NextFrame(token);  // The cards' animators begin in this frame.
  // The loop runs over a copy, because Init may change the list while this waits between cards.
  for (const auto& card : std::vector(_cardsInstances)) {
    // The pause comes before each card, so five animated cards take about 5 × 150 + 500 = 1250 ms
    // until _allRewardsShown is set.
    if (_data.animated) co_await Delay(kCardsAnimationDelay, token);
    if (card->GetItem()->As<UnitSkinItem>()) card->clickShowsTooltip = false;
    if (card->IsActiveAndEnabled()) _parts.sounds->Play(LootBoxSoundEvent::AllRewardsCardAppear);
    const auto appearance = card->GetComponent<UILootboxItem>();
    _data.animated ? appearance->FinishShow() : appearance->FinishShowInstant();
    // The popup mode measures from this moment whether a tap came too early.
    if (!_firstRewardShownAt) _firstRewardShownAt = GameTime::SinceStart();
  }
  if (_data.animated) co_await Delay(kFinishDelay, token);
  _allRewardsShown = true;
  // New cards are forgotten only at the end, after the popup mode has had its chance to ask for
  // them.
  ProfileObserver::ForgetNewCards();
  ProfileObserver::ForgetNewGenerals();
}

// While MayClose refuses, nothing is sent and nothing closes. Otherwise onClose lets the owning
// state finish, and the trigger fires after it.
void BaseRewardsShowMode::Close() {
  if (!MayClose()) return;
  constexpr auto kId = UIElementId::WidgetLootboxReward_Close;
  NeedEventSender::SendNeedEvent(simulation::NeedType::ButtonClicked, NeedParam{.value = static_cast<int>(kId)});
  if (const auto onClose = _data.onClose)
    onClose();  // This is a copy, since the next reveal may begin within the call.
  GameTriggersManager::Fire(ButtonClicked{kId});
}

void LootboxRewardsShowMode::Visit(Fields& fields) {
  fields("_lootboxBack", _lootboxBack);
  fields("_finalButton", _finalButton);
  fields("_currentReward", _currentReward);
  fields("_countText", _countText);
  fields("_counter", _counter);
  fields("_skipButton", _skipButton);
  fields("_glowRarityView", _glowRarityView);
  fields("_glowAnimController", _glowAnimController);
  fields("_itemRarityVfx", _itemRarityVfx);
  fields("_screenEdgeFlashVfx", _screenEdgeFlashVfx, "");
}

void LootboxRewardsShowMode::Init(const RewardWidgetParts& parts, RewardScreenData data) {
  // The base comes first, since it sets the _parts whose background button is subscribed to below.
  BaseRewardsShowMode::Init(parts, std::move(data));
  _showingState = ShowingState::None;
  // Without this, each further reveal on the same widget would answer a click once more.
  _onButtons.clear();
  _onButtons.push_back(_skipButton->Clicked.Subscribe([this] { Skip(); }));
  _onButtons.push_back(_parts.invisibleButton->Clicked.Subscribe([this] { OnTap(); }));
  _onButtons.push_back(_finalButton->Clicked.Subscribe([this] {
    // The click is reported even when Close was refused.
    Close();
    ReportButtonClick(UIElementId::WidgetLootboxReward_ContinueBtn);
  }));
  _itemRarityVfx->SetKeepsState(true);
  SetVisible(_screenEdgeFlashVfx, false);
  _glowAnimController->SetActive(false);
  _currentReward->SetActive(false);
}

Task<> LootboxRewardsShowMode::Show() {
  // The base Show comes after loading and hides the final panel in an animated reveal. The first
  // card isn't affected, as it waits for kOpeningTime on its own.
  co_await LoadLootBoxScene();
  co_await BaseRewardsShowMode::Show();
}

Task<> LootboxRewardsShowMode::LoadLootBoxScene() {
  SetVisible(_skipButton, true);
  SetCountRewards(static_cast<int>(_data.items.size()));
  SetVisible(_lootboxBack, true);
  ListenToSlot();
  // The widget stays transparent until the model's animation call has completed.
  _parts.canvasGroup->SetAlpha(0);

  // The camera and the active scene are noted before loading, while they are still those of the
  // screen below. UnloadLootboxAsync puts them back.
  const auto camera = Camera::Main();
  _camera = camera ? camera->GetGameObject() : nullptr;
  _activeSceneBefore = Scenes::Active();
  co_await SceneLoader::Instance().LoadScene(kLootboxScene).SetActiveScene(kLootboxScene).Execute();
  SetVisible(_camera, false);
  const auto hangar = Scenes::FindComponent<LootBoxHangar>();
  const auto model = hangar->LootBoxModel<LootBoxModel>();
  // A real lootbox brings its own level from the config. Other rewards shown in the scene have 0
  // here and take the level from their best rarity.
  co_await model->SetLevel(_data.lootBoxLevel != 0 ? _data.lootBoxLevel : LootBoxLevelByRarity(_data.items));
  SetVisible(_lootboxBack, false);
  // The exchange makes sure that the callback runs only once.
  if (const auto onSceneLoaded = std::exchange(_data.onSceneLoaded, nullptr)) onSceneLoaded();
  co_await model->PlayAnimation(!_data.animated);
  _parts.canvasGroup->SetAlpha(1);

  if (_data.animated) {
    ShowFirstReward(_token).Forget();
  } else {
    hangar->CameraAnimator()->Play(AnimationId(hangar->CameraStateName()), 1);
    EndWithAllRewards();
  }
}

Task<> LootboxRewardsShowMode::UnloadLootboxAsync() {
  auto& loader = SceneLoader::Instance().UnloadScene(kLootboxScene);
  // Without a remembered scene, the first lobby hangar found becomes active; if there is none
  // either, the loader is given no scene to activate.
  if (_activeSceneBefore)
    loader.SetActiveScene(_activeSceneBefore->Name());
  else if (const auto hangars = GlobalServices::Get<Resolver>()->ResolveAll<ILobbyHangar>(); !hangars.empty())
    loader.SetActiveScene(hangars.front()->HangarScene());
  co_await loader.Execute();
  // The old camera returns only after the lootbox scene has been unloaded, and is then forgotten.
  SetVisible(std::exchange(_camera, nullptr), true);
}

// These events drive the sequence: the flash shows the rarity, the glow follows shortly before the
// card is in, the end of coming in counts the card, and the end of going out brings the next card
// or the final panel.
void LootboxRewardsShowMode::ListenToSlot() {
  const auto slot = _currentReward->AnimationController();
  _onSlot.clear();
  _onSlot.push_back(slot->OnInSpawnEdgeFlashEvent.Subscribe([this] { OnInSpawnEdgeFlashEvent(); }));
  _onSlot.push_back(slot->OnInPreFinishEvent.Subscribe([this] { _glowAnimController->ShowAnimated(); }));
  _onSlot.push_back(slot->OnInFinishEvent.Subscribe([this] { OnInFinishEvent(); }));
  _onSlot.push_back(slot->OnOutFinishEvent.Subscribe([this] { OnOutFinishEvent(); }));
}

Task<> LootboxRewardsShowMode::ShowFirstReward(CancellationToken token) {
  co_await Delay(kOpeningTime, token);
  _glowAnimController->HideAnimated();
  ShowReward();
}

void LootboxRewardsShowMode::ShowReward() {
  // Skip sets the count to zero, so a first card still waiting for its delay doesn't appear
  // afterwards.
  if (_countRewards == 0) return;
  SetState(ShowingState::NewReward);
  // The count of cards left gives the index: of three items, 3 left means index 0, 2 left index 1
  // and 1 left index 2.
  const auto item = _data.items[_data.items.size() - static_cast<std::size_t>(_countRewards)];
  _currentReward->SetCard(item, _data.onGoToNewUnitSkinState, _data.onGoToNewUnitState, IsSpecial(*item));
  ApplyGlowSettings(*item);
  _currentReward->Show();
  _itemRarity = VisualConfigUtils::GetRarity(*item);
  _parts.sounds->Play(LootBoxSoundEvent::CardAppear, static_cast<int>(_itemRarity));
  SetVisible(_screenEdgeFlashVfx, false);
}

// Other kinds of items keep the glow of the card before.
void LootboxRewardsShowMode::ApplyGlowSettings(const Item& item) {
  // A card missing from the config is logged and leaves the glow as it was, so the reveal goes on.
  const auto glowAs = [&](const auto& card) {
    if (card)
      _glowRarityView->Setup(card->rarity);
    else
      s_log.Error("Can not get card config. Card id = {0}", item.Id);
  };
  if (item.As<CurrencyItem>()) _glowRarityView->Setup(Rarity::Common);
  if (item.As<CardShardItem>()) glowAs(MetaServer::Config()->cards.Get(item.Id));
  if (item.As<GeneralItem>()) glowAs(MetaServer::Config()->generalCards.Get(item.Id));
}

void LootboxRewardsShowMode::OnInSpawnEdgeFlashEvent() {
  // The trigger's name is the formatted rarity, so the animator needs a trigger of that name for
  // each rarity it is to show.
  _itemRarityVfx->SetTrigger(AnimationId(Format("{0}", _itemRarity)));
  if (_itemRarity == Rarity::Legendary) SetVisible(_screenEdgeFlashVfx, true);
}

// A card comes in a second time after the reveal of its unit, and is counted only once.
void LootboxRewardsShowMode::OnInFinishEvent() {
  // Only the first arrival finds NewReward, because the next line leaves that state.
  if (_showingState != ShowingState::NewReward) return;
  SetState(ShowingState::WaitingUser);
  SetCountRewards(_countRewards - 1);
}

void LootboxRewardsShowMode::OnOutFinishEvent() {
  if (_showingState == ShowingState::AllRewards)
    EndWithAllRewards();
  else
    ShowReward();
}

// The screen of a new unit would cover what a press before it has brought, and bring the unit's card back over it.
void LootboxRewardsShowMode::OnTap() {
  if (_currentReward->IsIntroducing()) return;
  // After the last card the state is AllRewards already; if a card is still on show then, another
  // tap may send it away.
  const bool isLeftOver = _showingState == ShowingState::AllRewards && _currentReward->IsShown();
  if (_showingState != ShowingState::WaitingUser && !isLeftOver) return;
  _currentReward->Hide();
  _glowAnimController->HideAnimated();
  // The count fell when the card came in, so zero here means that this was the last one.
  // OnOutFinishEvent then ends the sequence instead of asking for another card.
  if (_countRewards == 0) SetState(ShowingState::AllRewards);
  // If no card is on show after Hide, the final panel comes at once without waiting for an event.
  if (!_currentReward->IsShown()) EndWithAllRewards();
}

void LootboxRewardsShowMode::Skip() {
  if (_currentReward->IsIntroducing()) return;
  SetCountRewards(0);
  SetState(ShowingState::AllRewards);
  _currentReward->Hide();
  // The hidden card's OnOutFinishEvent would find AllRewards and start the ending a second time.
  _onSlot.clear();
  EndWithAllRewards();
  ReportButtonClick(UIElementId::WidgetLootboxReward_SkipBtn);
}

void LootboxRewardsShowMode::EndWithAllRewards() {
  SetVisible(_skipButton, false);
  ShowAllRewards();
}

void LootboxRewardsShowMode::OnAllRewardsShown() {
  _data.animated ? _glowAnimController->HideAnimated() : _glowAnimController->HideInstant();
}

// Each change made here is announced to the need system and the triggers. Init sets the field
// directly, so a reset stays silent.
void LootboxRewardsShowMode::SetState(ShowingState state) {
  _showingState = state;
  NeedEventSender::SendNeedEvent(simulation::NeedType::LootboxRewardWidgetStateChanged,
                                 NeedParam{.value = static_cast<int>(state)});
  GameTriggersManager::Fire(LootboxRewardsStateChanged{state});
}

void LootboxRewardsShowMode::SetCountRewards(int value) {
  _countRewards = std::max(value, 0);
  SetText(_countText, _countRewards);
  // The counter is hidden for the last card and in reveals without animation.
  SetVisible(_counter, _data.animated && _countRewards > 1);
}

void PopupRewardsShowMode::Visit(Fields& fields) {
  fields("_popup", _popup);
  fields("_back", _back);
}

void PopupRewardsShowMode::Init(const RewardWidgetParts& parts, RewardScreenData data) {
  BaseRewardsShowMode::Init(parts, std::move(data));
  _onShowEnd.End();
  SetVisible(_back, false);
}

// When a unit's own reveal takes the popup's place, the base Show is skipped and the final panel
// is left alone.
Task<> PopupRewardsShowMode::Show() { return TryShowPopup() ? BaseRewardsShowMode::Show() : CompletedTask(); }

bool PopupRewardsShowMode::TryShowPopup() {
  SetVisible(_back, true);
  _onTap = _parts.invisibleButton->Clicked.Subscribe([this] { OnTap(); });
  if (_data.onSceneLoaded) _data.onSceneLoaded();
  _parts.canvasGroup->SetAlpha(1);

  // A single new card goes straight to the reveal of its unit. No reward card is ever shown here,
  // so OnTap ignores taps, and the state closes itself when that child ends.
  if (_data.items.size() == 1 && ProfileObserver::IsNewCard(_data.items.front()->Id) && _data.onGoToNewUnitState) {
    _data.onGoToNewUnitState(_data.items.front()->Id).Forget();
    ProfileObserver::ForgetNewCards();
    return false;
  }
  UIServiceCritical::Show<RewardReceiveUIWindow>(false).Forget();
  _popup->ResetAnimator();
  _popup->Show();
  _onShowEnd = _popup->OnShowEnd.Subscribe([this] { ShowAllRewards(); });
  return true;
}

void PopupRewardsShowMode::OnTap() {
  // If the first card appeared at 10.00 s, a tap at 10.15 s is ignored and one at 10.25 s closes.
  // Before any card has appeared, taps do nothing.
  const bool isSeen = _firstRewardShownAt && GameTime::SinceStart() - *_firstRewardShownAt >= kQuickestLook;
  if (!isSeen || !MayClose()) return;
  // CloseAsync is given this reveal's token before Close, whose callback may already begin the
  // next reveal.
  CloseAsync(_token).Forget();
  Close();
}

Task<> PopupRewardsShowMode::CloseAsync(CancellationToken token) {
  _onTap.End();
  // The popup stays until the last card is in. With five animated cards and a tap 200 ms after the
  // first, that is about 900 ms more.
  co_await WaitUntil([this] { return _allRewardsShown; }, token);
  _onShowEnd.End();
  _popup->Hide();
}

}  // namespace game::reveals
