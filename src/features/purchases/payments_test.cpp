// Two players share a device, and with it one store, which doesn't say who has paid. They order, pay and lose the line
// in any order, and the client is killed at any moment. In the end whoever has paid has his goods once, and both can
// buy everything again. GAME_RANDOM_SEED and GAME_RUNS say which sequences are tried, and how many.
#include <gtest/gtest.h>

#include <random>

#include "client/testing/number_from.h"
#include "features/purchases/iap_manager.h"
#include "features/purchases/purchases.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/state_machine/state_runner.h"
#include "framework/utils/register_each.h"
#include "meta/testing/test_meta.h"
#include "platform/core/text.h"
#include "platform/storage/player_prefs.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/all_messages.h"
#include "ui/windows/ui_service.h"

namespace game::purchases {
namespace {

using namespace std::chrono_literals;
using namespace protomodel::rpc;  // NOLINT: the backend's answers name little else

constexpr auto kPassProduct = "iap_video_bp_premium";
// Items share products in pairs, so a payment for "tokens" doesn't tell whether small or large was
// ordered. The client has to remember that by itself.
const std::map<std::string, std::string> kProducts = {
    {"small", "tokens"}, {"large", "tokens"}, {"pass1", kPassProduct}, {"pass2", kPassProduct}};

// A payment as the test sees it: goods is what it was made for, granted is what the backend has
// given for it. In the end the two must agree. A pass is written without its number, as in "ann
// pass".
struct Payment {
  std::string goods;  // "ann small"
  std::string product;
  bool isPaid = false;  // or will be later
  bool isRefused = false;
  bool isConfirmed = false;
  std::vector<std::string> granted;
};

// What outlasts the client.
struct World {
  std::map<std::string, Payment> payments;  // by transaction
  // What SaveClient has stored for each player. It comes back in the profile at the next login, so
  // it survives both a kill and a change of player.
  std::map<std::string, protomodel::player::ClientInfo> accounts;
  std::string player = "ann";
  std::string pass = "pass1";  // of the season
  std::string ordered;         // last
  std::string heard;           // by whoever has ordered it, and still waits while this is empty
  bool isSheetOpen = false;
  bool isSelling = true;
  bool isDeciding = true;  // or payments stay pending
  bool isHeard = true;     // the client by the backend
  bool isAnswering = true;
  bool isForgetful = false;  // once
  int newProducts = 0;
};

// The device's store. The payments are kept in World and not here, so a new store after a kill
// finds the old ones. Like a real one it names the product and the transaction, but not the
// player.
class ModelStore final : public Implements<IInAppStore> {
 public:
  explicit ModelStore(World& world) : _world(world) {}
  void Initialize(std::vector<CatalogueEntry> catalogue) override {
    for (const auto& entry : catalogue) _products.insert(entry.id);
    Begin().Forget();
  }
  std::optional<StoreProduct> Find(const std::string& id) const override {
    if (!_products.contains(id)) return std::nullopt;
    return StoreProduct{.id = id, .storeId = id, .isAvailable = true};
  }
  // Deferred and refused payments are open as well: confirmation alone closes one.
  std::vector<std::string> OpenTransactions(const std::string& id) const override {
    std::vector<std::string> open;
    for (const auto& [transaction, payment] : _world.payments)
      if (payment.product == id && !payment.isConfirmed) open.push_back(transaction);
    return open;
  }
  // Fails the test if the client opens a second sheet over an open one.
  void Buy(const std::string&) override { EXPECT_FALSE(std::exchange(_world.isSheetOpen, true)); }
  void Confirm(const StoreProduct& product) override {
    // While the store is forgetful, exchange gives true, so this confirmation is lost and the flag
    // is reset. The next one counts, and until then the payment is delivered again at each start.
    _world.payments.at(product.transactionId).isConfirmed = !std::exchange(_world.isForgetful, false);
  }

