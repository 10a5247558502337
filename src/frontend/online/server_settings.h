#pragma once

// The pages on which a host sets up his game. They edit a copy of the game settings, "Frontend.ServerSettings."; the
// game gets it when the lobby is made, or when the host of a lobby leaves the pages.
//
// Main thread.

#include "play/game_settings.h"

namespace Kovra
{
struct LevelEntry;

/// As players read it. "" for modes that aren't played with others.
const char16_t *GetGameTypeName(GameMode mode);
/// The same of a preset; 0 is a mix of the host's own.
const char16_t *GetDifficultyName(NameHash preset);

/// The levels of a mode, in the order of the menus. Null behind the last; missions that the player hasn't reached yet
/// come last.
const LevelEntry *GetMapOfMode(u32 index, GameMode mode);
/// By the name of its file. A map of matches has another name there than the mission that is played on it. Null if this
/// machine doesn't have it.
const LevelEntry *FindMap(NameHash level, GameMode mode);

/// What a new game with others begins with.
HostSettings GetDefaultHostSettings();
/// The same for another mode, on the level with this number among those of the mode.
HostSettings GetUsualSettings(GameMode mode, u32 map);
/// The copy that the pages show.
HostSettings &GetEditedSettings();
/// The copy becomes these. isForced: the lists of the pages are set in any case.
void ApplyLobbyGameSettings(const HostSettings &settings, bool isForced);

/// The pages begin anew when they open next, with the game's own settings.
void DropEditedSettings();
/// The page of a lobby opens. Its host's changes on the other pages stay, for CommitEditedSettings to take.
void EndEditingSettings();
/// Opens a lobby with these. Its game will be on the level that they name.
void HostLobby(const HostSettings &settings);
/// Host: his game, and that of his lobby, become this one.
void ChangeHostedGame(const HostSettings &settings);
/// Each frame on the page of a lobby: what its host has changed on the others goes to all.
void CommitEditedSettings();

void RegisterServerSettings();
}
