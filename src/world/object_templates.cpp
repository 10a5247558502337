// The stored forms of templates. Each kind writes its newest one and reads all. The header stands behind the fields in
// most kinds, and before them in the later ones.

#include "world/object_templates.h"

#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
#include "resources/blueprints/blueprints.h"
#include "world/rules/part_rules.h"

#include <algorithm>

namespace Kovra
{
/// The stream has failed when it is above `newest`.
static u32 ReadLayout(Stream &stream, u32 newest)
{
    const u32 layout = ReadStreamU32(stream);
    if (layout > newest)
    {
        stream.Fail("a template is of a newer form");
    }
    return layout;
}

// Models

static constexpr u32 kFirstGameLayout = 1000;
static constexpr u32 kNewestGameLayout = 1003;

bool ModelTemplate::KeepsValue() const
{
    return mFlags & SavesClipPosition ||
           ((mFlags & (ClipFreesBody | FreeBody | FixedBody)) == (ClipFreesBody | FreeBody) && mClip);
}

/// Converts the flags of the first layouts.
static u32 ConvertPlayerFlags(u32 stored, bool (&transitionSwitches)[2])
{
    if (stored & 0x82)
    {
        transitionSwitches[0] = stored & 2;
        transitionSwitches[1] = !(stored & 2);
    }
    return (stored & 1 ? 0x1000D : 13) | (stored & 4 ? 0x20000 : 0) | (stored & 0x200 ? 0x1C00000 : 0);
}

void ModelTemplate::LoadModel(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 6);
    mModel = ReadStreamU32(stream);
    mClip = ReadStreamU32(stream);
    const u32 playerFlags = ReadStreamU32(stream);
    mPlayerFlags = layout < 4 ? ConvertPlayerFlags(playerFlags, mTransitionSwitches) : playerFlags;
    mDrawFlags = ReadStreamU32(stream);
    mFlags = ReadStreamU32(stream);
    if (layout >= 4)
    {
        mTransitionSwitches[0] = ReadStreamBool(stream);
        mTransitionSwitches[1] = ReadStreamBool(stream);
    }
    if (layout >= 1)
    {
        mScales[0] = ReadStreamF32(stream);
        mScales[1] = ReadStreamF32(stream);
    }
    mPreviousClip = layout >= 2 ? ReadStreamU32(stream) : 0;
    if (layout >= 3)
    {
        mLinks[0] = ReadStreamI32(stream);
        mLinks[1] = ReadStreamI32(stream);
    }
    mPoseDelay = layout >= 5 ? ReadStreamF32(stream) : 0;
    mSpeed = layout >= 6 ? ReadStreamF32(stream) : 1;
    ReadHeader(stream);
}

void ModelTemplate::Load(Stream &stream)
{
    if (stream.PeekWord() < kFirstGameLayout)
    {
        return LoadModel(stream);
    }
    const u32 layout = ReadLayout(stream, kNewestGameLayout);
    LoadModel(stream);
    mPassesSight = ReadStreamBool(stream);
    mGameValue = layout >= 1001 ? ReadStreamU32(stream) : 0;
    mGameSwitch = layout >= 1002 && ReadStreamBool(stream);
    mGameScale = layout >= 1003 ? ReadStreamF32(stream) : 0;
}

void ModelTemplate::WriteModelFields(Stream &stream) const
{
    WriteStreamU32(stream, 6);
    WriteStreamU32(stream, mModel);
    WriteStreamU32(stream, mClip);
    WriteStreamU32(stream, mPlayerFlags);
    WriteStreamU32(stream, mDrawFlags);
    WriteStreamU32(stream, mFlags);
    WriteStreamBool(stream, mTransitionSwitches[0]);
    WriteStreamBool(stream, mTransitionSwitches[1]);
    WriteStreamF32(stream, mScales[0]);
    WriteStreamF32(stream, mScales[1]);
    WriteStreamU32(stream, mPreviousClip);
    WriteStreamI32(stream, mLinks[0]);
    WriteStreamI32(stream, mLinks[1]);
    WriteStreamF32(stream, mPoseDelay);
    WriteStreamF32(stream, mSpeed);
    WriteHeader(stream);
}

void ModelTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, kNewestGameLayout);
    WriteModelFields(stream);
    WriteStreamBool(stream, mPassesSight);
    WriteStreamU32(stream, mGameValue);
    WriteStreamBool(stream, mGameSwitch);
    WriteStreamF32(stream, mGameScale);
}

// Sounds

void SoundTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 1);
    mEvent = ReadStreamU32(stream);
    mFlags = layout == 1 ? ReadStreamU32(stream) : 0;
    ReadHeader(stream);
}

void SoundTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mEvent);
    WriteStreamU32(stream, mFlags);
    WriteHeader(stream);
}

// Compounds

CompoundTemplate::~CompoundTemplate()
{
    for (PartRuleDefinition *rule : mRules)
    {
        delete rule;
    }
}

static void ReadWords(Stream &stream, DynamicArray<u32> &words)
{
    words.TruncateArray(0);
    if (!ReadWordArray(stream, words))
    {
        stream.Fail("a list of a compound is damaged");
    }
}

void CompoundTemplate::ReadRules(Stream &stream)
{
    if (ReadStreamU32(stream) != 1)
    {
        return stream.Fail("the rules of a compound are of a newer form");
    }
    const u32 count = ReadStreamCount(stream, 20);
    if (!mRules.ReserveArray(count))
    {
        return stream.Fail("no memory for rules");
    }
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        auto *rule = new (std::nothrow) PartRuleDefinition;
        if (!rule || !rule->Read(stream))
        {
            delete rule;
            return stream.Fail("a rule can't be read"); // nor can what follows
        }
        mRules.AppendToArray(rule);
    }
}

static CompoundTemplate::State ReadState(Stream &stream)
{
    CompoundTemplate::State state;
    const u32 layout = ReadLayout(stream, 2);
    state.mName = ReadStreamU32(stream);
    const auto readMapping = [&]
    {
        CompoundTemplate::Mapping mapping;
        mapping.mMember = ReadStreamU32(stream);
        mapping.mPosition = ReadStreamU32(stream);
        mapping.mState = layout == 2 ? ReadStreamU32(stream) : kStateOn;
        return mapping;
    };
    ReadStoredArray(stream, state.mMappings, layout == 2 ? 12 : 8, readMapping);
    if (layout >= 1)
    {
        const auto readThreshold = [&]
        {
            const NameHash name = ReadStreamU32(stream);
            return CompoundTemplate::Threshold{name, ReadStreamF32(stream)};
        };
        ReadStoredArray(stream, state.mThresholds, 8, readThreshold);
    }
    return state;
}

void CompoundTemplate::ReadStates(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 1);
    const u32 count = ReadStreamCount(stream, 12);
    mSwitchCount = layout == 1 ? ReadStreamU32(stream) : 1;
    mStates.TruncateArray(0);
    if (!mStates.ReserveArray(count))
    {
        return stream.Fail("no memory for states");
    }
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        mStates.AppendToArray(ReadState(stream));
    }
}

void CompoundTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 4);
    mFlags = layout >= 4 ? ReadStreamU32(stream) : 0;
    if (layout < 2)
    {
        ReadStoredArray(stream, mMembers);
    }
    else
    {
        ReadWords(stream, mMembers);
        ReadRules(stream);
    }
    if (layout >= 3)
    {
        ReadWords(stream, mTriggers);
    }
    if (layout >= 1)
    {
        ReadStates(stream);
    }
    ReadHeader(stream);
}

static void WriteState(const CompoundTemplate::State &state, Stream &stream)
{
    WriteStreamU32(stream, 2);
    WriteStreamU32(stream, state.mName);
    WriteStreamU32(stream, state.mMappings.GetCount());
    for (const CompoundTemplate::Mapping &mapping : state.mMappings)
    {
        WriteStreamU32(stream, mapping.mMember);
        WriteStreamU32(stream, mapping.mPosition);
        WriteStreamU32(stream, mapping.mState);
    }
    WriteStreamU32(stream, state.mThresholds.GetCount());
    for (const CompoundTemplate::Threshold &threshold : state.mThresholds)
    {
        WriteStreamU32(stream, threshold.mState);
        WriteStreamF32(stream, threshold.mPercent);
    }
}

void CompoundTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 4);
    WriteStreamU32(stream, mFlags);
    WriteWordArray(stream, mMembers);
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mRules.GetCount());
    for (const PartRuleDefinition *rule : mRules)
    {
        rule->Write(stream);
    }
    WriteWordArray(stream, mTriggers);
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mStates.GetCount());
    WriteStreamU32(stream, mSwitchCount);
    for (const State &state : mStates)
    {
        WriteState(state, stream);
    }
    WriteHeader(stream);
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

void AliasTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 4);
    mTarget = ReadStreamU32(stream);
    mOffset = ReadVector3(stream);
    mRotation = ReadQuaternion(stream);
    mLocator = layout >= 1 ? ReadStreamU32(stream) : 0;
    mFlags = 0;
    if (layout == 2 || layout == 3)
    {
        mFlags |= ReadStreamBool(stream) ? u32(FollowsMainMember) : 0;
        mFlags |= layout == 3 && ReadStreamBool(stream) ? u32(AtRoot) : 0;
        AlignStreamRead(stream);
    }
    else if (layout == 4)
    {
        mFlags = ReadStreamU32(stream);
    }
    const Quaternion &q = mRotation;
    const bool hasOffset = !(mOffset == Vector3()) || q.x != 0 || q.y != 0 || q.z != 0 || q.w != 1;
    mFlags = hasOffset ? mFlags | HasOffset : mFlags & ~HasOffset;
    ReadHeader(stream);
}

void AliasTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 4);
    WriteStreamU32(stream, mTarget);
    WriteStreamVector3(stream, mOffset);
    WriteQuaternion(stream, mRotation);
    WriteStreamU32(stream, mLocator);
    WriteStreamU32(stream, mFlags);
    WriteHeader(stream);
}

u32 AliasTemplate::GetSwitchCount() const
{
    const ObjectTemplate *target = ResolveAlias(this);
    return target && target->mType == WorldObjectType::Compound ? target->GetSwitchCount() : 1;
}

// Effects

void EffectObjectTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 2);
    ReadLayout(stream, 1); // of the settings that effects in levels have too
    mEffect = ReadStreamU32(stream);
    SkipStreamBytes(stream, 16); // a place, which counts only for those
    mVectors[0] = ReadVector3(stream);
    mVectors[1] = ReadVector3(stream);
    ReadSpawnShape(mShape, stream);
    if (mShape.mKind > SpawnShape::Kind::EllipticTorus)
    {
        return stream.Fail("unknown place of emission");
    }
    mLeastDelay = ReadStreamF32(stream);
    mMostDelay = ReadStreamF32(stream);
    mEffectFlags = ReadStreamU32(stream);
    if (mEffectFlags & kHasPath)
    {
        ReadSpline(mPath, stream);
    }
    mFlags = layout >= 1 ? ReadStreamU32(stream) : 0;
    mStartDelay = layout >= 2 ? ReadStreamF32(stream) : 0;
    ReadHeader(stream);
}

void EffectObjectTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 2);
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mEffect);
    WriteStreamVector3(stream, {});
    WriteStreamU32(stream, PackQuaternion32({}));
    WriteStreamVector3(stream, mVectors[0]);
    WriteStreamVector3(stream, mVectors[1]);
    WriteSpawnShape(mShape, stream);
    WriteStreamF32(stream, mLeastDelay);
    WriteStreamF32(stream, mMostDelay);
    WriteStreamU32(stream, mEffectFlags);
    if (mEffectFlags & kHasPath)
    {
        WriteSpline(mPath, stream);
    }
    WriteStreamU32(stream, mFlags);
    WriteStreamF32(stream, mStartDelay);
    WriteHeader(stream);
}

// Lights

void CoronaTemplate::Load(Stream &stream)
{
    ReadLayout(stream, 0);
    ReadLayout(stream, 0);
    mTexture = ReadStreamU32(stream);
    mSize = ReadStreamF32(stream);
    mOffset = ReadStreamF32(stream);
    mColour = ReadVector4(stream);
    mFlags = ReadStreamU32(stream);
    ReadHeader(stream);
}

void CoronaTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, mTexture);
    WriteStreamF32(stream, mSize);
    WriteStreamF32(stream, mOffset);
    WriteVector4(stream, mColour);
    WriteStreamU32(stream, mFlags);
    WriteHeader(stream);
}

