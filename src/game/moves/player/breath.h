#pragma once

#include "game/characters/actor_client.h"
#include "game/characters/exertion_meter.h"

namespace Kovra
{
/// The breath of a player's character, which makes his scope sway.
struct Breath
{
    bool mExists = false;
    bool mIsHeld = false;
    f32 mFatigue = 0; // heart beats a minute above those at rest
};

inline Breath GetBreath(const ActorClient &character)
{
    const ExertionMeter *meter = character.GetExertionMeter();
    if (!meter)
    {
        return {};
    }
    const f32 fatigue = meter->GetHeartRate() - meter->GetRestingRate();
    return {true, meter->IsHoldingBreath(), fatigue > 0 ? fatigue : 0};
}

inline void SetBreathHeld(ActorClient &character, bool isHeld)
{
    if (ExertionMeter *meter = character.GetExertionMeter())
    {
        meter->SetEmptyLungActive(isHeld);
    }
}
}
