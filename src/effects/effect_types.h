#pragma once

#include "core/types.h"

namespace Kovra
{
/// Names a running effect. Never used twice while the program runs.
using EffectHandle = u32;
inline constexpr EffectHandle kNoEffect = 0;

inline constexpr u32 kMaxEffects = 1024; // that live at once, idle ones included

enum class EffectState : u8
{
    Running,
    Stopping, // no new particles
    Idle,     // kept until it is restarted
    Finished, // gone in the next frame
};

enum EffectSpawnFlags : u32
{
    kEffectInAllViews = 0xF, // a bit for each view
    kEffectWithoutLight = 0x20,
    kEffectCarriesParticles = 0x40, // moving it moves them too
    kEffectIsKept = 0x80,           // idle when it ends, instead of gone
    kEffectStartsIdle = 0x100,
    kEffectIsOverlay = 0x200,     // drawn over the finished picture
    kEffectUpdatesInPass = 0x400, // while the picture is drawn, when bones have their places
};

/// Which pass draws it.
enum class EffectBucket : u8
{
    Scene,
    Overlay,     // over the finished picture; nothing hides it
    Far,         // its places are relative to the camera
    Translucent, // among the translucent models
    BelowWater,
};

/// What a spawner may change about all particles of an effect whose data allow it.
struct EffectScales
{
    f32 mSpeed = 1; // at birth
    f32 mSize = 1;
    f32 mRate = 1; // of births
};
}
