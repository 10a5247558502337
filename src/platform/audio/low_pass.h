#pragma once

// Private to this folder.

#include "platform/audio/voice.h"

namespace Kovra
{
/// Each frame of a filter needs the one before, so a single channel leaves the processor mostly idle. Eight side by
/// side take little longer.
inline constexpr u32 kFilterLanes = 8;

/// Filters the channels of several voices in place. They lie in `lanes` one after another; there are kFilterLanes
/// blocks, and those left over are overwritten.
void RunLowPasses(Span<AudioVoice *const> voices, SampleBlock *lanes);
}
