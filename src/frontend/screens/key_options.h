#pragma once

// The page on which the player puts what he does on keys of his choice, and chooses how his pad is laid out.

namespace Kovra
{
/// Start-up: what the page binds to.
void RegisterKeyOptionCommands();

/// The player is asked for a key.
bool HasPendingRebind();
/// He needn't answer any more.
void ResetPendingRebind();
}
