#pragma once

// The orchestra: what the game's music is played on. Each instrument plays into a stage, which is as long as the piece
// and a ring, like every signal: what still sounds at its end goes on at its start.

#include "data/sounds/synthesis.h"

namespace Kovra
{
struct Stage
{
    explicit Stage(f32 seconds) : mLeft(MakeSilence(seconds)), mRight(mLeft) {}

    Signal mLeft, mRight;
};

/// A note of a MIDI keyboard: 60 is the middle C, 69 has 440 hertz.
f32 GetHertz(f32 key);

struct PlayedNote
{
    f32 mStart, mLength; // seconds
    f32 mKey;
    f32 mGain = 1;
    u32 mSeed = 0; // no two sound the same
};

/// Many who draw a bow or blow, each a little apart in pitch and place.
struct Section
{
    u32 mPlayers;
    f32 mAttack, mRelease; // seconds
    f32 mVibrato;          // of the pitch, as a part of it
    f32 mSpread;           // how far apart they sit: 0 in the middle, 1 from left to right
    f32 mScoop = 0;        // how far below the note they begin
};
void PlaySection(Stage &stage, const Section &section, const PlayedNote &note);

/// A low string that is struck and dies away, as of a piano.
void PlayStruckString(Stage &stage, const PlayedNote &note, f32 pan);

/// `mSkin`: how much the blow itself is heard.
struct Drum
{
    f32 mHertz, mSeconds;
    f32 mSkinHertz, mSkin;
};
void StrikeDrum(Stage &stage, const Drum &drum, f32 start, f32 gain, f32 pan, u32 seed);

void FilterStage(Stage &stage, Pass pass, f32 hertz, f32 sharpness = 0.7f);
void FilterStage(Stage &stage, Pass pass, const Signal &hertz, f32 sharpness = 0.7f);
void MixStage(Stage &stage, const Stage &part, f32 gain);

/// What a large stone room adds, so many seconds long. It rings on into the start.
void AddHall(Stage &stage, f32 seconds, f32 level);

/// To a mean power, in decibels of full scale.
void SetStageLevel(Stage &stage, f32 decibels);
}
