/*
 * Builds a battle's signals around one signalization service, local or online, and tears them down
 * again. Initialize loads the visualizer, connects it, the antispam and the drag targeting to that
 * service, and registers the services with the battle's locator. Communications goes in last and
 * owns what needs an explicit end, so DisposeServices can take its presence as the sign that the
 * rest is registered too. RegisterTeamSignals makes the config loader, the relay type and the
 * component classes known.
 */
#include "battle/signals/communications_initializer.h"

#include "battle/contracts/notification_config.h"
#include "battle/signals/drag_companions.h"
#include "battle/signals/team_communications_antispam_service.h"
#include "battle/signals/team_signal_drag_targeting_service.h"
#include "battle/signals/team_signal_visualizer.h"
#include "battle/signals/team_signalization_button.h"
#include "battle/signals/team_signalization_service.h"
#include "battle/signals/team_signalization_tutorial_info_panel.h"
#include "framework/locators/global_services.h"
#include "net/relay/session_custom_types.h"
#include "platform/assets/assets.h"
#include "platform/scene/component_classes.h"
#include "telemetry/analytics/battle_analytics.h"
#include "ui/hotkeys/ui_hotkey_hint.h"

namespace game::signals {
namespace {

using battle::ITeamCommunicationsAntispamService;
using battle::ITeamSignalDragTargetingService;
using battle::ITeamSignalizationService;

// The parts of a battle's signals beside their services. The battle's locator keeps it, and its end disposes them.
class Communications final : public Implements<IBattleService> {
 public:
  // Keeps the antispam by its concrete type, since it has to be disposed, and the visualizer's
  // whole object rather than the component. The analytics count signals for as long as the
  // subscription lives here.
  Communications(ITeamSignalizationService& signals, std::shared_ptr<TeamCommunicationsAntispamService> antispam,
                 Ref<TeamSignalVisualizer> visualizer)
      : _antispam(std::move(antispam)),
        _visualizer(visualizer->GetGameObject()),
        _usage(signals.OnSignalSent.Subscribe(&BattleAnalytics::IncrementMapSignalUsage)) {}

  ~Communications() override {
    _antispam->Dispose();
    Destroy(_visualizer);
  }

 private:
  const std::shared_ptr<TeamCommunicationsAntispamService> _antispam;
  const Ref<GameObject> _visualizer;
  const Subscription _usage;
};

// The signals come by value, so the coroutine holds them while the visualizer loads. Nothing is
// registered before that load is done.
Task<> Initialize(std::shared_ptr<ITeamSignalizationService> signals) {
  const auto config = GlobalServices::Get<battle::INotificationConfigProvider>()->Config();
  const auto visualizer =
      co_await Assets::Instantiate<TeamSignalVisualizer>(config.TeamSignalization->GameplayVisualizer);
  visualizer->ShowSignalsOf(*signals);

  const auto antispam = New<TeamCommunicationsAntispamService>(*signals, config.Antispam);
  BattleServices::Register(signals);
  // The interface is named because the variable has the concrete type, and DisposeServices
  // unregisters by the interface.
  BattleServices::Register<ITeamCommunicationsAntispamService>(antispam);
  BattleServices::Register<ITeamSignalDragTargetingService>(
      New<TeamSignalDragTargetingService>(signals, antispam, visualizer, config.TeamSignalization));
  BattleServices::Register(New<Communications>(*signals, antispam, visualizer));
}

}  // namespace

Task<> CommunicationsInitializer::InitializeForLocal() { return Initialize(New<LocalTeamSignalizationService>()); }

Task<> CommunicationsInitializer::InitializeForOnline(std::shared_ptr<ISignalRoom> room) {
  return Initialize(New<TeamSignalizationService>(std::move(room)));
}

void CommunicationsInitializer::DisposeServices() {
  // The pointer lives only as long as this if statement, so it doesn't keep the object alive past
  // Unregister below.
  if (std::shared_ptr<Communications> communications; !BattleServices::TryGet(communications)) return;
  // Users go before what they use: drag targeting holds the antispam and the signals.
  // Communications, whose destructor disposes the antispam, goes last.
  BattleServices::Unregister<ITeamSignalDragTargetingService>();
  BattleServices::Unregister<ITeamCommunicationsAntispamService>();
  BattleServices::Unregister<ITeamSignalizationService>();
  BattleServices::Unregister<Communications>();
}

void RegisterTeamSignals(ContainerBuilder& builder) {
  builder.Register<battle::NotificationConfigLoader>(Lifetime::Singleton).AsImplementedInterfaces();
  RegisterSessionCustomType<battle::SignalEventData>(builder, ISignalRoom::kTypeCode);
  ComponentClasses::Register<TeamSignalVisualizer, SignalViewFactory, SignalViewPool, SignalView, CancelDragArea,
                             TeamDraggingSignalName, TargetingHighlighter, TeamSignalizationButton,
                             TeamSignalizationTutorialInfoPanel, UIHotkeyHint>();
}

}  // namespace game::signals
