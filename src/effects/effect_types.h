#pragma once

#include "core/types.h"

namespace Kovra
{
/// Handle of a running effect. Never reused while the program runs.
using EffectHandle = u32;
inline constexpr EffectHandle kNoEffect = 0;

inline constexpr u32 kMaxEffects = 1024; // that live at once, idle ones included

enum class EffectState : u8
{
    Running,
    Stopping, // no new particles
    Idle,     // kept until it is restarted
    Finished, // removed in the next frame
};

enum EffectSpawnFlags : u32
{
    kEffectInAllViews = 0xF, // a bit for each view
    kEffectWithoutLight = 0x20,
    kEffectCarriesParticles = 0x40, // moving it moves them too
    kEffectIsKept = 0x80,           // becomes idle when it ends, instead of being removed
    kEffectStartsIdle = 0x100,
    kEffectIsOverlay = 0x200,     // drawn over the finished picture
    kEffectUpdatesInPass = 0x400, // while the picture is drawn, after bones are placed
};

/// The pass that draws an effect.
enum class EffectBucket : u8
{
    Scene,
    Overlay,     // over the finished picture; nothing hides it
    Far,         // its places are relative to the camera
    Translucent, // among the translucent models
    BelowWater,
};

/// Factors that a spawner may set for all particles of an effect whose data allow it.
struct EffectScales
{
    f32 mSpeed = 1; // at birth
    f32 mSize = 1;
    f32 mRate = 1; // of births
};
}