  void Cancel(const std::string& id) { PurchaseFailed.Raise(*Find(id), StoreFailureReason::UserCancelled, ""); }
  void Tell(const std::string& transaction) {
    const auto payment = _world.payments.at(transaction);
    auto product = Find(payment.product).value();
    product.transactionId = transaction;
    // The receipt is the transaction's own id, by which Grant finds the payment again.
    product.receipt = transaction;
    (payment.isPaid ? Delivered : Deferred).Raise(product);
  }

 private:
  Task<> Begin() {
    // The store takes 1.5 s to start. That is less than the 2 s that LogIn takes, so a delivery
    // can fall into the middle of a login.
    co_await Delay(1500ms);
    Initialized.Raise();
    // Walks over a copy, as a delivery makes the client act, and that may change the payments
    // meanwhile.
    for (const auto& [transaction, payment] : std::map(_world.payments))
      if (payment.isPaid && !payment.isConfirmed) Tell(transaction);
  }

  World& _world;
  std::set<std::string> _products;
};

// One run of the client, from its start in the constructor to its kill in the destructor. What
// must outlast it belongs in World, which it holds by reference.
class Client {
 public:
  explicit Client(World& world)
      : store(New<ModelStore>(world)), _world(world), _meta([this](ContainerBuilder& builder) {
          RegisterEach<IIapEvent, IAPUpdatedEvent, PurchaseSuccessEvent, AlternativeShopPurchaseSuccessEvent>(builder);
          builder.Register<IapEventBus>(Lifetime::Singleton);
          builder.Register<NoOthers>(Lifetime::Singleton).AsImplementedInterfaces();
          builder.Register<EmptyPurchaseController>(Lifetime::Singleton).AsImplementedInterfaces();
          builder.Register<IAPManager>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
          builder.RegisterInstance<IInAppStore>(store);
        }) {
    // Set before the first login, so that the calls made during it are answered from World too.
    _meta.client->answer = [this](const RpcRequest& request) { return Answer(request); };
    _meta.meta->Initialize();
    LogIn();
    StartPurchases(*_meta.container).Forget();
  }
  ~Client() {
    // Comes before the shutdown: whatever still runs then can neither reach the backend, as Answer
    // throws, nor write to World.heard.
    _isKilled = true;
    FrameLoop::Shutdown();
  }

  void LogIn() {
    BeginLogin();
    Frames(20, 100ms);  // The configuration is on its way.
    _meta.client->OnAuthenticationSuccess.Raise(_meta.client->login.response);
  }
  // Goes as far as the accepted login and leaves OnAuthenticationSuccess to LogIn. The profile is
  // made for World.player, so the player must have been changed before.
  void BeginLogin() {
    _meta.client->Disconnect();
    const auto authenticator = _meta.container->Resolve<Authenticator>();
    authenticator->ChangeAuthenticationData(_world.player, "secret");
    authenticator->Authenticate(New<FakeLogins>()).Result();
    _meta.client->login.response = std::make_shared<LoginResponse>();
    _meta.SetLogin(MakeProfile(), MakeConfig());
    _meta.client->isAuthenticated = true;
    _meta.client->OnLoginAccepted.Raise();
  }
  void ChangePlayer(bool isInterrupted) {
    // Edits are sent while World.player is still the old one, because Carry stores them under the
    // player of the moment. After the switch they would end up in the other's account.
    MetaServer::SavePendingEdits().Forget();
    MetaServer::Disconnect();
    _world.player = _world.player == "ann" ? "bob" : "ann";
    // LogIn disconnects and begins anew, so the login begun here never gets its
    // OnAuthenticationSuccess.
    if (isInterrupted) BeginLogin();
    LogIn();
  }
  void Order(const std::string& item) {
    _world.ordered = _world.player + " " + item;
    _world.heard.clear();
    _meta.container->Resolve<IIAPManager>()->PurchaseProduct(
        {item}, kProducts.at(item), [this, order = _world.ordered](PurchaseResult result, const InstructionPtr&) {
          // An answer to an earlier order, or one that comes after the kill, is dropped. Otherwise
          // it would pass for the answer to the last order.
          if (!_isKilled && order == _world.ordered) _world.heard = ToString(result);
        });
  }

  const std::shared_ptr<ModelStore> store;

