// Windows outlive a visit, and whatever the next one doesn't set anew stays as it was.
#include <algorithm>
#include <map>
#include <regex>

#include "client/testing/journey.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "platform/core/format.h"
#include "platform/scene/transform.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"

namespace game {
namespace {

using namespace std::chrono_literals;

using Look = std::map<std::string, std::string>;

// What each object shows, by its path. Countdowns go on between two visits.
void Note(const Transform& object, const std::string& path, Look& look) {
  auto& shown = look[path];
  shown = object.GetGameObject()->IsActive() ? "shown" : "hidden";
  if (!object.GetGameObject()->IsActive()) return;
  static const std::regex s_countdown(R"((\d+[dhms] ?)+)");
  if (const auto label = object.GetComponent<Label>())
    shown += Format(" \"{0}\"", std::regex_replace(label->GetText(), s_countdown, "(time)"));
  if (const auto image = object.GetComponent<Image>()) shown += image->GetSprite() ? " with a picture" : "";
  std::map<std::string, int> namesakes;
  for (const auto* const child : object.ChildList())
    Note(*child, Format("{0}/{1}{2}", path, child->Name(), ++namesakes[child->Name()]), look);
}

TEST_F(Journey, ScreensLookAsOnTheFirstVisit) {
  Start({.player = "veteran", .checksScreens = false});
  for (const std::string button :
       {"BattleButton", "TroopsButton", "ShopButton", "DrawButton", "EventsButton", "GachaButton", "BattlePassButton",
        "RatingRoadButton", "NewbieMarathonButton", "LeaderboardStatus", "RearSupportBanner", "SubscriptionButton",
        "CustomPopupBanner", "OffersBanner/Offer1", "AvatarButton", "FriendsButton", "SettingsButton"}) {
    SCOPED_TRACE(button);
    Look looks[2];
    for (auto& look : looks) {
      Click(button);
      Until([&] { return TopWindow() != kMenu; }, "the screen");
      Wait(3s);
      const auto hasAllPictures = [&] {  // Portraits are drawn beside the game, which is faster here than the clock.
        look.clear();
        Note(*SeenWindows().front()->GetTransform(), "", look);
        return std::ranges::none_of(look, [](const auto& object) {
          return object.first.find("/LoadingObj") != std::string::npos && object.second.starts_with("shown");
        });
      };
      Until(hasAllPictures, "the pictures");
      ReturnToMenu(*this);
      ExpectMenu();
    }
    for (const auto& [path, shown] : looks[0]) EXPECT_EQ(looks[1][path], shown) << path;
  }
}

}  // namespace
}  // namespace game
