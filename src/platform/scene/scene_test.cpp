/*
 * Tests the scene as its users see it: the order of callbacks, handles after destruction,
 * transforms, templates and their copies, plain templates and the loading of scenes. Most tests of
 * callbacks use Probe, which writes each one into a shared log that TakeLog reads and empties.
 * Frames(1) matters throughout, because destroyed objects end and waiting tasks go on only as
 * frames run. The fixture clears the scenes, the log and the error handler after each test, since
 * all of these are shared.
 */
#include "platform/scene/scenes.h"

#include <gmock/gmock.h>

#include <random>
#include <unordered_map>

#include "platform/core/errors.h"
#include "platform/core/unobserved_errors.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/task.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

std::vector<std::string> s_log;

// Reading empties the log, so a comparison sees only what came since the last one.
std::vector<std::string> TakeLog() { return std::exchange(s_log, {}); }

// Logs its callbacks, and does what a test gives it to do in one of them.
class Probe : public Component {
 public:
  explicit Probe(std::string name = "probe") : _name(std::move(name)) {}

  // The name is a field, so a template can set it and a copy carries it along.
  void Visit(Fields& fields) override { fields("name", _name); }
  // By the word that is logged, such as "wake" or "late".
  std::unordered_map<std::string, std::function<void()>> In;

 protected:
  void OnWake() override { Log("wake"); }
  void OnEnable() override { Log("enable"); }
  void OnFirstFrame() override { Log("first"); }
  void OnFrame() override { Log("frame"); }
  void OnLateFrame() override { Log("late"); }
  void OnDisable() override { Log("disable"); }
  void OnDestroy() override { Log("destroy"); }
  void OnPause(bool isPaused) override { Log(isPaused ? "pause" : "resume"); }

 private:
  void Log(const std::string& callback) {
    // Written before the task runs, so that a callback that throws still leaves its line.
    s_log.push_back(_name + " " + callback);
    if (const auto task = In.find(callback); task != In.end()) task->second();
  }

  std::string _name;
};

class SceneTest : public ::testing::Test {
 protected:
  ~SceneTest() override {
    // Must come before the log is emptied, because components that end here may still write to it.
    Scenes::Clear();
    s_log.clear();
    // A test's handler may refer to its local variables, which are gone by now.
    UnobservedErrors::SetHandler(nullptr);
  }
};

TEST_F(SceneTest, CallsComponentsInTheirOrder) {
  const auto parent = GameObject::Create("parent");
  const auto child = GameObject::Create("child", parent->GetTransform());
  // Switched off before the components are added, so that nothing wakes until the steps below say
  // so.
  parent->SetActive(false);
  parent->AddComponent<Probe>("a");
  const auto b = child->AddComponent<Probe>("b");
  b->SetEnabled(false);

  // The steps share the same two objects, and each begins in the state that the one before it
  // left. They can't be reordered or run alone.
  const struct {
    std::string what;
    std::function<void()> act;
    std::vector<std::string> expected;
  } steps[] = {
      {"stays asleep", [] { Frames(1); }, {}},
      {"wakes, disabled or not", [&] { parent->SetActive(true); }, {"a wake", "a enable", "b wake"}},
      {"first frame", [] { Frames(1); }, {"a first", "a frame", "a late"}},
      {"joins",
       [&] {
         // "enable" comes at once, "first" with the next frame and ahead of all its other
         // callbacks. The component a, which had its first frame already, doesn't get another.
         b->SetEnabled(true);
         Frames(1);
       },
       {"b enable", "b first", "a frame", "b frame", "a late", "b late"}},
      {"all hear of a pause", [] { Scenes::TellPause(true); }, {"a pause", "b pause"}},
      {"hidden with its parent",
       [&] {
         // The disabling shows at once, and the frame adds nothing to the log.
         parent->SetActive(false);
         Frames(1);
       },
       {"a disable", "b disable"}},
      {"under an inactive parent only the switch changes",
       [&] {
         // The child is inactive in the hierarchy before, between and after these two calls, so
         // nobody has anything to hear.
         child->SetActive(false);
         child->SetActive(true);
       },
       {}},
      {"not twice",
       [&] {
         // The second call changes nothing and stays silent. Being enabled again doesn't bring
         // "first" back either.
         parent->SetActive(true);
         parent->SetActive(true);
       },
       {"a enable", "b enable"}},
      {"lives on to the frame's end",
       [&] {
         // Destroy only marks the tree. Both components still get their whole frame, then both are
         // disabled, and only after that are both destroyed.
         Destroy(parent);
         Frames(1);
       },
       {"a frame", "b frame", "a late", "b late", "a disable", "b disable", "a destroy", "b destroy"}},
      {"is gone", [] { Frames(1); }, {}},
  };
  for (const auto& step : steps) {
    step.act();
    EXPECT_EQ(TakeLog(), step.expected) << step.what;
  }
}

