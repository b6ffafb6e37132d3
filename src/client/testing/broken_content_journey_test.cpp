// What the client makes of content that no backend should send.
#include <array>
#include <iostream>
#include <set>

#include "backend/backend.h"
#include "client/testing/number_from.h"
#include "client/testing/presser.h"
#include "client/testing/screens.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "framework/locators/global_services.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "protomodel/all_messages.h"
#include "protomodel/runtime/json.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/reward_states.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::config::Config;
using protomodel::player::Profile;

// Empties every part of the message, but for those that say who and when, and for what the client keeps there itself.
template <class M>
void Hollow(M& message) {
  // VisitFields hands over each field as a pointer to member. The field gets a fresh value of its
  // own type, so lists and maps become empty and numbers zero.
  M::VisitFields([&](int, std::string_view name, auto field) {
    if (name != "info" && name != "id" && name != "clientInfo")
      message.*field = std::remove_cvref_t<decltype(message.*field)>();
  });
}

// Serves as an id and as the beginning of ids, for entries that the client can't know.
constexpr auto kUnknown = "from_tomorrow";

// Copies the first entry under the unknown id, so that all else in it is plausible. An empty map
// has nothing to copy, and a map with other keys than strings stays as it is.
template <class K, class T>
void AddUnknown(protomodel::Map<K, protomodel::Part<T>>& entries) {
  if constexpr (std::is_same_v<K, std::string>) {
    if (entries.empty()) return;
    auto copy = entries.begin()->second;
    // Entries that carry their own id must agree with their key; the others have no such field to
    // set.
    if constexpr (requires { copy->id = ""; }) copy->id = kUnknown;
    entries.Set(kUnknown, std::move(copy));
  }
}
// The id is added once, even if the same list comes by again.
void AddUnknown(std::vector<protomodel::String>& ids) {
  if (!ids.empty() && std::ranges::count(ids, kUnknown) == 0) ids.emplace_back(kUnknown);
}
// Takes the fields that are neither such a map nor a list of ids, and leaves them alone. Overload
// resolution prefers the two above where they fit.
void AddUnknown(auto&) {}

// As a newer backend would send it: each map and list has one more entry, of whose id the client has never heard.
template <class M>
void AddUnknownIds(M& message) {
  // Goes through the message's own fields only, not into nested messages, which is why the
  // inventory is passed here by itself and not the whole profile.
  M::VisitFields([&](int, std::string_view, auto field) { AddUnknown(message.*field); });
}

// Changes all that comes from the backend, for as long as the subscription lasts.
Subscription Spoil(const std::function<void(Profile&)>& spoilProfile, const std::function<void(Config&)>& spoilConfig) {
  // Looks once per frame whether the client has got a new profile or configuration object. The
  // pointers to the last ones make sure that each object is spoiled once, and by keeping the old
  // object alive they prevent a new one from getting the same address.
  return FrameLoop::AddListener(FramePhase::Update, [=, lastProfile = std::shared_ptr<Profile>(),
                                                     lastConfig = std::shared_ptr<Config>()]() mutable {
    const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
    const auto config = MetaServer::ConfigThatAvailableAfterInitialize();
    // The exchange returns the object seen before. At first that is null, so the profile already
    // present is spoiled in the first frame.
    if (profile && std::exchange(lastProfile, profile) != profile) spoilProfile(*profile);
    if (config && std::exchange(lastConfig, config) != config) spoilConfig(*config);
  });
}

struct Damage {
  const char* name;
  std::function<void(Profile&)> profile;
  std::function<void(Config&)> config;
  // Go to Screens in this order, and then one by one to the reveals.
  std::array<std::string, 4> ids = {"usa_tank", "usa_general_scout", "usa_tank_winter", "ThreeBridges"};
};

class BrokenContent : public Presser, public ::testing::WithParamInterface<Damage> {
 protected:
  // The screen opens, or the client declines; either way the player goes on.
  void Visit(const std::string& name, const std::function<void()>& open) {
    // After a failure the client may be stuck anywhere, so further visits would only repeat the
    // first error under other names.
    if (HasFailure()) return;
    SCOPED_TRACE(name);
    Tell(name);
    open();
    Wait(1s);
    for (int presses = NumberFrom("GAME_RANDOM_STEPS", 1); presses > 0; --presses) PressAnything();
    BackToMenu();
  }
};

// The last two keep the default ids: the player then no longer owns them, or the configuration no
// longer lists them.
INSTANTIATE_TEST_SUITE_P(, BrokenContent,
                         ::testing::Values(Damage{"UnknownIds",
                                                  [](Profile& profile) { AddUnknownIds(*profile.inventory); },
                                                  &AddUnknownIds<Config>,
                                                  {kUnknown, kUnknown, kUnknown, kUnknown}},
                                           Damage{"HollowProfile", &Hollow<Profile>, [](Config&) {}},
                                           Damage{"EmptyConfiguration", [](Profile&) {}, &Hollow<Config>}),
                         [](const auto& run) { return run.param.name; });

