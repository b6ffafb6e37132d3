// Small views of a player's avatar, status, rating and achievements.
#pragma once

#include <cstdint>
#include <string>

#include "framework/pools/local_pool.h"
#include "ui/widgets/text_view.h"

namespace game {

enum class NationState : std::uint8_t { Locked = 1, Unlocked, LockedOther };

class NationRatingView final : public NamedParameterWithIconView {
 public:
  void ApplyState(NationState state);
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _myLockedBack;
  Ref<GameObject> _otherProfileLockedBack;
  Ref<GameObject> _unlockedBack;
};

class PlayerAvatarView final : public Component {
 public:
  void ApplyAvatar(Ref<Sprite> avatar) { _avatar->SetSprite(avatar); }
  void ApplyFrame(Ref<Sprite> frame) { _frame->SetSprite(frame); }
  void SetSubscriptionStatus(bool isActive);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _avatar;
  Ref<Image> _frame;
  Ref<GameObject> _vipStatus;
};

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
  void ApplyIcon(Ref<Sprite> icon) { _icon->SetSprite(icon); }
  void Visit(Fields& fields) override { fields("_icon", _icon); }

 private:
  Ref<Image> _icon;
};

class ProfileAchievementViewLocalPool final : public BaseLocalPool<ProfileAchievementView> {};

// Hidden without a streak.
class WinStreakView final : public Component {
 public:
  void SetUp(int winStreak);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _text;
  std::string _term;  // with a place for the number
};

}  // namespace game
