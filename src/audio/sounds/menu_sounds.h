#pragma once

namespace Kovra
{
/// Lets the GUI play sound events, without a position. Stays so: after ShutdownSounds its calls do nothing.
void ConnectGUISounds();
}
