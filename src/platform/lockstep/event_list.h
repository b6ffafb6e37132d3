// The events of one tick, one behind the other.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "platform/lockstep/event.h"
#include "platform/lockstep/scratch.h"

namespace game::lockstep::detail {

class EventList {
 public:
  void Clear();
  // With `once`, not where an equal one is in the list.
  void Add(const FrameEvent& event, std::size_t size, bool once);

  template <class Visitor>
  void ForEach(Visitor visit) {
    for (std::size_t at = 0; at < _words.size(); at += _words[at].WordCount())
      visit(*reinterpret_cast<FrameEvent*>(&_words[at + 1]));
  }

 private:
  // The head before an event, which itself takes the room of as many as it needs.
  struct alignas(8) Head {
    std::uint32_t size;
    std::uint32_t alike;  // where the event before it in its bucket begins; 0 for none
    std::size_t WordCount() const { return 1 + (size + sizeof(Head) - 1) / sizeof(Head); }
  };

  Scratch<Head, 16384> _words;
  std::array<std::uint32_t, 256> _buckets{};  // by hash, where the last event begins
};

}  // namespace game::lockstep::detail
