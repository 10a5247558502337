#pragma once

// The music follows the game by cues. Levels send them (MessageId::QueueMusicCue), and so do pages of the menus.
//
//     QueueMusicCue(id); // plays in turn, and on a bar if the cue asks for that
//
// One track plays at a time, two during a cross-fade. music_data.h describes tracks and cues, music_sequences.h the
// graphs that queue cues by themselves.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class LayerPlayer;
class Stream;
struct ChunkHeader;

/// A step of audio's start-up.
void InitMusicLayers();
/// Once a frame. The music pauses with the game.
void UpdateMusic();
/// Stops the music with a fade of a tenth of a second, and drops all queued cues.
void StopMusic();
/// Stops the music and frees all tracks and cues.
void ReleaseMusic();

/// Returns false if there is no such cue, or ten are already queued.
bool QueueMusicCue(u32 id);
/// Returns true if the cue is running or queued.
bool IsMusicCueActive(u32 id);
/// Returns true if the cue starts or stops a track, which makes earlier cues irrelevant.
bool IsMusicCueForTrack(u32 id);

bool IsMusicPlaying();
/// Returns the player that is audible, or fading out; null if there is none.
const LayerPlayer *GetCurrentMusic();

// Calls are counted: resume as often as you pause.
void PauseMusic();
void ResumeMusic();

// For saved states ("DYMG"). Restored music continues once all its streams are open.
void SaveMusicState(Stream &stream);
bool RestoreMusicState(const ChunkHeader &header, Stream &stream);

/// Part of RegisterAudioReaders.
void RegisterMusicReaders();
}
