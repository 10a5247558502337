#pragma once

namespace Kovra
{
/// "Render.GrabScreenshot": writes the picture that was shown last into "sshots" in the working folder, as a PNG file
/// that is named after the time. Main thread.
bool GrabScreenshotCommand(bool showHelp);
}
