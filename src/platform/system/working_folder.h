#pragma once

namespace Kovra
{
/// The part of an absolute path behind the working folder; the whole path when it leads elsewhere. '\' and '/' are the
/// same, and letter case doesn't count.
const char *GetPathInWorkingFolder(const char *path);
}
