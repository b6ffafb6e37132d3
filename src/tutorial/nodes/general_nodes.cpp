// Nodes that ask about the program and the player, log, and switch objects.
#include <algorithm>

#include "battle/input/standalone_input_controller.h"
#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/needs/need_checker.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"
#include "tutorial/nodes/node_bases.h"
#include "tutorial/ui/mission_hub_element.h"

namespace game::tutorial {
namespace {

using simulation::TutorialId;

// Message is itself the format string, in which {0} stands for the first value and {1} for the
// second. With Message "gold {0}, open {1}", a double and a bool, both appear as text in those
// places.
class DebugLogFast final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("Message", _message);
    fields("0", _first);
    fields("1", _second);
    fields("Level", _level);
  }

 protected:
  void Run() override {
    // any_cast matches the exact type, so just std::string, double and bool are turned into text.
    // Anything else, such as an int, a float or an empty any, becomes an empty string; a further
    // type needs a branch of its own here.
    const auto text = [](const Input<std::any>& input) {
      const auto value = input.Get();
      if (const auto* const known = std::any_cast<std::string>(&value)) return *known;
      if (const auto* const number = std::any_cast<double>(&value)) return Format("{0}", *number);
      if (const auto* const flag = std::any_cast<bool>(&value)) return std::string(*flag ? "true" : "false");
      return std::string();
    };
    LogManager::GetLogger<DebugLogFast>()->Log(_level, Format(_message.Get(), text(_first), text(_second)), nullptr);
  }

 private:
  Input<std::string> _message;
  Input<std::any> _first;
  Input<std::any> _second;
  LogLevel _level = LogLevel::Debug;
};

class DestroyFastNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("Target", _target); }

 protected:
  void Run() override {
    if (const auto target = _target.Get()) Destroy(target);
  }

 private:
  Input<Ref<GameObject>> _target;
};

class SetActiveFastNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("Target", _target);
    fields("Value", _value);
  }

 protected:
  void Run() override {
    if (const auto target = _target.Get()) target->SetActive(_value.Get());
  }

 private:
  Input<Ref<GameObject>> _target;
  // True by default, so a node whose Value isn't set switches its target on.
  Input<bool> _value{true};
};

class GetPositionFast final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("Target", _target);
    fields("Position", _position);
  }

 private:
  Input<Ref<Transform>> _target;
  // The function reads the target when the output is asked for, not when the node is built.
  // Without a target it gives the zero vector, which a graph can't tell from an object standing at
  // the origin.
  Output<Vector3> _position{[this] {
    const auto target = _target.Get();
    return target ? target->Position() : Vector3();
  }};
};

class HasFeatureFlagNode final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("FeatureFlag", _flag);
    fields("HasFeatureFlag", _result);
  }

 private:
  Input<std::string> _flag;
  Output<bool> _result{[this] {
    std::shared_ptr<IFeatureFlags> flags;
    // TryGet fills flags and has to come first: without the service && stops there, and the answer
    // is false.
    return GlobalServices::TryGet(flags) && flags->IsActive(_flag.Get());
  }};
};

class IsNewTutorialEnabled final : public ValueNode {
 public:
  void Visit(Fields& fields) override { fields("IsEnabled", _result); }

 private:
  Output<bool> _result{[] {
    const auto controller = TutorialController::Instance();
    return controller && controller->IsNewTutorialEnabled();
  }};
};

class IsPCNode final : public ValueNode {
 public:
  void Visit(Fields& fields) override { fields("IsPc", _result); }

 private:
  // Judged by whether the standalone input is enabled, the same test by which ZoomCameraNode picks
  // its zoom for the PC.
  Output<bool> _result{[] { return input::StandaloneInputController::IsEnabled(); }};
};

class IsTutorialCompleted final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("TutorialId", _id);
    fields("IsCompleted", _result);
  }

 private:
  Input<TutorialId> _id{TutorialId::CardTraining};
  Output<bool> _result{[this] { return TutorialController::IsCompleted(_id.Get(), true); }};
};

// Asks the profile alone.
class IsMetaTutorialCompleted final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("Id", _id);
    fields("CheckpointSaved", _result);
  }

 private:
  TutorialId _id{};
  Output<bool> _result{[this] {
    // The profile can be null, and then the tutorial counts as not completed. The id goes to the
    // profile as a number, so renumbering TutorialId would change which tutorial is asked about.
    const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
    return profile && profile->IsTutorialCompleted(static_cast<int>(_id));
  }};
};

class HasCardInDeck final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("_cardId", _cardId);
    fields("Value", _result);
  }

 private:
  std::string _cardId;
  Output<bool> _result{[this] {
    const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
    // Looks for the exact id in the current deck; one match is enough. A misspelt id isn't
    // reported, it just isn't found.
    return profile && std::ranges::count(profile->GetCurrentDeckCards(), _cardId) > 0;
  }};
};

// 0 while the player doesn't have the card.
class CardLevel final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("_cardId", _cardId);
    fields("Value", _level);
  }

 private:
  std::string _cardId;
  Output<int> _level{[this] {
    const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
    // OrEmpty puts an empty value in place of a missing inventory or card, so the chain can be
    // read through to the level without a check at each step. A missing profile gives 0 as well,
    // so 0 doesn't tell these cases apart.
    return profile ? profile->inventory.OrEmpty().cards.Get(_cardId).OrEmpty().level : 0;
  }};
};

