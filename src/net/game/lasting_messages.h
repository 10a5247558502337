#pragma once

// What services and players have been told and what still holds: a mix of sounds, music, moving textures, a prompt. No
// entity says it again, so who joins later is told it from here.
//
// Host only. Main thread.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

/// Everything that goes to all machines, or to all players.
void NoteLastingMessage(const EntityMessage &message);
void TellLastingMessages(EntityId player);
/// Another world begins, or the game ends.
void ForgetLastingMessages();

/// With a checkpoint: who goes back to it is told what held then.
void KeepLastingMessages();
void BringBackLastingMessages();
}
