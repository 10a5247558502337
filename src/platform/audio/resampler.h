#pragma once

// Private to this folder.

#include "platform/audio/voice.h"

namespace Kovra
{
/// Plays one pass of a source's buffers into a block for each of its channels, and reports the buffers' events. What
/// the buffers don't fill is silence. False, and the blocks stay as they are, when none is queued. Sound thread.
bool ResampleSource(AudioVoice &source, SampleBlock *outChannels);

/// Takes the first buffer out of the queue and reports its end.
void FinishBuffer(AudioVoice &source);
}
