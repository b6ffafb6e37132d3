// The messages that the rules of the meta-game name in their headers.
//
// A rule reads the configuration that it is given and changes the profile that it is given, in place. It keeps no
// state and never talks to the backend, so the stand-in backend plays by the same rules. What is missing from either
// message is logged and answered with a neutral result.
#pragma once

#include <cstdint>

namespace protomodel::cards {
enum class CardType : std::int32_t;
enum class Nation : std::int32_t;
enum class Rarity : std::int32_t;
struct Deck;
struct DeckSet;
struct General;
struct GeneralCardConfig;
struct GeneralsSettings;
}  // namespace protomodel::cards
namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct GameInfo;
struct Info;
struct Profile;
}  // namespace protomodel::player
namespace protomodel::quest {
enum class NeedType : std::int32_t;
struct DailyQuestConfig;
struct DailyQuestsSession;
struct NeedConfig;
struct QuestConfig;
struct QuestProgression;
struct QuestStepProgression;
struct WeeklyQuestConfig;
}  // namespace protomodel::quest
namespace protomodel::requests {
enum class BattleMode : std::int32_t;
struct MatchState;
struct MatchStatistics;
}  // namespace protomodel::requests

namespace game {

using protomodel::config::Config;
using protomodel::player::Profile;

}  // namespace game
