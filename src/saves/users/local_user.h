#pragma once

// Who plays. Several people can share a machine: the start option "-user=NAME" says who it is, and whoever names nobody
// is "1", or "server" for one that nobody plays on. Each has a key that was made when he first played, a number that
// goes with it, and a folder for his files:
//
//     Corvane Velmoran 2/Users/NAME.key        secret
//     Corvane Velmoran 2/Users/NAME.lock       held while he plays
//     Corvane Velmoran 2/PC_ProfileSaves/ID/   what is his, with the name that he has chosen in name.txt
//     Corvane Velmoran 2/Leaderboards/         what he shares with the others
//
// Main thread, unless it says otherwise.

#include "core/types.h"

namespace Kovra
{
struct PublicKey;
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
/// Whose key it is.
u64 MakeUserId(const PublicKey &key);
/// He has files on this machine.
bool PlaysHere(u64 user);
/// As others see him: the name that he has chosen, else that of the start option, else the one by which the system
/// knows him.
void GetUserName(char16_t (&outName)[33]);
/// Stores the name with the player's files. Characters that can't be sent to others are left out. If nothing is left,
/// the player has the name that he would have without choosing one. Returns false if it is the name that he has
/// already.
bool ChooseUserName(const char16_t *name);

/// One of his files, with its whole path. False, and an empty path, when there can't be any. Any thread.
[[nodiscard]] bool BuildUserPath(const char *file, char *path, u32 size);
/// The same for a file that all players of this machine may read.
[[nodiscard]] bool BuildSharedPath(const char *file, char *path, u32 size);
}
