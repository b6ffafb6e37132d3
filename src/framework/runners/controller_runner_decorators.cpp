/*
 * Wraps the plain runner of a controller in links that each change some phases and pass the rest
 * inward. GetRunner builds the chain from the inside out: on-demand, extension points, registered
 * links, background support, logging. A call enters at the logging link, so its lines enclose all
 * the work within, and sub-controllers run even beside a controller that the on-demand link skips.
 * Links keep state between phases: Initialize makes the sub-controllers and Start settles the
 * skipping, so both have to come before Execute and Stop.
 */
#include "framework/runners/controller_runner_decorators.h"

#include <functional>
#include <utility>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/logging/log_manager.h"
#include "platform/core/exact_error.h"
#include "platform/tasks/combine.h"

namespace game {
namespace {

// A failure that a child has brought up: the child's own runner has reported it.
bool IsReportedByChild(const std::exception_ptr& error) {
  std::exception_ptr inner;
  VisitError<Exception>(error, [&](const Exception& e) { inner = e.Inner(); });
  return IsExactly<ControllerException>(inner);
}

// Starts the phase of each sub-controller and waits for all. Their own runners report what fails.
Task<> SafeSubControllerRun(std::vector<RunnerPtr> runners, std::function<Task<>(IControllerRunner&)> phase) {
  // All are started before the first is awaited, so they can overlap. Each failure is swallowed by
  // itself, so that the rest are still awaited and the controller's own phase can follow.
  const auto phases = StartAll(runners, [&](const RunnerPtr& runner) { return phase(*runner); });
  for (const auto& running : phases) {
    try {
      co_await running;
    } catch (...) {
    }
  }
}

}  // namespace

Task<> LoggerControllerRunner::Initialize(CancellationToken token) {
  // A statement of its own, so that the line is written before the phase, which begins when the
  // argument of LogEnd is evaluated.
  LogStart("Initialize");
  return LogEnd("Initialize", ControllerRunnerDecorator::Initialize(token));
}

Task<> LoggerControllerRunner::Start(std::any payload, CancellationToken token) {
  LogStart("Start");
  return LogEnd("Start", ControllerRunnerDecorator::Start(std::move(payload), token));
}

Task<std::any> LoggerControllerRunner::Execute(CancellationToken token) {
  LogStart("Execute");
  return LogEnd("Execute", ControllerRunnerDecorator::Execute(token));
}

Task<> LoggerControllerRunner::Stop(CancellationToken token) {
  LogStart("Stop");
  return LogEnd("Stop", ControllerRunnerDecorator::Stop(token));
}

Task<> LoggerControllerRunner::Dispose(CancellationToken token) {
  LogStart("Dispose");
  return LogEnd("Dispose", ControllerRunnerDecorator::Dispose(token));
}

void LoggerControllerRunner::LogStart(std::string_view phase) const {
  _logger.Information("[{0}] Start {1}", PathInTree(), phase);
}

template <class T>
Task<T> LoggerControllerRunner::LogEnd(std::string_view phase, Task<T> running) {
  // This wait doesn't throw, which leaves room to log. Awaiting the task itself at the end then
  // gives the result or throws the same error.
  co_await running.Ended();
  if (const auto error = running.Error())
    LogFailure(phase, error);
  else
    _logger.Information("[{0}] Finish {1}", PathInTree(), phase);
  co_return co_await std::move(running);
}

void LoggerControllerRunner::LogFailure(std::string_view phase, const std::exception_ptr& error) const {
  if (IsReportedByChild(error)) return;
  if (!IsCausedByCancellation(error))
    _logger.Error(BaseException(error), "Exception in controller {0} during state {1}", PathInTree(), phase);
  else
    _logger.Warning("OperationCanceledException in controller {0} during state {1}", PathInTree(), phase);
}

Task<> OnDemandControllerRunner::Start(std::any payload, CancellationToken token) {
  // Asked once, here; Execute and Stop only follow the flag. Initialize and Dispose aren't
  // overridden, so a skipped controller still goes through both.
  if (const auto controller = _controller.lock(); controller && !controller->ShouldRun()) {
    _skipController = true;
    _defaultValueForResult = controller->GetDefaultResult();
    co_return;
  }
  co_await ControllerRunnerDecorator::Start(std::move(payload), std::move(token));
}

Task<std::any> OnDemandControllerRunner::Execute(CancellationToken token) {
  return _skipController ? FromResult(_defaultValueForResult) : ControllerRunnerDecorator::Execute(std::move(token));
}

Task<> OnDemandControllerRunner::Stop(CancellationToken token) {
  return _skipController ? CompletedTask() : ControllerRunnerDecorator::Stop(std::move(token));
}

void ExtensionPointsControllerRunner::CreateSubControllers() {
  const auto& type = ControllerTypes();
  if (!type.subController) return;
  // The factory refers to the loop variable and moves it away, so Create has to call it within
  // this step and at most once.
  for (auto& subController : _objectResolver->ResolveAll(type.subController))
    _subControllerRunners.push_back(GetControllerChildren()->Create(
        *type.subControllerType(), [&] { return type.eraseSubController(std::move(subController)); }));
}

Task<> ExtensionPointsControllerRunner::Initialize(CancellationToken token) {
  CreateSubControllers();
  co_await SafeSubControllerRun(_subControllerRunners, [&](auto& runner) { return runner.Initialize(token); });
  co_await ControllerRunnerDecorator::Initialize(token);
}

Task<> ExtensionPointsControllerRunner::Start(std::any payload, CancellationToken token) {
  co_await SafeSubControllerRun(_subControllerRunners, [&](auto& runner) {
    // A sub-controller that failed to initialize sits this phase out. Each of the others gets a
    // copy of the payload, which is moved away only after all have ended.
    return runner.Status() == ControllerStatus::Initialized ? runner.Start(payload, token) : CompletedTask();
  });
  co_await ControllerRunnerDecorator::Start(std::move(payload), token);
}

Task<std::any> ExtensionPointsControllerRunner::Execute(CancellationToken token) {
  CancellationTokenSource race(token);
  auto all = StartAll(_subControllerRunners, [&](const auto& runner) { return runner->Execute(race.Token()); });
  all.push_back(ControllerRunnerDecorator::Execute(race.Token()));
  // Taken after the last push_back, which could have moved the elements. Its address tells the
  // controller's own task from the others below.
  const auto& main = all.back();

  Task<std::any> winner;
  const auto follow = [&](Task<std::any> running, bool isMain) -> Task<> {
    co_await running.Ended();
    const bool hasResult = !running.Error() && !ControllerTypes().isDefaultResult(running.Result());
    // The controller's own end decides even with a default result or an error, while a
    // sub-controller needs a result other than the default. If one sub-controller ends with the
    // default, it is passed over; if a second then gives a real result, it wins, and the
    // controller, ending later, returns here.
    if (winner || !(isMain || hasResult)) co_return;
    // Set before the cancellation, which may end other tasks at once and bring them to the check
    // above.
    winner = running;
    race.Cancel();
  };
  // Waits for the cancelled tasks too. The controller's own task is among them, so a winner is set
  // by the time this is over.
  co_await WhenAll(StartAll(all, [&](const auto& running) { return follow(running, &running == &main); }));

  // A sub-controller's ControllerException is passed over; the first error of another kind is
  // thrown even though there is a winner. The controller's own error is left out here: it comes
  // from the winner's result, or is dropped if a sub-controller won.
  for (const auto& running : all)
    if (const auto error = running.Error(); error && &running != &main && !IsError<ControllerException>(error))
      std::rethrow_exception(error);
  co_return winner.Result();
}

Task<> ExtensionPointsControllerRunner::Stop(CancellationToken token) {
  co_await SafeSubControllerRun(_subControllerRunners, [&](auto& runner) { return runner.Stop(token); });
  co_await ControllerRunnerDecorator::Stop(token);
}

Task<> ExtensionPointsControllerRunner::Dispose(CancellationToken token) {
  co_await SafeSubControllerRun(_subControllerRunners, [&](auto& runner) { return runner.Dispose(token); });
  co_await ControllerRunnerDecorator::Dispose(token);
}

CustomControllerSettings::CustomControllerSettings(std::shared_ptr<Resolver> resolver)
    : _resolver(std::move(resolver)), _logger(LogManager::GetLogger("ControllerLogger")) {}

RunnerPtr CustomControllerSettings::GetRunner(RunnerPtr parent, const ControllerType& type,
                                              const ControllerFactory& factory) {
  auto controller = MakeController(type, factory);
  auto runner = MakeControllerRunner(parent, type, controller, SharedOf<IControllerSettings>(this));
  runner = New<OnDemandControllerRunner>(controller, std::move(runner));
  runner = New<ExtensionPointsControllerRunner>(_resolver, std::move(runner));
  // Each link wraps those before it, so the last one resolved is the outermost of them.
  for (const auto& decorate : _resolver->ResolveAll<DecorateRunner>()) runner = (*decorate)(*_resolver, runner);
  // Looks for IEnableBackgroundView only on the runner directly inside it, so a registered link
  // that offers it has to be the last.
  runner = New<ControllerRunnerDynamicBackgroundViewSupport>(runner);
  return New<LoggerControllerRunner>(_logger, std::move(runner));
}

}  // namespace game
