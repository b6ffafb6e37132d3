// The windows that are in memory, and the templates from which they are made. UIService says when each is opened; who
// hasn't been opened for long is unloaded. Only for this folder's files.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"
#include "ui/windows/ui_window.h"
#include "ui/windows/window_catalogue.h"

namespace game {

class LoadedWindows final : public Object {
 public:
  // All windows stand in the container. One is unloaded when more than `generationsToKeep` others were opened since,
  // unless it is open.
  LoadedWindows(Ref<Transform> container, std::function<int()> generationsToKeep, std::function<bool(Type)> isOpen);

  // False when the class has a template already.
  bool AddTemplate(Type window, AssetReferenceUIWindow reference);
  AssetReferenceUIWindow* FindTemplate(Type window);  // null when there is none
  AssetReferenceUIWindow& TemplateOf(Type window);    // or a key-not-found error
  Task<> PreloadTemplate(Type window, CancellationToken token);

  Ref<UIWindow> Find(Type window) const;                    // null when it isn't loaded
  std::vector<std::pair<Type, Ref<UIWindow>>> All() const;  // in the order of their loading
  Task<Ref<UIWindow>> Get(Type window);                     // loads it if need be

  void KeepUntilOpened(Type window);
  void CountOpening(Type window);
  // Lets go of the window with the next call of UnloadMarked or UnloadOld, unless it is wanted before.
  void Mark(Type window);
  void UnloadMarked();
  void UnloadOld();

 private:
  struct Loaded {
    Type type;
    Ref<UIWindow> window;
    int generation = -1;  // how many others were opened since; -1 for one that is still to be opened
  };

  Task<Ref<UIWindow>> Load(Type window);

  const Ref<Transform> _container;
  const std::function<int()> _generationsToKeep;
  const std::function<bool(Type)> _isOpen;
  std::unordered_map<Type, AssetReferenceUIWindow> _templates;
  std::vector<Type> _preloadedTemplates;
  std::vector<Loaded> _loaded;
  std::unordered_map<Type, Task<Ref<UIWindow>>> _loading;
  std::vector<Type> _marked;  // to be unloaded
};

}  // namespace game
