/*
 * Plays the reveal of lootbox elements through animator triggers and turns the events inside those
 * animations into events that other code subscribes to. A card slot listens to its own element:
 * the end of the entrance marks the card as shown and may open a further screen, and the end of
 * the exit marks it as gone. SetCard has to come before Show, because the end of the entrance
 * reads the card and the callbacks stored there.
 */
#include "ui/items/lootbox_item.h"

#include <algorithm>
#include <utility>

#include "framework/scene/view_extensions.h"
#include "meta/server/profile_observer.h"
#include "platform/audio/sound.h"
#include "platform/tasks/frame_loop.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

constexpr AnimationId kIn = "In";
constexpr AnimationId kOut = "Out";
constexpr AnimationId kFinal = "Final";
constexpr AnimationId kImmediately = "Immediately";

constexpr std::chrono::milliseconds kPauseBeforeIntroduction{500};

}  // namespace

void UILootboxItem::VisitAnimation(AnimationEvents& events) {
  events("OnInSpawnEdgeFlash", [this] { OnInSpawnEdgeFlashEvent.Raise(); }, kIn);
  events("OnInPreFinish", [this] { OnInPreFinishEvent.Raise(); }, kIn);
  events("OnInFinish", [this] { OnInFinishEvent.Raise(); }, kIn);
  events("OnOutFinish", [this] { OnOutFinishEvent.Raise(); }, kOut);
}

void UILootboxItem::ShowAnimated() {
  SetActive(true);
  PlayIn(false, false);
}

void UILootboxItem::ShowImmediately() {
  SetActive(true);
  PlayIn(false, true);
}

// What is on its way out already would begin that anew, and stay for as long as the player taps quickly.
void UILootboxItem::HideAnimated() {
  // At 0.4 of the exit the call does nothing; at 1, or in another state, it sets the trigger.
  if (_animator->State() != kOut || _animator->NormalizedTime() >= 1) PlayOut(false);
}

// Rebinding comes first, since it returns the animator to its start and lets a reveal begin again
// from any point. The switches follow it and precede the trigger, so the entrance starts with both
// already set.
void UILootboxItem::PlayIn(bool isFinal, bool isImmediate) {
  _animator->Rebind();
  _animator->SetBool(kFinal, isFinal);
  _animator->SetBool(kImmediately, isImmediate);
  _animator->SetTrigger(kIn);
}

// Doesn't rebind, so the exit starts from wherever the element is now, and "Final" keeps the value
// of the last PlayIn.
void UILootboxItem::PlayOut(bool isImmediate) {
  _animator->SetTrigger(kOut);
  _animator->SetBool(kImmediately, isImmediate);
}

void UICardGlow::Visit(Fields& fields) {
  UILootboxItem::Visit(fields);
  fields("_glow", _glow);
  fields("_glowTransform", _glowTransform, "_glow");
}

void UICardGlow::ApplyRarity(protomodel::cards::Rarity rarity) {
  const auto& glow = VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(rarity).glowSettings;
  _glow->SetColor(glow.color);
  _glowTransform->SetLocalScale(glow.scale);
}

void UIRewardCardSlot::Visit(Fields& fields) {
  fields("_card", _card);
  fields("_animationController", _animationController, ".");
}

// Replaces both callbacks, so one left over from an earlier card can't run for this one. Either
// may be null, and then that screen is skipped. The reveal itself starts only with Show.
void UIRewardCardSlot::SetCard(std::shared_ptr<const Item> item, GoToState onGoToNewUnitSkinState,
                               GoToState onGoToNewUnitState, bool isSpecialReward) {
  _onGoToNewUnitSkinState = std::move(onGoToNewUnitSkinState);
  _onGoToNewUnitState = std::move(onGoToNewUnitState);
  if (isSpecialReward) _card->SetModel({.showSpecialReward = true});
  _card->Initialize(std::move(item));
  SetVisible(_card, true);
}

// Whoever passes the card over in the last frame of its reveal doesn't want its screen either.
void UIRewardCardSlot::Hide() {
  _onGoToNewUnitSkinState = _onGoToNewUnitState = nullptr;
  _animationController->HideAnimated();
}

// Changes the shown state at once, whereas Show and Hide leave it to the end of their animations.
void UIRewardCardSlot::SetActive(bool isActive) {
  _isShown = isActive;
  _animationController->SetActive(isActive);
}

// OnDisable clears these subscriptions; otherwise each new enabling would add a second set of
// handlers.
void UIRewardCardSlot::OnEnable() {
  _subscriptions.push_back(_animationController->OnInFinishEvent.Subscribe([this] { OnInFinish(); }));
  _subscriptions.push_back(_animationController->OnOutFinishEvent.Subscribe([this] { _isShown = false; }));
}

// Each callback is used once: the card is shown again after its screen, and that reveal ends here too.
void UIRewardCardSlot::OnInFinish() {
  _isShown = true;
  const auto item = _card->GetItem();
  if (!item) return;
  if (ProfileObserver::IsNewCard(item->Id)) {
    // The card is forgotten even if no callback is set, so a later reveal doesn't treat it as new
    // again.
    ProfileObserver::ForgetNewCard(item->Id);
    Introduce(std::exchange(_onGoToNewUnitState, nullptr), item->Id).Forget();
  }
  if (item->As<UnitSkinItem>()) Introduce(std::exchange(_onGoToNewUnitSkinState, nullptr), item->Id).Forget();
}

// Takes both arguments by value, because the caller doesn't wait and the coroutine must own them
// across its pauses. For the same reason a Hide during the pause no longer stops the screen: the
// callback has already left the slot.
Task<> UIRewardCardSlot::Introduce(GoToState goToState, std::string id) {
  if (!goToState) co_return;
  const auto turn = _introduction.TryEnter();
  co_await Delay(kPauseBeforeIntroduction, DestroyToken());
  co_await goToState(std::move(id));
  if (_animationController) _animationController->ShowImmediately();
}

void LootBoxSounds::LootBoxSoundData::Visit(Fields& fields) {
  fields("dataEvent", dataEvent);
  fields("sound", sound);
}

// If several entries name the same moment, the first one plays. The rarity parameter is set only
// when a rarity is given.
void LootBoxSounds::Play(LootBoxSoundEvent dataEvent, std::optional<int> rarity) const {
  const auto entry = std::ranges::find(_soundEvents, dataEvent, &LootBoxSoundData::dataEvent);
  if (entry == _soundEvents.end()) return;
  const Sound sound(entry->sound);
  if (rarity) sound.SetParameter("Rarity", static_cast<float>(*rarity));
  sound.Play();
}

void LootBoxHangar::Visit(Fields& fields) {
  fields("_lootBoxModel", _lootBoxModel);
  fields("_cameraStateName", _cameraStateName);
  fields("_cameraAnimator", _cameraAnimator);
}

}  // namespace game
