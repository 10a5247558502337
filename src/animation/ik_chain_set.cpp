#include "animation/ik_chain_set.h"

#include "core/maths/scalar.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("IKTM");
static constexpr u32 kBaseVersion = 5;
static constexpr u32 kNameSize = 128;

static LoadSetStore<IkChainSet> sSets(64);

/// Bones beyond the most that a chain can have are read and dropped.
static void ReadBones(Stream &stream, u32 count, i32 (&bones)[IkChainDefinition::kMostBones])
{
    for (u32 i = 0; i < count; ++i)
    {
        const i32 bone = ReadStreamI32(stream);
        if (i < IkChainDefinition::kMostBones)
        {
            bones[i] = bone;
        }
    }
}

/// Reads the part that all types have in common.
static void ReadIkChainDefinitionBase(IkChainDefinition &definition, Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > kBaseVersion)
    {
        stream.Fail("a bone chain of an unknown version");
        return;
    }
    const u32 count = ReadStreamCount(stream, 4);
    definition.mFlags = ReadStreamU32(stream);
    definition.mBoneCount = std::min(count, IkChainDefinition::kMostBones);
    std::fill(definition.mFollowers, definition.mFollowers + IkChainDefinition::kMostBones, kNoBone);
    ReadBones(stream, count, definition.mBones);
    const bool hasFollowers = definition.mFlags & IkChainDefinition::HasFollowers;
    if (hasFollowers)
    {
        ReadBones(stream, count, definition.mFollowers);
    }
    definition.mMaxSpeed = ReadStreamFiniteF32(stream);
    definition.mMaxTurnRate = ReadStreamFiniteF32(stream);
    if (version >= 1)
    {
        definition.mFadeStart = ReadStreamFiniteF32(stream);
        definition.mFadeEnd = ReadStreamFiniteF32(stream);
    }
    definition.mReferenceFov = version >= 5 ? ReadStreamFiniteF32(stream) : definition.mReferenceFov;
    if (version >= 3)
    {
        const f32 reachMargin = ReadStreamFiniteF32(stream);
        const f32 maxTargetOffset = ReadStreamFiniteF32(stream);
        if (version > 3) // the first version that had them stored something else
        {
            definition.mReachMargin = reachMargin;
            definition.mMaxTargetOffset = maxTargetOffset;
        }
    }
    definition.mNameKey = version >= 2 ? ReadStreamU32(stream) : 0;
    const u32 names = std::max(count, 1u) + (hasFollowers && count > 0 ? count - 1 : 0);
    for (u32 i = 0; i < names && !stream.HasFailed(); ++i)
    {
        ReadStreamString(stream, nullptr, 0);
    }
}

static void ReadGround(IkChainDefinition &definition, Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    ReadIkChainDefinitionBase(definition, stream);
    definition.mAxis = ReadVector3(stream);
    definition.mHoldBits = version >= 1 ? ReadStreamU32(stream) : 0;
}

static void ReadLocator(IkChainDefinition &definition, Stream &stream)
{
    if (ReadStreamU32(stream) > 0)
    {
        stream.Fail("a bone chain of an unknown version");
        return;
    }
    ReadIkChainDefinitionBase(definition, stream);
    definition.mLocator = ReadStreamU32(stream);
    definition.mAlignsRotation = ReadStreamU32(stream) & 1;
    ReadStreamString(stream, nullptr, 0);
}

static void ReadDangling(IkChainDefinition &definition, Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    if (version > 4)
    {
        stream.Fail("a bone chain of an unknown version");
        return;
    }
    ReadIkChainDefinitionBase(definition, stream);
    if (version < 3)
    {
        ReadStreamU32(stream);
    }
    const auto read = [&](u32 since, f32 &value) { value = version >= since ? ReadStreamFiniteF32(stream) : value; };
    read(1, definition.mInertia);
    read(1, definition.mDamping);
    read(2, definition.mSag);
    read(2, definition.mStiffness);
    read(2, definition.mParentFollow);
    read(4, definition.mCollisionRadius);
    definition.mCollides = version >= 4 && ReadStreamBool(stream);
}

