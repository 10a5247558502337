#pragma once

// Files that belong to a single program, or to a single user of the machine. For paths see files.h.
//
// Thread-safe.

#include "core/types.h"

namespace Kovra
{
enum class LockResult : u8
{
    Locked,
    HeldByOther, // by another program
    Impossible,  // the file can't be created
};

/// Creates the file if there is none. No other program can lock it until outFile is closed or this program ends, in
/// whatever way.
LockResult LockFile(const char *path, i32 &outFile);

/// Creates an empty file that only the system's user can read and write, unless it exists. WriteWholeFile keeps these
/// permissions.
[[nodiscard]] bool MakePrivateFile(const char *path);

/// Renames the file and replaces an existing one of that name. Returns false if it can't be renamed.
[[nodiscard]] bool RenameFile(const char *path, const char *newPath);
}
