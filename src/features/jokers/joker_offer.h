// Sells the last shards that a card lacks for its next level, as jokers for tokens.
#pragma once

#include <memory>
#include <string>

#include "framework/time/time_service.h"
#include "meta/rules/joker_rules.h"
#include "platform/core/container.h"
#include "platform/tasks/latest_load.h"
#include "ui/routes/jokers.h"

namespace game::jokers {

// Remembers between calls whether opening the window already brought an offer, which the shard
// offers can respect. The saved time of the last show lives in storage instead, so it outlasts
// this object.
class JokerOfferService final : public Implements<IJokerOfferService> {
 public:
  explicit JokerOfferService(std::shared_ptr<ITimeService> timeService) : _timeService(std::move(timeService)) {}

  bool IsPossibleToUpgrade(const std::string& cardId, const Config& config, const Profile& profile) override;
  // For a caller that already holds the card: it is passed on to the rules, while the overload by
  // id passes null in its place.
  bool IsPossibleToUpgrade(const Card& card, const Config& config, const Profile& profile) override;
  bool TryShowOfferOnWindowOpen(const std::string& cardId, const Config& config, const Profile& profile) override;
  // Despite its name, success is also called with false when the player declines or the purchase
  // fails.
  bool TryShowOfferByShards(const std::string& cardId, const Config& config, const Profile& profile,
                            bool checkWindowShown, Finished success) override;
  bool TryShowOfferByShards(const Card& card, const Config& config, const Profile& profile, bool checkWindowShown,
                            Finished success) override;
  // Call it whenever the card's window closes. Otherwise the flag stays set and keeps holding back
  // shard offers that check it.
  void WindowClosed() override;

 private:
  bool TryShowInternal(const std::string& cardId, const Card* card, const Config& config, const Profile& profile,
                       Finished result);
  Task<> Show(std::string cardId, JokerRules::Offer offer, Finished result);

  const std::shared_ptr<ITimeService> _timeService;
  bool _wasShownOnWindowOpen = false;
  LatestLoad _cardScreen;  // An offer that waits for it to have opened goes with it.
};

void RegisterJokerOffer(ContainerBuilder& builder);

}  // namespace game::jokers