 private:
  // Turns off the feature flags and the payment by link, which leaves the device's store as the
  // way to pay.
  class NoOthers final : public Implements<IFeatureFlags, IYooMoneyPaymentsFacade> {
   public:
    bool IsActive(const std::string&) override { return false; }
    std::vector<std::string> GetActiveFlagIds() override { return {}; }
    bool IsYooMoneyApplicable(const std::string&) override { return false; }
    Task<YooMoneyPurchaseResult> Purchase(ItemData, std::string, std::string) override {
      return FromResult(YooMoneyPurchaseResult());
    }
  };

  protomodel::player::Profile MakeProfile() const {
    protomodel::player::Profile profile;
    profile.info.Set().id = _world.player;
    profile.clientInfo.Set() = _world.accounts[_world.player];
    profile.battlePass.Set().id = _world.pass;
    return profile;
  }
  protomodel::config::Config MakeConfig() const {
    protomodel::config::Config config;
    // Each release adds a product, new0, then new1, so that the next login brings a changed
    // configuration.
    for (int i = 0; i < _world.newProducts; ++i) config.products["new" + std::to_string(i)].Set().googlePlay = "new";
    for (const auto& [item, product] : kProducts) {
      config.products[product].Set().googlePlay = product;
      if (product != kPassProduct) {
        config.shopItems[item].Set().id = item;
        config.shopItems[item].Set().productId = product;
        continue;
      }
      auto& pass = config.battlePasses[item].Set();
      pass.id = item;
      pass.productId = product;
      // No pass runs out by its own time. That a season has ended shows in the profile's pass and
      // in the backend's refusal.
      pass.endTime = INT64_MAX;
    }
    return config;
  }

  // The line can break on either side. A deaf backend does nothing, while a silent one carries out
  // the request and just doesn't answer, so the client can't tell the two apart. Hence Carry runs
  // before isAnswering is looked at.
  FakeRpcClient::Answer Answer(const RpcRequest& request) {
    if (_isKilled) throw OperationCancelledException();
    if (!_world.isHeard) return std::nullopt;
    auto answer = Carry(request);
    return _world.isAnswering ? answer : std::nullopt;
  }
  FakeRpcClient::Answer Carry(const RpcRequest& request) {
    const auto& message = request.message;
    if (request.method == RpcMethod::SaveClient) {
      _world.accounts[_world.player] = message.Unpack<SaveClientRequest>()->clientInfo.OrEmpty();
      return protomodel::Any::Pack(SaveClientResponse());
    }
    if (request.method == RpcMethod::GetProfile) {
      ProfileResponse response;
      response.profile.Set() = MakeProfile();
      return protomodel::Any::Pack(response);
    }
    if (request.method == RpcMethod::Purchase) {
      const auto purchase = message.Unpack<PurchaseRequest>();
      return Grant<PurchaseResponse>(std::string(purchase->itemId), std::string(purchase->receipt), true);
    }
    if (request.method != RpcMethod::PurchaseBattlePass) return std::nullopt;
    const auto purchase = message.Unpack<PurchaseBattlePassRequest>();
    // Just the pass of the current season is sold. During a pause World.pass is empty, so a
    // request for pass1 or pass2 fails.
    return Grant<PurchaseBattlePassResponse>("pass", std::string(purchase->receipt), purchase->passId == _world.pass);
  }
  // The order of the checks matters: what has been granted is found before a refusal is
  // considered, so asking again can't turn it into a failure. Repeats are recognised by player and
  // item, not by the receipt alone. If T0 was granted as "ann small" and bob's client sends it
  // too, it is granted again, and Judge finds "ann small, bob small".
  template <class Response>
  FakeRpcClient::Answer Grant(const std::string& item, const std::string& receipt, bool isSold) {
    using Result = decltype(Response::result);
    const auto goods = _world.player + " " + item;
    auto& payment = _world.payments.at(receipt);
    Response response;
    response.test = true;
    response.result = Result::Success;
    if (!_world.isDeciding) {
      response.result = Result::Pending;
    } else if (std::ranges::count(payment.granted, goods) > 0) {
      response.result = Result::AlreadyApplied;
    } else if (!_world.isSelling || !isSold) {
      response.result = Result::Failed;
      // Asking for pass1 while pass2 runs fails as well, but isn't a refusal for good. Judge still
      // wants the goods for that payment, so the client has to ask again for the pass of the new
      // season.
      payment.isRefused = !_world.isSelling || _world.pass.empty();
    } else {
      payment.granted.push_back(goods);
    }
    return protomodel::Any::Pack(response);
  }

