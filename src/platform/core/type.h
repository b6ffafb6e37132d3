// Identity and names of classes, without run-time type information where the class may be only declared.
#pragma once

#include <compare>
#include <functional>
#include <string>
#include <string_view>
#include <typeinfo>

namespace game {

namespace detail {

template <class T>
constexpr std::string_view RawTypeName() {
  std::string_view text = __PRETTY_FUNCTION__;
  text.remove_prefix(text.find("T = ") + 4);
#ifdef __clang__
  return text.substr(0, text.rfind(']'));
#else
  return text.substr(0, text.find_first_of(";]"));
#endif
}

template <class T>
inline constexpr std::string_view kRawTypeName = RawTypeName<T>();

std::string SimpleNameFrom(std::string_view raw);
std::string FullNameFrom(std::string_view raw);
std::string RawNameOf(const std::type_info& type);

}  // namespace detail

// Tells classes apart and names them in texts. A class with type parameters is named with a back-quote and their
// count: "RootController`2".
class Type {
 public:
  Type() = default;

  template <class T>
  static constexpr Type Of() {
    return Type(&detail::kRawTypeName<T>);
  }

  std::string Name() const { return _raw ? detail::SimpleNameFrom(*_raw) : ""; }
  std::string FullName() const { return _raw ? detail::FullNameFrom(*_raw) : ""; }

  explicit operator bool() const { return _raw != nullptr; }
  bool operator==(const Type&) const = default;

 private:
  friend struct std::hash<Type>;
  explicit constexpr Type(const std::string_view* raw) : _raw(raw) {}

  const std::string_view* _raw = nullptr;
};

// The names of the class that the object really is, whatever it is seen as.
template <class T>
std::string ClassNameOf(const T& object) {
  return detail::SimpleNameFrom(detail::RawNameOf(typeid(object)));
}

template <class T>
std::string FullClassNameOf(const T& object) {
  return detail::FullNameFrom(detail::RawNameOf(typeid(object)));
}

}  // namespace game

template <>
struct std::hash<game::Type> {
  std::size_t operator()(const game::Type& type) const { return std::hash<const void*>()(type._raw); }
};
