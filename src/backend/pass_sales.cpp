/*
 * Sells the season's pass. GivePass turns away whoever CanHavePass refuses, credits a Superb buyer
 * for skins he has already, and then lets BattlePassOps::Purchase change the profile. The skins
 * are counted before the purchase, so only those owned beforehand are paid for.
 */
#include "backend/pass_sales.h"

#include <algorithm>

#include "meta/items/item_parser.h"
#include "meta/rules/battle_pass_ops.h"
#include "meta/rules/item_effects.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/unitskin/unitSkin.proto.h"

namespace game {
namespace {

void PayForOwnedSkins(std::string_view reward, const Config& config, Profile& profile) {
  for (const auto& item : ItemParser::Parse(reward, config))
    if (const auto& skin = config.unitSkins.Get(item->Id); skin && HasInProfile(*item, profile, config))
      profile.currencies[skin->currencyId] += skin->priceAmount;
}

}  // namespace

bool HoldsPass(std::string_view reward, const Config& config) {
  return std::ranges::any_of(ItemParser::Parse(reward, config),
                             [](const auto& item) { return item->template As<BattlePassPremiumItem>() != nullptr; });
}

bool CanHavePass(const Config& config, const Profile& profile) {
  // A profile without a pass reads as an empty one that isn't purchased, so the answer then rests
  // on IsActive alone.
  const auto& pass = profile.battlePass.OrEmpty();
  return !pass.purchased && BattlePassOps::IsActive(config, pass.id);
}

bool GivePass(PassKind kind, const Config& config, Profile& profile) {
  if (!CanHavePass(config, profile)) return false;
  const auto& season = *config.battlePasses.At(profile.battlePass->id);
  const bool isSuperb = kind == PassKind::Superb;
  if (isSuperb) PayForOwnedSkins(season.superbAdvReward, config, profile);
  // The two flags are false and false for Normal, true and false for Advanced, true and true for
  // Superb.
  BattlePassOps::Purchase(profile, config, season, kind != PassKind::Normal, isSuperb);
  return true;
}

}  // namespace game
