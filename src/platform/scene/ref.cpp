/*
 * Keeps the table by which handles find out whether their object still lives. BeginLife hands out
 * an id, Hold stores the owner under it, and EndLife raises the generation of the place, which
 * turns the handles to it null at once without visiting them. Places are used again, but with a
 * higher generation, so an old id doesn't match the new object.
 */
#include "platform/scene/ref.h"

#include <memory>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/main_thread.h"
#include "platform/scene/life_cycle.h"

namespace game::detail {
namespace {

constexpr std::uint32_t kNever = ~0u;  // no id holds this generation
// Lets handles be tested before the first object exists: an empty one has generation 0, which
// differs from kNever at place 0.
constexpr std::uint32_t kNothing[] = {kNever};

struct Lives {
  std::vector<std::uint32_t> generations{kNever};  // the first place is that of empty handles
  std::vector<std::shared_ptr<SceneObject>> owners{nullptr};
  std::vector<std::uint32_t> free;
};

// Never destroyed, because scene objects may end with the program.
Lives& AllLives() {
  static auto& lives = *new Lives;
  return lives;
}

std::uint32_t PlaceOf(InstanceId id) { return static_cast<std::uint32_t>(id); }

}  // namespace

constinit const std::uint32_t* s_generations = kNothing;

void ThrowMissing(Type type) {
  throw MissingReferenceException(Format("The {0} is missing: it was never set or is destroyed.", type.Name()));
}

InstanceId BeginLife() {
  AssertMainThread();
  auto& lives = AllLives();
  if (lives.free.empty()) {
    lives.free.push_back(static_cast<std::uint32_t>(lives.generations.size()));
    lives.generations.push_back(0);
    lives.owners.emplace_back();
    // Growing may have moved the numbers, and handles read them through this pointer.
    s_generations = lives.generations.data();
  }
  const auto place = lives.free.back();
  lives.free.pop_back();
  // Place 5 in its generation 2 gives 0x200000005.
  return static_cast<InstanceId>(lives.generations[place]) << 32 | place;
}

void Hold(const std::shared_ptr<SceneObject>& object) { AllLives().owners[PlaceOf(object->GetInstanceId())] = object; }

std::shared_ptr<SceneObject> EndLife(InstanceId id) {
  auto& lives = AllLives();
  const auto place = PlaceOf(id);
  // A place whose count has reached kNever is never given out again, so ids don't repeat.
  if (++lives.generations[place] != kNever) lives.free.push_back(place);
  // The owner goes to the caller, who thereby decides when the memory is released.
  return std::move(lives.owners[place]);
}

SceneObject* ObjectOf(AnyRef ref) { return ref ? AllLives().owners[PlaceOf(ref.Id())].get() : nullptr; }

std::vector<SceneObject*> AllObjects() {
  std::vector<SceneObject*> all;
  // Free places and the first one have no owner.
  for (const auto& owner : AllLives().owners)
    if (owner) all.push_back(owner.get());
  return all;
}

}  // namespace game::detail
