#pragma once

#include <functional>
#include <vector>

#include "platform/tasks/task.h"
#include "platform/ui/selectable.h"

namespace game {

// Gives buttons that have no sound of their own the common click.
struct ButtonSoundExtension {
  using Filter = std::function<bool(Ref<Button>)>;

  // All buttons below the object, the inactive ones too, but for those that the filter excludes.
  static std::vector<Ref<Button>> GetAllButtonsMissingSound(Ref<GameObject> root, const Filter& excludeFilter = {});
  // Returns the same ones, also those that had a sound.
  static std::vector<Ref<Button>> AddDefaultSoundToAllButtonsMissingSound(Ref<GameObject> root,
                                                                          const Filter& excludeFilter = {});
};

// The same for a scene that makes its buttons while it runs.
class CrutchButtonSounder final : public Component {
 public:
  void FindAllButtonsMissingSounds(Ref<GameObject> root);  // takes effect a frame later

 protected:
  void OnEnable() override;

 private:
  Task<> Find(Ref<GameObject> root);

  std::vector<Ref<Button>> _buttons;
};

}  // namespace game
