/*
 * Plays a unit's voice line if its look allows one on the given screen. A reward is first reduced
 * to a card id, the look for that id supplies the permission and the sound, and the line then runs
 * on its own until it ends or the token is cancelled.
 */
#include "ui/items/meta_voice_player.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

// Owns the sound and the token by value, since the caller returns while the line is still playing.
Task<> Speak(Sound line, CancellationToken token) {
  line.Play();
  co_await WaitUntil([&] { return token.IsCancelled() || !line.IsPlaying(); });
  line.Stop();
}

}  // namespace

void IMetaVoicePlayer::TryPlayVoice(const Item* reward, MetaVoiceTarget target, CancellationToken token) {
  if (reward && reward->As<CardShardItem>()) TryPlayVoice(reward->Id, target, token);
  if (reward && reward->As<UnitSkinItem>())
    TryPlayVoice(MetaServer::Config()->TryGetCardIdBySkinId(reward->Id).value_or(""), target, token);
}

void MetaVoicePlayer::TryPlayVoice(const std::string& cardId, MetaVoiceTarget target, CancellationToken token) {
  // An empty id ends quietly, whereas an id without a look is logged as an error.
  if (cardId.empty()) return;
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardId);
  if (!look) return LoggerOf<MetaVoicePlayer>().Error("Card is not unit. Don't play voice. Id: {0}", cardId);
  const auto& voice = look->MetaVoiceSettings;
  const bool isAllowed = target == MetaVoiceTarget::Offer  ? voice.RunInOffer
                         : target == MetaVoiceTarget::Info ? voice.RunInInfo
                                                           : voice.RunInNewWindow;
  if (isAllowed) Speak(Sound(voice.VoiceEventRef), std::move(token)).Forget();
}

}  // namespace game
