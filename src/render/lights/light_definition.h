#pragma once

// Settings of a light in a level. The entity that has them: entity/classes/effects/dynamic_light.h.
//
// A white surface that faces a light at full strength shows colour x intensity. Angles are full ones, in radians.

#include "core/maths/curve.h"
#include "render/lights/render_light.h"

namespace Kovra
{
/// Data files hold these numbers. Lights with a direction shine along their forward axis.
enum class LightKind : u32
{
    Point,
    Projector, // projects a picture
    Spot,
    OrientedPoint, // a point light whose rays count as parallel on translucent things
    Global,        // the sun
};

struct LightDefinition
{
    enum Flags : u32
    {
        Rotates = 0x2,
        FixedSize = 0x4, // a projector with parallel rays
        Cyclic = 0x8,    // the curves repeat; else Trigger runs through them once, and Untrigger back
        ColourCurve = 0x10,
        ScaleCurve = 0x20, // the track's fourth value scales the radius or the field of view
        Flickers = 0x40,
        Blinks = 0x80,
        HasCorona = 0x200,
        FarCorona = 0x400, // seen from any distance
        ClipBox = 0x800,
        LimitCone = 0x4000,
        ClipBoxInWorld = 0x10000, // else it is in the light's own space

        Animated = ColourCurve | ScaleCurve | Flickers | Blinks,
    };

    /// Turns about the light's own axes, as pitch, yaw and roll.
    struct Rotation
    {
        bool mOscillates[3] = {};
        Vector3 mRates = {kPi / 18, kPi / 18, kPi / 18}; // radians a second
        Vector3 mAmplitudes = {kPi / 18, kPi / 18, kPi / 18};
    };

    /// For point lights, except for the clip box, which all lamps may have.
    struct Shape
    {
        f32 mRadius = 10;
        Bounds mClipBox = {{0, 0}, {0, 0}, {0, 0}};
        Quaternion mClipRotation; // about the box's centre
        f32 mInnerLimit = kPi;
        f32 mOuterLimit = kPi * 200 / 180;
        NameHash mCubeTextures[2] = {}; // HashNameNoExtension; the first fades into the second with the distance
        f32 mCubeLerpDistance = 5;
    };

    /// For projectors and spots.
    struct Projection
    {
        NameHash mTexture = 0;
        NameHash mDetailTexture = 0;
        Vector2 mDetailScale = {4, 4};
        f32 mNear = 0;
        f32 mFar = 15;
        f32 mFieldOfView = kPi / 4;
        f32 mInnerAngle = kPi / 8; // of a spot: full strength within
        f32 mFixedHalfSize = 1;
        f32 mAspect = 1;
        Vector2 mDetailScrollRate;
        Vector2 mDetailScrollAmplitude;
    };

    /// Minimum and maximum, in seconds.
    struct Blink
    {
        Vector2 mOffTime = {1, 1};
        Vector2 mOnTime = {1, 1};
    };

    /// The glow at the light's position.
    struct Corona
    {
        f32 mSize = 1;    // half of its width, in metres
        u32 mTexture = 0; // HashNameNoExtension
        f32 mOffset = 0;  // x size: distance in front of the light
    };

    LightDefinition();

    LightKind mKind = LightKind::Point;
    u32 mFlags = 0x1100 | Cyclic;
    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mFadeStart = 100; // metres from the camera, where it begins to fade out
    f32 mFadeLength = 10;
    Rotation mRotation;
    f32 mRotationPhase = 0; // seconds
    Shape mShape;
    Projection mProjection;

    f32 mFalloffStart = 0; // the part of the range that has full strength
    f32 mFalloffPower = 1;
    f32 mIntensity = 1;
    Vector3 mColour = {1, 1, 1}; // linear; 0 to 1, as it is sent to other machines
    f32 mPeriod = 10;            // seconds that the curves take
    f32 mPhaseOffset = 0;        // seconds
    Vector4Track mColourTrack;
    FloatCurve mFlickerCurve; // how much of the light a frame may lose at random, 0 to 1
    Blink mBlink;

    EntityId mTarget = kNoEntity; // that carries the light
    Vector3 mTargetOffset;
    NameHash mTargetBone = 0;
    EntityId mLightShaft = kNoEntity;
    LightShadow mShadow;
    Corona mCorona;
};

inline constexpr u32 kLightRecordVersion = 17;

/// `version`: of the enclosing record. Transfers nothing for 0 and for those above kLightRecordVersion.
void TransferLight(RecordFields &fields, const LightDefinition &light, u32 version);
void ReadLightDefinition(LightDefinition &light, Stream &stream, u32 version);
void WriteLightDefinition(const LightDefinition &light, Stream &stream);
// For other machines: half as many bytes, with positions rounded to a 64th of a metre.
void ReadLightCreationRecord(LightDefinition &light, Stream &stream);
void WriteLightCreationRecord(const LightDefinition &light, Stream &stream);

/// Parts of a definition that can be copied alone. Each includes its flags.
enum LightGroups : u32
{
    kLightShapeGroup = 1,
    kLightPlaceGroup = 2,
    kLightStrengthGroup = 4,
    kLightRotationGroup = 8,
    kLightColourGroup = 16,
    kLightShadowGroup = 32,
    kLightCoronaGroup = 64,
    kAllLightGroups = 127,
};

/// Always copies the rotation's phase, and clears flags that belong to no group.
void CopyLightSettings(LightDefinition &to, const LightDefinition &from, u32 groups);
}
