// For tests: a relay in this process on a clock that the test moves, behind lines that delay, lose and break.
#pragma once

#include <list>
#include <map>
#include <memory>
#include <random>
#include <utility>

#include "backend/relay/relay_server.h"
#include "net/relay/relay_line.h"

namespace game::relay {

class MemoryRelay {
 public:
  using Time = RelayServer::Time;

  // The state of the way to one client. It lasts over his reconnects, and a test may change it at any time.
  struct Weather {
    Time delay{};     // Each way.
    Time jitter{};    // At most this much is added to the delay.
    double loss = 0;  // A lost reliable message is sent again after a round trip and a half, and holds up later ones.
    bool isCut = false;
  };

  explicit MemoryRelay(const RelayServer::FindSecret& findSecret) : Server(findSecret), _findSecret(findSecret) {}

  RelayServer Server;

  // The weather must outlive the lines. This relay must outlive the function.
  OpenLine Opener(const Weather& weather) {
    return [this, &weather]() -> std::unique_ptr<IRelayLine> {
      const auto wire =
          _wires.emplace_back(std::make_shared<Wire>(Wire{.weather = weather, .now = _now, .heard = _now}));
      const auto send = [wire](const std::string& message, Delivery delivery) {
        wire->Put(wire->down, message, delivery);
      };
      wire->id = Server.Connect({send, [wire] { wire->isClosedByRelay = true; }});
      return std::make_unique<Line>(wire);
    };
  }

  // As after a crash: the new relay knows neither lines nor rooms.
  void Restart() {
    std::destroy_at(&Server);
    std::construct_at(&Server, _findSecret);
    for (const auto& wire : std::exchange(_wires, {})) wire->heard = wire->now - 2 * kLongestSilence;
  }

  Time Now() const { return _now; }

  void Advance(Time elapsed) {
    _now += elapsed;
    for (const auto& wire : _wires) {
      wire->now = _now;
      if (!wire->isClosedByClient && !wire->IsDead() && _now - wire->spoken >= kKeepAlivePeriod) {
        wire->spoken = _now;
        wire->Put(wire->up, "", Delivery::Unreliable);
      }
      for (const auto& message : wire->TakeDue(wire->up)) Server.Receive(wire->id, message);
      if (wire->isClosedByClient && wire->up.messages.empty() && !wire->weather.isCut) Server.Disconnect(wire->id);
    }
    Server.Update(_now);
    for (const auto& wire : _wires) {
      for (auto& message : wire->TakeDue(wire->down)) {
        if (wire->IsDead()) break;
        wire->heard = _now;
        if (!message.empty()) wire->received.push_back(std::move(message));
      }
    }
    std::erase_if(_wires, [](const auto& wire) { return wire->isClosedByClient && wire->isClosedByRelay; });
  }

 private:
  struct Way {
    std::multimap<Time, std::string> messages;  // By the time of their arrival.
    Time lastReliable{};
  };

  struct Wire {
    const Weather& weather;
    Time now, heard, spoken{};
    RelayServer::ClientId id = 0;
    Way up, down;
    std::vector<std::string> received;
    bool isClosedByClient = false;
    bool isClosedByRelay = false;
    std::minstd_rand random{std::minstd_rand::default_seed};

    bool IsDead() const { return now - heard > kLongestSilence; }
    double Chance() { return std::uniform_real_distribution()(random); }

    void Put(Way& way, std::string message, Delivery delivery) {
      auto arrival = now + weather.delay + std::chrono::duration_cast<Time>(weather.jitter * Chance());
      if (delivery == Delivery::Unreliable) {
        if (weather.isCut || Chance() < weather.loss) return;
      } else {
        while (Chance() < weather.loss) arrival += 3 * weather.delay;
        arrival = way.lastReliable = std::max(arrival, way.lastReliable);
      }
      way.messages.emplace(arrival, std::move(message));
    }

    std::vector<std::string> TakeDue(Way& way) const {
      std::vector<std::string> due;
      while (!weather.isCut && !way.messages.empty() && way.messages.begin()->first <= now)
        due.push_back(std::move(way.messages.extract(way.messages.begin()).mapped()));
      return due;
    }
  };

  class Line final : public IRelayLine {
   public:
    explicit Line(std::shared_ptr<Wire> wire) : _wire(std::move(wire)) {}
    ~Line() override { _wire->isClosedByClient = true; }

    void Send(std::string message, Delivery delivery) override { _wire->Put(_wire->up, std::move(message), delivery); }
    std::vector<std::string> TakeReceived() override { return std::exchange(_wire->received, {}); }
    bool IsDead() const override { return _wire->IsDead(); }

   private:
    const std::shared_ptr<Wire> _wire;
  };

  const RelayServer::FindSecret _findSecret;
  std::list<std::shared_ptr<Wire>> _wires;
  Time _now{};
};

}  // namespace game::relay