TEST_F(SceneTest, CallbacksMayChangeTheirOwnComponent) {
  // Switching off in "wake" means that "enable" never comes, while doing so in "enable" brings
  // "disable" right after it. A component destroyed in "frame" still gets "late" before it ends.
  const struct {
    std::string in;
    std::function<void(Probe&)> act;
    std::vector<std::string> expected;
  } cases[] = {
      {"wake", [](Probe& probe) { probe.SetEnabled(false); }, {"probe wake"}},
      {"wake", [](Probe& probe) { probe.GetGameObject()->SetActive(false); }, {"probe wake"}},
      {"enable",
       [](Probe& probe) { probe.GetGameObject()->SetActive(false); },
       {"probe wake", "probe enable", "probe disable"}},
      {"first",
       [](Probe& probe) { probe.SetEnabled(false); },
       {"probe wake", "probe enable", "probe first", "probe disable"}},
      {"frame",
       [](Probe& probe) { Destroy(Ref(&probe)); },
       {"probe wake", "probe enable", "probe first", "probe frame", "probe late", "probe disable", "probe destroy"}},
  };
  for (const auto& one : cases) {
    const auto object = GameObject::Create("object");
    // Inactive at first, because AddComponent would otherwise wake the probe before In holds its
    // task.
    object->SetActive(false);
    const auto probe = object->AddComponent<Probe>();
    probe->In[one.in] = [&] { one.act(*probe); };
    object->SetActive(true);
    Frames(1);
    EXPECT_EQ(TakeLog(), one.expected) << one.in;
    Scenes::Clear();
    // Drops what the end of the probe has logged, so that the next case starts with an empty log.
    TakeLog();
  }
}

TEST_F(SceneTest, AFailingCallbackIsReportedAndStopsNobody) {
  std::vector<std::string> errors;
  UnobservedErrors::SetHandler([&](const std::exception_ptr& error) { errors.push_back(MessageOf(error)); });
  const auto object = GameObject::Create("object");
  const auto first = object->AddComponent<Probe>("first");
  object->AddComponent<Probe>("second");
  Frames(1);
  // Waking and the first frame aren't of interest here.
  TakeLog();
  // The callback's own name serves as the message, so the list of errors shows which ones failed
  // and in what order.
  for (const auto* const callback : {"frame", "disable", "destroy"})
    first->In[callback] = [callback] { throw InvalidOperationException(callback); };
  Destroy(object);
  Frames(1);
  EXPECT_THAT(errors, ElementsAre("frame", "disable", "destroy"));
  // The failing probe gets its later callbacks as well, and the second one misses none.
  EXPECT_THAT(TakeLog(), ElementsAre("first frame", "second frame", "first late", "second late", "first disable",
                                     "second disable", "first destroy", "second destroy"));
}

class Waiter : public Component {
 public:
  // Goes on after the component is destroyed: the loop ends when the handle to the game object
  // reads as null. The task has kept the memory of the component, so _memory can still be read,
  // but Name() throws for want of a game object.
  Task<std::string> Wait(CancellationToken token) {
    while (GetGameObject()) co_await NextFrame(token);
    co_return _memory + Name();
  }

 private:
  std::string _memory = "kept while the task runs";
};

