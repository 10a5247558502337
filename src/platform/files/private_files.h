#pragma once

// Files that one program, or one user of the machine, has for himself. See files.h for paths.
//
// Any thread.

#include "core/types.h"

namespace Kovra
{
enum class LockResult : u8
{
    Locked,
    HeldByOther, // program
    Impossible,  // the file can't be made
};

/// Makes the file if there is none. Until outFile is closed, or the program ends in whatever way, no other program
/// gets it.
LockResult LockFile(const char *path, i32 &outFile);

/// An empty file that only the system's user can read and write, unless it is there. WriteWholeFile leaves it so.
[[nodiscard]] bool MakePrivateFile(const char *path);

/// Moves the file away under another name, in place of one that has it. False when it stays.
[[nodiscard]] bool RenameFile(const char *path, const char *newPath);
}