class IsShopGroupSelected final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("_shopGroup", _shopGroup);
    fields("Value", _result);
  }

 private:
  int _shopGroup = 0;
  Output<bool> _result{[this] {
    // Makes a need on the spot and lets the common checker judge it, so that this node and
    // IsNeedMet follow the same rules. Just the type and the group are filled in; the rest keeps
    // its defaults.
    simulation::Need need;
    need.needType = simulation::NeedType::ShopGroupSelected;
    need.shopGroup = _shopGroup;
    return EngineNeedChecker::CheckNeed(need, nullptr);
  }};
};

class IsNeedMet final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("Need", _need);
    fields("Result", _result);
  }

 private:
  Input<Ref<NeedAsset>> _need;
  Output<bool> _result{[this] {
    const auto need = _need.Get();
    // A node without its asset answers false, as if the need weren't met.
    return need && EngineNeedChecker::CheckNeed(need->Settings, nullptr);
  }};
};

class HasCheckpoint final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("SaveKey", _saveKey);
    fields("CheckpointSaved", _result);
  }

 private:
  bool IsSaved() const {
    const auto key = _saveKey.Get();
    if (key.empty()) {
      LoggerOf<HasCheckpoint>().Error("Checkpoint Key is empty");
      return false;
    }
    const auto profile = MetaServer::ProfileThatAvailableAfterInitialize();
    const auto controller = TutorialController::Instance();
    // It is enough that one side knows the checkpoint. The controller is asked only if the profile
    // doesn't have the key: if the profile lists "intro" and "deck", then "deck" is found at once,
    // while "shop" is put to the controller.
    return (profile && std::ranges::count(profile->clientInfo.OrEmpty().passedTutorialCheckpoints, key) > 0) ||
           (controller && controller->HasTutorialCheckpoint(key));
  }

  Input<std::string> _saveKey;
  Output<bool> _result{[this] { return IsSaved(); }};
};

class SaveCheckpoint final : public FlowNode {
 public:
  void Visit(Fields& fields) override {
    fields("SaveKey", _saveKey);
    fields("CheckpointType", _type);
  }

 protected:
  void Run() override {
    const auto key = _saveKey.Get();
    // An empty key is logged and nothing is saved. HasCheckpoint refuses such a key too, so it
    // could never be found again.
    if (key.empty()) return LoggerOf<SaveCheckpoint>().Error("Save Key is empty");
    TutorialController::Instance()->SaveCheckpoint(_type, key);
  }

 private:
  Input<std::string> _saveKey;
  CheckpointType _type{};
};

class TranslationTerm final : public ValueNode {
 public:
  void Visit(Fields& fields) override {
    fields("term", _term);
    fields("TempString", _tempString);
    fields("Translation", _translation);
    fields("Term", _termOut);
  }

 private:
  std::string _term;
  Input<std::string> _tempString;
  // The term wins over TempString, and both outputs choose by the same test, so they speak of the
  // same text. With the term "hello", Translation is its translation and Term is "hello"; with no
  // term and the TempString "Go!", both are "Go!", untranslated.
  Output<std::string> _translation{[this] { return _term.empty() ? _tempString.Get() : Translate(_term); }};
  Output<std::string> _termOut{[this] { return _term.empty() ? _tempString.Get() : _term; }};
};

// Starts a flow in each of its branches, in their order. The one that came ends here.
class SplitOutputNode final : public Node {
 public:
  void Visit(Fields& fields) override { fields("options", _options); }
  Task<Exit> Enter(std::string, CancellationToken) override {
    // StartFlow isn't awaited, so a branch that waits for something doesn't hold up the next one.
    // With no options the flow simply ends.
    for (const auto& option : _options) GetGraph().StartFlow(option);
    co_return Exit::Nowhere();
  }

 private:
  std::vector<Branch> _options;
};

class AddMissionNode final : public FlowNode {
 public:
  void Visit(Fields& fields) override { fields("Mission", _mission); }

 protected:
  void Run() override { MissionHub::Instance()->AddMission(_mission.Get()); }

 private:
  Input<Ref<MissionData>> _mission;
};

void StartMission() { MissionHub::Instance()->StartMission(); }
void FinishMission() { MissionHub::Instance()->FinishMission(); }

// Listeners know these events by their strings, so a name changed here has to change there too.
void SendNextTutorialStep() { GraphEvents::Raise("NextTutorialStepEvent"); }
void SendMetaTutorialFinished() { GraphEvents::Raise("MetaTutorialFinishedEvent"); }

}  // namespace

void RegisterGeneralNodes() {
  ClassesOf<Node>::Register<DebugLogFast, DestroyFastNode, SetActiveFastNode, GetPositionFast, HasFeatureFlagNode,
                            IsNewTutorialEnabled, IsPCNode, IsTutorialCompleted, HasCardInDeck, CardLevel,
                            IsShopGroupSelected, IsNeedMet, HasCheckpoint, SaveCheckpoint, TranslationTerm,
                            SplitOutputNode, AddMissionNode>();
  // Named by hand to keep it apart from IsTutorialCompleted, which is registered above.
  ClassesOf<Node>::RegisterAs<IsMetaTutorialCompleted>("Meta.IsTutorialCompleted");
  // The Does nodes are instances of one template, so each is given its name here.
  ClassesOf<Node>::RegisterAs<Does<&StartMission>>("StartMissionNode");
  ClassesOf<Node>::RegisterAs<Does<&FinishMission>>("FinishMissionNode");
  ClassesOf<Node>::RegisterAs<Does<&SendNextTutorialStep>>("SendNextTutorialStep");
  ClassesOf<Node>::RegisterAs<Does<&SendMetaTutorialFinished>>("SendMetaTutorialFinished");
}

}  // namespace game::tutorial
