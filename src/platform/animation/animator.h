// Animations: parameters and triggers go in, poses and calls of components' methods come out.
//
// Components beside an animator list the methods that it calls, each with what leads to the call:
//
//   void UIWindowAnimator::VisitAnimation(AnimationEvents& events) {
//     events("Shown", [this] { Shown(); }, {"isShowing", true});
//     events("OnOutFinish", [this] { OnOutFinish(); }, {"Out"});  // a trigger, or a state that is played
//   }
//
// The template says what is seen meanwhile, and for how long:
//
//   "Animator": { "states": {
//     "In": { "when": { "isShowing": true }, "length": 0.3, "events": { "Shown": 0.2 }, "next": "Idle",
//             "poses": [{ "target": "Panel", "from": { "alpha": 0, "scale": 0.9 }, "alpha": 1, "scale": 1 }] },
//     "Idle": { "loops": true, "poses": [{ "target": "Rays", "from": { "turn": [0, 0, 0] }, "turn": [0, 0, 360] }] },
//     "Out": { "poses": [{ "target": "Panel", "alpha": 0, "active": false, "time": 0.15 }] } } }
//
// A method that the state gives no time is called at the state's end. Where no state answers to a trigger or a value,
// its methods are called in the next frame: logic that waits for them goes on whatever the template says.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/animation/pose.h"
#include "platform/scene/component.h"

namespace game {

// The name of a parameter or state. Made once for a class, it spares every use the work.
class AnimationId {
 public:
  constexpr AnimationId() = default;
  constexpr AnimationId(std::string_view name) : _value(2166136261u) {  // NOLINT: names stand for themselves
    for (const char c : name) _value = (_value ^ static_cast<std::uint8_t>(c)) * 16777619u;
  }
  constexpr AnimationId(const char* name) : AnimationId(std::string_view(name)) {}  // NOLINT: likewise

  constexpr std::uint32_t Value() const { return _value; }
  constexpr bool operator==(const AnimationId&) const = default;

 private:
  std::uint32_t _value = 0;
};

// A parameter that takes a value, a trigger that is set, or a state that is played.
struct AnimationCause {
  AnimationId id;
  std::optional<float> value;

  AnimationCause(AnimationId name) : id(name) {}  // NOLINT: a name is enough
  AnimationCause(const char* name) : id(name) {}  // NOLINT: likewise
  template <class T>
  AnimationCause(AnimationId name, T newValue) : id(name), value(static_cast<float>(newValue)) {}
  bool operator==(const AnimationCause&) const = default;
};

class AnimationEvents {
 public:
  void operator()(std::string_view method, std::function<void()> call, AnimationCause cause) {
    _all.push_back({method, std::move(call), cause});
  }
  // A method that is called only by its name.
  void operator()(std::string_view method, std::function<void()> call) { _all.push_back({method, std::move(call)}); }

  // Calls the methods of this name that the object's components list.
  static void Call(const SceneObject& object, std::string_view method);
  static void Call(const SceneObject& object, const AnimationCause& cause,
                   const std::vector<std::string_view>& except = {});

 private:
  struct Entry {
    std::string_view method;
    std::function<void()> call;
    std::optional<AnimationCause> cause;
  };
  template <class Function>
  static void ForEachOf(const SceneObject& object, Function function);

  std::vector<Entry> _all;
};

struct IAnimationListener : virtual Object {
  virtual void VisitAnimation(AnimationEvents& events) = 0;
};

// A component's method, as a template binds it to an event: { "target": "Panel", "method": "Shown" }.
struct BoundMethod {
  Ref<GameObject> target;
  std::string method;
  void Call() const;
  void Visit(Fields& fields);
};

class Animator;

// Goes with a state of an animator.
class AnimatorBehaviour : public virtual Object {
 public:
  virtual void OnStateEnter(Animator& /*animator*/) {}
  virtual void OnStateUpdate(Animator& /*animator*/) {}
  virtual void OnStateExit(Animator& /*animator*/) {}
};

// A parameter's value in a template: true, false or a number.
struct ParameterValue {
  float number = 0;
  static ParameterValue Parse(std::string_view text);
};
std::string ToString(ParameterValue value);

// A state is entered when it is played, by the trigger of its name, or when a parameter takes the value that `when`
// names. All of `when` has to hold, except for Play; of several states the one with the most conditions is taken.
struct AnimatorState {
  std::string on;  // a trigger that leads here in place of the parameters of `when`
  std::map<std::string, ParameterValue> when;
  std::string layer;            // each layer is in a state of its own
  std::optional<float> length;  // seconds; by default until the last pose and event
  bool loops = false;
  std::string next;                     // follows at the end
  std::map<std::string, float> events;  // methods by their names, with their times
  std::vector<Pose> poses;

