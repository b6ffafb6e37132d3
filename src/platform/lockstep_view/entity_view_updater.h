// Keeps the scene in step with the runner's battle: each entity that has a View, or a view on the map, is shown. It
// must be awake before the battle starts.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/assets/asset_operation.h"
#include "platform/lockstep/transform.h"
#include "platform/lockstep_view/entity_view.h"

namespace game::lockstep {

class Frame;

class EntityViewUpdater : public Component {
 public:
  Ref<EntityView> GetView(EntityRef entity) const;  // null when the entity has no view

  // The template that views of the asset are copied from. Loaded at once if it isn't there yet, and kept.
  Ref<EntityView> TemplateOf(const EntityViewAsset& asset);

 protected:
  // Pools of views override this. The place is absent for an entity without a transform.
  virtual Ref<EntityView> CreateEntityViewInstance(const EntityViewAsset& asset, std::optional<Vector3> position,
                                                   std::optional<Quaternion> rotation);
  virtual void DestroyEntityViewInstance(Ref<EntityView> view);
  virtual void ActivateMapEntityInstance(Ref<EntityView> view, std::optional<Vector3> position,
                                         std::optional<Quaternion> rotation);

  // Unbinds a view before its entity has gone, which then stays without one. The view is the caller's from now on.
  void Detach(Ref<EntityView> view);
  bool Shows(const Session& session) const { return &session == _session; }

  void OnWake() override;

 private:
  // By which a view is seen off its place, since it had been shown further or has been overtaken. It melts away.
  struct Offset {
    Vector3 way;
    Quaternion turn;

    void Melt(float seconds);
    bool IsOver() const { return way == Vector3() && turn == Quaternion(); }
  };

  // An entity that has been seen. One whose view has failed or gone stays without.
  struct Shown {
    Ref<EntityView> view;
    Ref<Transform> transform;             // the view's: all that every frame needs of it
    AssetRef<EntityViewAsset> asset;      // empty on the map
    std::optional<Transform3D> from, to;  // where it was at the last two ticks
    std::unique_ptr<Offset> offset;       // seldom there

    void MoveTo(const Transform3D& place);
  };
  struct Hash {
    std::size_t operator()(EntityRef entity) const { return static_cast<std::size_t>(entity.index); }
  };
  using ShownEntities = std::unordered_map<EntityRef, Shown, Hash>;

  void OnStarted(Session& session);
  void OnResynced(Session& session);
  void OnAdvanced(Session& session);
  void OnPredicted(Session& session);
  void OnSimulated(Session& session);
  void OnUpdated(Session& session);
  void OnDestroyed(Session& session);

  void Move(const Session& session, const Frame& frame);
  std::pair<Shown&, bool> FindOrAdd(EntityRef entity);  // and whether it is new
  void Show(EntityRef entity, AssetRef<EntityViewAsset> asset, Ref<EntityView> onMap);
  void Hide(Session& session, const Shown& shown);

  Session* _session = nullptr;
  std::int32_t _tick = 0;       // the last one that views moved by
  std::int32_t _stepCount = 0;  // the session's, then
  ShownEntities _shown;
  std::vector<ShownEntities::node_type> _spareNodes;            // so that a new entity asks for no memory
  std::map<std::int32_t, Ref<EntityView>> _onMap;               // by their numbers
  std::map<std::uint64_t, AssetHandle<EntityView>> _templates;  // by their assets
};

// Makes views and their updater known to templates.
void RegisterEntityViewClasses();

}  // namespace game::lockstep
