#include "platform/lockstep/session.h"

#include <algorithm>
#include <utility>

#include "platform/core/call_safely.h"

namespace game::lockstep {
namespace {

constexpr std::int32_t kMostTicksAtOnce = 20;
constexpr std::int32_t kShortGap = 60;       // ticks; after a longer one views fast-forward
constexpr std::int32_t kUsualLag = 3;        // ticks by which the source may be ahead without hurry
constexpr std::int32_t kMostPredicted = 30;  // ticks
constexpr std::int32_t kChecksumInterval = 60;

TimeSpan LengthOf(FP seconds) { return TimeSpan(seconds.raw * TimeSpan::period::den >> 16); }

void Tell(const Event<Session&>& event, Session& session) {
  CallSafely([&] { event.Raise(session); });
}

}  // namespace

Session::Session(std::shared_ptr<const Rules> rules, std::shared_ptr<IInputSource> source,
                 std::shared_ptr<EventDispatcher> dispatcher, SessionOptions options)
    : _source(std::move(source)),
      _dispatcher(std::move(dispatcher)),
      _options(std::move(options)),
      _simulation(std::move(rules), _source->Start(), _options.log),
      _frame(_simulation) {
  if (!_options.snapshot.empty()) _frame.Deserialize(_options.snapshot);
}

Session::~Session() {
  if (_hasStarted) Tell(_dispatcher->destroyed, *this);
}

// What is shown is, in this order,
// - the verified frame, while the inputs are on time;
// - the predicted one ahead of it, while they are late (_isAhead, and _isStalling if not even one tick could run);
// - the same one once they come and the verified frame makes up for them, several ticks at a time (_isMakingUp);
// - one that begins anew from the verified frame, as soon as all that is known has run.
void Session::Update(TimeSpan elapsed) {
  if (!std::exchange(_hasStarted, true)) {
    Tell(_dispatcher->started, *this);
    if (!_options.snapshot.empty()) Tell(_dispatcher->resynced, *this);
  }
  const auto length = LengthOf(_frame.DeltaTime());
  const auto shown = PredictedFrame().Number();
  // Who is ahead goes a little slower, so that the inputs catch up with him.
  if (!_isPaused) _sinceTick += _isAhead ? elapsed * 15 / 16 : elapsed;
  const auto most = MostTicks(static_cast<std::int32_t>(_sinceTick / length));
  // Once late inputs have come, all of them are made up for, so that orders don't feel a gap that is over.
  const auto gap = _source->LastTick() - _frame.Number();
  _isMakingUp = gap > 0 && (_isMakingUp || _isAhead || gap > kUsualLag);
  _isStalling = false;
  for (int i = 0; i < most && !_isPaused; ++i) {  // a listener may pause it
    const auto tick = _frame.Number();
    const bool isDue = tick >= shown && _sinceTick >= length;
    if (tick >= shown && !isDue && !(_isMakingUp && tick < _source->LastTick())) break;
    const auto inputs = _source->InputsOf(tick + 1);
    _isStalling = !inputs;
    if (_isStalling) break;
    if (isDue) _sinceTick -= length;
    if (isDue || gap > kShortGap) ++_stepCount;
    Tick(*inputs);
  }
  if (IsOnline() && _frame.Number() > 0) Predict(shown, length);
  _isStalling = _isStalling && _sinceTick >= length;
  _sinceTick = std::min(_sinceTick, length);  // time that couldn't be used is lost
  Tell(_dispatcher->updated, *this);
}

// A short gap in the line is made up for two ticks at a time, and on a slow machine still three times as fast as it
// passes, because orders wait for its end. Where views are ahead already, it may be more, but their sounds shouldn't
// all come at once.
std::int32_t Session::MostTicks(std::int32_t due) const {
  const bool isGapShort = _source->LastTick() - _frame.Number() <= kShortGap;
  return isGapShort ? std::clamp(3 * due + 1, _isAhead ? 4 : 2, kMostTicksAtOnce) : kMostTicksAtOnce;
}

FP Session::TickProgress() const { return Clamp01(FP(_sinceTick.count()) / LengthOf(_frame.DeltaTime()).count()); }

void Session::Tick(std::span<const Input> inputs) {
  _isAhead = false;
  _simulation.Advance(_frame, inputs);
  if (const auto number = _frame.Number(); number % kChecksumInterval == 0)
    _checksums[static_cast<std::size_t>(number / kChecksumInterval) % _checksums.size()] = {number,
                                                                                            _frame.CalculateChecksum()};
  Tell(_dispatcher->advanced, *this);
  _simulation.ForEachEvent([&](FrameEvent& event) {
    event.session = this;
    _dispatcher->Dispatch(event, _simulation.GameRules().events);
  });
  Tell(_dispatcher->simulated, *this);
}

// Up to the tick that was shown before, now that more is known, and from there on as time passes. Events wait for the
// verified tick: who hears of them reads the verified frame.
void Session::Predict(std::int32_t shownTick, TimeSpan lengthOfTick) {
  // The old guess stands until all that is known has run.
  const bool isWaiting = _isPaused || _source->LastTick() > _frame.Number();
  if (_predicted && _frame.Number() < shownTick && isWaiting) _isAhead = true;
  while (!_isPaused) {
    const auto tick = PredictedFrame().Number();
    if (tick >= shownTick) {
      const bool mayGoOn = (_isStalling || _isAhead) && tick < _frame.Number() + kMostPredicted;
      if (!mayGoOn || _sinceTick < lengthOfTick) return;
      _sinceTick -= lengthOfTick;
      ++_stepCount;
    }
    if (!_isAhead) {
      if (!_predicted) _predicted = std::make_unique<Frame>(_simulation);
      _predicted->CopyFrom(_frame);
      _predicted->SetVerified(false);
      _isAhead = true;
    }
    _simulation.Advance(*_predicted);
    Tell(_dispatcher->predicted, *this);
  }
}

void Session::SendPlayerData(PlayerRef player, std::vector<std::uint8_t> data) {
  _source->Send({0, player, InputKind::PlayerData, 0, std::move(data)});
}

void Session::SendCommand(PlayerRef player, const Command& command) {
  _source->Send({0, player, InputKind::Command, 0, _simulation.GameRules().commands.Write(command)});
}

void Session::Restore(std::span<const std::uint8_t> snapshot) {
  _frame.Deserialize(snapshot);
  _isAhead = false;
  Tell(_dispatcher->resynced, *this);
}

std::optional<std::uint64_t> Session::ChecksumAt(std::int32_t tick) const {
  const auto known = std::ranges::find(_checksums, tick, &KnownChecksum::tick);
  return tick > 0 && known != _checksums.end() ? std::optional(known->checksum) : std::nullopt;
}

}  // namespace game::lockstep
