#pragma once

// The sound thread's side of the output. Private to this folder.
//
// "The sound thread" is the thread that currently has the turn to mix: the card's, the clock's, or a caller of
// RenderAudio. Threads only ever try to get the turn, so no driver waits for another.

#include "platform/audio/change_queue.h"
#include "platform/audio/voice.h"

namespace Kovra
{
/// Run at the start of each pass.
extern ChangeQueue gMixerChanges;

// Any thread

/// Mixes kAudioPassFrames interleaved frames; null drops them. Returns false while another thread has the turn.
[[nodiscard]] bool TryMixPass(f32 *outSamples);

/// Runs the queued changes without mixing, unless another thread has the turn.
void TryRunChanges();

/// Waits for the end of the pass that is running at the call, if any.
void WaitForRunningPass();

// For changes, and for opening and closing the output

void LinkVoice(AudioVoice &voice);

/// Also removes the sends to it.
void UnlinkVoice(AudioVoice &voice);

/// Returns the voice that runs first, or null.
AudioVoice *GetFirstVoice();

void ReplaceSends(AudioVoice &voice, Span<AudioVoice *const> buses);

/// Returns null if the voice doesn't send to that bus.
AudioSend *FindSend(AudioVoice &voice, const AudioVoice *bus);
}
