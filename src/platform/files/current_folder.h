#pragma once

namespace Kovra
{
/// Sets where relative paths start. Affects the whole process: call it only at start-up.
[[nodiscard]] bool SetCurrentFolder(const char *path);
}
