#include "render/lights/light_definition.h"

#include "core/maths/scalar.h"
#include "core/streams/bit_fields.h"
#include "core/streams/record_fields.h"

namespace Kovra
{
static constexpr u32 kCurveSamples = 16;
static constexpr u32 kFirstVersionInRadians = 11;

LightDefinition::LightDefinition()
{
    InitCurveFromPoints(mColourTrack, kCurveSamples, Vector4{1, 1, 1, 1}, Vector4{1, 1, 1, 1}, 0, 1);
    InitCurveFromPoints(mFlickerCurve, kCurveSamples, 0.0f, 0.0f, 0, 1);
}

/// Old versions store degrees.
static void TransferAngle(RecordFields &fields, u32 version, const f32 &angle)
{
    fields(angle);
    fields.Set(angle, angle * (version < kFirstVersionInRadians ? kDegree : 1));
}

static void TransferRotation(RecordFields &fields, u32 version, const LightDefinition::Rotation &rotation)
{
    const bool(&oscillates)[3] = rotation.mOscillates;
    if (version >= kFirstVersionInRadians)
    {
        const u32 mask = fields.Value(u32(oscillates[0] | oscillates[1] << 1 | oscillates[2] << 2));
        for (u32 axis = 0; axis < 3; ++axis)
        {
            fields.Set(oscillates[axis], mask >> axis & 1);
        }
        fields(rotation.mRates, rotation.mAmplitudes);
        return;
    }
    for (u32 axis = 0; axis < 3; ++axis)
    {
        fields.Set(oscillates[axis], fields.Value(0u) != 0);
        TransferAngle(fields, version, (&rotation.mRates.x)[axis]);
        TransferAngle(fields, version, (&rotation.mAmplitudes.x)[axis]);
    }
}

static void TransferShape(RecordFields &fields, u32 version, const LightDefinition::Shape &shape)
{
    fields(shape.mRadius);
    if (version >= 8)
    {
        TransferAngle(fields, version, shape.mInnerLimit);
        TransferAngle(fields, version, shape.mOuterLimit);
    }
    // Textures are found by the hashes of their names.
    fields.UnusedTexts(version >= 9 ? 1 : 0, nullptr);
    fields.If(version >= 9, shape.mCubeTextures[0]);
    fields.UnusedTexts(version >= 10 ? 1 : 0, nullptr);
    fields.If(version >= 10, shape.mCubeTextures[1], shape.mCubeLerpDistance);
    fields.If(version >= 3, shape.mClipBox);
    fields(shape.mClipRotation);
}

static void TransferProjection(RecordFields &fields, u32 version, const LightDefinition::Projection &projection)
{
    fields(projection.mTexture, projection.mDetailTexture, projection.mDetailScale.x);
    version >= 13 ? fields(projection.mDetailScale.y)
                  : fields.Set(projection.mDetailScale.y, projection.mDetailScale.x);
    fields(projection.mNear, projection.mFar);
    fields.Unused(version <= 16 ? 4 : 0);
    TransferAngle(fields, version, projection.mFieldOfView);
    TransferAngle(fields, version, projection.mInnerAngle);
    fields(projection.mFixedHalfSize, projection.mAspect);
}

/// Transfers everything that the first version lacks.
static void TransferSettings(RecordFields &fields, u32 version, const LightDefinition &light)
{
    fields(light.mKind, light.mFlags, light.mPosition, light.mOrientation, light.mFadeStart, light.mFadeLength);
    TransferRotation(fields, version, light.mRotation);
    fields(light.mRotationPhase);
    TransferShape(fields, version, light.mShape);
    TransferProjection(fields, version, light.mProjection);
    fields(light.mTarget, light.mTargetOffset, light.mTargetBone);
    fields.If(version >= 7, light.mLightShaft);
    fields.Unused(version <= 13 ? 4 : 0);
    fields(light.mCorona.mSize, light.mCorona.mTexture);
    fields.If(version >= 6, light.mCorona.mOffset);
    fields(light.mFalloffStart, light.mFalloffPower, light.mIntensity, light.mColour, light.mPeriod);
    fields(light.mPhaseOffset, light.mBlink.mOffTime, light.mBlink.mOnTime);
    fields.If(version >= 4, light.mProjection.mDetailScrollRate, light.mProjection.mDetailScrollAmplitude);
    fields.Unused(version >= 5 && version <= 16 ? 24 : 0);
    fields.UnusedTexts(3, nullptr);
}

static void TransferShadow(RecordFields &fields, u32 version, const LightShadow &shadow)
{
    const u32 shadowVersion = fields.Value(1u);
    fields(shadow.mFlags, shadow.mStrength, shadow.mCasterOffset);
    fields.Set(shadow.mFlags, shadow.mFlags & (version < 14 ? u32(LightShadow::AnyCasters) : ~0u));
    fields.If(shadowVersion != 0, shadow.mParam1);
}

void TransferLight(RecordFields &fields, const LightDefinition &light, u32 version)
{
    if (version == 0 || version > kLightRecordVersion)
    {
        return;
    }
    if (version >= 2)
    {
        TransferSettings(fields, version, light);
    }
    fields(light.mColourTrack, light.mFlickerCurve);
    TransferShadow(fields, version, light.mShadow);
}

void ReadLightDefinition(LightDefinition &light, Stream &stream, u32 version)
{
    RecordFields fields(stream, true);
    TransferLight(fields, light, version);
}

void WriteLightDefinition(const LightDefinition &light, Stream &stream)
{
    RecordFields fields(stream, false);
    TransferLight(fields, light, kLightRecordVersion);
}

// On the way to other machines

static constexpr u32 kLargestLightRecord = 356; // bytes

/// Passes all fields but the curves.
template <class Fields, class Light>
static void PassLight(Fields &fields, Light &light)
{
    fields.Bits(light.mKind, 4);
    fields.Bits(light.mFlags, 17);
    fields.Position(light.mPosition);
    fields.Rotation(light.mOrientation);
    fields.Floats(light.mFadeStart, light.mFadeLength);
    auto &rotation = light.mRotation;
    for (auto &oscillates : rotation.mOscillates)
    {
        fields.Flag(oscillates);
    }
    fields.Vector(rotation.mRates);
    fields.Vector(rotation.mAmplitudes);
    auto &shape = light.mShape;
    fields.Floats(light.mRotationPhase, shape.mRadius, shape.mInnerLimit, shape.mOuterLimit);
    fields.Hash(shape.mCubeTextures[0]);
    fields.Hash(shape.mCubeTextures[1]);
    fields.Floats(shape.mCubeLerpDistance);
    for (auto *range : {&shape.mClipBox.x, &shape.mClipBox.y, &shape.mClipBox.z})
    {
        fields.ExactFloat(range->mMin);
        fields.ExactFloat(range->mMax);
    }
    fields.Rotation(shape.mClipRotation);
    auto &projection = light.mProjection;
    fields.Hash(projection.mTexture);
    fields.Hash(projection.mDetailTexture);
    fields.Floats(projection.mDetailScale.x,
                  projection.mDetailScale.y,
                  projection.mNear,
                  projection.mFar,
                  projection.mFieldOfView,
                  projection.mInnerAngle,
                  projection.mFixedHalfSize,
                  projection.mAspect);
    fields.Id(light.mTarget);
    fields.Position(light.mTargetOffset);
    fields.Bits(light.mTargetBone, 32);
    fields.Id(light.mLightShaft);
    fields.Floats(light.mCorona.mSize);
    fields.Hash(light.mCorona.mTexture);
    fields.Floats(light.mCorona.mOffset, light.mFalloffStart, light.mFalloffPower, light.mIntensity);
    fields.Floats(light.mColour.x, light.mColour.y, light.mColour.z, light.mPeriod, light.mPhaseOffset);
    fields.Floats(light.mBlink.mOffTime.x, light.mBlink.mOffTime.y, light.mBlink.mOnTime.x, light.mBlink.mOnTime.y);
    fields.Floats(projection.mDetailScrollRate.x,
                  projection.mDetailScrollRate.y,
                  projection.mDetailScrollAmplitude.x,
                  projection.mDetailScrollAmplitude.y);
    fields.Bits(light.mShadow.mFlags, 5);
    fields.Floats(light.mShadow.mStrength, light.mShadow.mCasterOffset, light.mShadow.mParam1);
}

void WriteLightCreationRecord(const LightDefinition &light, Stream &stream)
{
    WriteBitBlock<kLargestLightRecord>(stream, [&](auto &fields) { PassLight(fields, light); });
    WriteCurve(light.mColourTrack, stream, true, false);
    WriteCurve(light.mFlickerCurve, stream, true, false);
}

void ReadLightCreationRecord(LightDefinition &light, Stream &stream)
{
    ReadBitBlock<kLargestLightRecord>(stream, [&](auto &fields) { PassLight(fields, light); });
    ReadCurve(light.mColourTrack, stream);
    ReadCurve(light.mFlickerCurve, stream);
}

static u32 GetFlagsOfGroups(u32 groups)
{
    // In the order of LightGroups. The numbers are flags that only tools know.
    using Light = LightDefinition;
    static constexpr u32 kGroupFlags[] = {
        Light::FixedSize | Light::ClipBox | Light::LimitCone | Light::ClipBoxInWorld | 0x1000,
        0x100,
        0,
        Light::Rotates,
        Light::Cyclic | Light::Animated,
        0,
        Light::HasCorona | Light::FarCorona | 0x8000,
    };
    u32 flags = 0;
    for (const u32 groupFlags : kGroupFlags)
    {
        flags |= groups & 1 ? groupFlags : 0;
        groups >>= 1;
    }
    return flags;
}

static void CopyColourGroup(LightDefinition &to, const LightDefinition &from)
{
    to.mColour = from.mColour;
    to.mPeriod = from.mPeriod;
    to.mPhaseOffset = from.mPhaseOffset;
    to.mBlink = from.mBlink;
    if (&to != &from)
    {
        CopyCurve(to.mColourTrack, from.mColourTrack);
        CopyCurve(to.mFlickerCurve, from.mFlickerCurve);
    }
}

void CopyLightSettings(LightDefinition &to, const LightDefinition &from, u32 groups)
{
    to.mFlags = (from.mFlags & GetFlagsOfGroups(groups)) | (to.mFlags & GetFlagsOfGroups(~groups));
    to.mRotationPhase = from.mRotationPhase;
    if (groups & kLightShapeGroup)
    {
        to.mKind = from.mKind;
        to.mShape = from.mShape;
        to.mProjection = from.mProjection;
        to.mTarget = from.mTarget;
        to.mLightShaft = from.mLightShaft;
    }
    if (groups & kLightPlaceGroup)
    {
        to.mPosition = from.mPosition;
        to.mOrientation = from.mOrientation;
        to.mTargetOffset = from.mTargetOffset;
        to.mTargetBone = from.mTargetBone;
    }
    if (groups & kLightStrengthGroup)
    {
        to.mFadeStart = from.mFadeStart;
        to.mFadeLength = from.mFadeLength;
        to.mFalloffStart = from.mFalloffStart;
        to.mFalloffPower = from.mFalloffPower;
        to.mIntensity = from.mIntensity;
    }
    if (groups & kLightRotationGroup)
    {
        to.mRotation = from.mRotation;
    }
    if (groups & kLightColourGroup)
    {
        CopyColourGroup(to, from);
    }
    if (groups & kLightShadowGroup)
    {
        to.mShadow = from.mShadow;
    }
    if (groups & kLightCoronaGroup)
    {
        to.mCorona = from.mCorona;
    }
}
}
