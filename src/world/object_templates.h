#pragma once

// The templates of each kind of object. Content is made by filling one and handing it to WriteObjectTemplate:
//
//     ModelTemplate barrel;
//     barrel.mId = HashName("Barrel");
//     barrel.mModel = HashName("barrel");
//     barrel.mFlags |= ModelTemplate::FreeBody;
//     WriteObjectTemplate(barrel, file);

#include "core/containers/dynamic_array.h"
#include "core/maths/bounds.h"
#include "core/maths/curve.h"
#include "core/maths/quaternion.h"
#include "core/maths/spline.h"
#include "effects/data/spawn_shape.h"
#include "physics/collision/volume_shapes.h"
#include "render/lights/render_light.h"
#include "world/object_template.h"

namespace Kovra
{
struct PartRuleDefinition; // rules/part_rules.h

struct ModelTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        FixedBody = 0x10,
        PassesRays = 0x20,
        FreeBody = 0x40,
        Immune = 0x80,
        OwnPart = 0x100,         // counts as a part of its own, not as a piece of its compound
        GlowsInColour = 0x200,   // of its compound's curves, with mScales[1] as its share
        GlowsByStrength = 0x400, // scaled by its compound's curves
        GlowsWhileShown = 0x800, // as set by mScales; else as its materials do
        StartsAnywhere = 0x1000, // at a random position of its clip
        Transition = 0x2000,
        DelayInverted = 0x4000,
        BlocksWays = 0x10000,
        SavesClipPosition = 0x20000,
        WantsPhysicsBlock = 0x40000,
        WaitsForPhysicsBlock = 0x80000,
        AsksForBlockFirst = 0x400000,
        ClipFreesBody = 0x800000,
        RealTimeSpeed = 0x1000000, // the clip ignores slow motion
        AdvancesLatePose = 0x4000000,
        CollectsWays = 0x8000000,
        HasSpeed = 0x10000000,
    };
    enum DrawFlag : u32
    {
        OtherSwitch = 0x20000000, // only stored
        NoShadow = 0x40000000,
    };
    enum PlayerFlag : u32
    {
        FollowsRoot = 0x1000000, // the body goes where the clip has the root
    };

    ModelTemplate() { mType = WorldObjectType::Model; }

    void TransferFields(RecordFields &fields) const override;
    bool BlocksWaypoints() const override { return mFlags & BlocksWays; }
    bool BlocksWaypointsDirectly() const override { return mFlags & BlocksWays; }
    bool CollectsWaypointLinks() const override { return mFlags & CollectsWays; }

    /// Returns true if its objects have their own value, which is saved and sent.
    bool KeepsValue() const;
    /// Returns true if the model takes over the movement of the one that it replaces.
    bool ContinuesSeries() const
    {
        return mSeries != 0 && (mTransitionSwitches[0] || mTransitionSwitches[1] || (mFlags & Transition) != 0);
    }

    NameHash mModel = 0;
    NameHash mClip = 0;
    NameHash mSeries = 0;  // any name, shared by the models of states that continue each other's movement
    u32 mPlayerFlags = 13; // of the clip's player
    u32 mDrawFlags = OtherSwitch | NoShadow;
    u32 mFlags = 0x8000;
    i32 mLinks[2] = {-1, -1};
    bool mTransitionSwitches[2] = {true, false}; // the clip starts after the transition, or plays during it
    f32 mScales[2] = {1, 1};                     // of its glow: the strength, and the colour's share in it
    f32 mPoseDelay = 0;                          // seconds
    f32 mSpeed = 1;                              // of the clip

    // Used by the game.
    bool mPassesSight = false; // the AI sees through it
    u32 mGameValue = 0;
    bool mGameSwitch = false;
    f32 mGameScale = 0;
};

struct SoundTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        StartsHidden = 1,
        Enabled = 2,
        AudibleWhileHidden = 4,
        Restarts = 8, // instead of falling silent
    };

    SoundTemplate() { mType = WorldObjectType::Sound; }
    void TransferFields(RecordFields &fields) const override;

    NameHash mEvent = 0;
    u32 mFlags = 0;
};

