#pragma once

#include "core/types.h"

namespace Kovra
{
/// Relative paths start there. Before other threads start. False when there is no such folder.
[[nodiscard]] bool SetWorkingFolder(const char *folder);

/// The part of an absolute path behind the working folder; the whole path when it leads elsewhere. '\' and '/' are the
/// same, and letter case doesn't count.
const char *GetPathInWorkingFolder(const char *path);
}
