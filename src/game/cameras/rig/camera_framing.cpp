#include "game/cameras/rig/third_person_camera.h"

#include "core/maths/scalar.h"
#include "game/characters/actor_attributes.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
namespace
{
/// A place that the blueprint lacks gets `mOtherwise`, or keeps its value.
struct PlaceAttribute
{
    const char *mName; // continued by X, Y and Z
    Vector3 CameraFraming::*mMember;
    bool mKeeps = true;
    Vector3 mOtherwise;
};

/// A place that the held weapon's blueprint can replace.
struct WeaponPlaceAttribute
{
    Vector3 CameraFraming::*mMember;
    NameHash mAxes[3];
};

struct NumberAttribute
{
    const char *mName;
    f32 CameraFraming::*mMember;
};
}

static constexpr Vector3 kHead = {0, -1.7f, 0};

static constexpr PlaceAttribute kPlaces[] = {
    {"CrouchPivot", &CameraFraming::mCrouchPivot, false},
    {"StandPivot", &CameraFraming::mStandPivot, false},
    {"PronePivot", &CameraFraming::mPronePivot},
    {"TurretPivot", &CameraFraming::mTurretPivot, false, {0, -2.6f, 0}},
    {"AimStandPivot", &CameraFraming::mAimStandPivot},
    {"AimPivot", &CameraFraming::mAimPivot, false, kHead},
    {"AimPronePivot", &CameraFraming::mAimPronePivot, false, kHead},
    {"DownPivot", &CameraFraming::mDownPivot},
    {"AltStandPivot", &CameraFraming::mAltStandPivot},
    {"AltCrouchPivot", &CameraFraming::mAltCrouchPivot},
    {"AltPronePivot", &CameraFraming::mAltPronePivot},
    {"CrouchOffset", &CameraFraming::mCrouchOffset},
    {"CrouchMoveOffset", &CameraFraming::mCrouchMoveOffset},
    {"StandOffset", &CameraFraming::mStandOffset},
    {"ProneOffset", &CameraFraming::mProneOffset},
    {"TurretOffset", &CameraFraming::mTurretOffset, false, {0, -2.6f, 0}},
    {"AimOffset", &CameraFraming::mAimOffset, false, kHead},
    {"AimCrouchOffset", &CameraFraming::mAimCrouchOffset, false, kHead},
    {"AimStandOffset", &CameraFraming::mAimStandOffset, false, kHead},
    {"AimProneOffset", &CameraFraming::mAimProneOffset, false, kHead},
    {"ScopeCrouchOffset", &CameraFraming::mScopeCrouchOffset, false, kHead},
    {"ScopeStandOffset", &CameraFraming::mScopeStandOffset, false, kHead},
    {"ScopeProneOffset", &CameraFraming::mScopeProneOffset, false, kHead},
    {"DownOffset", &CameraFraming::mDownOffset},
    {"RaisedShift", &CameraFraming::mRaisedShift, false, {0, -0.25f, 0.5f}},
    {"AltStandOffset", &CameraFraming::mAltStandOffset},
    {"AltCrouchOffset", &CameraFraming::mAltCrouchOffset},
    {"AltProneOffset", &CameraFraming::mAltProneOffset},
    {"CrouchFocus", &CameraFraming::mCrouchFocus},
    {"StandFocus", &CameraFraming::mStandFocus},
    {"ProneFocus", &CameraFraming::mProneFocus},
    {"TurretFocus", &CameraFraming::mTurretFocus, false, {0, -1.6f, 0}},
    {"DownFocus", &CameraFraming::mDownFocus},
    {"CoverBaseLeft", &CameraFraming::mCoverBaseLeft},
    {"CoverBaseRight", &CameraFraming::mCoverBaseRight},
    {"SprintOffset", &CameraFraming::mSprintOffset, false, {1, -1, -1}},
};

// If the blueprint lacks these, they follow another place.
static constexpr PlaceAttribute kAimOffsetLeft = {"AimOffsetLeft", &CameraFraming::mAimOffsetLeft};
static constexpr PlaceAttribute kCrouchMoveFocus = {"CrouchMoveFocus", &CameraFraming::mCrouchMoveFocus};
static constexpr PlaceAttribute kCoverFocus = {"CoverFocus", &CameraFraming::mCoverFocus};

