// The stored forms of templates. Each kind writes its newest one and reads all. The header stands behind the fields in
// most kinds, and before them in the later ones.

#include "world/object_templates.h"

#include "core/streams/record_fields.h"
#include "resources/blueprints/blueprints.h"
#include "world/rules/part_rules.h"

#include <algorithm>

namespace Kovra
{
// Models

static constexpr u32 kFirstGameVersion = 1000;
static constexpr u32 kNewestGameVersion = 1003;

bool ModelTemplate::KeepsValue() const
{
    return mFlags & SavesClipPosition ||
           ((mFlags & (ClipFreesBody | FreeBody | FixedBody)) == (ClipFreesBody | FreeBody) && mClip);
}

/// Converts the flags of the first versions.
static u32 ConvertPlayerFlags(u32 stored, bool (&transitionSwitches)[2])
{
    if (stored & 0x82)
    {
        transitionSwitches[0] = stored & 2;
        transitionSwitches[1] = !(stored & 2);
    }
    return (stored & 1 ? 0x1000D : 13) | (stored & 4 ? 0x20000 : 0) | (stored & 0x200 ? 0x1C00000 : 0);
}

void ModelTemplate::TransferFields(RecordFields &fields) const
{
    const bool isOfGame = !fields.IsReading() || fields.GetStream().PeekWord() >= kFirstGameVersion;
    const u32 gameVersion = isOfGame ? fields.Version(kNewestGameVersion) : 0;
    const u32 version = fields.Version(6);
    fields(mModel, mClip, mPlayerFlags, mDrawFlags, mFlags);
    if (version < 4)
    {
        fields.Set(mPlayerFlags, ConvertPlayerFlags(mPlayerFlags, fields.Edit(mTransitionSwitches)));
    }
    fields.If(version >= 4, mTransitionSwitches[0], mTransitionSwitches[1]);
    fields.If(version >= 1, mScales);
    fields.If(version >= 2, mSeries);
    fields.If(version >= 3, mLinks);
    fields.If(version >= 5, mPoseDelay);
    fields.If(version >= 6, mSpeed);
    TransferHeader(fields);
    fields.If(isOfGame, mPassesSight);
    fields.If(gameVersion >= 1001, mGameValue);
    fields.If(gameVersion >= 1002, mGameSwitch);
    fields.If(gameVersion >= 1003, mGameScale);
}

// Sounds

void SoundTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(1);
    fields(mEvent);
    fields.If(version >= 1, mFlags);
    TransferHeader(fields);
}

// Compounds

CompoundTemplate::~CompoundTemplate()
{
    for (PartRuleDefinition *rule : mRules)
    {
        delete rule;
    }
}

void CompoundTemplate::TransferRules(RecordFields &fields) const
{
    fields.Expect(1);
    fields.List(mRules,
                [&](PartRuleDefinition *const &rule)
                {
                    if (fields.IsReading())
                    {
                        fields.Edit(rule) = new PartRuleDefinition;
                    }
                    fields(*rule);
                });
}

static void TransferFields(RecordFields &fields, const CompoundTemplate::State &state)
{
    const u32 version = fields.Version(2);
    fields(state.mName);
    fields.List(state.mMappings,
                [&](const CompoundTemplate::Mapping &mapping)
                {
                    fields(mapping.mMember, mapping.mPosition);
                    fields.If(version >= 2, mapping.mState);
                });
    if (version >= 1)
    {
        fields.List(state.mThresholds,
                    [&](const CompoundTemplate::Threshold &threshold)
                    { fields(threshold.mState, threshold.mPercent); });
    }
}

void CompoundTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(4);
    fields.If(version >= 4, mFlags);
    if (version < 2)
    {
        fields(mMembers);
    }
    else
    {
        fields.Expect(1);
        fields(mMembers);
        TransferRules(fields);
    }
    if (version >= 3)
    {
        fields.Expect(1);
        fields(mTriggers);
    }
    if (version >= 1)
    {
        const u32 form = fields.Version(1);
        const u32 count = fields.Count(mStates.GetCount());
        fields.If(form >= 1, mSwitchCount);
        fields.Elements(count, mStates);
    }
    TransferHeader(fields);
}

const CompoundTemplate::State *CompoundTemplate::FindState(NameHash name) const
{
    const State *state =
        std::find_if(mStates.begin(), mStates.end(), [name](const State &other) { return other.mName == name; });
    return state != mStates.end() ? state : nullptr;
}

NameHash CompoundTemplate::ResolveState(NameHash name, f32 percent) const
{
    const State *state = name != 0 && name != kStateOff ? FindState(name) : nullptr;
    if (!state)
    {
        return name == kStateOn ? kStateOn : kStateOff;
    }
    for (const Threshold &threshold : state->mThresholds)
    {
        if (percent < 100 && threshold.mPercent >= percent)
        {
            return threshold.mState;
        }
    }
    return name;
}

