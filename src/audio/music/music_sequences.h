#pragma once

// A sequence of music is a flow graph whose nodes queue cues. One of them runs at a time, and begins anew when it is
// over.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class Stream;

/// 0, or a key that no sequence has: none.
void SelectMusicSequence(u32 key);
void StopMusicSequence();
/// Once a frame, by UpdateMusic.
void UpdateMusicSequence();

/// In place of all that there are.
bool ReadMusicSequences(Stream &stream);
void ReleaseMusicSequences();

// Part of the music's saved state.
void SaveMusicSequence(Stream &stream);
void RestoreMusicSequence(Stream &stream);
}
