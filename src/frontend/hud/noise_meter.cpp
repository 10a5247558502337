#include "frontend/hud/noise_meter.h"

#include "ai/perception/stimuli.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kMost = 200; // metres

namespace
{
struct NoiseMeter
{
    f32 mAllowed = 1, mCurrent = 0;
    f32 mMask = 0; // 0 to 1: how loud the others are
    bool mIsAllowed = true, mIsAllowedShownForTagsOnly = false;
    bool mIsBreached = false, mPulses = false;
};
}
static NoiseMeter sMeter;

void RegisterNoiseVariables()
{
    sMeter = {};
    RegisterFloatVariable(u"DV2.HUD.AllowedNoiseLevel", &sMeter.mAllowed, 0, kMost);
    RegisterFloatVariable(u"DV2.HUD.CurrentNoiseLevel", &sMeter.mCurrent, 0, kMost);
    RegisterBoolVariable(u"DV2.HUD.AllowNoise", &sMeter.mIsAllowed);
    RegisterBoolVariable(u"DV2.HUD.DisplayAllowedNoiseForTagsOnly", &sMeter.mIsAllowedShownForTagsOnly);
    RegisterBoolVariable(u"DV2.HUD.NoiseLevelBreached", &sMeter.mIsBreached);
    RegisterBoolVariable(u"DV2.HUD.PulseCurrentNoise", &sMeter.mPulses);
    RegisterFloatVariable(u"DV2.HUD.MaskSound", &sMeter.mMask, 0, 1);
}

/// The way to the nearest one who could still be surprised.
static f32 FindAllowedNoise(const ActorClient &player)
{
    constexpr u32 kAlarmed = 2;
    f32 nearest = kMost;
    for (const ActorClient *enemy : GetActorClients())
    {
        if (enemy->mFlags.mIsAiDriven && enemy->IsAlive() && enemy->GetTeam() != player.GetTeam() &&
            enemy->GetAlertness() < kAlarmed)
        {
            nearest = std::min(nearest, Length3(enemy->GetPosition() - player.GetPosition()));
        }
    }
    return nearest;
}

void UpdateNoiseMeter(const ActorClient &player, f32 time)
{
    constexpr f32 kFall = 60; // metres a second
    f32 own = 0, others = 0;
    for (const StimulusRecord &noise : GetStimuli())
    {
        f32 &loudest = noise.mSource == player.GetId() ? own : others;
        loudest = std::max(loudest, noise.mValue);
    }
    const f32 before = sMeter.mCurrent;
    sMeter.mCurrent = std::min(std::max(own, before - kFall * time), kMost);
    sMeter.mPulses = sMeter.mCurrent > before;
    sMeter.mMask = ClampToUnit(others / kMost);
    sMeter.mAllowed = FindAllowedNoise(player);
    sMeter.mIsBreached = sMeter.mCurrent > sMeter.mAllowed;
}
}
