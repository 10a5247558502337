#pragma once

// A multiplayer game restarts for all players at once, when all want it. The host asks them:
//
//     one:    RestartFromCheckpoint        ->  host: TakeRestartWish  ->  all others: a question
//                                              (while a match is played a line to read)
//     others: yes, or the same wish        ->  host: RequestLevelRestart
//             no, or nothing for a while   ->  all read that somebody wants to go on
//     host: his world goes, TellOthersToRestart  ->  guests: FollowHostsRestart
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
// Keys of the menu texts.
inline constexpr char kRestartWish[] = "Restart.Wish", kCheckpointWish[] = "Restart.CheckpointWish";
inline constexpr char kMatchRestartWish[] = "Restart.WishInMatch"; // a line of the chat
inline constexpr char kRestartAsked[] = "Restart.Asked", kRestartRefused[] = "Restart.Refused";
inline constexpr char kRestartTooEarly[] = "Restart.TooEarly";

/// A step of the game's start.
void StartRestarts();

/// Returns false in the last scene and while the picture fades: the level is won or lost already.
bool CanRestartLevel();
/// Shows the results at once if the level is decided, before the player leaves or restarts. Returns false if nothing is
/// decided yet.
bool HastenResults();

/// Shows that the others are being asked, or that the host can't restart now.
void ShowRestartNotice(bool isAsked);
/// Host: takes a player's wish for a restart. In single-player games nobody else has to be asked.
void TakeRestartWish(EntityId player, bool fromCheckpoint);
/// Host: call each frame. Restarts when all have agreed.
void UpdateRestartWish();

/// Host: call when a level restarts.
void TellOthersToRestart();
/// Guests: call each frame.
void FollowHostsRestart();
/// Guests: call each frame. Once the host is gone, tells those who wait for a restart, or are asked about it.
void WithdrawLostWish();
}
