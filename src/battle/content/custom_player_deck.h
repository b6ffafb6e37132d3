// A deck that a scripted battle gives to a player or a bot in place of his own.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace game {
class Fields;
}

namespace game::battle {

struct RoomPlayerProfile;

struct CustomPlayerDeck {
  struct CustomCard {
    std::string Id;
    std::int32_t Level = 0;
    std::int32_t SubLevel = 0;
    std::int32_t Mastery = 0;
    void Visit(Fields& fields);
  };
  struct CustomGeneral {
    std::string Id;
    std::int32_t Level = 0;
    void Visit(Fields& fields);
  };
  struct CustomBuilding {
    std::string Id;
    std::int32_t Level = 0;
    std::int32_t SubLevel = 0;
    void Visit(Fields& fields);
  };

  std::vector<CustomCard> Cards;
  CustomGeneral General;
  std::vector<CustomBuilding> Buildings;

  // Each of the three replaces the profile's own, unless it is empty.
  void ApplyToProfile(RoomPlayerProfile& profile) const;
  void Visit(Fields& fields);
};

}  // namespace game::battle
