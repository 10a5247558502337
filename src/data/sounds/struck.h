#pragma once

// Sounds of a fight: blows, steps and cries. Takes of one sound differ like natural repetitions.

#include "data/sounds/synthesis.h"

namespace Kovra
{
/// Returns a random number for a take, always the same for the same arguments.
f32 Roll(u32 take, u32 number, f32 from, f32 to);

/// Resonances of an object that is struck.
struct Modes
{
    f32 mHertz[6]; // 0: no more
    f32 mFall;     // decay time of the lowest one in seconds
    f32 mLoss;     // the higher, the faster high ones fade
};
Signal MakeModes(const Modes &modes, u32 take);

/// Many small sounds in sequence: grit, splinters, cloth.
struct Grains
{
    f32 mSeconds;
    u32 mCount;
    f32 mLowest, mHighest; // hertz
};
Signal MakeGrains(const Grains &grains, u32 take);

enum class Ground : u8
{
    Stone,
    Wood,
    Earth,
};
enum class Pace : u8
{
    Walk,
    Run,
    Drag,
};
Signal MakeStep(Ground ground, Pace pace, u32 take);

Signal MakeClothRustle(f32 seconds, u32 take);
/// Locks and bolts: clicks at these times in seconds, with scraping between them.
Signal MakeMechanism(f32 seconds, std::initializer_list<f32> clicks, f32 hertz, u32 take);
/// Old planks or boughs that creak.
Signal MakeCreak(u32 take);
Signal MakeBodyFall(u32 take);
Signal MakeBlow(u32 take);
Signal MakeSwing(u32 take);

enum class Cry : u8
{
    Moan,
    Notice,
    Attack,
    Pain,
    Death,
    Grunt, // of a living person: short, through closed teeth
    Sigh,
};
struct Voice
{
    f32 mHertz;
    f32 mThroat; // scales the throat's resonances: small for big bodies
    f32 mGrowl;  // hertz
    f32 mPace = 1;
    f32 mRoughness = 1; // for the undead
};
Signal MakeCry(const Voice &voice, Cry cry, u32 take);
}
