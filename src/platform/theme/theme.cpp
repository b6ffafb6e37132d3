/*
 * Expands short descriptions of objects into their long form. Add stores values and parts as they
 * are written, and Expand then walks down the tree: for each object it merges the bases, checks
 * the condition, replaces the names of values, has the layout words turned into components and
 * goes on to the children. Scopes are chained along that walk, so that children see the values of
 * the objects above them. Merged parts and loaded templates stay in _parts for later calls, which
 * is why Expand isn't const. Parts are looked up when first used, so the order of the added files
 * doesn't matter as long as they are in before that.
 */
#include "platform/theme/theme.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <optional>
#include <sstream>
#include <utility>

#include "platform/core/json_document.h"
#include "platform/core/subscription.h"
#include "platform/theme/layout_words.h"

namespace game {
namespace {

using Json = Theme::Json;
using detail::Within;

constexpr int kDeepest = 64;  // objects below each other; only a part that holds itself comes that far
// Those that ExpandObject and its helpers don't use up, such as "tag" or "scale", go into the
// result under the same name.
constexpr std::string_view kOtherWords[] = {"base", "slot",  "if",       "each",     "children", "active",
                                            "tag",  "layer", "position", "rotation", "scale",    "template"};

bool IsCapital(std::string_view name) { return !name.empty() && std::isupper(static_cast<unsigned char>(name[0])); }

// The letter is required so that a text like "$5" stays a text.
bool IsValueName(std::string_view text) {
  return text.size() > 1 && text[0] == '$' && std::isalpha(static_cast<unsigned char>(text[1]));
}

// From "#RRGGBB" or "#RRGGBBAA".
std::optional<Json> ColorOf(const std::string& text) {
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#' ||
      text.find_first_not_of("0123456789ABCDEFabcdef", 1) != std::string::npos)
    return std::nullopt;
  auto color = Json::array();
  // "#FF8000" has nothing at position 7, so its opacity becomes 1; the other pairs give 1, 0.502
  // and 0. The digits are checked above, so stoi can't fail.
  for (std::size_t at = 1; at < 9; at += 2)
    color.push_back(at < text.size() ? std::stoi(text.substr(at, 2), nullptr, 16) / 255.0 : 1.0);
  return color;
}

Json Faded(Json color, std::string_view percent) {
  int number = 0;
  if (std::from_chars(percent.begin(), percent.end(), number).ptr != percent.end() || color.size() != 4)
    throw FormatException(Format("Expected a colour and its opacity, but found /{0}.", percent));
  // The percentage applies to the opacity the colour already has: "$gold/50" turns 0.8 into 0.4.
  color[3] = color[3].get<double>() * number / 100;
  return color;
}

// A missing word and one that is null both come back as null, and callers treat them alike.
Json Take(Json& object, const char* word) {
  const auto found = object.find(word);
  if (found == object.end()) return {};
  auto value = std::move(*found);
  object.erase(found);
  return value;
}

// A text alone is the object's base, and null takes the object away.
Json& AsObject(Json& object) {
  if (object.is_string()) object = Json{{"base", object}};
  // The condition, unlike a null, can be merged into an inherited child, which ExpandObject then
  // leaves out.
  if (object.is_null()) object = Json{{"if", false}};
  if (!object.is_object()) throw FormatException("An object is written in braces.");
  return object;
}

void CheckWords(const Json& object) {
  if (!object.is_object()) return;
  for (const auto& [word, value] : object.items()) {
    // Capitals stand for components, whose fields aren't checked here.
    if (!IsCapital(word) && !IsValueName(word) && !detail::IsLayoutWord(word) &&
        std::ranges::find(kOtherWords, word) == std::end(kOtherWords))
      throw FormatException(Format("There is no word {0}.", word));
    if (word == "children")
      for (const auto& child : value.items()) Within(child.key(), [&] { CheckWords(child.value()); });
  }
}

// The nearest one of that name among those that the object itself lists, or null.
Json* FindChild(Json& top, const std::string& name) {
  // Going level by level finds the nearest one first. The list grows during the loop, so it is
  // walked by index.
  std::vector<Json*> open{&top};
  for (std::size_t i = 0; i < open.size(); ++i) {
    const auto children = open[i]->find("children");
    if (children == open[i]->end() || !children->is_object()) continue;
    if (const auto found = children->find(name); found != children->end()) return &AsObject(*found);
    for (auto& child : *children) open.push_back(&child);
  }
  return nullptr;
}

// The object's member of that name, made if need be. Members that outgrow their room would each be copied with all that
// is in them, because their names are constant; here they are moved.
Json& Member(Json& object, const std::string& name) {
  if (object.is_null()) object = Json::object();
  auto& members = object.get_ref<Json::object_t&>();
  if (members.size() == members.capacity()) {
    Json::object_t larger;
    // An empty object gets room for 4 members, and a full one of 4 gets room for 12. References to
    // members end with such a move, so a result of Member mustn't be kept across another call on
    // the same object.
    larger.reserve(2 * members.size() + 4);
    for (auto& [key, value] : members) larger.emplace_back(key, std::move(value));
    members = std::move(larger);
  }
  return members[name];
}

// Objects merge, and everything else is replaced.
void MergeValue(Json& under, Json over) {
  // A null replaces what is under it and stays as a member; only ExpandObject drops it. That is
  // how an object takes away a word of its base. Lists are replaced as a whole.
  if (under.is_object() && over.is_object())
    for (auto& [key, value] : over.items()) MergeValue(Member(under, key), std::move(value));
  else
    under = std::move(over);
}

void MergeObject(Json& under, Json over);

// A child changes the object of its name where there is one. The others go into the slot.
void MergeChildren(Json& under, Json children, const std::string& slot) {
  if (!children.is_object()) throw FormatException("Children are written by their names, in braces.");
  std::vector<bool> isChange;
  // Settled for the whole list before anything is merged. Otherwise, if a new "panel" brought an
  // "icon" of its own, a new "icon" listed after it would be merged into that one instead of being
  // added.
  for (const auto& child : children.items()) isChange.push_back(FindChild(under, child.key()) != nullptr);
  std::size_t index = 0;
  for (auto& child : children.items()) {
    if (isChange[index++]) {
      // Looked up afresh, because children added since the first look may have moved the others.
      Within(child.key(), [&] { MergeObject(*FindChild(under, child.key()), std::move(AsObject(child.value()))); });
      continue;
    }
    auto* const parent = slot.empty() ? &under : FindChild(under, slot);
    if (!parent) throw FormatException(Format("There is no slot {0}.", slot));
    // Stored as written, be it a text, null or an object; Copies puts it into the form of an
    // object later.
    Member(Member(*parent, "children"), child.key()) = std::move(child.value());
  }
}

void MergeObject(Json& under, Json over) {
  // The first base has nothing to be merged with and is taken whole, with its slot and children.
  if (under.empty()) {
    under = std::move(over);
    return;
  }
  // The slot's name is read before the loop below can replace it. An object that says "slot": null
  // puts its new children directly into itself.
  const bool hasSlot = under.contains("slot") && !under["slot"].is_null() && over.value("slot", Json("")) != nullptr;
  const auto slot = hasSlot ? under["slot"].get<std::string>() : "";  // the object's own is for those based on it
  // Kept out of the loop, where MergeValue would merge children by name on one level only and pass
  // the slot by.
  auto children = Take(over, "children");
  for (auto& [key, value] : over.items()) {
    // The bases of a child add up: "button" under "primary" becomes "button primary", and
    // WithBases later lets the second win over the first.
    if (key == "base" && under.contains(key))
      under[key] = Format("{0} {1}", under[key].get<std::string>(), value.get<std::string>());
    else
      MergeValue(Member(under, key), std::move(value));
  }
  if (!children.is_null()) MergeChildren(under, std::move(children), slot);
}

}  // namespace

