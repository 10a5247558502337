#pragma once

// Debug lines over the finished scene. They are drawn together at the end of the frame, without depth. There is room
// for 20,000.
//
// Main thread, within a frame.

#include "core/maths/vector.h"

namespace Kovra
{
/// Positions are in pixels of the picture. Colours are ARGB and blend from end to end.
void AddLine(const Vector2 &start, const Vector2 &end, u32 startColour, u32 endColour);
inline void AddLineOneColour(const Vector2 &start, const Vector2 &end, u32 colour)
{
    AddLine(start, end, colour, colour);
}

void FlushLines();

// Resources that live as long as the device.
void CreateLineBatch();
void ReleaseLineBatch();
}
