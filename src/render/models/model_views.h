#pragma once

// Models in the menus: each in a view of its own, as large as its element, lit as in a showcase.

namespace Kovra
{
/// Start-up: answers the GUI's wishes (gui/elements/model_element.h).
void StartModelViews();

// With the device.
void ReleaseModelViewResources();
}
