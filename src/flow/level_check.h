#pragma once

namespace Kovra
{
/// Looks up everything that the level's entities name: blueprints, models, texts, scenes, music and each other. Also
/// looks up the clips of people. Prints a line on the console for each name that doesn't exist. For developers and
/// level authors; a step of each level that comes from files.
void CheckLevelNames();
}
