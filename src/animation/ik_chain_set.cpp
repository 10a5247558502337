/*
 * Moves named sets of IK chain definitions between chunks and memory, and turns them into live
 * chains for a skeleton. One set of transfer functions both reads and writes, so the order of
 * their calls is the stored layout. The chunk reader puts finished sets into a store shared by the
 * whole file, from which they are found by the hash of their name. Building a rig then creates a
 * chain from each definition that fits the skeleton and passes it on under its key.
 */
#include "animation/ik_chain_set.h"

#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/stores/load_set_store.h"

#include <algorithm>
#include <new>

namespace Kovra
{
static constexpr u32 kChunkType = ChunkCode("IKTM");
static constexpr u32 kNameSize = 128;

static LoadSetStore<IkChainSet> sSets(64);

/// Bones beyond the most that a chain can have are read and dropped.
static void TransferBones(RecordFields &fields, const i32 (&bones)[IkChainDefinition::kMostBones], u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        // Surplus entries still have to be consumed, four bytes each, or the fields behind them
        // would be read from the wrong place.
        i < IkChainDefinition::kMostBones ? fields(bones[i]) : fields.Unused(4);
    }
}

/// Transfers the part that all types have in common.
static void TransferBase(RecordFields &fields, const IkChainDefinition &definition)
{
    constexpr u32 kHasFollowers = IkChainDefinition::HasFollowers;
    const u32 version = fields.Version(5);
    const u32 count = fields.Count(definition.mBoneCount, sizeof(i32));
    if (fields.IsReading())
    {
        // Only the kept count is clamped. The local count stays as stored, because the transfers
        // below must step over everything that is there.
        fields.Edit(definition).mBoneCount = std::min(count, IkChainDefinition::kMostBones);
        // The followers are stored only if the flag says so, so they need a value before that is
        // known.
        std::fill_n(fields.Edit(definition).mFollowers, IkChainDefinition::kMostBones, kNoBone);
    }
    const auto isBone = [](i32 follower) { return follower != kNoBone; };
    const bool follows = std::any_of(definition.mFollowers, definition.mFollowers + definition.mBoneCount, isBone);
    // The flag is derived from the followers when writing, whatever the definition has in that
    // bit. For example, flags 0x6 with one follower are stored as 0xE, and without any as 0x6.
    fields.Set(definition.mFlags, fields.Value((definition.mFlags & ~kHasFollowers) | follows * kHasFollowers));
    // When reading, the followers aren't there yet, so the flag just read decides. When writing,
    // the followers themselves do.
    const bool hasFollowers = fields.IsReading() ? definition.mFlags & kHasFollowers : follows;
    TransferBones(fields, definition.mBones, count);
    TransferBones(fields, definition.mFollowers, hasFollowers ? count : 0);
    fields(definition.mMaxSpeed, definition.mMaxTurnRate);
    fields.If(version >= 1, definition.mFadeStart, definition.mFadeEnd);
    fields.If(version >= 5, definition.mReferenceFov);
    // Version 3 alone has eight bytes here that are dropped. Later versions have two fields in
    // this place.
    fields.Unused(version == 3 ? 8 : 0);
    fields.If(version > 3, definition.mReachMargin, definition.mMaxTargetOffset);
    fields.If(version >= 2, definition.mNameKey);
    // One text for each bone, but at least one, and with followers one less than the bones on top.
    // Three bones with followers give 3 + 2 = 5 texts, no bones give 1.
    fields.UnusedTexts(std::max(count, 1u) + (hasFollowers && count > 0 ? count - 1 : 0));
}

