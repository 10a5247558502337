#include "world/model_object.h"

#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "physics/collision/still_boxes.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"
#include "world/compound_object.h"
#include "world/container_record.h"
#include "world/object_events.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kUsualMass = 30;        // kilograms
static constexpr f32 kTransitionTime = 0.1f; // seconds

bool gIsSightTest = false;

ModelObject::ModelObject(ModelTemplate &objectTemplate, ContainerRecord &record)
    : WorldObject(objectTemplate, record), mStartTime(gFrameTimer.mScaledTime), mDrawingLevel(record.mDrawingLevel)
{
    const u32 model = objectTemplate.mModel;
    mModel = FindModelResource(model) ? new (std::nothrow) ModelInstance(model) : nullptr;
}

ModelObject::~ModelObject()
{
    if (mDrawnPath != kNoPath)
    {
        mRecord.mDrawn.RemoveTreeMapEntry(mDrawnPath);
    }
    DestroyBody();
    delete mModel;
}

static AnimationWeightModifier *MakeTransitionLink(const ModelTemplate &model)
{
    if (model.mTransitionSwitches[1])
    {
        return new CrossFadeEnvelopeModifier(kTransitionTime);
    }
    EnvelopeWeightModifier *link = new EnvelopeWeightModifier(kTransitionTime);
    link->mPlayOnHold = true;
    return link;
}

/// Goes on where the replaced model of the same series was, or blends from there if that one had another clip.
void ModelObject::StartClip(const CompoundObject *compound)
{
    const ModelTemplate &model = GetTemplate();
    AnimationTree &tree = mModel->GetAnimationTree();
    const InterruptedClip *last =
        compound && model.ContinuesSeries() ? compound->FindInterruptedClip(model.mSeries) : nullptr;
    AnimationWeightModifier *link = nullptr;
    if (last && last->mClip != model.mClip)
    {
        if (AnimationClipPlayer *old = AddAnimationPlayerAutoId(tree, last->mPlayerFlags, 0, last->mClip, nullptr))
        {
            SetAnimationNodePosition(*old, last->mPosition);
            old->RequestPlay();
            link = MakeTransitionLink(model);
        }
    }
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(tree, model.mPlayerFlags, 0, model.mClip, link);
    if (!player)
    {
        return;
    }
    const f32 start = model.mFlags & ModelTemplate::StartsAnywhere && mClipStart == 0 ? RandomUnitFloat() : mClipStart;
    SetAnimationNodePosition(*player, last && !link ? last->mPosition : start);
    if (!link || model.mTransitionSwitches[1])
    {
        player->RequestPlay(); // else the link does
    }
    mClipPlayer = player->mId;
}

f32 ModelObject::GetClipPosition() const
{
    constexpr f32 kBeforeEnd = 0.9999f; // who begins there again still comes to the end
    const AnimationClipPlayer *player =
        mModel && mClipPlayer ? FindAnimationNode(mModel->GetAnimationTree(), mClipPlayer) : nullptr;
    return player ? std::min(player->GetPosition(), mAwaitsClipEnd ? kBeforeEnd : 1) : 0;
}

void ModelObject::SetValue(f32 value)
{
    if (!GetTemplate().KeepsValue())
    {
        return;
    }
    mClipStart = value;
    if (AnimationClipPlayer *player =
            mModel && mClipPlayer ? FindAnimationNode(mModel->GetAnimationTree(), mClipPlayer) : nullptr)
    {
        SetAnimationNodePosition(*player, value);
    }
}

// Its body

void ModelObject::CreateBody()
{
    const ModelResource *resource = mModel->GetPart(0);
    const u32 flags = GetTemplate().mFlags;
    if (!resource || !resource->mShape)
    {
        return;
    }
    mBody = CreatePhysicsComponent(flags & ModelTemplate::FixedBody ? BodyKind::Fixed
                                   : IsFree()                       ? BodyKind::Free
                                                                    : BodyKind::OwnerMoved);
    if (!mBody)
    {
        return;
    }
    mBody->SetPhysicsComponentShapeFromBox(resource->mShape);
    mBody->SetPhysicsBodyFlag(BodyReportsImpacts, IsFree());
    const f32 mass = GetBlueprintFloat(GetTemplate().FindObjectBlueprint(), HashName("Mass"), kUsualMass);
    mBody->SetPhysicsBodyInverseMass(1 / (mass > 0 ? mass : kUsualMass));
    if (flags & ModelTemplate::PassesRays)
    {
        constexpr u32 kPassedByCameras = 0x4;
        mBody->SetPhysicsBodyCollisionCategory(kPassedByCameras);
    }
    if (Has(Placed))
    {
        PlaceBody(mPosition, mOrientation);
    }
}

