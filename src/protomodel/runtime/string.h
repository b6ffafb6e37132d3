// The texts of messages.
#pragma once

#include <compare>
#include <concepts>
#include <cstddef>
#include <iosfwd>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace protomodel {

template <class T>
concept IsText = std::convertible_to<const T&, std::string_view>;

// A text in the room of one pointer, because most fields of most messages are empty. It is made from, turns into and
// compares with the other kinds of text; it is replaced whole, never edited.
class String {
 public:
  String() = default;
  template <IsText T>
  String(const T& text) {
    Fill(text);
  }
  String(const String& other) : _word(other._word) {
    if (other.IsLong()) Fill(other);
  }
  String(String&& other) noexcept : _word(std::exchange(other._word, kEmpty)) {}
  String& operator=(String other) noexcept {
    std::swap(_word, other._word);
    return *this;
  }
  ~String() {
    if (IsLong()) ::operator delete(Block());
  }

  bool empty() const { return _word == kEmpty; }
  std::size_t size() const { return IsLong() ? *Block() : (_word & 0xFF) >> 1; }
  const char* data() const {
    return IsLong() ? reinterpret_cast<const char*>(Block() + 1) : reinterpret_cast<const char*>(&_word) + 1;
  }
  operator std::string_view() const { return {data(), size()}; }
  operator std::string() const { return {data(), size()}; }

  template <IsText T>
  bool operator==(const T& other) const {
    return std::string_view(*this) == std::string_view(other);
  }
  template <IsText T>
  std::strong_ordering operator<=>(const T& other) const {
    return std::string_view(*this) <=> std::string_view(other);
  }
  template <class Traits>
  friend std::basic_ostream<char, Traits>& operator<<(std::basic_ostream<char, Traits>& out, const String& text) {
    return out << std::string_view(text);
  }

 private:
  static constexpr std::size_t kEmpty = 1;

  bool IsLong() const { return (_word & 1) == 0; }
  std::size_t* Block() const { return reinterpret_cast<std::size_t*>(_word); }  // NOLINT: it was a pointer
  void Fill(std::string_view text);

  // Odd: the first byte holds the size, the others a short text. Even: the address of a size with the text behind it.
  std::size_t _word = kEmpty;
};

template <IsText A, IsText B>
  requires std::same_as<A, String> || std::same_as<B, String>
std::string operator+(const A& a, const B& b) {
  return std::string(std::string_view(a)).append(std::string_view(b));
}

}  // namespace protomodel

// Lets the algorithms of std::ranges compare it with other texts.
template <protomodel::IsText T, template <class> class A, template <class> class B>
  requires(!std::same_as<T, protomodel::String>)
struct std::basic_common_reference<protomodel::String, T, A, B> : std::type_identity<std::string_view> {};
template <protomodel::IsText T, template <class> class A, template <class> class B>
  requires(!std::same_as<T, protomodel::String>)
struct std::basic_common_reference<T, protomodel::String, A, B> : std::type_identity<std::string_view> {};

template <>
struct std::hash<protomodel::String> : std::hash<std::string_view> {};
