#pragma once

#include <memory>
#include <string>

#include "platform/core/container.h"
#include "startup/audio_initializer.h"
#include "startup/intro_view.h"
#include "telemetry/metrics/loading_funnel.h"
#include "ui/windows/critical_service.h"

namespace game {

// The first scene's parts for the way into the game.
struct FirstScene {
  Ref<AudioInitializer> audio;
  Ref<IntroView> intro;
  Ref<UIServiceCritical> criticalWindows;
};

// Registered where the backend starts together with the client. The client connects only afterwards.
class BackendStart final : public Object {
 public:
  Task<> End = CompletedTask();
  std::string Trouble;  // why there is none at the moment; empty when it runs
};

// Goes step by step from the first scene into the game; the source file begins with the list of steps. Ends with the
// game, which the token ends. A step that fails ends the way, and the error names it.
Task<> RunStartup(std::shared_ptr<Resolver> services, FirstScene scene,
                  std::shared_ptr<LoadingFunnelCollectingData> funnel, CancellationToken end);

}  // namespace game
