#pragma once

namespace Kovra
{
/// Commands of the pages with the signs over marked enemies, and of the lines about whom the player looks at.
void RegisterTagMarkerCommands();
}
