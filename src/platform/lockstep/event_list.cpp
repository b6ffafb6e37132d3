/*
 * Packs events one behind the other and chains those added with `once` by hash, so that only
 * events of one bucket are compared.
 */
#include "platform/lockstep/event_list.h"

#include <cstring>
#include <utility>

#include "platform/lockstep/storage.h"

namespace game::lockstep::detail {

void EventList::Clear() {
  _words.clear();
  _buckets = {};
}

void EventList::Add(const FrameEvent& event, std::size_t size, bool once) {
  // One past the head's index: the first event gets 1, which leaves 0 free to mean none.
  const auto begin = static_cast<std::uint32_t>(_words.size() + 1);
  Head head{static_cast<std::uint32_t>(size), 0};
  if (once) {
    auto& bucket = _buckets[HashOf(&event, size) % _buckets.size()];
    for (auto at = bucket; at != 0; at = _words[at - 1].alike)
      if (_words[at - 1].size == size && std::memcmp(&_words[at], &event, size) == 0) return;
    head.alike = std::exchange(bucket, begin);
  }
  _words.resize(_words.size() + head.WordCount());
  _words[begin - 1] = head;
  std::memcpy(static_cast<void*>(&_words[begin]), &event, size);
}

}  // namespace game::lockstep::detail