// The values that an object sets, inside those of the objects above it and of the theme.
class Theme::Scope {
 public:
  // Neither the values nor the outer scope are copied, so both have to outlive this one.
  Scope(const Json& values, const Scope* outer) : _values(values), _outer(outer) {}

  // Replaces the names of values at every depth, and written colours too where that is wanted.
  void Resolve(Json& value, bool readsColors = true) const {
    if (value.is_structured())
      for (auto& one : value) Resolve(one, readsColors);
    if (!value.is_string()) return;
    const auto& text = value.get_ref<const std::string&>();
    if (IsValueName(text)) {
      const auto slash = text.find('/');
      // For "$gold/50" this looks up "$gold" and hands "50" to Faded. The text lies within the
      // value that is being replaced, so the new value is finished before it is assigned.
      auto found = Find(text.substr(0, slash));
      value = slash == std::string::npos ? std::move(found) : Faded(std::move(found), text.substr(slash + 1));
    } else if (auto color = readsColors ? ColorOf(text) : std::nullopt) {
      value = std::move(*color);
    }
  }

  Json Resolved(Json value) const {
    Resolve(value);
    return value;
  }

 private:
  // A value that names itself ("$icon": "$icon") means the one further out.
  Json Find(const std::string& name) const {
    const auto found = _values.find(name);
    // At the outermost scope, two values that name each other end here too: "$a" opens "$b", which
    // asks for "$a" again, and with no scope further out that is an error instead of an endless
    // loop.
    if (found == _values.end() || std::ranges::find(_open, name) != _open.end()) {
      if (!_outer) throw FormatException(Format("There is no value {0}.", name));
      return _outer->Find(name);
    }
    _open.push_back(name);
    // The name has to come off again when the value is done, or later look-ups would pass this
    // scope by.
    const Subscription close([this] { _open.pop_back(); });
    // Resolved in the scope that holds the value, so names inside it never mean a value set
    // further in.
    return Resolved(*found);
  }

