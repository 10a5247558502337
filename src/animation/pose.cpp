/*
 * Combines weighted values into a pose, both for its bones and for the motion of its root. Two bit
 * masks steer the bones: one tells which have a value in this update, the other whether that value
 * is a change or absolute. The root's translation, rotation and transform have a flag each in
 * place of the first mask. An update starts with a reset, then values are blended, added or faded
 * in turn, and at the end the skeleton's reference can fill what is missing. A value that can't be
 * combined with the one below is left out, and the pose is flagged as incomplete.
 */
#include "animation/pose.h"

#include "animation/skeleton.h"
#include "core/containers/resize_array.h"

namespace Kovra
{
static constexpr Quaternion kNoTurn;

bool ResizePose(Pose &pose, u32 boneCount)
{
    // With the same count nothing is touched, so values, masks and flags of the last update remain
    // until a reset.
    if (pose.GetBoneCount() == boneCount)
    {
        return true;
    }
    // Clears flags, masks and root motion too, so a failure below leaves an empty pose and not a
    // half-valid one.
    pose = Pose();
    // The masks have a bit for each of kMaxBones bones, so a higher count is refused before
    // anything is allocated.
    return boneCount <= kMaxBones && ResizeArray(pose.mBones, boneCount);
}

void EmptyPose(Pose &pose)
{
    pose.mBones.ClearBuffer();
    pose.mWritten = {};
    pose.mAdditive = Pose().mAdditive;
    pose.mFlags = 0;
}

void ResetPoseForUpdate(Pose &pose)
{
    pose.mWritten = {};
    // All bones start as additive, because later writes only ever remove this bit. An unwritten
    // bone thus counts as a change until it gets an absolute value.
    pose.mAdditive = {{~u64(0), ~u64(0)}};
    // Drops the root's flags and IsIncomplete. The old root values stay in memory, but the next
    // value for each of them replaces them, as its flag is gone.
    pose.mFlags &= Pose::HasBones | Pose::InWorldSpace;
}

void CopyPose(Pose &pose, const Pose &source)
{
    // Copying a pose to itself would be wasted work. If the resize fails, the target is left
    // empty.
    if (&pose == &source || !ResizePose(pose, source.GetBoneCount()))
    {
        return;
    }
    for (u32 i = 0; i < source.GetBoneCount(); ++i)
    {
        pose.mBones[i] = source.mBones[i];
    }
    pose.mFlags = source.mFlags;
    pose.mWritten = source.mWritten;
    pose.mAdditive = source.mAdditive;
    pose.mRootTranslation = source.mRootTranslation;
    pose.mRootRotationAxis = source.mRootRotationAxis;
    pose.mRootRotationAngle = source.mRootRotationAngle;
    pose.mRootPosition = source.mRootPosition;
    pose.mRootOrientation = source.mRootOrientation;
}

Quaternion NlerpQuaternion(const Quaternion &a, const Quaternion &b, f32 t)
{
    // A quaternion and its negative are the same rotation, so the sign of b is flipped if the two
    // point apart. For unit quaternions and t from 0 to 1 this also keeps the sum well away from
    // zero length before it is normalised.
    const f32 s = DotQuaternion(a, b) >= 0 ? t : -t;
    return NormalisedQuaternion(
        {a.x * (1 - t) + b.x * s, a.y * (1 - t) + b.y * s, a.z * (1 - t) + b.z * s, a.w * (1 - t) + b.w * s});
}

void MarkBoneWritten(Pose &pose, u32 bone, bool additive)
{
    pose.mWritten.Add(bone);
    // An additive write leaves the bit as it is: still set since the reset, or removed by an
    // earlier absolute value.
    if (!additive)
    {
        pose.mAdditive.Remove(bone);
    }
}

/// Returns true if the bone already has a value with which one of this kind can be blended.
static bool IsSameKind(const Pose &pose, u32 bone, bool additive)
{
    return pose.IsWritten(bone) && pose.IsAdditive(bone) == additive;
}

void BlendBonePosition(Pose &pose, u32 bone, const Vector3 &position, bool additive, f32 weight)
{
    if (bone >= pose.GetBoneCount())
    {
        return;
    }
    Vector3 &target = pose.mBones[bone].mPosition;
    // Full weight replaces the value, so it doesn't matter whether the bone was written or of
    // which kind it was.
    if (weight >= 1)
    {
        target = position;
    }
    else if (IsSameKind(pose, bone, additive))
    {
        target = LerpVector3(target, position, weight);
    }
    else if (additive && !pose.IsWritten(bone))
    {
        // An unwritten bone counts as no change, so the blend starts from zero: (4, 0, 0) at
        // weight 0.25 gives (1, 0, 0).
        target = position * weight;
    }
    else
    {
        // A partial value has nothing suitable to mix with here, so the target stays as it was.
        pose.mFlags |= Pose::IsIncomplete;
    }
}

void BlendBoneRotation(Pose &pose, u32 bone, const Quaternion &rotation, bool additive, f32 weight)
{
    if (bone >= pose.GetBoneCount())
    {
        return;
    }
    Quaternion &target = pose.mBones[bone].mRotation;
    if (weight >= 1)
    {
        target = rotation;
    }
    else if (IsSameKind(pose, bone, additive))
    {
        target = SlerpQuaternion(target, rotation, weight);
    }
    else if (additive && !pose.IsWritten(bone))
    {
        // The same start from no change as for positions, with the identity in place of zero.
        target = NlerpQuaternion(kNoTurn, rotation, weight);
    }
    else
    {
        pose.mFlags |= Pose::IsIncomplete;
        // Returns before the mark, so an unwritten bone stays unwritten and can still get the
        // reference later.
        return;
    }
    MarkBoneWritten(pose, bone, additive);
}

void BlendBoneTransform(Pose &pose, u32 bone, const BoneTransform &transform, bool additive, f32 weight)
{
    // The rotation marks the bone as written. If it came first, an additive position on an
    // unwritten bone would be blended with a leftover of an earlier update.
    BlendBonePosition(pose, bone, transform.mPosition, additive, weight);
    BlendBoneRotation(pose, bone, transform.mRotation, additive, weight);
}

static Quaternion PartOfTurn(const Quaternion &rotation, f32 weight)
{
    return weight >= 1 ? rotation : NlerpQuaternion(kNoTurn, rotation, weight);
}

void ApplyAdditivePosition(Pose &pose, u32 bone, const Vector3 &position, f32 weight)
{
    if (bone >= pose.GetBoneCount())
    {
        return;
    }
    BoneTransform &target = pose.mBones[bone];
    const f32 part = weight >= 1 ? 1 : weight;
    // The change is in the bone's own frame, so the current rotation turns it first. On a bone
    // turned by 90 degrees about z, (1, 0, 0) at weight 0.5 moves it by (0, 0.5, 0).
    target.mPosition = pose.IsWritten(bone)
                           ? target.mPosition + RotateVector3ByQuaternion(target.mRotation, position) * part
                           : position * part;
}

void ApplyAdditiveRotation(Pose &pose, u32 bone, const Quaternion &rotation, f32 weight)
{
    if (bone >= pose.GetBoneCount())
    {
        return;
    }
    Quaternion &target = pose.mBones[bone].mRotation;
    const Quaternion part = PartOfTurn(rotation, weight);
    if (pose.IsWritten(bone))
    {
        // Multiplied from the right, so the change turns the bone about its own axes and not about
        // those of its parent.
        target = target * part;
    }
    else
    {
        target = part;
        pose.mWritten.Add(bone); // as a change, which is what an unwritten bone counts as
    }
}

void ApplyAdditiveTransform(Pose &pose, u32 bone, const BoneTransform &delta, f32 weight)
{
    // The position has to come first: it needs the rotation from before the change, and the
    // written mark as it was.
    ApplyAdditivePosition(pose, bone, delta.mPosition, weight);
    ApplyAdditiveRotation(pose, bone, delta.mRotation, weight);
}

void SetBoneToReference(Pose &pose, u32 bone, const BoneTransform &reference)
{
    // Both an unwritten and an additive bone are overwritten, so a caller who wants to keep a
    // change must save it first. The bone index isn't checked here and must be in range.
    if (!IsSameKind(pose, bone, false))
    {
        pose.mBones[bone] = reference;
        MarkBoneWritten(pose, bone, false);
    }
}

void FillUnwrittenBones(Pose &pose, const Skeleton &skeleton, u32 first, u32 last)
{
    // The range includes its last bone. If that lies outside the pose or the skeleton, nothing is
    // filled, not even the part that would fit.
    if (last >= pose.GetBoneCount() || last >= skeleton.GetBoneCount())
    {
        return;
    }
    for (u32 bone = first; bone <= last; ++bone)
    {
        if (pose.IsWritten(bone) && !pose.IsAdditive(bone))
        {
            continue;
        }
        // Saved together with its written state, since setting the reference overwrites both. The
        // change is then put back on top: a reference height of 1 and a change of 0.2 along the
        // same axis give 1.2.
        const BoneTransform change = pose.mBones[bone];
        const bool isChanged = pose.IsWritten(bone);
        SetBoneToReference(pose, bone, skeleton.mReference[bone]);
        if (isChanged)
        {
            ApplyAdditiveTransform(pose, bone, change, 1);
        }
    }
}

/// Returns true if the pose has no value yet, and takes the new one or a part of it. Returns false if the two have to
/// be blended.
static bool HasNoChannel(Pose &pose, Pose::Flag channel)
{
    // The old state is read before the flag is set. A call therefore also claims the channel, and
    // a second call returns false.
    const bool hasNone = !(pose.mFlags & channel);
    pose.mFlags |= channel;
    return hasNone;
}

/// Returns true for an absolute value on top of an additive one, because the two can't be blended.
static bool RefuseOtherKind(Pose &pose, bool additive)
{
    // The root's motion has no kind of its own, so that of bone 0 stands for it. An additive value
    // on an absolute one isn't refused.
    const bool isRefused = !additive && pose.IsAdditive(0);
    pose.mFlags |= isRefused ? Pose::IsIncomplete : 0;
    return isRefused;
}

/// Turns the old vector by a part of the angle to the new one.
static Vector3 TurnTowards(const Vector3 &from, const Vector3 &to, f32 part)
{
    const Quaternion turn = QuaternionFromVectors(from, to);
    return RotateVector3ByQuaternion(SlerpQuaternion(kNoTurn, turn, part), from);
}

static Vector3 BlendSpeedAndDirection(const Vector3 &from, const Vector3 &to, f32 weight)
{
    const f32 fromSpeed = Length3(from);
    const f32 toSpeed = Length3(to);
    const f32 speed = weight <= 0 ? fromSpeed : fromSpeed + (toSpeed - fromSpeed) * weight;
    // A zero vector has no direction to turn from or to, and dividing by its length would fail.
    // The direction of the other one is used, so from rest to (4, 0, 0) at weight 0.5 gives (2, 0,
    // 0).
    if (fromSpeed == 0 || toSpeed == 0 || speed == 0)
    {
        return fromSpeed == 0 ? Normalised(to) * speed : Normalised(from) * speed;
    }
    // For (2, 0, 0) and (0, 0, 4) at weight 0.5 the speed is 3 in the direction halfway, about
    // (2.12, 0, 2.12). A plain blend would give (1, 0, 2), whose speed is just 2.24.
    return TurnTowards(from / fromSpeed, to / toSpeed, weight) * speed;
}

void BlendRootTranslation(Pose &pose, const Vector3 &velocity, bool additive, f32 weight, bool separateSpeed)
{
    if (weight >= 1)
    {
        pose.mRootTranslation = velocity;
        pose.mFlags |= Pose::HasRootTranslation;
    }
    else if (HasNoChannel(pose, Pose::HasRootTranslation))
    {
        // Unlike a bone, the root takes a partial absolute value even with nothing below, as if it
        // were blended with standing still.
        pose.mRootTranslation = velocity * weight;
    }
    else if (!RefuseOtherKind(pose, additive))
    {
        pose.mRootTranslation = separateSpeed ? BlendSpeedAndDirection(pose.mRootTranslation, velocity, weight)
                                              : LerpVector3(pose.mRootTranslation, velocity, weight);
    }
}

void AddRootTranslation(Pose &pose, const Vector3 &velocity, f32 weight)
{
    if (HasNoChannel(pose, Pose::HasRootTranslation))
    {
        pose.mRootTranslation = velocity * weight;
    }
    else
    {
        pose.mRootTranslation += velocity * (weight >= 1 ? 1 : weight);
    }
}

void FadeRootTranslation(Pose &pose, f32 weight)
{
    // The call has to stand before the weight test, or full weight would skip it and leave the
    // channel unclaimed.
    const bool isGone = HasNoChannel(pose, Pose::HasRootTranslation) || weight >= 1;
    pose.mRootTranslation = isGone ? Vector3{} : pose.mRootTranslation * (1 - weight);
}

void RotateRootTranslation(Pose &pose, const Quaternion &rotation)
{
    pose.mRootTranslation = RotateVector3ByQuaternion(rotation, pose.mRootTranslation);
}

static void SetRotationVector(Pose &pose, const Vector3 &vector)
{
    pose.mRootRotationAngle = Length3(vector);
    // Without a turn the old axis stays, which avoids a division by zero. The angle is never
    // negative, so a reversed turn shows as a reversed axis.
    if (pose.mRootRotationAngle != 0)
    {
        pose.mRootRotationAxis = vector / pose.mRootRotationAngle;
    }
}

void BlendRootRotation(Pose &pose, const Vector3 &axis, f32 speed, bool additive, f32 weight)
{
    if (weight >= 1)
    {
        pose.mRootRotationAxis = axis;
        pose.mRootRotationAngle = speed;
        pose.mFlags |= Pose::HasRootRotation;
    }
    else if (HasNoChannel(pose, Pose::HasRootRotation))
    {
        pose.mRootRotationAxis = axis;
        pose.mRootRotationAngle = speed * weight;
    }
    else if (!RefuseOtherKind(pose, additive))
    {
        // Turns about different axes are mixed as vectors, axis times speed. A speed of 2 about y
        // with a quarter of 4 about x gives (1, 1.5, 0), a speed of about 1.8.
        SetRotationVector(pose,
                          pose.mRootRotationAxis * (pose.mRootRotationAngle * (1 - weight)) + axis * (speed * weight));
    }
}

void AddRootRotation(Pose &pose, const Vector3 &axis, f32 speed, f32 weight)
{
    if (HasNoChannel(pose, Pose::HasRootRotation))
    {
        pose.mRootRotationAxis = axis;
        pose.mRootRotationAngle = speed * weight;
    }
    else
    {
        SetRotationVector(
            pose, pose.mRootRotationAxis * pose.mRootRotationAngle + axis * (speed * (weight >= 1 ? 1 : weight)));
    }
}

void FadeRootRotation(Pose &pose, f32 weight)
{
    const bool isGone = HasNoChannel(pose, Pose::HasRootRotation) || weight >= 1;
    // Only the speed fades, the axis is left alone: a speed of 4 at weight 0.25 becomes 3.
    pose.mRootRotationAngle = isGone ? 0 : pose.mRootRotationAngle * (1 - weight);
}

static void SetRootTransform(Pose &pose, const BoneTransform &transform)
{
    pose.mRootPosition = transform.mPosition;
    pose.mRootOrientation = transform.mRotation;
}

void BlendRootTransform(Pose &pose, const BoneTransform &transform, bool additive, f32 weight)
{
    if (weight >= 1)
    {
        SetRootTransform(pose, transform);
        pose.mFlags |= Pose::HasRootTransform;
    }
    else if (HasNoChannel(pose, Pose::HasRootTransform))
    {
        // The first value is a part of the way from the origin without a turn.
        SetRootTransform(pose, {transform.mPosition * weight, NlerpQuaternion(kNoTurn, transform.mRotation, weight)});
    }
    else if (!RefuseOtherKind(pose, additive))
    {
        SetRootTransform(pose,
                         {LerpVector3(pose.mRootPosition, transform.mPosition, weight),
                          SlerpQuaternion(pose.mRootOrientation, transform.mRotation, weight)});
    }
}

void ComposeRootTransform(Pose &pose, const BoneTransform &transform, f32 weight)
{
    const f32 part = weight >= 1 ? 1 : weight;
    const Quaternion turn = PartOfTurn(transform.mRotation, weight);
    if (HasNoChannel(pose, Pose::HasRootTransform))
    {
        SetRootTransform(pose, {transform.mPosition * part, turn});
    }
    else
    {
        // The position is added as it is, not turned by the current orientation as it would be for
        // a bone. The turn is multiplied from the right as there.
        SetRootTransform(pose, {pose.mRootPosition + transform.mPosition * part, pose.mRootOrientation * turn});
    }
}

void FadeRootTransform(Pose &pose, f32 weight)
{
    // As in the other fades, the channel is claimed first, whatever the weight. With nothing below
    // or at full weight the result is the default transform.
    const bool isGone = HasNoChannel(pose, Pose::HasRootTransform) || weight >= 1;
    SetRootTransform(pose,
                     isGone ? BoneTransform{}
                            : BoneTransform{pose.mRootPosition * (1 - weight),
                                            SlerpQuaternion(pose.mRootOrientation, kNoTurn, weight)});
}
}
