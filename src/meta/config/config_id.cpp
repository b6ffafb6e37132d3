/*
 * Builds a table from the fields of Config, with a check and a copy for each section under its
 * name, and answers all questions about ids from it. Numbers, flags and protomodel::String fields
 * are left out; a field of another kind becomes a section without a change here. IsConfigHash
 * stands apart and decides which hashes can serve as file names.
 */
#include "meta/config/config_id.h"

#include <functional>
#include <type_traits>
#include <utility>

#include "platform/core/text.h"
#include "protomodel/config/config.h"

namespace game {
namespace {

using protomodel::Map;
using protomodel::Part;

struct Section {
  std::function<bool(const Config&)> isSet;
  std::function<void(Config& destination, const Config& source)> set;
};

// A message counts as set once it is present, even without content, whereas a map or list needs an
// entry.
template <class T>
bool IsSet(const Part<T>& part) {
  return static_cast<bool>(part);
}
template <class Entries>
bool IsSet(const Entries& entries) {
  return !entries.empty();
}

template <class T>
void Share(const T& source, T& destination) {
  destination = source;
}
template <class T>
void Share(const Part<T>& source, Part<T>& destination) {
  destination = source.Hold();
}
template <class T>
void Share(const std::vector<T>& source, std::vector<T>& destination) {
  // Filled aside and then moved in, so source and destination may be the same object.
  std::vector<T> entries(source.size());
  for (std::size_t i = 0; i < source.size(); ++i) Share(source[i], entries[i]);
  destination = std::move(entries);
}
template <class K, class V>
void Share(const Map<K, V>& source, Map<K, V>& destination) {
  Map<K, V> entries;
  for (const auto& [key, value] : source) Share(value, entries[key]);
  destination = std::move(entries);
}

const Map<std::string, Section>& Sections() {
  static const auto s_sections = [] {
    Map<std::string, Section> sections;
    Config::VisitFields([&](int, std::string_view name, auto field) {
      using Member = std::remove_cvref_t<decltype(std::declval<Config&>().*field)>;
      if constexpr (!std::is_arithmetic_v<Member> && !std::is_same_v<Member, protomodel::String>)
        sections.Set(name, {[field](const Config& config) { return IsSet(config.*field); },
                            [field](Config& to, const Config& from) { Share(from.*field, to.*field); }});
    });
    return sections;
  }();
  return s_sections;
}

}  // namespace

const std::vector<std::string_view>& ConfigId::All() {
  static const auto s_all = [] {
    std::vector<std::string_view> all;
    // The views point into the keys of the static table, which lives until the program ends.
    for (const auto& [id, section] : Sections()) all.push_back(id);
    return all;
  }();
  return s_all;
}

bool ConfigId::IsKnown(std::string_view configId) { return Sections().Find(configId) != nullptr; }

bool ConfigId::IsSetByConfigId(const Config& config, std::string_view configId) {
  const auto* const section = Sections().Find(configId);
  return section && section->isSet(config);
}

void ConfigId::SetByConfigId(Config& destination, const Config& source, std::string_view configId) {
  // An unknown id changes nothing. A known one that source lacks clears the section in
  // destination.
  if (const auto* const section = Sections().Find(configId)) section->set(destination, source);
}

bool IsConfigHash(std::string_view hash) {
  constexpr std::size_t kLongest = 200;  // File systems take 255 bytes, with the endings of the file and its draft.
  // The length is given because the null character, itself forbidden, would otherwise end the
  // list.
  return !IsBlank(hash) && hash.size() <= kLongest && hash != "." && hash != ".." &&
         hash.find_first_of(std::string_view("/\\\0", 3)) == std::string_view::npos;
}

}  // namespace game
