#pragma once

#include "core/types.h"

namespace Kovra
{
class ActorClient;

/// How a player's character breathes: it makes his scope sway.
struct Breath
{
    bool mExists = false;
    bool mIsHeld = false;
    f32 mFatigue = 0; // heart beats a minute above those at rest
};

/// Entered by the owner of the breath. Null: nobody has any.
struct BreathHooks
{
    Breath (*mGet)(const ActorClient &character);
    void (*mSetHeld)(ActorClient &character, bool isHeld);
};
extern BreathHooks gBreathHooks;

inline Breath GetBreath(const ActorClient &character)
{
    return gBreathHooks.mGet ? gBreathHooks.mGet(character) : Breath();
}

inline void SetBreathHeld(ActorClient &character, bool isHeld)
{
    if (gBreathHooks.mSetHeld)
    {
        gBreathHooks.mSetHeld(character, isHeld);
    }
}
}
