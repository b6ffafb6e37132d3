/*
 * Picks the lobby scene and fills it with the units of the player's current deck.
 * EventSceneManager settles the scene and the look's name; the screen waits until that scene is
 * active, empties its slots and hands each known card to the best free one, which loads, places
 * and dresses the model. Profile changes and leaving the card collection can run the same fill
 * again. Since fills can overlap, a slot cancels its load when it is emptied, and a model that
 * arrives late is hidden. With the feature flag on, a photo chosen by nation and look replaces the
 * models.
 */
#include "features/hangar/units_show.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/popups/waiting_screen.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::hangar {
namespace {

constexpr auto kDisableUnitsFlag = "feature_performance_metaModelsInHangar_disabled";

std::string SkinOf(const std::string& cardId) {
  return std::string(MetaServer::Profile()->inventory.OrEmpty().cards.Get(cardId).OrEmpty().skin);
}

}  // namespace

// Only the first event with an environment is asked, whether or not its look is known.
void EventSceneManager::SetHangar() {
  // The defaults come first, so when neither an event nor the general config names a known look,
  // nothing of an earlier choice remains.
  _currentHangarScene = SceneName::UnitsShow;
  _lobbyVisual.clear();
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  for (const auto& event : profile->eventsCollection.OrEmpty().activeEvents) {
    const auto& environment = config->eventEnvironments.Get(event->id);
    if (!environment) continue;
    if (TryUse(environment->LobbyVisual)) return;
    break;
  }
  if (config->environmentVisual) TryUse(config->environmentVisual->LobbyVisual);
}

bool EventSceneManager::TryUse(const std::string& lobbyVisual) {
  const auto* const map = FindLook(VisualConfigProvider::LobbyVisualConfig().config, lobbyVisual);
  // Scene and look change together and only after the look was found, so a failed try leaves both
  // as they were.
  if (!map) return false;
  _currentHangarScene = map->eventSceneName;
  _lobbyVisual = lobbyVisual;
  return true;
}

void UnitSlot::Visit(Fields& fields) {
  fields("types", _types);
  fields("modelState", _modelState);
  fields("priority", _priority);
}

bool UnitSlot::CanTake(protomodel::cards::CardType type) const {
  return !_isUsed && std::ranges::count(_types, type) > 0;
}

Task<> UnitSlot::AddUnit(std::string id) {
  // Taken before the first wait: PlaceUnits starts its placements in a row, and CanTake must
  // already refuse this slot to the next card.
  _isUsed = true;
  const auto load = _load.Begin(DestroyToken());
  const auto model = co_await HangarSlotLoader::Instance()->LoadModelByType(id, HangarModelType::Unit,
                                                                            HangarSlotLoader::Context::Lobby, load);
  if (!model) co_return;
  SetVisible(model, !load.IsCancelled());  // A later fill takes it from the cache, if it wants it.
  if (load.IsCancelled()) co_return;
  // Stored only past the cancellation check, so RemoveUnit does not find a model whose load it has
  // called off.
  _unit = model;
  const auto place = model->GetTransform();
  place->SetParent(GetTransform(), Placement::Local);
  place->SetLocalPosition({});
  place->SetLocalAngles({});
  place->SetLocalScale(kVectorOne);
  model->SetShowImmediately(true);
  co_await model->ApplyCurrentSkin();  // Only an active model takes a skin.
  // The model may have gone while its skin was loading.
  if (model) model->SetState(_modelState);
}

void UnitSlot::RemoveUnit() {
  _load.Cancel();
  _isUsed = false;
  // Swapping in null first makes a second call find no unit to hide.
  if (const auto unit = std::exchange(_unit, nullptr)) {
    unit->RemoveSkin();
    SetVisible(unit, false);
  }
}

void UIUnitsShowScreen::Visit(Fields& fields) {
  fields("_slots", _slots);
  fields("_lightObjects", _lightObjects);
  fields("_mainCamera", _mainCamera);
  fields("_photo", _photo);
  fields("_imageToFake3DHangar", _imageToFake3DHangar);
}

