// The battle profile of a participant, by the ids of the meta-game. Players of a room exchange the record, so its
// fields are listed in the order that all of them share.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "protomodel/cards/common.proto.h"
#include "simulation/model/runtime_player.h"

namespace protomodel::config {
struct Config;
}
namespace protomodel::player {
struct Profile;
}
namespace game {
class IFeatureFlags;
}

namespace game::battle {

struct RoomPlayerProfile {
  static constexpr std::int64_t kNoSubscription = std::numeric_limits<std::int64_t>::min();

  struct CardData {
    std::string Id;
    std::int32_t Level = 0;
    std::int32_t SubLevel = 0;
    std::int32_t MasteryLevel = 0;
  };

  std::string id;
  std::string name;
  std::string country;
  std::int32_t rating = 0;  // of the selected nation
  protomodel::cards::Nation nation{};

  // The selected deck. The five lists after the first run parallel to it.
  std::vector<std::string> cards;
  std::vector<std::string> skins;
  std::vector<std::int32_t> cardLevels;
  std::vector<std::int32_t> cardSubLevels;
  std::vector<std::int32_t> cardMasteryLevels;
  std::vector<std::vector<simulation::CardSkillDto>> cardSkills;

  std::string iconId;
  std::string frameId;
  std::string generalId;
  std::int32_t generalLevel = 0;
  std::int32_t buildingsLevel = 0;  // the level of the selected nation
  std::uint8_t teamIdx = 0;         // 1 or 2; 0 until the launch has decided
  std::int64_t subscriptionEndTimeMilli = kNoSubscription;
  bool subscriptionPrivateStatus = false;
  std::int32_t winStreak = 0;

  std::vector<std::string> buildingCards;
  std::vector<std::int32_t> buildingCardLevels;
  std::vector<std::int32_t> buildingCardSubLevels;

  // Scripted battles set these in place of the nation's.
  lockstep::AssetRef<simulation::ConstructionData> constructionData;
  lockstep::AssetRef<simulation::RecruiterConfig> recruiterConfig;

  // Sets all but the team and the last two. Raises an error for a deck that names what the inventory lacks.
  void Fill(const protomodel::player::Profile& profile, const protomodel::config::Config& config,
            IFeatureFlags* featureFlags);
  // Both keep the parallel lists in step.
  void AddCard(CardData card, std::string skin = {}, std::vector<simulation::CardSkillDto> skills = {});
  void AddBuildingCard(std::string cardId, std::int32_t level, std::int32_t subLevel);
  void ClearCards();
  void ClearBuildingCards();

  std::optional<CardData> TryGetCardData(std::string_view cardId) const;
  // As the player with that profile sees it: his own counts even where he hides it.
  bool SubscriptionActive(const protomodel::player::Profile& viewer, std::int64_t nowMilli) const;
  // Whether the parallel lists are as long as their decks.
  bool IsConsistent() const;
  // Whether some player could have this profile: its texts are texts of a sane length, and the configuration knows its
  // cards, levels and skills. A record from another device must be asked first.
  bool IsPossible(const protomodel::config::Config& config) const;

  void Visit(Fields& fields);
};

using IBattleProfileData = RoomPlayerProfile;

}  // namespace game::battle
