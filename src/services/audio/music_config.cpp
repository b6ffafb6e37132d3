/*
 * Decides which event, parameter and banks belong to a nation or a map, and remembers between runs
 * where that configuration is found. OnLoaded turns the lists of the loaded asset into maps, and
 * MusicConfigWrapper answers look-ups from these. The wrapper gets the asset's address from
 * MusicProtoConfigCache, which reads it from the player preferences and falls back to a default if
 * it fails its check. CacheData writes the preferences once the game's configuration is there, so
 * its addresses count from the next read on.
 */
#include "services/audio/music_config.h"

#include <algorithm>

#include "framework/assets/asset_provider.h"
#include "framework/logging/log_manager.h"
#include "platform/audio/sound.h"
#include "platform/storage/player_prefs.h"
#include "protomodel/config/config.h"

namespace game {
namespace {

using protomodel::cards::Nation;

struct CachedAddress {
  std::string key;
  std::string defaultValue;
  // A view is enough here, since the messages are string literals and live as long as the program.
  std::string_view error;

  std::string Read(const std::function<bool(const std::string&)>& isValid) const {
    auto value = PlayerPrefs::GetString(key, defaultValue);
    // The default is returned without a check of its own, so it has to name something that the
    // game ships with.
    if (isValid(value)) return value;
    LoggerOf<MusicProtoConfigCache>().Error(error, value);
    return defaultValue;
  }
};

const CachedAddress kMusicConfig{"MusicConfigAddress", "MusicConfig", "Music Config Address not found: {0}"};
const CachedAddress kPreloaderContainer{"PreloaderContainerAddress", "PreloaderAudioBankRefContainer",
                                        "Preloader Bank Container Address not found: {0}"};
const CachedAddress kPreloaderEvent{"PreloaderEventAddress", "event:/MUSIC/Preloader",
                                    "Preloader Event Reference is not valid, check Audio configuration: {0}"};

// Each call makes a new object. OnLoaded calls this once for an entry, so repeated look-ups of
// that entry give the same pointer, while two entries with equal values stay different to the
// player.
AudioParamPtr Share(const std::optional<AudioParamRef>& parameter) {
  return parameter ? std::make_shared<AudioParamRef>(*parameter) : nullptr;
}

template <class Key>
std::optional<MusicData> Find(const std::map<Key, MusicData>& entries, const Key& key) {
  const auto found = entries.find(key);
  return found == entries.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

void MapMusicConfigEntry::Visit(Fields& fields) {
  fields("AudioBankRefContainerRef", AudioBankRefContainerRef);
  fields("EventRef", EventRef);
  fields("ParamRef", ParamRef);
}

void MusicConfig::NationEntry::Visit(Fields& fields) {
  fields("Nation", Nation);
  fields("EventRef", EventRef);
  fields("ParamRef", ParamRef);
}

void MusicConfig::MapEntry::Visit(Fields& fields) {
  fields("MapVisualId", MapVisualId);
  fields("Config", Config);
}

void MusicConfig::Visit(Fields& fields) {
  fields("_nationEntries", nationEntries);
  fields("_mapEntries", mapEntries);
  fields("_musicFightThemeCooldownSeconds", MusicFightThemeCooldownSeconds);
  fields("_musicCrossFade", MusicCrossFade);
  fields("_allowPlaybackCrossFadeForMaps", AllowPlaybackCrossFadeForMaps);
}

void MusicConfig::OnLoaded() {
  const auto reject = [](std::size_t index) {
    LoggerOf<MusicConfig>().Error("entry at index {0} is invalid at 2", index);
  };
  for (std::size_t i = 0; i < nationEntries.size(); ++i) {
    // A bad entry is logged and skipped, and the rest still count. If entries 0 and 3 name the
    // same nation, the assignment lets entry 3 win.
    if (const auto& entry = nationEntries[i]; entry.Nation == Nation::NoNation)
      reject(i);
    else
      entriesByNation[entry.Nation] = {entry.EventRef, Share(entry.ParamRef)};
  }
  for (std::size_t i = 0; i < mapEntries.size(); ++i) {
    // The binding takes the members of MapEntry in the order of their declaration, so a new or
    // moved member there must be followed here.
    if (const auto& [id, music] = mapEntries[i]; id.empty())
      reject(i);
    else
      entriesByMapVisual[id] = {music.EventRef, Share(music.ParamRef), music.AudioBankRefContainerRef};
  }
}

Task<> MusicConfigWrapper::Initialize() {
  _config = co_await _assetProvider->LoadAsync<MusicConfig>(_cache->MusicConfigAddress());
}

std::optional<MusicData> MusicConfigWrapper::TryResolveNationMusicData(Nation nation) const {
  return Find(Config().entriesByNation, nation);
}

std::optional<MusicData> MusicConfigWrapper::TryResolveMapMusicData(const std::string& mapVisualId) const {
  return Find(Config().entriesByMapVisual, mapVisualId);
}

const MusicConfig& MusicConfigWrapper::Config() const {
  // Static, because a reference to it is returned. It supplies the defaults, 20 s and 1 s among
  // them, and two empty maps.
  static const MusicConfig s_empty;
  return _config ? *_config : s_empty;
}

std::string MusicProtoConfigCache::PreloaderBankContainerAddress() {
  return kPreloaderContainer.Read([this](const auto& address) { return IsKnownAddress(address); });
}

std::string MusicProtoConfigCache::MusicConfigAddress() {
  return kMusicConfig.Read([this](const auto& address) { return IsKnownAddress(address); });
}

std::string MusicProtoConfigCache::PreloaderEventReference() { return kPreloaderEvent.Read(&Sound::Exists); }

void MusicProtoConfigCache::CacheData() {
  const auto config = _getConfig();
  // OrEmpty lets a missing common part be asked for its musicConfig. On this way out the addresses
  // cached earlier stay as they are.
  if (!config || !config->common.OrEmpty().musicConfig)
    return LoggerOf<MusicProtoConfigCache>().Warning("MusicConfig is null, nothing to cache");
  const auto& music = *config->common->musicConfig;
  // Nothing is checked on writing. An address that the assets don't have is rejected when it is
  // read.
  PlayerPrefs::SetString(kMusicConfig.key, music.musicConfigAddress);
  PlayerPrefs::SetString(kPreloaderContainer.key, music.preloaderContainerAddress);
  PlayerPrefs::SetString(kPreloaderEvent.key, music.preloaderEventAddress);
}

bool MusicProtoConfigCache::IsKnownAddress(const std::string& address) const {
  return std::ranges::count(_assetProvider->GetAllKeys(), address) > 0;
}

}  // namespace game
