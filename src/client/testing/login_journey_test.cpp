#include <gmock/gmock.h>

#include "client/testing/journey.h"
#include "meta/server/meta_server.h"
#include "meta/testing/test_messages.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;

template <class Parts>
std::vector<std::string> IdsOf(const Parts& parts) {
  std::vector<std::string> ids;
  for (const auto& part : parts) ids.push_back(part->id);
  return ids;
}

TEST_F(Journey, ALoginBringsTheOfferTheEventsAndTheNewsOnce) {
  const auto at = [](const std::string& path) { return ValueAt(path, *MetaServer::Profile()); };
  // Asks the backend, behind whatever the login has made the client upload.
  const auto expectEachOnce = [&] {
    const auto fetched = MetaServer::GetProfile();
    Until([&] { return fetched.IsDone(); });
    EXPECT_THAT(IdsOf(fetched.Result()->offersCollection.OrEmpty().activeOffers), ElementsAre("starter"));
    EXPECT_THAT(IdsOf(fetched.Result()->eventsCollection.OrEmpty().activeEvents),
                ElementsAre("sprint_victory", "draw_skins", "quest_week"));
    EXPECT_EQ(at("/clientInfo/customPopups/popups"), R"({"news":{"id":"news","state":"Active"}})");
  };
  const auto started = [&] { return at("/offersCollection") + at("/eventsCollection"); };
  const auto today = [&] { return std::pair(at("/dailyQuestsSession"), at("/dailyOffers/lastGenerated")); };

  Start();
  expectEachOnce();
  const auto first = started();
  const auto [quests, dailyOffers] = today();

  Restart();
  expectEachOnce();
  EXPECT_EQ(started(), first);
  EXPECT_EQ(today(), std::pair(quests, dailyOffers));
  EXPECT_EQ(at("/info/sessionCounter"), "2");

  Restart(24h);
  expectEachOnce();
  EXPECT_EQ(started(), first);
  EXPECT_NE(today().first, quests);
  EXPECT_NE(today().second, dailyOffers);
  EXPECT_EQ(MetaServer::Profile()->dailyOffers->items.size(), 3u);
}

}  // namespace
}  // namespace game
