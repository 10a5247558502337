#include "render/lights/light_object.h"

#include "core/time/frame_timer.h"
#include "entity/classes/effects/light_shaft.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_lists.h"
#include "entity/core/volume_base.h"

#include <cmath>
#include <utility>

namespace Kovra
{
bool (*gFindBoneOfEntity)(EntityId entity, NameHash bone, Vector3 *outPosition, Matrix3 *outOrientation) = nullptr;

LightObject::~LightObject()
{
    SetLive(false);
    mDefinition.mLightShaft = kNoEntity;
    SyncLightShaftLink();
}

void LightObject::ApplyLightSettings(const LightDefinition &settings)
{
    CopyLightSettings(mDefinition, settings, kAllLightGroups);
    ResetLightAnimation(mAnimation, mDefinition);
    MoveClipBoxToWorld();
    UpdateRenderLightFromObject();
}

void LightObject::RestoreDynamicLight(Stream &stream, bool isPacked)
{
    isPacked ? ReadLightCreationRecord(mDefinition, stream)
             : ReadLightDefinition(mDefinition, stream, kLightRecordVersion);
    ApplyLightSettings(mDefinition);
    ReadLightAnimationBlock(mAnimation, stream, kLightRecordVersion);
    AnimateLightColour(mAnimation, mDefinition);
    ApplyLightObjectColour();
}

void LightObject::SetLive(bool isLive)
{
    mIsLive = isLive;
    UpdateRenderLightFromObject();
}

bool LightObject::IsAnimated() const
{
    return (mAnimation.mFlags & LightAnimation::Blending) || (mDefinition.mFlags & LightDefinition::Animated);
}

void LightObject::TickDynamicLight()
{
    if (IsAnimated())
    {
        AdvanceLightFade(mAnimation, mDefinition);
        AnimateLightColour(mAnimation, mDefinition);
        ApplyLightObjectColour();
    }
}

static bool HasLostShaft(EntityId id)
{
    const LightShaftClient *shaft = id != kNoEntity ? FindLightShaft(id) : nullptr;
    return shaft && !shaft->IsDriven();
}

void LightObject::RefreshMovingLightObject()
{
    if (mIsOutOfDate)
    {
        UpdateRenderLightFromObject();
    }
    else if (mIsLive && ((mDefinition.mFlags & LightDefinition::Rotates) || mDefinition.mTarget != kNoEntity))
    {
        UpdateLightObjectTransform();
    }
    else if (mDefinition.mLightShaft != mDrivenShaft || HasLostShaft(mDrivenShaft))
    {
        SyncLightShaftLink(); // also while it is off: the shaft would shine by itself
    }
}

void LightObject::Move(const Vector3 &position, const Matrix3 &orientation)
{
    mDefinition.mPosition = position;
    mDefinition.mOrientation = orientation;
    UpdateLightObjectTransform();
}

/// The box stays where it is when the light moves: it stands for the walls of a room.
void LightObject::MoveClipBoxToWorld()
{
    if ((mDefinition.mFlags & (LightDefinition::ClipBox | LightDefinition::ClipBoxInWorld)) != LightDefinition::ClipBox)
    {
        return;
    }
    LightDefinition::Shape &shape = mDefinition.mShape;
    const Vector3 centre = mDefinition.mPosition + ToWorld(mDefinition.mOrientation, shape.mClipBox.GetCentre());
    const Vector3 half = shape.mClipBox.GetHalfExtents();
    for (u32 axis = 0; axis < 3; ++axis)
    {
        shape.mClipBox[axis] = {centre[axis] - half[axis], centre[axis] + half[axis]};
    }
    shape.mClipRotation = QuaternionFromMatrix3(MatrixFromQuaternion(shape.mClipRotation) * mDefinition.mOrientation);
    mDefinition.mFlags |= LightDefinition::ClipBoxInWorld;
}

/// Fills in the fields of all kinds except the sun.
static void FillLamp(RenderLight &light, const LightDefinition &definition)
{
    light.mFalloffScale = 1 / (1 - definition.mFalloffStart);
    light.mFalloffPower = definition.mFalloffPower;
    light.mFadeStart = definition.mFadeStart;
    light.mFadeLength = definition.mFadeLength;
    light.Set(RenderLight::ClipBox, definition.mFlags & LightDefinition::ClipBox);
    SetRenderLightClipBox(light, definition.mShape.mClipBox);
    SetRenderLightClipRotation(light, definition.mShape.mClipRotation);
}

static void FillPointLight(RenderLight &light, const LightDefinition &definition)
{
    FillLamp(light, definition);
    light.mNearDistance = 0;
    light.mFadeEnabled = true;
    const LightDefinition::Shape &shape = definition.mShape;
    if (definition.mFlags & LightDefinition::LimitCone)
    {
        light.Set(RenderLight::LimitCone, true);
        light.mFieldOfView = shape.mOuterLimit;
        SetRenderLightCone(light, shape.mInnerLimit, shape.mOuterLimit);
    }
    if (definition.mKind == LightKind::OrientedPoint)
    {
        light.Set(RenderLight::FixedSize, true);
        return;
    }
    light.mCubeTexture = GetTextureIndex(shape.mCubeTextures[0]);
    light.mCubeTexture2 = GetTextureIndex(shape.mCubeTextures[1]);
    light.mCubeLerpDistance = shape.mCubeLerpDistance;
}

/// A scrolling texture continues from `detailOffset`.
static void FillProjectedLight(RenderLight &light, const LightDefinition &definition, const Vector2 &detailOffset)
{
    FillLamp(light, definition);
    const LightDefinition::Projection &projection = definition.mProjection;
    light.Set(RenderLight::Projected, true);
    light.mNearDistance = projection.mNear;
    light.mRange = projection.mFar;
    if (definition.mKind == LightKind::Spot)
    {
        light.Set(RenderLight::SpotCone, true);
        return;
    }
    light.Set(RenderLight::FixedSize, definition.mFlags & LightDefinition::FixedSize);
    light.mAspect = projection.mAspect;
    light.mFixedHalfSize = projection.mFixedHalfSize;
    light.mProjectorTexture = GetTextureIndex(projection.mTexture);
    light.mDetailTexture = GetTextureIndex(projection.mDetailTexture);
    light.mDetailScale = projection.mDetailScale;
    const Vector2 &rate = light.mDetailScrollRate = projection.mDetailScrollRate;
    const Vector2 &amplitude = light.mDetailScrollAmplitude = projection.mDetailScrollAmplitude;
    light.mDetailOffset = {rate.x != 0 && amplitude.x == 0 ? detailOffset.x : 0,
                           rate.y != 0 && amplitude.y == 0 ? detailOffset.y : 0};
}

/// Fills in everything except position, colour and size.
static void FillRenderLight(RenderLight &light, const LightDefinition &definition)
{
    const Vector2 detailOffset = light.mDetailOffset;
    ResetRenderLight(light);
    light.mShadow = definition.mShadow;
    switch (definition.mKind)
    {
    case LightKind::Point:
    case LightKind::OrientedPoint:
        return FillPointLight(light, definition);
    case LightKind::Projector:
    case LightKind::Spot:
        return FillProjectedLight(light, definition, detailOffset);
    case LightKind::Global:
        return MakeRenderLightGlobal(light);
    }
}

void LightObject::UpdateRenderLightFromObject()
{
    if (!mIsLive || mDefinition.mKind > LightKind::Global)
    {
        ReleaseObjectLight(std::exchange(mLight, nullptr));
        ReleaseObjectCorona(std::exchange(mCorona, nullptr));
        SyncLightShaftLink();
        mIsOutOfDate = false;
        return;
    }
    mLight = mLight ? mLight : AllocRenderLight();
    mIsOutOfDate = !mLight || IsLightSetFrozen();
    if (!mIsOutOfDate)
    {
        FillRenderLight(*mLight, mDefinition);
    }
    SyncLightObjectCorona();
    UpdateLightObjectTransform();
    ApplyLightObjectColour();
}

static Matrix3 GetAnimatedRotation(const LightDefinition &light)
{
    const LightDefinition::Rotation &rotation = light.mRotation;
    Vector3 angles = rotation.mRates * (light.mRotationPhase + gFrameTimer.mScaledTime);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        if (rotation.mOscillates[axis])
        {
            angles[axis] = std::sin(angles[axis]) * rotation.mAmplitudes[axis];
        }
    }
    return MatrixFromEulerAngles(angles);
}

