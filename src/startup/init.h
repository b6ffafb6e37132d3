#pragma once

#include "startup/service_starter.h"
#include "startup/startup_sequence.h"

namespace game {

// Starts the client from the first scene.
class Init final : public Component {
 public:
  Task<> Run(std::shared_ptr<ServerSettings> backend, CancellationToken end,
             MoreServices more);  // ends with the client
  void Visit(Fields& fields) override;

 private:
  Ref<ServiceStarter> _starter;
  Ref<AudioInitializer> _audioInitializer;
  Ref<IntroView> _introView;
  Ref<UIServiceCritical> _uiServiceCritical;
};

// Registers all classes that the client's scenes and templates name.
void RegisterClientClasses();

// Opens the first scene and runs the client in it, until the token is cancelled or the game ends by itself.
Task<> RunClient(std::shared_ptr<ServerSettings> backend, CancellationToken end, MoreServices more = {});

// Tells the player why the client has ended by itself, and offers to try it again. Ends with the token.
Task<> ExplainFailure(std::exception_ptr error, CancellationToken end);

// Whether the player waits for the client to start, or for another scene.
bool IsLoading();

}  // namespace game
