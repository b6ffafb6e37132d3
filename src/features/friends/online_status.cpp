/*
 * Turns a player's status into one translated line, and decides whether a profile is shown as
 * subscribed. A status without a text of its own falls back on how long ago the profile was
 * modified. Both functions read the synchronized clock at the moment of the call, so the same
 * profile can give another answer later.
 */
#include "features/friends/online_status.h"

#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/clock.h"
#include "protomodel/player/profile.h"
#include "ui/visual/visual_config.h"

namespace game::friends {

std::string GetOnlineStatusText(protomodel::player::PlayerStatus status, const protomodel::player::IProfile& profile) {
  using enum protomodel::player::PlayerStatus;
  const auto& look = VisualConfigProvider::SocialVisualConfig();
  const auto inMatch = [&](const std::string& mode) { return TranslateWith(look.statusInMatch, Translate(mode)); };
  switch (status) {
    case Online:
    case Busy: return Translate(look.statusOnline);
    case Play_1x1: return inMatch(look.mode1v1Locale);
    case Play_2x2: return inMatch(look.mode2v2Locale);
    case Play_Training: return inMatch(look.modeTrainingLocale);
    case InHub: return Translate(look.statusInTeam);
    case Searching: return Translate(look.statusSearch);
    default: break;
  }
  // The comparison is strict: with a limit of 24 hours, a profile modified 23 hours ago is
  // recently offline, and one modified exactly 24 hours ago is offline.
  const auto away = std::chrono::milliseconds(protomodel::SynchronizedNow() - profile.Modified());
  const bool isRecent = away < std::chrono::hours(look.recentlyOfflineUntilHours);
  return Translate(isRecent ? look.statusRecentlyOffline : look.statusOffline);
}

bool ShowsSubscription(const protomodel::player::IProfile& profile) {
  // The second argument is true for everyone but the player himself.
  return profile.GetSubscriptionStatus(protomodel::SynchronizedNow(), profile.Id() != MetaServer::Profile()->Id());
}

}  // namespace game::friends
