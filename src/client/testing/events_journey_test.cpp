// Events: draws, supply drops, sprints and their leaderboards.
#include <gmock/gmock.h>

#include "client/testing/journey.h"
#include "framework/locators/global_services.h"
#include "platform/core/container.h"
#include "ui/routes/card_sources.h"

namespace game {
namespace {

TEST_F(Journey, ACardIsFoundWhereItCanBeHad) {
  Start({.player = "veteran"});
  Expect("MetaMainUIWindow");
  const auto finder = GlobalServices::Get<Resolver>()->Resolve<ICardProposalFinderService>();
  const struct {
    std::string card;
    ProposalType type;
    std::string source;
  } cases[] = {
      {"usa_super_heavy_tank", ProposalType::Draw, "draw_units"},
      {"usa_general_supply", ProposalType::Sprint, "sprint_victory"},
  };
  for (const auto& [card, type, source] : cases) {
    const auto proposal = finder->TryFindCardProposal(card);
    ASSERT_TRUE(proposal) << card;
    EXPECT_EQ(proposal->Type, type) << card;
    EXPECT_EQ(proposal->Source, source) << card;
  }
  EXPECT_FALSE(finder->TryFindCardProposal("usa_infantry"));
}

}  // namespace
}  // namespace game
