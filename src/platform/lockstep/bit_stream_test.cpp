/*
 * Holds the format to exact bytes, then sends commands through CommandTypes. The first test writes
 * single values by way of One and compares them with what peers expect. The other two share
 * Sample: one reads it back whole, the other cuts, lengthens and garbles its bytes.
 */
#include "platform/lockstep/bit_stream.h"

#include <gmock/gmock.h>

#include "platform/lockstep/asset.h"
#include "platform/lockstep/command.h"
#include "platform/lockstep/math/random.h"
#include "platform/lockstep/math/vectors.h"
#include "platform/lockstep/values.h"

namespace game::lockstep {
namespace {

using ::testing::ElementsAre;
using Bytes = std::vector<std::uint8_t>;

struct Card {
  std::int32_t level = 0;
  std::vector<FP> effects;
  void Visit(Fields& fields) {
    fields("level", level);
    fields("effects", effects);
  }
};

// Fast is 5 rather than 1, so that the test tells the value of an enum from its place.
enum class Kind : std::uint8_t { None, Fast = 5 };

// The order in Visit, not that of the members, is the order on the wire.
struct Everything : Command {
  bool flag = false;
  Kind kind = Kind::None;
  std::string text;
  std::optional<std::string> name;
  std::optional<Bytes> bytes;
  FPVector3 place;
  EntityRef entity;
  PlayerRef player;
  AssetRef<Asset> asset;
  std::vector<Card> cards;
  void Visit(Fields& fields) override {
    fields("flag", flag);
    fields("kind", kind);
    fields("text", text);
    fields("name", name);
    fields("bytes", bytes);
    fields("place", place);
    fields("entity", entity);
    fields("player", player);
    fields("asset", asset);
    fields("cards", cards);
  }
};

template <class T>
struct One {
  T value{};
  void Visit(Fields& fields) { fields("value", value); }
};

// The wrapper adds nothing to the bytes, since a record is just its fields in a row.
template <class T>
Bytes Written(T value) {
  return ToBytes(One<T>{std::move(value)});
}

TEST(BitStreamTest, WritesAsPeersExpect) {
  EXPECT_THAT(Written(true), ElementsAre(1));
  EXPECT_THAT(Written(Kind::Fast), ElementsAre(5));
  EXPECT_THAT(Written(0x01020304), ElementsAre(4, 3, 2, 1));
  // The number goes as 64 bits in units of 1/65536: -0.5 is -32768, or 0xFFFFFFFFFFFF8000, lowest
  // byte first.
  EXPECT_THAT(Written(-0.5_fp), ElementsAre(0, 0x80, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF));
  EXPECT_THAT(Written(EntityRef{2, 3}), ElementsAre(2, 0, 0, 0, 3, 0, 0, 0));
  // A text begins with a bit for "absent", an array of bytes with one for "present"; 16 bits of length follow.
  EXPECT_THAT(Written(std::string("é")), ElementsAre(2 << 1, 0, 0x86, 0x53, 0x01));
  EXPECT_THAT(Written(std::optional<std::string>()), ElementsAre(1));
  EXPECT_THAT(Written(std::optional<Bytes>()), ElementsAre(0));
  EXPECT_THAT(Written(Bytes()), ElementsAre(1, 0, 0));
  EXPECT_THAT(Written(std::vector<Card>()), ElementsAre(0, 0, 0, 0));
  // The length fits into 16 bits, but the bytes exceed the 8192 of the stream.
  EXPECT_THROW(Written(std::string(9000, 'x')), InvalidOperationException);
}

// The name stays unset and the second card has no effects, so that absent and empty values travel
// too.
Everything Sample() {
  Everything sample;
  sample.flag = true;
  sample.text = "текст";
  sample.bytes = Bytes{7, 8};
  sample.place = {1, -2.5_fp, 3};
  sample.entity = {5, 1};
  sample.player = PlayerRef(1);
  sample.asset = AssetRef<Asset>::Parse("Units/Rifleman");
  sample.cards = {{3, {1, 2}}, {4, {}}};
  return sample;
}

TEST(CommandTest, ComesBackAsItWasSent) {
  CommandTypes types;
  types.Add<Command, Everything>();
  const auto bytes = types.Write(Sample());
  const auto read = types.Read(bytes);
  ASSERT_TRUE(read);
  // Comparing the bytes covers all fields at once.
  EXPECT_EQ(types.Write(*read), bytes);
  EXPECT_EQ(dynamic_cast<Everything&>(*read).cards[0].effects[1], 2);
}

// Whatever a peer sends: a command, or none; never an error or an endless list.
TEST(CommandTest, RefusesWhatIsNoCommand) {
  CommandTypes types;
  types.Add<Command, Everything>();
  const auto good = types.Write(Sample());
  // Even the longest cut must fail, because the last byte holds at least one used bit.
  for (std::size_t size = 0; size < good.size(); ++size)
    EXPECT_FALSE(types.Read({good.data(), size})) << "cut after " << size << " bytes";
  auto longer = good;
  // A whole byte too many can't pass as the spare bits of the last one.
  longer.push_back(0);
  EXPECT_FALSE(types.Read(longer));

  Random random(1);
  for (int i = 0; i < 20'000; ++i) {
    auto bytes = good;
    for (auto count = random.Next(1, 6); count > 0; --count) {
      // Next must stay below its second argument, as bytes.size() is no valid index.
      const auto at = static_cast<std::size_t>(random.Next(0, static_cast<std::int32_t>(bytes.size())));
      bytes[at] = static_cast<std::uint8_t>(random.Next(0, 256));
    }
    // Damaged bytes may still make a command. It must then be writable: an exception from either
    // call fails the test.
    if (const auto read = types.Read(bytes)) types.Write(*read);
  }
}

}  // namespace
}  // namespace game::lockstep
