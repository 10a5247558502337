#pragma once

namespace Kovra
{
/// Until he had a profile the player's options stood in a text file, and his statistics beside it. Whoever plays
/// without naming himself gets them, once.
void TakeOverOldOptions();
}