StateWords CompoundTemplate::ResolveWords(const StateWords &words, f32 percent) const
{
    StateWords resolved = words;
    for (u32 i = 0; i < words.mCount; ++i)
    {
        resolved.mWords[i] = ResolveState(words.mWords[i], percent);
    }
    return resolved;
}

StateWords CompoundTemplate::GetMemberWords(const StateWords &resolved, u32 member) const
{
    const ObjectTemplate *memberTemplate = FindTypedRecordById(mMembers[member]);
    StateWords words;
    words.mCount = memberTemplate ? std::clamp(memberTemplate->GetSwitchCount(), 1u, StateWords::kMost) : 1;
    std::fill_n(words.mWords, words.mCount, kStateOff);
    for (u32 i = 0; memberTemplate && i < resolved.mCount; ++i)
    {
        if (resolved.mWords[i] == kStateOn)
        {
            std::fill_n(words.mWords, words.mCount, kStateOn);
            continue;
        }
        const State *state = FindState(resolved.mWords[i]);
        for (const Mapping &mapping : state
                                          ? Span<const Mapping>(state->mMappings.GetData(), state->mMappings.GetCount())
                                          : Span<const Mapping>())
        {
            if (mapping.mMember == mMembers[member] && mapping.mPosition < words.mCount &&
                words.mWords[mapping.mPosition] != kStateOn)
            {
                words.mWords[mapping.mPosition] = mapping.mState;
            }
        }
    }
    return words;
}

bool CompoundTemplate::StateChangesWithValue(const StateWords &words, f32 fromPercent, f32 toPercent) const
{
    return !(ResolveWords(words, fromPercent) == ResolveWords(words, toPercent));
}

bool CompoundTemplate::HasTrigger(u32 id) const
{
    return std::find(mTriggers.begin(), mTriggers.end(), id) != mTriggers.end();
}

u32 CompoundTemplate::GetValueMember() const
{
    for (u32 i = 0; i < mMembers.GetCount(); ++i)
    {
        const ObjectTemplate *member = FindTypedRecordById(mMembers[i]);
        if (member && ResolveAliasType(*member) == WorldObjectType::Value)
        {
            return i;
        }
    }
    return kNoIndex;
}

// Aliases

void AliasTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(4);
    fields(mTarget, mOffset, mRotation);
    fields.If(version >= 1, mLocator);
    if (version < 4)
    {
        bool followsMainMember = false, isAtRoot = false;
        fields.If(version >= 2, followsMainMember);
        fields.If(version >= 3, isAtRoot);
        if (version >= 2)
        {
            AlignStreamRead(fields.GetStream());
        }
        fields.Set(mFlags, (followsMainMember ? u32(FollowsMainMember) : 0) | (isAtRoot ? u32(AtRoot) : 0));
    }
    fields.If(version >= 4, mFlags);
    const Quaternion &q = mRotation;
    const bool hasOffset = !(mOffset == Vector3()) || q.x != 0 || q.y != 0 || q.z != 0 || q.w != 1;
    fields.Set(mFlags, hasOffset ? mFlags | HasOffset : mFlags & ~HasOffset);
    TransferHeader(fields);
}

u32 AliasTemplate::GetSwitchCount() const
{
    const ObjectTemplate *target = ResolveAlias(this);
    return target && target->mType == WorldObjectType::Compound ? target->GetSwitchCount() : 1;
}

// Effects

void EffectObjectTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(2);
    fields.Version(1); // of the settings that effects in levels have too
    Vector3 place;     // counts only for those
    u32 rotation = PackQuaternion32({});
    fields(mEffect, place, rotation, mVectors);
    fields(mShape);
    if (mShape.mKind > SpawnShape::Kind::EllipticTorus)
    {
        return fields.Fail("unknown place of emission");
    }
    fields(mLeastDelay, mMostDelay, mEffectFlags);
    if (mEffectFlags & kHasPath)
    {
        fields.With(ReadSpline, WriteSpline, mPath);
    }
    fields.If(version >= 1, mFlags);
    fields.If(version >= 2, mStartDelay);
    TransferHeader(fields);
}

// Lights

void CoronaTemplate::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    fields.Version(0);
    fields(mTexture, mSize, mOffset, mColour, mFlags);
    TransferHeader(fields);
}

LightShaftTemplate::LightShaftTemplate()
{
    mType = WorldObjectType::LightShaft;
    mChannels[0].mColour = {1, 1, 1, 1};
    mChannels[1] = {.mValues = {2.5f, 10}, .mColour = {0, 0, 0, 1}};
}

