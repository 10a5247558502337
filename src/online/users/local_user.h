#pragma once

// Who plays. Several people can share a machine: the start option "-user=NAME" says who it is, and whoever names nobody
// is "1". Each has a key that was made when he first played, a number that goes with it, and a folder for his files:
//
//     Corvane Velmoran 2/Users/NAME.key        secret
//     Corvane Velmoran 2/Users/NAME.lock       held while he plays
//     Corvane Velmoran 2/PC_ProfileSaves/ID/   what is his
//
// Main thread, unless it says otherwise.

#include "core/types.h"

namespace Kovra
{
struct SigningKey;

enum class UserStart : u8
{
    Ready,
    PlaysAlready, // in another copy of the program: both would write his files
    BadName,
};

/// Before anybody asks for his files. Where nothing can be written he is nobody: his id is 0, and nothing is kept.
UserStart StartLocalUser();
void StopLocalUser();

/// The number that stands in all his files. Any thread.
u64 GetUserId();
const SigningKey &GetUserKey();

/// One of his files, with its whole path. False, and an empty path, when there can't be any. Any thread.
[[nodiscard]] bool BuildUserPath(const char *file, char *path, u32 size);
}
