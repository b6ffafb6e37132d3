/*
 * Shows a marker on the minimap for each team signal and takes it away after a set time. The
 * visualizer gets the colour from the notification config, a marker from the pool and the bounds
 * from the map settings; the marker then moves itself every late frame while its target can be
 * followed. Several signals can be up at once, each with its own timer.
 */
#include "battle/minimap/minimap_team_signal_visualizer.h"

#include "battle/contracts/map_settings_holder.h"
#include "battle/contracts/notification_config.h"
#include "battle/notifications/ui_minimap_notifications.h"
#include "battle/views/gameplay_object_view.h"
#include "battle/views/pooled_entity_view_updater.h"
#include "battle/views/view_helpers.h"
#include "framework/locators/find_service.h"
#include "framework/locators/global_services.h"
#include "platform/tasks/frame_loop.h"

namespace game::minimap {

void MinimapTeamSignalView::Visit(Fields& fields) { fields("_graphics", _graphics); }

void MinimapTeamSignalView::Show(const battle::SignalEventData& signal, const Color& color, const Bounds& mapBounds) {
  // Kept for the later frames, which convert the target's place with the same bounds.
  _mapBounds = mapBounds;
  _entityRef = signal.entityRef.ToSimEntityRef();
  // The signal's place is flat: its second coordinate is the world's z. The marker starts here,
  // and stays if there is no entity to follow.
  SetPosition({signal.position._x, 0, signal.position._y});
  for (const auto& graphic : _graphics) graphic->SetColor(color);
}

void MinimapTeamSignalView::OnLateFrame() {
  const auto updater = _entityRef ? FindService<views::PooledEntityViewUpdater>() : nullptr;
  const auto view = updater ? updater->GetView<views::GameplayObjectView>(_entityRef) : nullptr;
  // With the view gone or not visible on the map, the marker keeps its last place and doesn't give
  // away where the target went.
  if (view && view->IsVisibleOnMap()) SetPosition(view->GetTransform()->Position());
}

void MinimapTeamSignalView::SetPosition(const Vector3& position) const {
  notifications::PlaceOnMap(*GetRect(), notifications::ToMapFraction(_mapBounds, position));
}

void MinimapTeamSignalVisualizer::Visit(Fields& fields) { fields("_signalViewPool", _signalViewPool); }

void MinimapTeamSignalVisualizer::ShowSignal(const battle::SignalEventData& signal) {
  const auto& config = GlobalServices::Get<battle::INotificationConfigProvider>()->Config();
  const auto color = config.TeamSignalization->GetEntry(signal.signalType).SignalColor;
  // A marker may have served another signal before, so Show sets bounds, entity, place and colour
  // anew.
  const auto marker = _signalViewPool->GetOrCreate(GetTransform());
  marker->Show(signal, color, BattleServices::Get<battle::IMapSettingsHolder>()->GetBounds());
  ReleaseAfter(config.NotificationShowTime(), marker).Forget();
}

Task<> MinimapTeamSignalVisualizer::ReleaseAfter(TimeSpan showTime, Ref<MinimapTeamSignalView> marker) {
  // The wait carries the visualizer's destroy token because the pool used after it is reached
  // through this object.
  co_await Delay(showTime, DestroyToken());
  _signalViewPool->Release(marker);
}

}  // namespace game::minimap
