#pragma once

// In a network game messages may arrive for a client object that this machine hasn't made yet, or has destroyed
// already. For some seconds it remembers what it has destroyed, so that a late message doesn't bring it back.
//
// Main thread.

namespace Kovra
{
/// Start-up: answers for the game's entities from now on.
void StartMissingClients();
/// The world goes, and with it who was in it.
void FlushDestroyedIds();
}
