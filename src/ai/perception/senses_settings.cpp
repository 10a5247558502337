#include "ai/perception/senses_settings.h"

#include "ai/perception/perception_record.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <cstdio>
#include <iterator>

namespace Kovra
{
namespace
{
struct HearingRow
{
    u32 mKind;
    NameHash mRange;
    NameHash mRule; // scales the range; 0: none
};
}

static constexpr HearingRow kHearing[] = {
    {StimulusKind::kStep, SenseAttribute::kHearsSteps, 0x96246A9C},
    {StimulusKind::kShot, SenseAttribute::kHearsShots, 0x09AB08C8},
    {StimulusKind::kTrace, SenseAttribute::kHearsImpacts, 0},
    {StimulusKind::kCall, 0xE4D617A4, 0},
    {StimulusKind::kNoise, SenseAttribute::kHearsRunning, 0x96246A9C},
    {StimulusKind::kVoice, SenseAttribute::kHearsGrenades, 0},
    {StimulusKind::kCountedShot, 0x267EFF38, 0x09AB08C8},
    {StimulusKind::kOtherTrace, SenseAttribute::kHearsOtherImpacts, 0},
};

// Cones

bool VisionCone::Contains(const Vector3 &direction) const
{
    const f32 height =
        direction.y < 0 ? -direction.y - mUpTangent * direction.z : direction.y - mDownTangent * direction.z;
    return direction.z >= 0 && std::fabs(direction.x) <= mSideTangent * direction.z && height <= 0;
}

f32 VisionCone::GetScore(f32 distance) const
{
    return distance < mRange ? (mRange - distance) / mRange * (mNearScore - mFarScore) + mFarScore : 0;
}

static NameHash GetConeAttribute(u32 cone, const char *what)
{
    char name[64];
    std::snprintf(name, sizeof(name), "Cone.%02u.%s", cone, what);
    return HashName(name);
}

void ReadVisionCones(const Blueprint *eyes, DynamicArray<VisionCone> &outCones)
{
    constexpr NameHash kRangeScale = 0x523CD378;
    outCones.TruncateArray(0);
    const f32 scale = GetBlueprintFloat(GetAIRulesBlueprint(), kRangeScale, 1);
    AttributeValue range;
    for (u32 i = 0; GetBlueprintAttribute(eyes, GetConeAttribute(i, "Range"), range); ++i)
    {
        const auto read = [&](const char *what) { return GetBlueprintFloat(eyes, GetConeAttribute(i, what), 0); };
        const VisionCone cone{.mRange = read("Range") * scale,
                              .mSideTangent = std::tan(read("Angle.Horizontal") * kDegree / 2),
                              .mUpTangent = std::tan(read("Angle.Vertical.Up") * kDegree),
                              .mDownTangent = std::tan(read("Angle.Vertical.Down") * kDegree),
                              .mNearScore = read("Range.Score"),
                              .mFarScore = read("Range.Score.Minimum")};
        if (!outCones.GrowAndAppend(cone))
        {
            return;
        }
    }
}

// Settings

void SensesSettings::Read(const Blueprint *character, u32 alertness)
{
    const auto find = [&](const NameHash(&keys)[4])
    { return FindBlueprint(kAiCategory, GetBlueprintInt(character, keys[alertness & 3], 0)); };
    const Blueprint *eyes = find(SenseAttribute::kEyes);
    const Blueprint *ears = find(SenseAttribute::kEars);
    const Blueprint *touch = find(SenseAttribute::kTouch);
    const Blueprint *rules = GetAIRulesBlueprint();
    const auto rule = [&](NameHash key) { return key ? GetBlueprintFloat(rules, key, 1) : 1; };

    ReadVisionCones(eyes, mCones);
    mThreshold = GetBlueprintFloat(eyes, SenseAttribute::kThreshold, eyes ? 1 : 100) * rule(0xF266935C);
    mDoubtLimit = GetBlueprintFloat(eyes, SenseAttribute::kDoubtLimit, 20) * rule(AiRulesAttribute::kNoticeTime);
    mCloseRange = GetBlueprintFloat(eyes, 0x076246AE, 2);
    mMovingBonus = GetBlueprintFloat(eyes, 0x5642F88B, 0);
    mInStance = GetBlueprintFloat(eyes, 0x1A10C95B, 0);
    mCrouched = GetBlueprintFloat(eyes, SenseAttribute::kCrouched, 0);
    mProne = GetBlueprintFloat(eyes, SenseAttribute::kProne, 0);
    mStanding = GetBlueprintFloat(eyes, SenseAttribute::kStanding, 0);

    const f32 forgetting = rule(0xCE0EB98D);
    mForgetsSeen = GetBlueprintFloat(eyes, SenseAttribute::kForgetTime, 1e30f) * forgetting;
    mForgetsHeard = GetBlueprintFloat(ears, SenseAttribute::kForgetTime, 30) * forgetting;
    mForgetsTouched = GetBlueprintFloat(touch, SenseAttribute::kForgetTime, 240) * forgetting;
    for (u32 i = 0; i < std::size(kHearing); ++i)
    {
        mHearing[i] = GetBlueprintFloat(ears, kHearing[i].mRange, 0) * rule(kHearing[i].mRule);
    }
    mShareDelay = GetBlueprintFloat(character, SenseAttribute::kShareDelay, 3);
    mIgnoresBodies = GetBlueprintBool(character, SenseAttribute::kIgnoresBodies, false);
}

f32 SensesSettings::GetHearingRange(u32 stimulusKind) const
{
    if (stimulusKind == StimulusKind::kEverywhere)
    {
        return 1e30f;
    }
    const u32 kind = stimulusKind == StimulusKind::kFromAnybody ? StimulusKind::kVoice : stimulusKind;
    for (u32 i = 0; i < std::size(kHearing); ++i)
    {
        if (kHearing[i].mKind == kind)
        {
            return mHearing[i];
        }
    }
    return 0;
}
}
