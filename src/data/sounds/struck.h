#pragma once

// Sounds of a fight: what is struck, trodden on and cried out. Takes of one sound differ as its repetitions
// would.

#include "data/sounds/synthesis.h"

namespace Kovra
{
/// A number of a take: the same one each time.
f32 Roll(u32 take, u32 number, f32 from, f32 to);

/// What rings when it is struck.
struct Modes
{
    f32 mHertz[6]; // 0: no more
    f32 mFall;     // seconds, of the lowest
    f32 mLoss;     // the higher, the sooner high ones are gone
};
Signal MakeModes(const Modes &modes, u32 take);

/// Many small things one after the other: grit, splinters, cloth.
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
/// Locks and bolts: clicks at these times, with scraping between them.
Signal MakeMechanism(f32 seconds, std::initializer_list<f32> clicks, f32 hertz, u32 take);
/// Old planks or boughs that work against each other.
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
    Grunt, // of somebody alive: short, and with closed teeth
    Sigh,
};
struct Voice
{
    f32 mHertz;
    f32 mThroat; // factor on what the throat resonates at: small in big bodies
    f32 mGrowl;  // hertz
    f32 mPace = 1;
    f32 mRoughness = 1; // of a dead throat
};
Signal MakeCry(const Voice &voice, Cry cry, u32 take);
}
