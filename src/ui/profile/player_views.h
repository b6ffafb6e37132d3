// Small views of a player's avatar, status, rating and achievements.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "framework/pools/local_pool.h"
#include "ui/widgets/text_view.h"

namespace game {

// Starts at 1, so a value-initialized state is none of these and ApplyState refuses it.
enum class NationState : std::uint8_t { Locked = 1, Unlocked, LockedOther };

// Adds three backgrounds to the base view's fields, of which ApplyState leaves one showing: locked
// for the player himself, locked for another, or unlocked.
class NationRatingView final : public NamedParameterWithIconView {
 public:
  void ApplyState(NationState state);
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _myLockedBack;
  Ref<GameObject> _otherProfileLockedBack;
  Ref<GameObject> _unlockedBack;
};

// Null brings the template's own picture back.
class PlayerAvatarView final : public Component {
 public:
  void ApplyAvatar(Ref<Sprite> avatar) { Apply(avatar, _avatar, _plainAvatar); }
  void ApplyFrame(Ref<Sprite> frame) { Apply(frame, _frame, _plainFrame); }
  void SetSubscriptionStatus(bool isActive);
  void Visit(Fields& fields) override;

 private:
  // Static, so that it touches just the image and the saved picture that it is given. Each caller
  // has to pass the pair that belongs together.
  static void Apply(Ref<Sprite> sprite, const Ref<Image>& image, std::optional<Ref<Sprite>>& plain);

  Ref<Image> _avatar;
  Ref<Image> _frame;
  Ref<GameObject> _vipStatus;
  std::optional<Ref<Sprite>> _plainAvatar;  // once another has taken its place
  // Kept apart from the avatar's, as either picture can be replaced or restored without the other.
  std::optional<Ref<Sprite>> _plainFrame;
};

// The caller chooses both the colour and the text; the view knows nothing of what a status means.
class PlayerStatusView final : public Component {
 public:
  void ApplyStatus(const Color& color, const std::string& status);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _status;
};

class ProfileAchievementView final : public Component {
 public:
  // Unlike PlayerAvatarView this keeps no copy of the template's picture, so a null isn't replaced
  // by it.
  void ApplyIcon(Ref<Sprite> icon) { _icon->SetSprite(icon); }
  void Visit(Fields& fields) override { fields("_icon", _icon); }

 private:
  Ref<Image> _icon;
};

// A named class in place of the bare pool template, which RegisterProfileClasses can register like
// the views.
class ProfileAchievementViewLocalPool final : public BaseLocalPool<ProfileAchievementView> {};

// Hidden without a streak.
class WinStreakView final : public Component {
 public:
  // Any number but zero shows the view, so a hidden one comes back with the next streak.
  void SetUp(int winStreak);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _text;
  std::string _term;  // with a place for the number
};

}  // namespace game
