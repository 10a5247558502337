#pragma once

// The pages on which a host sets up his game. They edit a copy of the game settings, "Frontend.ServerSettings."; the
// game gets it when the lobby is made, or when the host of a lobby leaves the pages.
//
// Main thread.

#include "play/game_settings.h"

namespace Kovra
{
struct LevelEntry;

/// Returns the mode's name for players, or "" if it isn't a multiplayer mode.
const char16_t *GetGameTypeName(GameMode mode);
/// Returns a preset's name for players; 0 is the host's own mix.
const char16_t *GetDifficultyName(NameHash preset);

/// Returns the levels of a mode, in the order of the menus, and null past the last. Leaves out missions that the player
/// hasn't reached yet.
const LevelEntry *GetMapOfMode(u32 index, GameMode mode);
/// Finds a level by the name of its file. The map of a match has another name there than the mission that is played on
/// it. Returns null if this machine doesn't have it.
const LevelEntry *FindMap(NameHash level, GameMode mode);

/// Returns the settings with which a new multiplayer game begins.
HostSettings GetDefaultHostSettings();
/// Returns the usual settings of a mode. map: index of the level among those of the mode.
HostSettings GetUsualSettings(GameMode mode, u32 map);
/// Returns the copy that the pages edit.
HostSettings &GetEditedSettings();
/// Replaces the copy. isForced: the pages' lists are set in any case.
void ApplyLobbyGameSettings(const HostSettings &settings, bool isForced);

/// Drops the copy. When the pages open next, they start with the game's own settings.
void DropEditedSettings();
/// Call when the page of a lobby opens. Keeps what its host has changed on the other pages, for CommitEditedSettings.
void EndEditingSettings();
/// Opens a lobby with these settings. Its game will be on the level that they name.
void HostLobby(const HostSettings &settings);
/// Host: applies the settings to his game and to his lobby.
void ChangeHostedGame(const HostSettings &settings);
/// Call each frame on the page of a lobby. Sends to all members what its host has changed on the other pages.
void CommitEditedSettings();
/// Server: call each frame between matches. Applies "Lobby.MaxPlayers", which waits while more players are there.
void ApplyServersLimit();

void RegisterServerSettings();
}
