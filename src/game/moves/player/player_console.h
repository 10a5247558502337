#pragma once

namespace Kovra
{
/// A step of start-up: registers console names, and gives all variables their first values.
void RegisterPlayerNames();

/// "Player.FixCam": the view stays where it is.
extern bool gIsCameraFixed;
/// "Player.UsingTeamChat": chat goes to his own team only.
extern bool gUsesTeamChat;
}
