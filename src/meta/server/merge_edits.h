// Brings together what several devices of a player have edited in the client's part of his profile.
#pragma once

namespace protomodel::player {
struct ClientInfo;
}

namespace game {

// What this device hasn't edited since its last save is taken from the others, but for the platform, which each device
// tells for itself. Where both have edited a field the own value stays, but numbers, which count how far the player has
// come, take the larger one, and lists and maps the edits of both.
void MergeEdits(const protomodel::player::ClientInfo& saved, const protomodel::player::ClientInfo& others,
                protomodel::player::ClientInfo& own);

}  // namespace game