  World& _world;
  bool _isKilled = false;
  TestMeta _meta;
};

class PaymentsTest : public ::testing::Test {
 protected:
  // Steps that can't be taken are left out. Behind "!" the next one comes at once.
  void Play(const std::vector<std::string>& steps) {
    // Prints the sequence with any failure, so that it can be added to the cases of
    // WhatOnceWentWrong.
    SCOPED_TRACE(Join(steps, " "));
    _world = {};
    PlayerPrefs::Open(_folder.Path() / "new");
    PlayerPrefs::DeleteAll();
    PlayerPrefs::Save();
    _client.emplace(_world);
    Frames(20, 100ms);
    for (const auto& step : steps) {
      const bool isHasty = step.ends_with('!');
      // The flag counts as 1 in the subtraction, so "small!" runs the step small. An unknown name
      // makes at throw.
      _steps.at(step.substr(0, step.size() - isHasty))();
      if (!isHasty) Frames(40, 100ms);
    }

    // Ends every disturbance: the line and the backend work, the sheet is closed and deferred
    // payments are paid.
    for (const auto* const step : {"hears", "answers", "remembers", "decides", "cancel", "arrives"}) _steps.at(step)();
    Frames(200, 100ms);
    // With all that mended, no order may be left without an answer. An open sheet is fine, since
    // an order that was held up may have reached the store just now.
    EXPECT_FALSE(IsWaiting() && !_world.isSheetOpen) << _world.ordered;
    // A pass paid for during a pause can be granted only once there is a season again.
    if (_world.pass.empty()) _world.pass = "pass2";
    // Both players get a login and a fresh start, so each can claim what is his. Two changes bring
    // back the player who was there before. Selling resumes last, so that what was refused stays
    // so through these starts.
    for (const auto* const step : {"cancel", "kill", "change", "kill", "change", "sells"}) {
      _steps.at(step)();
      Frames(40, 100ms);
    }
    Judge();
    // Nothing left over from the sequence may block a new purchase or pay for it: each payment
    // must be heard of as Success.
    for (const auto* const step : {"small", "pay", "large", "pay", "pass", "pay", "change", "small", "pay"}) {
      _steps.at(step)();
      Frames(40, 100ms);
      if (step == std::string("pay")) EXPECT_EQ(_world.heard, "Success") << _world.ordered;
    }
    Judge();
    // The client has to be gone before the next sequence resets World and the preferences.
    _client.reset();
  }

  std::vector<std::string> Draw(std::mt19937& chance) const {
    std::vector<std::string> steps;
    // Gives 4 to 11 steps, of which about one in four is hasty. Steps are picked by their place in
    // the map, which is sorted by name, so adding or renaming one changes what a seed stands for.
    for (auto i = 4 + chance() % 8; i > 0; --i) {
      steps.push_back(std::next(_steps.begin(), static_cast<int>(chance() % _steps.size()))->first);
      if (chance() % 4 == 0) steps.back() += "!";
    }
    return steps;
  }

 private:
  void Judge() const {
    for (const auto& [transaction, payment] : _world.payments) {
      // A refused payment may stay without goods and unconfirmed. If it was granted after all, it
      // is judged like the others.
      if (payment.isRefused && payment.granted.empty()) continue;
      // Covers three failures at once: nothing granted gives an empty text, a second grant gives a
      // longer one, and another player's or item's goods a different one.
      EXPECT_EQ(Join(payment.granted, ", "), payment.goods) << transaction;
      EXPECT_TRUE(payment.isConfirmed) << transaction;
    }
  }