TEST_F(SceneTest, DestroyedObjectsReadAsNone) {
  const auto object = GameObject::Create("object");
  const auto waiter = object->AddComponent<Waiter>();
  // An empty token never cancels this one, so it runs into the exception. The next one has a token
  // that ends with the component and is cancelled instead.
  const auto task = waiter->Wait({});
  const auto cancelled = waiter->Wait(waiter->DestroyToken());
  // Handles are hashed by id, and the id stays the same after the object is gone, so the entry can
  // still be found below.
  std::unordered_map<Ref<Waiter>, int> known{{waiter, 1}};
  Destroy(object);
  // Destroyed objects live on until the end of the frame.
  EXPECT_TRUE(waiter);
  Frames(1);
  EXPECT_FALSE(waiter || object);
  EXPECT_TRUE(waiter == nullptr);
  EXPECT_THROW(waiter->Name(), MissingReferenceException);
  EXPECT_THROW(Ref<Waiter>()->Name(), MissingReferenceException);
  // The new component may take over a place that was just given up. Its generation differs, so it
  // must not be mistaken for the old one.
  const auto next = GameObject::Create("next")->AddComponent<Waiter>();
  EXPECT_EQ(known.count(waiter), 1);
  EXPECT_EQ(known.count(next), 0);
  EXPECT_NE(waiter, next);
  // Gives the waiting tasks one more frame in which to notice the end.
  Frames(1);
  EXPECT_THROW(task.Result(), MissingReferenceException);
  EXPECT_EQ(cancelled.Status(), TaskStatus::Cancelled);
}

// Every component does something random to a random object in each of its callbacks, and checks that its own callbacks
// come in their order.
class Troublemaker : public Component {
 public:
  // Seeded anew for each round, so that a failing one can be repeated.
  static inline std::mt19937 s_random;

 protected:
  // The numbers are the state that must hold before the callback and the one after it. A destroy
  // expects 1, so a component that is on has to be disabled first.
  void OnWake() override { Step(0, 1); }
  void OnEnable() override { Step(1, 2); }
  void OnFrame() override { Step(2, 2); }
  void OnLateFrame() override { Step(2, 2); }
  void OnDisable() override { Step(2, 1); }
  void OnDestroy() override { Step(1, 3); }

 private:
  void Step(int from, int to) {
    ASSERT_EQ(_state, from);
    // Set before Act, which may set off the next callback of this same component.
    _state = to;
    ASSERT_TRUE(Ref(this));
    // Acts set off callbacks that act in turn. This ends the chain at three, counted over all
    // components together.
    if (_depth >= 3) return;
    ++_depth;
    Act();
    --_depth;
  }

  static void Act() {
    // With the inactive ones, since hidden objects have to bear changes too.
    const auto objects = Scenes::Active()->GetComponentsInChildren<Transform>(true);
    const auto pick = [&] { return objects[s_random() % objects.size()]; };
    const auto one = pick();
    const auto other = pick();
    // The object of the active scene itself is left alone, as the rest of the test stands in it.
    if (!one->Parent() && one->GetGameObject() == Scenes::Active()) return;
    switch (s_random() % 8) {
      case 0:
        // Keeps the tree from growing without end; copies are held back by the same limit.
        if (objects.size() < 100) GameObject::Create("new", one)->AddComponent<Troublemaker>();
        break;
      case 1:
        if (objects.size() < 100) Instantiate(one, other);
        break;
      // The object or only its component. The handle is empty when the object has no such
      // component, and Destroy has to cope with that.
      case 2: Destroy(s_random() % 2 ? AnyRef(one->GetGameObject()) : one->GetComponent<Troublemaker>()); break;
      case 3: one->GetGameObject()->SetActive(s_random() % 2); break;
      case 4: one->SetEnabled(s_random() % 2); break;
      case 5:
        if (const auto component = one->GetComponent<Troublemaker>()) component->SetEnabled(s_random() % 2);
        break;
      case 6:
        // An object can't go below itself or its own descendants; SetParent throws for that.
        if (one != other && !other->IsBelow(one)) one->SetParent(other, static_cast<Placement>(s_random() % 2));
        break;
      // The index may lie beyond the last sibling.
      default: one->SetSiblingIndex(static_cast<int>(s_random() % 5));
    }
  }

