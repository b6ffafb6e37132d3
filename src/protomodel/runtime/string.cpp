/*
 * Stores a text within the String's own word or, when it doesn't fit, in a heap block.
 */
#include "protomodel/runtime/string.h"

#include <bit>
#include <new>

namespace protomodel {

static_assert(std::endian::native == std::endian::little, "the mark of a short text is the word's first byte");

void String::Fill(std::string_view text) {
  if (text.size() < sizeof(_word)) {
    // For "abc" the first byte becomes 3 << 1 | 1 = 7; the odd bit marks a short text.
    _word = text.size() << 1 | 1;
    text.copy(reinterpret_cast<char*>(&_word) + 1, text.size());
  } else {
    auto* const block = new (::operator new(sizeof(std::size_t) + text.size())) std::size_t(text.size());
    text.copy(reinterpret_cast<char*>(block + 1), text.size());
    _word = reinterpret_cast<std::size_t>(block);
  }
}

}  // namespace protomodel
