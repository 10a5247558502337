#include "game/objects/model_ragdoll.h"

#include "render/models/model_instance.h"

#include <algorithm>

namespace Kovra
{
static bool FindBones(ModelInstance &model, Span<BodyPlace> outBones)
{
    for (u32 bone = 0; bone < outBones.mCount; ++bone)
    {
        ModelPlace place;
        if (!model.GetBoneModelSpaceTransform(static_cast<i32>(bone), place, true))
        {
            return false;
        }
        outBones[bone] = {place.mPosition, place.mOrientation};
    }
    return true;
}

RagdollHandle ModelRagdoll::CreateSlot(ModelInstance &model, NameHash definition, RagdollRequest request)
{
    const u32 count = model.GetBoneCount();
    request.mDefinition = FindRagdollDefinition(definition);
    if (!request.mDefinition || count == 0 || count > kMaxBones)
    {
        return kNoRagdollSlot;
    }
    BodyPlace before[kMaxBones], bones[kMaxBones];
    if (request.mTimeBefore > 0)
    {
        if (!FindBones(model, {before, count}))
        {
            return kNoRagdollSlot;
        }
        request.mBonesBefore = {before, count};
        model.TickModelAnimation(request.mTimeBefore, true);
    }
    if (!FindBones(model, {bones, count}))
    {
        return kNoRagdollSlot;
    }
    request.mBones = {bones, count};
    return CreateRagdollSlot(request);
}

ModelRagdoll::~ModelRagdoll()
{
    ReleaseRagdollSlot(mSlot, false);
    if (GetModel())
    {
        GetModel()->GetAnimationTree().GetPose().mFlags &= ~Pose::InWorldSpace;
        GetModel()->SetModelUserWord(1, true);
    }
}

Ragdoll *ModelRagdoll::GetRagdoll() const
{
    const RagdollSlot *slot = FindRagdollSlot(mSlot);
    return slot ? GetRagdollOfSlot(*slot) : nullptr;
}

void ModelRagdoll::Hit(const Vector3 &impulse, const Vector3 &point)
{
    if (Ragdoll *ragdoll = GetRagdoll(); ragdoll && !(impulse == Vector3()))
    {
        HitRagdoll(*ragdoll, point, impulse);
    }
}

bool ModelRagdoll::UpdatePlace()
{
    RagdollSlot *slot = FindRagdollSlot(mSlot);
    const f32 opacity = slot ? UpdateRagdollSlot(*slot) : 0;
    if (GetModel() && opacity > 0 && opacity != GetModel()->GetUserWord())
    {
        GetModel()->SetModelUserWord(opacity, true);
    }
    return opacity > 0;
}

/// Sets all bones, also those that clips leave out at a distance: none follows its parent any more.
void ModelRagdoll::Apply(u32, u32)
{
    const Ragdoll *ragdoll = GetRagdoll();
    Pose &pose = GetModel()->GetAnimationTree().GetPose();
    if (!ragdoll || pose.GetBoneCount() == 0)
    {
        return;
    }
    BodyPlace bones[kMaxBones];
    const u32 count = std::min(pose.GetBoneCount(), kMaxBones);
    GetRagdollPose(*ragdoll, {bones, count});
    for (u32 bone = 0; bone < count; ++bone)
    {
        pose.mBones[bone] = {bones[bone].mPosition, QuaternionFromMatrix3(bones[bone].mOrientation)};
        MarkBoneWritten(pose, bone, false);
    }
    pose.mFlags |= Pose::InWorldSpace;
}
}
