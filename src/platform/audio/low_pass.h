#pragma once

// Private to this folder.

#include "platform/audio/voice.h"

namespace Kovra
{
/// Each frame of a filter depends on the previous one, so a single channel leaves the processor mostly idle. Eight in
/// parallel take little longer.
inline constexpr u32 kFilterLanes = 8;

/// Filters the channels of several voices in place. They are consecutive in `lanes`, which has kFilterLanes blocks;
/// unused ones are overwritten.
void RunLowPasses(Span<AudioVoice *const> voices, SampleBlock *lanes);
}
