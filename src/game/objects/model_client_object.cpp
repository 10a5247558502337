#include "game/objects/model_client_object.h"

#include "audio/dialogue/dialogue.h"
#include "audio/dialogue/dialogue_data.h"
#include "audio/sounds/play_sound.h"
#include "effects/world/effect_attachment.h"
#include "entity/core/transform_interpolator.h"
#include "entity/messages/message_router.h"
#include "game/moves/framework/move_manager.h"
#include "game/objects/animation_entries.h"
#include "game/objects/physical_object.h"

namespace Kovra
{
namespace
{
constexpr f32 kFarthestMove = 15; // metres between two positions; beyond that it was teleported

constinit ClassInstanceTable<ModelClientObject> sObjects{256};
}

ModelClientObject *FindModelClientObject(EntityId id)
{
    return sObjects.FindClassInstance(id);
}

ModelClientObject::ModelClientObject(u16 classId, EntityId id) : PlacedClientObject(classId, id)
{
    sObjects.AddClassInstance(*this);
    AddCollidableObject(this);
    JoinClientUpdateList();
}

ModelClientObject::~ModelClientObject()
{
    delete mMoveManager;
    DestroyModel();
    RemoveCollidableObject(this);
    sObjects.RemoveClassInstance(*this);
}

void ModelClientObject::Shutdown()
{
    SetAbsent(false);
    delete mMoveManager;
    mMoveManager = nullptr;
    StopSound(&mDialogue);
    StopSound(&mSound);
    DestroyModel();
    PlacedClientObject::Shutdown();
}

// Position

Vector3 ModelClientObject::GetPosition() const
{
    Vector3 position;
    Matrix3 orientation;
    return FindAttachedPlace(position, orientation) ? position : PlacedClientObject::GetPosition();
}

Matrix3 ModelClientObject::GetOrientation() const
{
    Vector3 position;
    Matrix3 orientation;
    return FindAttachedPlace(position, orientation) ? orientation : PlacedClientObject::GetOrientation();
}

void ModelClientObject::SetTransform(const Vector3 &position, const Matrix3 &rotation)
{
    if (GetInterpolator())
    {
        GetInterpolator()->Reset(); // earlier samples no longer count
    }
    Wake();
    PlacedClientObject::SetTransform(position, rotation);
}

void ModelClientObject::SetClientTransform(const Vector3 &position, const Quaternion &rotation, f32 time)
{
    const Vector3 way = position - PlacedClientObject::GetPosition();
    if (!mHasTransform || Dot3(way, way) > kFarthestMove * kFarthestMove || !StartInterpolation())
    {
        StartClientTransform(position, rotation, time);
        return;
    }
    GetInterpolator()->AddSample(position, rotation, time);
}

void ModelClientObject::StartClientTransform(const Vector3 &position, const Quaternion &rotation, f32 time)
{
    mHasTransform = true;
    ModelClientObject::SetTransform(position, MatrixFromQuaternion(rotation));
    if (GetInterpolator())
    {
        GetInterpolator()->Reset(); // that sample counts from its arrival, so the object would race to the next one
        GetInterpolator()->AddSample(position, rotation, time);
    }
}

void ModelClientObject::SetHiddenByOwner(bool isHidden)
{
    const FlagPayload flag{isHidden};
    SendEntityMessage(*this, CreateEntityMessage(MessageId::HideByOwner, flag, GetClassId()));
    SetHiddenBit2(isHidden);
}

Bounds ModelClientObject::GetRayBounds() const
{
    Bounds box;
    GetBounds(box);
    if (box.x.mMin > box.x.mMax)
    {
        box.IncludePoint(GetPosition());
        return box;
    }
    const Vector3 centre = box.GetCentre();
    const f32 radius = Length3(box.GetHalfExtents());
    return {{centre.x - radius, centre.x + radius},
            {centre.y - radius, centre.y + radius},
            {centre.z - radius, centre.z + radius}};
}

void ModelClientObject::Update()
{
    PlacedClientObject::Update();
    AttachWhenItIsThere();
    AdvancePose();
    UpdateSounds();
}

bool ModelClientObject::IsIdle() const
{
    return !mMoveManager && !mAttachment && mAwaited.mParent == kNoEntity && mSound == kNoSound &&
           mDialogue == kNoSound && !mEntries && (!mModel || mModel->IsStill());
}

void ModelClientObject::UpdateSounds()
{
    for (SoundHandle *sound : {&mDialogue, &mSound})
    {
        if (*sound != kNoSound)
        {
            IsSoundPlaying(*sound) ? SetSoundPosition(*sound, GetPosition()) : ReleaseSound(sound);
        }
    }
}

/// Replaces the current sound. 0 only stops it.
void ModelClientObject::PlayObjectSound(NameHash event)
{
    StopSound(&mSound);
    const Vector3 position = GetPosition();
    mSoundEvent = event;
    PlaySoundAtEntity(*this, event, 1, &mSound, &position);
}

/// Plays a dialogue event, or a sound of that name. Cries are sounds, because few can speak at a time.
void ModelClientObject::PlayDialogue(const DialogueEventPayload &request)
{
    if (DialogueEvent *event = FindDialogueEvent(request.mEvent))
    {
        if (request.mInterrupts || !IsSpeakerTalking(GetId()))
        {
            StopSpeakerDialogue(GetId());
            StartDialogueEvent({.mEvent = event, .mSpeaker = GetId()});
        }
        return;
    }
    if (IsSoundPlaying(mDialogue) && !request.mInterrupts)
    {
        return;
    }
    StopSound(&mDialogue);
    const Vector3 position = GetPosition();
    mDialogueEvent = request.mEvent;
    PlaySoundAtEntity(*this, request.mEvent, 1, &mDialogue, &position);
}

// State from the host

void ModelClientObject::ApplyHealth(f32 health, f32 time)
{
    if (time < mHealthTime)
    {
        return;
    }
    mHealthTime = time;
    if (health == mHealth)
    {
        return;
    }
    if (health <= 0 && mHealth > 0)
    {
        mHealth = 0;
        OnDied();
        return;
    }
    mHealth = health > 0 ? health : 0;
}

void ModelClientObject::ApplyPlace(const ReplicatedObjectState &state, f32 time, bool force)
{
    if (mAttachParent != kNoEntity || (mHasTransform && !force))
    {
        return;
    }
    if (state.mStateFlags & PhysicalObject::Fixed)
    {
        StopInterpolation();
        mHasTransform = true;
        ModelClientObject::SetTransform(state.mPosition, MatrixFromQuaternion(state.mRotation));
        return;
    }
    SetClientTransform(state.mPosition, state.mRotation, time);
}

void ModelClientObject::ApplyAttachment(const ReplicatedObjectState &state, f32 time)
{
    if (mAwaited.mParent != state.mAttachParent)
    {
        ForgetAwaited(time);
    }
    if (time <= mAttachTime || state.mAttachParent == mAttachParent)
    {
        return;
    }
    if (mAttachParent != kNoEntity)
    {
        Detach(time);
    }
    if (state.mAttachParent != kNoEntity && state.mAttachParent != mAwaited.mParent)
    {
        AttachSoon(state.mAttachParent, {.mLocator = state.mAttachParameter}, time);
    }
}

void ModelClientObject::ApplyBlueprintName(NameHash name)
{
    if (name && name != mBlueprintName)
    {
        mBlueprintName = name;
        ApplyObjectBlueprint(*this);
    }
}

void ModelClientObject::ApplyReplicatedObjectState(const ReplicatedObjectState &state, f32 time, bool force)
{
    ApplyHealth(state.mHealth, time);
    ApplyBlueprintName(state.mBlueprintName);
    if (!mIsStateFrozen)
    {
        ApplyModel(state, time);
    }
    SetAbsent(state.mStateFlags & PhysicalObject::Absent);
    mIsRayTestable = !(state.mStateFlags & (PhysicalObject::Absent | PhysicalObject::Intangible |
                                            PhysicalObject::IntangibleToo | PhysicalObject::PassesRays));
    ApplyPlace(state, time, force);
    SetHiddenBit1(state.mStateFlags & PhysicalObject::Hidden);
    ApplyAttachment(state, time);
}

// Messages

bool ModelClientObject::HandleMessage(const EntityMessage &message)
{
    const f32 time = message.mTimeStamp;
    switch (message.mId)
    {
    case MessageId::Destroy:
        PlacedClientObject::HandleMessage(message);
        MarkForDestroy();
        return true;
    case MessageId::PlayObjectAnimation:
        if (const auto *request = message.GetPayload<ObjectAnimationPayload>())
        {
            ApplyAnimationRequest(*request, time);
        }
        return true;
    case MessageId::SetAnimationClock:
        if (const auto *clock = message.GetPayload<AnimationClockPayload>())
        {
            ApplyAnimationClock(*clock);
        }
        return true;
    case MessageId::PlayDialogueEvent:
        if (const auto *request = message.GetPayload<DialogueEventPayload>())
        {
            PlayDialogue(*request);
        }
        return true;
    case MessageId::PlaySoundEvent:
        if (const auto *sound = message.GetPayload<WordPayload>())
        {
            PlayObjectSound(sound->mValue);
        }
        return true;
    case MessageId::ForwardToClients:
        if (const auto *effect = message.GetPayload<ModelEffectPayload>())
        {
            ShowEffect(*effect);
        }
        return true;
    case MessageId::AttachEffect:
        if (const auto *effect = message.GetPayload<BoneEffectPayload>(); effect && mModel && !IsHidden())
        {
            AttachEffectAtBone(*mModel, effect->mEffect, effect->mBone, effect->mPosition, effect->mDirection);
        }
        return true;
    case MessageId::LoadAnimationSet:
    case MessageId::RemoveAnimationEntry:
    case MessageId::FinishAnimationEntry:
    case MessageId::StopAnimationEntry:
    case MessageId::StartAnimationEntry:
    case MessageId::SetAnimationEntryValue:
    case MessageId::RestartAnimationSet:
        return GetAnimationEntries() && mEntries->HandleMessage(message);
    case MessageId::Hide:
    case MessageId::Unhide:
        SetHiddenBit1(message.mId == MessageId::Hide);
        return true;
    case MessageId::HideByOwner:
        if (const auto *flag = message.GetPayload<FlagPayload>())
        {
            SetHiddenBit2(flag->mValue != 0);
        }
        return true;
    case MessageId::AttachToEntity:
    case MessageId::LinkToEntity:
        if (const auto *request = message.GetPayload<AttachPayload>())
        {
            AttachSoon(request->mParent, {.mLocator = request->mParameter}, time);
        }
        return true;
    case MessageId::AttachAtPoint:
    case MessageId::AttachAtPointOfPart:
        if (const auto *request = message.GetPayload<AttachAtPointPayload>())
        {
            const auto *ofPart = message.GetPayload<AttachAtPartPayload>();
            const AttachPoint point{
                .mBone = static_cast<i32>(request->mParameter),
                .mPart = ofPart ? ofPart->mPart : ~0u,
                .mPosition = request->mPosition,
                .mRotation = NormalisedQuaternion(__builtin_bit_cast(Quaternion, request->mWords)),
            };
            AttachSoon(request->mParent, point, time);
        }
        return true;
    case MessageId::AttachAtLocator:
        if (const auto *request = message.GetPayload<AttachAtLocatorPayload>())
        {
            AttachSoon(request->mParent, {.mLocator = request->mLocator, .mPosition = request->mPosition}, time);
        }
        return true;
    case MessageId::Detach:
        Detach(time);
        return true;
    case MessageId::SetTransform:
        if (const auto *place = message.GetPayload<TransformPayload>())
        {
            SetTransform(place->mPosition, MatrixFromQuaternion(NormalisedQuaternion(place->mRotation)));
        }
        return true;
    default:
        return PlacedClientObject::HandleMessage(message);
    }
}
}
