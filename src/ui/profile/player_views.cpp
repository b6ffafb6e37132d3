/*
 * Brings small profile views in line with the values they are given, by switching objects on and
 * off and by setting pictures, colours and texts. PlayerAvatarView also remembers the pictures it
 * started with, so that a later null can restore them.
 */
#include "ui/profile/player_views.h"

#include "framework/scene/view_extensions.h"
#include "platform/core/errors.h"
#include "platform/localisation/localisation.h"

namespace game {

void NationRatingView::Visit(Fields& fields) {
  NamedParameterWithIconView::Visit(fields);
  fields("_myLockedBack", _myLockedBack);
  fields("_otherProfileLockedBack", _otherProfileLockedBack);
  fields("_unlockedBack", _unlockedBack);
}

void NationRatingView::ApplyState(NationState state) {
  // The range check relies on the states running without a gap from Locked, 1, to LockedOther, 3.
  // A zero or a 4 throws before any object is switched.
  if (state < NationState::Locked || state > NationState::LockedOther) throw ArgumentOutOfRangeException("state");
  SetVisible(_myLockedBack, state == NationState::Locked);
  SetVisible(_otherProfileLockedBack, state == NationState::LockedOther);
  SetVisible(_unlockedBack, state == NationState::Unlocked);
}

void PlayerAvatarView::Visit(Fields& fields) {
  fields("_avatar", _avatar);
  fields("_frame", _frame);
  fields("_vipStatus", _vipStatus);
}

void PlayerAvatarView::Apply(Ref<Sprite> sprite, const Ref<Image>& image, std::optional<Ref<Sprite>>& plain) {
  // Saved before the first replacement and not again, or a later call would take another player's
  // picture for the template's. The optional tells "not saved yet" from a template picture that is
  // itself null.
  if (!plain) plain = image->GetSprite();
  image->SetSprite(sprite ? sprite : *plain);
}

void PlayerAvatarView::SetSubscriptionStatus(bool isActive) { SetVisible(_vipStatus, isActive); }

void PlayerStatusView::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_status", _status);
}

void PlayerStatusView::ApplyStatus(const Color& color, const std::string& status) {
  _icon->SetColor(color);
  _status->SetText(status);
}

void WinStreakView::Visit(Fields& fields) {
  fields("_text", _text);
  fields("_term", _term);
}

void WinStreakView::SetUp(int winStreak) {
  // The whole component is hidden at zero, though its text is still set below.
  SetVisible(this, winStreak != 0);
  // Without a term the bare number is shown, so a streak of 5 reads "5".
  _text->SetText(_term.empty() ? std::to_string(winStreak) : TranslateWith(_term, winStreak));
}

}  // namespace game
