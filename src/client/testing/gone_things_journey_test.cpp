// What a screen shows may be gone while it is open: its time is over, the backend has taken it back, or a login has
// brought a configuration without it. Whatever is pressed then does no harm, nothing of it is sold any more, and a way
// leads back.
#include <algorithm>
#include <set>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "client/testing/passing_time.h"
#include "client/testing/screens.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "net/service/service_manager.h"
#include "platform/ui/keyboard.h"
#include "protomodel/all_messages.h"
#include "protomodel/clock.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::config::Config;

// The order counts: NameOf uses the value as an index into its list of names, so a new loss needs
// its name at the same position there, and a case in Lose.
enum class Loss : std::uint8_t { TimeOver, TakenBack, NotConfigured };

struct Destination {
  std::string screen;  // the main menu without a name
  std::string way;     // what is clicked there before
  // Makes PressAll wait 5s instead of 300ms after each press, and fail if the window "Sheet" is on
  // top then.
  bool sellsWhatEnds = false;
};

// An empty screen with a way is opened by a click in the menu; both empty means the menu itself.
// Any other name has to be one that Screens gives, because Open goes nowhere for a name it doesn't
// find.
const Destination kPlaces[] = {
    {""},
    {"", "CustomPopupBanner"},
    {"battle pass"},
    {"battle pass", "BuyNextLevelButton"},
    {"price of the pass", "", true},
    {"rating road"},
    {"marathon"},
    {"rear support"},
    {"subscription"},
    {"", "OffersBanner/Offer1", true},
    {"events Gacha"},
    {"events Gacha", "InGameRulesButton"},
    {"events Draw"},
    {"events Draw", "SelectButton"},
    {"events Other"},
    {"events Other", "SprintPage/BuyButton", true},
    {"shop SpecialOffers"},
    {"shop LootBoxes", "Lootboxes/SlotCurrencyImage"},
    {"new skin"},
};

// What comes and goes with seasons, events and the player's progress.
void TakeBack(Profile& profile) {
  profile.battlePass = {};
  profile.dailyOffers = {};
  profile.dailyLootboxes = {};
  profile.dailyQuestsSession = {};
  profile.offersCollection = {};
  profile.marathon = {};
  profile.mailbox = {};
  profile.eventsCollection = {};
  profile.leagues = {};
  profile.subscription = {};
  profile.growthFunds = {};
  // Only these parts of the inventory are emptied; the rest of it stays with the player.
  profile.inventory->hornOfPlenty = {};
  profile.inventory->jokers = {};
  profile.inventory->masteryJokers = {};
}

void TakeOut(Config& config) {
  config.battlePasses = {};
  config.weeklyQuests = {};
  config.quests = {};
  config.dailyQuests = {};
  config.dailyQuestSessionReward = {};
  config.events = {};
  config.gachaEvents = {};
  config.sprintEvents = {};
  config.eventsCollection = {};
  config.contests = {};
  config.leaderboards = {};
  config.offers = {};
  config.subOffers = {};
  config.dynamicOffers = {};
  config.shopItems = {};
  config.dailyOffersItems = {};
  config.growthFund = {};
  config.growthFunds = {};
  config.leagues = {};
  config.ratingRewards = {};
  config.marathonDays = {};
  config.hornOfPlentyLeagues = {};
  config.customPopupPages = {};
  config.customPopupTriggers = {};
  config.unitSkins = {};
  config.subscriptionSettings = {};
  config.ads = {};
}

// Names joined from the root down: a "Buy" within "Panel" within "Shop" gives "Shop/Panel/Buy".
// Siblings of the same name share one path, so PressNext takes them for one control.
std::string PathTo(const GameObject& control) {
  std::string path = control.Name();
  for (auto above = control.GetTransform()->Parent(); above; above = above->Parent())
    path.insert(0, above->Name() + "/");
  return path;
}

class GoneThings : public Journey, public ::testing::WithParamInterface<Loss> {
 protected:
  // The clock begins before the client starts, since the client is given its device. The profile
  // and the configuration are copied once the menu is there, still whole, for BringBack to
  // restore.
  void Begin() {
    _time.Begin();
    Start({.player = "veteran",
           .services = [this](ContainerBuilder& builder) { builder.RegisterInstance(_time.Device()); },
           .checksScreens = false});
    ExpectMenu();
    _profile = *MetaServer::Profile();
    _config = *MetaServer::Config();
  }

  void Open(const Destination& place) {
    for (const auto& [name, way] : Screens("usa_tank", "usa_general_scout", "usa_tank_winter", "ThreeBridges"))
      if (name == place.screen) GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(way);
    if (!place.way.empty()) Click(place.way);
    // The menu has to be on top if it is the place itself, and must not be for any other place.
    const bool isMenu = place.screen.empty() && place.way.empty();
    Until([&] { return (TopWindow() == kMenu) == isMenu && !UIService::IsBusy(); }, place.screen + " " + place.way);
    Wait(500ms);
  }

