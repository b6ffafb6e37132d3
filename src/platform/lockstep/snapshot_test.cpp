/*
 * Carries a frame of tick 20 through its packed form, then offers damaged copies of it for
 * loading. Both tests read from _frame and load into _restored, which starts at tick 0, so its
 * number tells whether a load took effect.
 */
#include "platform/lockstep/snapshot.h"

#include <gmock/gmock.h>

#include "platform/testing/test_game.h"

namespace game::lockstep {
namespace {

using Bytes = std::vector<std::uint8_t>;

class SnapshotTest : public ::testing::Test {
 protected:
  SnapshotTest() {
    while (_frame.Number() < 20) _simulation.Advance(_frame);
  }
  static Bytes Packed(const Bytes& blocks) {
    Bytes packed;
    detail::Gzip(blocks, packed);
    return packed;
  }

  // Must stay ahead of the frames, which are built from it.
  Simulation _simulation{std::make_shared<test::TestRules>(), test::StartWith(1)};
  Frame _frame{_simulation};
  Frame _restored{_simulation};
};

TEST_F(SnapshotTest, IsSmallAndComesBackFromBehindWhatABufferHolds) {
  Bytes buffer{1, 2, 3};
  const auto snapshot = _frame.Serialize(SerializeMode::FieldWise, buffer);
  EXPECT_EQ(snapshot.data(), buffer.data() + 3);
  // The new bytes go behind the three that were there, and begin with the two that mark gzip data.
  EXPECT_THAT(std::span(buffer).first(5), ::testing::ElementsAre(1, 2, 3, 0x1F, 0x8B));
  EXPECT_LT(snapshot.size(), _simulation.Save(_frame).size() / 2);
  _restored.Deserialize(snapshot);
  EXPECT_EQ(_restored.Number(), 20);
  EXPECT_EQ(_restored.CalculateChecksum(), _frame.CalculateChecksum());
}

TEST_F(SnapshotTest, DamageIsRefused) {
  const auto whole = _frame.Serialize(SerializeMode::Raw);
  const auto changed = [](Bytes bytes, std::size_t at) {
    bytes[at] ^= 0x40;
    return bytes;
  };
  auto twice = whole;
  twice.insert(twice.end(), whole.begin(), whole.end());
  const std::pair<const char*, Bytes> cases[] = {
      {"nothing", {}},
      {"cut", Bytes(whole.begin(), whole.end() - 9)},
      {"twice", twice},
      {"a changed byte", changed(whole, whole.size() / 2)},
      {"not packed", _simulation.Save(_frame)},
      {"too large once unpacked", Packed(Bytes(21 << 20))},
  };
  for (const auto& [name, bytes] : cases) EXPECT_THROW(_restored.Deserialize(bytes), FormatException) << name;

  // Lengths, numbers and the offsets at the head of the memory, which would be followed.
  const auto blocks = _simulation.Save(_frame);
  // These go in without gzip, whose own checksum would notice the flipped bit first.
  for (std::size_t at = 0; at < 400; ++at)
    EXPECT_THROW(_simulation.Load(_restored, changed(blocks, at)), FormatException) << "byte " << at;
  // Packed again after the change, so that gzip finds nothing wrong and the frame's own checksum
  // has to notice.
  EXPECT_THAT([&] { _restored.Deserialize(Packed(changed(blocks, blocks.size() / 2))); },
              ::testing::ThrowsMessage<FormatException>(
                  ::testing::HasSubstr("Checksum of deserialized frame does not match checksum in the source data")));
  EXPECT_EQ(_restored.Number(), 0) << "nothing of it was taken";
}

}  // namespace
}  // namespace game::lockstep
