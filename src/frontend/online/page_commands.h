#pragma once

// What most commands of pages have in common: they print a text of the menus, or answer a question.

#include "resources/text/text_tables.h"

namespace Kovra
{
/// For commands that fill a text. Always true.
bool PrintMenuText(const char *key);
/// "1" or "0". Always true.
bool PrintAnswer(bool answer);

// Commands without an argument

template <auto kAction>
bool RunAction(bool showHelp)
{
    if (!showHelp)
    {
        kAction();
    }
    return true;
}

template <auto kAsk>
bool Answer(bool showHelp)
{
    return showHelp || PrintAnswer(kAsk());
}
}
