// Caches of where cards can be had: each is an index of the configuration, which every login builds anew. What is
// running and what the player has taken already is looked up in his profile.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "ui/items/higher_services.h"
#include "ui/routes/card_sources.h"

namespace game {
class ContainerBuilder;
class ITimeService;
class Resolver;
}  // namespace game

namespace game::events {

using protomodel::config::Config;
using protomodel::config::GetConfig;
using protomodel::player::GetProfile;
using protomodel::player::Profile;

// Units that no ordinary lootbox holds.
class LimitedCardsCache final : public Implements<ILimitedCardsCache> {
 public:
  explicit LimitedCardsCache(const GetConfig& getConfig);
  void SubscribeToServerEvents();
  bool IsCardLimited(const std::string& cardId) const override { return _cardIds.contains(cardId); }

 private:
  void FillLimitedCardIds(const Config& config);

  std::set<std::string> _cardIds;
};

class DrawGuaranteedCardsCache final : public Implements<IDrawGuaranteedCardsCache> {
 public:
  explicit DrawGuaranteedCardsCache(GetConfig getConfig);
  void SubscribeToServerEvents();
  std::optional<std::string> TryFindEventIdByCard(const std::string& cardId, const Profile& profile,
                                                  const Config& config) const override;

 private:
  void Fill(const Config& config);

  const GetConfig _getConfig;
  std::map<std::string, std::set<std::string>> _cardIdsByDrawId;
};

// Cards, generals and jokers in the rewards of offers.
class OffersCardsCache final : public Implements<IOfferCardsCache> {
 public:
  OffersCardsCache(std::shared_ptr<ITimeService> timeService, GetConfig getConfig, GetProfile getProfile);
  void SubscribeToServerEvents();
  std::optional<std::string> TryFindOfferByCardIdInReward(const std::string& cardId) override;

 private:
  // The league for whose players a lootbox gives the card; nullopt when all get it. The first record of a card stays.
  using League = std::optional<int>;

  void FillCache();
  void ProcessSlotReward(const std::string& offerId, std::string_view reward, const Config& config);

  const std::shared_ptr<ITimeService> _timeService;
  const GetConfig _getConfig;
  const GetProfile _getProfile;
  std::map<std::string, std::map<std::string, League>> _offerIdsByCardId;
};

// Generals in the rewards of sprints.
class SprintEventCardsCache final : public Object {
 public:
  SprintEventCardsCache(GetConfig getConfig, GetProfile getProfile);
  void SubscribeToServerEvents();
  // A running sprint with a reward that gives the card and that the player hasn't taken.
  std::optional<std::string> TryFindEventIdByCard(const std::string& cardId) const;

 private:
  using Position = std::pair<int, bool>;  // the points, and whether the reward is a premium one

  void FillCache();

  const GetConfig _getConfig;
  const GetProfile _getProfile;
  std::map<std::string, std::map<std::string, std::set<Position>>> _eventIdsByCardId;
};

class CardProposalFinderService final : public Implements<ICardProposalFinderService> {
 public:
  CardProposalFinderService(std::shared_ptr<OffersCardsCache> offers, std::shared_ptr<DrawGuaranteedCardsCache> draws,
                            std::shared_ptr<SprintEventCardsCache> sprints, GetConfig getConfig, GetProfile getProfile)
      : _offers(std::move(offers)),
        _draws(std::move(draws)),
        _sprints(std::move(sprints)),
        _getConfig(std::move(getConfig)),
        _getProfile(std::move(getProfile)) {}

  std::optional<CardProposal> TryFindCardProposal(const std::string& cardId) override;

 private:
  const std::shared_ptr<OffersCardsCache> _offers;
  const std::shared_ptr<DrawGuaranteedCardsCache> _draws;
  const std::shared_ptr<SprintEventCardsCache> _sprints;
  const GetConfig _getConfig;
  const GetProfile _getProfile;
};

void RegisterCardSources(ContainerBuilder& builder);
void StartCardCaches(Resolver& services);  // before the first login

}  // namespace game::events
