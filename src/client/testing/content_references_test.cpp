// One look at every template: it has to load, and nothing in it may be there in vain.
#include <gtest/gtest.h>

#include <array>
#include <map>
#include <nlohmann/json.hpp>
#include <set>
#include <sstream>
#include <tuple>

#include "client/testing/journey.h"
#include "platform/assets/assets.h"
#include "platform/core/errors.h"
#include "platform/device/application.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/life_cycle.h"
#include "platform/scene/transform.h"
#include "platform/storage/json_file.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

// Notes which objects a component refers to, and which of its fields stay empty.
class References final : public Fields {
 public:
  // A class and those derived from it have the same field at the same place.
  using Place = std::tuple<std::string, std::ptrdiff_t, std::string>;
  // What all templates together tell of one field. It needs an object in just one of them.
  struct Optional {
    std::string owner;  // the first of the classes with it, by name
    bool isFilled = false;
  };

  // Visits the component's fields, each of which arrives in Field. The results add up over all
  // calls, and only the path starts afresh.
  void Read(Component& component) {
    _component = &component;
    _path.clear();
    detail::LifeCycle::Visit(component, *this);
  }

  std::map<Place, Optional> optionals;
  std::set<const GameObject*> objects;

 private:
  void Field(const char* name, void* value, const FieldType& type) override {
    const char* const plain = Plain();
    // Plain gives null or a text for the field being visited, and only a text without characters
    // marks it as one that may stay empty.
    Take(name, value, type, plain && !*plain);
  }

  // Follows a field down to its references. Records go back through Field, which judges each of
  // their fields anew, while the elements of a container come straight here.
  void Take(const std::string& name, void* value, const FieldType& type, bool isOptional) {
    if (type.kind == FieldKind::Reference) {
      if (type.reference.handle != Type::Of<AnyRef>()) return;
      const auto& ref = *static_cast<AnyRef*>(value);
      auto* const object = ref ? detail::ObjectOf(ref) : nullptr;
      // Noted for every reference, before the fields that can't stay empty are left out: they too
      // may be what switches an object on.
      if (object) objects.insert(object->GetGameObject().Get());
      if (!isOptional || !ComponentClasses::Find(type.reference.target)) return;
      const auto offset = static_cast<const char*>(value) - reinterpret_cast<const char*>(_component);
      // A derived class has its base's field at the same offset, so both share one entry. Within a
      // record the offset says nothing, as the record may be an element of a list with its own
      // memory. There the path has to do, such as "_look._icon".
      auto& optional = optionals[{_path + name, _path.empty() ? offset : 0, std::string(type.reference.target.Name())}];
      const std::string owner(detail::LifeCycle::ClassOf(*_component).type.Name());
      // The first name in the alphabet wins, so the result doesn't depend on the order in which
      // templates are read.
      if (optional.owner.empty() || owner < optional.owner) optional.owner = owner;
      optional.isFilled |= object != nullptr;
    } else if (type.kind == FieldKind::Record) {
      // The path grows by this record and is put back afterwards: "" becomes "_look." for the
      // record's fields, and the next field of the component starts from "" again.
      const auto outer = std::exchange(_path, _path + name + ".");
      type.visit(value, *this);
      _path = outer;
    } else if (type.kind == FieldKind::List || type.kind == FieldKind::Map || type.kind == FieldKind::Optional) {
      // All elements carry the container's name. They count as not optional, so an empty one isn't
      // reported, but what the others refer to is noted.
      for (std::size_t i = 0; i < type.count(value); ++i) Take(name, type.at(value, i), type.element(), false);
    }
  }

  Component* _component = nullptr;
  std::string _path;  // of the record that is read
};

class ContentReferences : public Journey {
 protected:
  // Null for other kinds of data.
  Ref<GameObject> Load(const std::string& address) {
    const AssetHandle<GameObject> handle = Assets::Load<GameObject>(address);
    Until([&] { return handle.IsDone(); }, address);
    // Kept until the end of the test, because _references and _inactive hold plain pointers into
    // what was loaded.
    _handles.push_back(handle);
    if (!handle.Error()) return handle.Result();
    const auto error = MessageOf(handle.Error());
    // A part may fail by itself, as the whole may supply what it lacks. A template that is its own
    // base fails in any whole, so that is reported even for parts.
    if (!_parts.contains(address) || error.find("is its own base") != std::string::npos) ADD_FAILURE() << error;
    return {};
  }

