/*
 * Turns the compiler's spelling of a class into the names that Type and ClassNameOf show.
 * RawNameOf gets that spelling from run-time type information; the other two shorten it, replacing
 * type parameters by their count.
 */
#include "platform/core/type.h"

#include <cxxabi.h>

#include <cstdlib>
#include <memory>

namespace game::detail {
namespace {

// "a::Pair<int, b::List<char>>::Node" -> "a::Pair`2::Node"
std::string CountParameters(std::string_view raw) {
  std::string name;
  int depth = 0;
  int count = 0;
  for (const char c : raw) {
    // The order of these tests matters: '<' raises the depth before the copying and '>' lowers it
    // after, so neither is copied. In the example above, only the comma at depth 1 counts, which
    // makes 2.
    if (c == '<' && ++depth == 1) count = 1;
    if (c == ',' && depth == 1) ++count;
    if (depth == 0) name += c;
    if (c == '>' && --depth == 0) name += '`' + std::to_string(count);
  }
  return name;
}

}  // namespace

std::string FullNameFrom(std::string_view raw) { return CountParameters(raw); }

std::string SimpleNameFrom(std::string_view raw) {
  auto name = CountParameters(raw);
  // The parameters are gone by now, so a "::" inside them can't be mistaken for the class's own
  // scope.
  const auto scope = name.rfind("::");
  return scope == std::string::npos ? name : name.substr(scope + 2);
}

std::string RawNameOf(const std::type_info& type) {
  int status = 0;
  // The demangler allocates with malloc, so the name must be released with free. It returns null
  // on failure, and then the mangled name serves.
  const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                         &std::free);
  return name ? name.get() : type.name();
}

}  // namespace game::detail