LightShaftTemplate::LightShaftTemplate()
{
    mType = WorldObjectType::LightShaft;
    mChannels[0].mColour = {1, 1, 1, 1};
    mChannels[1] = {.mValues = {2.5f, 10}, .mColour = {0, 0, 0, 1}};
}

void LightShaftTemplate::Load(Stream &stream)
{
    ReadLayout(stream, 0);
    const u32 layout = ReadLayout(stream, 1);
    for (Channel &channel : mChannels)
    {
        channel.mValues[0] = ReadStreamF32(stream);
        channel.mValues[1] = ReadStreamF32(stream);
        channel.mColour = ReadVector4(stream);
        channel.mTexture = ReadStreamU32(stream);
        channel.mScale = ReadStreamF32(stream);
        channel.mScrollRate = ReadStreamF32(stream);
    }
    mFadeStart = ReadStreamF32(stream);
    mFadeLength = ReadStreamF32(stream);
    if (layout == 1)
    {
        mNearFadeStart = ReadStreamF32(stream);
        mNearFadeLength = ReadStreamF32(stream);
    }
    mGlowFacing = ReadStreamF32(stream);
    if (ReadStreamU32(stream) != 0)
    {
        return stream.Fail("a light shaft is of a newer form");
    }
    mGlow = ReadStreamU32(stream);
    mGlowSize = ReadStreamF32(stream);
    mGlowScale = ReadStreamF32(stream);
    mColour = ReadVector4(stream);
    mFlags = ReadStreamU32(stream);
    ReadHeader(stream);
}

void LightShaftTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 1);
    for (const Channel &channel : mChannels)
    {
        WriteStreamF32(stream, channel.mValues[0]);
        WriteStreamF32(stream, channel.mValues[1]);
        WriteVector4(stream, channel.mColour);
        WriteStreamU32(stream, channel.mTexture);
        WriteStreamF32(stream, channel.mScale);
        WriteStreamF32(stream, channel.mScrollRate);
    }
    WriteStreamF32(stream, mFadeStart);
    WriteStreamF32(stream, mFadeLength);
    WriteStreamF32(stream, mNearFadeStart);
    WriteStreamF32(stream, mNearFadeLength);
    WriteStreamF32(stream, mGlowFacing);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, mGlow);
    WriteStreamF32(stream, mGlowSize);
    WriteStreamF32(stream, mGlowScale);
    WriteVector4(stream, mColour);
    WriteStreamU32(stream, mFlags);
    WriteHeader(stream);
}

static LightShadow ReadShadow(Stream &stream)
{
    LightShadow shadow;
    const bool hasLast = ReadStreamU32(stream) != 0;
    shadow.mFlags = ReadStreamU32(stream);
    shadow.mStrength = ReadStreamF32(stream);
    shadow.mCasterOffset = ReadStreamF32(stream);
    shadow.mParam1 = hasLast ? ReadStreamF32(stream) : 1;
    return shadow;
}

static void WriteShadow(const LightShadow &shadow, Stream &stream)
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, shadow.mFlags);
    WriteStreamF32(stream, shadow.mStrength);
    WriteStreamF32(stream, shadow.mCasterOffset);
    WriteStreamF32(stream, shadow.mParam1);
}

/// Converts the flags of older layouts, whose low byte had another meaning.
static u32 ConvertProjectorFlags(u32 stored)
{
    const u32 low = stored & 0xFF;
    return low > 6 ? 0 : low == ProjectorTemplate::Spot ? stored : stored & ~0xFFu;
}

void ProjectorTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 1);
    const u32 block = ReadLayout(stream, 3);
    mTexture = ReadStreamU32(stream);
    mDetailTexture = ReadStreamU32(stream);
    mFieldOfView = ReadStreamF32(stream);
    mNear = ReadStreamF32(stream);
    mFar = ReadStreamF32(stream);
    mColour = ReadVector3(stream);
    mFixedHalfSize = ReadStreamF32(stream);
    mInnerAngle = ReadStreamF32(stream);
    mFalloffStart = ReadStreamF32(stream);
    mFalloffPower = ReadStreamF32(stream);
    mDetailScrollRate = ReadVector2(stream);
    mDetailScrollAmplitude = ReadVector2(stream);
    mDetailScale.x = ReadStreamF32(stream);
    mDetailScale.y = block >= 1 ? ReadStreamF32(stream) : mDetailScale.x;
    mAspect = ReadStreamF32(stream);
    if (block < 2)
    {
        SkipStreamBytes(stream, 24);
    }
    const u32 flags = ReadStreamU32(stream);
    mFlags = block < 3 ? ConvertProjectorFlags(flags) : flags;
    mFadeStart = ReadStreamF32(stream);
    mFadeLength = ReadStreamF32(stream);
    mShadow = layout == 1 ? ReadShadow(stream) : LightShadow();
    ReadHeader(stream);
}

void ProjectorTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, 3);
    WriteStreamU32(stream, mTexture);
    WriteStreamU32(stream, mDetailTexture);
    WriteStreamF32(stream, mFieldOfView);
    WriteStreamF32(stream, mNear);
    WriteStreamF32(stream, mFar);
    WriteStreamVector3(stream, mColour);
    WriteStreamF32(stream, mFixedHalfSize);
    WriteStreamF32(stream, mInnerAngle);
    WriteStreamF32(stream, mFalloffStart);
    WriteStreamF32(stream, mFalloffPower);
    WriteVector2(stream, mDetailScrollRate);
    WriteVector2(stream, mDetailScrollAmplitude);
    WriteVector2(stream, mDetailScale);
    WriteStreamF32(stream, mAspect);
    WriteStreamU32(stream, mFlags);
    WriteStreamF32(stream, mFadeStart);
    WriteStreamF32(stream, mFadeLength);
    WriteShadow(mShadow, stream);
    WriteHeader(stream);
}

void LightTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 1);
    ReadLayout(stream, 0);
    mColour = ReadVector3(stream);
    mRadius = ReadStreamF32(stream);
    mClipBox = ReadBounds(stream);
    mClipRotation = ReadQuaternion(stream);
    mInnerLimit = ReadStreamF32(stream);
    mOuterLimit = ReadStreamF32(stream);
    mCubeTextures[0] = ReadStreamU32(stream);
    mCubeTextures[1] = ReadStreamU32(stream);
    mCubeLerpDistance = ReadStreamF32(stream);
    mFalloffStart = ReadStreamF32(stream);
    mFalloffPower = ReadStreamF32(stream);
    mFlags = ReadStreamU32(stream);
    mFadeStart = ReadStreamF32(stream);
    mFadeLength = ReadStreamF32(stream);
    mShadow = layout == 1 ? ReadShadow(stream) : LightShadow();
    ReadHeader(stream);
}

void LightTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, 0);
    WriteStreamVector3(stream, mColour);
    WriteStreamF32(stream, mRadius);
    WriteBounds(stream, mClipBox);
    WriteQuaternion(stream, mClipRotation);
    WriteStreamF32(stream, mInnerLimit);
    WriteStreamF32(stream, mOuterLimit);
    WriteStreamU32(stream, mCubeTextures[0]);
    WriteStreamU32(stream, mCubeTextures[1]);
    WriteStreamF32(stream, mCubeLerpDistance);
    WriteStreamF32(stream, mFalloffStart);
    WriteStreamF32(stream, mFalloffPower);
    WriteStreamU32(stream, mFlags);
    WriteStreamF32(stream, mFadeStart);
    WriteStreamF32(stream, mFadeLength);
    WriteShadow(mShadow, stream);
    WriteHeader(stream);
}

// Timed objects

void ToggleTemplate::Load(Stream &stream)
{
    ReadLayout(stream, 0);
    mOffTime = ReadVector2(stream);
    mOnTime = ReadVector2(stream);
    ReadHeader(stream);
}

void ToggleTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteVector2(stream, mOffTime);
    WriteVector2(stream, mOnTime);
    WriteHeader(stream);
}

void ColourCurveTemplate::Load(Stream &stream)
{
    ReadLayout(stream, 0);
    ReadLayout(stream, 0);
    mMode = ReadStreamU32(stream);
    mPeriod = ReadStreamF32(stream);
    ReadCurve(mColour, stream);
    ReadCurve(mFlicker, stream);
    ReadHeader(stream);
}

void ColourCurveTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, mMode);
    WriteStreamF32(stream, mPeriod);
    WriteCurve(mColour, stream, true, false);
    WriteCurve(mFlicker, stream, true, false);
    WriteHeader(stream);
}

void MessagePulseTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 3);
    mFlags = ReadStreamU32(stream);
    const NameHash blueprint = layout < 2 ? ReadStreamU32(stream) : 0;
    mFirstDelay = layout >= 1 ? ReadStreamF32(stream) : 0;
    mInterval = layout >= 3 ? ReadStreamF32(stream) : 0;
    ReadHeader(stream);
    mBlueprintName = layout < 2 ? blueprint : mBlueprintName;
}

void MessagePulseTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 3);
    WriteStreamU32(stream, mFlags);
    WriteStreamF32(stream, mFirstDelay);
    WriteStreamF32(stream, mInterval);
    WriteHeader(stream);
}

void VolumePulseTemplate::Load(Stream &stream)
{
    ReadLayout(stream, 0);
    ReadHeader(stream);
    mFlags = ReadStreamU32(stream);
    mFirstDelay = ReadStreamF32(stream);
    mInterval = ReadStreamF32(stream);
    mRadius = ReadStreamF32(stream);
    mShapes.Read(stream);
}

void VolumePulseTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteHeader(stream);
    WriteStreamU32(stream, mFlags);
    WriteStreamF32(stream, mFirstDelay);
    WriteStreamF32(stream, mInterval);
    WriteStreamF32(stream, mRadius);
    mShapes.Write(stream);
}

// Values and markers

void ValueTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 1);
    mValue = ReadStreamF32(stream);
    mMost = ReadStreamF32(stream);
    mScale = layout == 1 ? ReadStreamF32(stream) : 1;
    ReadHeader(stream);
}

void ValueTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamF32(stream, mValue);
    WriteStreamF32(stream, mMost);
    WriteStreamF32(stream, mScale);
    WriteHeader(stream);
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

void MarkerTemplate::Load(Stream &stream)
{
    ReadLayout(stream, 0);
    ReadLayout(stream, 0);
    ReadStreamBytes(stream, sizeof(mValues), mValues);
    ReadHeader(stream);
}

void MarkerTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 0);
    WriteStreamBytes(stream, sizeof(mValues), mValues);
    WriteHeader(stream);
}

void CategoryMarkerTemplate::Load(Stream &stream)
{
    const u32 layout = ReadLayout(stream, 1);
    mCategory = ReadStreamU32(stream);
    const NameHash blueprint = layout == 0 ? ReadStreamU32(stream) : 0;
    ReadHeader(stream);
    mBlueprintName = layout == 0 ? blueprint : mBlueprintName;
}

void CategoryMarkerTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, mCategory);
    WriteHeader(stream);
}

// Constraints and volumes

void OneBodyConstraintTemplate::Load(Stream &stream)
{
    ReadLayout(stream, 0);
    ReadHeader(stream);
    mBodies[0] = ReadStreamU32(stream);
    mBodies[1] = mType == WorldObjectType::TwoBodyConstraint ? ReadStreamU32(stream) : 0;
    ReadLayout(stream, 0);
    mSettings.mStrength = ReadStreamF32(stream);
    mSettings.mBreakSpeed = ReadStreamF32(stream);
    mSettings.mSlack = ReadStreamF32(stream);
    ReadStreamBytes(stream, sizeof(mSettings.mLimits), mSettings.mLimits);
    mSettings.mOptions = ReadStreamU32(stream);
}

void OneBodyConstraintTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteHeader(stream);
    WriteStreamU32(stream, mBodies[0]);
    if (mType == WorldObjectType::TwoBodyConstraint)
    {
        WriteStreamU32(stream, mBodies[1]);
    }
    WriteStreamU32(stream, 0);
    WriteStreamF32(stream, mSettings.mStrength);
    WriteStreamF32(stream, mSettings.mBreakSpeed);
    WriteStreamF32(stream, mSettings.mSlack);
    WriteStreamBytes(stream, sizeof(mSettings.mLimits), mSettings.mLimits);
    WriteStreamU32(stream, mSettings.mOptions);
}

void ShapeVolumeTemplate::Load(Stream &stream)
{
    ReadLayout(stream, 0);
    ReadHeader(stream);
    mFlags = ReadStreamU32(stream);
    mShapes.Read(stream);
}

void ShapeVolumeTemplate::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteHeader(stream);
    WriteStreamU32(stream, mFlags);
    mShapes.Write(stream);
}
}
