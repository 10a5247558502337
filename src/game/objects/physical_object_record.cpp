#include "core/maths/random.h"
#include "core/streams/maths_io.h"
#include "core/streams/primitives.h"
#include "core/streams/stored_arrays.h"
#include "game/objects/object_hooks.h"
#include "physics/physics_component.h"

namespace Kovra
{
namespace
{
constexpr u32 kRecordVersion = 30;
constexpr u32 kLastWithoutFields = 15;
constexpr u32 kFirstVersion = 22; // the oldest one with fields that is supported

/// Flags in the record's word for the object itself.
enum RecordFlag : u32
{
    RecordIsDamageable = 1,
    RecordBodyIsSuspended = 4,
    RecordHasAi = 8,
};

struct BodyFields
{
    Vector3 mPosition;
    Quaternion mRotation;
    Vector3 mVelocity;
    Vector3 mAngularVelocity;
    bool mIsAtRest;
};
}

/// Fails the stream if a number isn't finite: NaN must not get into the world.
static Vector3 ReadFiniteVector3(Stream &stream)
{
    const f32 x = ReadStreamFiniteF32(stream);
    const f32 y = ReadStreamFiniteF32(stream);
    return {x, y, ReadStreamFiniteF32(stream)};
}

static BodyFields ReadBodyFields(Stream &stream)
{
    BodyFields body;
    body.mPosition = ReadFiniteVector3(stream);
    const Vector3 axis = ReadFiniteVector3(stream);
    body.mRotation = NormalisedQuaternion({axis.x, axis.y, axis.z, ReadStreamFiniteF32(stream)});
    body.mVelocity = ReadFiniteVector3(stream);
    body.mAngularVelocity = ReadFiniteVector3(stream);
    body.mIsAtRest = ReadStreamBool(stream);
    return body;
}

static u32 ConvertOldAnimationFlags(u32 old)
{
    return 9 | (old & 1 ? 0x10000 : 0) | (old & 4 ? 0x20000 : 0) | (old & 0x400 ? 0x40000 : 0);
}

static u32 ConvertOldStateFlags(u32 flags, u32 version)
{
    if (version < 27)
    {
        flags = (flags & ~0x420u) | (flags & 1 ? 0x20 : 0);
    }
    if (version < 29 && flags & 0x400)
    {
        flags &= ~0x20u;
    }
    if (version < 30 && flags & 0x400)
    {
        flags &= ~1u;
    }
    return flags;
}

void PhysicalObject::Read(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    BaseEntity::Read(stream);
    if (version <= kLastWithoutFields)
    {
        return;
    }
    if (version < kFirstVersion || version > kRecordVersion)
    {
        stream.Fail("a physical object of an unknown version");
        return;
    }
    const BodyFields body = ReadBodyFields(stream);
    mHealth = ReadStreamFiniteF32(stream);
    mMaximumHealth = ReadStreamFiniteF32(stream);
    SkipStreamBytes(stream, version == 22 ? 4 : 0);
    const u32 parts = ReadStreamCount(stream, 4);
    for (u32 i = 0; i < parts; ++i)
    {
        const NameHash part = ReadStreamU32(stream);
        if (i < 3)
        {
            mModelParts[i] = part;
        }
    }
    mAnimation = ReadStreamU32(stream);
    SkipStreamBytes(stream, version == 22 ? 4 : 0);
    mAnimationFlags = ReadStreamU32(stream);
    mAnimationFlags = version < 25 ? ConvertOldAnimationFlags(mAnimationFlags) : mAnimationFlags;
    mShapeSource = ReadStreamI32(stream);
    const u32 flags = ReadStreamU32(stream);
    // The parent isn't stored.
    mStateFlags = ConvertOldStateFlags(ReadStreamU32(stream), version) & ~u32(LinkedToParent);
    mAnimationTime = ReadStreamFiniteF32(stream);
    mClockSpeed = ReadStreamU16(stream);
    mClockCycle = ReadStreamU8(stream);
    const u32 links = ReadStreamCount(stream, 4);
    mAnimationRate = ReadStreamFiniteF32(stream);
    AlignStreamRead(stream);
    ReadBlockedLinks(stream, links);
    ReadAi(stream, flags & RecordHasAi);
    ReadKeyedLinkSets(stream, version);
    if (version >= 28 && ReadStreamBool(stream))
    {
        mAnimationTime = RandomFloatInRange(0, 10);
    }
    if (stream.HasFailed())
    {
        return;
    }
    mIsDamageable = flags & RecordIsDamageable;
    mIsBodySuspended = flags & RecordBodyIsSuspended;
    RebuildCollisionShape();
    SetPosition(body.mPosition);
    SetOrientation(MatrixFromQuaternion(body.mRotation));
    if (!body.mIsAtRest)
    {
        SetVelocity(body.mVelocity);
        SetAngularVelocity(body.mAngularVelocity);
        if (mPhysics)
        {
            mPhysics->WakeComponentBody();
        }
    }
}

void PhysicalObject::ReadBlockedLinks(Stream &stream, u32 count)
{
    SetNavLinksBlocked(false);
    mBlockedLinks.TruncateArray(0);
    for (u32 i = 0; i < count && !stream.HasFailed(); ++i)
    {
        const u16 node = ReadStreamU16(stream);
        mBlockedLinks.GrowAndAppend({node, ReadStreamU16(stream)});
    }
}

void PhysicalObject::ReadAi(Stream &stream, bool hasAi)
{
    if (!hasAi)
    {
        DestroyAiController();
        return;
    }
    CreateAiController();
    if (!mAi)
    {
        stream.Fail("nobody reads the AI of an object");
        return;
    }
    mAi->Read(stream);
}

void PhysicalObject::ReadKeyedLinkSets(Stream &stream, u32 version)
{
    const auto readLinkSet = [&]
    {
        const u32 key = ReadStreamU32(stream);
        return KeyedLinkSet{key, ReadStreamU16(stream)};
    };
    ReadStoredArray(stream, mKeyedLinkSets, 6, readLinkSet);
    if (version < 24 && !mKeyedLinkSets.IsEmpty())
    {
        stream.Fail("links of an old version");
    }
    for (u32 left = ReadStreamCount(stream, 8); left > 0 && !stream.HasFailed(); --left)
    {
        ReadStreamString(stream, nullptr, 0);
        SkipStreamBytes(stream, 4);
    }
}

void PhysicalObject::Write(Stream &stream) const
{
    WriteStreamU32(stream, kRecordVersion);
    BaseEntity::Write(stream);
    WriteStreamVector3(stream, GetPosition());
    WriteQuaternion(stream, QuaternionFromMatrix3(GetOrientation()));
    WriteStreamVector3(stream, GetVelocity());
    WriteStreamVector3(stream, GetAngularVelocity());
    WriteStreamBool(stream, !mPhysics || mPhysics->IsPhysicsBodyAtRest());
    WriteStreamF32(stream, mHealth);
    WriteStreamF32(stream, mMaximumHealth);
    WriteStreamU32(stream, 3);
    for (const NameHash part : mModelParts)
    {
        WriteStreamU32(stream, part);
    }
    WriteStreamU32(stream, mAnimation);
    WriteStreamU32(stream, mAnimationFlags);
    WriteStreamI32(stream, mShapeSource);
    WriteStreamU32(stream,
                   mIsDamageable * RecordIsDamageable | mIsBodySuspended * RecordBodyIsSuspended |
                       (mAi != nullptr) * RecordHasAi);
    WriteStreamU32(stream, mStateFlags);
    WriteStreamF32(stream, mAnimationTime);
    WriteStreamU16(stream, mClockSpeed);
    WriteStreamU8(stream, mClockCycle);
    WriteStreamU32(stream, mBlockedLinks.GetCount());
    WriteStreamF32(stream, mAnimationRate);
    AlignStreamWrite(stream);
    for (const NavLinkPlace &link : mBlockedLinks)
    {
        WriteStreamU16(stream, link.mNode);
        WriteStreamU16(stream, link.mLink);
    }
    if (mAi)
    {
        mAi->Write(stream);
    }
    WriteStreamU32(stream, mKeyedLinkSets.GetCount());
    for (const KeyedLinkSet &linkSet : mKeyedLinkSets)
    {
        WriteStreamU32(stream, linkSet.mKey);
        WriteStreamU16(stream, linkSet.mLinkSet);
    }
    WriteStreamU32(stream, 0);
    WriteStreamBool(stream, false);
}
}
