/*
 * Passes the banks set in the scene to the loader and starts the first music, with services that
 * Construct has to resolve before a load is asked for.
 */
#include "startup/audio_initializer.h"

#include "platform/core/container.h"
#include "platform/scene/scenes.h"

namespace game {

void AudioInitializer::Construct(Resolver& services) {
  _bankLoader = services.Resolve<IAudioBankLoader>();
  _musicPlayer = services.Resolve<IMusicPlayer>();
  _assetProvider = services.Resolve<IAssetProvider>();
  _musicProtoConfigCache = services.Resolve<IMusicProtoConfigCache>();
}

void AudioInitializer::Visit(Fields& fields) {
  fields("_globalListener", _globalListener);
  fields("_masterBankContainer", _masterBankContainer);
  fields("_defaultBankContainer", _defaultBankContainer);
}

void AudioInitializer::SetDontDestroyGlobalListener() {
  Scenes::Keep(_globalListener);
  _globalListener->GetGameObject()->SetActive(true);
}

Task<> AudioInitializer::LoadMasterBanks() { return _bankLoader->LoadBanks(_masterBankContainer, {}); }

Task<> AudioInitializer::LoadAndRunPreloader() {
  const auto address = _musicProtoConfigCache->PreloaderBankContainerAddress();
  // The container is an asset itself and has to be there before its banks can be loaded, and the
  // music starts after both. Play isn't awaited, so this task doesn't last as long as the music.
  co_await _musicPlayer->LoadBanks(co_await _assetProvider->LoadAsync<AudioBankRefContainer>(address), {});
  _musicPlayer->Play(_musicProtoConfigCache->PreloaderEventReference()).Forget();
}

Task<> AudioInitializer::LoadDefaultContainer() { return _bankLoader->LoadBanks(_defaultBankContainer, {}); }

}  // namespace game
