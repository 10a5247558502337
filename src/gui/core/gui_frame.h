#pragma once

#include "core/types.h"

namespace Kovra
{
class MenuPage;

// Functions that the files of the GUI's core share.

// gui_registration.cpp
void RegisterGUIMenuCommands();
void RegisterGUIChunkReaders();
/// Publishes the id of the focused widget to data and game code.
void SetActiveWidget(u32 id);
void PublishFocusedPage(u32 id);
void PublishPageState(const MenuPage *focusedPage, bool isInputSuppressed);

// gui_frame.cpp
/// Ends typing into a widget of a page that is being removed.
void EndTextEditOn(const MenuPage &page);
/// Asks for the texture that modal pages are drawn into.
void RequestGUIOutputTexture();
/// Call it at the end of UpdateGUI, when no command of these objects is running.
void DeleteReleasedGUIObjects();

// gui_input.cpp
u32 ReadGUINavigationInput();

// page_frame.cpp
void ResetPageFrame();

// page_registry.cpp
/// Sets whether pages are removed together with the load set that they came from.
void FollowLoadSets(bool follow);
}
