#pragma once

#include "platform/core/container.h"
#include "platform/tasks/task.h"

namespace game {

// Where a program that plays the client from outside can be started.
class IEndToEndTestsInitialization : public virtual Object {
 public:
  virtual Task<> Initialize() = 0;
};

class EndToEndTestsInitializationStub final : public Implements<IEndToEndTestsInitialization> {
 public:
  Task<> Initialize() override { return CompletedTask(); }
};

inline void RegisterEndToEndTests(ContainerBuilder& builder) {
  builder.Register<EndToEndTestsInitializationStub>(Lifetime::Singleton).As<IEndToEndTestsInitialization>();
}

}  // namespace game
