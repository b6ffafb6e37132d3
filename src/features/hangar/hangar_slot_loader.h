// Owns the hangar of a single model, and caches the models of all hangars.
//
//   const auto slot = co_await HangarSlotLoader::Instance()->LoadSingleHangar(cardId, position, type, false, true,
//   token);
//   ...
//   HangarSlotLoader::Instance()->ResetPreviousUnitResource();
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "features/hangar/hangar_slot.h"
#include "ui/visual/item_looks.h"
#include "ui/windows/ui_events.h"

namespace game::hangar {

struct SingleUnitHangarActivityChanged final : IUIControllerEvent {
  bool IsActive = false;
  void Reset() override { IsActive = false; }
};

class HangarSlotLoader final : public Object {
 public:
  enum class Context : std::uint8_t { Default, Lobby, Single };  // The models of one are released together.
  using ModelType = HangarModelType;

  static std::shared_ptr<HangarSlotLoader> Instance();
  Ref<HangarSlot> Slot() const { return _hangarSlot; }  // null before the first prewarm

  Task<> PrewarmHangarScene();  // Makes the hangar once, and keeps it inactive.
  Task<> TryLoadSingleHangarScene();
  // Without a model the slot goes on showing its spinner.
  Task<Ref<HangarSlot>> LoadSingleHangar(std::string cardId, CameraHorizontalPosition position, ModelType type,
                                         bool smoothCameraPosition, bool showUnitVfx, CancellationToken token);
  Task<> ApplySkin(std::string skinId);

  // Both give null for a thing without a model.
  Task<Ref<HangarUnit>> LoadModelByType(std::string id, ModelType type, Context context, CancellationToken token);
  Task<Ref<HangarUnit>> PreloadToHangarSlotByType(std::string id, ModelType type, Context context,
                                                  CancellationToken token);

  void ChangeInstanceActivity(bool isActive);
  void DisablePrevUnit();  // The last model that was made leaves the cache, but stays hidden in the slot.
  // These two switch the hangar off.
  void ResetPreviousUnitResource();
  void ResetUnitResources(Context context);
  void CleanupAllData(Context context);
  void CleanupAllLoadedResources();

 private:
  using Key = std::pair<Context, std::string>;

  Task<> MakeHangar();
  Task<Ref<HangarUnit>> LoadUnitModel(std::string cardId, Context context, CancellationToken token);
  Task<Ref<HangarUnit>> LoadModel(std::string id, Context context, std::string address);
  void ReleaseIfUncached(Ref<HangarUnit> model) const;

  std::map<Key, Ref<HangarUnit>> _loadedModels;
  std::set<std::string> _loadInProgress;  // the cards whose models are on their way
  std::optional<Key> _lastData;
  Task<> _prewarm;
  Ref<HangarSlot> _hangarSlot;
  Ref<GameObject> _instanceOfScene;
};

}  // namespace game::hangar
