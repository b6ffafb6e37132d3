#include "backend/answers.h"
#include "net/calls/event_calls.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/social/social.proto.h"

namespace game {
namespace {

using namespace protomodel::rpc;
using protomodel::common::CurrencyId;
using protomodel::customization::AppearanceCollection;

ChangeCustomizationResult Wear(const std::string& id, AppearanceCollection& appearance) {
  if (!appearance.items.Find(id)) return ChangeCustomizationResult::NotAvailable;
  if (appearance.selected == id) return ChangeCustomizationResult::AlreadyApplied;
  appearance.selected = id;
  return ChangeCustomizationResult::Success;
}

bool MarkAsOld(const std::vector<protomodel::String>& ids, AppearanceCollection& appearance) {
  for (const auto& id : ids)
    if (auto* const item = appearance.items.Find(id)) (*item)->isNew = false;
  return true;
}

FindPlayerResponse::Result Show(const Player* player, FindPlayerResponse& response) {
  if (!player) return FindPlayerResponse::Result::NotFound;
  response.profile = player->profile;
  return FindPlayerResponse::Result::Success;
}

}  // namespace

void AddEventAnswers(const Config& config, Players& players, Answers& answers) {
  answers.On(calls::UpdateEventsCollection, [](Player& player, const auto& request, const auto&) {
    auto& events = player.profile.eventsCollection;
    if (request.collection) events = request.collection;
    for (const auto& [id, event] : request.newEvents) events->activeEvents.push_back(event);
    return true;
  });

  answers.On(calls::ChangeNickname, [&config](Player& player, const auto& request, const auto&) {
    using Result = ChangeNicknameResponse::Result;
    const auto& settings = *config.nicknameSettings;
    const auto length = static_cast<int>(request.newNickname.size());
    if (length < settings.nameLengthMin || length > settings.nameLengthMax) return Result::WrongNickname;
    auto& freeChanges = player.profile.info->freeNameChangesAmount;
    if (freeChanges > 0)
      --freeChanges;
    else if (!Pay(CurrencyId::Tokens, settings.nameChangePrice, player.profile))
      return Result::NotEnoughMoney;
    player.profile.SetName(request.newNickname);
    return Result::Success;
  });
  answers.On(calls::ResetNickname, [](Player& player, const auto&...) {
    player.profile.SetName("Player" + std::string(player.profile.Tag()).substr(0, 4));
    return true;
  });
  answers.On(calls::ChangeProfileAvatar, [](Player& player, const auto& request, const auto&) {
    return Wear(request.avatarId, *player.profile.customization->avatars);
  });
  answers.On(calls::ChangeProfileFrame, [](Player& player, const auto& request, const auto&) {
    return Wear(request.frameId, *player.profile.customization->frames);
  });
  answers.On(calls::MarkProfileAvatarsAsOld, [](Player& player, const auto& request, const auto&) {
    return MarkAsOld(request.avatarIds, *player.profile.customization->avatars);
  });
  answers.On(calls::MarkProfileFramesAsOld, [](Player& player, const auto& request, const auto&) {
    return MarkAsOld(request.frameIds, *player.profile.customization->frames);
  });

  answers.On(calls::FindPlayerProfileById, [&players](const Player&, const auto& request, auto& response) {
    return Show(players.Find(request.id), response);
  });
  answers.On(calls::FindPlayerProfileByTag, [&players](const Player&, const auto& request, auto& response) {
    const auto found =
        std::ranges::find(players.All(), request.id, [](const auto& player) { return player.second.profile.Tag(); });
    return Show(found != players.All().end() ? &found->second : nullptr, response);
  });
  answers.On(calls::SendPlayerReport, [](const auto&...) { return true; });
  answers.On(calls::GetWordsBlacklist, [](const auto&...) { return true; });

  answers.Refuse(calls::TakeSprintReward, calls::TakeAllSprintRewards, calls::BuyGacha,
                 calls::GetSelectableFeaturedItems, calls::SelectFeaturedItem, calls::BuyDraw, calls::PurchaseEventPass,
                 calls::BindSocialNetwork, calls::UnbindSocialNetwork, calls::CreateCodeLink, calls::ActivateCodeLink);
}

}  // namespace game
