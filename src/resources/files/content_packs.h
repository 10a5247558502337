#pragma once

// Downloadable content is stored beside the game's own data, each pack in its folder "DLC/<number>/". A pack has a list
// of its files, which replace files of the same path or add new ones. If a listed file is missing, the pack is damaged
// or still being copied, and replaces nothing. Packs are only used while a user is signed in, because they belong to
// the user.
//
// The lists are loaded on the main thread; any thread may look paths up.

#include "core/types.h"

namespace Kovra
{
/// Set while a user is signed in.
void SetOnlineServiceActive(bool isActive);
bool IsOnlineServiceActive();

/// Returns the store numbers of the packs that this version supports.
Span<const u32> GetContentPacks();

/// Writes "DLC/<number>/". Returns false if packs aren't in use, or if the path doesn't fit.
bool GetDlcFolder(u32 pack, char *folder, u32 size);

/// Returns the file's actual path: in the pack that lists it, or else unchanged. Paths in packs use '/' as the
/// separator. Returns false if the path doesn't fit.
[[nodiscard]] bool ResolveDlcPath(const char *path, char *destination, u32 size);

/// Whether a pack contains the file.
bool IsInContentPack(const char *path);

/// Reloads the lists of all packs. Missing or damaged lists are skipped: their packs replace nothing.
void LoadDlcFileLists();
void ClearDlcFileTable();

/// Register for packs that are installed while the program runs. Their files are used from then on.
void RegisterDlcInstalledCallback();
void UnregisterDlcInstalledCallback();
void OnDlcInstalled();
/// Calls OnDlcInstalled if a pack was installed since the lists were read.
void LookForInstalledPacks();

/// Loads the file lists, and the first time also the headers of the packs' levels.
void LoadDlcContent();
void LoadEnvironmentHeaders();

/// Makes the next LoadDlcContent reload the headers. Called by their owner when it releases them.
void ForgetEnvironmentHeaders();

/// Adds the files of one list to the table, all or none.
bool ReadDlcFileList(const char *path);

/// Writes a pack's file list. Paths are relative to the data folder. Returns false if they don't fit into a list or
/// can't be written.
[[nodiscard]] bool WriteDlcFileList(const char *path, u32 pack, Span<const char *const> files);
}
