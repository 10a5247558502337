#pragma once

#include "core/types.h"

namespace Kovra
{
enum class UserFolder : u32
{
    Data,      // for programs: settings, saved games
    Documents, // for files that the user opens
};

/// Gets the folder of the user who runs the program, without a separator at its end. Returns false and an empty path if
/// it is unknown or doesn't fit.
bool GetUserFolder(UserFolder folder, char *path, u32 size);

/// Uses another folder from now on; null restores the user's own. Doesn't copy `path`. Tests use it to leave the user's
/// files alone. Call it before other threads start.
void SetUserFolder(UserFolder folder, const char *path);
}
