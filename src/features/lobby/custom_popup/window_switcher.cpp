/*
 * Turns a button's type and its action text into the instruction that opens the matching screen.
 * TryGetInstruction picks the branch, and each branch reads the action in its own way: as an id,
 * as a pair of ids, or as an enumerator. Events and shop targets are validated first and fall back
 * to an empty id or the default group, while offers and windows go through Refuse and give null.
 * The lookups use the current configuration and profile of MetaServer, so the same action may give
 * another result later.
 */
#include "features/lobby/custom_popup/window_switcher.h"

#include <algorithm>
#include <charconv>

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/profile.h"
#include "ui/routes/card_states.h"
#include "ui/routes/progress_states.h"
#include "ui/routes/settings_state.h"

namespace game::lobby {
namespace {

using protomodel::custompopup::CustomPopupButtonType;
using protomodel::custompopup::WindowType;

constexpr auto kNavigation = NavigationType::customPopup;

const LoggerOf<WindowSwitcher> s_log;

// Logs and returns null in one expression, so that a branch can leave with a single return
// statement.
template <class... T>
InstructionPtr Refuse(std::string_view reason, const T&... values) {
  s_log.Error(reason, values...);
  return nullptr;
}

// The configuration may hold an enumerator's name or its number.
template <class E>
std::optional<E> ParseNameOrNumber(const std::string& text) {
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  // The number must take up the whole text: "12" is a number, but for "12a" parsing stops before
  // the end and the text is tried as a name. A number isn't compared with the enumerators, so the
  // caller may get a value that none of them has.
  if (error == std::errc() && end == text.data() + text.size()) return static_cast<E>(number);
  return ParseEnum<E>(text, true);
}

}  // namespace

InstructionPtr WindowSwitcher::TryGetInstruction(CustomPopupButtonType buttonType, const std::string& action,
                                                 Type source) const {
  switch (buttonType) {
    case CustomPopupButtonType::GoToEvent: return GetGoToEventWindowInstruction(action);
    case CustomPopupButtonType::GoToShop: {
      // The target is passed on whether or not the action was understood, so the shop opens in
      // either case.
      const auto [itemId, group] = ValidateGoToShopAction(action);
      return GoTo<IShopState>(_resolver, {.group = group, .sourceItemId = itemId, .navigation = kNavigation});
    }
    case CustomPopupButtonType::GoToOffer: return TryGetGoToOfferInstruction(action, source);
    case CustomPopupButtonType::GoToWindow: return TryGetGoToWindowInstruction(action);
    case CustomPopupButtonType::GoToUnitInfo:
      return GoTo<IUnitInfoState>(_resolver, {.CardId = action, .Source = source.Name()});
    case CustomPopupButtonType::GoToUnitSkin: return GetGoToUnitSkinInstruction(action, source);
    default: throw ArgumentException(Format("No screen belongs to the button type {0}.", buttonType), "buttonType");
  }
}

std::string WindowSwitcher::ValidateGoToEventAction(const std::string& action) {
  const auto profile = MetaServer::Profile();
  const auto isIt = [&](const auto& event) { return event->id == action; };
  // The checks go from the general to the particular, and each has its own log level: no action is
  // normal, an id unknown to the configuration is an error, and a known event that isn't running
  // is a warning. Only an id that passes all three is returned.
  if (action.empty())
    s_log.Information("Go to event action doesn't have payload. Just will open event window");
  else if (!MetaServer::Config()->events.Get(action))
    s_log.Error("Failed to event config by id: {0}", action);
  else if (std::ranges::none_of(profile->eventsCollection.OrEmpty().activeEvents, isIt))
    s_log.Warning("Event {0} is not active", action);
  else
    return action;
  return {};
}

InstructionPtr WindowSwitcher::GetGoToEventWindowInstruction(const std::string& action) const {
  const auto id = ValidateGoToEventAction(action);
  // The validated id, not the raw action, decides the mode and goes into the payload, so an event
  // that was turned down above isn't passed on.
  const bool isDraw = MetaServer::Config()->eventsCollection.OrEmpty().draws.Find(id);
  return GoTo<IInGameEventsState>(
      _resolver, {kNavigation, isDraw ? InGameEventsUIWindowMode::Draw : InGameEventsUIWindowMode::Other, id});
}

WindowSwitcher::ShopTarget WindowSwitcher::ValidateGoToShopAction(const std::string& action) {
  if (action.empty()) return {};
  // An item id comes before a group: the action "3" means the item "3" if the shop has one, and
  // otherwise the group with the number 3. For an item the group keeps the default of ShopTarget.
  if (MetaServer::Config()->shopItems.Find(action)) return {action};
  if (const auto group = ParseNameOrNumber<ShopGroup>(action)) return {.group = *group};
  s_log.Error("Failed to parse action for go to shop: {0}", action);
  return {};
}

// The action is "card|skin", or the card alone.
InstructionPtr WindowSwitcher::GetGoToUnitSkinInstruction(const std::string& action, Type source) const {
  std::vector<std::string> ids;
  for (std::string_view rest = action; !rest.empty();)
    if (const auto part = TakePart(rest, '|'); !part.empty()) ids.emplace_back(Trimmed(part));
  // More than two parts make the whole action invalid, and both ids are left empty. The resize
  // then guarantees that ids[0] and ids[1] exist: "a|b" gives "a" and "b", "a" alone gives "a" and
  // an empty skin, and "a|b|c" gives two empty ids.
  if (ids.size() > 2) ids.clear();
  ids.resize(2);
  return GoTo<IUnitInfoState>(_resolver, {.CardId = ids[0], .SkinId = ids[1], .Source = source.Name()});
}

InstructionPtr WindowSwitcher::TryGetGoToOfferInstruction(const std::string& action, Type source) const {
  if (action.empty()) return Refuse("Action for go to offer is empty");
  if (!MetaServer::Config()->offers.Get(action)) return Refuse("Failed to find offer config for action: {0}", action);
  // The screen takes the offer itself and not its id, so being configured isn't enough: the
  // player's profile must hold it as well.
  const auto offer = MetaServer::Profile()->GetOffer(action);
  if (!offer) return Refuse("Offer {0} is not active", action);
  return GoToOffer(_resolver, {.Model = offer, .Source = source, .Navigation = kNavigation});
}

InstructionPtr WindowSwitcher::TryGetGoToWindowInstruction(const std::string& action) const {
  if (action.empty()) return Refuse("Action for go to window is empty");
  const auto window = ParseNameOrNumber<WindowType>(action);
  if (!window) return Refuse("Failed to parse window type from action: {0}", action);
  switch (*window) {
    case WindowType::Troops: return GoTo<IMetaCardsState>(_resolver);
    case WindowType::Settings: return GoTo<ISettingsState>(_resolver, {SettingsMode::Meta});
    case WindowType::BattlePass:
      return GoTo<IBattlePassWindowState>(_resolver, {.navigationType = kNavigation, .BlockId = 0});
    case WindowType::BuyBattlePass:
      return GoTo<IBuyBattlePassState>(_resolver, {.navigationType = kNavigation})->IgnoreInHistory();
    // Numbers that match no enumerator pass the parsing above and end here, as do window types
    // without a case. They raise an exception, whereas text that can't be parsed gives null.
    default: throw ArgumentException(Format("No screen belongs to the window type {0}.", *window), "action");
  }
}

}  // namespace game::lobby
