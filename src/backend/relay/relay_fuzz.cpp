// Whatever two proven clients send doesn't harm the relay, and whatever a relay sends doesn't harm a client.
#include <cstdint>
#include <string_view>
#include <utility>

#include "backend/relay/relay_server.h"
#include "net/relay/relay_client.h"

namespace game::relay {
namespace {

using namespace std::chrono_literals;

// Each message follows one byte, which holds its length and its sender.
template <class Function>
void ForEachMessage(std::string_view bytes, Function take) {
  // At least the head is removed each time, so the loop ends on any input.
  while (!bytes.empty()) {
    const auto head = static_cast<std::uint8_t>(bytes.front());
    // A head of 75 means sender 1 and a length of 5, since 37 modulo 32 is 5. Lengths go from 0 to
    // 31, and substr shortens the last message if too few bytes are left.
    const auto message = bytes.substr(1, head / 2 % 32);
    take(head % 2, message);
    bytes.remove_prefix(1 + message.size());
  }
}

void AttackRelay(std::string_view bytes) {
  RelayServer server([](const std::string&) { return "secret"; });
  RelayServer::ClientId clients[2];
  std::string lastSent;
  for (int i = 0; i < 2; ++i) {
    clients[i] = server.Connect({[&](const std::string& message, Delivery) { lastSent = message; }, [] {}});
    // Connecting must send the challenge at once, since it is read from lastSent right here.
    const auto proof = ProofOf("secret", std::get<Challenge>(Decode(lastSent)).bytes);
    server.Receive(clients[i], Encode(Hello{std::to_string(i), "1", proof}));
    // The first client creates the room and the second joins it, so the bytes reach a relay with
    // two players who can affect each other.
    server.Receive(clients[i], Encode(Enter{EnterMode::JoinOrCreate, "room", {}}));
  }
  RelayServer::Time now{};
  ForEachMessage(bytes, [&](int sender, std::string_view message) {
    server.Receive(clients[sender], message);
    // Time is only counted, not waited for. Each message advances it by 30 ms, less than a tick of
    // a battle.
    server.Update(now += 30ms);
  });
}

struct ScriptedLine final : IRelayLine {
  explicit ScriptedLine(std::vector<std::string>& script) : _script(script) {}
  void Send(std::string, Delivery) override {}
  // Empties the caller's vector through the reference, so each message arrives once and the caller
  // can add the next.
  std::vector<std::string> TakeReceived() override { return std::exchange(_script, {}); }
  bool IsDead() const override { return false; }

 private:
  std::vector<std::string>& _script;
};

void AttackClient(std::string_view bytes) {
  // These bring the client into a room first, so that the bytes meet one that is ready for a
  // battle.
  std::vector script{Encode(Welcome()), Encode(Entered{"room", {}, 1, 1, false}), Encode(Arrived())};
  RelayClient client([&] { return std::make_unique<ScriptedLine>(script); },
                     {"me", "1", [](std::string_view) { return ""; }});
  client.Connect();
  client.Service({});
  const auto battle = client.JoinBattle({});
  ForEachMessage(bytes, [&](int, std::string_view message) {
    // Added as it is, without Encode, so the client has to decode whatever the bytes say.
    script.emplace_back(message);
    client.Service({});
    // Reads the latest tick after each message, so that inputs which were accepted are used as
    // well.
    battle->InputsOf(battle->LastTick());
  });
}

}  // namespace
}  // namespace game::relay

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string_view bytes(reinterpret_cast<const char*>(data), size);
  // Both sides get the same bytes, and each builds its objects anew, so no run depends on an
  // earlier one.
  game::relay::AttackRelay(bytes);
  game::relay::AttackClient(bytes);
  return 0;
}
