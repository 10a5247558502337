#pragma once

// The person who plays. Several people can share a machine: the start option "-user=NAME" selects one of them. Without
// it the name is "1", or "server" on a dedicated server. Each user has a key made at the first start, an id derived
// from that key, and a folder for their files:
//
//     Corvane Velmoran 2/Users/NAME.key        secret
//     Corvane Velmoran 2/Users/NAME.lock       held while the user plays
//     Corvane Velmoran 2/PC_ProfileSaves/ID/   the user's own files; name.txt has the chosen name
//     Corvane Velmoran 2/Leaderboards/         files shared by all users
//
// Main thread, unless a function says otherwise.

#include "core/types.h"

namespace Kovra
{
struct PublicKey;
struct SigningKey;

enum class UserStart : u8
{
    Ready,
    PlaysAlready, // in another copy of the program, which would write the same files
    BadName,
};

/// Start-up, before any of the user's files are needed. If nothing can be written the user's id is 0, and nothing is
/// saved.
UserStart StartLocalUser();
/// Tries again if nothing could be written at the start: the player may have freed disk space since. Files of earlier
/// games that turn up now, with a home folder that was missing, are left alone.
void RetryLocalUser();
void StopLocalUser();

/// Returns the id that is stored in all of the user's files. Thread-safe.
u64 GetUserId();
const SigningKey &GetUserKey();
/// Derives a user's id from their key.
u64 MakeUserId(const PublicKey &key);
/// True if the user has files on this machine.
bool PlaysHere(u64 user);
/// Gets the name that others see: the chosen one, else that of the start option, else the login name.
void GetUserName(char16_t (&outName)[33]);
/// Stores the name with the player's files, without characters that can't be sent to others. If nothing is left, the
/// player has the default name. Returns false if the name is unchanged.
bool ChooseUserName(const char16_t *name);

/// Builds the full path of one of the user's files. Returns false and an empty path if the user has no folder or the
/// path is too long. Thread-safe.
[[nodiscard]] bool BuildUserPath(const char *file, char *path, u32 size);
/// Builds the path of a file in the folder that all players of this machine share.
[[nodiscard]] bool BuildSharedPath(const char *file, char *path, u32 size);
}
