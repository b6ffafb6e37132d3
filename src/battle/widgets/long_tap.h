// Long taps, which show a panel about the thing that an element of the HUD stands for. A short tap keeps its own
// meaning.
#pragma once

#include <functional>
#include <string>
#include <variant>

#include "platform/lockstep/asset.h"
#include "platform/scene/component.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"

namespace game {
class Image;
class Label;
class TapHoldTrigger;
class UITweener;
}  // namespace game

namespace game::simulation {
struct BuildingData;
}

namespace game::widgets {

enum class LongTapInfoType : std::uint8_t { Squad = 1, Building, Specialization, Skill };

using BuildingRef = lockstep::AssetRef<simulation::BuildingData>;

// The hash of a squad's id, the id of a skill, or a building: one without a card has no id.
using LongTapValue = std::variant<int, std::string, BuildingRef>;

// The panel, which several elements share.
class UILongTapInfo final : public Component {
 public:
  void Show(LongTapInfoType type, const LongTapValue& value);
  void Hide();  // in the first tutorial battle it stays a little longer

  void Visit(Fields& fields) override;

 protected:
  void OnFirstFrame() override;

 private:
  // These say whether there is anything to show.
  bool Fill(LongTapInfoType type, const LongTapValue& value);
  bool FillSpecialization(BuildingRef building);  // of the selected one, when it is empty

  void FillSquad(int idHash);
  void FillSkill(const std::string& id);
  void SetTexts(const std::string& titleTerm, const std::string& descriptionTerm) const;
  Task<> HideLater(CancellationToken token);
  void HideNow();

  Ref<UITweener> _show;
  Ref<UITweener> _hide;
  Ref<Image> _icon;
  Ref<Label> _info;
  Ref<Label> _desk;

  LatestLoad _delayedHide;
  bool _isShown = false;
};

// A ring that fills during the hold. It is seen only in frames in which it hears of progress.
class UILongTapEffect final : public Component {
 public:
  void Progress(float progress);

  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  Ref<Image> _progress;
  float _lowerClamp = 0.1f;
  float _higherClamp = 0.9f;
  bool _progressSet = false;
};

// Stands on the element that is held.
class UILongTap final : public Component {
 public:
  void Init(std::function<void()> onTap, LongTapValue value);
  void SetLongTapInfo(Ref<UILongTapInfo> info) { _longTapInfo = info; }
  // Whether the last press was a hold. A button on the same object hears a click after either.
  bool WasHeld() const { return _wasHeld; }
  bool IsHeld() const { return _isHeld; }  // and the panel is about it

  void Visit(Fields& fields) override;

 private:
  void Tap();
  void Progress(float progress) { _longTapEffect->Progress(progress); }
  void Show();
  void Hide();

  Ref<UILongTapInfo> _longTapInfo;
  Ref<TapHoldTrigger> _tapHoldTrigger;
  Ref<UILongTapEffect> _longTapEffect;
  LongTapInfoType _type = LongTapInfoType::Squad;

  LongTapValue _value = -1;
  std::function<void()> _onTap;
  bool _isWired = false;
  bool _wasHeld = false;
  bool _isHeld = false;
};

}  // namespace game::widgets
