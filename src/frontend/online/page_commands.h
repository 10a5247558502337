#pragma once

// Helpers for commands of pages, most of which print a text of the menus or answer a question.

#include "resources/text/text_tables.h"

namespace Kovra
{
/// For commands that fill a text. Always returns true.
bool PrintMenuText(const char *key);
/// Prints "1" or "0". Always returns true.
bool PrintAnswer(bool answer);

// Commands without an argument

template <auto kAction>
bool RunAction()
{
    kAction();
    return true;
}

template <auto kAsk>
bool Answer()
{
    return PrintAnswer(kAsk());
}
}
