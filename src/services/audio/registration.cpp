/*
 * Registers each audio service as a single shared instance under its interface, so that the
 * players work with the same bank loader and configuration.
 */
#include "services/audio/registration.h"

#include "framework/assets/asset_provider.h"
#include "platform/core/container.h"
#include "services/audio/battle_music_player.h"

namespace game {

void RegisterAudio(ContainerBuilder& builder) {
  builder.Register<MusicProtoConfigCache>(Lifetime::Singleton).As<IMusicProtoConfigCache>();
  builder.Register<MusicConfigWrapper>(Lifetime::Singleton).As<IMusicConfig>();
  builder.Register<AddressedAudioBankLoader>(Lifetime::Singleton).As<IAudioBankLoader>();
  builder.Register<MusicPlayer>(Lifetime::Singleton).As<IMusicPlayer>();
  // Eager, so it exists without anyone asking for it.
  builder.Register<BattleMusicPlayer>(Lifetime::Singleton).As<IBattleMusicPlayer>().Eager();
}

}  // namespace game
