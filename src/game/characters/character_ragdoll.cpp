#include "game/characters/character_ragdoll.h"

#include "core/console/registry.h"
#include "core/maths/quaternion.h"
#include "core/streams/maths_io.h"
#include "core/streams/stored_arrays.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "play/game_settings.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <new>
#include <utility>

namespace Kovra
{
// Among others that lie about.
static constexpr i32 kPriority = 10, kDeadPriority = 1000, kProtectedPriority = 10000;

// Whom a fallen character meets.
static constexpr u32 kCategory = 8, kMask = ~0x22u;
static constexpr u16 kPassedSurface = 0x200; // as props

static f32 sExistingRagdollImpulse = 1; // the part of a hit that moves those who have fallen before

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

void WriteFallenPose(Stream &stream, EntityId character)
{
    const ActorClient *client = FindActorClient(character);
    const Ragdoll *ragdoll = client && client->GetRagdoll() ? client->GetRagdoll()->GetRagdoll() : nullptr;
    const u32 count = ragdoll ? GetRagdollBodyCount(*ragdoll) : 0;
    WriteStreamBool(stream, ragdoll && IsRagdollAtRest(*ragdoll));
    WriteStreamU32(stream, count);
    for (u32 i = 0; i < count; ++i)
    {
        const BodyPlace place = GetRagdollBodyPlace(*ragdoll, i);
        WriteStreamVector3(stream, place.mPosition);
        WriteQuaternion(stream, QuaternionFromMatrix3(place.mOrientation));
    }
}

static BodyPlace ReadBodyPlace(Stream &stream)
{
    f32 values[7];
    for (f32 &value : values)
    {
        value = ReadStreamFiniteF32(stream);
    }
    return {{values[0], values[1], values[2]},
            MatrixFromQuaternion(NormalisedQuaternion({values[3], values[4], values[5], values[6]}))};
}

void ReadFallenPose(Stream &stream, EntityId character)
{
    FallenPose pose;
    pose.mCharacter = character;
    pose.mIsAtRest = ReadStreamBool(stream);
    ReadStoredArray(stream, pose.mBodies, 28, [&stream] { return ReadBodyPlace(stream); });
    if (!stream.HasFailed() && !pose.mBodies.IsEmpty())
    {
        sFallenPoses.GrowAndAppend(std::move(pose));
    }
}

void ForgetFallenPoses()
{
    sFallenPoses.ClearBuffer();
}

/// Whoever was dead before his client half was made falls no second time.
static void TakeFallenPose(EntityId character, Ragdoll &ragdoll)
{
    for (u32 i = 0; i < sFallenPoses.GetCount(); ++i)
    {
        if (const FallenPose &pose = sFallenPoses[i]; pose.mCharacter == character)
        {
            PlaceRagdollBodies(ragdoll, {pose.mBodies.GetData(), pose.mBodies.GetCount()}, pose.mIsAtRest);
            sFallenPoses.RemoveArrayElements(i);
            return;
        }
    }
}

CharacterRagdoll *CharacterRagdoll::Start(ActorClient &character, const Vector3 &impulse, const Vector3 &point)
{
    ModelInstance *model = character.GetModel();
    const NameHash definition = GetBlueprintInt(FindObjectBlueprint(character), ActorAttribute::kRagdoll, 0);
    if (!model)
    {
        return nullptr;
    }
    const RagdollHandle handle = CreateSlot(*model,
                                            definition,
                                            {.mEntity = character.GetId(),
                                             .mPriority = GetPriority(character),
                                             .mTimeBefore = gFrameTimer.mScaledFrameTime,
                                             .mVelocity = character.GetVelocity(),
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

void CharacterRagdoll::HitAgain(const Vector3 &impulse, const Vector3 &point)
{
    Disturb();
    Hit(sExistingRagdollImpulse * impulse, point);
}

void CharacterRagdoll::Disturb()
{
    mDisturbedTime = gFrameTimer.mScaledTime;
}

/// Whoever goes here goes on all machines, so their players are asked too.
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

/// A player waits for whoever may help him up, and sees himself lie there.
bool CharacterRagdoll::MayGiveRagdollUp() const
{
    const Actor *entity = mCharacter.FindEntityHalf();
    const bool mayRise = entity ? entity->IsDown() : mCharacter.mFlags.mMayRise;
    return !mCharacter.IsAlive() && !mayRise && !mCharacter.mFlags.mIsRagdollProtected && !mCharacter.mFlags.mIsTaken;
}

void CharacterRagdoll::ReleaseCharacterRagdoll()
{
    ReleaseRagdollSlot(mSlot, true);
}
}
