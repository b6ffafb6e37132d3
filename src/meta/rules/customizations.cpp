/*
 * Changes how a player looks to others, by picking from a collection of owned appearances or by
 * setting a nickname. The collection methods work on the collection passed in and keep no state. A
 * new nickname is filtered letter by letter, then checked, and paid for only after that, so a
 * refused name costs nothing.
 */
#include "meta/rules/customizations.h"

#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include "platform/core/random.h"
#include "protomodel/clock.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

using protomodel::common::CurrencyId;
using protomodel::rpc::ChangeCustomizationResult;
using protomodel::rpc::ChangeNicknameResponse;

// Braille blank U+2800 is tested by itself because Unicode counts it as a symbol, not as white
// space, so the other tests would let it through.
bool IsVisible(UChar32 letter) {
  constexpr UChar32 kEmptyBraille = 0x2800;
  return letter != kEmptyBraille && !u_isUWhiteSpace(letter) && !u_iscntrl(letter) &&
         !u_hasBinaryProperty(letter, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
}

bool IsJoiner(UChar32 letter) { return letter == 0x200C || letter == 0x200D; }

// Persian, Hindi and emoji need signs that can't be seen by themselves, but change how the letter before them looks.
bool IsShapedBy(UChar32 letter, UChar32 sign) {
  constexpr int kVirama = 9;
  const bool isEmoji = u_hasBinaryProperty(letter, UCHAR_EXTENDED_PICTOGRAPHIC);
  // IsVisible rejects variation selectors, so they stay only through this line, as U+FE0F does
  // after the heart U+2764.
  if (u_hasBinaryProperty(sign, UCHAR_VARIATION_SELECTOR)) return isEmoji;
  // An emoji sequence can go on after a skin tone or a selector: in U+2764 U+FE0F U+200D U+1F525
  // the joiner follows the selector, not the heart.
  return IsJoiner(sign) && (isEmoji || u_hasBinaryProperty(letter, UCHAR_EMOJI_MODIFIER) ||
                            u_hasBinaryProperty(letter, UCHAR_VARIATION_SELECTOR) ||
                            u_getIntPropertyValue(letter, UCHAR_JOINING_TYPE) == U_JT_DUAL_JOINING ||
                            u_getCombiningClass(letter) == kVirama);
}

}  // namespace

void Customizations::AddNewCustomization(std::string_view id, AppearanceCollection& appearances) {
  if (appearances.items.Find(id)) return;
  auto& item = appearances.items[id].Set();
  item.receivedDate = protomodel::SynchronizedNow();
  item.isNew = true;
}

ChangeCustomizationResult Customizations::ChangeCustomization(std::string_view id, AppearanceCollection& appearances) {
  if (!appearances.items.Find(id)) return ChangeCustomizationResult::NotAvailable;
  if (appearances.selected == id) return ChangeCustomizationResult::AlreadyApplied;
  appearances.selected = id;
  return ChangeCustomizationResult::Success;
}

void Customizations::SetRandomCustomization(AppearanceCollection& appearances) {
  if (!appearances.items.empty()) appearances.selected = GetRandom(appearances.items).first;
}

void Customizations::MarkCustomizationAsOld(std::string_view id, AppearanceCollection& appearances) {
  if (auto* const item = appearances.items.Find(id)) (*item)->isNew = false;
}

std::string NicknameChanger::VisibleLetters(std::string_view name) {
  const auto all = icu::UnicodeString::fromUTF8(name);
  icu::UnicodeString rest;
  UChar32 before = 0;
  for (int i = 0; i < all.length(); i = all.moveIndex32(i, 1)) {
    const auto letter = all.char32At(i);
    // Here before is the last letter kept, not the last one read. It starts at 0, which drops a
    // leading joiner, and of two joiners in a row the second is dropped, since a joiner isn't
    // shaped by another.
    if (IsVisible(letter) || IsShapedBy(before, letter)) rest.append(before = letter);
  }
  std::string text;
  return rest.toUTF8String(text);
}

ChangeNicknameResponse::Result NicknameChanger::ChangeNickname(std::string_view newNickname, Profile& profile,
                                                               const Config& config) {
  using Result = ChangeNicknameResponse::Result;
  const auto& settings = config.nicknameSettings.OrEmpty();
  auto name = VisibleLetters(newNickname);
  for (const std::string_view joiner : {"\u200C", "\u200D"})  // at the end it stands only while the name is typed
    if (name.ends_with(joiner)) name.resize(name.size() - joiner.size());
  if (name.empty() || profile.Name() == name) return Result::WrongNickname;
  // The length is in UTF-16 units, so a letter outside the basic plane, such as U+1F525, counts as
  // two.
  const auto length = icu::UnicodeString::fromUTF8(name).length();
  if (length < settings.nameLengthMin || length > settings.nameLengthMax) return Result::WrongNickname;

  // Free changes go first: with an allowance of 2 the counter climbs to 2, and the third change is
  // charged. If the Tokens fall short, the old name stays.
  if (auto& used = profile.gameInfo.Set().usedFreeNameChangesCount; used < profile.info.OrEmpty().freeNameChangesAmount)
    ++used;
  else if (profile.IsEnoughCurrency(CurrencyId::Tokens, settings.nameChangePrice))
    profile.currencies[CurrencyId::Tokens] -= settings.nameChangePrice;
  else
    return Result::NotEnoughMoney;
  profile.SetName(std::move(name));
  return Result::Success;
}

}  // namespace game
