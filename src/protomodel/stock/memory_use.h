// The memory that reading bytes takes, in our classes and in the stock library's.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "protomodel/runtime/message.h"

namespace protomodel {

struct MemoryUse {
  bool isSound = false;  // whether the bytes were taken
  std::size_t peak = 0;  // the most that was asked of operator new at one time, for the message itself too
};

// A type of message in both libraries.
struct Subject {
  const MessageType& type;
  void (*parse)(std::string_view bytes, std::string* sorted);  // ours; also writes what it has read, when asked

  MemoryUse Ours(std::string_view bytes) const;  // without the text of the error
  MemoryUse Stock(std::string_view bytes) const;
};

const std::vector<Subject>& Subjects();

}  // namespace protomodel
