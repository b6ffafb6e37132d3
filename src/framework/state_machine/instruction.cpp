/*
 * Builds the instructions by which a state machine learns its next step, and writes them out for
 * the log. An instruction may name a next state with the delegates that make and start it, ask to
 * go back or exit, or carry several others. The factories fill a new object, and the modifiers
 * then set a flag on that same object and return it, so calls can be chained. Logging follows the
 * carried instructions down recursively.
 */
#include "framework/state_machine/instruction.h"

#include <algorithm>

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"

namespace game {
namespace {

// An absent instruction gives an empty text, so an optional one can be passed unchecked.
std::string StateOf(const InstructionPtr& instruction) {
  return instruction ? instruction->GetTypeOfState().FullName() : "";
}

std::string ClassOf(const InstructionPtr& instruction) { return instruction ? FullClassNameOf(*instruction) : ""; }

void AppendFlags(const StateMachineInstruction& instruction, const std::string& indent, std::string& text) {
  text += Format("{0}- Ignore In History Requested: {1}\n{0}- Don't Await Stop And Dispose Requested: {2}\n", indent,
                 instruction.IgnoreInHistoryRequested(), instruction.DontAwaitStopAndDisposeRequested());
}

// Needs an instruction that isn't null, which GoToMany ensures for the lists it builds. Each level
// is indented by four more spaces; the nested instruction is named by its class but not followed
// further.
void AppendInner(const InstructionPtr& instruction, const std::string& indent, std::string& text) {
  text += Format(
      "{0}StateMachineInstruction:\n{0}- Type of State: {1}\n{0}- Nested Instruction: {2}\n"
      "{0}- Multiple Instructions:\n",
      indent, StateOf(instruction), ClassOf(instruction->NestedInstruction()));
  for (const auto& inner : instruction->MultipleInstructions()) {
    text += Format("{0}  - {1}\n", indent, ClassOf(inner));
    AppendInner(inner, indent + "    ", text);
  }
  AppendFlags(*instruction, indent, text);
}

std::string Describe(const InstructionPtr& instruction) {
  if (!instruction) return "StateMachineInstruction is null.";
  auto text = Format(
      "StateMachineInstruction Log:\n- Type of State: {0}\n- Nested Instruction: {1}\n- Multiple Instructions:\n",
      StateOf(instruction), StateOf(instruction->NestedInstruction()));
  for (const auto& inner : instruction->MultipleInstructions()) {
    text += Format("  - {0}\n", StateOf(inner));
    AppendInner(inner, "    ", text);
  }
  AppendFlags(*instruction, "", text);
  return text;
}

}  // namespace

// One object shared by everyone who uses it. The modifiers change an instruction in place, so they
// must be called on a new one and not on this or the two constants below.
const InstructionPtr StateMachineInstruction::None = New<StateMachineInstruction>();

const InstructionPtr StateMachineInstruction::GoBack = [] {
  auto instruction = New<StateMachineInstruction>();
  instruction->_goBackRequested = true;
  return instruction;
}();

const InstructionPtr StateMachineInstruction::Exit = ExitTo(nullptr);

// Creates no state yet; both delegates are only stored in the instruction.
InstructionPtr StateMachineInstruction::GoTo(MakeState nextStateFactory, StartState initializeDelegate, Type type) {
  auto instruction = New<StateMachineInstruction>();
  instruction->_nextStateFactory = std::move(nextStateFactory);
  instruction->_startDelegate = std::move(initializeDelegate);
  instruction->_typeOfState = type;
  return instruction;
}

InstructionPtr StateMachineInstruction::GoTo(const ControllerType& type, ControllerFactory factory, std::any payload) {
  // The type is captured by reference and has to outlive the instruction, whereas the factory and
  // the payload are moved into the delegates.
  auto make = [&type, factory = std::move(factory)](const ChildrenPtr& children) {
    return children->Create(type, factory);
  };
  auto start = [payload = std::move(payload)](const RunnerPtr& runner, CancellationToken token) {
    return runner->Start(payload, std::move(token));
  };
  const auto instruction = GoTo(std::move(make), std::move(start), type.controller);
  // A type can ask by itself not to be awaited, without its caller adding the modifier.
  return type.dontAwaitStopAndDispose ? instruction->DontAwaitStopAndDispose() : instruction;
}

InstructionPtr StateMachineInstruction::ExitTo(InstructionPtr instructionToParentStateMachine) {
  auto instruction = New<StateMachineInstruction>();
  instruction->_exitRequested = true;
  // Meant for the parent state machine; null, as in Exit, hands nothing on.
  instruction->_nestedInstruction = std::move(instructionToParentStateMachine);
  return instruction;
}

InstructionPtr StateMachineInstruction::GoToMany(std::vector<InstructionPtr> instructions) {
  // Refuses a null entry here, where the caller is still known, and not later when the list is
  // walked. An empty list passes.
  if (std::ranges::count(instructions, nullptr)) throw ArgumentNullException("instructions");
  auto instruction = New<StateMachineInstruction>();
  instruction->_multipleInstructions = std::move(instructions);
  return instruction;
}

InstructionPtr StateMachineInstruction::IgnoreInHistory() {
  _ignoreInHistoryRequested = true;
  return SharedOf(this);
}

InstructionPtr StateMachineInstruction::DontAwaitStopAndDispose() {
  _dontAwaitStopAndDisposeRequested = true;
  return SharedOf(this);
}

void LogInstruction(const InstructionPtr& instruction, const LoggerBase& logger) {
  try {
    std::shared_ptr<IFeatureFlags> flags;
    // The order matters: flags can be used only if TryGet has found them. The description is built
    // only while the feature is active. An error on the way is logged and goes no further, so that
    // logging can't stop the caller.
    if (GlobalServices::TryGet(flags) && flags->IsActive(FeatureNames::logChildInstructions))
      logger.Information("{0}", Describe(instruction));
  } catch (...) {
    logger.Information("Error while logging StateMachineInstruction: {0}", MessageOf(std::current_exception()));
  }
}

}  // namespace game
