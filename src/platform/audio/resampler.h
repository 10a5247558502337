#pragma once

// Private to this folder.

#include "platform/audio/voice.h"

namespace Kovra
{
/// Plays one pass of a source's buffers into a block for each of its channels, and reports the buffers' events. Fills
/// up with silence if the buffers end. Returns false and leaves the blocks unchanged if none is queued. Sound thread.
bool ResampleSource(AudioVoice &source, SampleBlock *outChannels);

/// Removes the first buffer from the queue and reports its end.
void FinishBuffer(AudioVoice &source);
}
