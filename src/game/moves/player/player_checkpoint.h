#pragma once

namespace Kovra
{
/// A step of start-up: checkpoints keep what the level has forbidden the player, and what he has to look at.
void StartPlayerCheckpoints();
}