struct CompoundTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        IsRulePart = 1,
        RegistersMembers = 2,
    };
    /// Sets one of a member's words while the compound is in the state.
    struct Mapping
    {
        u32 mMember = 0; // id of the member's template
        u32 mPosition = 0;
        NameHash mState = kStateOn;
    };
    /// From this percentage of the value down to the next threshold, another state replaces the state.
    struct Threshold
    {
        NameHash mState = 0;
        f32 mPercent = 0;
    };
    struct State
    {
        NameHash mName = 0;
        DynamicArray<Mapping> mMappings;
        DynamicArray<Threshold> mThresholds;
    };
    static constexpr u32 kNoIndex = ~0u;

    CompoundTemplate() { mType = WorldObjectType::Compound; }
    ~CompoundTemplate() override;
    void TransferFields(RecordFields &fields) const override;
    u32 GetSwitchCount() const override { return mSwitchCount; }

    /// Returns null if there is none.
    const State *FindState(NameHash name) const;
    /// Returns the state that replaces this one at a value, in percent. Off if the template doesn't know it.
    NameHash ResolveState(NameHash state, f32 percent) const;
    /// Resolves each word.
    StateWords ResolveWords(const StateWords &words, f32 percent) const;
    /// Returns the words of a member for resolved states.
    StateWords GetMemberWords(const StateWords &resolved, u32 member) const;
    /// Returns true if any of the words resolves to another state at one value than at the other.
    bool StateChangesWithValue(const StateWords &words, f32 fromPercent, f32 toPercent) const;
    bool HasTrigger(u32 id) const;
    /// Returns the index of the member with the health of the whole, or kNoIndex if there is none.
    u32 GetValueMember() const;

    u32 mFlags = 0;
    DynamicArray<u32> mMembers; // ids of their templates
    DynamicArray<PartRuleDefinition *> mRules;
    DynamicArray<u32> mTriggers; // templates whose events run the rules
    DynamicArray<State> mStates;
    u32 mSwitchCount = 1;

private:
    void TransferRules(RecordFields &fields) const;
};

/// Stands for another template's object, and attaches it to a model.
struct AliasTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        HasOffset = 1,
        FollowsMainMember = 2, // instead of a locator
        AtRoot = 4,            // where the main member's root bone was, not the member itself
    };

    AliasTemplate() { mType = WorldObjectType::Alias; }
    void TransferFields(RecordFields &fields) const override;
    u32 GetSwitchCount() const override;

    u32 mTarget = 0; // id of its template
    NameHash mLocator = 0;
    Vector3 mOffset;
    Quaternion mRotation;
    u32 mFlags = HasOffset;
};

/// Returns null if an alias leads nowhere, or in a circle.
const ObjectTemplate *ResolveAlias(const ObjectTemplate *objectTemplate);
/// Returns the type of an alias's target; an alias of an alias is an alias. None if the target doesn't exist.
WorldObjectType ResolveAliasType(const ObjectTemplate &objectTemplate);

struct EffectObjectTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        StartsHidden = 1,
        HidesWithObject = 4,
    };
    static constexpr u32 kHasPath = 0x10;

    EffectObjectTemplate() { mType = WorldObjectType::Effect; }
    void TransferFields(RecordFields &fields) const override;

    NameHash mEffect = 0;
    Vector3 mVectors[2];
    SpawnShape mShape;   // Point: the shape in the effect's data
    f32 mLeastDelay = 0; // seconds until it repeats
    f32 mMostDelay = 0;  // 0: plays once
    u32 mEffectFlags = 0;
    Spline mPath; // with kHasPath
    u32 mFlags = 0;
    f32 mStartDelay = 0;
};

