#pragma once

// The page on which the player assigns keys and chooses the layout of his gamepad.

namespace Kovra
{
/// Start-up: registers the names that the page binds to.
void RegisterKeyOptionCommands();

/// Returns true while the player is asked for a key.
bool HasPendingRebind();
/// Cancels the request for a key.
void ResetPendingRebind();
}
