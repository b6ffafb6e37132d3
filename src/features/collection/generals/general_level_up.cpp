/*
 * Lets the player raise a general's level, or leads him to where the missing shards can be had.
 * UpdateState reads the general from the profile, has GetButtonState choose one state and shows
 * the object that belongs to it; it runs on Initialize, on enabling and on profile changes.
 * GetButtonState also renews _cardProposal, which GetNow and GoToOffer read on a later click. A
 * successful level-up doesn't redraw anything itself but relies on the profile subscription.
 */
#include "features/collection/generals/general_level_up.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/events/meta_events.h"
#include "meta/rules/nation_progress.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/progress/progress.proto.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/higher_services.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/critical_popups.h"
#include "ui/routes/jokers.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/routes/progress_states.h"
#include "ui/screens/screen_events.h"
#include "ui/screens/window_buttons.h"
#include "ui/windows/ui_service.h"

namespace game::collection {

// The declaration is enough for Type::Of in GoToOffer. It stands outside the unnamed namespace
// because inside it would name a different class.
class GeneralInfoUIWindow;

namespace {

constexpr auto kOfficerJokerId = "joker_generals";

// The price of leaving the given level: a general at level 3 pays the entry for 3 to reach 4.
int CostOf(int level) { return MetaServer::Config()->generalsSettings.OrEmpty().upCostByLevel.Get(level); }

NationProgress ProgressOf(protomodel::cards::Nation nation) {
  return NationProgress::Of(MetaServer::Profile()->ExperienceByNation(nation), *MetaServer::Config());
}

// Refers into the profile as it is at the time of the call, and is empty if the player lacks the
// general. Code that keeps the general for longer calls Hold on it.
const protomodel::Part<protomodel::cards::General>& FindGeneral(const std::string& id) {
  return MetaServer::Profile()->inventory.OrEmpty().generals.Get(id);
}

// Title, text and button are localisation terms. Without onAccept the popup is a mere notice.
void ShowPopup(const char* title, const char* text, const char* button, std::function<void()> onAccept = nullptr) {
  const auto popup = UIServiceCritical::Get<WidgetPopupInfo>();
  popup->InitLocalizedText(title, text, button, std::move(onAccept));
  popup->GoWith(UIService::UntilLeft());
  UIServiceCritical::Show<WidgetPopupInfo>(true).Forget();
}

// A player who waits with a team can't leave.
template <class Leave>
void LeaveUnlessInTeam(Leave leave) {
  if (UIServiceUtils::IsPlayerInTeamAtHub())
    UIServiceUtils::OpenDeniedPlayerInTeamPopup().Forget();
  else
    leave(*GlobalServices::Get<ILegacyStateSwitcher>());
}

void ShowOfferPopup(const std::string& offerId) {
  ShowPopup("UnitInfoScreen/GENERAL_OFFER_FOUND_TITLE", "UnitInfoScreen/GENERAL_OFFER_FOUND_DESC",
            "UnitInfoScreen/GENERAL_BUTTON_LOOK_AT", [offerId] {
              LeaveUnlessInTeam([&](ILegacyStateSwitcher& to) {
                to.GoToShop(ShopGroup::SpecialOffers, offerId, NavigationType::shards, "");
              });
            });
}

void ShowEventPopup(const std::string& eventId, InGameEventsUIWindowMode mode) {
  ShowPopup("UnitInfoScreen/GENERAL_EVENT_FOUND_TITLE", "UnitInfoScreen/GENERAL_EVENT_FOUND_DESC",
            "UnitInfoScreen/GENERAL_BUTTON_LOOK_AT", [=] {
              GlobalServices::Get<ILegacyStateSwitcher>()->GoToState(GoTo<IInGameEventsState>(
                  GlobalServices::Get<Resolver>(), {.GameEventsUIWindowMode = mode, .ActiveEventId = eventId}));
            });
}

// Called after the server has accepted the level-up. The general is looked up again for his
// present level, but the cost has to be passed in: once he has gone from 3 to 4, CostOf would give
// the price of the next step.
void ReportSpending(const std::string& generalId, int cost) {
  const auto& general = FindGeneral(generalId);
  if (!general) return;
  ZellAnalytics::ItemSpent({generalId, cost, ItemSpendItemType::generalCard}, NonItemGainType::GeneralLvlUp,
                           {.general = ItemSpentLvlUp{generalId, general->level}});
  if (const auto& config = MetaServer::Config()->generalCards.Get(generalId))
    ZellAnalytics::CardLevelUpgrade(generalId, "General", config->nation, general->level,
                                    CardLevelUpgradeType::Training);
}

}  // namespace

void GeneralMetaLevelUpGroup::Visit(Fields& fields) {
  fields("_states", _states);
  fields("_levelText", _levelText);
  fields("_costTexts", _costTexts);
  fields("_nationLevelRequired", _nationLevelRequired);
  fields("_nationExpText", _nationExpText);
  fields("_levelProgress", _levelProgress);
  fields("_nationTooltip", _nationTooltip);
  fields("_levelUpButton", _levelUpButton);
  fields("_levelUpNoShardsButton", _levelUpNoShardsButton);
  fields("_notEnoughNationButton", _notEnoughNationButton);
  fields("_getNowButton", _getNowButton);
  fields("_goToOfferButton", _goToOfferButton);
  fields("_useJokersButton", _useJokersButton);
}

// Both level-up buttons lead to IncreaseLevel, which checks the shards itself, so it doesn't
// matter which of them was showing.
void GeneralMetaLevelUpGroup::OnWake() {
  _levelUpButton->ClickedAsync.Subscribe(this, &GeneralMetaLevelUpGroup::IncreaseLevel);
  _levelUpNoShardsButton->ClickedAsync.Subscribe(this, &GeneralMetaLevelUpGroup::IncreaseLevel);
  _useJokersButton->ClickedAsync.Subscribe(this, &GeneralMetaLevelUpGroup::OfferJokers);
  _notEnoughNationButton->Clicked.Subscribe(this, &GeneralMetaLevelUpGroup::ExplainNationLevel);
  _getNowButton->Clicked.Subscribe(this, &GeneralMetaLevelUpGroup::GetNow);
  _goToOfferButton->Clicked.Subscribe(this, &GeneralMetaLevelUpGroup::GoToOffer);
}

void GeneralMetaLevelUpGroup::OnEnable() {
  _onProfile = FollowProfile(this, [this] { UpdateState(); });
  UpdateState();  // the profile may have changed behind a popup
}

// Changes that come while the group is disabled are missed, which is why OnEnable updates at once.
void GeneralMetaLevelUpGroup::OnDisable() { _onProfile.End(); }

void GeneralMetaLevelUpGroup::Initialize(std::string generalId) {
  _generalId = std::move(generalId);
  UpdateState();
}

// Not a mere query: it also stores the proposal found for the general. The checks run from what
// can't be helped to what can: first ownership, then the level limits, then the shards and the
// ways to get more.
UpgradeButtonState GeneralMetaLevelUpGroup::GetButtonState(const General* general,
                                                           const protomodel::cards::GeneralCardConfig* config) {
  using enum UpgradeButtonState;
  _cardProposal = GlobalServices::Get<ICardProposalFinderService>()->TryFindCardProposal(_generalId);
  const bool isOffered = _cardProposal && _cardProposal->Type == ProposalType::Offer;
  // Without the general only the proposal counts: an offer gives GetInOffer, another kind GetNow,
  // and none NotFoundYet.
  if (!general || !config) {
    if (isOffered) return GetInOffer;
    return _cardProposal ? GetNow : NotFoundYet;
  }
  const auto profile = MetaServer::Profile();
  const auto& costs = MetaServer::Config()->generalsSettings.OrEmpty().upCostByLevel;
  // With 10 entries in the costs, a general at level 10 is at the top, while one at 9 goes on to
  // the next check.
  if (general->level >= static_cast<int>(costs.size())) return MaxLevel;
  // A general can't outgrow his nation: at level 5 with the nation at 5 he is held back, however
  // many shards he has.
  if (general->level >= profile->LevelByNation(config->nation)) return NotEnoughNation;
  if (general->shards >= CostOf(general->level)) return Available;
  if (isOffered) return GetInOffer;
  const auto jokers = GlobalServices::Get<IJokerOfferService>();
  return jokers->IsPossibleToUpgrade(_generalId, *MetaServer::Config(), *profile) ? UseJokersAvailable
                                                                                  : AvailableNotEnoughShards;
}

void GeneralMetaLevelUpGroup::UpdateState() {
  // The group can be enabled before Initialize has given it an id.
  if (_generalId.empty()) return;
  const auto general = FindGeneral(_generalId).Hold();
  const auto config = MetaServer::Config()->generalCards.Get(_generalId).Hold();
  const auto state = GetButtonState(general.get(), config.get());
  // The position in the list is the number of the state: Available is 2, so the third object is
  // shown and the others are hidden.
  for (int i = 0; const auto& look : _states) SetVisible(look, i++ == static_cast<int>(state));
  // A general whom the player lacks is shown at level 1, with the price of that level.
  const auto level = general ? general->level : 1;
  SetText(_levelText, level);
  for (const auto& text : _costTexts) SetText(text, CostOf(level));
  if (config) ShowNationProgress(config->nation);
}

void GeneralMetaLevelUpGroup::ShowNationProgress(protomodel::cards::Nation nation) {
  const auto progress = ProgressOf(nation);
  // A nation at level 0 is treated as being at 1, so the next level is at least 2: 0 gives 2, and
  // 4 gives 5. The tooltip below applies the same floor to the current level.
  _nationLevelRequired->SetText(TranslateWith("UnitInfoScreen/NATION_LEVEL", std::max(progress.level + 1, 2)));
  // Without a target there is nothing to count towards, and the text is cleared.
  _nationExpText->SetText(progress.target > 0 ? Format("{0} / {1}", progress.current, progress.target) : "");
  _levelProgress->SetValueImmediate(progress.Part());
  _nationTooltip->Setup(std::max(progress.level, 1), progress.current, progress.target);
}

// The turn is held until the coroutine ends, so a second click while the server's answer is
// awaited does nothing.
Task<> GeneralMetaLevelUpGroup::IncreaseLevel() {
  const auto turn = _upgrade.TryEnter();
  const auto general = FindGeneral(_generalId).Hold();
  if (!turn || !general) co_return;
  // Id and cost are copied before the wait, because the group may be given another general and the
  // profile may change meanwhile.
  const auto id = _generalId;
  const auto cost = CostOf(general->level);
  if (general->shards < cost) co_return HandleMissingShards();
  // Without a good answer it stops here, and nothing is reported, played or raised.
  if (!co_await AwaitAnswer([&] { return MetaServer::BatchLevelUpGeneral(id, 1); })) co_return;
  ReportSpending(id, cost);
  GlobalServices::Get<IOfficerInfoSoundsService>()->PlayOfficerLevelUp(id);
  UIService::RaiseNew<GeneralLevelUppedUIEvent>();
}

// Comes as often as the player asks for it, also when the screen has offered the jokers by itself.
Task<> GeneralMetaLevelUpGroup::OfferJokers() {
  const auto jokers = GlobalServices::Get<IJokerOfferService>();
  // The fourth argument is false here and true in HandleMissingShards, which is the next resort
  // when no joker offer appears.
  if (!jokers->TryShowOfferByShards(_generalId, *MetaServer::Config(), *MetaServer::Profile(), false, nullptr))
    HandleMissingShards();
  return CompletedTask();
}

// Tries the ways to get shards one by one and stops at the first that works: jokers, a draw event,
// an offer. The plain notice comes only when all have failed.
void GeneralMetaLevelUpGroup::HandleMissingShards() {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto jokers = GlobalServices::Get<IJokerOfferService>();
  if (jokers->TryShowOfferByShards(_generalId, *config, *profile, true, nullptr)) return;
  const auto draws = GlobalServices::Get<IDrawGuaranteedCardsCache>();
  if (const auto event = draws->TryFindEventIdByCard(_generalId, *profile, *config))
    return ShowEventPopup(*event, InGameEventsUIWindowMode::Draw);
  const auto offers = GlobalServices::Get<IOfferCardsCache>();
  // An offer with the general himself goes before one with the joker.
  for (const std::string& wanted : {_generalId, std::string(kOfficerJokerId)})
    if (const auto offer = offers->TryFindOfferByCardIdInReward(wanted)) return ShowOfferPopup(*offer);
  ShowPopup("UnitInfoScreen/GENERAL_INSUFFICIENT_CARDS_TITLE", "UnitInfoScreen/GENERAL_INSUFFICIENT_CARDS_DESC",
            "UnitInfoScreen/UNDERSTAND_BUTTON");
}

void GeneralMetaLevelUpGroup::GetNow() {
  // The proposal dates from the last UpdateState and may be absent.
  if (!_cardProposal) return;
  const auto& source = _cardProposal->Source;
  // Each case returns, so the error below is reached only by a type not listed here.
  switch (_cardProposal->Type) {
    case ProposalType::Sprint: return ShowEventPopup(source, InGameEventsUIWindowMode::Other);
    case ProposalType::Draw: return LeaveUnlessInTeam([&](ILegacyStateSwitcher& to) { to.GoToDraw(source); });
    case ProposalType::Offer: return ShowOfferPopup(source);
  }
  LoggerOf<GeneralMetaLevelUpGroup>().Error("Unknown proposal type:{0}", _cardProposal->Type);
}

void GeneralMetaLevelUpGroup::GoToOffer() {
  if (_cardProposal)
    GlobalServices::Get<ILegacyStateSwitcher>()->GoToOffer(_cardProposal->Source, Type::Of<GeneralInfoUIWindow>(), true,
                                                           true, true, nullptr);
}

// Shows the nation's level and experience in a tooltip at the button that was clicked.
void GeneralMetaLevelUpGroup::ExplainNationLevel() {
  const auto& config = MetaServer::Config()->generalCards.Get(_generalId);
  if (!config) return;
  const auto progress = ProgressOf(config->nation);
  TooltipExtensions::ShowSimpleTooltip(
      {Translate("WidgetTooltips/NATION_LEVEL_TITLE"),
       Format("{0}\n\n{1}\n\n{2}", Translate("WidgetTooltips/NATION_LEVEL_DESCRIPTION"),
              TranslateWith("WidgetTooltips/CURRENT_NATION_LEVEL", std::max(progress.level, 1)),
              TranslateWith("WidgetTooltips/CURRENT_NATION_EXP", progress.current, progress.target))},
      _notEnoughNationButton->GetTransform()->Position());
}

}  // namespace game::collection
