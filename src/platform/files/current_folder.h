#pragma once

namespace Kovra
{
/// Where relative paths start. Belongs to the process: only the program's start sets it.
[[nodiscard]] bool SetCurrentFolder(const char *path);
}
