#pragma once

namespace Kovra
{
/// Start-up: registers "Render.GrabScreenshot", which players may use. It saves the last frame shown into "sshots" in
/// the working folder, as a PNG file named after the time.
void RegisterScreenshotCommand();

/// Call after each frame is shown. If the console is open, the command waits for a frame without it.
void SaveDueScreenshot();
}
