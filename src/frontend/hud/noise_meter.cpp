#include "frontend/hud/noise_meter.h"

#include "ai/perception/senses_settings.h"
#include "ai/perception/stimuli.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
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
    f32 mMask = 0;          // 0 to 1: how loud everybody else is
    bool mIsAllowed = true; // no enemy is near who mustn't hear the player
    bool mIsAllowedShownForTagsOnly = false;
    bool mIsBreached = false, mPulses = false;
    f32 mNeedTime = 0; // seconds left to show the meter
};
}
static NoiseMeter sMeter;

void ResetNoiseMeter()
{
    sMeter = {};
}

void RegisterNoiseVariables()
{
    ResetNoiseMeter();
    RegisterFloatVariable(u"DV2.HUD.AllowedNoiseLevel", &sMeter.mAllowed, 0, kMost);
    RegisterFloatVariable(u"DV2.HUD.CurrentNoiseLevel", &sMeter.mCurrent, 0, kMost);
    RegisterBoolVariable(u"DV2.HUD.AllowNoise", &sMeter.mIsAllowed);
    RegisterBoolVariable(u"DV2.HUD.DisplayAllowedNoiseForTagsOnly", &sMeter.mIsAllowedShownForTagsOnly);
    RegisterBoolVariable(u"DV2.HUD.NoiseLevelBreached", &sMeter.mIsBreached);
    RegisterBoolVariable(u"DV2.HUD.PulseCurrentNoise", &sMeter.mPulses);
    RegisterFloatVariable(u"DV2.HUD.MaskSound", &sMeter.mMask, 0, 1);
}

/// Returns the nearest enemy who could still be surprised. Null if enemies nearby are fighting: then nobody listens for
/// steps.
static const ActorClient *FindListener(const ActorClient &player, f32 &outDistance)
{
    constexpr f32 kFightRadius = 80; // metres
    const ActorClient *listener = nullptr;
    outDistance = kMost;
    for (const ActorClient *enemy : GetActorClients())
    {
        const f32 distance = Length3(enemy->GetPosition() - player.GetPosition());
        if (!enemy->IsAlive() || enemy->GetTeam() == player.GetTeam() || distance > std::max(outDistance, kFightRadius))
        {
            continue;
        }
        if (enemy->GetAlertness() == Awareness::Fighting)
        {
            outDistance = kMost;
            return nullptr;
        }
        if (distance < outDistance && !enemy->IsDowned() && enemy->GetPlayerId() == kNoEntity)
        {
            listener = enemy;
            outDistance = distance;
        }
    }
    return listener;
}

/// Returns how well the enemy hears now, read from his blueprint: his AI exists only on the host.
static const SensesSettings &GetSenses(const ActorClient &listener)
{
    static SensesSettings sSenses;
    static const Blueprint *sBlueprint;
    static Awareness sAlertness;
    static u32 sTimeRead; // milliseconds
    constexpr u32 kReadAgain = 1000;
    const Blueprint *blueprint = FindObjectBlueprint(listener);
    const u32 now = gFrameTimer.mMilliseconds;
    if (blueprint != sBlueprint || listener.GetAlertness() != sAlertness || now - sTimeRead >= kReadAgain)
    {
        sBlueprint = blueprint;
        sAlertness = listener.GetAlertness();
        sTimeRead = now;
        sSenses.Read(blueprint, u32(sAlertness));
    }
    return sSenses;
}

/// Shows the meter to players who are sneaking up on an enemy or are about to be heard.
static void UpdateNeed(const ActorClient &player, f32 time)
{
    constexpr f32 kRadius = 50; // metres
    constexpr f32 kNearly = 0.6f;
    constexpr f32 kShownTime = 2; // seconds
    const bool isCreeping = player.GetPosture() == Posture::Crouch || player.GetPosture() == Posture::Prone;
    const bool isNeeded =
        sMeter.mAllowed < kRadius && (isCreeping || sMeter.mCurrent > sMeter.mAllowed * kNearly) && player.IsAlive();
    sMeter.mNeedTime = isNeeded ? kShownTime : std::max(sMeter.mNeedTime - time, 0.0f);
    sMeter.mIsAllowed = sMeter.mNeedTime <= 0 || sMeter.mAllowed >= kMost;
}

void UpdateNoiseMeter(const ActorClient &player, f32 time)
{
    constexpr f32 kFall = 60; // metres per second
    f32 own = 0, others = 0;
    const ActorClient *listener = FindListener(player, sMeter.mAllowed);
    const SensesSettings *senses = listener ? &GetSenses(*listener) : nullptr;
    for (const StimulusRecord &noise : GetStimuli())
    {
        f32 &loudest = noise.mSource == player.GetId() ? own : others;
        loudest = std::max(loudest, senses ? senses->GetHearingRange(noise.mKind) : 0);
    }
    const f32 before = sMeter.mCurrent;
    sMeter.mCurrent = std::min(std::max(own, before - kFall * time), kMost);
    sMeter.mPulses = sMeter.mCurrent > before;
    sMeter.mMask = ClampToUnit(others / kMost);
    sMeter.mIsBreached = listener && own > sMeter.mAllowed;
    UpdateNeed(player, time);
}
}
