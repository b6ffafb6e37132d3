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

// Without white space, and without what nobody sees: such characters alone would make a name invisible, and some turn
// the text around them.
icu::UnicodeString VisibleLetters(std::string_view text) {
  const auto all = icu::UnicodeString::fromUTF8(text);
  icu::UnicodeString rest;
  for (int i = 0; i < all.length(); i = all.moveIndex32(i, 1)) {
    const auto letter = all.char32At(i);
    if (!u_isUWhiteSpace(letter) && !u_iscntrl(letter) &&
        !u_hasBinaryProperty(letter, UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
      rest.append(letter);
  }
  return rest;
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

ChangeNicknameResponse::Result NicknameChanger::ChangeNickname(std::string_view newNickname, Profile& profile,
                                                               const Config& config) {
  using Result = ChangeNicknameResponse::Result;
  const auto& settings = config.nicknameSettings.OrEmpty();
  const auto units = VisibleLetters(newNickname);
  std::string name;
  units.toUTF8String(name);
  if (name.empty() || profile.Name() == name) return Result::WrongNickname;
  if (units.length() < settings.nameLengthMin || units.length() > settings.nameLengthMax) return Result::WrongNickname;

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
