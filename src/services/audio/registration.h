#pragma once

namespace game {

class ContainerBuilder;

// The bank loader, the music configuration and the two music players.
void RegisterAudio(ContainerBuilder& builder);

}  // namespace game
