#pragma once

namespace Kovra
{
/// Returns the part of an absolute path below the working folder, or the whole path if it leads elsewhere. '\' equals
/// '/', and letter case is ignored.
const char *GetPathInWorkingFolder(const char *path);
}
