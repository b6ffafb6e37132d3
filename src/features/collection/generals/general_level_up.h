// Raises a general's level for his shards, and says what stands in the way.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/collection/generals/general_views.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/cards/general.proto.h"
#include "ui/routes/card_sources.h"
#include "ui/widgets/progress_bars.h"

namespace protomodel::player {
struct Profile;
}

namespace game::collection {

enum class UpgradeButtonState : std::int32_t {
  Locked,
  MaxLevel,
  Available,
  AvailableNotEnoughShards,
  NotEnoughNation,  // he has reached the player's level in his nation
  GetNow,           // the player lacks him, and an event gives him
  NotFoundYet,
  UseJokersAvailable,
  GetInOffer,
};

class GeneralMetaLevelUpGroup final : public Component {
 public:
  void Initialize(std::string generalId);
  void UpdateState();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  using General = protomodel::cards::General;

  UpgradeButtonState GetButtonState(const General* general, const protomodel::cards::GeneralCardConfig* config);
  void ShowNationProgress(protomodel::cards::Nation nation);
  Task<> IncreaseLevel();
  Task<> OfferJokers();
  void HandleMissingShards();
  void GetNow();
  void GoToOffer();
  void ExplainNationLevel();

  std::vector<Ref<GameObject>> _states;  // by UpgradeButtonState; some may be missing
  Ref<Label> _levelText;
  std::vector<Ref<Label>> _costTexts;
  Ref<Label> _nationLevelRequired;
  Ref<Label> _nationExpText;
  Ref<ProgressBar> _levelProgress;
  Ref<TooltipNationLevel> _nationTooltip;
  Ref<UIButton> _levelUpButton;
  Ref<UIButton> _levelUpNoShardsButton;
  Ref<UIButton> _notEnoughNationButton;
  Ref<UIButton> _getNowButton;
  Ref<UIButton> _goToOfferButton;
  Ref<UIButton> _useJokersButton;

  std::string _generalId;
  std::optional<CardProposal> _cardProposal;
  OneAtATime _upgrade;
  Subscription _onProfile;
};

}  // namespace game::collection