/// Gets the place where the entity is drawn, or, if it isn't drawn, its place in the game. Returns false if there is no
/// such entity.
static bool FindTargetPlace(EntityId id, Vector3 &outPosition, Matrix3 &outOrientation)
{
    if (const PlacedClientObject *placed = FindPlacedObject(id))
    {
        outPosition = placed->GetPosition();
        outOrientation = placed->GetOrientation();
        return true;
    }
    BaseEntity *entity = FindEntity(id);
    if (!entity || !GetEntityPosition(*entity, outPosition))
    {
        return false;
    }
    Quaternion rotation;
    outOrientation = GetEntityRotation(*entity, rotation) ? MatrixFromQuaternion(rotation) : Matrix3();
    return true;
}

/// The light is off while what carries it is missing.
void LightObject::FollowTarget()
{
    const bool isThere = FindTargetPlace(mDefinition.mTarget, mPosition, mOrientation);
    const NameHash bone = mDefinition.mTargetBone;
    const bool isAtBone = isThere && bone != 0 && gFindBoneOfEntity &&
                          gFindBoneOfEntity(mDefinition.mTarget, bone, &mPosition, &mOrientation);
    if (isThere && !isAtBone)
    {
        mPosition += ToWorld(mOrientation, mDefinition.mTargetOffset);
    }
    mIsCarrierGone = !isThere;
    if (mLight)
    {
        SetRenderLightEnabled(*mLight, isThere);
    }
}

