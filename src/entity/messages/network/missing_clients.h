#pragma once

// In a network game messages may arrive for a client object that this machine hasn't created yet, or has already
// destroyed. It remembers destroyed objects for some seconds, so that a late message doesn't bring it back.
//
// Main thread.

namespace Kovra
{
/// Start-up step. Installs the hooks for missing client objects.
void StartMissingClients();
/// Called when the world is torn down. Forgets all destroyed objects.
void FlushDestroyedIds();
}
