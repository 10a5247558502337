#include "audio/space/occlusion.h"

#include "audio/space/listeners.h"
#include "audio/space/voice_gains.h"
#include "core/maths/scalar.h"
#include "core/time/clock.h"
#include "core/time/frame_timer.h"
#include "physics/collision/line_hits.h"
#include "render/materials/material.h"
#include "render/materials/material_table.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
OcclusionRules gOcclusionRules;

static bool sIsOcclusionFrame;
static u16 sCycle;
static f32 sCycleTime; // seconds since it began
static u32 sTestCount; // in this frame
static u64 sTicksSpent;

static f32 GetMaterialOcclusion(const RayHit &hit)
{
    const bool isPerson =
        hit.mEntity != kNoEntity && gOcclusionRules.mIsPerson && gOcclusionRules.mIsPerson(hit.mEntity);
    const MaterialRecord *material = isPerson ? nullptr : FindMaterial(hit.mSurface);
    const NameHash surface = isPerson                               ? kFleshSurface
                             : material && material->mPhysicalClass ? material->mPhysicalClass
                                                                    : kDefaultSurface;
    return GetBlueprintFloat(FindBlueprint(kSurfaceCategory, surface), kSurfaceOcclusionAttribute, 0);
}

void StartGameOcclusion()
{
    gOcclusionRules.mOfSurface = GetMaterialOcclusion;
    gOcclusionRules.mBudget = 1.0f / 3000;
}

void BeginOcclusionFrame(bool allowsRays)
{
    sIsOcclusionFrame = allowsRays;
    sTestCount = 0;
    sTicksSpent = 0;
}

void EndOcclusionFrame()
{
    constexpr f32 kShortestCycle = 0.1f; // what is heard takes a second to change anyway
    sCycleTime += gFrameTimer.mFrameTime;
    if (sIsOcclusionFrame && sTestCount == 0 && sCycleTime >= kShortestCycle)
    {
        ++sCycle;
        sCycleTime = 0;
    }
}

static f32 GetTransmission(const RayHit &hit)
{
    return 1 - ClampToUnit(gOcclusionRules.mOfSurface(hit));
}

namespace
{
/// Collects the surfaces between a sound and its listener. Their materials later say how much sound they absorb.
struct SoundLine final : LineHitList
{
    f32 EntityHitWeight(const RayHit &, u16) const override { return 0; }
    f32 MaterialWeight(NameHash) const override { return 0; }
    u32 Capacity() const override { return kMostHits; }
    u32 EntityHitLimit() const override { return kMostHits + 1; } // what makes the sound is among them
    static constexpr u32 kMostHits = 4;
};
}

static f32 MeasureOcclusion(u32 listener, const VoiceSpace &voice)
{
    constexpr f32 kClearance = 0.1f; // what a sound lies on isn't in its way
    constexpr f32 kInSameRoom = 0.6f;
    RayQuery query;
    GetListenerTransform(&query.mStart, nullptr, listener);
    query.mDirection = voice.mPosition - query.mStart;
    query.mLength = NormaliseVector3(query.mDirection) - kClearance;
    query.mIgnoredEntity = GetListenerEntity(listener);
    if (!(query.mLength > 0) || !gOcclusionRules.mOfSurface)
    {
        return 0;
    }
    SoundLine line;
    RunMultiHitLineQuery(query, line);
    f32 transmission = 1;
    for (const RayHit &hit : line.GetHits())
    {
        const bool isEmitter = hit.mEntity != kNoEntity && hit.mEntity == voice.mEmitter;
        transmission *= isEmitter ? 1 : GetTransmission(hit);
    }
    const f32 occlusion = 1 - transmission;
    const auto areInSameRoom = gOcclusionRules.mAreInSameRoom;
    return occlusion > 0 && areInSameRoom && areInSameRoom(query.mStart, voice.mPosition) ? occlusion * kInSameRoom
                                                                                          : occlusion;
}

/// Returns the occlusion for the listener who hears the voice best.
static f32 MeasureOcclusion(const VoiceSpace &voice)
{
    constexpr f32 kNone = 2;
    f32 least = kNone;
    for (u32 listener = 0; listener < kListenerCount; ++listener)
    {
        if (IsListenerActive(listener))
        {
            least = std::min(least, MeasureOcclusion(listener, voice));
        }
    }
    return least == kNone ? 0 : least;
}

static bool CanTestOcclusion(const VoiceSpace &voice)
{
    if (!sIsOcclusionFrame || !voice.mOcclusionEnabled || !voice.mPositioned)
    {
        return false;
    }
    // About as many as fit into the budget on a usual machine. Without this limit, tests would never end if the clock
    // stands still within a frame.
    constexpr u32 kMostTests = 16;
    return !voice.mOcclusionInitialised || (voice.mOcclusionStamp != sCycle && sTestCount < kMostTests &&
                                            f32(sTicksSpent) < gOcclusionRules.mBudget * kTicksPerSecond);
}

void TestVoiceOcclusion(VoiceSpace &voice)
{
    if (!CanTestOcclusion(voice))
    {
        return;
    }
    const u64 start = ReadPerformanceCounter();
    voice.mOcclusionTarget = MeasureOcclusion(voice);
    voice.mOcclusionStamp = sCycle;
    if (!voice.mOcclusionInitialised)
    {
        voice.mOcclusionCurrent = voice.mOcclusionTarget;
        voice.mOcclusionInitialised = true;
    }
    ++sTestCount;
    sTicksSpent += ReadPerformanceCounter() - start;
}

void BlendVoiceOcclusion(VoiceSpace &voice)
{
    const f32 step = gFrameTimer.mFrameTime;
    voice.mOcclusionCurrent =
        ClampValue(voice.mOcclusionTarget, voice.mOcclusionCurrent - step, voice.mOcclusionCurrent + step);
}
}
