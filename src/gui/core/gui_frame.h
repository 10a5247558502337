#pragma once

#include "core/types.h"

namespace Kovra
{
class MenuPage;

// Between the files of the GUI's core.

// gui_registration.cpp
void RegisterGUIMenuCommands();
void RegisterGUIChunkReaders();
/// The widget with the focus, for data and game code.
void SetActiveWidget(u32 id);
void PublishFocusedPage(u32 id);
void PublishPageState(const MenuPage *focusedPage, bool isInputSuppressed);

// gui_frame.cpp
/// The menu begins to take input: what is pressed in this frame was meant for somebody else.
void SkipInputOfFrame();
/// A page wants to be drawn into the texture.
void RequestGUIOutputTexture();

// gui_input.cpp
u32 ReadGUINavigationInput();

// page_frame.cpp
void ResetPageFrame();
}
