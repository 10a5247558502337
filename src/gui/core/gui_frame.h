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
/// Ends typing into a widget of the page, which goes.
void EndTextEditOn(const MenuPage &page);
/// A page wants to be drawn into the texture.
void RequestGUIOutputTexture();
/// At the end of UpdateGUI, when no command of theirs is running.
void DeleteReleasedGUIObjects();

// gui_input.cpp
u32 ReadGUINavigationInput();

// page_frame.cpp
void ResetPageFrame();

// page_registry.cpp
/// Pages go with the load set that they came with.
void FollowLoadSets(bool follow);
}
