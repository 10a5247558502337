#include "render/lights/light_definition.h"

#include "core/maths/scalar.h"
#include "core/streams/bit_fields.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"

namespace Kovra
{
static constexpr u32 kCurveSamples = 16;
static constexpr u32 kFirstVersionInRadians = 11;
static constexpr u32 kShadowVersion = 1;

LightDefinition::LightDefinition()
{
    InitCurveFromPoints(mColourTrack, kCurveSamples, Vector4{1, 1, 1, 1}, Vector4{1, 1, 1, 1}, 0, 1);
    InitCurveFromPoints(mFlickerCurve, kCurveSamples, 0.0f, 0.0f, 0, 1);
}

static f32 ReadAngle(Stream &stream, u32 version)
{
    return ReadStreamF32(stream) * (version < kFirstVersionInRadians ? kDegree : 1);
}

/// Textures are found by the hashes of their names.
static void SkipTextureName(Stream &stream)
{
    ReadStreamString(stream, nullptr, 0);
}

static void ReadRotation(LightDefinition::Rotation &rotation, Stream &stream, u32 version)
{
    if (version < kFirstVersionInRadians)
    {
        for (u32 axis = 0; axis < 3; ++axis)
        {
            rotation.mOscillates[axis] = ReadStreamU32(stream) != 0;
            rotation.mRates[axis] = ReadAngle(stream, version);
            rotation.mAmplitudes[axis] = ReadAngle(stream, version);
        }
        return;
    }
    const u32 mask = ReadStreamU32(stream);
    for (u32 axis = 0; axis < 3; ++axis)
    {
        rotation.mOscillates[axis] = (mask >> axis & 1) != 0;
    }
    rotation.mRates = ReadVector3(stream);
    rotation.mAmplitudes = ReadVector3(stream);
}

static void ReadShape(LightDefinition::Shape &shape, Stream &stream, u32 version)
{
    shape.mRadius = ReadStreamF32(stream);
    if (version >= 8)
    {
        shape.mInnerLimit = ReadAngle(stream, version);
        shape.mOuterLimit = ReadAngle(stream, version);
    }
    if (version >= 9)
    {
        SkipTextureName(stream);
        shape.mCubeTextures[0] = ReadStreamU32(stream);
    }
    if (version >= 10)
    {
        SkipTextureName(stream);
        shape.mCubeTextures[1] = ReadStreamU32(stream);
        shape.mCubeLerpDistance = ReadStreamF32(stream);
    }
    if (version >= 3)
    {
        shape.mClipBox = ReadBounds(stream);
    }
    shape.mClipRotation = ReadQuaternion(stream);
}

static void ReadProjection(LightDefinition::Projection &projection, Stream &stream, u32 version)
{
    projection.mTexture = ReadStreamU32(stream);
    projection.mDetailTexture = ReadStreamU32(stream);
    projection.mDetailScale.x = ReadStreamF32(stream);
    projection.mDetailScale.y = version >= 13 ? ReadStreamF32(stream) : projection.mDetailScale.x;
    projection.mNear = ReadStreamF32(stream);
    projection.mFar = ReadStreamF32(stream);
    SkipStreamBytes(stream, version <= 16 ? 4 : 0);
    projection.mFieldOfView = ReadAngle(stream, version);
    projection.mInnerAngle = ReadAngle(stream, version);
    projection.mFixedHalfSize = ReadStreamF32(stream);
    projection.mAspect = ReadStreamF32(stream);
}

static void ReadLinksAndCorona(LightDefinition &light, Stream &stream, u32 version)
{
    light.mTarget = ReadStreamU32(stream);
    light.mTargetOffset = ReadVector3(stream);
    light.mTargetBone = ReadStreamU32(stream);
    if (version >= 7)
    {
        light.mLightShaft = ReadStreamU32(stream);
    }
    SkipStreamBytes(stream, version <= 13 ? 4 : 0);
    light.mCorona.mSize = ReadStreamF32(stream);
    light.mCorona.mTexture = ReadStreamU32(stream);
    light.mCorona.mOffset = version >= 6 ? ReadStreamF32(stream) : 0;
}

static void ReadColour(LightDefinition &light, Stream &stream)
{
    light.mFalloffStart = ReadStreamF32(stream);
    light.mFalloffPower = ReadStreamF32(stream);
    light.mIntensity = ReadStreamF32(stream);
    light.mColour = ReadVector3(stream);
    light.mPeriod = ReadStreamF32(stream);
    light.mPhaseOffset = ReadStreamF32(stream);
    light.mBlink.mOffTime = ReadVector2(stream);
    light.mBlink.mOnTime = ReadVector2(stream);
}

/// Reads everything that the first version lacks.
static void ReadSettings(LightDefinition &light, Stream &stream, u32 version)
{
    light.mKind = static_cast<LightKind>(ReadStreamU32(stream));
    light.mFlags = ReadStreamU32(stream);
    light.mPosition = ReadVector3(stream);
    light.mOrientation = ReadMatrix3x3(stream);
    light.mFadeStart = ReadStreamF32(stream);
    light.mFadeLength = ReadStreamF32(stream);
    ReadRotation(light.mRotation, stream, version);
    light.mRotationPhase = ReadStreamF32(stream);
    ReadShape(light.mShape, stream, version);
    ReadProjection(light.mProjection, stream, version);
    ReadLinksAndCorona(light, stream, version);
    ReadColour(light, stream);
    light.mProjection.mDetailScrollRate = version >= 4 ? ReadVector2(stream) : Vector2();
    light.mProjection.mDetailScrollAmplitude = version >= 4 ? ReadVector2(stream) : Vector2();
    SkipStreamBytes(stream, version >= 5 && version <= 16 ? 24 : 0);
    for (u32 name = 0; name < 3; ++name)
    {
        SkipTextureName(stream);
    }
}

static void ReadShadow(LightShadow &shadow, Stream &stream, u32 version)
{
    const u32 shadowVersion = ReadStreamU32(stream);
    shadow.mFlags = ReadStreamU32(stream) & (version < 14 ? u32(LightShadow::AnyCasters) : ~0u);
    shadow.mStrength = ReadStreamF32(stream);
    shadow.mCasterOffset = ReadStreamF32(stream);
    shadow.mParam1 = shadowVersion != 0 ? ReadStreamF32(stream) : 1;
}

void ReadLightDefinition(LightDefinition &light, Stream &stream, u32 version)
{
    if (version == 0 || version > kLightRecordVersion)
    {
        return;
    }
    if (version >= 2)
    {
        ReadSettings(light, stream, version);
    }
    ReadCurve(light.mColourTrack, stream);
    ReadCurve(light.mFlickerCurve, stream);
    ReadShadow(light.mShadow, stream, version);
}

static void WriteRotation(const LightDefinition::Rotation &rotation, Stream &stream)
{
    WriteStreamU32(stream, rotation.mOscillates[0] | rotation.mOscillates[1] << 1 | rotation.mOscillates[2] << 2);
    WriteStreamVector3(stream, rotation.mRates);
    WriteStreamVector3(stream, rotation.mAmplitudes);
}

static void WriteShape(const LightDefinition::Shape &shape, Stream &stream)
{
    WriteStreamF32(stream, shape.mRadius);
    WriteStreamF32(stream, shape.mInnerLimit);
    WriteStreamF32(stream, shape.mOuterLimit);
    for (const NameHash texture : shape.mCubeTextures)
    {
        WriteStreamString(stream, nullptr);
        WriteStreamU32(stream, texture);
    }
    WriteStreamF32(stream, shape.mCubeLerpDistance);
    WriteBounds(stream, shape.mClipBox);
    WriteQuaternion(stream, shape.mClipRotation);
}

static void WriteProjection(const LightDefinition::Projection &projection, Stream &stream)
{
    WriteStreamU32(stream, projection.mTexture);
    WriteStreamU32(stream, projection.mDetailTexture);
    WriteVector2(stream, projection.mDetailScale);
    WriteStreamF32(stream, projection.mNear);
    WriteStreamF32(stream, projection.mFar);
    WriteStreamF32(stream, projection.mFieldOfView);
    WriteStreamF32(stream, projection.mInnerAngle);
    WriteStreamF32(stream, projection.mFixedHalfSize);
    WriteStreamF32(stream, projection.mAspect);
}

static void WriteLinksAndCorona(const LightDefinition &light, Stream &stream)
{
    WriteStreamU32(stream, light.mTarget);
    WriteStreamVector3(stream, light.mTargetOffset);
    WriteStreamU32(stream, light.mTargetBone);
    WriteStreamU32(stream, light.mLightShaft);
    WriteStreamF32(stream, light.mCorona.mSize);
    WriteStreamU32(stream, light.mCorona.mTexture);
    WriteStreamF32(stream, light.mCorona.mOffset);
}

static void WriteColour(const LightDefinition &light, Stream &stream)
{
    WriteStreamF32(stream, light.mFalloffStart);
    WriteStreamF32(stream, light.mFalloffPower);
    WriteStreamF32(stream, light.mIntensity);
    WriteStreamVector3(stream, light.mColour);
    WriteStreamF32(stream, light.mPeriod);
    WriteStreamF32(stream, light.mPhaseOffset);
    WriteVector2(stream, light.mBlink.mOffTime);
    WriteVector2(stream, light.mBlink.mOnTime);
}

static void WriteShadow(const LightShadow &shadow, Stream &stream)
{
    WriteStreamU32(stream, kShadowVersion);
    WriteStreamU32(stream, shadow.mFlags);
    WriteStreamF32(stream, shadow.mStrength);
    WriteStreamF32(stream, shadow.mCasterOffset);
    WriteStreamF32(stream, shadow.mParam1);
}

void WriteLightDefinition(const LightDefinition &light, Stream &stream)
{
    WriteStreamU32(stream, static_cast<u32>(light.mKind));
    WriteStreamU32(stream, light.mFlags);
    WriteStreamVector3(stream, light.mPosition);
    WriteMatrix3x3(stream, light.mOrientation);
    WriteStreamF32(stream, light.mFadeStart);
    WriteStreamF32(stream, light.mFadeLength);
    WriteRotation(light.mRotation, stream);
    WriteStreamF32(stream, light.mRotationPhase);
    WriteShape(light.mShape, stream);
    WriteProjection(light.mProjection, stream);
    WriteLinksAndCorona(light, stream);
    WriteColour(light, stream);
    WriteVector2(stream, light.mProjection.mDetailScrollRate);
    WriteVector2(stream, light.mProjection.mDetailScrollAmplitude);
    for (u32 name = 0; name < 3; ++name)
    {
        WriteStreamString(stream, nullptr);
    }
    WriteCurve(light.mColourTrack, stream, true, false);
    WriteCurve(light.mFlickerCurve, stream, true, false);
    WriteShadow(light.mShadow, stream);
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
