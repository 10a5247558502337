#pragma once

// The music follows the game by cues. Levels send them (MessageId::QueueMusicCue), and so do pages of the menus.
//
//     QueueMusicCue(id); // waits for its turn, and for a bar if the cue says so
//
// One track plays; a second one comes in while they cross-fade. music_data.h says what tracks and cues are,
// music_sequences.h what queues cues by itself.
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
/// Once a frame. While the game stands still, so does the music.
void UpdateMusic();
/// At once, but for a tenth of a second in which it fades, and with all cues that wait.
void StopMusic();
/// With all tracks and cues.
void ReleaseMusic();

/// False when there is no such cue, or ten wait already.
bool QueueMusicCue(u32 id);
/// Also while it waits for its turn.
bool IsMusicCueActive(u32 id);
/// A cue that chooses the track: it matters to nobody which ones came before.
bool IsMusicCueForTrack(u32 id);

bool IsMusicPlaying();
/// The one that is heard, or fades out. Null: there is none.
const LayerPlayer *GetCurrentMusic();

// Counted.
void PauseMusic();
void ResumeMusic();

// In saved states ("DYMG"). It goes on once all its streams are open again.
void SaveMusicState(Stream &stream);
bool RestoreMusicState(const ChunkHeader &header, Stream &stream);

/// Part of RegisterAudioReaders.
void RegisterMusicReaders();
}
