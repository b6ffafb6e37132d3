// Models of ranked and what-if matches: who may play them, and for what.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/core/object.h"
#include "protomodel/config/config.h"
#include "protomodel/events/contest.proto.h"
#include "protomodel/player/profile.h"

namespace game {
class ContainerBuilder;
}

namespace protomodel::events {

class IContestMatchProvider;

// The terms of one kind of match, at the moment of the question.
class IContestMatchModel : public virtual game::Object {
 public:
  virtual bool IsModeAvailable() = 0;
  virtual int MatchTicketsPrice() = 0;
  virtual bool IsEnoughTicketsForPlay() = 0;
  virtual int RequiredCardsInDeckCount() = 0;
  virtual std::string AdsPlacementId() = 0;  // of the ad that can be watched in place of a ticket
  virtual bool CanPlayForAds() = 0;
};

// The base of the models. Before the first login everything is closed.
class ContestMatchModel : public game::Implements<IContestMatchModel> {
 public:
  ContestMatchModel(player::GetProfile getProfile, config::GetConfig getConfig,
                    std::shared_ptr<IContestMatchProvider> contestMatchProvider);

 protected:
  std::shared_ptr<const player::Profile> Profile() const;
  std::shared_ptr<const config::Config> Config() const;
  // Whether the player may enter the mode. An announced contest opens it already.
  bool IsOpen(requests::BattleMode battleMode, ContestMode mode, std::string_view featureId) const;

 private:
  player::GetProfile _getProfile;
  config::GetConfig _getConfig;
  std::shared_ptr<IContestMatchProvider> _contestMatchProvider;
};

class RankedMatchModel final : public ContestMatchModel {
 public:
  using ContestMatchModel::ContestMatchModel;

  bool IsModeAvailable() override;
  int MatchTicketsPrice() override { return 1; }
  bool IsEnoughTicketsForPlay() override;
  int RequiredCardsInDeckCount() override { return 8; }
  std::string AdsPlacementId() override;
  bool CanPlayForAds() override;
  bool HasFreeTickets() const;  // whether an ad may stand in for a ticket once more today
};

class WhatIfMatchModel final : public ContestMatchModel {
 public:
  using ContestMatchModel::ContestMatchModel;

  bool IsModeAvailable() override;
  int MatchTicketsPrice() override { return 0; }
  bool IsEnoughTicketsForPlay() override { return true; }
  int RequiredCardsInDeckCount() override { return 0; }
  std::string AdsPlacementId() override { return {}; }
  bool CanPlayForAds() override { return true; }
};

class IContestMatchModelProvider : public virtual game::Object {
 public:
  virtual std::shared_ptr<IContestMatchModel> GetContestMatchModel(ContestMode mode) = 0;
};

class ContestMatchModelProvider final : public game::Implements<IContestMatchModelProvider> {
 public:
  ContestMatchModelProvider(std::shared_ptr<RankedMatchModel> ranked, std::shared_ptr<WhatIfMatchModel> whatIf);

  // Raises a not-implemented error for an unknown mode.
  std::shared_ptr<IContestMatchModel> GetContestMatchModel(ContestMode mode) override;

 private:
  std::shared_ptr<RankedMatchModel> _ranked;
  std::shared_ptr<WhatIfMatchModel> _whatIf;
};

// Needs the functions that give the current profile and configuration.
void RegisterContestMatches(game::ContainerBuilder& builder);

}  // namespace protomodel::events