static constexpr WeaponPlaceAttribute kWeaponPlaces[] = {
    {&CameraFraming::mAimProneOffset, {0xD351C48A, 0xB4E3A269, 0x96758048}},
    {&CameraFraming::mAimOffset, {0x18F5684E, 0x00973EAD, 0xE839150C}},
    {&CameraFraming::mAimOffsetLeft, {0x49978CD0, 0x93C92611, 0xDDFABF52}},
    {&CameraFraming::mAimCrouchOffset, {0x3D98CADA, 0x399A59B9, 0x359BE898}},
    {&CameraFraming::mAimStandOffset, {0x01F3BF26, 0xCF9E20E7, 0x9D4882A8}},
};

static constexpr NumberAttribute kNumbers[] = {
    {"BlendRate", &CameraFraming::mBlendRate},
    {"PullInRate", &CameraFraming::mPullInRate},
    {"RecoverRate", &CameraFraming::mRecoverRate},
    {"SpectateTurnRate", &CameraFraming::mSpectateTurnRate},
    {"ScopeFovRate", &CameraFraming::mScopeFovRate},
    {"SprintFovRampTime", &CameraFraming::mSprintFovRampTime},
    {"TransitionTimeDefault", &CameraFraming::mTransitionTimeDefault},
    {"TransitionTimeIdle", &CameraFraming::mTransitionTimeIdle},
    {"TransitionTimeMoving", &CameraFraming::mTransitionTimeMoving},
    {"SprintSwayX", &CameraFraming::mSprintSwayX},
    {"SprintSwayY", &CameraFraming::mSprintSwayY},
    {"SprintPullBack", &CameraFraming::mSprintPullBack},
    {"SprintFovGain", &CameraFraming::mSprintFovGain},
    {"SprintFovDelay", &CameraFraming::mSprintFovDelay},
};

static constexpr char kFieldOfView[] = "FieldOfView"; // degrees
static constexpr char kAxes[3][2] = {"X", "Y", "Z"};

static Vector3 ReadPlace(const Blueprint *blueprint, const PlaceAttribute &place, Vector3 value)
{
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const NameHash name = HashNameContinue(HashName(place.mName), kAxes[axis]);
        value[axis] = GetBlueprintFloat(blueprint, name, value[axis]);
    }
    return value;
}

void CameraFraming::ReadFramingBlueprint(bool isAdversarial)
{
    const NameHash name = isAdversarial ? HashName("AdversarialCamera") : HashName("Camera");
    const Blueprint *blueprint = FindBlueprint(kPlayerCategory, name);
    if (!blueprint)
    {
        return;
    }
    for (const PlaceAttribute &place : kPlaces)
    {
        Vector3 &value = this->*place.mMember;
        value = ReadPlace(blueprint, place, place.mKeeps ? value : place.mOtherwise);
    }
    mAimOffsetLeft = ReadPlace(blueprint, kAimOffsetLeft, {-mAimOffset.x, mAimOffset.y, mAimOffset.z});
    mCrouchMoveFocus = ReadPlace(blueprint, kCrouchMoveFocus, mCrouchFocus);
    mCoverFocus = ReadPlace(blueprint, kCoverFocus, mCrouchFocus);
    for (const NumberAttribute &number : kNumbers)
    {
        f32 &value = this->*number.mMember;
        value = GetBlueprintFloat(blueprint, HashName(number.mName), value);
    }
    mBaseFieldOfView = GetBlueprintFloat(blueprint, HashName(kFieldOfView), 46.7f) * kDegree;
}

void CameraFraming::ReadWeaponPlaces(const Blueprint *weapon)
{
    for (const WeaponPlaceAttribute &place : kWeaponPlaces)
    {
        Vector3 &value = this->*place.mMember;
        for (u32 axis = 0; axis < 3; ++axis)
        {
            value[axis] = GetBlueprintFloat(weapon, place.mAxes[axis], value[axis]);
        }
    }
}

void DescribeFraming(const CameraFraming &framing, DynamicArray<BlueprintAttributeData> &outAttributes)
{
    const auto addPlace = [&](const PlaceAttribute &place)
    {
        for (u32 axis = 0; axis < 3; ++axis)
        {
            const NameHash name = HashNameContinue(HashName(place.mName), kAxes[axis]);
            outAttributes.GrowAndAppend(BlueprintAttributeData::Float(name, (framing.*place.mMember)[axis]));
        }
    };
    for (const PlaceAttribute &place : kPlaces)
    {
        addPlace(place);
    }
    addPlace(kAimOffsetLeft);
    addPlace(kCrouchMoveFocus);
    addPlace(kCoverFocus);
    for (const NumberAttribute &number : kNumbers)
    {
        outAttributes.GrowAndAppend(BlueprintAttributeData::Float(number.mName, framing.*number.mMember));
    }
    outAttributes.GrowAndAppend(BlueprintAttributeData::Float(kFieldOfView, framing.mBaseFieldOfView / kDegree));
}
}
