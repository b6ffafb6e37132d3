/*
 * Builds the profile of a new account from a named JSON file in the content's players folder. The
 * constructor reads the file together with the chain of bases below it and keeps the merged
 * result, from which CreateProfile makes the profile. That starts from a plain new one, adds what
 * skipping the tutorial brings and the listed items, lays the file's own profile fields over the
 * result, and then derives what depends on them. An account that is some days old also gets its
 * login events.
 */
#include "backend/starting_player.h"

#include <nlohmann/json.hpp>
#include <vector>

#include "backend/catch_up.h"
#include "backend/rewards.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/in_game_events_ops.h"
#include "meta/rules/local_profile_manager.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/id_hash.h"
#include "platform/core/json_document.h"
#include "platform/core/text.h"
#include "platform/storage/files.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/leagues/league.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/mail/mail.proto.h"
#include "protomodel/player/profile.h"
#include "protomodel/runtime/json.h"
#include "protomodel/tutorial/tutorial.proto.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

// A field that the constructor is to read has to be listed here too, or Check refuses the file.
constexpr std::string_view kFields[] = {"base", "skipsTutorial", "items", "profile", "daysAgo", "sprintProgress"};

void Check(const Json& player) {
  for (const auto& [name, value] : player.items())
    if (std::ranges::find(kFields, name) == std::end(kFields))
      throw FormatException(Format("There is no field {0}.", name));
  // The result is dropped: this parse only brings out mistakes while Read can still name the file
  // they are in.
  if (player.contains("profile")) protomodel::FromJson<Profile>(player["profile"].dump());
}

std::vector<std::string> NamesIn(const std::filesystem::path& folder) {
  std::vector<std::string> names;
  std::error_code withoutFolder;
  // With the error code, a missing folder gives an empty list instead of an exception.
  for (const auto& file : std::filesystem::directory_iterator(folder, withoutFolder))
    if (file.path().extension() == ".json") names.push_back(file.path().stem());
  std::ranges::sort(names);
  return names;
}

// Reads a starting player on top of its base. `unread` are the names that may still be asked for.
Json Read(const std::filesystem::path& folder, const std::string& name, std::vector<std::string> unread) {
  // Each name is struck off when it is read, which ends a circle: if a builds on b and b on a, the
  // list shrinks from both to b to nothing, and the second a is refused. This is raised outside
  // the try, so a wrong base is reported with the file that names it.
  if (std::erase(unread, name) == 0) {
    const auto all = NamesIn(folder);
    throw FormatException(std::ranges::count(all, name) > 0
                              ? Format("The starting player {0} takes itself over.", name)
                              : Format("There is no starting player {0}. There are: {1}.", name, Join(all, ", ")));
  }
  const auto file = folder / (name + ".json");
  try {
    const auto own = ParseJson(ReadFile(file));
    Check(own);
    auto all = own.contains("base") ? Read(folder, own["base"], std::move(unread)) : Json::object();
    // The file wins over its base. Objects merge field by field, a null removes a field, and a
    // list such as items replaces the base's list whole.
    all.merge_patch(own);
    return all;
  } catch (const FormatException& error) {
    throw Exception(Format("There is a mistake in {0}: {1}", file.string(), error.Message()));
  } catch (const Json::exception& error) {
    throw Exception(Format("There is a mistake in {0}: {1}", file.string(), error.what()));
  }
}

// The profile of a local player lacks what only a backend gives: a tag, a mailbox, and a general in every deck.
Profile NewProfile(const Config& config) {
  auto profile = LocalProfileManager::CreateProfile(config);
  // The low 32 bits of the id's hash, as eight hex digits.
  profile.info->playerTag = Format("{0:X8}", static_cast<std::uint32_t>(IdHash(profile.Id())));
  profile.mailbox.Set();
  CompleteDecks(config, profile);
  // Portraits that every account begins with aren't marked as new.
  auto& looks = profile.customization.Set();
  for (auto* const collection : {&looks.avatars, &looks.frames})
    for (auto& [id, item] : collection->Set().items) item->isNew = false;
  return profile;
}

