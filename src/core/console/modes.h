#pragma once

#include "core/console/print.h"

namespace Kovra
{
/// For commands that step through modes: 1 selects the next one, 0 the previous. asks: prints the current mode's name.
template <class Mode, u32 kCount>
bool StepConsoleMode(Mode &mode, const char *const (&names)[kCount], bool forward, bool asks)
{
    const u32 place = static_cast<u32>(mode);
    if (asks)
    {
        return ConsolePrint(u"%s", names[place]);
    }
    mode = static_cast<Mode>((place + (forward ? 1 : kCount - 1)) % kCount);
    return true;
}
}
