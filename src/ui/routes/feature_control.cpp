/*
 * Supplies the default priority of a feature, looked up in the configuration by name at each call.
 */
#include "ui/routes/feature_control.h"

#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/features/feature.proto.h"

namespace game {

int IPrioritizingFeature::Priority() { return MetaServer::Config()->features.Get(FeatureName()).OrEmpty().priority; }

}  // namespace game