void LightShaftTemplate::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    const u32 version = fields.Version(1);
    for (const Channel &channel : mChannels)
    {
        fields(channel.mValues, channel.mColour, channel.mTexture, channel.mScale, channel.mScrollRate);
    }
    fields(mFadeStart, mFadeLength);
    fields.If(version >= 1, mNearFadeStart, mNearFadeLength);
    fields(mGlowFacing);
    fields.Version(0);
    fields(mGlow, mGlowSize, mGlowScale, mColour, mFlags);
    TransferHeader(fields);
}

static void TransferFields(RecordFields &fields, const LightShadow &shadow)
{
    const u32 version = fields.Value(1u);
    fields(shadow.mFlags, shadow.mStrength, shadow.mCasterOffset);
    fields.If(version >= 1, shadow.mParam1);
}

/// Converts the flags of older versions, whose low byte had another meaning.
static u32 ConvertProjectorFlags(u32 stored)
{
    const u32 low = stored & 0xFF;
    return low > 6 ? 0 : low == ProjectorTemplate::Spot ? stored : stored & ~0xFFu;
}

void ProjectorTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(1);
    const u32 block = fields.Version(3);
    fields(mTexture, mDetailTexture, mFieldOfView, mNear, mFar, mColour, mFixedHalfSize);
    fields(mInnerAngle, mFalloffStart, mFalloffPower, mDetailScrollRate, mDetailScrollAmplitude, mDetailScale.x);
    block < 1 ? fields.Set(mDetailScale.y, mDetailScale.x) : fields(mDetailScale.y);
    fields(mAspect);
    fields.Unused(block < 2 ? 24 : 0);
    fields(mFlags);
    fields.Set(mFlags, block < 3 ? ConvertProjectorFlags(mFlags) : mFlags);
    fields(mFadeStart, mFadeLength);
    fields.If(version >= 1, mShadow);
    TransferHeader(fields);
}

void LightTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(1);
    fields.Version(0);
    fields(mColour, mRadius, mClipBox, mClipRotation, mInnerLimit, mOuterLimit, mCubeTextures, mCubeLerpDistance);
    fields(mFalloffStart, mFalloffPower, mFlags, mFadeStart, mFadeLength);
    fields.If(version >= 1, mShadow);
    TransferHeader(fields);
}

// Timed objects

void ToggleTemplate::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    fields(mOffTime, mOnTime);
    TransferHeader(fields);
}

void ColourCurveTemplate::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    fields.Version(0);
    fields(mMode, mPeriod, mColour, mFlicker);
    TransferHeader(fields);
}

void MessagePulseTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(3);
    NameHash blueprint = 0;
    fields(mFlags);
    fields.If(version < 2, blueprint);
    fields.If(version >= 1, mFirstDelay);
    fields.If(version >= 3, mInterval);
    TransferHeader(fields);
    fields.Set(mBlueprintName, version < 2 ? blueprint : mBlueprintName);
}

void VolumePulseTemplate::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    TransferHeader(fields);
    fields(mFlags, mFirstDelay, mInterval, mRadius);
    fields(mShapes);
}

// Values and markers

void ValueTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(1);
    fields(mValue, mMost);
    fields.If(version >= 1, mScale);
    TransferHeader(fields);
}

// Attributes of a value's blueprint, in place of the template's.
static constexpr NameHash kStartValue = 0x19E0D6A0, kMostValue = 0x00960CC0, kSpread = 0x1B29EF57;

f32 ValueTemplate::GetStartValue() const
{
    return GetBlueprintFloat(FindObjectBlueprint(), kStartValue, mValue);
}

f32 ValueTemplate::GetMostValue() const
{
    return GetBlueprintFloat(FindObjectBlueprint(), kMostValue, mMost);
}

f32 ValueTemplate::GetSpread() const
{
    return GetBlueprintFloat(FindObjectBlueprint(), kSpread, mScale);
}

f32 ValueTemplate::GetPercent(f32 value) const
{
    const f32 most = GetMostValue();
    return most > 0 && value != most ? std::clamp(value * 100 / most, 0.0f, 100.0f) : 100;
}

void MarkerTemplate::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    fields.Version(0);
    fields(mValues);
    TransferHeader(fields);
}

void CategoryMarkerTemplate::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Version(1);
    NameHash blueprint = 0;
    fields(mCategory);
    fields.If(version < 1, blueprint);
    TransferHeader(fields);
    fields.Set(mBlueprintName, version < 1 ? blueprint : mBlueprintName);
}

// Constraints and volumes

void OneBodyConstraintTemplate::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    TransferHeader(fields);
    fields(mBodies[0]);
    fields.If(mType == WorldObjectType::TwoBodyConstraint, mBodies[1]);
    fields.Version(0);
    fields(mSettings.mStrength, mSettings.mBreakSpeed, mSettings.mSlack, mSettings.mLimits, mSettings.mOptions);
}

void ShapeVolumeTemplate::TransferFields(RecordFields &fields) const
{
    fields.Version(0);
    TransferHeader(fields);
    fields(mFlags);
    fields(mShapes);
}
}
