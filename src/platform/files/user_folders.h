#pragma once

#include "core/types.h"

namespace Kovra
{
enum class UserFolder : u32
{
    Data,      // what programs keep for the user: settings, saved games
    Documents, // what the user himself looks into
};

/// The folder of the user who runs the program, without a separator at its end. False, with an empty path, when it
/// isn't known or doesn't fit.
bool GetUserFolder(UserFolder folder, char *path, u32 size);

/// Uses another folder from now on, null the user's own again. `path` is not copied. Tests keep the user's files out of
/// their way with it. Before other threads start.
void SetUserFolder(UserFolder folder, const char *path);
}
