// The scene behind the main menu, in which the units of the player's deck stand.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/hangar/hangar_slot_loader.h"
#include "platform/tasks/latest_load.h"
#include "platform/ui/image.h"
#include "protomodel/cards/card.proto.h"
#include "services/scenes/scene_names.h"
#include "ui/routes/lobby_scene.h"
#include "ui/screens/screen_events.h"

namespace game::hangar {

// Chooses the scene by the events that are running.
class EventSceneManager final : public Implements<ILobbyHangar> {
 public:
  explicit EventSceneManager(std::shared_ptr<HangarSlotLoader> loader) : _loader(std::move(loader)) {}

  std::string HangarScene() const override { return _currentHangarScene; }
  const std::string& LobbyVisual() const { return _lobbyVisual; }
  void SetHangar() override;
  Task<> PrewarmHangarScene() override { return _loader->PrewarmHangarScene(); }
  void CleanupAllLoadedResources() override { _loader->CleanupAllLoadedResources(); }

 private:
  bool TryUse(const std::string& lobbyVisual);

  const std::shared_ptr<HangarSlotLoader> _loader;
  std::string _currentHangarScene{SceneName::UnitsShow};
  std::string _lobbyVisual;
};

// A spot for one unit of certain types.
class UnitSlot final : public Component {
 public:
  bool CanTake(protomodel::cards::CardType type) const;
  int Priority() const { return _priority; }

  Task<> AddUnit(std::string id);  // The spot is taken at once, before the model is there.
  void RemoveUnit();
  void Visit(Fields& fields) override;

 private:
  std::vector<protomodel::cards::CardType> _types;
  ModelState _modelState = ModelState::LobbyStand;
  int _priority = 0;

  bool _isUsed = false;
  Ref<HangarUnit> _unit;
  LatestLoad _load;
};

// Fills the spots in the order of the deck. Where models are switched off, it shows a photo.
class UIUnitsShowScreen final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> FillFirst();
  Task<> UpdateData();
  Task<> PlaceUnits();
  Task<> ShowPhoto();
  Task<> PlaceUnitToSlot(const std::string& cardId);
  Task<> OnCardCollectionExited(const CardCollectionExited* /*event*/) { return Refill(); }
  Task<> Refill();
  void OnSingleUnitHangarActivityChanged(const SingleUnitHangarActivityChanged& event);
  void FollowArmy();

  std::vector<Ref<UnitSlot>> _slots;
  std::vector<Ref<GameObject>> _lightObjects;
  Ref<Camera> _mainCamera;
  Ref<GameObject> _photo;
  Ref<Image> _imageToFake3DHangar;

  bool _disableUnitsInHangar = false;
  std::optional<protomodel::cards::Nation> _shownNation;  // absent before the first fill
  std::map<std::string, std::string> _shownSkins;         // of the deck's units, by their ids
  Subscription _profileChanges;
  AssetHandle<Sprite> _photoSprite;
  LatestLoad _photoLoad;
};

}  // namespace game::hangar
