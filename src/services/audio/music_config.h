// The configuration of the music, which says what plays where.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "protomodel/cards/common.proto.h"
#include "services/audio/audio_bank_loader.h"
#include "services/audio/audio_extensions.h"

namespace protomodel::config {
// Only named in this header, as the result of a function, so the large generated header is needed
// in the source file alone.
struct Config;
}

namespace game {

class IAssetProvider;

// Music players tell parameters apart by identity, not by value.
using AudioParamPtr = std::shared_ptr<const AudioParamRef>;

// The result of a look-up, as a copy whose paramRef still points to the configuration's own
// object. A null paramRef means that the event is played without a parameter.
struct MusicData {
  std::string eventRef;
  AudioParamPtr paramRef;
  AssetReference<AudioBankRefContainer> containerRef;  // only the music of maps has banks of its own
};

struct MapMusicConfigEntry {
  AssetReference<AudioBankRefContainer> AudioBankRefContainerRef;
  std::string EventRef;
  std::optional<AudioParamRef> ParamRef;

  void Visit(Fields& fields);
};

// The two lists and the three settings are what Visit reads. The two maps are derived from the
// lists by OnLoaded and are what the look-ups use, so a change to a list alone has no effect on
// them.
struct MusicConfig {
  struct NationEntry {
    // The member hides the type of the same name, which is why the type is written in full.
    protomodel::cards::Nation Nation{};
    std::string EventRef;
    std::optional<AudioParamRef> ParamRef;
    void Visit(Fields& fields);
  };
  struct MapEntry {
    std::string MapVisualId;
    MapMusicConfigEntry Config;
    void Visit(Fields& fields);
  };

  std::vector<NationEntry> nationEntries;
  std::vector<MapEntry> mapEntries;
  float MusicFightThemeCooldownSeconds = 20;
  // Zero or less makes MusicPlayer complete a fade in a single step.
  float MusicCrossFade = 1;
  bool AllowPlaybackCrossFadeForMaps = true;
  // Filled by OnLoaded, without the entries for NoNation or for an empty map id.
  std::map<protomodel::cards::Nation, MusicData> entriesByNation;
  std::map<std::string, MusicData> entriesByMapVisual;

  void Visit(Fields& fields);
  void OnLoaded();
};

// Until Initialize has ended the numbers have their defaults and the look-ups find nothing.
class IMusicConfig : public virtual Object {
 public:
  virtual float MusicFightThemeCooldownSeconds() const = 0;
  virtual float MusicCrossFade() const = 0;  // seconds
  virtual bool AllowPlaybackCrossFadeForMaps() const = 0;
  virtual Task<> Initialize() = 0;
  // Empty when the nation has no entry, so callers test the result before they play it.
  virtual std::optional<MusicData> TryResolveNationMusicData(protomodel::cards::Nation nation) const = 0;
  virtual std::optional<MusicData> TryResolveMapMusicData(const std::string& mapVisualId) const = 0;
};

// Music starts before the game's configuration has arrived, so each run uses the addresses that the last one cached.
class IMusicProtoConfigCache : public virtual Object {
 public:
  virtual std::string PreloaderBankContainerAddress() = 0;
  virtual std::string MusicConfigAddress() = 0;
  virtual std::string PreloaderEventReference() = 0;
  // Call it when the configuration has arrived. Without one it only logs a warning.
  virtual void CacheData() = 0;
};

class MusicConfigWrapper final : public Implements<IMusicConfig> {
 public:
  MusicConfigWrapper(std::shared_ptr<IAssetProvider> assetProvider, std::shared_ptr<IMusicProtoConfigCache> cache)
      : _assetProvider(std::move(assetProvider)), _cache(std::move(cache)) {}

  // The settings are looked up at each call and change from the defaults to the loaded values when
  // Initialize ends, so a value kept from before is out of date.
  float MusicFightThemeCooldownSeconds() const override { return Config().MusicFightThemeCooldownSeconds; }
  float MusicCrossFade() const override { return Config().MusicCrossFade; }
  bool AllowPlaybackCrossFadeForMaps() const override { return Config().AllowPlaybackCrossFadeForMaps; }
  Task<> Initialize() override;
  std::optional<MusicData> TryResolveNationMusicData(protomodel::cards::Nation nation) const override;
  std::optional<MusicData> TryResolveMapMusicData(const std::string& mapVisualId) const override;

 private:
  const MusicConfig& Config() const;

  const std::shared_ptr<IAssetProvider> _assetProvider;
  const std::shared_ptr<IMusicProtoConfigCache> _cache;
  // Null until Initialize has ended.
  Ref<MusicConfig> _config;
};

// Keeps no address in itself: each read goes to the player preferences and is checked anew.
class MusicProtoConfigCache final : public Implements<IMusicProtoConfigCache> {
 public:
  // The configuration is passed as a function because it may not exist yet when this object is
  // made. CacheData asks for it at each call.
  MusicProtoConfigCache(std::shared_ptr<IAssetProvider> assetProvider,
                        std::function<std::shared_ptr<protomodel::config::Config>()> getConfig)
      : _assetProvider(std::move(assetProvider)), _getConfig(std::move(getConfig)) {}

  std::string PreloaderBankContainerAddress() override;
  std::string MusicConfigAddress() override;
  std::string PreloaderEventReference() override;
  void CacheData() override;

 private:
  bool IsKnownAddress(const std::string& address) const;

  const std::shared_ptr<IAssetProvider> _assetProvider;
  const std::function<std::shared_ptr<protomodel::config::Config>()> _getConfig;
};

}  // namespace game
