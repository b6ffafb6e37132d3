/*
 * Checks that records survive writing and reading, that the written bytes keep one fixed form, and
 * that the reader refuses streams that aren't the asked record. Many refusal cases take a sound
 * stream and change one spot, so that a failure points at one rule. The last test sends a record
 * through the registered session types.
 */
#include <gmock/gmock.h>

#include <functional>

#include "net/relay/session_custom_types.h"
#include "net/testing/object_graph_samples.h"
#include "platform/core/errors.h"

namespace game::samples {
namespace {

TEST(ObjectGraphTest, ReadsWhatItWrites) {
  EXPECT_TRUE(EqualFields(Read<PlayerProfile>(Write(SampleProfile())), SampleProfile()));
  const auto empty = Read<PlayerProfile>(Write(PlayerProfile{}));
  EXPECT_TRUE(EqualFields(empty, PlayerProfile{}));
  // Absence is looked at directly: an absent list must come back absent, not as a list without
  // elements.
  EXPECT_FALSE(empty.cards || empty.levels || empty.country);
}

// The bytes as [MS-NRBF] has them: builds that play together must agree on them.
TEST(ObjectGraphTest, KeepsItsForm) {
  using namespace std::string_literals;
  // One byte holds a length only below 128, as the format's top bit says that another byte
  // follows. The longest name here, game::samples::SignalData, has 25 characters.
  const auto name = [](const std::string& text) { return static_cast<char>(text.size()) + text; };
  const auto prefix = "game::samples::"s;
  const auto library = "\x02\0\0\0"s;
  const std::string expected = "\0\x01\0\0\0\xFF\xFF\xFF\xFF\x01\0\0\0\0\0\0\0"s + "\x0C"s + library + name("Game") +
                               "\x05\x01\0\0\0"s + name(prefix + "SignalData") + "\x02\0\0\0"s + name("signalType") +
                               name("position") + "\x04\x04"s + name(prefix + "Signal") + library +
                               name(prefix + "Point") + library + library +                                     //
                               "\x05\x03\0\0\0"s + name(prefix + "Signal") + "\x01\0\0\0"s + name("value__") +  //
                               "\0\x02"s + library + "\x02"s +                                                  //
                               "\x05\x04\0\0\0"s + name(prefix + "Point") + "\x02\0\0\0"s + name("_x") + name("_y") +
                               "\0\0\x0B\x0B"s + library + "\0\0\x80\x3F\0\0\0\xC0"s + "\x0B"s;
  EXPECT_EQ(Write(SignalData{Signal::NeedHelp, {1, -2}}), expected);
}

TEST(ObjectGraphTest, RefusesWhatIsNotTheRecord) {
  const auto signal = Write(SignalData{Signal::Attack, {1, 2}});
  const auto profile = Write(SampleProfile());
  // Changes the first match in a copy. A pattern that isn't there makes replace throw
  // std::out_of_range, not FormatException, so a case that no longer fits the sample fails instead
  // of passing unnoticed.
  const auto replaced = [](std::string text, std::string_view old, std::string_view with) {
    return text.replace(text.find(old), old.size(), with);
  };
  using namespace std::string_view_literals;
  // Each read waits in a function, so that it throws inside EXPECT_THROW below. Lengths carry
  // seven bits a byte, lowest first: C8 01 is 72 + 128 = 200, and FF FF FF FF 07 is 2147483647,
  // far more than the stream holds.
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"nothing", [] { Read<SignalData>(""); }},
      {"no stream", [] { Read<SignalData>("{\"signalType\":1}"); }},
      {"another record", [&] { Read<PlayerProfile>(signal); }},
      {"another class", [&] { Read<SignalData>(replaced(signal, "Point", "Paint")); }},
      {"another field", [&] { Read<SignalData>(replaced(signal, "_x", "_z")); }},
      {"unknown enumerator",
       [&] { Read<SignalData>(replaced(signal, "\x02\0\0\0\x01\x05"sv, "\x02\0\0\0\x04\x05"sv)); }},
      {"more behind it", [&] { Read<SignalData>(signal + "\x0B"); }},
      {"a null text", [&] { Read<PlayerProfile>(replaced(profile, "\x06\x03\0\0\0\xC8\x01"sv, "\x0A"sv)); }},
      {"a longer text", [&] { Read<PlayerProfile>(replaced(profile, "\xC8\x01ii"sv, "\xFF\xFF\xFF\xFF\x07"sv)); }},
      {"an endless length",
       [&] { Read<PlayerProfile>(replaced(profile, "\xC8\x01iiii"sv, "\xFF\xFF\xFF\xFF\xFF\xFF"sv)); }},
      {"a reference in a circle",
       [&] { Read<PlayerProfile>(replaced(profile, "\x09\x06\0\0\0"sv, "\x09\x01\0\0\0"sv)); }},
      {"a huge list",
       [&] {
         Read<PlayerProfile>(replaced(profile, "\x02\0\0\0\x08\x01\0\0\0"sv, "\xFF\xFF\xFF\x7F\x08\x01\0\0\0"sv));
       }},
      {"a huge stream", [] { Read<PlayerProfile>(Write(PlayerProfile{.id = std::string(300 << 10, 'i')})); }},
  };
  for (const auto& [what, read] : cases) EXPECT_THROW(read(), FormatException) << what;
  // Tries each proper prefix, the empty one included; only the whole stream is sound.
  for (std::size_t size = 0; size < profile.size(); ++size)
    EXPECT_THROW(Read<PlayerProfile>(std::string_view(profile).substr(0, size)), FormatException) << size;
}

TEST(SessionCustomTypesTest, AreFoundByTheRelay) {
  ContainerBuilder builder;
  RegisterSessionCustomType<PlayerProfile>(builder, 0);
  RegisterSessionCustomType<SignalData>(builder, 1);
  const auto types = builder.Build()->ResolveAll<ISessionCustomType>();
  // This one has to stop the test, as types[1] below would otherwise read past the end.
  ASSERT_EQ(types.size(), 2u);
  EXPECT_EQ(types[1]->TypeCode(), 1);
  EXPECT_EQ(types[1]->RecordType(), Type::Of<SignalData>());
  const SignalData sent{Signal::Attention, {3, 4}};
  // The pointer cast checks nothing at run time; it relies on the RecordType compared above.
  const auto received = std::static_pointer_cast<SignalData>(types[1]->Deserialize(types[1]->Serialize(&sent)));
  EXPECT_TRUE(EqualFields(*received, sent));
}

}  // namespace
}  // namespace game::samples