void ModelObject::DestroyBody()
{
    if (mBody)
    {
        RemoveFromBodySyncList(mBody->GetBodyId());
        DestroyPhysicsBody(mBody);
        mBody = nullptr;
    }
    mFlags &= ~BodyMoves;
}

void ModelObject::PlaceBody(const Vector3 &position, const Matrix3 &orientation)
{
    mBody->SetPhysicsBodyOrientation(orientation);
    mBody->SetPhysicsBodyPosition(position);
}

/// A free body moves the object, unless something holds it.
void ModelObject::ChooseBodyKind()
{
    const bool isFixed = GetTemplate().mFlags & ModelTemplate::FixedBody;
    const bool moves = mBody && IsFree() && !isFixed && !Has(Carried | StaysAsleep | HeldByBlock);
    SetFlag(BodyMoves, moves);
    if (!mBody || (isFixed && !Has(Carried)))
    {
        return;
    }
    const BodyKind kind = moves ? BodyKind::Free : BodyKind::OwnerMoved;
    if (mBody->GetKind() != kind)
    {
        mBody->SetPhysicsComponentMode(kind);
    }
    if (moves && mPath != kNoPath)
    {
        AddToBodySyncList(mBody->GetBodyId(), GetReference());
    }
    else
    {
        RemoveFromBodySyncList(mBody->GetBodyId());
    }
}

void ModelObject::RefreshBodyActivity()
{
    const bool isInactive = Has(Inactive) || (Has(Carried) && mRecord.mIsWorn);
    if (mBody && mBody->IsPhysicsBodyInactive() != isInactive)
    {
        mBody->SetPhysicsBodyInactive(isInactive);
    }
}

void ModelObject::SetInactive(bool isInactive)
{
    SetFlag(Inactive, isInactive);
    RefreshBodyActivity();
}

BodyStateRecord ModelObject::GetBodyState() const
{
    return mBody ? mBody->FillBodyStateRecord()
                 : BodyStateRecord{mPosition, QuaternionFromMatrix3(mOrientation), {}, {}};
}

// Joining a container

/// Asks for the right to move by itself, where somebody counts those that do.
void ModelObject::AskForPhysicsBlock(AttachContext &context)
{
    const u32 flags = GetTemplate().mFlags;
    constexpr u32 kWantsOne = ModelTemplate::WantsPhysicsBlock | ModelTemplate::FreeBody | ModelTemplate::OwnPart;
    constexpr u32 kWaitsForOne = ModelTemplate::WaitsForPhysicsBlock | ModelTemplate::FreeBody;
    ++context.mBlockRequests;
    if (!context.mAssigner)
    {
        return;
    }
    const u32 key = flags & ModelTemplate::OwnPart || mPath == kNoPath ? mPath : mPath >> 8;
    const bool isGranted = context.mAssigner->AssignBlock(
        *mBody, key, mPath, (flags & kWantsOne) == kWantsOne, flags & ModelTemplate::AsksForBlockFirst);
    SetFlag(HasPhysicsBlock, isGranted);
    SetFlag(HeldByBlock, !isGranted && (flags & kWaitsForOne) == kWaitsForOne);
}

/// When its clip has ended, its body falls, or rules of its compound run.
void ModelObject::ScheduleClipEnd()
{
    const AnimationClipPlayer *player =
        mClipPlayer ? FindAnimationNode(mModel->GetAnimationTree(), mClipPlayer) : nullptr;
    f32 left = player && player->GetClip() ? player->GetClip()->mDuration * (1 - player->GetPosition()) : 0;
    if (left <= 0 || player->HasFlag(AnimationNode::Loop))
    {
        return;
    }
    left += player->mOwnLink && !GetTemplate().mTransitionSwitches[1] ? kTransitionTime : 0; // it waits
    const u32 flags = GetTemplate().mFlags;
    if (const f32 speed = GetTemplate().mSpeed;
        flags & (ModelTemplate::HasSpeed | ModelTemplate::RealTimeSpeed) && speed > 0)
    {
        left /= speed;
    }
    if (IsFree() && !(flags & ModelTemplate::FixedBody) && flags & ModelTemplate::ClipFreesBody)
    {
        mFlags |= StaysAsleep;
        mAwaitsClipEnd = true;
        ScheduleObjectEvent(left, GetReference(), WakeEvent);
    }
    const CompoundObject *compound = FindOuterCompound(mOuter);
    if (compound && compound->WaitsForTrigger(mTemplate.mId))
    {
        mAwaitsClipEnd = true;
        ScheduleObjectEvent(left, GetReference(), TriggerEvent);
    }
}

