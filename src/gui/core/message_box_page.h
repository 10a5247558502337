#pragma once

#include "core/text/name_hash.h"
#include "resources/data_names.h"

// The page that shows the first message box, for message_box.cpp.

namespace Kovra
{
inline constexpr u32 kMessageBoxPage = HashName(Names::kMessageBoxPage);
static_assert(kMessageBoxPage == 0x9B39AC64);

/// Opens the page if necessary and gives it the focus. Returns false if data has no such page.
bool OpenMessageBoxPage();
void CloseMessageBoxPage();

/// Shows the buttons and fields that the first box's flags ask for.
void ApplyHeadFlags();

// Actions of the page's commands, in message_box.cpp.
void AnswerMessageBox(bool accepted);
void ShowNamedMessageBox(const char *name);
}
