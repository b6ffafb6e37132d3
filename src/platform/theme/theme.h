// The parts and values that templates share, and the short form in which templates use them (docs/design.md).
//
//   { "base": "button primary", "$text": "Shop/BUY", "at": ["bottomRight", 40, 32] }
//
// Expand turns that into the long form of platform/scene/template.h. What is written in the long form stays as it is.
#pragma once

#include <functional>
#include <map>
#include <nlohmann/json.hpp>
#include <string>
#include <string_view>
#include <vector>

namespace game {

// Every mistake is a FormatException that names the object and the word, and the file if it isn't the template's own.
class Theme {
 public:
  using Json = nlohmann::ordered_json;
  // Gives the text of the template at an address, for objects that have another template as their base.
  using TemplateSource = std::function<std::string(const std::string& address)>;

  explicit Theme(TemplateSource templates);

  // Adds a file's values ("$gold") and parts ("button"). No name may come twice.
  void Add(const std::string& file, std::string_view text);

  Json Expand(Json top);
  // Replaces every "$name" in a document that isn't a template by the theme's value.
  Json WithValues(Json document) const;

 private:
  class Scope;
  struct Surroundings;
  struct Part {
    std::string file;
    Json object;
    bool isMerged = false;  // with its own bases
    bool isMerging = false;
  };

  Part& Find(const std::string& name);
  const Json& Merged(const std::string& name);
  Json WithBases(Json object, const Scope& scope);
  Json ExpandObject(Json object, const Scope& outer, Surroundings surroundings);
  std::vector<std::pair<std::string, Json>> Copies(const std::string& name, Json child, const Scope& scope);

  const TemplateSource _templates;
  Json _values = Json::object();
  std::map<std::string, Part, std::less<>> _parts;  // and the templates that have been used as such
};

}  // namespace game
