#include "render/models/model_instance.h"

#include "animation/bone_modifier.h"
#include "core/time/frame_timer.h"
#include "render/core/view.h"
#include "render/decals/decals.h"
#include "render/models/model_attachment.h"
#include "render/models/model_drawing.h"
#include "render/models/model_sounds.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
ModelInstance::ModelInstance(u32 model) : mTree(&mPosition)
{
    constexpr u64 kHiddenAtFirst = 0xfffe; // slots 1 to 15: wounds, other helmets
    std::fill(std::begin(mHiddenGroups), std::end(mHiddenGroups), 0);
    mHiddenGroups[0] = kHiddenAtFirst;
    SetModelPart(model, 0);
}

ModelInstance::ModelInstance(const ModelInstance &source) : ModelInstance(0u)
{
    CopyFrom(source, true, true);
}

ModelInstance::~ModelInstance()
{
    ForgetDrawnInstance(*this);
    DropModelDecals(*this);
    if (mParent)
    {
        for (ModelAttachment *attachment = mParent->mAttachments; attachment; attachment = attachment->mNext)
        {
            if (attachment->GetCarriedInstance() == this)
            {
                attachment->ForgetContent();
                attachment->Detach();
                break;
            }
        }
    }
    while (mAttachments)
    {
        mAttachments->Detach();
    }
    StopAllAnimationSounds(*this);
    for (BoneModifier *modifier : mAppliedModifiers)
    {
        modifier->Detach();
    }
    for (BoneModifier *modifier : mUpdatedModifiers)
    {
        modifier->Detach();
    }
}

void ModelInstance::CopyFrom(const ModelInstance &source, bool copyParts, bool cloneAttachments)
{
    while (mAttachments)
    {
        mAttachments->Detach();
    }
    for (u32 slot = 0; copyParts && slot < kParts; ++slot)
    {
        if (mParts[slot] != source.mParts[slot])
        {
            SetModelPart(source.mParts[slot] ? source.mParts[slot]->mId : 0, slot);
        }
    }
    SetModelTransform(source.mPosition, source.mOrientation);
    mClock = source.mClock;
    mClock.mGlow = nullptr; // that belongs to the other's owner
    mUsesRemap = source.mUsesRemap;
    mOwner = source.mOwner;
    mUserWord = source.mUserWord;
    mLightColour = source.mLightColour;
    std::copy(std::begin(source.mHiddenGroups), std::end(source.mHiddenGroups), mHiddenGroups);
    (void)CopyAnimationTree(mTree, source.mTree);
    InvalidateModelCaches();
    // Each copy goes to the head, so the last one comes first.
    DynamicArray<const ModelAttachment *> hanging;
    for (const ModelAttachment *other = cloneAttachments ? source.mAttachments : nullptr; other; other = other->mNext)
    {
        hanging.GrowAndAppend(other);
    }
    for (u32 i = hanging.GetCount(); i-- > 0;)
    {
        if (ModelAttachment *clone = hanging[i]->Clone())
        {
            clone->LinkTo(*this, true);
            clone->mFlags |= ModelAttachment::OwnsContent;
        }
    }
}

void ModelInstance::RebindAttachments(u32 slot, const ModelResource &before)
{
    for (ModelAttachment *attachment = mAttachments; attachment; attachment = attachment->mNext)
    {
        const ModelResource *model = attachment->mPart == slot ? &before : mParts[attachment->mPart];
        if (attachment->mLocator < 0 || attachment->mPart < slot || !model ||
            static_cast<u32>(attachment->mLocator) >= model->mLocators.GetCount())
        {
            continue;
        }
        const NameHash key = model->mLocators[attachment->mLocator].mKey;
        for (u32 part = slot; part < kParts; ++part)
        {
            const ModelLocator *locator = mParts[part] ? mParts[part]->FindLocator(key) : nullptr;
            if (locator)
            {
                attachment->mLocator = static_cast<i32>(locator - mParts[part]->mLocators.GetData());
                attachment->mPart = part;
                break;
            }
        }
    }
}

ModelResource *ModelInstance::SetModelPart(u32 model, u32 slot)
{
    if (slot >= kParts || (slot != 0 && !mParts[0]))
    {
        return nullptr;
    }
    ModelResource *found = model ? FindModelResource(model) : nullptr;
    if (found && slot != 0 && found->GetBoneCount() != mParts[0]->GetBoneCount())
    {
        return found;
    }
    ModelResource *before = mParts[slot];
    constexpr u32 kInside = 2; // marks are on the skin
    if (found != before && slot != kInside)
    {
        DropModelDecals(*this);
    }
    mParts[slot] = found;
    mPartCount += (found != nullptr) - (before != nullptr);
    if (slot == 0)
    {
        mTree.mSkeleton = found ? &found->mSkeleton : nullptr;
        InvalidateModelCaches();
    }
    if (found && before)
    {
        RebindAttachments(slot, *before);
    }
    mLocatorCache.ClearHashTable();
    MergeBoneBoxes();
    return found;
}