  void Visit(Fields& fields);
};

// Its fields in a template: "states"; "start", the state that it plays first; "parameters" and "layers", with their
// first values and weights; "speed"; "skipsWhen", a parameter that makes states jump to their end; "keepsState".
// Until something happens, states whose `when` holds for the first values show their end.
class Animator final : public Component {
 public:
  // Parameters that the template doesn't know are kept all the same. A change has its effect in the next update.
  bool HasParameter(AnimationId parameter) const;
  bool GetBool(AnimationId parameter) const { return GetFloat(parameter) != 0; }
  int GetInteger(AnimationId parameter) const { return static_cast<int>(GetFloat(parameter)); }
  float GetFloat(AnimationId parameter) const;
  void SetBool(AnimationId parameter, bool value) { SetInteger(parameter, value ? 1 : 0); }
  void SetInteger(AnimationId parameter, int value);
  void SetFloat(AnimationId parameter, float value);  // only for code that reads it; it leads to no state
  void SetTrigger(AnimationId trigger);
  void ResetTrigger(AnimationId trigger);  // when it hasn't had its effect yet

  // From a part of the state's length on; events before that are left out.
  void Play(AnimationId state, float normalizedTime = 0);
  AnimationId State(AnimationId layer = "") const;
  float NormalizedTime(AnimationId layer = "") const;  // 1 once the state has ended
  bool IsPlaying() const;                              // something is about to happen, or a state hasn't ended yet
  void AddBehaviour(AnimationId state, std::shared_ptr<AnimatorBehaviour> behaviour);

  // The weights are for components that pose a model by them.
  float LayerWeight(AnimationId layer) const;
  void SetLayerWeight(AnimationId layer, float weight);

  void SetSpeed(float speed) { _speed = speed; }
  // Every frame does this. With 0 it takes up what was set and shows it, without letting time pass.
  void Update(float seconds);

  // Everything is as it was in the beginning, and nothing is about to happen. Deactivating the object does the same,
  // unless the animator keeps its state.
  void Rebind();
  void SetKeepsState(bool keepsState) { _keepsState = keepsState; }

  void Call(std::string_view method) const { AnimationEvents::Call(*this, method); }

  void Visit(Fields& fields) override;

 protected:
  void Validate() override;
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  using NamedState = std::pair<const std::string, AnimatorState>;
  using Values = std::vector<std::pair<AnimationId, float>>;

  struct Request {
    AnimationCause cause;
    std::optional<float> playsFrom;  // absent for triggers and parameters
  };
  struct Glide {
    float begin = 0;
    float time = 0;
    std::optional<PoseValues> before;  // absent until it begins
    bool isDone = false;
  };
  // The state of one layer.
  struct Track {
    AnimationId layer;
    AnimationId id;
    const AnimatorState* state = nullptr;  // null for one that the template doesn't have
    float time = 0;
    float length = 0;
    float eventsFrom = 0;  // earlier events are over
    bool hasEnded = true;
    std::vector<Glide> glides;           // one for each pose
    std::vector<AnimationCause> causes;  // whose methods are due at the end
  };

  void Begin();
  void Take(const Request& request);
  const NamedState* Named(AnimationId id) const;
  const NamedState* StateFor(const Request& request) const;
  const Track* FindTrack(AnimationId layer) const;
  Track& TrackOf(AnimationId layer);
  void Load(Track& track, AnimationId id, const AnimatorState* state);
  void Enter(Track& track, AnimationId id, const AnimatorState* state);
  void Advance(Track& track, float seconds);
  void ShowPoses(Track& track);
  void CallEvents(Track& track);
  void CallUntimedEvents(Track& track);
  PosedObject& Posed(Ref<GameObject> object);
  template <class Function>
  void ForEachBehaviour(AnimationId state, Function function);

  std::map<std::string, AnimatorState> _states;
  std::string _start;
  std::map<std::string, ParameterValue> _firstValues;
  std::map<std::string, float> _firstWeights;
  std::string _skipsWhen;
  float _speed = 1;
  bool _keepsState = false;

  Values _parameters;
  Values _weights;
  std::vector<Request> _requests;  // since the last update
  std::vector<Track> _tracks;      // one for each layer, from Validate on
  std::vector<PosedObject> _posed;
  std::vector<std::pair<AnimationId, std::shared_ptr<AnimatorBehaviour>>> _behaviours;
  std::vector<std::string_view> _timed;  // scratch, kept for its memory
  std::uint32_t _rebinds = 0;            // tells an update that what it called has begun everything anew
  bool _hasBegun = false;
};

}  // namespace game
