#pragma once

namespace Kovra
{
/// Lets the GUI play sound events, without a position. The connection is permanent: after ShutdownSounds the GUI's
/// calls do nothing.
void ConnectGUISounds();
}