  void Walk(Transform& transform, const std::string& path, bool isTop = true) {
    const auto object = transform.GetGameObject();
    for (const auto& component : object->GetComponents<Component>()) _references.Read(*component);
    for (auto* const child : transform.ChildList()) Walk(*child, path + "/" + child->Name(), false);
    // The top is left out, since whoever creates the template decides about it. The children below
    // an inactive object are still walked, and noted if they are inactive themselves.
    if (!isTop && !object->IsActive()) _inactive.emplace(path, object.Get());
  }

  // A field refers to the object, or to something inside it.
  bool IsReferredTo(const GameObject& object) const {
    return std::ranges::any_of(_references.objects, [&](const GameObject* one) {
      // Climbs from each referenced object to its root. A reference to A/B/C therefore speaks for
      // A/B and A as well, but one to A says nothing of B.
      for (auto place = one->GetTransform(); place; place = place->Parent())
        if (place->GetGameObject().Get() == &object) return true;
      return false;
    });
  }

  References _references;
  std::set<std::string> _parts;
  std::map<std::string, GameObject*> _inactive;
  std::vector<AssetHandle<GameObject>> _handles;
};

// Whether a file of this folder may hold templates.
bool MayHoldTemplates(const std::string& address) {
  // Compares only the beginning of the address, so "VisualConfig", without a slash, also covers
  // files whose names start like that.
  return std::ranges::none_of(
      std::array{"Battle/", "Localisation/", "Models/", "Tutorial/Chapters/", "VisualConfig", "backend/"},
      [&](const char* folder) { return address.starts_with(folder); });
}

bool IsTemplate(const Json& json) {
  // One telling key at the top level is enough. Component classes are asked by name, so a new
  // class is recognised without a change here.
  return std::ranges::any_of(json.items(), [](const auto& entry) {
    return entry.key() == "base" || entry.key() == "children" || ComponentClasses::Find(entry.key());
  });
}

// Adds the names of all that the template is made of. Such a part may lack what only the whole gives it.
void AddParts(const Json& json, std::set<std::string>& parts, bool areChildren = false) {
  if (!json.is_structured()) return;
  for (const auto& [key, value] : json.items()) {
    // The flag reaches only the direct entries of "children". Objects among them are searched in
    // turn, but their other texts aren't taken for names.
    AddParts(value, parts, key == "children");
    if (!value.is_string() || !(areChildren || key == "base")) continue;
    // One text may name several templates with blanks between them: "Button Glow" adds two parts.
    std::istringstream words(value.get<std::string>());
    for (std::string word; words >> word;) parts.insert(word);
  }
}

// Fields that may stay empty, and do so in every template.
const std::vector<std::pair<std::string, std::vector<std::string>>> kFieldsWithoutObjects{
    {"code finds the object by itself, or does without",
     {"ControlledFeaturesUIElement._uiObject", "DeckHighlightedUnitCardSlotStateView._uiObject",
      "DeckSelectedUnitCardSlotStateView._canvas", "DrawUnitCardSlot._highlightedInUse",
      "DrawUnitCardSlot._selectedOnDeck", "GeneralCardSlot._newMark", "HangarUnit._customVfxSizeTransform",
      "HangarUnit._skinApplierComponent", "JokersCardsList._fitter", "ScrollView.viewport",
      "SelectedGeneralCardSlotStateView._canvas", "ToggleController._defaultToggle", "UIFadeTweener._chain",
      "UILongTap._longTapInfo", "UITabController._defaultTab", "UnitSkillLuckySpinRoulette._removePoint",
      "UnitSkillLuckySpinRoulette._respawnPoint"}},
    {"the other states' looks tell enough",
     {"ButtonVisualTrigger._buttonSound", "JokerAnimationCard._cardBottomGlow", "NationInfoButtonView._defaultState",
      "NationRatingElement._notActiveState", "PlayerNameController._textViewSubscription", "ScrollView.horizontalBar",
      "ScrollView.verticalBar", "TabToggle._groupOff", "UIBattleDamageInfoItem._debugBar", "UIBuildingPinState._button",
      "UICardUnitInfo._background", "UICardUnitInfo._holder", "UIGroupsMenu._selectionFollowerContainer",
      "UISquadItem._unselected", "UISwitcher._flagNew", "UITierUpDoubleTapButton._generalProgressBar",
      "UITierUpDoubleTapButton._unlocked"}},
    {"there is no room for it, and another screen shows it",
     {"DeckHighlightedUnitCardSlotStateView._masteryFooter", "DeckHighlightedUnitCardSlotStateView._masteryHeader",
      "DeckHighlightedUnitCardSlotStateView._masteryLabel", "DeckHighlightedUnitCardSlotStateView._supplies",
      "DeckHighlightedUnitCardSlotStateView._teamPoints", "DiscountPlate._label", "RecommendedPlayerView._ratingIcon",
      "SkinBonuses._icon", "UIBattleLoadingUnitCard._skinBonuses", "UIBattleLoadingUnitCard._supplyLabel",
      "UIBattleLoadingUnitCard._teampointsLabel", "UIRecruitSquadButton._shortName", "UISquadItem._level",
      "UISquadItem._name"}},
    {"one button selects all squads in view, and a double click all there are",
     {"SelectionButtonsGroup._selectAllButton", "SelectionButtonsGroup._selectScreenButton"}},
    {"recruitment has no keys", {"UIRecruitSquadButton._hotkeyHint", "UITierSubpanel._hotkeyHint"}}};

