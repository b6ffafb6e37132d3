/*
 * Gathers what a running draw or gacha can give and shows it in a window of three groups with the
 * progress towards the guarantee. RulesOf joins the configuration with the player's event. Two
 * helpers turn its reward strings into items, one for lists with chances and one for the
 * guaranteed reward. The controller's Prepare passes the result to the view's Initialize, or goes
 * back when there are no rules.
 */
#include "features/events/draw/rules_window.h"

#include <algorithm>

#include "features/events/draw/draw_model.h"
#include "features/purchases/drop_chances.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/core/call_safely.h"
#include "platform/localisation/localisation.h"
#include "protomodel/events/draw.proto.h"
#include "protomodel/events/gacha.proto.h"
#include "ui/items/item_facts.h"

namespace game::events {
namespace {

const LoggerOf<DrawRulesController> s_log;

// Cards of units first, and then the rarest. The reward itself has that chance.
RewardItems ChancedItems(const std::string& reward, double rewardChance = 1) {
  // A reward that isn't configured gives no items, and Group::Show then hides its group.
  if (reward.empty()) return {};
  auto chances = purchases::ChanceGetter::GetChanceCollection(reward);
  // False sorts before true, so the negated test puts card shards in front, and within each half
  // the smaller chance comes first. Shards of 0.2 and 0.01 with another item of 0.05 end up as
  // shard 0.01, shard 0.2, other 0.05.
  StableSortBy(chances,
               [](const ChanceItem& chance) { return std::pair(!chance.item->As<CardShardItem>(), chance.chance); });
  RewardItems items;
  for (auto& chance : chances) {
    // The chances within the reward hold once the reward itself has come up, so both are
    // multiplied: 0.1 within a reward of 0.25 is shown as 0.025.
    chance.chance *= rewardChance;
    items.push_back(std::make_shared<ChanceItem>(std::move(chance)));
  }
  return items;
}

// Only the first item of the reward is shown. A lootbox is shown by what it holds in the player's league.
template <class Show>
RewardItems GuaranteedItems(const std::string& reward, const std::string& eventId, Show show, double rewardChance = 1) {
  const auto items = ItemParser::Parse(reward, *MetaServer::Config());
  if (items.empty()) return {};
  const auto& item = *items.front();
  if (const auto* const lootbox = item.As<LootboxItem>()) {
    RewardItems contents;
    CallSafely([&] {
      // Parts that are lists are skipped here. Entries with chances are added by ChancedItems
      // below, after the parts gathered here.
      for (const auto& part : purchases::ContentsOf(*lootbox))
        if (!part->As<ListItem>()) contents.push_back(show(part));
    });
    std::ranges::move(ChancedItems(reward, rewardChance), std::back_inserter(contents));
    return contents;
  }
  // The kinds that can be shown as a single entry. Another kind is logged and gives an empty
  // group, so a new kind of reward has to be added here as well.
  if (item.As<UnitSkinItem>() || item.As<CardShardItem>() || item.As<GeneralItem>() || item.As<MasteryPointItem>())
    return {show(items.front())};
  s_log.Error("{0} is not implemented to display. Affected eventId: {1}", ClassNameOf(item), eventId);
  return {};
}

}  // namespace

std::optional<DrawRulesViewPayload> RulesOf(const std::string& eventId) {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& draw = config->eventsCollection.OrEmpty().draws.Get(eventId);
  const auto& gacha = config->gachaEvents.Get(eventId);
  const auto event = InGameEventUtils::TryFindActiveEventById(*profile, eventId);
  if (!draw && !gacha) {
    s_log.Error("Failed to find draw config by id: {0}", eventId);
    return std::nullopt;
  }
  if (!event) {
    s_log.Error("Failed to find draw event by id: {0}", eventId);
    return std::nullopt;
  }

  DrawRulesViewPayload rules;
  // An id found in both tables is treated as a draw. The two kinds count attempts in different
  // fields of the event: drawCount for a draw, progress for a gacha.
  if (draw) {
    rules.Attempt = event->drawCount;
    rules.RequiredAttempt = draw->guarantAttempts;
    // For a draw the guaranteed item is wrapped with its chance by ToDrawItem, while a gacha shows
    // it bare. The mainDropChance only scales entries with chances, which appear when the reward
    // is a lootbox.
    rules.GuaranteedItems = GuaranteedItems(
        draw->guarantReward, eventId,
        [&](std::shared_ptr<Item> item) {
          return std::make_shared<ChanceItem>(ToDrawItem(std::move(item), *profile, *config, *draw, *event));
        },
        draw->mainDropChance);
    rules.StandardItems = ChancedItems(draw->standardReward, StandardChance(*draw, *event, *config));
  } else {
    rules.Attempt = event->progress;
    rules.RequiredAttempt = gacha->guarantAttempts;
    rules.GuaranteedItems =
        GuaranteedItems(gacha->guarantReward, eventId, [](std::shared_ptr<Item> item) { return item; });
    // Only a gacha fills the special items. For a draw the list stays empty and the view hides
    // that group.
    std::ranges::move(ItemParser::Parse(gacha->guarantResetList, *config), std::back_inserter(rules.SpecialItems));
    rules.StandardItems = ChancedItems(gacha->standardReward);
    if (!gacha->standardReward.empty())
      rules.Description = Translate(config->events.Get(eventId).OrEmpty().subScreenDescription);
  }
  // This is only logged. The rules are still returned, and the view leaves out the progress.
  if (rules.RequiredAttempt < 1)
    s_log.Warning("Wrong value of GuarantAttempts - {0}. Draw id: {1}", rules.RequiredAttempt, eventId);
  return rules;
}

void DrawRulesView::OnAwake() {
  for (const auto& button : _closeButtons) button->Clicked.Subscribe(this, &DrawRulesView::InvokeBackButton);
}

void DrawRulesView::Initialize(const DrawRulesViewPayload& payload) {
  SetVisible(_description, !payload.Description.empty());
  _description->SetText(payload.Description);
  SetVisible(_progressLayout, payload.RequiredAttempt > 0);
  // The check also keeps the division below from a zero divisor. Attempt 3 of 10 gives the text
  // "(3/10)" and a bar at 0.3.
  if (payload.RequiredAttempt > 0) {
    _progressText->SetText(Format("({0}/{1})", payload.Attempt, payload.RequiredAttempt));
    _guaranteedRewardProgress->SetValueImmediate(static_cast<float>(payload.Attempt) /
                                                 static_cast<float>(payload.RequiredAttempt));
  }
  _special.Show(payload.SpecialItems);
  _guaranteed.Show(payload.GuaranteedItems);
  _standard.Show(payload.StandardItems);
}

void DrawRulesView::Group::Show(const RewardItems& items) const {
  SetVisible(group, !items.empty());
  rewards->Init({items.rbegin(), items.rend()});  // the list puts its last one first
}

void DrawRulesView::Group::Visit(Fields& fields) {
  fields("group", group);
  fields("rewards", rewards);
}

void DrawRulesView::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_closeButtons", _closeButtons);
  fields("_description", _description);
  fields("_progressLayout", _progressLayout);
  fields("_guaranteedRewardProgress", _guaranteedRewardProgress);
  fields("_progressText", _progressText);
  fields("_special", _special);
  fields("_guaranteed", _guaranteed);
  fields("_standard", _standard);
}

// Everything is worked out before the task completes, so there is nothing to await. Without rules
// the window isn't initialized and the state ends at once.
Task<> DrawRulesController::Prepare(DrawRulesPayload payload) {
  if (const auto rules = RulesOf(payload.EventId))
    Window->Initialize(*rules);
  else
    End(StateMachineInstruction::GoBack);
  return CompletedTask();
}

}  // namespace game::events
