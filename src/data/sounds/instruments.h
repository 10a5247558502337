#pragma once

// The orchestra for the game's music. Each instrument plays into a stage, which is as long as the piece. Like every
// signal it is a ring: notes that still sound at its end continue at its start.

#include "data/sounds/synthesis.h"

namespace Kovra
{
struct Stage
{
    explicit Stage(f32 seconds) : mLeft(MakeSilence(seconds)), mRight(mLeft) {}

    Signal mLeft, mRight;
};

/// Converts a MIDI key to hertz: 60 is middle C, 69 is 440 hertz.
f32 GetHertz(f32 key);

struct PlayedNote
{
    f32 mStart, mLength; // seconds
    f32 mKey;
    f32 mGain = 1;
    u32 mSeed = 0; // varies the sound of each note
};

/// A group of string or wind players, slightly apart in pitch and position.
struct Section
{
    u32 mPlayers;
    f32 mAttack, mRelease; // seconds
    f32 mVibrato;          // fraction of the pitch
    f32 mSpread;           // stereo width: 0 is the middle, 1 is from left to right
    f32 mScoop = 0;        // how far below the note they begin
};
void PlaySection(Stage &stage, const Section &section, const PlayedNote &note);

/// A low string that is struck and fades, like a piano's.
void PlayStruckString(Stage &stage, const PlayedNote &note, f32 pan);

/// `mSkin`: volume of the stroke itself.
struct Drum
{
    f32 mHertz, mSeconds;
    f32 mSkinHertz, mSkin;
};
void StrikeDrum(Stage &stage, const Drum &drum, f32 start, f32 gain, f32 pan, u32 seed);

void FilterStage(Stage &stage, Pass pass, f32 hertz, f32 sharpness = 0.7f);
void FilterStage(Stage &stage, Pass pass, const Signal &hertz, f32 sharpness = 0.7f);
void MixStage(Stage &stage, const Stage &part, f32 gain);

/// Adds the reverb of a large stone room. It continues at the start.
void AddHall(Stage &stage, f32 seconds, f32 level);

/// Sets the mean power, in decibels of full scale.
void SetStageLevel(Stage &stage, f32 decibels);
}
