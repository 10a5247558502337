#pragma once

// Keeps messages to services and players whose effect lasts: a mixer state, music, moving textures, a prompt. No entity
// repeats them, so they are sent from here to players who join later.
//
// Host only. Main thread.

#include "core/types.h"

namespace Kovra
{
struct EntityMessage;

/// Call it for every message that goes to all machines or all players.
void NoteLastingMessage(const EntityMessage &message);
void TellLastingMessages(EntityId player);
/// Call it when another world begins, or the game ends.
void ForgetLastingMessages();

/// Save the messages with a checkpoint, and restore them when the game returns to it.
void KeepLastingMessages();
void BringBackLastingMessages();
}