TEST_P(BrokenContent, LetsEveryScreenOpenOrDecline) {
  const auto& [name, profile, config, ids] = GetParam();
  Start({.player = "veteran", .checksScreens = false, .endsInMenu = false});
  BackToMenu();
  // Begins only once the menu is open, so the start itself runs on intact content. The
  // subscription has to live until the test ends, as each new profile must be spoiled as well.
  const auto spoiling = Spoil(profile, config);
  // The names are gathered before the first press, since the controls seen now may be gone after
  // it. The set visits a name that several controls share only once.
  std::set<std::string> buttons;
  for (const auto& control : SeenControls()) buttons.insert(control->Name());
  for (const auto& button : buttons) Visit(button, [&] { PressFirst({button.c_str()}); });
  for (const auto& [screen, instruction] : Screens(ids[0], ids[1], ids[2], ids[3]))
    Visit(screen, [&] { GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(instruction); });
  for (const auto& id : ids)
    Visit("reveal of " + id, [&] {
      // Asks for three of the item, as in "usa_tank#3", and parses that against the spoiled
      // configuration.
      GlobalServices::Get<IRewardsDisplayer>()->Show(
          {.addedItems = ItemParser::Parse(id + "#3", *MetaServer::Config())}, false);
    });
  std::cout << std::endl;
  // Printed before they are allowed, so that the test's output still tells what the client
  // complained of.
  for (const auto& error : Errors()) std::cout << "ERROR " << error << std::endl;
  AllowError("");  // A screen that declines may say why.
}

// As a backend that is ahead of its clients would fill it: for each choice that an entry makes there is another one,
// with a value that this version doesn't know.
template <class T>
void AddLaterKinds(const protomodel::Map<std::string, protomodel::Part<T>>& known,
                   protomodel::Map<std::string, protomodel::Part<T>>& later) {
  if (known.empty()) return;
  T::VisitFields([&](int, std::string_view name, auto field) {
    // Starts from a fresh copy for each field, so that an entry has a single unknown value and an
    // error points to one choice.
    T entry = *known.begin()->second;
    if constexpr (std::is_enum_v<std::remove_cvref_t<decltype(entry.*field)>>) {
      // The field's name makes the id unique: one called kind would give from_tomorrow_kind.
      const auto id = Format("{0}_{1}", kUnknown, name);
      if constexpr (requires { entry.id = id; }) entry.id = id;
      entry.*field = static_cast<std::remove_cvref_t<decltype(entry.*field)>>(99);
      later.Set(id, std::move(entry));
    }
  });
}

TEST_F(Journey, KindsOfALaterVersionCloseNoScreen) {
  // This first start only provides the known configuration, from which the later one is made. The
  // second start gets the result as JSON.
  Start({.player = "veteran", .checksScreens = false});
  const auto known = MetaServer::Config();
  Config later;
  AddLaterKinds(known->cards, later.cards);
  AddLaterKinds(known->generalCards, later.generalCards);
  AddLaterKinds(known->shopItems, later.shopItems);
  AddLaterKinds(known->unitSkins, later.unitSkins);
  later.subOffers.Set("officer_pack", *known->subOffers.At("officer_pack"));
  later.subOffers.At("officer_pack")->firstCurrencyId = static_cast<protomodel::common::CurrencyId>(99);
  later.eventsCollection = known->eventsCollection;
  later.eventsCollection->draws.At("draw_units")->currencyId = static_cast<protomodel::common::CurrencyId>(99);
  auto card = *known->cards.At("usa_tank");
  // A tier is a plain number and not an enumeration, so AddLaterKinds passes over it and it needs
  // a card of its own.
  card.combatParameters->tier = 99;
  card.id = "tier_from_tomorrow";
  later.cards.Set(card.id, card);
  for (const auto& [id, item] : known->shopItems) {
    if (item->previewUnits.empty()) continue;
    later.shopItems.Set(id, *item);
    // Each preview names a known card and the one with the unknown tier, so the client has to cope
    // with both in one list.
    later.shopItems.At(id)->previewUnits = "usa_tank, " + card.id;
  }
  for (const auto& [id, need] : known->needs) {
    later.needs.Set(id, *need);
    later.needs.At(id)->comparison = 99;
  }

  Start({.player = "veteran", .config = protomodel::ToJson(later), .checksScreens = false});
  // Cards that nobody owns might never be drawn in full. The player gets each new one with the
  // tank's values, and the restart below begins with that profile.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
    auto& owned = profile.inventory->cards;
    const auto tank = *owned.At("usa_tank");
    for (const auto& [id, entry] : later.cards) owned.Set(id, tank);
  });
  Restart();
  AllowError("skipping");  // The player may own cards that the client doesn't know.
  for (const auto& [name, way] : Screens("usa_tank", "usa_general_scout", "usa_tank_winter", "ThreeBridges")) {
    ExpectMenu();
    SCOPED_TRACE(name);
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(way);
    Wait(1s);
    // One step back may end on another screen, so this repeats until the main window is on top.
    do {
      ReturnToMenu(*this);
      Wait(1s);
    } while (TopWindow() != "MetaMainUIWindow");  // Some lead on to another screen.
    for (const auto& error : Errors()) {
      ADD_FAILURE() << error;
      // Allowed once reported, so that it counts for the screen where it first came up and not for
      // each one after it.
      AllowError(error);
    }
  }
}

}  // namespace
}  // namespace game