void SkipTutorial(const Config& config, Profile& profile) {
  const auto& skip = config.skipTutorial.OrEmpty();
  // The items come first, as the levels below are set only on cards that the inventory holds by
  // then.
  for (const auto& items : skip.items) Grant(items, config, profile);
  profile.SetCurrentRating(skip.rating);
  auto& game = *profile.gameInfo;
  game.battlesStarted = game.battlesWon = skip.battleCount;
  game.wonLastBattle = true;
  for (const auto& [id, level] : skip.cardLevels)
    if (auto* const card = profile.inventory->cards.Find(id)) (*card)->level = level;
  if (!skip.selectedDeck.empty()) profile.GetCurrentDeckCards() = skip.selectedDeck;
  profile.tutorialInfo->isTutorialSkipped = true;
  profile.tutorialInfo->completedBattles = skip.completedTutorialBattles;
  profile.clientInfo->completedTutorials = skip.completedOldTutorials;
  profile.eventsCollection.Set().completedDrawEvents = skip.completedDrawEvents;
}

// Fills in what follows from the rest, so that the data needn't say it.
void Complete(const Config& config, Profile& profile) {
  // The maximum comes first because the league is worked out from it. It is only ever raised: 900
  // with a current rating of 1200 becomes 1200, while 1500 stays.
  profile.ratingTotalMax = std::max(profile.ratingTotalMax, profile.RatingTotalCurrent());
  profile.highestLeague = profile.leagues.Set().highestLeague = config.GetLeagueIndex(profile.ratingTotalMax);
  for (auto& [id, parcel] : profile.mailbox.Set().new_) {
    parcel->id = id;
    parcel->timestamp = protomodel::DeviceNow();
  }
  // As his first start has left them.
  if (profile.gameInfo.OrEmpty().battlesStarted > 0)
    profile.clientInfo.Set().settings.Set().notificationsEnabled = true;
}

}  // namespace

StartingPlayer::StartingPlayer(const std::filesystem::path& content, const std::string& name) {
  if (name.empty()) return;
  const auto folder = content / "players";
  const auto data = Read(folder, name, NamesIn(folder));
  _skipsTutorial = data.value("skipsTutorial", false);
  _items = data.value("items", _items);
  _profile = data.value("profile", Json::object()).dump();
  _daysAgo = data.value("daysAgo", 0);
  _sprintProgress = data.value("sprintProgress", _sprintProgress);
}

Profile StartingPlayer::CreateProfile(const Config& config) const {
  // Made from the time _daysAgo days back, and kept in scope for all the steps that follow.
  const protomodel::StoppedClock then(protomodel::DeviceNow() - _daysAgo * protomodel::kDay);
  auto profile = NewProfile(config);
  if (_skipsTutorial) SkipTutorial(config, profile);
  BattlePassOps::Update(profile, config);  // The items may be points of the pass.
  for (const auto& items : _items) Grant(items, config, profile);

  auto fields = Json::parse(protomodel::ToJson(profile));
  // The file's fields go on after the items and win over them: where an item has brought a number
  // to 100 and the file says 50, it ends at 50. Complete has to follow, since the file may change
  // the rating.
  fields.merge_patch(Json::parse(_profile));
  profile = protomodel::FromJson<Profile>(fields.dump());
  Complete(config, profile);
  CatchUp(config, profile);

  // Clients start their events themselves. An older account has those of its first login.
  if (_daysAgo == 0) return profile;
  for (auto& event : InGameEventsOps::GenerateEvents(TriggerType::OnLogin, {}, profile, config)) {
    // Progress is looked up by event id; an entry for an event that wasn't generated has no
    // effect.
    if (const auto points = _sprintProgress.find(event.id); points != _sprintProgress.end())
      event.progress = points->second;
    profile.eventsCollection->activeEvents.emplace_back(std::move(event));
  }
  profile.info->previousSession = protomodel::DeviceNow();
  return profile;
}

}  // namespace game
