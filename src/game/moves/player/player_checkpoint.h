#pragma once

namespace Kovra
{
class PlayerController;

/// A step of start-up: checkpoints save which controls the level has disabled, and what the player has to look at.
void StartPlayerCheckpoints();
/// Call it once the player has been created again.
void TakeRestoredControls(PlayerController &controller);
}
