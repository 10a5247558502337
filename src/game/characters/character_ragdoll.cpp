#include "game/characters/character_ragdoll.h"

#include "core/console/registry.h"
#include "core/maths/quaternion.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/message_router.h"
#include "entity/messages/system_messages.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/actor_state.h"
#include "game/characters/characters.h"
#include "physics/nearby_bodies.h"
#include "play/game_settings.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <utility>

namespace Kovra
{
// Priorities among all ragdolls: if there are too many, the lowest are removed first.
static constexpr i32 kPriority = 10, kDeadPriority = 1000, kProtectedPriority = 10000;

// Collision category of fallen characters, and what they collide with.
static constexpr u32 kCategory = 8, kMask = ~0x22u;
static constexpr u16 kPassedSurface = 0x200; // as for props

static f32 sExistingRagdollImpulse = 1; // fraction of a hit's impulse that moves existing ragdolls

void RegisterRagdollImpulseVariables()
{
    RegisterFloatVariable(u"Dravik2.Actor.ExistingRagdollImpulseModifier", &sExistingRagdollImpulse, 0, 10);
    RegisterFloatVariable(u"Dravik2.Actor.RagdollImpulseToAllFraction", &gRagdollImpulseToAllFraction, 0, 1);
}

static i32 GetPriority(const ActorClient &character)
{
    return character.mFlags.mIsRagdollProtected                      ? kProtectedPriority
           : character.mFlags.mIsTaken || character.GetHealth() == 0 ? kDeadPriority
                                                                     : kPriority;
}

// Checkpoints

namespace
{
struct FallenPose
{
    EntityId mCharacter = kNoEntity;
    bool mIsAtRest = false;
    DynamicArray<BodyPlace> mBodies;
};
}

static DynamicArray<FallenPose> sFallenPoses;

static void TransferFields(RecordFields &fields, const BodyPlace &place)
{
    fields(place.mPosition);
    const Quaternion rotation = fields.Value(QuaternionFromMatrix3(place.mOrientation));
    fields.Set(place.mOrientation, MatrixFromQuaternion(NormalisedQuaternion(rotation)));
}

static void TransferFields(RecordFields &fields, const FallenPose &pose)
{
    fields(pose.mIsAtRest, pose.mBodies);
}

void WriteFallenPose(Stream &stream, EntityId character)
{
    const ActorClient *client = FindActorClient(character);
    const Ragdoll *ragdoll = client && client->GetRagdoll() ? client->GetRagdoll()->GetRagdoll() : nullptr;
    FallenPose pose;
    pose.mIsAtRest = ragdoll && IsRagdollAtRest(*ragdoll);
    for (u32 i = 0; ragdoll && i < GetRagdollBodyCount(*ragdoll); ++i)
    {
        pose.mBodies.GrowAndAppend(GetRagdollBodyPlace(*ragdoll, i));
    }
    WriteRecord(stream, pose);
}

void ReadFallenPose(Stream &stream, EntityId character)
{
    FallenPose pose;
    pose.mCharacter = character;
    ReadRecord(stream, pose);
    if (!stream.HasFailed() && !pose.mBodies.IsEmpty())
    {
        sFallenPoses.GrowAndAppend(std::move(pose));
    }
}

void ForgetFallenPoses()
{
    sFallenPoses.ClearBuffer();
}

/// Returns true if the host decides how it lies. Downed, carried and players' characters may still be moved.
static bool MayLieElsewhere(const ActorClient &character)
{
    return character.GetHealth() <= 0 && character.mPlayer == kNoEntity && character.mCarrier == kNoEntity;
}

void TellWhereTheDeadLie()
{
    for (ActorClient *character : GetActorClients())
    {
        CharacterRagdoll *ragdoll = character->GetRagdoll();
        // By the time that guests hear of it, a vehicle may have driven on, and would leave him behind.
        if (!ragdoll || !ragdoll->HasComeToRest() || !MayLieElsewhere(*character) ||
            IsRagdollCarried(*ragdoll->GetRagdoll()))
        {
            continue;
        }
        MemoryStream &data = GetScratchStream();
        WriteStreamU32(data, character->GetId());
        WriteFallenPose(data, character->GetId());
        const Span<const u8> bytes = data.GetData();
        if (EntityMessage *message = CreateEntityMessage(MessageId::FallenPoses, bytes.mCount))
        {
            __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
            message->mAddress = ToOtherMachines;
            message->mReliable = true;
            PostEntityMessage(message);
        }
    }
}

static bool TakeFallenPoseOfHost(const EntityMessage &message)
{
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    const EntityId id = ReadStreamU32(stream);
    const ActorClient *character = FindActorClient(id);
    if (!character || !character->GetRagdoll() || !MayLieElsewhere(*character))
    {
        return true;
    }
    const u32 before = sFallenPoses.GetCount();
    ReadFallenPose(stream, id);
    if (sFallenPoses.GetCount() > before)
    {
        character->GetRagdoll()->LieDownAs(std::move(sFallenPoses[before].mBodies));
        sFallenPoses.RemoveArrayElements(before);
    }
    return true;
}

void StartFallenPoses()
{
    SetEngineMessageHandler(MessageId::FallenPoses, TakeFallenPoseOfHost);
}

/// Places the ragdoll as stored: a character that died before its client half was created must not fall again.
static void TakeFallenPose(EntityId character, Ragdoll &ragdoll)
{
    for (u32 i = 0; i < sFallenPoses.GetCount(); ++i)
    {
        if (const FallenPose &pose = sFallenPoses[i]; pose.mCharacter == character)
        {
            PlaceRagdollBodies(ragdoll, pose.mBodies, pose.mIsAtRest);
            sFallenPoses.RemoveArrayElements(i);
            return;
        }
    }
}

/// Returns the vehicle or lift on which he stands, or null.
static const PhysicsComponent *FindCarrier(const ActorClient &character)
{
    const PhysicalObjectClient *carrier = FindPhysicalObjectClient(FindBodyCarrier(character.GetPhysicsComponent()));
    carrier = carrier ? carrier : FindVehicleBelow(character);
    return carrier ? carrier->GetPhysicsComponent() : nullptr;
}

CharacterRagdoll *CharacterRagdoll::Start(ActorClient &character, const Vector3 &impulse, const Vector3 &point)
{
    ModelInstance *model = character.GetModel();
    const NameHash definition = GetBlueprintInt(FindObjectBlueprint(character), ActorAttribute::kRagdoll, 0);
    if (!model)
    {
        return nullptr;
    }
    const PhysicsComponent *carrier = FindCarrier(character);
    const RagdollHandle handle = CreateSlot(*model,
                                            definition,
                                            {.mEntity = character.GetId(),
                                             .mPriority = GetPriority(character),
                                             .mTimeBefore = gFrameTimer.mScaledFrameTime,
                                             .mVelocity = carrier ? Vector3() : character.GetVelocity(),
                                             .mImpulse = impulse,
                                             .mImpulsePoint = point,
                                             .mIsProtected = character.mFlags.mIsRagdollProtected,
                                             .mSparedEntity = character.GetId()});
    RagdollSlot *slot = FindRagdollSlot(handle);
    if (!slot)
    {
        return nullptr;
    }
    slot->mFlags &= ~u32(RagdollSlotFades); // a character stays until there are too many
    slot->mFlags |= RagdollSlotDestroysEntity | (IsAdversarialGame() ? RagdollSlotDestroysClient : 0u);
    Ragdoll &ragdoll = *GetRagdollOfSlot(*slot);
    SetRagdollFlag(ragdoll, RagdollReportsImpacts, true);
    SetRagdollEntity(ragdoll, character.GetId());
    SetRagdollFilters(ragdoll, kCategory, kMask);
    if (const PhysicsComponent *body = character.GetPhysicsComponent())
    {
        SetRagdollCollisionCategory(ragdoll, body->GetPhysicsBodyFilterWord() | kPassedSurface);
    }
    if (carrier)
    {
        StartRagdollOnCarrier(ragdoll, *carrier);
    }
    TakeFallenPose(character.GetId(), ragdoll);
    auto *result = new (std::nothrow) CharacterRagdoll(character, *model, handle);
    if (!result)
    {
        ReleaseRagdollSlot(handle, false);
    }
    return result;
}

CharacterRagdoll::CharacterRagdoll(ActorClient &character, ModelInstance &model, RagdollHandle slot)
    : ModelRagdoll(model, slot), mCharacter(character)
{
    AddRagdolledCharacter(*this);
}

CharacterRagdoll::~CharacterRagdoll()
{
    RemoveRagdolledCharacter(*this);
}

bool CharacterRagdoll::HasComeToRest()
{
    const Ragdoll *ragdoll = GetRagdoll();
    const bool wasAtRest = std::exchange(mIsAtRest, ragdoll && IsRagdollAtRest(*ragdoll));
    return mIsAtRest && !wasAtRest;
}

void CharacterRagdoll::LieDownAs(DynamicArray<BodyPlace> &&bodies)
{
    const Ragdoll *ragdoll = GetRagdoll();
    mStart.TruncateArray(0);
    mGoal.TruncateArray(0);
    if (ragdoll && bodies.GetCount() == GetRagdollBodyCount(*ragdoll) && mStart.ReserveArray(bodies.GetCount()))
    {
        for (u32 i = 0; i < bodies.GetCount(); ++i)
        {
            mStart.AppendToArray(GetRagdollBodyPlace(*ragdoll, i));
        }
        mGoal = std::move(bodies);
        mProgress = 0;
    }
}

void CharacterRagdoll::MoveToGoal()
{
    constexpr f32 kTime = 0.5f; // seconds
    Ragdoll *ragdoll = mGoal.IsEmpty() ? nullptr : GetRagdoll();
    if (!ragdoll)
    {
        return;
    }
    mProgress = std::min(mProgress + gFrameTimer.mScaledFrameTime / kTime, 1.0f);
    DynamicArray<BodyPlace> places;
    for (u32 i = 0; i < mGoal.GetCount(); ++i)
    {
        const Quaternion from = QuaternionFromMatrix3(mStart[i].mOrientation);
        const Quaternion to = QuaternionFromMatrix3(mGoal[i].mOrientation);
        places.GrowAndAppend({mStart[i].mPosition + (mGoal[i].mPosition - mStart[i].mPosition) * mProgress,
                              MatrixFromQuaternion(SlerpQuaternion(from, to, mProgress))});
    }
    PlaceRagdollBodies(*ragdoll, places, mProgress == 1);
    if (mProgress == 1)
    {
        mStart.ClearBuffer();
        mGoal.ClearBuffer();
    }
}

void CharacterRagdoll::HitAgain(const Vector3 &impulse, const Vector3 &point)
{
    Disturb();
    Hit(sExistingRagdollImpulse * impulse, point);
}

void CharacterRagdoll::Disturb()
{
    mGoal.ClearBuffer();
    mDisturbedTime = gFrameTimer.mScaledTime;
}

/// Includes the views of other players: a body that is removed here is removed on all machines.
bool CharacterRagdoll::IsSeen() const
{
    constexpr f32 kAhead = 0.5f; // cosine
    for (const ActorClient *player : GetActorClients())
    {
        const Vector3 way = Normalised(mCharacter.GetPosition() - player->GetPosition());
        if (player->mPlayer != kNoEntity && !player->IsSimulatedHere() &&
            Dot3(way, player->GetLookDirection()) > kAhead)
        {
            return true;
        }
    }
    RagdollSlot *slot = FindRagdollSlot(mSlot);
    return slot && IsRagdollSeenInAnyView(*slot);
}

bool CharacterRagdoll::MayRise() const
{
    const Actor *entity = mCharacter.FindEntityHalf();
    return entity ? entity->IsDown() : mCharacter.mFlags.mMayRise;
}

void CharacterRagdoll::UpdateProtection()
{
    if (RagdollSlot *slot = FindRagdollSlot(mSlot))
    {
        const bool isProtected = mCharacter.mFlags.mIsRagdollProtected || MayRise();
        slot->mFlags = isProtected ? slot->mFlags | RagdollSlotProtected : slot->mFlags & ~u32(RagdollSlotProtected);
    }
}

/// Returns true if the body may be removed. Players who can be revived keep theirs. In co-operative games the host
/// decides.
bool CharacterRagdoll::MayGiveRagdollUp() const
{
    return (IsAdversarialGame() || mCharacter.FindEntityHalf()) && !mCharacter.IsAlive() && !MayRise() &&
           !mCharacter.mFlags.mIsRagdollProtected && !mCharacter.mFlags.mIsTaken;
}

void CharacterRagdoll::ReleaseCharacterRagdoll()
{
    ReleaseRagdollSlot(mSlot, true);
}
}
