// The loaded scenes, and the events that every component in them gets.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/scene/game_object.h"

namespace game {

// A scene is a game object above all others: what stands in it is below it and goes with it. Any number may be loaded;
// objects without a parent come into the active one.
class Scenes {
 public:
  static Ref<GameObject> Create(std::string name);
  // A copy of the template as a scene of its name: what is below the template's top stands at the top of the scene.
  static Ref<GameObject> Load(Ref<GameObject> original);
  static void Unload(Ref<GameObject> scene);  // with the end of the frame, but no longer found from now on

  static std::vector<Ref<GameObject>> All();  // in the order in which they were loaded
  static Ref<GameObject> Find(std::string_view name);
  static Ref<GameObject> Active();  // there always is one
  static void SetActive(Ref<GameObject> scene);

  // The active components that are a T in all scenes, in the order of the scenes; what is kept comes last.
  template <class T>
  static std::vector<Ref<T>> FindComponents(bool includeInactive = false) {
    std::vector<Ref<T>> all;
    for (const auto& top : Tops()) {
      const auto found = top->template GetComponentsInChildren<T>(includeInactive);
      all.insert(all.end(), found.begin(), found.end());
    }
    return all;
  }
  template <class T>
  static Ref<T> FindComponent(bool includeInactive = false) {
    for (const auto& top : Tops())
      if (const auto found = top->template GetComponentInChildren<T>(includeInactive)) return found;
    return {};
  }

  // Moves the object to where it outlasts every scene.
  static void Keep(Ref<SceneObject> object);

  // What the system tells the program, passed on to every component that is on.
  static void TellPause(bool isPaused);
  static void TellFocus(bool hasFocus);

  // Destroys everything at once, templates too: for the program's end, outside of all callbacks.
  static void Clear();

 private:
  static std::vector<Ref<GameObject>> Tops();
};

}  // namespace game
