/*
 * Finds the model templates for a card and skin in a config that is loaded once and kept for the
 * whole run. Both lookups try the skin's key first and then the card's default; TryGetSkin also
 * logs each key that missed.
 */
#include "battle/views/unit_skins_config.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "platform/assets/assets.h"

namespace game::views {
namespace {

using Skin = UnitSkinsConfig::UnitSkinConfig;

const LoggerOf<UnitSkinsConfig> s_log;

// An empty key never matches, even if an entry has one. Of entries with the same key the first is
// returned, as a pointer into the list.
const Skin* FindIn(const std::vector<Skin>& skins, const std::string& key) {
  const auto found = std::ranges::find(skins, key, &Skin::Key);
  return key.empty() || found == skins.end() ? nullptr : &*found;
}

}  // namespace

void Skin::Visit(Fields& fields) {
  fields("_key", Key);
  fields("_battleModel", BattleModel);
  fields("_metaModel", MetaModel);
}

void UnitSkinsConfig::Visit(Fields& fields) {
  fields("_defaultSkins", _defaultSkins);
  fields("_serializedSkins", _serializedSkins);
}

// The first call blocks until the asset is loaded. The config is copied into the static, so
// pointers from the lookups stay valid after the loaded result is gone.
const UnitSkinsConfig& UnitSkinsConfig::Instance() {
  static const auto s_instance = [] {
    const auto loaded = Assets::Load<UnitSkinsConfig>("Views/Skins/UnitSkins");
    loaded.Wait();
    return *loaded.Result();
  }();
  return s_instance;
}

const Skin* UnitSkinsConfig::Find(const std::string& cardKey, const std::string& skinKey) const {
  const auto* const skin = FindIn(_serializedSkins, skinKey);
  return skin ? skin : FindIn(_defaultSkins, cardKey);
}

const Skin* UnitSkinsConfig::TryGetSkin(const std::string& cardKey, const std::string& skinKey) const {
  if (const auto* const skin = FindIn(_serializedSkins, skinKey)) return skin;
  if (!skinKey.empty()) s_log.Information("Skin with key `{0}` not found", skinKey);
  if (const auto* const skin = FindIn(_defaultSkins, cardKey)) return skin;
  if (!cardKey.empty()) s_log.Information("Default skin with key `{0}` not found", cardKey);
  s_log.Warning("Can't find neither default nor custom skin for cardId `{0}`, skinId {1}", cardKey, skinKey);
  return nullptr;
}

}  // namespace game::views
