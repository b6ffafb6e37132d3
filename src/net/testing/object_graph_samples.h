// Records like those that players exchange, for tests.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "net/relay/object_graph.h"

namespace game::samples {

// Each record lists its members to a Fields in Visit, each under its own name string. Write and
// Read pass a record's address with the FieldTypeOf its type to the object graph functions, so
// both directions go by the same description. SampleProfile fills one record with values at the
// edges of what the format has to carry.
enum class Signal : std::uint8_t { None, Attack, NeedHelp, Attention };
enum class Nation : std::int32_t { NoNation, Germany, Ussr, Usa };  // NOLINT: as wide as messages have it

struct Point {
  float x = 0;
  float y = 0;
  void Visit(Fields& fields) {
    fields("_x", x);
    fields("_y", y);
  }
};

struct SignalData {
  Signal type = Signal::None;
  Point position;
  void Visit(Fields& fields) {
    fields("signalType", type);
    fields("position", position);
  }
};

struct Skill {
  int idHash = 0;
  std::vector<Point> effects;
  void Visit(Fields& fields) {
    fields("IdHash", idHash);
    fields("Effects", effects);
  }
};

struct PlayerProfile {
  std::string id;
  // An absent value and an empty one are different states, here and in the lists below, and both
  // have to survive a round trip.
  std::optional<std::string> country;
  Nation nation = Nation::NoNation;
  std::optional<std::vector<std::optional<std::string>>> cards;
  std::optional<std::vector<int>> levels;
  std::vector<std::optional<std::vector<Skill>>> skills;
  std::int64_t subscriptionEnd = 0;
  bool isPrivate = false;
  void Visit(Fields& fields) {
    fields("id", id);
    fields("country", country);
    fields("nation", nation);
    fields("cards", cards);
    // The name given here is apart from the member's: levels goes as cardLevels, so a member can
    // be renamed as long as its string stays.
    fields("cardLevels", levels);
    fields("cardSkills", skills);
    fields("subscriptionEndTimeMilli", subscriptionEnd);
    fields("subscriptionPrivateStatus", isPrivate);
  }
};

template <class T>
std::string Write(const T& record) {
  return WriteObjectGraph(&record, FieldTypeOf<T>());
}

template <class T>
T Read(std::string_view bytes) {
  // The record is filled in place, so T must have a default constructor.
  T record;
  ReadObjectGraph(bytes, &record, FieldTypeOf<T>());
  return record;
}

inline PlayerProfile SampleProfile() {
  // 200 characters are more than a signed byte can count, a null card stands beside an empty one,
  // -2 and the lowest 64-bit value test the sign, and the last skill has no effects.
  return {.id = std::string(200, 'i'),
          .country = "de",
          .nation = Nation::Usa,
          .cards = {{"tank", std::nullopt, ""}},
          .levels = {{1, -2}},
          .skills = {std::nullopt, {{}}, {{Skill{7, {{1, 2}, {3, 4}}}, Skill{8, {}}}}},
          .subscriptionEnd = std::numeric_limits<std::int64_t>::min(),
          .isPrivate = true};
}

}  // namespace game::samples