void LightObject::UpdateLightObjectTransform()
{
    mPosition = mDefinition.mPosition;
    mOrientation = mDefinition.mOrientation;
    mIsCarrierGone = false;
    if (mDefinition.mFlags & LightDefinition::Rotates)
    {
        mOrientation = mOrientation * GetAnimatedRotation(mDefinition);
    }
    if (mDefinition.mTarget != kNoEntity)
    {
        FollowTarget();
    }
    if (mLight)
    {
        mLight->mPosition = mPosition;
        SetRenderLightOrientation(*mLight, mOrientation);
        UpdateRenderLightProjection(*mLight);
    }
    if (mCorona)
    {
        mCorona->mPosition = mPosition;
        mCorona->mFlags = (mCorona->mFlags & ~u32(Corona::Hidden)) | (mIsCarrierGone ? u32(Corona::Hidden) : 0);
    }
    SyncLightShaftLink();
}

void LightObject::SyncLightObjectCorona()
{
    if (!(mDefinition.mFlags & LightDefinition::HasCorona))
    {
        ReleaseObjectCorona(std::exchange(mCorona, nullptr));
        return;
    }
    mCorona = mCorona ? mCorona : AllocCoronaRecord();
    if (mCorona)
    {
        mCorona->mSize = mDefinition.mCorona.mSize;
        mCorona->mOffset = mDefinition.mCorona.mOffset;
        mCorona->mTexture = GetTextureIndex(mDefinition.mCorona.mTexture);
        mCorona->mFlags = mDefinition.mFlags & LightDefinition::FarCorona ? u32(Corona::StaysFarAway) : 0;
    }
}

/// Looks for the light shaft in each frame until it exists.
void LightObject::SyncLightShaftLink()
{
    if (mDrivenShaft == kNoEntity && mDefinition.mLightShaft == kNoEntity)
    {
        return;
    }
    LightShaftClient *shaft = FindLightShaft(mDrivenShaft);
    // One that was switched off and on has come anew, and knows of no lamp.
    if (mDrivenShaft != mDefinition.mLightShaft || (shaft && !shaft->IsDriven()))
    {
        if (shaft)
        {
            shaft->SetDriven(false);
        }
        shaft = FindLightShaft(mDefinition.mLightShaft);
        mDrivenShaft = shaft ? mDefinition.mLightShaft : kNoEntity;
        if (shaft)
        {
            shaft->SetDriven(true);
        }
    }
    if (shaft)
    {
        shaft->FollowLight(mPosition, mOrientation, mAnimation.mColour, mIsLive && !mIsCarrierGone);
    }
}

void LightObject::ApplyLightObjectColour()
{
    if (mLight)
    {
        ApplyRenderLightColour();
    }
    if (mCorona)
    {
        // The corona has the lamp's colour, as bright as possible.
        const Vector3 colour = mAnimation.mColour * 2;
        mCorona->mColour = colour * (1 / std::fmax(std::fmax(colour.x, colour.y), std::fmax(colour.z, 1.0f)));
    }
    SyncLightShaftLink();
}

void LightObject::ApplyRenderLightColour()
{
    const f32 scale = mAnimation.mScale;
    mLight->mColour = mAnimation.mColour;
    if (mLight->Has(RenderLight::Projected))
    {
        mLight->mFieldOfView = mDefinition.mProjection.mFieldOfView * scale;
    }
    else
    {
        mLight->mRange = mAnimation.mCurrent.mRadius * scale;
    }
    if (mLight->Has(RenderLight::SpotCone))
    {
        SetRenderLightCone(*mLight, mDefinition.mProjection.mInnerAngle * scale, mLight->mFieldOfView);
    }
    UpdateRenderLightProjection(*mLight);
}
}
