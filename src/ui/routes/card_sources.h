// Sources of cards: where one can be had at this moment.
//
//   if (const auto proposal = _cardSources->TryFindCardProposal(cardId))
//     _getButton->SetActive(proposal->Type == ProposalType::Offer);
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/core/object.h"

namespace game {

enum class ProposalType : std::uint8_t { Offer = 1, Draw, Sprint };

struct CardProposal {
  ProposalType Type{};
  std::string Source;  // the id of the offer or of the in-game event
};

class ICardProposalFinderService : public virtual Object {
 public:
  // An offer comes before a draw that is sure to give the card, and that before a sprint.
  virtual std::optional<CardProposal> TryFindCardProposal(const std::string& cardId) = 0;
};

class IOfferCardsCache : public virtual Object {
 public:
  // An offer that the player can buy, and that gives the card to players of his league.
  virtual std::optional<std::string> TryFindOfferByCardIdInReward(const std::string& cardId) = 0;
};

}  // namespace game
