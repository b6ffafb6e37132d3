// The box in which a character speaks.
#pragma once

#include "tutorial/ui/guidance_elements.h"

namespace game {
class SoundEmitter;
}

namespace game::tutorial {

// A line replaces the one before. One that comes while the box is closing is shown when it has closed.
class DialogueWindow final : public BaseTutorialElement, public Implements<IPointerDownHandler> {
 public:
  void Show(Ref<CharacterData> characterData, float disableClickForSeconds, std::string text, CharacterPose pose);
  void SetWaitsForClick(bool waitsForClick);  // whether the line asks for a tap, until the next one
  Task<> ShowAndWaitForClick(Ref<CharacterData> characterData, std::string text, float disableClickForSeconds,
                             CancellationToken token, CharacterPose pose, bool closeOnClick);
  void Disable() override;
  void KeepClearOf(const Rect& litArea);  // on the screen; goes below it, and back once nothing is lit
  Task<> HideWindowAndWaitAnimation(CancellationToken token);
  void HideImmediately();

  bool IsCharacterSet() const { return static_cast<bool>(_characterData); }
  bool CanProcessClick() const;
  void OnPointerDown(PointerEvent& event) override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void ApplyData(bool isCharacterSet);
  void OnHideEnd();

  Ref<GameObject> _windowContainer;
  Ref<Image> _characterImage;
  Ref<Label> _name;
  Ref<Label> _description;
  Ref<GameObject> _continue;  // shown while the player has to tap
  Ref<SoundEmitter> _audioEmitter;
  Ref<TutorialElementAnimation> _animation;

  Ref<CharacterData> _characterData;
  std::optional<Vector2> _place;  // in the template
  std::string _text;
  CharacterPose _pose{};
  float _disableClickForSeconds = 0;
  double _timeWhenCanClick = 0;
  bool _waitsForClick = false;
  bool _clicked = false;
  bool _showAfterEndingAnimation = false;
};

}  // namespace game::tutorial
