#pragma once

// The last eight deaths of a network game. The HUD's list reads them through the commands "Dravik2.Chat.Killed...",
// which take the index of a message; 0 is the newest. It starts, stops and ages with the chat display.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
inline constexpr i32 kNoFeedTeam = 4;

/// The player who sees the kill feed and the chat. The network game keeps it up to date.
struct FeedViewer
{
    EntityId mPlayer = kNoEntity;
    i32 mTeam = kNoFeedTeam;
    bool mIsTeamGame = false;
};

extern FeedViewer gFeedViewer;
/// Names that are already in the feed keep their colours when the player changes sides.
void SetFeedViewer(const FeedViewer &viewer);

enum class KillWeaponKind : u32
{
    Rifle,
    Pistol,
    Item,
    None
};

struct FeedPlayer
{
    const char16_t *mName = nullptr; // as it came from the network
    i32 mTeam = kNoFeedTeam;
    EntityId mId = kNoEntity;
};

/// picture: the weapon's tile. distance: metres.
void AddKillMessage(const FeedPlayer &killer, const FeedPlayer &victim, NameHash picture, KillWeaponKind weapon,
                    f32 distance);
/// A death without a killer. picture: the tile of its cause.
void AddDeathMessage(const FeedPlayer &victim, NameHash picture);

// For chat_display.cpp.
void RegisterKillFeedCommands();
void ClearKillFeed();
/// Removes the messages that were added before this time of the game clock.
void DropKillMessagesBefore(f32 time);
}
