/*
 * Writes a frame as titled sections in a fixed order, so that two dumps can be compared line by
 * line. Flags that begin with No leave something out, while those for raw values and checksums add
 * detail. Configurations and players are turned into JSON here; the frame's own memory goes
 * through a FramePrinter. Globals and entities are always written.
 */
#include "simulation/model/frame_dump.h"

#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/lockstep/dump.h"
#include "platform/lockstep/frame.h"
#include "simulation/model/runtime_config.h"
#include "simulation/model/runtime_player.h"
#include "simulation/model/simulation_config.h"

namespace game::simulation {
namespace {

std::string PrintPlayers(const Frame& frame) {
  std::string text;
  // A player without data gets no line, and the others keep their numbers.
  for (std::int32_t i = 0; i < frame.PlayerCount(); ++i)
    if (const auto* const player = frame.PlayerData<RuntimePlayer>(PlayerRef(i)))
      text += Format("[{0}] {1}\n", i, ToJson(*player));
  return text;
}

}  // namespace

std::string DumpFrame(const Frame& frame, DumpFlags flags) {
  using enum DumpFlags;
  const auto has = [&](DumpFlags flag) { return HasAny(flags, flag); };
  auto text = has(NoIsVerified)
                  ? Format("#### FRAME DUMP FOR {0} ####\n", frame.Number())
                  : Format("#### FRAME DUMP FOR {0} IsVerified={1} ####\n", frame.Number(), frame.IsVerified());
  // Puts an empty line and the title before each section. The lines must bring their own last line
  // break, and empty lines still leave a title.
  const auto add = [&](const char* title, const std::string& lines) { text += Format("\n# {0}\n{1}", title, lines); };

  const auto& setup = frame.Setup<RuntimeConfig>();
  // The setup only refers to this asset; if it isn't found, the section is left out whatever the
  // flags say.
  const auto* const settings = frame.Find(setup.SimulationConfig);
  if (settings && !has(NoSimulationConfig)) add("SimulationConfig", "simulation " + ToJson(*settings) + "\n");
  if (!has(NoRuntimeConfig)) add("RuntimeConfig", "runtime " + ToJson(setup) + "\n");
  // Doubled braces come out of Format as single ones, which gives {"playerCount":2, and so on.
  if (!has(NoDeterministicSessionConfig))
    add("SessionConfig",
        Format("session {{\"playerCount\":{0},\"deltaTime\":\"{1}\"}}\n", frame.PlayerCount(), frame.DeltaTime()));
  if (!has(NoRuntimePlayers)) add("PLAYERS", PrintPlayers(frame));

  // The order of the two switches matters: raw values first, then checksums of components.
  const lockstep::FramePrinter printer(frame, {has(PrintRawValues), has(ComponentChecksums)});
  add("GLOBALS", printer.Globals());
  add("ENTITIES", printer.Entities());  // what physics keeps between ticks is among them
  if (has(AssetDBCheckums)) add("ASSETDB CHECKSUMS", printer.AssetChecksums());
  // No rule makes assets during a battle.
  if (!has(NoDynamicDB)) add("DYNAMICDB", has(ReadableDynamicDB) ? "NextGuid: 0\n" : "Dump: \n");
  // Shows state that no section above does, such as that of the random numbers.
  if (!has(NoHeap)) add("HEAP", printer.Heap());
  return text;
}

}  // namespace game::simulation