/// A glow around a light.
struct CoronaTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        FacesForward = 1,
        StaysFarAway = 2,
        SwitchesWithObject = 4,
        Modulated = 0x18,
        StaysNear = 0x20,
    };

    CoronaTemplate() { mType = WorldObjectType::Corona; }
    void TransferFields(RecordFields &fields) const override;

    NameHash mTexture = 0;
    f32 mSize = 1;   // half of its width, in metres
    f32 mOffset = 2; // x size: distance in front of its lamp
    Vector4 mColour{1, 1, 1, 1};
    u32 mFlags = 6;
};

struct LightShaftTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        SwitchesWithObject = 4,
        Modulated = 0x18,
    };
    struct Channel
    {
        f32 mValues[2] = {}; // radius, distance along the axis
        Vector4 mColour;
        u32 mTexture = 0;
        f32 mScale = 1;
        f32 mScrollRate = 0;
    };

    LightShaftTemplate();
    void TransferFields(RecordFields &fields) const override;

    Channel mChannels[2];
    f32 mFadeStart = 150;
    f32 mFadeLength = 10;
    f32 mNearFadeStart = 0;
    f32 mNearFadeLength = 10;
    f32 mGlowFacing = 0.6f;
    NameHash mGlow = 0;
    f32 mGlowSize = 1;
    f32 mGlowScale = 2;
    Vector4 mColour{1, 1, 1, 1};
    u32 mFlags = 6;
};

/// A light that projects a picture, or a spot.
struct ProjectorTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        Spot = 0x2,
        FixedSize = 0x100,
        SwitchesWithObject = 0x800,
        ModulatesColour = 0x1000,
        ModulatesSize = 0x2000,
        ModulatesStrength = 0x4000,
        Modulated = 0x7000,
    };

    ProjectorTemplate() { mType = WorldObjectType::Projector; }
    void TransferFields(RecordFields &fields) const override;

    NameHash mTexture = 0;
    NameHash mDetailTexture = 0;
    f32 mFieldOfView = kPi / 4;
    f32 mNear = 1;
    f32 mFar = 20;
    Vector3 mColour{1, 1, 1};
    f32 mFixedHalfSize = 1;
    f32 mInnerAngle = kPi / 8;
    f32 mFalloffStart = 0;
    f32 mFalloffPower = 1;
    Vector2 mDetailScrollRate;
    Vector2 mDetailScrollAmplitude;
    Vector2 mDetailScale{4, 4};
    f32 mAspect = 1;
    u32 mFlags = 0;
    f32 mFadeStart = 150;
    f32 mFadeLength = 10;
    LightShadow mShadow;
};

/// A lamp.
struct LightTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        ClipBox = 0x2,
        LimitCone = 0x4,
        SwitchesWithObject = 0x8,
        ModulatesColour = 0x10,
        ModulatesSize = 0x20,
        ModulatesStrength = 0x40,
        Modulated = 0x70,
    };

    LightTemplate() { mType = WorldObjectType::Light; }
    void TransferFields(RecordFields &fields) const override;

    Vector3 mColour{1, 1, 1};
    f32 mRadius = 10;
    Bounds mClipBox; // about the light
    Quaternion mClipRotation;
    f32 mInnerLimit = kPi;
    f32 mOuterLimit = kPi * 200 / 180;
    NameHash mCubeTextures[2] = {};
    f32 mCubeLerpDistance = 5;
    f32 mFalloffStart = 0; // the part of the radius that has full strength
    f32 mFalloffPower = 1;
    u32 mFlags = SwitchesWithObject;
    f32 mFadeStart = 150;
    f32 mFadeLength = 10;
    LightShadow mShadow;
};

/// Switches its compound on and off.
struct ToggleTemplate : ObjectTemplate
{
    ToggleTemplate() { mType = WorldObjectType::Toggle; }
    void TransferFields(RecordFields &fields) const override;

    // Minimum and maximum, in seconds.
    Vector2 mOffTime{1, 1};
    Vector2 mOnTime{1, 1};
};

/// Lets the lights of its compound change and flicker.
struct ColourCurveTemplate : ObjectTemplate
{
    enum Mode : u32
    {
        Flickers = 1,
        ChangesColour = 2,
        ChangesAlpha = 4,
        Loops = 8,
    };