static void TransferFields(RecordFields &fields, const IkChainDefinition &definition)
{
    fields(definition.mType);
    switch (definition.mType)
    {
    case IkChainDefinition::Type::Ground:
    {
        const u32 version = fields.Value(1u);
        TransferBase(fields, definition);
        fields(definition.mAxis);
        fields.If(version >= 1, definition.mHoldBits);
        return;
    }
    case IkChainDefinition::Type::Locator:
        fields.Version(0);
        TransferBase(fields, definition);
        fields(definition.mLocator);
        // Stored as a whole word of which only the lowest bit counts.
        fields.Set(definition.mAlignsRotation, fields.Value(u32(definition.mAlignsRotation)) & 1);
        fields.UnusedTexts(1);
        return;
    case IkChainDefinition::Type::Dangling:
    {
        const u32 version = fields.Version(4);
        TransferBase(fields, definition);
        // Versions 0 to 2 have one more word between the common part and the fields of this type.
        fields.Unused(version < 3 ? 4 : 0);
        fields.If(version >= 1, definition.mInertia, definition.mDamping);
        fields.If(version >= 2, definition.mSag, definition.mStiffness, definition.mParentFollow);
        fields.If(version >= 4, definition.mCollisionRadius, definition.mCollides);
        return;
    }
    }
    // Each known type returns from its case, so only a type value outside the enum gets here.
    fields.Fail("a bone chain of an unknown type");
}

static void TransferFields(RecordFields &fields, const IkChainSet &set)
{
    fields.Version(0);
    fields(set.mKeptWord, set.mDefinitions);
}

static bool ReadIkChainSetChunk(const ChunkHeader &header, Stream &stream)
{
    char name[kNameSize];
    ReadStreamString(stream, name, kNameSize);
    if (header.mVersion > 0 || stream.HasFailed())
    {
        return false;
    }
    // A set that the store already has under this hash isn't read again. The rest of the chunk is
    // skipped, and that counts as success.
    if (sSets.ShareStoreEntry(HashName(name)))
    {
        return SkipChunk(stream);
    }
    IkChainSet *set = new (std::nothrow) IkChainSet;
    if (!set || !set->mName.AssignText(name))
    {
        // Also reached when the allocation failed, where deleting null does nothing.
        delete set;
        return false;
    }
    ReadRecord(stream, *set);
    // The record is checked before the set goes into the store, so a set read only in part can't
    // be found by anyone.
    if (stream.HasFailed())
    {
        delete set;
        return false;
    }
    return sSets.InsertStoreEntry(HashName(name), set) != nullptr;
}

void WriteIkChainSet(Stream &stream, const IkChainSet &set)
{
    BeginChunk(stream, kChunkType, 0, 0);
    // The name precedes the record because the reader needs it first, to decide whether to read
    // the record at all.
    WriteStreamString(stream, set.mName.GetText());
    WriteRecord(stream, set);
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
    // Changes just the given bit, so that flags which the chain already has, such as Collides,
    // survive. Two of the meanings are inverted: a definition that limits its speed gives a chain
    // that doesn't jump at once.
    const auto set = [&](u32 flag, bool on) { chain.mFlags = on ? chain.mFlags | flag : chain.mFlags & ~flag; };
    set(IkChain::MovesRoot, definition.mFlags & IkChainDefinition::MovesRoot);
    set(IkChain::JumpsAtOnce, !(definition.mFlags & IkChainDefinition::LimitsSpeed));
    set(IkChain::TurnsAtOnce, !(definition.mFlags & IkChainDefinition::LimitsTurn));
    chain.mMaxSpeed = definition.mMaxSpeed;
    chain.mMaxTurnRate = definition.mMaxTurnRate;
    chain.mFadeStart = definition.mFadeStart;
    chain.mFadeEnd = definition.mFadeEnd;
    // The definition has degrees, the chain gets the angle scaled by kDegree.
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
        // The cast turns negative indices into huge ones, so -1 becomes 4294967295 and fails the
        // same comparison.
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
            // The bool as a factor gives either the flag or 0.
            dangling->mFlags |= definition.mCollides * IkChain::Collides;
        }
        chain = dangling;
        break;
    }
    }
    // Null here means that the allocation failed or that the type is none of the above.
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
        // A definition that gives no chain is passed over, and the others are still added.
        if (IkChain *chain = CreateIkChain(definition, skeleton))
        {
            rig.AddIkChain(definition.mNameKey, chain);
        }
    }
}
}