  static inline int _depth = 0;
  int _state = 0;  // asleep, off, on, destroyed
};

TEST_F(SceneTest, CallbacksMayDoAnythingToAnyone) {
  // Exceptions from callbacks end up at this handler and not in the test, so it has to turn them
  // into failures.
  UnobservedErrors::SetHandler([](const std::exception_ptr& error) { ADD_FAILURE() << Describe(error); });
  for (unsigned seed = 0; seed < 10; ++seed) {
    Troublemaker::s_random.seed(seed);
    for (int frame = 0; frame < 50; ++frame) {
      // One new root a frame makes sure that there is always something left to act on.
      GameObject::Create("root")->AddComponent<Troublemaker>();
      Frames(1);
    }
    Scenes::Clear();
    // Stops at the first bad round and names its seed, with which it can be run again.
    if (HasFailure()) FAIL() << "seed " << seed;
  }
}

TEST_F(SceneTest, TransformsKeepTheirPlaceInTheWorld) {
  const auto near = [](const Vector3& a, const Vector3& b) { return Length(a - b) < 0.001f; };
  const auto a = GameObject::Create("a")->GetTransform();
  const auto b = GameObject::Create("b", a)->GetTransform();
  const auto c = GameObject::Create("c")->GetTransform();
  a->SetLocalPosition({1, 2, 3});
  a->SetLocalRotation(Quaternion::FromAngles({0, 0, 90}));
  a->SetLocalScale({2, 2, 2});
  b->SetLocalPosition({1, 0, 0});
  // The local (1, 0, 0) is doubled to (2, 0, 0), turned by 90 degrees to (0, 2, 0) and moved by
  // (1, 2, 3), which gives (1, 4, 3).
  EXPECT_TRUE(near(b->Position(), {1, 4, 3}));
  c->SetPosition({1, 4, 3});
  // Without a Placement the object stays where it is in the world, so its local values change: it
  // gets the position of b and the scale 1 / 2 = 0.5.
  c->SetParent(a);
  EXPECT_TRUE(near(c->Position(), {1, 4, 3}));
  EXPECT_TRUE(near(c->LocalPosition(), {1, 0, 0}));
  EXPECT_TRUE(near(c->LocalScale(), {0.5f, 0.5f, 0.5f}));
  EXPECT_EQ(c->SiblingIndex(), 1);
  c->SetSiblingIndex(0);
  EXPECT_THAT(a->Children(), ElementsAre(c, b));
  EXPECT_EQ(c->Find("../b"), b);
  // b is a child of a, so this would close a circle.
  EXPECT_THROW(a->SetParent(b), InvalidOperationException);

  // Asking takes the mark away, hence the second answer. Moving the parent sets it again for the
  // child.
  EXPECT_TRUE(b->TakeChanged());
  EXPECT_FALSE(b->TakeChanged());
  a->SetPosition({});
  EXPECT_TRUE(b->TakeChanged());
  EXPECT_TRUE(near(b->Position(), {0, 2, 0}));

  // A popup that is scaled to nothing takes and gives back what it shows.
  a->SetLocalScale({});
  c->SetParent({});
  c->SetParent(a);
  // No local scale could give c its old size below a scale of 0, so the value from before has to
  // survive both moves.
  EXPECT_TRUE(near(c->LocalScale(), {0.5f, 0.5f, 0.5f}));
}

// Whether a class has a frame callback is known at compile time: Component itself has none to run,
// Probe has.
static_assert(!detail::kComponentClass<Component>.hasFrame && detail::kComponentClass<Probe>.hasFrame);

struct ISlot : virtual Object {
  virtual int Number() const = 0;
};

class Slot final : public Component, public Implements<ISlot> {
 public:
  int Number() const override { return _number; }
  void Visit(Fields& fields) override { fields("number", _number); }

 private:
  int _number = 0;
};

