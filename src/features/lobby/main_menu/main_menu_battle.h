// The main menu's corner from which the player goes to battle: the button, and the nation that he plays.
#pragma once

#include <cstdint>
#include <vector>

#include "ui/widgets/button.h"

namespace protomodel::cards {
enum class Nation : std::int32_t;
}

namespace game {
class Animator;
class Dismissible;
class Image;
class Sprite;
}  // namespace game

namespace game::lobby {

bool IsSelectedDeckValid();  // a deck that is missing isn't
bool HasChaptersLeft();      // of the tutorial

// The battle button, with a sign while the tutorial has a chapter that the player hasn't opened.
class MetaWidget final : public Component {
 public:
  Event<> OnBattleClick;

  static void SetLastOpenedChapter(int index);
  static bool HasNotification();  // the player hasn't opened his current chapter

  void UpdateNotificationSign();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _battleButton->Clicked.PassTo(this, OnBattleClick); }
  void OnEnable() override;

 private:
  Ref<UIButton> _battleButton;
  Ref<GameObject> _notificationSign;  // may be null
};

// Warns of a deck that can't be played, and opens and closes the choice of nations.
class MainMenuBattle final : public Component {
 public:
  void HideShowFraction();
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;

 private:
  void UpdateWarning();
  void HideNations();

  Ref<Animator> _animator;
  Ref<Dismissible> _nations;
  Ref<GameObject> _invalidDeckWarning;  // may be null
  std::vector<Ref<UIButton>> _nationsButtons;
  Subscription _onProfile;
};

// The emblem of the selected nation.
class MainMenuBattleNation final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { ShowNation(); }

 private:
  void ShowNation();

  Ref<Image> _image;
  Ref<Sprite> _germany;
  Ref<Sprite> _usa;
  Subscription _onProfile;
};

// One nation's button, and the mark that is seen while that nation is selected.
struct MetaMainNationSelection {
  protomodel::cards::Nation Nation{};
  Ref<UIButton> Button;
  Ref<GameObject> Mark;
  void Visit(Fields& fields);
};

class MetaMainNationSelector final : public Component {
 public:
  void SelectNation(protomodel::cards::Nation nation);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;

 private:
  void Mark(protomodel::cards::Nation nation);

  std::vector<MetaMainNationSelection> _entries;
  std::vector<Subscription> _clicks;
  Subscription _onProfile;
};

// Its object is there only while its nation is selected.
class NationDepentObject final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override { UpdateActivity(); }

 private:
  void UpdateActivity();

  protomodel::cards::Nation _nation{};
  Subscription _onProfile;
};

}  // namespace game::lobby
