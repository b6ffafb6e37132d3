#pragma once

#include <cstdint>
#include <string>

#include "platform/core/cancellation.h"
#include "platform/core/object.h"

namespace game {

class Item;

enum class MetaVoiceTarget : std::uint8_t { Offer, Info, NewWindow };

// Lets a unit speak on the screens that its look allows. The line fades out when the token is cancelled.
class IMetaVoicePlayer : public virtual Object {
 public:
  virtual void TryPlayVoice(const std::string& cardId, MetaVoiceTarget target, CancellationToken token) = 0;
  // Only shards and skins of units have a voice.
  void TryPlayVoice(const Item* reward, MetaVoiceTarget target, CancellationToken token);
};

class MetaVoicePlayer final : public Implements<IMetaVoicePlayer> {
 public:
  using IMetaVoicePlayer::TryPlayVoice;
  void TryPlayVoice(const std::string& cardId, MetaVoiceTarget target, CancellationToken token) override;
};

}  // namespace game