void UIUnitsShowScreen::OnWake() {
  _disableUnitsInHangar = GlobalServices::Get<IFeatureFlags>()->IsActive(kDisableUnitsFlag);
  UIService::Subscribe<CardCollectionExited>(this, &UIUnitsShowScreen::OnCardCollectionExited);
  UIService::Subscribe<SingleUnitHangarActivityChanged>(this, &UIUnitsShowScreen::OnSingleUnitHangarActivityChanged);
  _profileChanges = FollowProfile(this, [this] { FollowArmy(); });
  FillFirst().Forget();
}

// New models come into the active scene, so that has to be this one.
Task<> UIUnitsShowScreen::FillFirst() {
  const auto scene = GlobalServices::Get<EventSceneManager>()->HangarScene();
  co_await WaitUntil([&] { return Scenes::Active()->Name() == scene; }, DestroyToken());
  co_await UpdateData();
  UIService::RaiseNew<HangarInitialized>();
}

Task<> UIUnitsShowScreen::UpdateData() {
  co_await PlaceUnits();
  // The camera is switched on after the units are placed; in photo mode it is left alone.
  if (!_disableUnitsInHangar) SetVisible(_mainCamera, true);
}

Task<> UIUnitsShowScreen::PlaceUnits() {
  // Noted before any wait, so a profile change during the load is compared with the nation being
  // filled, not with the last one.
  _shownNation = MetaServer::Profile()->SelectedNation();
  if (_disableUnitsInHangar) co_return co_await ShowPhoto();
  // Every slot is emptied before the first card is placed, because CanTake refuses used ones.
  for (const auto& slot : _slots) slot->RemoveUnit();
  _shownSkins.clear();
  std::vector<Task<>> placements;
  if (const auto deck = MetaServer::Profile()->inventory.OrEmpty().GetCurrentNationDeck(*_shownNation))
    for (const auto& cardId : deck->cardIds) {
      _shownSkins[cardId] = SkinOf(cardId);
      placements.push_back(PlaceUnitToSlot(cardId));
    }
  co_await WhenAll(std::move(placements));
}

Task<> UIUnitsShowScreen::ShowPhoto() {
  const auto load = _photoLoad.Begin(DestroyToken());
  const auto photo =
      Assets::Load<Sprite>(Format("Hangar/HangarPhoto{0}{1}.svg", MetaServer::Profile()->SelectedNation(),
                                  GlobalServices::Get<EventSceneManager>()->LobbyVisual()));
  const auto sprite = co_await photo;
  if (load.IsCancelled()) co_return;
  _imageToFake3DHangar->SetSprite(sprite);
  // The handle also tells OnSingleUnitHangarActivityChanged that there is a photo to switch.
  _photoSprite = photo;
  _photo->SetActive(true);
}

Task<> UIUnitsShowScreen::PlaceUnitToSlot(const std::string& cardId) {
  const auto& card = MetaServer::Config()->cards.Get(cardId);
  if (!card) return CompletedTask();
  Ref<UnitSlot> best;
  // The strict comparison gives a tie to the earlier slot: with free matching slots of priority 1,
  // 3 and 3 the second is taken. A card that finds none is left out without an error.
  for (const auto& slot : _slots)
    if (slot->CanTake(card->type) && (!best || slot->Priority() > best->Priority())) best = slot;
  return best ? best->AddUnit(cardId) : CompletedTask();
}

Task<> UIUnitsShowScreen::Refill() {
  const HideWaitingScreenDisposable waiting;  // The troops' window has shown the waiting screen.
  HangarSlotLoader::Instance()->ResetUnitResources(HangarSlotLoader::Context::Single);
  co_await UpdateData();
}

// Another nation sends its own troops, and a new skin is worn at once. The camera stays, because another screen may be
// open.
void UIUnitsShowScreen::FollowArmy() {
  if (!_shownNation) return;
  // The skins are compared with those noted at the last fill. A change of the deck alone passes
  // unnoticed here and is picked up when the card collection is left.
  const bool hasNewSkin =
      std::ranges::any_of(_shownSkins, [](const auto& unit) { return SkinOf(unit.first) != unit.second; });
  if (hasNewSkin || *_shownNation != MetaServer::Profile()->SelectedNation()) PlaceUnits().Forget();
}

void UIUnitsShowScreen::OnSingleUnitHangarActivityChanged(const SingleUnitHangarActivityChanged& event) {
  for (const auto& light : _lightObjects) SetVisible(light, !event.IsActive);
  if (_photoSprite) _photo->SetActive(!event.IsActive);
}

}  // namespace game::hangar
