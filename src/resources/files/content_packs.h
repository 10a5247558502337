#pragma once

// Downloadable content lies beside the game's own data, each pack in its folder "DLC/<number>/". A pack brings a list
// of its files, which replace those of the same path or add new ones. One that lacks a file of its list is still being
// copied, or damaged, and replaces nothing. Packs count only for somebody who plays: they are his.
//
// The lists are loaded on the main thread; any thread may look paths up.

#include "core/types.h"

namespace Kovra
{
/// Whether somebody plays.
void SetOnlineServiceActive(bool isActive);
bool IsOnlineServiceActive();

/// The store's numbers of the packs that this version knows.
Span<const u32> GetContentPacks();

/// "DLC/<number>/". False when packs don't count, or when it doesn't fit.
bool GetDlcFolder(u32 pack, char *folder, u32 size);

/// Where the file really lies: in a pack that lists it, else where it says. Paths of packs separate with '/'. False
/// when it doesn't fit.
[[nodiscard]] bool ResolveDlcPath(const char *path, char *destination, u32 size);

/// Whether a pack brings the file.
bool IsInContentPack(const char *path);

/// Reads the lists of all packs anew. A missing or damaged list is left out: its pack replaces nothing.
void LoadDlcFileLists();
void ClearDlcFileTable();

/// While the program runs, a pack may be installed: from then on its files count.
void RegisterDlcInstalledCallback();
void UnregisterDlcInstalledCallback();
void OnDlcInstalled();
/// Calls OnDlcInstalled when a pack has come since the lists were read.
void LookForInstalledPacks();

/// The lists, and once the headers of the packs' levels.
void LoadDlcContent();
void LoadEnvironmentHeaders();

/// The next LoadDlcContent loads the headers again. Their owner calls it when it drops them.
void ForgetEnvironmentHeaders();

/// Adds the files of one list to the table: all or none.
bool ReadDlcFileList(const char *path);

/// Writes a pack's list. Paths are relative to the data folder. False when they don't fit into a list or can't be
/// written.
[[nodiscard]] bool WriteDlcFileList(const char *path, u32 pack, Span<const char *const> files);
}