// A transform with a field of its own, to see that it takes the place of the ordinary one.
class Frameless final : public Transform {
 public:
  Vector2 Size;
  void Visit(Fields& fields) override { fields("size", Size); }
};

class Companion final : public Component {};
// Needs both a transform and a component, which are brought in by different means: one replaces,
// the other is added.
class Sociable final : public Component {
 public:
  using Needs = Components<Frameless, Companion>;
};

TEST_F(SceneTest, ComponentsBringWhatTheyNeed) {
  ComponentClasses::Register<Companion, Sociable, Frameless>();
  const auto object = GameObject::Create("object");
  object->GetTransform()->SetLocalPosition({1, 2, 3});
  const auto child = GameObject::Create("child", object->GetTransform())->GetTransform();
  EXPECT_EQ(child->Position(), (Vector3{1, 2, 3}));
  // A handle to the old transform. It reads as null once Sociable has had the transform replaced,
  // though the object itself lives on.
  const auto before = object->GetTransform();
  object->AddComponent<Sociable>();
  EXPECT_FALSE(before);
  EXPECT_TRUE(object->GetTransform()->As<Frameless>());
  // The child has to follow to the new transform, and its position shows that the values went over
  // as well.
  EXPECT_EQ(object->GetTransform(), child->Parent());
  EXPECT_EQ(child->Position(), (Vector3{1, 2, 3}));
  object->GetTransform()->SetLocalPosition({4, 5, 6});
  EXPECT_EQ(child->Position(), (Vector3{4, 5, 6}));
  // The same object made in five ways. In the first template Companion is written after the class
  // that needs it, and must still not be there twice.
  for (const auto& one :
       {object, Instantiate(object), Instantiate(LoadTemplate("a", R"({"Sociable": {}, "Companion": {}})")),
        Instantiate(LoadTemplate("b", R"({"Sociable": {}})")),
        Instantiate(MakePlainTemplate("c", Type::Of<Sociable>()))}) {
    EXPECT_EQ(one->GetComponents<Companion>().size(), 1U) << one->Name();
    EXPECT_TRUE(one->GetTransform()->As<Frameless>()) << one->Name();
  }
  const auto last = GameObject::Create("last");
  // A component that is added while its object is being destroyed must not keep the object alive.
  last->AddComponent<Probe>()->In["destroy"] = [&] { last->AddComponent<Sociable>(); };
  Destroy(last);
  Frames(1);
  EXPECT_FALSE(last);
}

class Elsewhere;  // only declared here

class Panel final : public Component {
 public:
  struct Entry {
    Ref<ISlot> Item;
    Color Tint;
    void Visit(Fields& fields) {
      fields("item", Item);
      fields("tint", Tint);
    }
  };

  std::vector<Entry> Entries;
  Ref<GameObject> Header;
  Ref<Panel> Self;
  // The class is never registered, so a plain template leaves this field empty.
  Ref<Elsewhere> Other;
  void Visit(Fields& fields) override {
    fields("other", Other);
    fields("entries", Entries);
    fields("header", Header);
    fields("self", Self);
  }
};