// Whether code switches it on by its name or place.
bool IsFoundByName(const std::string& path) {
  return std::ranges::any_of(std::array{"Previews/", "/Zones/", "Hud/SquadItem/Card/Status/"},
                             [&](const char* part) { return path.find(part) != std::string::npos; });
}

TEST_F(ContentReferences, EveryTemplateLoadsAndHoldsNothingInVain) {
  Start({.checksScreens = false, .endsInMenu = false});
  std::vector<std::string> templates;
  std::map<std::string, std::string> ofClass;
  for (const auto& address : Assets::Keys()) {
    // Not every key stands for a file of this kind, so those without a JSON file are passed over.
    const auto file = Application::ContentFolder() / (address + ".json");
    if (!MayHoldTemplates(address) || !exists(file)) continue;
    const auto json = ReadJsonFile(file);
    // Comes before the test for templates, which a catalogue needn't pass. Every window it names
    // must have a file.
    if (address.starts_with("Catalogues/"))
      for (const auto& window : json.at("_windows"))
        EXPECT_TRUE(exists(Application::ContentFolder() / (window.at("reference").get<std::string>() + ".json")))
            << address << " names " << window;
    if (!address.starts_with("Theme/") && !IsTemplate(json)) continue;
    // Themes get this far only to add the names they use. They aren't loaded by themselves.
    AddParts(json, _parts);
    if (address.starts_with("Theme/")) continue;
    templates.push_back(address);
    // The part after the last slash. Without a slash, rfind gives npos, and adding one makes it 0,
    // so the whole address is the name.
    const auto name = address.substr(address.rfind('/') + 1);
    if (!json.contains(name)) continue;
    const auto [first, isNew] = ofClass.emplace(name, address);  // a window takes any that is called like it
    EXPECT_TRUE(isNew) << first->second << " and " << address << " have the same name";
  }
  // A second pass, because Load has to know all parts: a template read early may be named by one
  // that comes much later.
  for (const auto& address : templates)
    if (const auto top = Load(address)) Walk(*top->GetTransform(), address);

  std::set<std::string> empty;
  // Left are the fields that no template has filled, written like the exceptions above, as in
  // "ScrollView.viewport".
  for (const auto& [place, field] : _references.optionals)
    if (!field.isFilled) empty.insert(field.owner + "." + std::get<0>(place));
  std::set<std::string> allowed;
  for (const auto& [reason, names] : kFieldsWithoutObjects) allowed.insert(names.begin(), names.end());
  // The comparison goes both ways. A field newly left empty fails here, and an exception fails
  // below once a template fills its field or the field is gone.
  for (const auto& name : empty) EXPECT_TRUE(allowed.contains(name)) << "No template gives " << name << " an object";
  for (const auto& name : allowed) EXPECT_TRUE(empty.contains(name)) << name << " needs no exception any more";
  // Asked only after every walk, since the component that refers to an object may be read later
  // than the object itself.
  for (const auto& [path, object] : _inactive)
    EXPECT_TRUE(IsReferredTo(*object) || IsFoundByName(path)) << "Nothing switches on " << path;
}

}  // namespace
}  // namespace game
