#pragma once

namespace Kovra
{
/// Start-up: "Render.GrabScreenshot", which players may type. It writes the picture that was shown last into "sshots"
/// in the working folder, as a PNG file that is named after the time.
void RegisterScreenshotCommand();
}
