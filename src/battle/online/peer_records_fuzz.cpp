// Whatever a peer publishes of himself or sends into the battle, it is refused, or can be read without harm.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <string_view>

#include "battle/content/room_player_profile.h"
#include "battle/content/runtime_player_data_container.h"
#include "net/relay/object_graph.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/bit_stream.h"
#include "protomodel/all_messages.h"
#include "protomodel/runtime/json.h"

namespace game {
namespace {

using battle::RoomPlayerProfile;
using simulation::RuntimePlayer;

// A small world with one card, one skill and two levels, just enough for SampleProfile to be
// possible. It is parsed once, on first use.
const protomodel::config::Config& Config() {
  static const auto s_config = protomodel::FromJson<protomodel::config::Config>(R"({
      "common": {"maxMasteryLevel": 3},
      "cards": {"tank": {"id": "tank", "nation": "USA"}}, "deckSettings": {"maxCards": 2},
      "cardsSettings": {"byRarity": {"0": {"maxLevel": 2, "subLevels": 1, "modifierByLevel": {"1": 1, "2": 2},
                                           "modifierBySubLevel": {"0": 1, "1": 1, "2": 1}}}},
      "skillCollection": {
          "skills": {"haste": {"id": "haste", "contentGroupId": "all", "bonusId": "speed", "triggerId": "AfterSpawn"}},
          "contentGroups": {"all": {"units": ["tank"]}},
          "bonuses": {"speed": {"durationSec": 5, "effectsByStatType": {"MaxSpeed": {"statType": "MaxSpeed",
              "modifiersByRarity": {"0": {"modifierByLevelThousandths": {"1": 500}}}}}}}}})");
  return s_config;
}

RoomPlayerProfile SampleProfile() {
  RoomPlayerProfile profile;
  profile.id = profile.name = "anna";
  profile.nation = protomodel::cards::Nation::USA;
  // One half is the 500 thousandths that the config gives the skill at level 1. Duration and
  // trigger below match the config too; a change on one side needs the same on the other.
  const simulation::Effect half{.value = lockstep::FP(1) / 2, .type = simulation::EffectType::MaxSpeed};
  profile.AddCard({"tank", 1, 1, 0}, "", {{IdHash("haste"), 5, simulation::CardSkillTriggerType::AfterSpawn, {half}}});
  profile.AddBuildingCard("tank", 1, 0);
  if (!profile.IsPossible(Config())) std::abort();  // Few changes of one that is refused would get far.
  return profile;
}

// A profile may be refused by an exception while it is read or by IsPossible afterwards. One that
// passes both must yield modifiers within the config's bounds.
void ReadProfile(std::string_view bytes) {
  RoomPlayerProfile profile;
  ReadObjectGraph(bytes, &profile, FieldTypeOf<RoomPlayerProfile>());
  if (!profile.IsPossible(Config())) return;
  // The highest modifier by level in the config is 2, and those by sublevel are 1, so no health
  // beyond 2 is accepted here.
  for (const auto& modifiers : battle::RuntimePlayerDataContainer::GetDeckModifiers(profile, Config()))
    if (modifiers.health > 2) std::abort();
}

// Reads, writes, reads and writes again. The two written forms must agree; the input itself is no
// measure.
void ReadRecord(std::string_view bytes) {
  RuntimePlayer record;
  lockstep::FromBytes(std::span(reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()), record);
  const auto written = lockstep::ToBytes(record);  // Padding after the last field may differ.
  RuntimePlayer again;
  lockstep::FromBytes(written, again);
  if (lockstep::ToBytes(again) != written) std::abort();
}

}  // namespace
}  // namespace game

// The first byte picks the reader: 'p' means a profile, anything else a record. A FormatException
// is a proper refusal and ends the run quietly; any other exception escapes and is reported as a
// crash.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  // `front()` needs at least one byte.
  if (bytes.empty()) return 0;
  try {
    (bytes.front() == 'p' ? game::ReadProfile : game::ReadRecord)(bytes.substr(1));
  } catch (const game::FormatException&) {
  }
  return 0;
}

// libFuzzer supplies this, its usual mutation, but it has to be declared by hand.
extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

// Begins with sound records, so that the changes reach every part of the readers.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize,
                                               unsigned seed) {
  // An input of two bytes or more is changed in the usual way. A shorter one holds at most the
  // letter of the reader, and is replaced by a sample.
  if (size > 1) return LLVMFuzzerMutate(data, size, maxSize);
  std::string sample;
  // The seed's parity picks the kind, so that both readers get samples. The letter in front must
  // fit the choice in LLVMFuzzerTestOneInput.
  if (seed % 2 == 0) {
    const auto profile = game::SampleProfile();
    sample = "p" + game::WriteObjectGraph(&profile, game::FieldTypeOf<game::battle::RoomPlayerProfile>());
  } else {
    game::simulation::RuntimePlayer record;
    record.id = record.name = "anna";
    // One empty card, so that changes also reach the fields of a list's element.
    record.cards.emplace_back();
    const auto bytes = game::lockstep::ToBytes(record);
    sample = "r" + std::string(bytes.begin(), bytes.end());
  }
  std::ranges::copy(sample, data);
  return sample.size();
}
