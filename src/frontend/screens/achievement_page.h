#pragma once

namespace Kovra
{
/// Start-up: the page that lists the achievements that can be won.
void RegisterAchievementPage();

/// Each frame of play: what he comes nearer to, or has won, is shown on the HUD.
void ShowAchievementNotices();
}
