#include "core/maths/random.h"
#include "core/streams/record_fields.h"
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

void PhysicalObject::TransferAi(RecordFields &fields, bool hasAi) const
{
    if (fields.IsReading())
    {
        PhysicalObject &object = fields.Edit(*this);
        hasAi ? object.CreateAiController() : object.DestroyAiController();
    }
    if (hasAi)
    {
        mAi ? fields(*mAi) : fields.Fail("nobody reads the AI of an object");
    }
}

static void TransferFields(RecordFields &fields, const NavLinkPlace &link)
{
    fields(link.mNode, link.mLink);
}

void PhysicalObject::TransferLinks(RecordFields &fields, u32 version) const
{
    fields.List(mKeyedLinkSets, [&](const KeyedLinkSet &links) { fields(links.mKey, links.mLinkSet); });
    if (version < 24 && !mKeyedLinkSets.IsEmpty())
    {
        fields.Fail("links of an old version");
    }
    for (u32 left = fields.Count(0, 8); left > 0 && !fields.HasFailed(); --left)
    {
        fields.UnusedTexts(1);
        fields.Unused(4);
    }
}

void PhysicalObject::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kRecordVersion);
    BaseEntity::TransferFields(fields);
    if (version <= kLastWithoutFields)
    {
        return;
    }
    if (version < kFirstVersion || version > kRecordVersion)
    {
        return fields.Fail("a physical object of an unknown version");
    }
    const Vector3 position = fields.Value(GetPosition());
    const Quaternion rotation = fields.Value(QuaternionFromMatrix3(GetOrientation()));
    const Vector3 velocity = fields.Value(GetVelocity());
    const Vector3 angularVelocity = fields.Value(GetAngularVelocity());
    const bool isAtRest = fields.Value(!mPhysics || mPhysics->IsPhysicsBodyAtRest());
    fields(mHealth, mMaximumHealth);
    fields.Unused(version == 22 ? 4 : 0);
    const u32 parts = fields.Count(3, 4);
    for (u32 i = 0; i < parts; ++i)
    {
        i < 3 ? fields(mModelParts[i]) : fields.Unused(4);
    }
    fields(mAnimation);
    fields.Unused(version == 22 ? 4 : 0);
    fields(mAnimationFlags, mShapeSource);
    fields.Set(mAnimationFlags, version < 25 ? ConvertOldAnimationFlags(mAnimationFlags) : mAnimationFlags);
    const u32 flags = fields.Value(mIsDamageable * RecordIsDamageable | mIsBodySuspended * RecordBodyIsSuspended |
                                   (mAi != nullptr) * RecordHasAi);
    fields(mStateFlags);
    fields.Set(mStateFlags, ConvertOldStateFlags(mStateFlags, version) & ~u32(LinkedToParent)); // its id isn't stored
    fields(mAnimationTime, mClockSpeed, mClockCycle);
    const u32 links = fields.Count(mBlockedLinks.GetCount(), 4);
    fields(mAnimationRate);
    fields.Align();
    if (fields.IsReading())
    {
        fields.Edit(*this).SetNavLinksBlocked(false);
    }
    fields.Elements(links, mBlockedLinks);
    TransferAi(fields, flags & RecordHasAi);
    TransferLinks(fields, version);
    if (version >= 28 && fields.Value(false))
    {
        fields.Set(mAnimationTime, RandomFloatInRange(0, 10));
    }
    if (!fields.IsReading() || fields.HasFailed())
    {
        return;
    }
    PhysicalObject &object = fields.Edit(*this);
    object.mIsDamageable = flags & RecordIsDamageable;
    object.mIsBodySuspended = flags & RecordBodyIsSuspended;
    object.RebuildCollisionShape();
    object.SetPosition(position);
    object.SetOrientation(MatrixFromQuaternion(NormalisedQuaternion(rotation)));
    if (!isAtRest)
    {
        object.SetVelocity(velocity);
        object.SetAngularVelocity(angularVelocity);
        if (mPhysics)
        {
            mPhysics->WakeComponentBody();
        }
    }
}
}
