// The markers of the team's signals on the minimap.
#pragma once

#include <vector>

#include "battle/notifications/default_notification_visualizer.h"
#include "platform/core/date_time.h"
#include "platform/ui/graphic.h"

namespace game::minimap {

// It follows the signal's target for as long as that has a view.
class MinimapTeamSignalView final : public UIBehaviour {
 public:
  void Show(const battle::SignalEventData& signal, const Color& color, const Bounds& mapBounds);

  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  void SetPosition(const Vector3& position) const;

  std::vector<Ref<Graphic>> _graphics;

  lockstep::EntityRef _entityRef;
  Bounds _mapBounds;
};

class MinimapTeamSignalViewPool final : public BaseLocalPool<MinimapTeamSignalView> {};

// Its rectangle covers the map's picture, and is mirrored with it.
class MinimapTeamSignalVisualizer final : public notifications::TeamSignalListener {
 public:
  void Visit(Fields& fields) override;

 private:
  void ShowSignal(const battle::SignalEventData& signal) override;
  Task<> ReleaseAfter(TimeSpan showTime, Ref<MinimapTeamSignalView> marker);

  Ref<MinimapTeamSignalViewPool> _signalViewPool;
};

}  // namespace game::minimap
