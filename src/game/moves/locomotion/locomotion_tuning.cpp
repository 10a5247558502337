#include "game/moves/locomotion/locomotion_tuning.h"

#include "core/maths/scalar.h"
#include "game/characters/body_shapes.h"
#include "physics/collision/collision_shape.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>

namespace Kovra
{
LocomotionTuning gLocomotionTuning;
static bool sIsLoaded;

namespace
{
/// How an attribute is stored: as it is, or an angle in degrees.
enum class Form : u8
{
    Plain,
    Cosine,
    Sine,
    BackCosine, // of 180 degrees minus the angle
    HalfCosine, // of half the angle
};

struct TuningAttribute
{
    NameHash mName;
    f32 LocomotionTuning::*mMember;
    Form mForm = Form::Plain;
    f32 mOtherwise = 0; // used if the blueprint lacks it
};
}

using T = LocomotionTuning;
static constexpr TuningAttribute kAttributes[] = {
    {0x0832DE77, &T::mWallAheadHeight},
    {0xC7DA1927, &T::mWallAheadWidth},
    {0xC6CCB624, &T::mWallReachExtra},
    {0x0A76A653, &T::mWallProbeDistance},
    {0x2F215C99, &T::mClimbHeightLow},
    {0xD1FDCED0, &T::mClimbHeightHigh},
    {0xDCB95A46, &T::mVaultHeight},
    {0xF2D41E7A, &T::mVaultBackProbe},
    {0x8635EF0C, &T::mVaultDepth},
    {0xC12D28FD, &T::mLedgeDepth},
    {0x30E87953, &T::mLedgeProbeOffset},
    {0xFC9E45AD, &T::mMantleDepth},
    {0xFB90E2AA, &T::mMantleWidth},
    {0x7BCD6395, &T::mProbeSkin},
    {0x0A1461D0, &T::mCoverProbeLengthSide},
    {0x6E61FE9B, &T::mCoverProbeLengthFront},
    {0xDF3109C6, &T::mPullAwayTime},
    {0xB37DC800, &T::mCharacterHeight},
    {0x71FA37CD, &T::mCoverSideReach},
    {0x2B1C0125, &T::mEmergeStep},
    {0x8B8138BE, &T::mEmergeSideStepRight, Form::Plain, 1},
    {0x2709662D, &T::mEmergeSideStepLeft, Form::Plain, 1.5f},
    {0x4009FF57, &T::mSprintProbeDistance},
    {0xB126C47F, &T::mStandBoxHeight},
    {0x81833C4D, &T::mStandBoxTop},
    {0x80B9BB2B, &T::mProneGroundReach},
    {0x4ACCEFCA, &T::mProneProbeFront},
    {0xE1C24536, &T::mProneProbeBack},
    {0xAB86DE0E, &T::mStealthKillReach},
    {0x2A0EFA7B, &T::mStealthKillConeCosA, Form::Cosine},
    {0xCC445FDB, &T::mStealthKillConeCosB, Form::Cosine},
    {0xAD7CDE51, &T::mStealthKillConeCos, Form::Cosine},
    {0xFE9D1BB6, &T::mProneBoxLength},
    {0x82CF1CD6, &T::mFacingCosReprobe, Form::Cosine},
    {0x857488BB, &T::mInputCos45, Form::Cosine},
    {0x1E705D08, &T::mCoverSlopeSin, Form::Sine},
    {0x980F1CB4, &T::mCornerNormalCos, Form::BackCosine},
    {0xFE4693A8, &T::mCoverFanHalfAngleCos, Form::HalfCosine},
    {0x5BC7C4E7, &T::mInputForwardCos, Form::Cosine},
    {0xAE93778E, &T::mFacingLimitRight, Form::Cosine, 45},
    {0x2431DB75, &T::mFacingLimitLeft, Form::Cosine, 45},
    {0x5F54A7E9, &T::mFacingLimitRightEmerging, Form::Cosine, 45},
    {0x8B96B67A, &T::mFacingLimitLeftEmerging, Form::Cosine, 45},
    {0xB63C5BC6, &T::mMountReach},
    {0xE856E5C3, &T::mMountAngleCos, Form::Cosine},
    {0x8A8C4B23, &T::mMountFacingCos, Form::Cosine},
    {0x1A9C4F80, &T::mCharacterBodyAngle},
};
static constexpr NameHash kFanCount = 0xDE718751;

static f32 FromStored(Form form, f32 value)
{
    switch (form)
    {
    case Form::Plain:
        return value;
    case Form::Cosine:
        return std::cos(value * kDegree);
    case Form::Sine:
        return std::sin(value * kDegree);
    case Form::BackCosine:
        return -std::cos(value * kDegree);
    case Form::HalfCosine:
        return std::cos(value * kDegree / 2);
    }
    return value;
}

static f32 ToStored(Form form, f32 value)
{
    switch (form)
    {
    case Form::Plain:
        return value;
    case Form::Cosine:
        return std::acos(value) / kDegree;
    case Form::Sine:
        return std::asin(value) / kDegree;
    case Form::BackCosine:
        return std::acos(-value) / kDegree;
    case Form::HalfCosine:
        return std::acos(value) / kDegree * 2;
    }
    return value;
}

void LoadLocomotionTuning(bool force)
{
    const Blueprint *blueprint = FindBlueprint(kLocomotionTuningCategory, kLocomotionTuningName);
    if ((sIsLoaded && !force) || !blueprint)
    {
        return;
    }
    for (const TuningAttribute &attribute : kAttributes)
    {
        gLocomotionTuning.*attribute.mMember =
            FromStored(attribute.mForm, GetBlueprintFloat(blueprint, attribute.mName, attribute.mOtherwise));
    }
    gLocomotionTuning.mCoverFanCount = GetBlueprintInteger(blueprint, kFanCount, 0);
    gLocomotionTuning.mCrouchBox = GetBodyShape(Posture::Crouch).GetBounds();
    constexpr f32 kPack = 0.16f; // metres, of the pack on his back
    gLocomotionTuning.mCoverDepth = kPack - gLocomotionTuning.mCrouchBox.z.mMin;
    sIsLoaded = true;
}

void DescribeLocomotionTuning(const LocomotionTuning &tuning, DynamicArray<BlueprintAttributeData> &outAttributes)
{
    for (const TuningAttribute &attribute : kAttributes)
    {
        const f32 value = ToStored(attribute.mForm, tuning.*attribute.mMember);
        outAttributes.GrowAndAppend(BlueprintAttributeData::Float(attribute.mName, value));
    }
    outAttributes.GrowAndAppend(BlueprintAttributeData::Integer(kFanCount, tuning.mCoverFanCount));
}
}