    ColourCurveTemplate() { mType = WorldObjectType::ColourCurve; }
    void TransferFields(RecordFields &fields) const override;

    u32 mMode = Loops;
    f32 mPeriod = 10; // seconds
    Vector4Track mColour;
    FloatCurve mFlicker;
};

/// Health of a compound.
struct ValueTemplate : ObjectTemplate
{
    ValueTemplate() { mType = WorldObjectType::Value; }
    void TransferFields(RecordFields &fields) const override;

    // The blueprint's values take precedence over mValue and mMost.
    f32 GetStartValue() const;
    f32 GetMostValue() const;
    /// Below 1: a part that breaks also damages its nearest neighbour.
    f32 GetSpread() const;
    /// Returns 0 to 100.
    f32 GetPercent(f32 value) const;

    f32 mValue = 100;
    f32 mMost = 100;
    f32 mScale = 1;
};

struct MarkerTemplate : ObjectTemplate
{
    MarkerTemplate() { mType = WorldObjectType::Marker; }
    void TransferFields(RecordFields &fields) const override;

    f32 mValues[6] = {1, 0.5f, 1, 0x1.062400p-10f, 0x1.47ae00p-7f, 1};
};

struct CategoryMarkerTemplate : ObjectTemplate
{
    CategoryMarkerTemplate() { mType = WorldObjectType::CategoryMarker; }
    void TransferFields(RecordFields &fields) const override;
    NameHash GetBlueprintCategory() const override { return mCategory; }

    NameHash mCategory = 0;
};

/// Triggers the blast that its blueprint names.
struct MessagePulseTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        StartsHidden = 1,
        HitsOthers = 2,
        HitsOwner = 4,
    };

    MessagePulseTemplate() { mType = WorldObjectType::MessagePulse; }
    void TransferFields(RecordFields &fields) const override;

    u32 mFlags = 0;
    f32 mFirstDelay = 0;
    f32 mInterval = 0; // 0: once
};

/// Pushes what is in a volume.
struct VolumePulseTemplate : ObjectTemplate
{
    enum Flag : u32
    {
        StartsHidden = 1,
        PushesOthers = 2,
        PushesOwner = 4,
    };

    VolumePulseTemplate() { mType = WorldObjectType::VolumePulse; }
    void TransferFields(RecordFields &fields) const override;

    u32 mFlags = 0;
    f32 mFirstDelay = 0;
    f32 mInterval = 0.1f;
    f32 mRadius = 5; // without shapes
    VolumeShapeSet mShapes;
};

/// Same layout as in data files.
struct ConstraintSettings
{
    f32 mStrength = 0;
    f32 mBreakSpeed = 20;
    f32 mSlack = 0.001f;
    f32 mLimits[3] = {kPi, kPi, kPi};
    u32 mOptions = 0;
};

struct OneBodyConstraintTemplate : ObjectTemplate
{
    OneBodyConstraintTemplate() { mType = WorldObjectType::OneBodyConstraint; }
    void TransferFields(RecordFields &fields) const override;

    u32 mBodies[2] = {}; // ids of members' templates; the second only with two bodies
    ConstraintSettings mSettings;
};

struct TwoBodyConstraintTemplate : OneBodyConstraintTemplate
{
    TwoBodyConstraintTemplate() { mType = WorldObjectType::TwoBodyConstraint; }
};

struct ShapeVolumeTemplate : ObjectTemplate
{
    static constexpr u32 kBlocksWays = 2;

    ShapeVolumeTemplate() { mType = WorldObjectType::ShapeVolume; }
    void TransferFields(RecordFields &fields) const override;
    bool BlocksWaypoints() const override { return mFlags & kBlocksWays; }
    bool BlocksWaypointsDirectly() const override { return mFlags & kBlocksWays; }

    u32 mFlags = 0;
    VolumeShapeSet mShapes;
};
}
