#pragma once

namespace Kovra
{
class PlayerController;

/// A step of start-up: checkpoints keep what the level has forbidden the player, and what he has to look at.
void StartPlayerCheckpoints();
/// Once the player has been made anew.
void TakeRestoredControls(PlayerController &controller);
}