TEST_F(SceneTest, TemplatesAreCopiedWithTheirReferences) {
  // Classes are named by text in the template, so they have to be registered before it is loaded.
  ComponentClasses::Register<Panel, Slot, ISlot, Frameless, Probe>();
  const auto original = LoadTemplate("Shop", R"({
    "position": [5, 0],
    "Panel": {
      "entries": [ { "item": "Slots/B", "tint": [1, 0, 0] }, { "item": "/Slots/A" }, {} ],
      "header": "Slots",
      "self": "."
    },
    "Probe": [ { "name": "x", "enabled": false }, { "name": "y" } ],
    "children": {
      "Slots": {
        "active": false,
        "Frameless": { "size": [10, 20] },
        "children": { "A": { "Slot": { "number": 1 } }, "B": { "Slot": { "number": 2 } } }
      }
    }
  })");
  // Loading a template wakes nobody; only its copies come to life.
  EXPECT_THAT(TakeLog(), IsEmpty());
  EXPECT_FALSE(original->IsActiveInHierarchy());

  const auto parent = GameObject::Create("parent");
  // Given a component, Instantiate copies its whole object and returns the matching component of
  // the copy.
  const auto panel = Instantiate(original->GetComponent<Panel>(), parent->GetTransform());
  // The probe x is disabled in the template, so it wakes but isn't enabled.
  EXPECT_THAT(TakeLog(), ElementsAre("x wake", "y wake", "y enable"));
  EXPECT_EQ(panel->GetTransform()->Parent(), parent->GetTransform());
  EXPECT_EQ(panel->GetTransform()->Position(), (Vector3{5, 0, 0}));
  // References within the template must lead to the copy, not back to the original.
  EXPECT_EQ(panel->Self, panel);
  EXPECT_EQ(panel->Header->GetTransform()->Parent(), panel->GetTransform());
  EXPECT_EQ(panel->Header->GetComponent<Frameless>()->Size, (Vector2{10, 20}));
  // The first entry names B with the number 2 and the second A with 1, so 2 * 10 + 1 = 21 proves
  // that they weren't swapped.
  EXPECT_EQ(panel->Entries[0].Item->Number() * 10 + panel->Entries[1].Item->Number(), 21);
  EXPECT_EQ(panel->Entries[0].Item, panel->GetTransform()->Find("Slots/B")->GetComponent<Slot>());
  EXPECT_EQ(panel->Entries[0].Tint, (Color{1, 0, 0, 1}));
  EXPECT_FALSE(panel->Entries[2].Item);
  // Slots is inactive, so its children turn up only when inactive objects are asked for.
  EXPECT_FALSE(panel->GetComponentInChildren<ISlot>());
  EXPECT_EQ(panel->GetComponentsInChildren<ISlot>(true).size(), 2U);
  EXPECT_EQ(panel->Entries[1].Item->Number(), 1);
}

TEST_F(SceneTest, ClassesWithoutATemplateGetAPlainOne) {
  ComponentClasses::Register<Panel, Slot, ISlot>();
  // The list has no hint and gets one entry, whose item wants an interface, for which a Slot is
  // made. Header gets a child without a component, and Self finds its own class above and makes
  // nothing.
  const auto panel = Instantiate(MakePlainTemplate("Shop", Type::Of<Panel>()))->GetComponent<Panel>();
  const auto parts = panel->GetTransform()->Children();
  ASSERT_EQ(parts.size(), 2U);
  EXPECT_EQ(parts[0]->Name(), "entries item");
  EXPECT_EQ(parts[0]->GetComponent<ISlot>(), panel->Entries.at(0).Item);
  EXPECT_EQ(parts[1]->GetGameObject(), panel->Header);
  EXPECT_EQ(panel->Self, panel);
}

enum class Rank : std::uint8_t { Private, Major };

class Roster final : public Component {
 public:
  struct Row {
    Rank Level{};
    Ref<Slot> Item;
    Ref<GameObject> Frame;
    Ref<Probe> Inner;
    void Visit(Fields& fields) {
      fields("Level", Level);
      fields("Item", Item);
      // These two refer to Item, which therefore has to be visited before them.
      fields("Frame", Frame, "Item");
      fields("Inner", Inner, "Item/");
    }
  };
  std::vector<Row> Rows;
  std::vector<Row> Tabs;
  std::array<Ref<Slot>, 2> Pair;
  Ref<ISlot> Own;
  Ref<ISlot> Other;
  Ref<Slot> Nothing;
  std::string Title;
  void Visit(Fields& fields) override {
    // One row for each named value of Rank, which makes two.
    fields("Rows", Rows, "Level");
    fields("Tabs", Tabs, R"([{"Level": "Major"}])");
    fields("Pair", Pair, "2");
    // Puts a Slot on the object of the Roster itself, while the next field makes a child for it.
    fields("Own", Own, ".:Slot");
    fields("Other", Other, ":Slot");
    fields("Nothing", Nothing, "");
    fields("Title", Title, "Troops");
  }
};