void ModelObject::UpdateDrawnTree()
{
    const u32 path = mModel && !Has(LostBody) ? mPath : kNoPath;
    if (path != mDrawnPath)
    {
        if (mDrawnPath != kNoPath)
        {
            mRecord.mDrawn.RemoveTreeMapEntry(mDrawnPath);
        }
        mDrawnPath = path != kNoPath && mRecord.mDrawn.InsertTreeMapEntry(path, this) ? path : kNoPath;
    }
    mFeatures = mDrawnPath != kNoPath ? mFeatures | IsDrawn : mFeatures & ~IsDrawn;
}

void ModelObject::Attach(WorldObject *outer, AttachContext &context)
{
    const bool isNew = !Has(Attached);
    const u32 flags = GetTemplate().mFlags;
    WorldObject::Attach(outer, context);
    mFlags &= ~(LeadsPlaces | GivesPlaces | HasPhysicsBlock | HeldByBlock);
    if (Has(LostBody))
    {
        DestroyBody();
    }
    else if (mModel && !mBody)
    {
        CreateBody();
    }
    if (isNew && mModel && GetTemplate().mClip != 0)
    {
        StartClip(FindOuterCompound(outer));
        ScheduleClipEnd();
    }
    if (!(flags & ModelTemplate::OwnPart))
    {
        mFlags |= GivesPlaces;
        const bool isFree = (flags & (ModelTemplate::FreeBody | ModelTemplate::FixedBody)) == ModelTemplate::FreeBody;
        SetFlag(LeadsPlaces, isFree && (mBody || Has(LostBody)));
    }
    ChooseBodyKind();
    if (mBody)
    {
        mBody->SetPhysicsBodyOwner(mOwnerEntity);
        ++context.mBodies;
        if (Has(BodyMoves))
        {
            AskForPhysicsBlock(context);
            ChooseBodyKind();
        }
        RefreshBodyActivity();
    }
    UpdateDrawnTree();
    if (mModel)
    {
        mModel->mOwner = mOwnerEntity;
        const bool isSeen = !Has(LostBody | Hidden);
        context.mDrawnModels += isSeen && !(GetTemplate().mDrawFlags & ModelTemplate::NoShadow);
        context.mRayModels += !Has(LostBody) && !(flags & ModelTemplate::PassesRays);
        if (mClipPlayer)
        {
            JoinUpdateList();
        }
    }
}

void ModelObject::MarkDirty()
{
    constexpr u32 kMovesAnyway = ModelTemplate::WaitsForPhysicsBlock | ModelTemplate::FreeBody;
    if ((GetTemplate().mFlags & kMovesAnyway) == kMovesAnyway)
    {
        return;
    }
    mFlags |= Carried;
    ChooseBodyKind();
    RefreshBodyActivity();
}

void ModelObject::JoinUpdateList()
{
    AddToUpdateList(GetReference());
}

ModelObject *ModelObject::FindLocatorModel(NameHash key)
{
    for (u32 slot = 0; mModel && slot < mModel->GetPartCount(); ++slot)
    {
        if (mModel->GetPart(slot) && mModel->GetPart(slot)->FindLocator(key))
        {
            return this;
        }
    }
    return nullptr;
}

WorldObject *ModelObject::FindByBodyId(i32 id)
{
    return mBody && mBody->GetBodyId() == id ? this : nullptr;
}

// Where it is

void ModelObject::PlaceModel(const Vector3 &position, const Matrix3 &orientation)
{
    if (mModel)
    {
        mModel->SetModelTransform(position, orientation);
        RefreshBounds();
    }
    mHasBounds = mModel != nullptr;
    NoteStillObjectsMoved();
}

void ModelObject::SetTransform(const Vector3 &position, const Matrix3 &orientation)
{
    if (mBody)
    {
        PlaceBody(position, orientation);
    }
    PlaceModel(position, orientation);
    WorldObject::SetTransform(position, orientation);
}