  const Json& _values;
  const Scope* const _outer;
  mutable std::vector<std::string> _open;  // the values that are being resolved
};

// Handed down by value, so what one child changes doesn't reach its siblings.
struct Theme::Surroundings {
  bool isInterface = false;  // an object above has a layout word
  bool isInGroup = false;
  int depth = 0;
};

Theme::Theme(TemplateSource templates) : _templates(std::move(templates)) {}

void Theme::Add(const std::string& file, std::string_view text) {
  Within(file, [&] {
    auto entries = ParseJson(text);
    for (auto& entry : entries.items()) {
      const auto& name = entry.key();
      // Compares with the files added before as well, so no file can quietly replace another's
      // entry.
      if (_values.contains(name) || _parts.contains(name))
        throw FormatException(Format("The theme has {0} already.", name));
      if (IsValueName(name)) {
        // Stored unresolved, which lets a value name one from a file that is added later.
        _values[name] = std::move(entry.value());
        continue;
      }
      Within(name, [&] { CheckWords(AsObject(entry.value())); });
      _parts.emplace(name, Part{file, std::move(entry.value())});
    }
  });
}

// Gives null when the top's own condition doesn't hold.
Json Theme::Expand(Json top) {
  try {
    return ExpandObject(std::move(top), Scope(_values, nullptr), {});
  } catch (const Json::exception& error) {
    throw FormatException(error.what());
  }
}

Json Theme::WithValues(Json document) const {
  // Colours written in the document itself stay texts, but one that comes from a value of the
  // theme arrives as four numbers.
  Scope(_values, nullptr).Resolve(document, false);
  return document;
}

// Parts begin with a small letter, and the addresses of templates with a capital.
Theme::Part& Theme::Find(const std::string& name) {
  if (const auto known = _parts.find(name); known != _parts.end()) return known->second;
  if (!IsCapital(name)) throw FormatException(Format("There is no part {0}.", name));
  auto object = Within(name, [&] {
    auto top = ParseJson(_templates(name));
    CheckWords(AsObject(top));
    return top;
  });
  // Merging carries this along, so an object based on a template names it in the result, unless a
  // later base or the object itself says otherwise.
  object["template"] = name;
  return _parts.emplace(name, Part{name, std::move(object)}).first->second;
}

const Json& Theme::Merged(const std::string& name) {
  // This reference is held while bases are merged, which may add templates to _parts. A map leaves
  // its entries where they are when others are added; another container might not.
  auto& part = Find(name);
  if (part.isMerged) return part.object;
  // If a part leads back to itself through its bases, the second visit finds the mark and throws.
  // The mark must also go after a failure, or the next try would be taken for a circle.
  if (std::exchange(part.isMerging, true)) throw FormatException(Format("{0} is its own base.", name));
  const Subscription end([&part] { part.isMerging = false; });
  part.object = Within(part.file == name ? name : Format("{0}: {1}", part.file, name),
                       [&] { return WithBases(part.object, Scope(_values, nullptr)); });
  part.isMerged = true;
  return part.object;
}

