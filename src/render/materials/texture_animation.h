#pragma once

// Texture animations move the pictures of a material over its surface, and switch materials off and on: running water,
// a lamp that flickers. A material names one by its hash.
//
// Each runs on a clock of its own, which all surfaces with it share. A model can give its own clock instead.

#include "core/maths/vector.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// Overrides the glow of a model's materials.
struct GlowOverride
{
    bool mIsOn = false;
    f32 mStrength = 0;
    f32 mColourShare = 0;
    Vector4 mColour;
};

struct AnimationClock
{
    f32 mTime = 0; // seconds
    i32 mId = -1;
    u32 mTrack = 0;
    f32 mSpeed = 1;
    const GlowOverride *mGlow = nullptr; // not owned
};

/// Flags that keys set and clear on materials.
enum TextureAnimationFlag : u32
{
    kAnimationGlows = 1,
    kAnimationHides = 0x80000, // drawn neither in the picture nor in shadow maps
    kAnimationLetsBodiesPass = 0x200000,
    kAnimationLetsRaysPass = 0x400000,
};

struct TextureAnimationKey
{
    Vector2 mOffset;
    f32 mStart = 0; // part of the track's duration, ascending
    u32 mSetFlags = 0;
    u32 mClearFlags = 0;
};

struct TextureAnimationTrack
{
    enum Flag : u32
    {
        Loops = 1,
        Interpolates = 2,
        IsRandom = 4, // offsets between 0 and those of the key
        ThereAndBack = 8,
    };

    f32 mDuration = 0; // seconds
    u32 mFlags = Loops;
    Span<const TextureAnimationKey> mKeys;
};

/// The current effect of an animation on its materials.
struct TextureAnimationState
{
    Vector2 mOffset;
    u32 mSetFlags = 0;
    u32 mClearFlags = 0;
};

bool ReadTextureAnimationChunk(const ChunkHeader &header, Stream &stream);
void WriteTextureAnimationChunk(Stream &stream, const char *name, Span<const TextureAnimationTrack> tracks);

/// Without a clock, uses the animation's own as of the start of the frame. Returns false for 0, an unknown id, and a
/// clock whose track the animation doesn't have. Any thread.
bool GetTextureAnimationState(NameHash id, const AnimationClock *clock, TextureAnimationState &outState);

/// Returns (0, 0) without an animation.
Vector2 GetTextureAnimationOffset(NameHash id, const AnimationClock *clock = nullptr);

/// Returns the flags as changed by the animation.
u32 ApplyTextureAnimationFlags(NameHash id, const AnimationClock *clock, u32 flags);

// Main thread.

/// Each frame, by game time.
void AdvanceTextureAnimationClocks();
/// Shut-down.
void ClearTextureAnimations();
/// Resets all of them to their start.
void ResetTextureAnimationClocks();
/// Starts another track from its beginning. Returns false if there is no such animation.
bool SetTextureAnimationState(NameHash id, i32 speedPercent, u32 track);
}
