// Frames as text, to find out where two devices came apart.
#pragma once

#include <string>
#include <string_view>

namespace game::lockstep {

class Frame;

// One record a line: "globals {...}", then "12.3 Unit {...}" for each component, entities by index.
std::string DumpGlobals(const Frame& frame);
std::string DumpEntities(const Frame& frame);
// Both, behind a line with the frame's number and checksum.
std::string DumpFrame(const Frame& frame);

// The records that differ, "- " before those of the first dump and "+ " before those of the second. When only the first
// line does, the difference lies in memory that nothing uses any more.
std::string CompareDumps(std::string_view first, std::string_view second);

}  // namespace game::lockstep