  bool IsWaiting() const { return !_world.ordered.empty() && _world.heard.empty(); }
  void Order(const std::string& item) {
    // Left out during a pause, when the pass is empty, while a sheet is open, and while the last
    // order has no answer.
    if (!item.empty() && !_world.isSheetOpen && !IsWaiting()) _client->Order(item);
  }
  void ChangePlayer(bool isInterrupted) {
    _client->ChangePlayer(isInterrupted);
    // An open sheet survives the change, and Pay still needs to know who opened it. If ann leaves
    // hers open and bob pays on it, the goods are due to ann.
    if (!_world.isSheetOpen) _world.ordered.clear();
  }
  // What the store's sheet has come to.
  void Pay(bool isPaid, bool isKilled) {
    if (!std::exchange(_world.isSheetOpen, false)) return;
    const auto transaction = "T" + std::to_string(_world.payments.size());
    // Both names have three letters, so the item starts at 4. Likewise the first 8 letters of "bob
    // pass1" are "bob pass", as the season may change before the pass is granted.
    const auto item = _world.ordered.substr(4);
    _world.payments[transaction] = {.goods = item.starts_with("pass") ? _world.ordered.substr(0, 8) : _world.ordered,
                                    .product = kProducts.at(item),
                                    .isPaid = isPaid};
    // A killed client isn't told of the payment. The next one hears of it when its store starts,
    // or for a deferred payment when it arrives.
    isKilled ? Restart() : _client->store->Tell(transaction);
  }
  void Restart() {
    // The old client must end before the preferences are opened again. What it hadn't saved by
    // then is lost, as in a real kill.
    _client.reset();
    _world.isSheetOpen = false;
    _world.ordered.clear();
    PlayerPrefs::Open(_folder.Path() / "new");  // what has been saved
    _client.emplace(_world);
  }

  TemporaryFolder _folder;
  // The state runner finishes each controller at once, so no popup holds up a purchase.
  const FakeClock _clock{1'000'000'000'000, [](ContainerBuilder& builder) {
                           class Popups final : public Implements<IStateRunner> {
                             Task<> RunControllerToDispose(InstructionPtr, CancellationToken) override {
                               return CompletedTask();
                             }
                           };
                           builder.RegisterInstance<IStateRunner>(New<Popups>());
                         }};
  const std::shared_ptr<UIService> _windows =
      New<UIService>(Ref<Transform>(), Ref<Canvas>(), nullptr, [] { return 1; });
  World _world;
  // Declared after World, the clock and the folder, so it is destroyed before them.
  std::optional<Client> _client;

