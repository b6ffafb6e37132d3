// The sections in which the game's configuration travels and is kept.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace protomodel::config {
struct Config;
}

namespace game {

using protomodel::config::Config;

// A section is a field of Config and has the field's name for an id. Only the plain fields - revision, version and
// tag - aren't sections. An unknown id is never set, and setting it changes nothing.
class ConfigId {
 public:
  static const std::vector<std::string_view>& All();  // in the order of the schema
  static bool IsKnown(std::string_view configId);

  // An empty list or map counts as not set, an empty message as set.
  static bool IsSetByConfigId(const Config& config, std::string_view configId);
  // Replaces the section by the source's, also when the source has none. Both then share its entries.
  static void SetByConfigId(Config& destination, const Config& source, std::string_view configId);
};

// Whether a file can be named after the hash by which the backend tells versions of a section apart. Of what it is made
// is the backend's business, but none may lead to another folder.
bool IsConfigHash(std::string_view hash);

}  // namespace game
