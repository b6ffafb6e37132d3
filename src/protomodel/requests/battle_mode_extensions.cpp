/*
 * Translates between battle modes and labels through one table, which both directions search from
 * the top, so the first match wins. An unknown mode or label is logged and answered as PvpMode1X1.
 */
#include "protomodel/requests/battle_mode_extensions.h"

#include <utility>

#include "framework/logging/log_manager.h"

namespace protomodel::requests {
namespace {

const game::LoggerOf<BattleModeExtensions> s_log;

// AiMode1X1 stands here twice, and "ai" must stay above the tutorial label, or GetLabel would call
// every AI battle a tutorial.
constexpr std::pair<BattleMode, std::string_view> kLabels[] = {
    {BattleMode::Replay, "replay"},
    {BattleMode::AiMode1X1, "ai"},
    {BattleMode::PvpMode1X1, "pvp"},
    {BattleMode::PvpMode2X2, "pvp2x2"},
    {BattleMode::CommunityTournaments, "communityTournaments"},
    {BattleMode::RankedMatches, "rankedMatches"},
    {BattleMode::WhatIf, "whatIf"},
    {BattleMode::CustomPvpMode1X1, "custom1v1"},
    {BattleMode::CustomPvpMode2X2, "custom2v2"},
    {BattleMode::AiMode1X1, BattleModeExtensions::kTutorialLabel},
};

}  // namespace

std::string BattleModeExtensions::GetLabel(BattleMode mode) {
  for (const auto& [known, label] : kLabels)
    if (known == mode) return std::string(label);
  s_log.Error("No analytics label for battle mode: {0}", mode);
  // The recursion ends after one step because the table has a row for PvpMode1X1; that row must
  // stay.
  return GetLabel(BattleMode::PvpMode1X1);
}

BattleMode BattleModeExtensions::GetBattleModeFromLabel(std::string_view label) {
  for (const auto& [mode, known] : kLabels)
    if (known == label) return mode;
  s_log.Error("No battle mode for analytics label: {0}", label);
  return BattleMode::PvpMode1X1;
}

// Modes not named here, new ones included, get 2.
std::uint8_t BattleModeExtensions::GetMaxPlayers(BattleMode mode) {
  return mode == BattleMode::PvpMode2X2 || mode == BattleMode::CustomPvpMode2X2 ? 4 : 2;
}

}  // namespace protomodel::requests
