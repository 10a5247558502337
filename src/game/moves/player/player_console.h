#pragma once

namespace Kovra
{
/// A step of start-up. All names begin with their first values.
void RegisterPlayerNames();

/// "Player.FixCam": the view stays where it is.
extern bool gIsCameraFixed;
/// "Player.UsingTeamChat": what he writes is for his own side.
extern bool gUsesTeamChat;
}
