#pragma once

namespace Kovra
{
/// Registers the commands of the pages that mark tagged enemies, and of the lines about whom the player looks at.
void RegisterTagMarkerCommands();
}