  // Draw may pick any step at any time, so a step that needs an open sheet or a waiting order
  // checks for it and otherwise does nothing.
  const std::map<std::string, std::function<void()>> _steps = {
      {"small", [this] { Order("small"); }},
      {"large", [this] { Order("large"); }},
      {"pass", [this] { Order(_world.pass); }},
      {"cancel",
       [this] {
         if (std::exchange(_world.isSheetOpen, false)) _client->store->Cancel(kProducts.at(_world.ordered.substr(4)));
       }},
      {"pay", [this] { Pay(true, false); }},
      {"payLater", [this] { Pay(false, false); }},
      {"payAndKill", [this] { Pay(true, true); }},
      {"payLaterAndKill", [this] { Pay(false, true); }},
      {"arrives",
       [this] {
         // The exchange picks the payments that were still unpaid, so each is told of once.
         for (auto& [transaction, payment] : _world.payments)
           if (!std::exchange(payment.isPaid, true)) _client->store->Tell(transaction);
       }},
      // As for something that is still owned.
      {"answerWithFormer",
       [this] {
         const auto product = kProducts.find(_world.ordered.empty() ? "" : _world.ordered.substr(4));
         for (auto& [transaction, payment] : _world.payments) {
           // The sheet is checked first, as product may be the end of the map when nothing is
           // ordered. The first match closes the sheet, so no second payment is handed over.
           if (!_world.isSheetOpen || payment.product != product->second || !payment.isPaid || payment.isConfirmed)
             continue;
           _world.isSheetOpen = false;
           // A refused payment now pays for the new order: if T0 was refused as "ann small" and
           // answers the order of large, "ann large" is due. One that wasn't refused keeps its
           // owner and goods.
           if (std::exchange(payment.isRefused, false))
             payment.goods = product->second == kPassProduct ? _world.ordered.substr(0, 8) : _world.ordered;
           _client->store->Tell(transaction);
         }
       }},
      // Another screen has come meanwhile.
      {"pressAgain",
       [this] {
         if (!IsWaiting() || _world.isSheetOpen) return;
         _client->Order(_world.ordered.substr(4));
         // The second press may be answered within the call, and both presses have the same text
         // in ordered. Its answer would then pass for that of the first.
         _world.heard.clear();  // The first order is still to be heard of.
       }},
      {"kill", [this] { Restart(); }},
      {"change", [this] { ChangePlayer(false); }},
      {"changeTwice", [this] { ChangePlayer(true); }},  // The line breaks before the first login is complete.
      {"release",
       [this] {
         ++_world.newProducts;
         _client->LogIn();
       }},
      // Between two starts: what the end of a season overtakes is refused.
      {"season",
       [this] {
         _world.pass = "pass2";
         Restart();
       }},
      // A season ends while the client runs, and there is no other yet.
      {"pause",
       [this] {
         _world.pass.clear();
         _client->LogIn();
       }},
      // The store doesn't keep it that the next payment is done.
      {"forgets", [this] { _world.isForgetful = true; }},
      {"remembers", [this] { _world.isForgetful = false; }},
      {"refuses", [this] { _world.isSelling = false; }},
      {"sells", [this] { _world.isSelling = true; }},
      {"doubts", [this] { _world.isDeciding = false; }},
      {"decides", [this] { _world.isDeciding = true; }},
      // The backend gets no calls, or the client no answers.
      {"isDeaf", [this] { _world.isHeard = false; }},
      {"hears", [this] { _world.isHeard = true; }},
      {"isSilent", [this] { _world.isAnswering = false; }},
      {"answers", [this] { _world.isAnswering = true; }},
  };
};

// In the first case ann's payment T0 for small is deferred. Then bob orders small, and T0 arrives
// while his sheet is open. His client must not claim it, since Judge expects "ann small".
TEST_F(PaymentsTest, WhatOnceWentWrong) {
  const std::vector<std::string> cases[] = {
      // Another player has ordered the same, or does so, when it is paid.
      {"small", "payLater", "change", "small", "arrives", "cancel"},
      {"change", "small", "kill", "change", "small", "change", "payAndKill"},
      // It comes while he waits for the line, and presses once more.
      {"small", "payLater", "change", "isDeaf", "small!", "arrives", "pressAgain", "hears"},
      // It is delivered while another player's login is being completed.
      {"small", "payAndKill!", "change"},
      {"small", "payAndKill!", "changeTwice"},
      // What was refused comes again with the products of a release, and isn't what the next order is paid with.
      {"refuses", "small", "pay", "sells", "large", "release", "pay"},
      {"refuses", "small", "pay", "sells", "isDeaf", "large!", "release!", "hears", "pay"},
      {"refuses", "small", "pay", "sells", "release!", "large", "pay"},
      // Unless the store answers the order with it. It may also do so with another player's payment.
      {"refuses", "small", "pay", "sells", "large", "answerWithFormer"},
      {"doubts", "small", "pay", "change", "small", "answerWithFormer"},
      {"pass", "payLater", "season", "arrives"},
      {"forgets", "small", "pay"},
      // The season ends while he pays for its pass: it is that of the next one.
      {"pass", "pause", "pay"},
  };
  for (const auto& steps : cases) Play(steps);
}

TEST_F(PaymentsTest, WhoeverHasPaidHasHisGoodsOnce) {
  // One generator serves all runs, so a failing sequence comes again with the same seed and at
  // least as many runs. The loop stops at the first failure, which leaves that sequence as the
  // last one in the output.
  std::mt19937 chance(NumberFrom("GAME_RANDOM_SEED", 1));
  for (int i = NumberFrom("GAME_RUNS", 100); i > 0 && !HasFailure(); --i) Play(Draw(chance));
}

}  // namespace
}  // namespace game::purchases
