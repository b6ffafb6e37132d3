#pragma once

namespace game {

class ContainerBuilder;

// The technical stream, the message queue, the collector, and the services that send metrics by themselves.
void RegisterMetrics(ContainerBuilder& builder);

}  // namespace game
