/*
 * Registers the integration services as singletons, so that their users share one instance and its
 * state, such as the recorder's folder and picture count.
 */
#include "services/integrations/registration.h"

#include "framework/feature_flags/feature_flags.h"
#include "net/auth/authenticator.h"
#include "platform/core/container.h"
#include "services/integrations/achievements_checker.h"
#include "services/integrations/game_recorder_controller.h"
#include "services/integrations/share_service.h"
#include "services/integrations/web_pages.h"
#include "telemetry/metrics/send_logs_to_server_facade.h"

namespace game {

void RegisterIntegrations(ContainerBuilder& builder) {
  // A factory, because the settings are derived from the server settings when they are first
  // resolved.
  builder.RegisterFactory<WebPageSettings>(Lifetime::Singleton, [](Resolver& services) {
    return std::make_shared<WebPageSettings>(WebPageSettings::For(*services.Resolve<ServerSettings>()));
  });
  builder.Register<OpenGameHub>(Lifetime::Singleton);
  builder.Register<ContactSupportFacade>(Lifetime::Singleton).AsImplementedInterfaces();
  // This sheet is never ready, so ShareService reports itself disabled whatever its flag says.
  builder.Register<NoShareSheet>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<ShareService>(Lifetime::Singleton).AsImplementedInterfaces();
  // Accepts every achievement and does nothing, so AchievementsChecker runs without a game
  // service.
  builder.Register<EmptyAchievementController>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<AchievementsChecker>(Lifetime::Singleton);
  builder.Register<PictureSessionRecorder>(Lifetime::Singleton).As<ISessionRecorder>();
  builder.Register<GameRecorderController>(Lifetime::Singleton);
}

}  // namespace game