void ModelObject::MoveTo(const Vector3 &position, const Matrix3 &orientation)
{
    if (mBody && !Has(BodyMoves))
    {
        PlaceBody(position, orientation);
    }
    SetTransformEx(position, orientation, true);
}

void ModelObject::SetTransformEx(const Vector3 &position, const Matrix3 &orientation, bool updateOuter)
{
    Vector3 place = position;
    Matrix3 turn = orientation;
    if (Has(BodyMoves))
    {
        const BodyPlace drawn = mBody->GetDrawnPlace();
        place = drawn.mPosition;
        turn = drawn.mOrientation;
    }
    else if (mBody && !Has(StaysAsleep))
    {
        PlaceBody(position, orientation);
    }
    PlaceModel(place, turn);
    WorldObject::SetTransformEx(place, turn, updateOuter);
}

void ModelObject::SyncFromBody()
{
    if (!Has(BodyMoves))
    {
        return;
    }
    const BodyPlace drawn = mBody->GetDrawnPlace();
    if (IsSamePlace(drawn.mPosition, drawn.mOrientation, mPosition, mOrientation))
    {
        return;
    }
    SetTransformEx(drawn.mPosition, drawn.mOrientation, false);
    if (CompoundObject *compound = FindOuterCompound(mOuter))
    {
        compound->OnMemberMoved(*this);
    }
}

// Events

/// Returns the velocity of the root at the end of the clip, in metres a second.
static Vector3 GetVelocityAtClipEnd(ModelInstance &model, u32 playerId)
{
    constexpr f32 kMoment = 1.0f / 60; // seconds
    AnimationTree &tree = model.GetAnimationTree();
    AnimationClipPlayer *player = FindAnimationNode(tree, playerId);
    const f32 duration = player ? player->GetDuration() : 0;
    if (!tree.mSkeleton || duration <= kMoment)
    {
        return {};
    }
    BoneTransform places[2];
    const f32 position = player->GetPosition();
    bool hasPlaces = true;
    for (u32 i = 0; i < 2; ++i)
    {
        SetAnimationNodePosition(*player, i == 0 ? 1 - kMoment / duration : 1);
        hasPlaces = player->SampleBoneTransform(*tree.mSkeleton, 0, places[i]) && hasPlaces;
    }
    SetAnimationNodePosition(*player, position);
    const Vector3 way = hasPlaces ? places[1].mPosition - places[0].mPosition : Vector3();
    return ToWorld(model.GetOrientation(), way) / kMoment;
}

void ModelObject::HandleEvent(u32 event)
{
    mAwaitsClipEnd = false;
    if (event == TriggerEvent)
    {
        if (CompoundObject *compound = FindOuterCompound(mOuter))
        {
            compound->RunTriggers(mTemplate.mId);
        }
        return;
    }
    if (event != WakeEvent || !Has(StaysAsleep))
    {
        return;
    }
    // It goes on as its clip moved it.
    mFlags &= ~StaysAsleep;
    ModelPlace root;
    if (mBody && mModel->GetBoneModelSpaceTransform(0, root, true))
    {
        PlaceBody(root.mPosition, root.mOrientation);
    }
    ChooseBodyKind();
    if (!Has(BodyMoves))
    {
        return;
    }
    mBody->SetPhysicsComponentVelocities(GetVelocityAtClipEnd(*mModel, mClipPlayer), {});
    mBody->WakeComponentBody();
}

/// Advances the clip. The body follows its root if the template says so.
void ModelObject::Update()
{
    if (!mModel || Has(Hidden))
    {
        return;
    }
    const ModelTemplate &model = GetTemplate();
    const f32 step = model.mFlags & ModelTemplate::RealTimeSpeed ? (gFrameTimer.mPaused ? 0 : gFrameTimer.mFrameTime)
                                                                 : gFrameTimer.mScaledFrameTime;
    const bool hasSpeed = model.mFlags & (ModelTemplate::RealTimeSpeed | ModelTemplate::HasSpeed);
    mModel->GetModelPose(hasSpeed ? step * model.mSpeed : ModelInstance::kFrameTime);
    ModelPlace root;
    if (mBody && !Has(BodyMoves) && model.mPlayerFlags & ModelTemplate::FollowsRoot &&
        mModel->GetBoneModelSpaceTransform(0, root, true))
    {
        PlaceBody(root.mPosition, root.mOrientation);
    }
    const Bounds before = mBounds;
    RefreshBounds();
    if (__builtin_memcmp(&before, &mBounds, sizeof(before)) != 0)
    {
        mHasBounds = true;
        NoteStillObjectsMoved();
        if (CompoundObject *compound = FindOuterCompound(mOuter))
        {
            compound->OnMemberMoved(*this);
        }
    }
}

