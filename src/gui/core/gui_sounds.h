#pragma once

#include "gui/gui_types.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Plays a sound from the table in "GUIAudio.asr".
void PlayGUISound(GUISound sound);

/// Releases a handle of GUISoundHooks::mPlay and lets the sound play to its end. Ignores -1.
void ForgetGUISound(i32 sound);

// The sound table: a sound event for each GUISound.
void ClearGUISoundTable();
bool ReadGUISoundTable(const ChunkHeader &header, Stream &stream);
void WriteGUISoundTable(Stream &stream, Span<const NameHash> events);

/// Plays a sound event for an owner. Does nothing while 30 sounds are playing.
void PlayGUISoundEvent(NameHash event, const void *owner);
void StopGUISoundsOf(const void *owner);
void StopAllGUISounds();

/// Once a frame.
void ReleaseFinishedGUISounds();

/// Functions of the sound engine, which sets them when it starts. Null ones are skipped.
struct GUISoundHooks
{
    /// Returns a handle, or -1. Each handle must be given back through mRelease or mForget.
    i32 (*mPlay)(NameHash event) = nullptr;
    bool (*mIsPlaying)(i32 sound) = nullptr;
    void (*mRelease)(i32 sound) = nullptr;               // stops it, if it plays
    void (*mForget)(i32 sound) = nullptr;                // lets it play to its end
    void (*mSetVolume)(i32 sound, f32 volume) = nullptr; // 0 to 1
    void (*mQueueMusicCue)(u32 cue) = nullptr;
    void (*mStopMusic)() = nullptr;
    void (*mPlayDialogue)(NameHash event) = nullptr;
};

extern GUISoundHooks gGUISoundHooks;
}
