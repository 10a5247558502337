#pragma once

namespace Kovra
{
/// Start-up: registers the page that lists the achievements.
void RegisterAchievementPage();

/// Call each frame of play. Shows on the HUD what the player has won, or made progress in.
void ShowAchievementNotices();
}
