#pragma once

#include "gui/gui_types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Of "GUIAudio.asr".
void PlayGUISound(GUISound sound);

/// Gives up a handle of GUISoundHooks::mPlay, and lets the sound end by itself. -1 is fine.
void ForgetGUISound(i32 sound);

// Its table: a sound event for each GUISound.
void ClearGUISoundTable();
bool ReadGUISoundTable(const ChunkHeader &header, Stream &stream);
void WriteGUISoundTable(Stream &stream, Span<const NameHash> events);

/// A sound event of the owner. Nothing while 30 sounds play.
void PlayGUISoundEvent(NameHash event, const void *owner);
void StopGUISoundsOf(const void *owner);
void StopAllGUISounds();

/// Once a frame.
void ReleaseFinishedGUISounds();

/// What the GUI wants from the sound engine, which sets it when it starts. Missing ones play nothing.
struct GUISoundHooks
{
    /// A handle, or -1. It must come back through mRelease or mForget.
    i32 (*mPlay)(NameHash event) = nullptr;
    bool (*mIsPlaying)(i32 sound) = nullptr;
    void (*mRelease)(i32 sound) = nullptr;               // stops it, if it plays
    void (*mForget)(i32 sound) = nullptr;                // it plays on to its end
    void (*mSetVolume)(i32 sound, f32 volume) = nullptr; // 0 to 1
    void (*mQueueMusicCue)(u32 cue) = nullptr;
    void (*mStopMusic)() = nullptr;
    void (*mPlayDialogue)(NameHash event) = nullptr;
};

extern GUISoundHooks gGUISoundHooks;
}
