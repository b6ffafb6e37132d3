/*
 * Turns the player's progress into SetAchievement calls on the controller it was given. Initialize
 * readies that controller first, then reports leagues and languages from the profile and listens
 * for later language changes; new leagues and finished battles come in through the other two
 * public methods. Nothing here remembers what was already reported, so the same achievement may be
 * set many times.
 */
#include "services/integrations/achievements_checker.h"

#include <algorithm>
#include <numeric>

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/settings/localization.proto.h"
#include "services/settings/language_extensions.h"

namespace game {
namespace {

// The order matters: the entry at position i is set once the player's league index is greater than
// i.
constexpr std::string_view kLeagueAchievementsSorted[] = {"CORPORAL_RANK",
                                                          "SERGEANT_RANK",
                                                          "SERGEANT_FIRST_CLASS_RANK",
                                                          "MASTER_SERGEANT_RANK",
                                                          "SECOND_LIEUTENANT_RANK",
                                                          "FIRST_LIEUTENANT_RANK",
                                                          "CAPTAIN_RANK",
                                                          "MAJOR_RANK",
                                                          "LIEUTENANT_COLONEL_RANK",
                                                          "COLONEL_RANK",
                                                          "BRIGADIER_GENERAL_RANK",
                                                          "MAJOR_GENERAL_RANK",
                                                          "LIEUTENANT_GENERAL_RANK",
                                                          "GENERAL_RANK",
                                                          "FIELD_MARSHAL_RANK"};
constexpr float kLevelOfUnitsDeltaForChallenge = 2.5f;

// Without cards it is not a number, which fails every comparison.
float Average(const AchievementsChecker::CardLevels& levels) {
  if (levels.empty()) return std::numeric_limits<float>::quiet_NaN();
  return static_cast<float>(std::reduce(levels.begin(), levels.end())) / static_cast<float>(levels.size());
}

}  // namespace

void AchievementsChecker::Initialize() {
  _controller->Initialize();
  OnNewLeagueCollected();
  Localisation::LanguageChanges().Subscribe(this, &AchievementsChecker::TryToAddCurrentLanguageAsUsed);
  TryToAddCurrentLanguageAsUsed();
}

void AchievementsChecker::OnNewLeagueCollected() {
  const int league = MetaServer::Profile()->LeagueIdx(*MetaServer::Config());
  // Every league below the index is set again, which catches up on any that were missed. An index
  // of 3 sets the first three names, 0 sets none, and the second condition stops an index beyond
  // the list.
  for (int i = 0; i < league && i < std::ssize(kLeagueAchievementsSorted); ++i)
    _controller->SetAchievement(kLeagueAchievementsSorted[i]);
}

void AchievementsChecker::OnGameOver(bool hasWon, const CardLevels& player, const std::vector<CardLevels>& enemies) {
  _controller->SetAchievement("FIRST_BATTLE");
  if (!hasWon) return;
  float strongest = 0;
  // An enemy without cards averages to NaN, and std::max then keeps its first argument, so the
  // order of the two arguments matters.
  for (const auto& enemy : enemies) strongest = std::max(strongest, Average(enemy));
  LoggerOf<AchievementsChecker>().Information("Player's avg card level: {0}, Enemy's avg card level: {1}",
                                              Average(player), strongest);
  // Averages of 6 and 4 pass, since 6 is at most 6.5, while 7 against 4 does not. A player without
  // cards never passes.
  if (Average(player) <= strongest + kLevelOfUnitsDeltaForChallenge) _controller->SetAchievement("CHALLENGE");
}

void AchievementsChecker::TryToAddCurrentLanguageAsUsed() {
  const auto language = LanguageExtensions::GetLanguageEnumByName(Localisation::Language());
  // Reads the profile anew at each call, so the size check below does not work on a list taken
  // before the language was added.
  const auto used = [] {
    return MetaServer::Profile()->clientInfo.OrEmpty().achievementsProgress.OrEmpty().usedLanguages;
  };
  // Duplicates must stay out, because the length of this list is what counts below.
  if (std::ranges::count(used(), language) == 0)
    MetaServer::ModifyClientInfo(
        [&](auto& clientInfo) { clientInfo.achievementsProgress.Set().usedLanguages.push_back(language); });
  // A configuration that lists no languages gives 0, and the number of languages in the
  // localisation is used instead.
  const auto offered = MetaServer::Config()->availableLocalizationConfig.OrEmpty().languageCode.size();
  if (used().size() >= (offered > 0 ? offered : Localisation::Languages().size()))
    _controller->SetAchievement("SECRET_MULTILINGUAL");
}

}  // namespace game
