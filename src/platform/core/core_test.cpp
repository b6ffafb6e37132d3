/*
 * Tests formatting, hashes, errors, fields with their JSON, random ids, the container, events and
 * cancellation. Simple functions are checked against tables of inputs and results. The container
 * and event tests use small classes that log what happens to them, and compare the log with the
 * expected order. The log of disposals is shared between tests, so those that read it clear it
 * first.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <limits>
#include <map>

#include "platform/core/cancellation.h"
#include "platform/core/container.h"
#include "platform/core/event.h"
#include "platform/core/format.h"
#include "platform/core/guid.h"
#include "platform/core/id_hash.h"
#include "platform/core/json.h"

namespace game {
namespace {

using ::testing::ElementsAre;

// The gap before 6 leaves 5 without a name, which must print as a number. Executing follows as 7,
// the number that the JSON test expects.
enum class Status : std::uint8_t { Created, Started = 6, Executing };

template <class Payload, class Result>
struct RootController {};

TEST(FormatTest, FillsTemplates) {
  // Halves round away from zero: 0.125 gives 0.13 and 2.5 gives 3. Although 9.45 is stored as
  // slightly less in binary, it must give 9.5, so rounding follows the shortest decimal text. The
  // D format counts digits without the sign, hence -007, and a negative width aligns to the left.
  const std::pair<std::string, std::string> cases[] = {
      {Format("[{0}] {1}", "Bus", true), "[Bus] True"},
      {Format("{{0}} {0:D2}:{1:D2}", 7, 30), "{0} 07:30"},
      {Format("{0:D3}", -7), "-007"},
      {Format("{0,4}|{0,-4}|", 12), "  12|12  |"},
      {Format("{0} {1}", Status::Started, static_cast<Status>(5)), "Started 5"},
      {Format("{0} {1} {2}", 0.1f, 1e15, -2.50), "0.1 1E+15 -2.5"},
      {Format("{0:F2} {1:F1} {2:F0}", 0.125, 0.25, 2.5), "0.13 0.3 3"},
      {Format("{0:F1} {1:F1} {2:F2}", 9.45, 9.45f, std::numeric_limits<double>::denorm_min()), "9.5 9.5 0.00"},
      {Format("{0:N0} {1:N1}", 1234567, -1234.56), "1,234,567 -1,234.6"},
      {Format("{0:N0} {1:N1}", std::nan(""), -std::numeric_limits<float>::infinity()), "NaN -Infinity"},
      {Format("{0:X4}", 255), "00FF"},
      {Format("{0}", Type::Of<RootController<int, std::map<int, int>>>().Name()), "RootController`2"},
      {Format("{0}", static_cast<const char*>(nullptr)), ""},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
  // One argument is passed, so {1} is out of range; the others are malformed or ask for an unknown
  // format.
  for (const auto* broken : {"{1}", "{", "}", "{}", "{x}", "{0:Q}"}) EXPECT_THROW(Format(broken, 1), FormatException);
}

TEST(IdHashTest, IsTheBackends) {
  const std::pair<const char*, std::int32_t> cases[] = {
      {"", 371857150}, {"a", 372029373}, {"ab", 1093630535}, {"abc", 1099313834}};
  for (const auto& [id, hash] : cases) EXPECT_EQ(IdHash(id), hash) << id;
}

TEST(ErrorsTest, DescribesTheChainAndFindsItsEnd) {
  const auto cancelled = std::make_exception_ptr(OperationCancelledException());
  const auto outer = std::make_exception_ptr(Exception("Outer", cancelled));
  // The first check follows the causes down to the cancellation, while the second judges the outer
  // error alone.
  EXPECT_TRUE(IsCausedByCancellation(outer));
  EXPECT_FALSE(IsCancellation(outer));
  EXPECT_EQ(Describe(outer),
            "game::Exception: Outer\n"
            " ---> game::OperationCancelledException: The operation was canceled.\n"
            "   --- End of inner exception stack trace ---");
  EXPECT_EQ(AggregateException({outer, cancelled}).Message(),
            "One or more errors occurred. (Outer) (The operation was canceled.)");
}

struct Reward {
  std::string Id;
  // The narrow type matters: 200 exceeds its maximum of 127 and must be refused on reading, not
  // wrapped to a negative amount.
  std::int8_t Amount = 1;
  void Visit(Fields& fields) {
    fields("id", Id);
    fields("amount", Amount);
  }
};

struct Chest {
  Status Kind = Status::Created;
  std::vector<Reward> Rewards;
  std::map<std::string, bool> Flags;
  std::optional<double> Price;
  void Visit(Fields& fields) {
    fields("kind", Kind);
    fields("rewards", Rewards);
    fields("flags", Flags);
    fields("price", Price);
  }
};

TEST(FieldsTest, WriteReadAndCompare) {
  const Chest box{Status::Executing, {{"gold", 5}, {"tea", -1}}, {{"a", true}}, 2.5};
  const auto text = ToJson(box);
  // Fields come in the order in which Visit names them, and the enum is written as its number.
  EXPECT_EQ(text, R"({"kind":7,"rewards":[{"id":"gold","amount":5},{"id":"tea","amount":-1}],)"
                  R"("flags":{"a":true},"price":2.5})");
  auto read = FromJson<Chest>(text);
  EXPECT_TRUE(EqualFields(box, read));
  Chest copy;
  CopyFields(&box, &copy, FieldTypeOf<Chest>());
  EXPECT_TRUE(EqualFields(box, copy));
  // A difference deep inside a list of structs must count as well.
  read.Rewards[1].Amount = 0;
  EXPECT_FALSE(EqualFields(box, read));
  // Reading also takes an enum by name, whatever the case of its first letter, and skips an
  // unknown field with its whole value.
  EXPECT_EQ(FromJson<Chest>(R"({"kind":"started","unknown":[1]})").Kind, Status::Started);
  for (const auto* bad : {"", "{", "[]", R"({"kind":"nothing"})", R"({"rewards":[{"amount":200}]})", R"({"flags":3})"})
    EXPECT_THROW(FromJson<Chest>(bad), FormatException) << bad;
}

TEST(FieldsTest, EndlessNestingIsRefused) {
  // Nesting this deep could exhaust the stack of a reader that recurses without a limit, even
  // inside a field that is skipped.
  const auto deep = std::string(200'000, '[') + std::string(200'000, ']');
  EXPECT_THROW(FromJson<Reward>(R"({"unknown":)" + deep + R"(,"id":"a","amount":1})"), FormatException);
  // The same brackets within a string are plain text and must pass. The escaped quote in front of
  // them mustn't end the string.
  EXPECT_EQ(FromJson<Reward>(R"({"id":"\")" + deep + "\"}").Id, '"' + deep);
}

struct ISound : virtual Object {
  virtual std::string Name() const = 0;
};
struct IVolume : virtual Object {};
struct ILoudSound : Implements<ISound, IVolume> {};

std::vector<std::string> s_disposed;

// It reaches ISound and IVolume only through ILoudSound, so resolving it as either shows that the
// interfaces of an interface are registered too.
class Music : public Implements<ILoudSound, IDisposable> {
 public:
  explicit Music(std::string name) : _name(std::move(name)) {}
  std::string Name() const override { return _name; }
  void Dispose() override { s_disposed.push_back(_name); }

 private:
  std::string _name;
};

class Mixer : public Object {
 public:
  Mixer() = default;
  // The container must prefer this constructor to the default one, which would leave the number 0.
  // In the initialiser the parameter hides the member, so the function is called and its result
  // stored.
  Mixer(std::shared_ptr<IVolume> volume, std::vector<std::shared_ptr<ISound>> all, std::function<int()> number)
      : volume(std::move(volume)), all(std::move(all)), number(number()) {}

  std::shared_ptr<IVolume> volume;
  std::vector<std::shared_ptr<ISound>> all;
  int number = 0;
};

TEST(GuidTest, IsRandomText) {
  // The 4 that opens the third group and the 8, 9, a or b that opens the fourth are the version
  // and variant marks of a random UUID.
  EXPECT_THAT(NewGuid(),
              ::testing::MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"));
  EXPECT_NE(NewGuid(), NewGuid());
}

TEST(ContainerTest, InjectsWhatTheConstructorNames) {
  s_disposed.clear();
  ContainerBuilder builder;
  // Registered ahead of the services that it needs, which works because they are looked up only
  // when a Mixer is made.
  builder.Register<Mixer>(Lifetime::Transient);
  builder.Register<Music>(Lifetime::Singleton, std::string("intro")).AsImplementedInterfaces();
  builder.Register<Music>(Lifetime::Singleton, std::string("battle")).AsImplementedInterfaces();
  builder.RegisterFunction<int()>([] { return 7; });
  const auto container = builder.Build();

  const auto mixer = container->Resolve<Mixer>();
  EXPECT_NE(mixer, container->Resolve<Mixer>());
  EXPECT_EQ(mixer->number, 7);
  ASSERT_EQ(mixer->all.size(), 2u);
  EXPECT_EQ(mixer->all[0]->Name(), "intro");
  // A single IVolume comes from the last registration, "battle", and must be the very singleton
  // that is second in the list. The casts bring both interface pointers to one type for the
  // comparison.
  EXPECT_EQ(dynamic_cast<Music*>(mixer->volume.get()), dynamic_cast<Music*>(mixer->all[1].get()));
  EXPECT_TRUE(mixer->Self()) << "the container owns objects from their constructor on";
  container->Dispose();
  // The order is left open, since it depends on whether the volume or the list was resolved first.
  EXPECT_THAT(s_disposed, ::testing::UnorderedElementsAre("intro", "battle"));
}

// One object a scope, however it is asked for; and one that fails keeps no other from being disposed.
TEST(ContainerTest, ScopesKeepAndDisposeTheirOwn) {
  class Service : public Implements<IDisposable> {
   public:
    explicit Service(bool fails) : _fails(fails) {}
    void Dispose() override {
      // Logged before the throw, so that the failing service shows up in the list too.
      s_disposed.push_back(_fails ? "failing" : "fine");
      if (_fails) throw InvalidOperationException("failed");
    }

   private:
    bool _fails;
  };
  ContainerBuilder builder;
  builder.Register<Service>(Lifetime::Scoped, false);
  builder.Register<Service>(Lifetime::Scoped, true);
  const auto root = builder.Build();
  // This scope registers nothing itself: both registrations come from the root, yet the objects
  // made through the scope are its own.
  const auto scope = ContainerBuilder().Build(root);
  const auto all = scope->ResolveAll<Service>();
  EXPECT_EQ(all.back(), scope->Resolve<Service>());
  EXPECT_NE(all.back(), root->Resolve<Service>());
  s_disposed.clear();
  EXPECT_THROW(scope->Dispose(), AggregateException);
  // The fine service was made first and the failing one second. Disposal runs backwards, so the
  // failure comes first and the fine one must still get its turn.
  EXPECT_THAT(s_disposed, ElementsAre("failing", "fine"));
}

TEST(ContainerTest, EagerServicesAreMadeInTurnWithTheBuildCallbacks) {
  std::vector<std::string> made;
  const auto music = [&](std::string name) {
    // Logs the name at the moment of making. The name is captured by value because the factory
    // runs long after the call that created it has returned.
    return [&made, name](Resolver&) { return New<Music>(made.emplace_back(name)); };
  };
  ContainerBuilder builder;
  builder.RegisterFactory<Music>(Lifetime::Singleton, music("lazy")).As<ISound>();
  builder.RegisterFactory<Music>(Lifetime::Singleton, music("single")).As<ISound>().Eager();
  builder.RegisterBuildCallback([&](Resolver&) { made.emplace_back("callback"); });
  // Eager comes before As here, which makes no difference: both work on the same registration, and
  // its contracts are read only at Build.
  builder.RegisterFactory<Music>(Lifetime::Transient, music("transient")).Eager().As<ISound>();
  const auto container = builder.Build();
  EXPECT_THAT(std::exchange(made, {}), ElementsAre("single", "callback", "transient"));
  container->ResolveAll<ISound>();
  // The lazy singleton is made now, the eager one is already kept, and the transient one is made a
  // second time.
  EXPECT_THAT(made, ElementsAre("lazy", "transient"));
}

// Declared ahead because the two classes name each other in their constructors; a shared pointer
// accepts an incomplete type.
class Egg;
class Hen : public Object {
 public:
  explicit Hen(std::shared_ptr<Egg>) {}
};
class Egg : public Object {
 public:
  explicit Egg(std::shared_ptr<Hen>) {}
};

TEST(ContainerTest, ErrorsNameThePath) {
  ContainerBuilder builder;
  builder.Register<Hen>(Lifetime::Singleton);
  auto container = builder.Build();
  // Captures the container variable by reference, so the second check uses the container that is
  // assigned later. An empty result means that nothing was raised.
  const auto messageOf = [&] {
    try {
      container->Resolve<Hen>();
    } catch (const Exception& error) {
      return error.Message();
    }
    return std::string();
  };
  EXPECT_THAT(messageOf(), ::testing::MatchesRegex("No service is registered for .*Hen -> .*Egg"));
  // Hen is registered again because Build emptied the builder.
  builder.Register<Hen>(Lifetime::Singleton);
  builder.Register<Egg>(Lifetime::Transient);
  container = builder.Build();
  EXPECT_THAT(messageOf(), ::testing::MatchesRegex("Circular dependency: .*Hen -> .*Egg -> .*Hen"));
}

class Listener : public Object {
 public:
  explicit Listener(Event<int>& event, std::vector<int>& heard) : _event(event), _heard(heard) {}
  void Hear(int value) { _heard.push_back(value); }
  void HearOnce(int value) {
    // The negative sign tells this handler's entries from those of Hear. It then unsubscribes
    // while the event is still being raised, which mustn't make the event skip the handlers that
    // follow.
    _heard.push_back(-value);
    _event.Unsubscribe(this, &Listener::HearOnce);
  }

 private:
  Event<int>& _event;
  std::vector<int>& _heard;
};

TEST(EventTest, SubscriptionsEndWithTheirOwner) {
  Event<int> event;
  std::vector<int> heard;
  auto listener = New<Listener>(event, heard);
  event.Subscribe(listener.get(), &Listener::HearOnce);
  event.Subscribe(listener.get(), &Listener::Hear);
  auto subscription = event.Subscribe([&](int value) { heard.push_back(value * 10); });
  event.Raise(1);
  event.Raise(2);
  // The first raise reaches all three handlers, giving -1, 1 and 10. By the second HearOnce is
  // gone, which leaves 2 and 20.
  EXPECT_THAT(heard, ElementsAre(-1, 1, 10, 2, 20));
  // Ends the listener's remaining subscription without a call to Unsubscribe, so raising 3 adds
  // only the 30 of the lambda.
  listener.reset();
  event.Raise(3);
  subscription.End();
  event.Raise(4);
  EXPECT_THAT(heard, ElementsAre(-1, 1, 10, 2, 20, 30));
  EXPECT_FALSE(event.HasHandlers());
  subscription = Event<>().Subscribe([] {});  // may outlive its event
}

TEST(CancellationTest, ASourceEndsWithAnyOfItsParents) {
  for (const int first : {0, 1}) {
    CancellationTokenSource parents[2];
    const CancellationTokenSource source(parents[0].Token(), parents[1].Token());
    EXPECT_FALSE(source.IsCancelled());
    parents[first].Cancel();
    EXPECT_TRUE(source.IsCancelled());
    // Cancelling the other parent afterwards calls into a source that is already cancelled, which
    // must pass without effect.
    parents[1 - first].Cancel();
  }
}

struct PassingWindow final : Object {
  Event<int> chosen;
};

TEST(EventTest, PassesOnUntilTheOwnerEnds) {
  Event<int> click;
  std::vector<int> heard;
  auto window = New<PassingWindow>();
  const auto subscription = window->chosen.Subscribe([&](int value) { heard.push_back(value); });
  click.PassTo(window.get(), window->chosen);
  click.Raise(1);
  // Destroys the window together with its event, so the second click must no longer be passed on.
  // The subscription to that event is still held and ends later.
  window.reset();
  click.Raise(2);
  EXPECT_THAT(heard, ElementsAre(1));
}

}  // namespace
}  // namespace game
