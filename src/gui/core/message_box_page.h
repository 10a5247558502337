#pragma once

#include "core/text/name_hash.h"
#include "resources/data_names.h"

// The page that shows the first message box, for message_box.cpp.

namespace Kovra
{
inline constexpr u32 kMessageBoxPage = HashName(Names::kMessageBoxPage);
static_assert(kMessageBoxPage == 0x9B39AC64);

/// Opens it if need be, and gives it the focus. False when data has no such page.
bool OpenMessageBoxPage();
void CloseMessageBoxPage();

/// Shows what the first box's flags ask for.
void ApplyHeadFlags();

// What the page's commands do, in message_box.cpp.
void AnswerMessageBox(bool accepted);
void ShowNamedMessageBox(const char *name);
}
