#pragma once

// A sequence of music is a flow graph whose nodes queue cues. One sequence runs at a time, and restarts when it ends.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class Stream;

/// 0 or an unknown key selects none.
void SelectMusicSequence(u32 key);
void StopMusicSequence();
/// Once a frame, by UpdateMusic.
void UpdateMusicSequence();

/// Replaces all sequences.
bool ReadMusicSequences(Stream &stream);
void ReleaseMusicSequences();

// Part of the music's saved state.
void SaveMusicSequence(Stream &stream);
void RestoreMusicSequence(Stream &stream);
}
