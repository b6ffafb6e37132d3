#include <gmock/gmock.h>
#include <google/protobuf/util/json_util.h>

#include <nlohmann/json.hpp>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "protomodel/all_messages.h"
#include "protomodel/runtime/json.h"
#include "protomodel/testing/stock_messages.h"

namespace protomodel {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;

// What the test needs of each type of message.
struct Calls {
  const MessageType& type;
  std::string (*copyThroughBytes)(std::string_view bytes);
  std::string (*copyThroughJson)(std::string_view bytes, std::string& json);
};

std::vector<Calls> AllMessages() {
  std::vector<Calls> all;
  VisitMessages([&]<class M>() {
    all.push_back({M::kType,
                   [](std::string_view bytes) {
                     const auto message = Parse<M>(bytes);
                     const M copy = message;
                     return Serialize(copy);
                   },
                   [](std::string_view bytes, std::string& json) {
                     json = ToJson(Parse<M>(bytes));
                     return Serialize(FromJson<M>(json));
                   }});
  });
  return all;
}

TEST(MessagesTest, AreWhatTheStockLibraryReadsAndWrites) {
  std::mt19937 random(1);
  for (const auto& [type, copyThroughBytes, copyThroughJson] : AllMessages()) {
    SCOPED_TRACE(type.name);
    for (int i = 0; i < 20; ++i) {
      const auto stock = NewStockMessage(type);
      Fill(*stock, random);
      const auto bytes = SortedBytes(*stock);
      ASSERT_EQ(copyThroughBytes(bytes), bytes);

      const auto unsorted = stock->SerializeAsString();
      ASSERT_TRUE(stock->ParseFromString(copyThroughBytes(unsorted)));
      ASSERT_EQ(SortedBytes(*stock), bytes);

      std::string json;
      std::string stockJson;
      const auto known = NewStockMessage(type);
      ASSERT_TRUE(google::protobuf::util::MessageToJsonString(*stock, &stockJson).ok());
      ASSERT_TRUE(google::protobuf::util::JsonStringToMessage(stockJson, known.get()).ok());
      ASSERT_EQ(copyThroughJson(bytes, json), SortedBytes(*known));
      ASSERT_EQ(nlohmann::json::parse(json), nlohmann::json::parse(stockJson));
    }
  }
}

}  // namespace
}  // namespace protomodel
