// The player's jokers, one rarity at a time, with the cards that they can be spent on.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "features/collection/cards/cards_list_view.h"
#include "meta/items/item.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game::jokers {

using collection::CardListEntry;
using protomodel::cards::CardKind;
using protomodel::cards::JokersTargets;
using protomodel::cards::Nation;
using protomodel::cards::Rarity;
using protomodel::config::Config;
using protomodel::player::Profile;

enum class JokerType : std::uint8_t { Shards, Mastery };

// How far a card has come in what the jokers feed: its shards and level, or its mastery.
struct CardProgress {
  int Owned = 0;
  int Required = 0;  // for the next level; 0 at the top
  int Level = 0;
  int MaxLevel = 0;
  bool IsAtTop() const { return Level >= MaxLevel; }
};

// Nullopt for a card that the player lacks or the configuration doesn't know.
std::optional<CardProgress> FindProgress(const std::string& cardId, CardKind kind, const Profile& profile,
                                         const Config& config);

class JokerQueue {
 public:
  JokerQueue(JokerType type, std::vector<JokersTargets> targets);  // the highest rarity comes first

  // Goes on to the next jokers that some card can use; false when none are left.
  bool TryInitializeNextJoker();

  const JokersTargets& Current() const { return _current; }
  JokerType Type() const { return _type; }
  CardKind Kind() const;
  const std::shared_ptr<const Item>& JokerItem() const { return _jokerItem; }
  const std::vector<Nation>& PossibleNations() const { return _possibleNations; }  // of all its cards
  std::vector<CardListEntry> PossibleCards(Nation nation) const;                   // NoNation for all

 private:
  const JokerType _type;
  std::vector<JokersTargets> _targets;
  JokersTargets _current;
  std::shared_ptr<const Item> _jokerItem;
  std::vector<Nation> _possibleNations;
};

}  // namespace game::jokers
