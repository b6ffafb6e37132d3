// For journeys in which calls are never answered: the client gives them up within seconds.
//
//   Start({.services = [this](auto& builder) { builder.RegisterInstance(WithCallTimeout(Settings(), 3)); }});
#pragma once

#include <memory>

#include "net/settings/server_settings.h"

namespace game {

inline std::shared_ptr<ServerSettings> WithCallTimeout(const ServerSettings& usual, int seconds) {
  const auto settings = std::make_shared<ServerSettings>(usual);
  auto connection = settings->Connection();
  connection.callTimeoutInSeconds = seconds;
  settings->SetConnection(connection);
  return settings;
}

}  // namespace game
