// The same messages as the stock library sees them, for tests that compare the two.
#pragma once

#include <google/protobuf/message.h>

#include <memory>
#include <random>
#include <string>
#include <string_view>

#include "protomodel/runtime/message.h"

namespace protomodel {

using StockMessage = std::unique_ptr<google::protobuf::Message>;

// An empty message of the type.
StockMessage NewStockMessage(const MessageType& type);

// Its bytes, with maps sorted by their keys.
std::string SortedBytes(const google::protobuf::Message& message);

struct RandomContent {
  int items = 3;        // of lists and maps, at most; fewer in messages within messages
  int levels = 4;       // of messages in messages
  bool strange = true;  // also values that are allowed but that no backend sends
};

// Sets fields of the message, most of them at random, from what its descriptor says.
void Fill(google::protobuf::Message& message, std::mt19937& random, RandomContent content = {});

}  // namespace protomodel
