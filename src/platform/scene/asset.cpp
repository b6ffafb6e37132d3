/*
 * Ties an asset's id to its lifetime: construction begins it, destruction ends it.
 */
#include "platform/scene/asset.h"

#include <utility>

#include "platform/scene/life_cycle.h"

namespace game {

Asset::Asset(std::string name) : _name(std::move(name)), _id(detail::BeginLife()) {}

Asset::~Asset() { detail::EndLife(_id); }

}  // namespace game