Json Theme::WithBases(Json object, const Scope& scope) {
  const auto bases = Take(AsObject(object), "base");
  if (bases.is_null()) return object;
  auto all = Json::object();
  const auto add = [&](const auto& self, const Json& names) -> void {
    std::istringstream words(Within("base", [&] { return names.get<std::string>(); }));
    for (std::string name; words >> name;) {
      if (!IsValueName(name))
        MergeObject(all, Merged(name));
      else if (const auto named = scope.Resolved(name); !named.is_null())
        self(self, named);
    }
  };
  add(add, bases);
  // The object comes last and so wins over its bases, as each base wins over those named before
  // it.
  MergeObject(all, std::move(object));
  return all;
}

// The child alone, or its numbered copies where it says "each".
std::vector<std::pair<std::string, Json>> Theme::Copies(const std::string& name, Json child, const Scope& scope) {
  std::vector<std::pair<std::string, Json>> copies;
  auto each = Take(AsObject(child), "each");
  if (each.is_null()) {
    copies.emplace_back(name, std::move(child));
    return copies;
  }
  if (each.is_string()) scope.Resolve(each);
  // The number 3 becomes three empty changes, which leads to three equal copies.
  if (each.is_number_unsigned()) each = std::vector(each.get<std::size_t>(), Json::object());
  if (!each.is_array()) throw FormatException("each: Expected a number or a list.");
  // Merged once and then copied, since the bases are the same for each.
  const auto original = WithBases(std::move(child), scope);
  for (auto& changes : each) {
    auto copy = original;
    MergeObject(copy, WithBases(std::move(changes), scope));
    // Numbers start at 1: "item" gives "item1", "item2" and so on. A null in the list still uses
    // up its number, though ExpandObject leaves that copy out.
    copies.emplace_back(Format("{0}{1}", name, copies.size() + 1), std::move(copy));
  }
  return copies;
}

// Null when the object's condition doesn't hold.
Json Theme::ExpandObject(Json object, const Scope& outer, Surroundings surroundings) {
  if (surroundings.depth > kDeepest) throw FormatException("A part or template holds itself.");
  // The object's own values aren't in reach yet, so a "$name" among its bases is looked up further
  // out.
  object = WithBases(std::move(object), outer);
  auto children = Take(object, "children");
  if (!children.is_null() && !children.is_object())
    throw FormatException("Children are written by their names, in braces.");
  // Catches words that came in through "each", whose lists aren't checked earlier, and those of
  // the top object.
  CheckWords(object);
  const Scope scope(object, &outer);
  // Only null and false fail. With "if": "$icon", an object shows as soon as that value is set to
  // something else.
  if (const auto condition = object.find("if"); condition != object.end())
    if (const auto value = scope.Resolved(*condition); value.is_null() || value == false) return {};

  auto own = Json::object();
  for (auto& entry : object.items()) {
    const auto& word = entry.key();
    // The values have to stay in the object, because the scope refers to it and the children still
    // look them up.
    if (IsValueName(word) || word == "if" || word == "slot") continue;
    auto value = Within(word, [&] { return scope.Resolved(std::move(entry.value())); });
    if (value.is_null()) continue;
    surroundings.isInterface = surroundings.isInterface || detail::IsLayoutWord(word);
    Member(own, word) = std::move(value);
  }

  const Surroundings below{surroundings.isInterface, detail::ArrangesChildren(own), surroundings.depth + 1};
  // Has to run before the loop below moves the values out of own, and sees the long form as well,
  // because some words depend on it.
  auto made = surroundings.isInterface ? detail::ComponentsForWords(own, surroundings.isInGroup) : Json::object();
  for (auto& [word, value] : own.items())
    if (!detail::IsLayoutWord(word)) MergeValue(Member(made, word), std::move(value));

  auto expanded = Json::object();
  for (auto& child : children.items()) {
    for (auto& copy : Within(child.key(), [&] { return Copies(child.key(), std::move(child.value()), scope); })) {
      // The child gets this object's scope, through which it finds the values set here and above.
      auto whole = Within(copy.first, [&] { return ExpandObject(std::move(copy.second), scope, below); });
      if (!whole.is_null()) Member(expanded, copy.first) = std::move(whole);
    }
  }
  if (!expanded.empty()) Member(made, "children") = std::move(expanded);
  return made;
}

}  // namespace game
