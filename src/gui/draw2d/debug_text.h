#pragma once

// Text for the developer, in columns of 10 pixels and rows of 14, so that numbers stand still. Main thread, within a
// frame.

#include "core/text/format.h"

namespace Kovra
{
enum DebugTextFlags : u32
{
    kDebugTextRight = 0x1, // ends at the column
    kDebugTextCentre = 0x2,
    kDebugTextInFont = 0x4, // as running text in the debug font, if one is set
};

/// Hidden by default.
void SetDebugTextShown(bool isShown);

/// -1 for none, the default.
void SetDebugFont(i32 font);

/// Returns the width in columns. Only kDebugTextInFont matters of the flags.
f32 MeasureDebugTextWidth(const char *text, u32 flags);

void DrawDebugTextV(i32 column, i32 row, u32 colour, u32 flags, const char *format, const FormatArgument *arguments,
                    u32 count);

template <typename... Arguments>
void DrawDebugText(i32 column, i32 row, u32 colour, u32 flags, const char *format, Arguments... arguments)
{
    const FormatArgument list[] = {arguments..., 0};
    DrawDebugTextV(column, row, colour, flags, format, list, sizeof...(arguments));
}
}