TEST_F(SceneTest, FieldsSayWhatAPlainTemplateHolds) {
  ComponentClasses::Register<Roster, Slot, ISlot, Probe>();
  const auto roster = Instantiate(MakePlainTemplate("Roster", Type::Of<Roster>()))->GetComponent<Roster>();
  ASSERT_EQ(roster->Rows.size(), 2U);
  EXPECT_EQ(roster->Rows[1].Level, Rank::Major);
  // Each row has its own children; nothing is shared between them.
  EXPECT_NE(roster->Rows[0].Item, roster->Rows[1].Item);
  EXPECT_EQ(roster->Rows[0].Frame, roster->Rows[0].Item->GetGameObject());
  // No Probe stood below the item, so a new child was made there and not below the roster.
  EXPECT_EQ(roster->Rows[0].Inner->GetTransform()->Parent(), roster->Rows[0].Item->GetTransform());
  ASSERT_EQ(roster->Tabs.size(), 1U);
  EXPECT_EQ(roster->Tabs[0].Level, Rank::Major);
  EXPECT_TRUE(roster->Pair[0] && roster->Pair[1]);
  // Holds only if the Slot sits on the same object as the Roster.
  EXPECT_EQ(roster->Own, roster->GetComponent<ISlot>());
  EXPECT_FALSE(roster->Nothing);
  EXPECT_EQ(roster->Title, "Troops");
}

TEST_F(SceneTest, WrongTemplatesSayWhatIsWrong) {
  ComponentClasses::Register<Panel, Slot, ISlot>();
  // A template text and its message, which leads from the object's path through the fields to the
  // fault. Entries are counted from 0 there.
  const std::pair<std::string, std::string> cases[] = {
      {R"({"Panle": {}})", "Top: There is no component class Panle."},
      {R"({"Panel": {"heder": "."}})", "Top: There is no field heder."},
      {R"({"Panel": {"entries": [{"item": "A"}]}})", R"(Top: entries: 0: item: There is no ISlot at "A".)"},
      {R"({"children": {"A": {"Slot": {"number": "1"}}}})", "Top/A: number: Expected a number, but found string."},
      {R"({"children": {"A": {"scael": 1}}})", "Top/A: There is no field scael."},
      {R"({"children": []})", "Top: Children are written by their names, in braces."},
      {"[]", "Top: An object is written in braces."},
  };
  for (const auto& [text, message] : cases) {
    try {
      LoadTemplate("Top", text);
      // Reached only if nothing was thrown.
      ADD_FAILURE() << text;
    } catch (const FormatException& error) {
      EXPECT_EQ(error.Message(), message);
    }
  }
}

TEST_F(SceneTest, ScenesComeAndGoWithWhatStandsInThem) {
  const auto battle = Scenes::Load(LoadTemplate("Battle", R"({"children": {"Map": {}, "Music": {}}})"));
  const auto map = battle->GetTransform()->Find("Map");
  // The object of the scene isn't given as a parent, though Map was found below it.
  EXPECT_FALSE(map->Parent());
  EXPECT_TRUE(map->GetGameObject()->IsActiveInHierarchy());
  const auto lobby = Scenes::Create("Lobby");
  // New objects go to the active scene, so the next one belongs to the lobby and ends with it.
  Scenes::SetActive(lobby);
  const auto here = GameObject::Create("here");
  const auto music = battle->GetTransform()->Find("Music");
  // Takes Music out of the battle, so that it outlives the scene.
  Scenes::Keep(music->GetGameObject());
  EXPECT_EQ(Scenes::Find("Battle"), battle);
  Scenes::Unload(battle);
  // The scene is off the list at once, while its objects last until the end of the frame.
  EXPECT_THAT(Scenes::All(), ElementsAre(lobby));
  EXPECT_TRUE(map);
  Frames(1);
  EXPECT_FALSE(map);
  EXPECT_TRUE(music->GetGameObject()->IsActiveInHierarchy());
  Scenes::Unload(lobby);
  Frames(1);
  EXPECT_FALSE(here);
  // Even with both scenes unloaded there is an active one.
  EXPECT_TRUE(Scenes::Active());
}

}  // namespace
}  // namespace game