static void ReadDefinition(IkChainDefinition &definition, Stream &stream)
{
    definition.mType = IkChainDefinition::Type(ReadStreamU32(stream));
    switch (definition.mType)
    {
    case IkChainDefinition::Type::Ground:
        ReadGround(definition, stream);
        return;
    case IkChainDefinition::Type::Locator:
        ReadLocator(definition, stream);
        return;
    case IkChainDefinition::Type::Dangling:
        ReadDangling(definition, stream);
        return;
    }
    stream.Fail("a bone chain of an unknown type");
}

static bool ReadIkChainSetChunk(const ChunkHeader &header, Stream &stream)
{
    char name[kNameSize];
    ReadStreamString(stream, name, kNameSize);
    if (header.mVersion > 0 || stream.HasFailed())
    {
        return false;
    }
    if (sSets.ShareStoreEntry(HashName(name)))
    {
        return SkipChunk(stream);
    }
    if (ReadStreamU32(stream) > 0)
    {
        stream.Fail("a set of bone chains of an unknown version");
    }
    IkChainSet *set = new (std::nothrow) IkChainSet;
    if (!set || !set->mName.AssignText(name))
    {
        delete set;
        return false;
    }
    set->mKeptWord = ReadStreamU32(stream);
    const u32 count = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        IkChainDefinition definition;
        ReadDefinition(definition, stream);
        if (!set->mDefinitions.GrowAndAppend(definition))
        {
            stream.Fail("no memory for a set of bone chains");
        }
    }
    if (stream.HasFailed())
    {
        delete set;
        return false;
    }
    return sSets.InsertStoreEntry(HashName(name), set) != nullptr;
}

static void WriteBase(Stream &stream, const IkChainDefinition &definition)
{
    const u32 count = definition.mBoneCount;
    bool hasFollowers = false;
    for (u32 i = 0; i < count; ++i)
    {
        hasFollowers |= definition.mFollowers[i] != kNoBone;
    }
    WriteStreamU32(stream, kBaseVersion);
    WriteStreamU32(stream, count);
    WriteStreamU32(stream,
                   (definition.mFlags & ~u32(IkChainDefinition::HasFollowers)) |
                       hasFollowers * IkChainDefinition::HasFollowers);
    WriteStreamBytes(stream, count * 4, definition.mBones);
    WriteStreamBytes(stream, hasFollowers ? count * 4 : 0, definition.mFollowers);
    for (const f32 value : {definition.mMaxSpeed,
                            definition.mMaxTurnRate,
                            definition.mFadeStart,
                            definition.mFadeEnd,
                            definition.mReferenceFov,
                            definition.mReachMargin,
                            definition.mMaxTargetOffset})
    {
        WriteStreamF32(stream, value);
    }
    WriteStreamU32(stream, definition.mNameKey);
    const u32 names = std::max(count, 1u) + (hasFollowers ? count - 1 : 0);
    for (u32 i = 0; i < names; ++i)
    {
        WriteStreamString(stream, "");
    }
}

static void WriteDefinition(Stream &stream, const IkChainDefinition &definition)
{
    WriteStreamU32(stream, u32(definition.mType));
    switch (definition.mType)
    {
    case IkChainDefinition::Type::Ground:
        WriteStreamU32(stream, 1);
        WriteBase(stream, definition);
        WriteStreamVector3(stream, definition.mAxis);
        WriteStreamU32(stream, definition.mHoldBits);
        break;
    case IkChainDefinition::Type::Locator:
        WriteStreamU32(stream, 0);
        WriteBase(stream, definition);
        WriteStreamU32(stream, definition.mLocator);
        WriteStreamU32(stream, definition.mAlignsRotation);
        WriteStreamString(stream, "");
        break;
    case IkChainDefinition::Type::Dangling:
        WriteStreamU32(stream, 4);
        WriteBase(stream, definition);
        for (const f32 value : {definition.mInertia,
                                definition.mDamping,
                                definition.mSag,
                                definition.mStiffness,
                                definition.mParentFollow,
                                definition.mCollisionRadius})
        {
            WriteStreamF32(stream, value);
        }
        WriteStreamBool(stream, definition.mCollides);
        break;
    }
}

