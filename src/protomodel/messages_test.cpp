/*
 * Tests the message runtime against the stock protobuf library and on its own. Messages of all
 * types go through bytes and JSON in both libraries, and malformed bytes must be refused by both.
 * Further tests pin down what the building blocks promise: equality and hashes, sharing and
 * copying of parts, texts, ordered maps, field visitors, and the text that messages and
 * enumerators show in logs.
 */
#include <gmock/gmock.h>
#include <google/protobuf/util/json_util.h>

#include <nlohmann/json.hpp>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "protomodel/all_messages.h"
#include "protomodel/runtime/json.h"
#include "protomodel/runtime/well_known.h"
#include "protomodel/testing/stock_messages.h"

namespace protomodel {
namespace {

// What the test needs of each type of message.
struct Calls {
  const MessageType& type;
  std::string (*copyThroughBytes)(std::string_view bytes);
  std::string (*copyThroughJson)(std::string_view bytes, std::string& json);
};

// Turns each message type into an entry of one common type, so that a plain loop can run over
// them. The lambdas capture nothing, which is what lets them become function pointers; M survives
// only inside them.
std::vector<Calls> AllMessages() {
  std::vector<Calls> all;
  VisitMessages([&]<class M>() {
    all.push_back({M::kType, [](std::string_view bytes) { return Serialize(M(Parse<M>(bytes))); },
                   [](std::string_view bytes, std::string& json) {
                     // The JSON in between is handed out too, for comparison with that of the
                     // stock library.
                     json = ToJson(Parse<M>(bytes));
                     return Serialize(FromJson<M>(json));
                   }});
  });
  return all;
}

// Every type of message with random content: the stock library reads what ours writes, and the other way round.
TEST(MessagesTest, AreThoseOfTheStockLibrary) {
  // The fixed seed gives the same sequence of random numbers in every run, so a failure can be
  // repeated.
  std::mt19937 random(1);
  for (const auto& [type, copyThroughBytes, copyThroughJson] : AllMessages()) {
    SCOPED_TRACE(type.name);
    for (int i = 0; i < 4; ++i) {
      const auto stock = NewStockMessage(type);
      Fill(*stock, random);
      const auto sorted = SortedBytes(*stock);
      // Sorted input must come back byte for byte, which also covers the order in which fields and
      // map entries are written.
      ASSERT_EQ(copyThroughBytes(sorted), sorted);

      const auto back = NewStockMessage(type);
      // This input isn't sorted, and stock serialization promises no order for map entries. The
      // result is therefore read back by the stock library and sorted before the comparison.
      ASSERT_TRUE(back->ParseFromString(copyThroughBytes(stock->SerializeAsString())));
      ASSERT_EQ(SortedBytes(*back), sorted);
    }

    const auto stock = NewStockMessage(type);
    Fill(*stock, random);
    std::string json;
    std::string stockJson;
    ASSERT_TRUE(google::protobuf::util::MessageToJsonString(*stock, &stockJson).ok());
    // JSON has no place for unknown fields, so the expected message is the stock library's own
    // trip through JSON, not the message it started from.
    const auto known = NewStockMessage(type);
    ASSERT_TRUE(google::protobuf::util::JsonStringToMessage(stockJson, known.get()).ok());
    ASSERT_EQ(copyThroughJson(SortedBytes(*stock), json), SortedBytes(*known));
    // Compared as parsed values, so spacing and the order of keys don't count.
    ASSERT_EQ(nlohmann::json::parse(json), nlohmann::json::parse(stockJson));
  }
}

TEST(MessagesTest, NumbersOfEveryLengthAreWrittenAsInTheStockLibrary) {
  for (int bits = 0; bits < 64; ++bits) {
    // Values on both sides of each power of two, where the written length can change: 7 bits give
    // 128, 127 and a number of 57 ones. With 0 bits they are 1, 0 and all ones, which is -1 once
    // signed.
    for (const auto value : {1ull << bits, (1ull << bits) - 1, ~0ull >> bits}) {
      rpc::PingMessage ping;
      ping.timestamp = static_cast<std::int64_t>(value);
      const auto stock = NewStockMessage(rpc::PingMessage::kType);
      // Fields are indexed in the order of declaration, so timestamp has to stay the first one of
      // its message.
      stock->GetReflection()->SetInt64(stock.get(), stock->GetDescriptor()->field(0), ping.timestamp);
      EXPECT_EQ(Serialize(ping), SortedBytes(*stock)) << value;
      EXPECT_EQ(Parse<rpc::PingMessage>(SortedBytes(*stock)).timestamp, ping.timestamp);
    }
  }
}

std::string Repeated(std::string_view text, int count) {
  std::string all;
  while (count-- > 0) all += text;
  return all;
}

TEST(MessagesTest, BrokenBytesAreErrors) {
  // The flag says whether the bytes are a valid profile. Texts with zero bytes need an explicit
  // length, since a plain literal would end at the first zero. The last two cases mark the limit
  // of nesting: 100 open groups are read, 101 are refused.
  const std::pair<std::string, bool> cases[] = {
      {"", true},
      {"\x0A\x02\x0A", false},                                                   // a part that ends too early
      {std::string("\x0A\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x01", 11), false},  // and one without end
      {"\x50" + Repeated("\xFF", 10) + "\x01", false},                           // a number of eleven bytes
      {std::string("\x00\x00", 2), false},                                       // field 0
      {"\x4A\x02\xC3\x28", false},                                               // not UTF-8
      {"\x4A\x04\xF0\x9F\x8E\x96", true},
      {"\x0C", false},  // the end of a group that didn't begin
      {Repeated("\xA3\x06", 100) + Repeated("\xA4\x06", 100), true},
      {Repeated("\xA3\x06", 101) + Repeated("\xA4\x06", 101), false},  // too deep
  };
  for (const auto& [bytes, isFine] : cases) {
    // Despite its name this is the label of a failure, with unprintable bytes escaped.
    const auto expected = ::testing::PrintToString(bytes);
    // The stock library judges the same bytes, which keeps the table itself honest.
    EXPECT_EQ(NewStockMessage(player::Profile::kType)->ParseFromString(bytes), isFine) << expected;
    // Valid bytes must also survive unchanged, even groups nested to the limit.
    if (isFine)
      EXPECT_EQ(Serialize(Parse<player::Profile>(bytes)), bytes) << expected;
    else
      EXPECT_THROW(Parse<player::Profile>(bytes), game::FormatException) << expected;
  }
}

// Four megabytes of empty parts would become more than a phone can spare, in the stock library too.
TEST(MessagesTest, DontSwellWithoutLimit) {
  std::string bytes;
  // Each part is just a tag and a length of zero, so two bytes of input cost a whole object in
  // memory. The braces append both characters; a literal would lose the zero.
  for (int i = 0; i < 2'000'000; ++i) bytes += {'\x0A', '\0'};
  EXPECT_THROW(Parse<events::InGameEventCollection>(bytes), game::FormatException);
}

TEST(MessagesTest, AreEqualByTheirFields) {
  const auto make = [](auto change) {
    player::Profile profile;
    profile.currencies[1] = 5;
    profile.currencies[2] = 6;
    // Sets the part but leaves its value at zero, so the case that clears it differs by presence
    // alone.
    profile.gameInfo.Set().priceOfPurchases = 0.0;
    change(profile);
    return profile;
  };
  const auto profile = make([](auto&) {});
  // Order of arrival in a map doesn't count, but the sign of a zero, the presence of a part and
  // unknown fields do.
  const std::pair<player::Profile, bool> cases[] = {
      {make([](auto&) {}), true},
      {make([](auto& other) {
         other.currencies.Clear();
         other.currencies[2] = 6;
         other.currencies[1] = 5;
       }),
       true},
      {make([](auto& other) { other.currencies[1] = 4; }), false},
      {make([](auto& other) { other.gameInfo->priceOfPurchases = -0.0; }), false},
      {make([](auto& other) { other.gameInfo.Clear(); }), false},
      {make([](auto& other) { other.unknownFields.Add("\x50\x01"); }), false},
  };
  for (const auto& [other, isEqual] : cases) {
    EXPECT_EQ(other == profile, isEqual) << ToJson(other);
    // Different hashes for different messages are no general promise; it is enough that these
    // fixed cases don't collide.
    EXPECT_EQ(std::hash<player::Profile>()(other) == std::hash<player::Profile>()(profile), isEqual);
  }
}

TEST(PartTest, IsCopiedWithItsMessageAndSharedByWhoeverHoldsIt) {
  config::Config config;
  EXPECT_FALSE(config.common);
  EXPECT_EQ(config.common.OrEmpty().tapMode, 0);
  // Reading through OrEmpty gives defaults, but the arrow on an unset part throws instead of
  // creating it.
  EXPECT_THROW(config.common->tapMode = 1, game::MissingReferenceException);

  config.common.Set().tapMode = 1;
  const auto held = config.common.Hold();
  // Copying a message copies its parts as well, so the change to the copy below doesn't reach the
  // held object.
  auto copy = config;
  copy.common->tapMode = 2;
  EXPECT_EQ(held->tapMode, 1);

  // Assigning a held pointer shares the object instead. It outlives the reset of the first config,
  // and a change through either holder shows in both.
  copy.common = held;
  config = {};
  held->tapMode = 3;
  EXPECT_EQ(copy.common->tapMode, 3);
  EXPECT_EQ(copy.common.Hold(), held);
  // Copying the message once more separates them again.
  EXPECT_NE(config::Config(copy).common.Hold(), held);
}

TEST(StringTest, IsATextOfAnySize) {
  // The explicit length keeps the zero byte in the middle, which must count as an ordinary
  // character.
  const std::string letters("ab\0defghijklmnopq", 17);
  for (const std::size_t size : {0, 1, 7, 8, 16}) {
    const auto text = letters.substr(0, size);
    String first = text;
    const auto copy = first;
    // Source and target overlap here: at size 16 the last 8 bytes become the whole text.
    first = std::string_view(first).substr(size / 2);  // from its own bytes
    EXPECT_EQ(first, text.substr(size / 2));
    EXPECT_EQ(std::string(copy), text);
    EXPECT_EQ(copy.empty(), size == 0);
    // Every tested size is below 17, so the copy is a true prefix and sorts first.
    EXPECT_LT(copy, letters);
    EXPECT_EQ("<" + copy + copy, "<" + text + text);
    EXPECT_EQ(std::hash<String>()(copy), std::hash<std::string>()(text));
  }
}

TEST(MapTest, KeepsTheOrderOfArrival) {
  Map<std::string, int> map;
  const auto keys = [&] {
    std::string all;
    for (const auto& [key, value] : map) all += key;
    return all;
  };
  for (const char key : std::string_view("qwertyuiopasdfghjklzxcvbnm")) map.Set(std::string(1, key), key);
  // This pointer has to stay valid through the hundred insertions and removals that follow.
  const auto* const first = map.Find("q");
  for (int i = 0; i < 100; ++i) map[std::to_string(i)];
  for (int i = 0; i < 100; ++i) map.Remove(std::to_string(i));
  EXPECT_EQ(map.Find("q"), first);
  // Setting an existing key keeps its position; only a key that was removed and added again, like
  // "t" below, moves to the end.
  map.Set("e", 7);
  EXPECT_EQ(keys(), "qwertyuiopasdfghjklzxcvbnm");
  EXPECT_TRUE(map.Remove("t"));
  EXPECT_FALSE(map.Remove("t"));
  map["t"] = 8;
  EXPECT_EQ(keys(), "qweryuiopasdfghjklzxcvbnmt");
  for (const auto& [key, value] : map) EXPECT_EQ(map.Find(key), &value);
  EXPECT_EQ(map.Get("e"), 7);
  EXPECT_EQ(map.Find("ee"), nullptr);
  EXPECT_EQ(map.Get("ee"), 0);
}

// Takes over one section, with the very objects of the other configuration.
template <class T>
void Share(const Part<T>& from, Part<T>& to) {
  to = from.Hold();
}
// Entries that only the target had are dropped, and the others point to the same objects as the
// source.
template <class K, class T>
void Share(const Map<K, Part<T>>& from, Map<K, Part<T>>& to) {
  to.Clear();
  for (const auto& [key, value] : from) to.Set(key, value.Hold());
}
// Takes the members that the overloads above don't match. The visitor is compiled for every field,
// even those its name check skips at run time.
void Share(const auto&, auto&) {}

TEST(MessagesTest, ShowTheirFields) {
  config::Config from;
  config::Config to;
  from.common.Set();
  from.cards["tank"].Set().id = "tank";
  to.cards["boat"].Set();
  config::Config::VisitFields([&](int number, std::string_view name, auto member) {
    if (name != "cards") return;
    EXPECT_EQ(number, 5);
    Share(from.*member, to.*member);
  });
  EXPECT_FALSE(to.common);
  EXPECT_EQ(to.cards.size(), 1u);
  EXPECT_EQ(to.cards.Get("tank").Hold(), from.cards.Get("tank").Hold());
}

TEST(MessagesTest, LogsShowNoSecrets) {
  rpc::SignInRequest request;
  request.playerId = "me";
  request.secret = "hush";
  grpc::Frame frame;
  frame.payload = Any::Pack(request);
  frame.method = rpc::RpcMethod::GetConfig;
  // The mask applies to the shown text only: unpacking the payload below still yields the full
  // request.
  EXPECT_EQ(game::Format("{0}", frame),
            R"({"payload":{"@type":"type.googleapis.com/protomodel.rpc.SignInRequest","playerId":"me",)"
            R"("secret":"***"},"method":"GetConfig"})");
  EXPECT_EQ(frame.payload->Unpack<rpc::SignInRequest>(), request);
  EXPECT_EQ(frame.payload->Unpack<rpc::SignUpRequest>(), std::nullopt);
  EXPECT_THROW(FromJson<grpc::Frame>(R"({"method":"None"})"), game::FormatException);
}

TEST(MessagesTest, AFileMayBeginWithAByteOrderMark) {
  EXPECT_EQ(FromJson<grpc::Frame>("\xEF\xBB\xBF{}"), grpc::Frame());
}

TEST(MessagesTest, LogsSurviveWhatHasNoJson) {
  grpc::Frame frame;
  // A packed message of an unknown type can't be written as JSON, so formatting falls back to the
  // type's name instead of throwing.
  frame.payload.Set().type_url = "type.googleapis.com/protomodel.rpc.OfALaterVersion";
  frame.payload->value = "\x08\x01";
  EXPECT_EQ(game::Format("{0}", frame), "protomodel.grpc.Frame (unreadable)");
  EXPECT_EQ(game::Format("{0}", *frame.payload), "google.protobuf.Any (unreadable)");
}

TEST(MessagesTest, EnumeratorsHaveNames) {
  EXPECT_EQ(game::ToString(rpc::RpcMethod::GetConfig), "GetConfig");
  // A number without an enumerator is shown as its digits.
  EXPECT_EQ(game::ToString(static_cast<rpc::RpcMethod>(77'777)), "77777");
  EXPECT_EQ(game::ParseEnum<rpc::RpcMethod>("deleteprofile", true), rpc::RpcMethod::DeleteProfile);
  EXPECT_EQ(game::ParseEnum<rpc::RpcMethod>("deleteprofile"), std::nullopt);
}

}  // namespace
}  // namespace protomodel