void ModelInstance::MergeBoneBoxes()
{
    mMergedBoxes.TruncateArray(0);
    if (mPartCount < 2 || !mParts[0] || !mMergedBoxes.ReserveArray(GetBoneCount()))
    {
        return;
    }
    for (u32 bone = 0; bone < GetBoneCount(); ++bone)
    {
        Bounds merged, box;
        for (const ModelResource *part : mParts)
        {
            if (part && part->GetBoneBounds(bone, box))
            {
                merged.IncludeBounds(box);
            }
        }
        mMergedBoxes.AppendToArray(merged);
    }
}

bool ModelInstance::GetBoneBounds(u32 bone, Bounds &outBox) const
{
    if (mPartCount < 2)
    {
        return mParts[0] && mParts[0]->GetBoneBounds(bone, outBox);
    }
    if (bone >= mMergedBoxes.GetCount() || mMergedBoxes[bone].x.mMin > mMergedBoxes[bone].x.mMax)
    {
        return false;
    }
    outBox = mMergedBoxes[bone];
    return true;
}

void ModelInstance::SetModelTransform(const Vector3 &position, const Matrix3 &orientation)
{
    constexpr f32 kSmall = 1e-6f;
    const Vector3 way = position - mPosition;
    if (Dot3(way, way) < kSmall && Matrix3x3NearlyEqual(orientation, mOrientation, kSmall))
    {
        return;
    }
    ++mTransformCount;
    mPosition = position;
    mOrientation = orientation;
    mRotation = QuaternionFromMatrix3(orientation);
    if (mRig && mRigStamp == mTree.mUpdateCount)
    {
        UndoRig(); // its feet stand where the ground was under the old place
    }
}

/// Restores the pose from before the rig. If it is out of date, samples the clips again.
void ModelInstance::UndoRig()
{
    Pose &pose = mTree.GetPose();
    const bool hasClips =
        mClipStamp == mTree.mUpdateCount && mAppliedModifiers.IsEmpty() && mClipBones.GetCount() == pose.GetBoneCount();
    if (!hasClips)
    {
        ResampleAnimationTree(mTree);
        return;
    }
    std::copy(mClipBones.begin(), mClipBones.end(), pose.mBones.begin());
    KeepSampledTree(mTree);
    mClipStamp = mTree.mUpdateCount;
}

void ModelInstance::InvalidateModelCaches()
{
    ResetAnimationTreeStamps(mTree);
    mBounds.mBoxStamp = 0;
    mBounds.mSeenBoxStamp = 0;
    mBounds.mSeenTransformCount = 0;
    mBounds.mRadius = -1;
    mMatrices.mStamp = 0;
    mRigStamp = 0;
    mClipStamp = 0;
    mLocatorCache.ClearHashTable();
    for (ModelAttachment *attachment = mAttachments; attachment; attachment = attachment->mNext)
    {
        attachment->mPoseStamp = ModelAttachment::kNoStamp;
    }
}

void ModelInstance::GetModelPose(f32 dt, bool updateSounds)
{
    TickModelAnimation(dt, true);
    if (mSoundFrame != gFrameTimer.mFrameCounter)
    {
        mSoundFrame = gFrameTimer.mFrameCounter;
        if (updateSounds)
        {
            UpdateModelSoundEmitters(*this);
        }
    }
}

void ModelInstance::TickModelAnimation(f32 dt, bool force)
{
    const f32 step = dt == kFrameTime ? gFrameTimer.mScaledFrameTime : dt;
    if (force || mAnimationFrame != gFrameTimer.mFrameCounter)
    {
        mAnimationFrame = gFrameTimer.mFrameCounter;
        mClock.mTime += mClock.mSpeed * step;
        AdvanceAnimationTree(mTree, step, force);
        for (BoneModifier *modifier : mUpdatedModifiers)
        {
            modifier->Update(step);
        }
    }
    for (ModelAttachment *next, *attachment = mAttachments; attachment; attachment = next)
    {
        next = attachment->mNext;
        attachment->Tick(step, force);
        if (attachment->IsFinished())
        {
            ReleaseAttachment(*attachment);
        }
    }
}

bool ModelInstance::IsStill() const
{
    return mTree.mPlayers.IsEmpty() && mUpdatedModifiers.IsEmpty() && !mAttachments && !mSounds;
}

void ModelInstance::AddBoneModifier(BoneModifier &modifier, bool isUpdated, bool isApplied)
{
    if (isUpdated)
    {
        mUpdatedModifiers.GrowAndAppend(&modifier);
    }
    if (isApplied)
    {
        mAppliedModifiers.GrowAndAppend(&modifier);
    }
}

void ModelInstance::RemoveBoneModifier(BoneModifier &modifier)
{
    for (DynamicArray<BoneModifier *> *list : {&mUpdatedModifiers, &mAppliedModifiers})
    {
        BoneModifier **found = std::find(list->begin(), list->end(), &modifier);
        if (found != list->end())
        {
            list->RemoveArrayElements(static_cast<u32>(found - list->begin()));
        }
    }
}

