#pragma once

namespace Kovra
{
/// Start-up: registers "Render.GrabScreenshot", which players may use. It saves the last frame shown into "sshots" in
/// the working folder, as a PNG file named after the time.
void RegisterScreenshotCommand();

/// Returns whether the frame that is being drawn will be saved, and must not show the console. If the console is open,
/// the command waits for such a frame.
bool IsScreenshotDue();

/// Call after each frame is shown.
void SaveDueScreenshot();
}
