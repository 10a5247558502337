#pragma once

// A game with others begins again for all at once, when all want it. The host asks them:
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
inline constexpr char kMatchRestartWish[] = "Restart.WishInMatch"; // a line among what is written
inline constexpr char kRestartAsked[] = "Restart.Asked", kRestartRefused[] = "Restart.Refused";
inline constexpr char kRestartTooEarly[] = "Restart.TooEarly";

/// A step of the game's start.
void StartRestarts();

/// Not in the last scene and while the picture fades: there it is won or lost already.
bool CanRestartLevel();
/// Then who wants to leave or to begin again sees the results first. False: nothing is decided yet.
bool HastenResults();

/// The others are being asked, or the host can't restart now.
void ShowRestartNotice(bool isAsked);
/// Host: what this player wants. Who plays alone needn't ask anybody.
void TakeRestartWish(EntityId player, bool fromCheckpoint);
/// Host, each frame: whether all have agreed.
void UpdateRestartWish();

/// Host: when a level begins anew.
void TellOthersToRestart();
/// The others, each frame.
void FollowHostsRestart();
}