  void Lose() {
    switch (GetParam()) {
      case Loss::TimeOver: _time.Pass(24h * 45); break;
      case Loss::TakenBack: Edit(&TakeBack); break;
      case Loss::NotConfigured: {
        // A copy is emptied, as BringBack logs in with the whole one later.
        auto config = _config;
        TakeOut(config);
        LogInWith(std::move(config));
      }
    }
    Wait(40ms);
  }
  void BringBack() {
    // Passing the negative of what has passed brings the clock back to its start: after 45 days it
    // goes back 45 days.
    _time.Pass(-_time.Passed());
    if (GetParam() == Loss::NotConfigured) LogInWith(_config);
    // Done after every kind of loss, because the presses may have changed the profile, too.
    Edit([this](Profile& profile) { profile = _profile; });
  }

  // Until the screen is left, or nothing new is there to be pressed. Says which.
  bool PressAll(const Destination& place, std::set<std::string>& pressed) {
    // Read after the loss: if that has closed the screen by itself, the controls of whatever is on
    // top now are pressed.
    const auto window = TopWindow();
    while (PressNext(window, pressed)) {
      Wait(place.sellsWhatEnds ? 5s : 300ms);  // A purchase is noted at the backend before the store asks for money.
      if (place.sellsWhatEnds) EXPECT_NE(TopWindow(), "Sheet") << "The player is asked to pay for it.";
      // Closes what the press has opened above the screen, with three tries at most. If the screen
      // doesn't come back, the caller has to open it anew.
      for (int tries = 0; tries < 3 && TopWindow() != window && TopWindow() != kMenu; ++tries) {
        Keyboard::Press(Key::Escape);
        Wait(40ms);
        Keyboard::Release(Key::Escape);
        Wait(400ms);
      }
      if (TopWindow() != window) return false;
    }
    return true;
  }

  void GoBack() {
    for (int tries = 0; tries < 10; ++tries) {
      ReturnToMenu(*this);
      Wait(200ms);
      if (TopWindow() == kMenu && HearsRequests()) return;
    }
    // This doesn't end the test; the loop goes on with BringBack and the next place.
    ADD_FAILURE() << "The menu hears nothing.";
  }

 private:
  void Edit(const std::function<void(Profile&)>& edit) {
    // Kept to tell when the client has another profile than this one, so that callers go on only
    // after the edit has arrived.
    const auto before = MetaServer::Profile();
    StandIn().EditProfile(before->Id(), edit);
    Until([&] { return MetaServer::Profile() != before; }, "the new profile");
  }
  // Raises the event of a successful login within the client and doesn't wait for its effects.
  static void LogInWith(Config config) {
    const auto login = std::make_shared<protomodel::rpc::LoginResponse>();
    login->configPartial = std::move(config);
    login->time = protomodel::DeviceNow();
    MetaServer::Instance()->Services()->OnAuthenticatedSuccess.Raise(login);
  }

  bool PressNext(const std::string& window, std::set<std::string>& pressed) {
    constexpr const char* kWaysOut[] = {"Back",         "Close",         "CloseButton", "BackgroundButton",
                                        "AvatarButton", "Coins",         "Tokens",      "Tickets",
                                        "SkillPoints",  "FriendsButton", "Header",      "Settings"};
    for (const auto& control : SeenControls()) {
      if (!control) continue;  // Its window has closed by itself.
      const auto path = PathTo(*control);
      // The path is noted last, only for controls of this window that are no way out, and before
      // the press. So one that can't be pressed isn't tried again, and PressAll comes to an end.
      if (std::ranges::count(kWaysOut, control->Name()) > 0 || path.find(window) == path.npos ||
          !pressed.insert(path).second)
        continue;
      if (!FreePointOf(control)) {
        ScrollTo(control);
        Wait(40ms);
      }
      // Asked again, since the control may have gone while the list scrolled.
      if (control && PressAnyOf({control})) return true;
    }
    return false;
  }

  PassingTime _time;
  Profile _profile;
  Config _config;
};

std::string NameOf(const ::testing::TestParamInfo<Loss>& run) {
  constexpr const char* kNames[] = {"TimeOver", "TakenBack", "NotConfigured"};
  return kNames[static_cast<int>(run.param)];
}

INSTANTIATE_TEST_SUITE_P(, GoneThings, ::testing::Values(Loss::TimeOver, Loss::TakenBack, Loss::NotConfigured),
                         &NameOf);

TEST_P(GoneThings, DoNoHarm) {
  Begin();
  AllowError("Unable to ");  // The backend refuses what is gone.
  for (const auto& place : kPlaces) {
    SCOPED_TRACE(place.screen + " " + place.way);
    std::set<std::string> pressed;
    // The set of pressed paths outlives the rounds. If the second of three controls leaves the
    // screen, the first round presses two and the next one only the third. GoBack and BringBack
    // also run after the last round, so the next place starts from the menu with everything there.
    for (bool isDone = false; !isDone; GoBack(), BringBack()) {
      Open(place);
      Lose();
      isDone = PressAll(place, pressed);
    }
  }
  // The log may tell what the profile or the configuration lacks, but nothing fails for want of it.
  if (GetParam() == Loss::TimeOver) return;
  // Errors that mention an exception stay unallowed.
  for (const auto& error : Errors())
    if (error.find("Exception") == error.npos) AllowError(error);
}

}  // namespace
}  // namespace game
