#pragma once

// The sound thread's side of the output. Private to this folder.
//
// "The sound thread" is whoever has the turn to mix: the card's thread, the clock's, or a caller of RenderAudio. The
// turn is only ever tried for, so no driver waits for another.

#include "platform/audio/change_queue.h"
#include "platform/audio/voice.h"

namespace Kovra
{
/// Run at the start of each pass.
extern ChangeQueue gMixerChanges;

// Any thread.

/// Mixes kAudioPassFrames interleaved frames; null drops them. False while another thread has the turn.
[[nodiscard]] bool TryMixPass(f32 *outSamples);

/// Runs the queued changes without a pass, unless another thread has the turn.
void TryRunChanges();

/// Returns when the pass that was running at the call, if any, is over.
void WaitForRunningPass();

// For changes, and for who opens and closes the output.

void LinkVoice(AudioVoice &voice);

/// Also ends the sends to it.
void UnlinkVoice(AudioVoice &voice);

/// The voice that runs first. Null for none.
AudioVoice *GetFirstVoice();

void ReplaceSends(AudioVoice &voice, Span<AudioVoice *const> buses);

/// Null for none.
AudioSend *FindSend(AudioVoice &voice, const AudioVoice *bus);
}
