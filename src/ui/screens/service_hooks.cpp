/*
 * Links two services to the windows. The ads manager's availability signal is raised again as an
 * event on UIService, and each opening of a window starts a new span of frame-time metrics under
 * that window's name. The subscriptions are made in a constructor, so the object is registered as
 * eager and needn't be asked for.
 */
#include "ui/screens/service_hooks.h"

#include "framework/feature_flags/feature_flags.h"
#include "platform/core/container.h"
#include "platform/scene/component_classes.h"
#include "services/ads/ads_manager.h"
#include "telemetry/metrics/performance_metrics.h"
#include "ui/screens/active_scene_object_activator.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

class ServiceHooks final : public Object {
 public:
  ServiceHooks(const std::shared_ptr<IAdsManager>& ads, const std::shared_ptr<FpsAnalyticTracker>& fpsTracker)
      : _fpsTracker(fpsTracker) {
    ads->AvailabilityUpdated.Subscribe(this, &ServiceHooks::OnAdAvailability);
    UIService::Openings().Subscribe(this, &ServiceHooks::OnOpening);
  }

 private:
  void OnAdAvailability(bool isAvailable) {
    UIService::RaiseNew<AdAvailabilityUpdatedEvent>([isAvailable](auto& event) { event.isAvailable = isAvailable; });
  }

  void OnOpening(Type window) {
    // Flushed before the reset, so that what was gathered under the earlier name is passed on and
    // not dropped.
    _fpsTracker->FlushMetrics();
    _fpsTracker->Reset();
    _fpsTracker->Initialize(window.Name());
  }

  const std::shared_ptr<FpsAnalyticTracker> _fpsTracker;
};

}  // namespace

void RegisterServiceHooks(ContainerBuilder& builder) {
  ComponentClasses::Register<ActiveSceneObjectActivator>();
  builder.Register<AdAvailabilityUpdatedEvent>(Lifetime::Singleton).As<IUIControllerEvent>();
  builder.Register<ServiceHooks>(Lifetime::Singleton).Eager();
}

}  // namespace game