void WriteIkChainSet(Stream &stream, const IkChainSet &set)
{
    BeginChunk(stream, kChunkType, 0, 0);
    WriteStreamString(stream, set.mName.GetText());
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, set.mKeptWord);
    WriteStreamU32(stream, set.mDefinitions.GetCount());
    for (const IkChainDefinition &definition : set.mDefinitions)
    {
        WriteDefinition(stream, definition);
    }
    EndChunk(stream);
}

void RegisterIkChainSets()
{
    SetChunkReader(kChunkType, ReadIkChainSetChunk);
}

void DestroyAllIkChainSets()
{
    sSets.ClearStore();
}

const IkChainSet *FindIkChainSet(NameHash name)
{
    return sSets.FindStoreEntry(name);
}

/// Copies what all types have.
static void ApplyDefinition(const IkChainDefinition &definition, IkChain &chain)
{
    const auto set = [&](u32 flag, bool on) { chain.mFlags = on ? chain.mFlags | flag : chain.mFlags & ~flag; };
    set(IkChain::MovesRoot, definition.mFlags & IkChainDefinition::MovesRoot);
    set(IkChain::JumpsAtOnce, !(definition.mFlags & IkChainDefinition::LimitsSpeed));
    set(IkChain::TurnsAtOnce, !(definition.mFlags & IkChainDefinition::LimitsTurn));
    chain.mMaxSpeed = definition.mMaxSpeed;
    chain.mMaxTurnRate = definition.mMaxTurnRate;
    chain.mFadeStart = definition.mFadeStart;
    chain.mFadeEnd = definition.mFadeEnd;
    chain.mReferenceFov = definition.mReferenceFov * kDegree;
    chain.mReachMargin = definition.mReachMargin;
    chain.mMaxTargetOffset = definition.mMaxTargetOffset;
}

IkChain *CreateIkChain(const IkChainDefinition &definition, const Skeleton &skeleton)
{
    const Span<const i32> bones{definition.mBones, definition.mBoneCount};
    const Span<const i32> followers{definition.mFollowers, definition.mBoneCount};
    for (const i32 bone : bones)
    {
        if (u32(bone) >= skeleton.GetBoneCount())
        {
            return nullptr;
        }
    }
    if (bones.IsEmpty())
    {
        return nullptr;
    }
    IkChain *chain = nullptr;
    switch (definition.mType)
    {
    case IkChainDefinition::Type::Ground:
    {
        GroundChain *ground = new (std::nothrow) GroundChain(bones, followers, definition.mAxis);
        if (ground)
        {
            ground->mHoldBits = definition.mHoldBits;
        }
        chain = ground;
        break;
    }
    case IkChainDefinition::Type::Locator:
    {
        LocatorChain *locator = new (std::nothrow) LocatorChain(bones, followers);
        if (locator)
        {
            locator->mLocator = definition.mLocator;
            locator->mAlignsRotation = definition.mAlignsRotation;
        }
        chain = locator;
        break;
    }
    case IkChainDefinition::Type::Dangling:
    {
        DanglingChain *dangling = new (std::nothrow) DanglingChain(bones, followers);
        if (dangling)
        {
            dangling->mInertia = definition.mInertia;
            dangling->mDamping = definition.mDamping;
            dangling->mSag = definition.mSag;
            dangling->mStiffness = definition.mStiffness;
            dangling->mParentFollow = definition.mParentFollow;
            dangling->mCollisionRadius = definition.mCollisionRadius;
            dangling->mFlags |= definition.mCollides * IkChain::Collides;
        }
        chain = dangling;
        break;
    }
    }
    if (chain)
    {
        ApplyDefinition(definition, *chain);
        chain->ComputeBendAxes(skeleton);
    }
    return chain;
}

void BuildIkRig(const IkChainSet &set, const Skeleton &skeleton, IkRig &rig)
{
    for (const IkChainDefinition &definition : set.mDefinitions)
    {
        if (IkChain *chain = CreateIkChain(definition, skeleton))
        {
            rig.AddIkChain(definition.mNameKey, chain);
        }
    }
}
}