// Questions of the renderer and of rays

bool ModelObject::IsPoseDelayed() const
{
    const ModelTemplate &model = GetTemplate();
    return (gFrameTimer.mScaledTime < mStartTime + model.mPoseDelay) !=
           ((model.mFlags & ModelTemplate::DelayInverted) != 0);
}

/// A lamp's glass flickers as its light does.
void ModelObject::UpdateGlow()
{
    constexpr u32 kModulated = ModelTemplate::GlowsInColour | ModelTemplate::GlowsByStrength;
    const ModelTemplate &model = GetTemplate();
    if (!(model.mFlags & (kModulated | ModelTemplate::GlowsWhileShown)))
    {
        return;
    }
    mGlow = {.mStrength = model.mScales[0], .mColour = {1, 1, 1, 0}};
    mModel->mClock.mGlow = &mGlow;
    if (model.mFlags & ModelTemplate::GlowsWhileShown && !Has(Shown))
    {
        return;
    }
    ColourModulation modulation;
    const bool isModulated = model.mFlags & kModulated && mOuter && mOuter->UpdateModulation(modulation);
    SetFlag(IsModulated, isModulated);
    mGlow.mIsOn = isModulated || !(model.mFlags & kModulated);
    if (model.mFlags & ModelTemplate::GlowsByStrength)
    {
        mGlow.mStrength *= modulation.mIntensity;
    }
    if (model.mFlags & ModelTemplate::GlowsInColour)
    {
        mGlow.mColour = {modulation.mRed, modulation.mGreen, modulation.mBlue, 0};
        mGlow.mColourShare = model.mScales[1];
    }
}

void ModelObject::UpdatePose(u32 drawFlags, const ObjectFilter &)
{
    if (!mModel || Has(Hidden) || !IsInView())
    {
        return;
    }
    const bool isUnseen = Has(LostBody) || IsPoseDelayed();
    UpdateGlow();
    if (!mClipPlayer)
    {
        mModel->TickModelAnimation(); // moves the pictures of its materials
    }
    mModel->UpdateModelInstance(drawFlags | (isUnseen ? u32(ModelInstance::MovesOnly) : 0));
}

void ModelObject::VisitModel(void (*visit)(ModelInstance &model, void *argument), void *argument)
{
    if (mModel && !Has(Hidden | LostBody) && !IsPoseDelayed())
    {
        visit(*mModel, argument);
    }
}

bool ModelObject::GetBoundingSphere(f32 &outRadius, Vector3 &outCentre)
{
    if (!mModel)
    {
        return false;
    }
    const ModelBounds &bounds = mModel->GetModelBoundingSphere();
    outRadius = bounds.mRadius;
    outCentre = bounds.mCentre;
    return bounds.mRadius > 0;
}

bool ModelObject::GetBounds(Bounds &outBounds)
{
    if (mHasBounds)
    {
        outBounds = mBounds;
    }
    return mHasBounds;
}

void ModelObject::RefreshBounds()
{
    if (mModel)
    {
        const ModelResource *resource = mClipPlayer || mModel->GetAttachments() ? nullptr : mModel->GetPart(0);
        if (resource)
        {
            // A stiff one needs no pose for this.
            mBounds = TransformBoxBounds(GetModelResourceBounds(*resource), mModel->GetOrientation(), false);
            const Vector3 &place = mModel->GetPosition();
            for (u32 axis = 0; axis < 3; ++axis)
            {
                mBounds[axis].mMin += place[axis];
                mBounds[axis].mMax += place[axis];
            }
        }
        else
        {
            mModel->GetModelBounds(mBounds);
        }
    }
    mHasBounds = mModel != nullptr;
}

bool ModelObject::TestRay(const RayQuery &query, RayHit &hit)
{
    const ModelTemplate &model = GetTemplate();
    if (!mModel || model.mFlags & ModelTemplate::PassesRays || Has(Hidden | LostBody) ||
        (gIsSightTest && model.mPassesSight) ||
        !mModel->RayTestModel(mModel->GetPosition(), mModel->GetOrientation(), query, hit))
    {
        return false;
    }
    hit.mPart = i32(mPath);
    return true;
}
}
