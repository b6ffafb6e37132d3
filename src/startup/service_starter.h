#pragma once

#include <functional>
#include <memory>
#include <string>

#include "net/settings/server_settings.h"
#include "platform/core/container.h"
#include "startup/audio_initializer.h"

namespace game {

// Registers services after the client's own, which they replace. For tests.
using MoreServices = std::function<void(ContainerBuilder&)>;

// Where all services of the client come together. Stands in the first scene, with whose end theirs comes.
class ServiceStarter final : public Component {
 public:
  // All services, floor by floor. What comes later stands for what came before.
  void Configure(ContainerBuilder& builder, const std::shared_ptr<ServerSettings>& backend) const;
  // Makes the container, which is then the one of GlobalServices.
  std::shared_ptr<Resolver> Build(const std::shared_ptr<ServerSettings>& backend, const MoreServices& more = {});

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override;

 private:
  Ref<AudioInitializer> _audioInitializer;
  std::string _remoteAssetsAddress;  // of their network, with "/" at the end; empty when there is none
  std::shared_ptr<Resolver> _container;
};

}  // namespace game