u32 ModelInstance::SelectLastBone(PoseDetail detail)
{
    const ModelResource &model = *mParts[0];
    const u32 last = model.GetBoneCount() - 1;
    if (detail == PoseDetail::Full)
    {
        return last;
    }
    u32 limit = detail == PoseDetail::Least ? model.mBoneDetails[2].mLastBone : last;
    if (detail == PoseDetail::ByDistance)
    {
        const RenderView &view = GetCurrentView();
        const f32 distance = 2 * view.mVertical.mAngle * Length3(mPosition - view.mPosition);
        for (const BoneDetail &entry : model.mBoneDetails)
        {
            if (entry.mDistance > distance)
            {
                break;
            }
            limit = entry.mLastBone;
        }
    }
    return std::min(limit, last);
}

/// Returns false if the whole pose was already there.
bool ModelInstance::SampleClips(PoseDetail detail)
{
    const u32 last = SelectLastBone(detail);
    if (mClipStamp == mTree.mUpdateCount)
    {
        if (mLastClipBone == last && mAppliedModifiers.IsEmpty())
        {
            mTree.mBonesStamp = mTree.mUpdateCount;
            return true;
        }
        ResampleAnimationTree(mTree); // it is nearer or farther now
    }
    if (!SampleTreeBones(mTree, last))
    {
        return false;
    }
    for (BoneModifier *modifier : mAppliedModifiers)
    {
        modifier->Apply(1, last);
    }
    if (mRig)
    {
        mClipStamp = mClipBones.CopyArray(mTree.GetPose().mBones) ? mTree.mUpdateCount : 0;
        mLastClipBone = last;
    }
    return true;
}

void ModelInstance::GetAnimatedPose(PoseDetail detail)
{
    if (!mParts[0] || mTree.mBonesStamp == mTree.mUpdateCount || !SampleClips(detail))
    {
        return;
    }
    if (mRig && mIsRigOn && detail != PoseDetail::Least && mRigStamp != mTree.mUpdateCount)
    {
        mRigStamp = mTree.mUpdateCount;
        mRig->ApplyToPose(*this);
    }
    PassPoseToAttachments();
}

void ModelInstance::SetGroupShown(u32 slot, bool shown)
{
    if (slot < kVisibilitySlots)
    {
        const u64 bit = u64(1) << (slot % 64);
        u64 &word = mHiddenGroups[slot / 64];
        word = shown ? word & ~bit : word | bit;
    }
}

bool ModelInstance::IsGroupShown(i32 slot) const
{
    return static_cast<u32>(slot) >= kVisibilitySlots || !(mHiddenGroups[slot / 64] >> (slot % 64) & 1);
}

void ModelInstance::SetModelUserWord(f32 word, bool toAttachments)
{
    mUserWord = word;
    for (ModelAttachment *hanging = toAttachments ? mAttachments : nullptr; hanging; hanging = hanging->mNext)
    {
        hanging->SetUserWord(word, toAttachments);
    }
}

void ModelInstance::SetModelLightColour(const Vector3 &colour, bool toAttachments)
{
    mLightColour = colour;
    for (ModelAttachment *hanging = toAttachments ? mAttachments : nullptr; hanging; hanging = hanging->mNext)
    {
        hanging->SetLightColour(colour, toAttachments);
    }
}

void ModelInstance::SetMaterialsRemapped(bool remapped)
{
    mUsesRemap = remapped;
    for (ModelAttachment *hanging = mAttachments; hanging; hanging = hanging->mNext)
    {
        if (ModelInstance *carried = hanging->GetCarriedInstance())
        {
            carried->SetMaterialsRemapped(remapped);
        }
    }
}

void ModelInstance::UpdateModelInstance(u32 drawFlags, u32 viewMask)
{
    if (!mParts[0])
    {
        return;
    }
    GetAnimatedPose();
    if (!(drawFlags & MovesOnly))
    {
        mDrawFrame = gFrameTimer.mFrameCounter;
        DrawModelItem(*this, viewMask, drawFlags);
    }
    const u32 passed = drawFlags & ~OnlyItself;
    for (ModelAttachment *attachment = mAttachments; attachment; attachment = attachment->mNext)
    {
        ModelPlace place;
        if (attachment->GetAttachmentTransform(place))
        {
            attachment->SetTransform(place, (passed & ~attachment->mClearDrawFlags) | attachment->mSetDrawFlags);
        }
    }
}

void ModelInstance::SubmitForDrawing(const Vector3 &position)
{
    MoveLightingRecord(mLighting, position);
    UpdateObjectLighting(mLighting, IsDrawingTranslucentModels());
}

void ModelInstance::PlayEventSound(u32 event, const void *set, const Vector3 &position, u32 flags)
{
    PlayModelEventSound(*this, event, set, position, flags);
}
}
