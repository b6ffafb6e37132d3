// Turn the id hashes that battles carry back into the ids of the game's configuration. They are global services.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <unordered_map>

#include "platform/core/id_hash.h"
#include "platform/core/object.h"
#include "protomodel/config/config.h"

namespace game::statistics {

class BaseHashCodeToStringCacher : public virtual Object {
 public:
  // The hash 0 stands for the empty id.
  std::optional<std::string> TryGetStringByHashCode(std::int32_t hashcode);

 protected:
  explicit BaseHashCodeToStringCacher(protomodel::config::GetConfig getConfig) : _getConfig(std::move(getConfig)) {}

 private:
  using Cache = std::unordered_map<std::int32_t, std::string>;
  virtual Cache ListIds(const protomodel::config::Config& config) const = 0;

  const protomodel::config::GetConfig _getConfig;
  std::shared_ptr<const protomodel::config::Config> _config;  // the cache is made again when a login replaces it
  Cache _cache;
};

template <auto Section>
class HashcodeToIdsCacher final : public BaseHashCodeToStringCacher {
 public:
  explicit HashcodeToIdsCacher(protomodel::config::GetConfig getConfig)
      : BaseHashCodeToStringCacher(std::move(getConfig)) {}

 private:
  std::unordered_map<std::int32_t, std::string> ListIds(const protomodel::config::Config& config) const override {
    std::unordered_map<std::int32_t, std::string> ids;
    for (const auto& [id, entry] : config.*Section) ids.try_emplace(IdHash(id), id);
    return ids;
  }
};

using CardHashcodeToIdsCacher = HashcodeToIdsCacher<&protomodel::config::ConfigFields::cards>;
using GeneralHashcodeToIdsCacher = HashcodeToIdsCacher<&protomodel::config::ConfigFields::generalCards>;
using SkinHashcodeToIdsCacher = HashcodeToIdsCacher<&protomodel::config::ConfigFields::unitSkins>;

}  // namespace game::statistics
