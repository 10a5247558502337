#pragma once

// Draws models in the menus: each in its own view, as large as its element, lit as in a showcase.

namespace Kovra
{
/// Start-up: connects to the GUI (gui/elements/model_element.h).
void StartModelViews();

// Released with the device.
void ReleaseModelViewResources();
}
