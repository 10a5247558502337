#pragma once

// A game with others begins again for all at once. The host decides; a guest's wish is shown to him as a question.
//
//     guest: RestartFromCheckpoint  ->  host: AskAboutRestart: yes  ->  RequestLevelRestart
//                                             no  ->  the guest reads it
//     host: his world goes, TellOthersToRestart  ->  guests: FollowHostsRestart
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
// Keys of the menu texts.
inline constexpr char kRestartWish[] = "Restart.Wish", kCheckpointWish[] = "Restart.CheckpointWish";
inline constexpr char kRestartAsked[] = "Restart.Asked", kRestartRefused[] = "Restart.Refused";
inline constexpr char kRestartTooEarly[] = "Restart.TooEarly";

/// A step of the game's start.
void StartRestarts();

/// A guest has asked the host, or the host can't restart now.
void ShowRestartNotice(bool isAsked);
/// Host: what this guest wants.
void AskAboutRestart(EntityId player, bool fromCheckpoint);

/// Host: when a level begins anew.
void TellOthersToRestart();
/// The others, each frame.
void FollowHostsRestart();
}
