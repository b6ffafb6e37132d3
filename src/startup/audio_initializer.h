#pragma once

#include <memory>

#include "framework/assets/asset_provider.h"
#include "platform/audio/sound.h"
#include "services/audio/music_player.h"

namespace game {

class Resolver;

// Gets the sounds ready while the client starts. Stands in the first scene.
class AudioInitializer final : public Component {
 public:
  void Construct(Resolver& services);

  void SetDontDestroyGlobalListener();
  Task<> LoadMasterBanks();
  Task<> LoadAndRunPreloader();  // the music that plays until the game is there
  Task<> LoadDefaultContainer();

  void Visit(Fields& fields) override;

 private:
  Ref<SoundListener> _globalListener;
  Ref<AudioBankRefContainer> _masterBankContainer;
  Ref<AudioBankRefContainer> _defaultBankContainer;
  std::shared_ptr<IAudioBankLoader> _bankLoader;
  std::shared_ptr<IMusicPlayer> _musicPlayer;
  std::shared_ptr<IAssetProvider> _assetProvider;
  std::shared_ptr<IMusicProtoConfigCache> _musicProtoConfigCache;
};

}  // namespace game
