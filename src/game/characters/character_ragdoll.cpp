#include "game/characters/character_ragdoll.h"

#include "core/console/registry.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"
#include "world/flow/game_settings.h"

#include <algorithm>
#include <new>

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

CharacterRagdoll *CharacterRagdoll::Start(ActorClient &character, const Vector3 &impulse, const Vector3 &point)
{
    ModelInstance *model = character.GetModel();
    const RagdollDefinition *definition =
        FindRagdollDefinition(GetBlueprintInt(FindObjectBlueprint(character), ActorAttribute::kRagdoll, 0));
    const u32 count = model ? model->GetBoneCount() : 0;
    if (!definition || count == 0 || count > kMaxBones)
    {
        return nullptr;
    }
    BodyPlace bones[kMaxBones];
    for (u32 bone = 0; bone < count; ++bone)
    {
        ModelPlace place;
        if (!model->GetBoneModelSpaceTransform(static_cast<i32>(bone), place, true))
        {
            return nullptr;
        }
        bones[bone] = {place.mPosition, place.mOrientation};
    }
    const RagdollHandle handle = CreateRagdollSlot({.mEntity = character.GetId(),
                                                    .mPriority = GetPriority(character),
                                                    .mDefinition = definition,
                                                    .mBones = {bones, count},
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
    auto *result = new (std::nothrow) CharacterRagdoll(character, *model, handle);
    if (!result)
    {
        ReleaseRagdollSlot(handle, false);
    }
    return result;
}

CharacterRagdoll::CharacterRagdoll(ActorClient &character, ModelInstance &model, RagdollHandle slot)
    : BoneModifier(&model, false, true), mCharacter(character), mSlot(slot)
{
    AddRagdolledCharacter(*this);
}

CharacterRagdoll::~CharacterRagdoll()
{
    RemoveRagdolledCharacter(*this);
    ReleaseRagdollSlot(mSlot, false);
    if (GetModel())
    {
        GetModel()->GetAnimationTree().GetPose().mFlags &= ~Pose::InWorldSpace;
    }
}

Ragdoll *CharacterRagdoll::GetRagdoll() const
{
    const RagdollSlot *slot = FindRagdollSlot(mSlot);
    return slot ? GetRagdollOfSlot(*slot) : nullptr;
}

void CharacterRagdoll::Hit(const Vector3 &impulse, const Vector3 &point)
{
    if (Ragdoll *ragdoll = GetRagdoll(); ragdoll && !(impulse == Vector3()))
    {
        HitRagdoll(*ragdoll, point, sExistingRagdollImpulse * impulse);
    }
}

bool CharacterRagdoll::UpdatePlace()
{
    RagdollSlot *slot = FindRagdollSlot(mSlot);
    return slot && UpdateRagdollSlot(*slot) > 0;
}

void CharacterRagdoll::Apply(u32, u32 last)
{
    const Ragdoll *ragdoll = GetRagdoll();
    Pose &pose = GetModel()->GetAnimationTree().GetPose();
    if (!ragdoll || pose.GetBoneCount() == 0)
    {
        return;
    }
    BodyPlace bones[kMaxBones];
    const u32 count = std::min({last + 1, pose.GetBoneCount(), kMaxBones});
    GetRagdollPose(*ragdoll, {bones, count});
    for (u32 bone = 0; bone < count; ++bone)
    {
        pose.mBones[bone] = {bones[bone].mPosition, QuaternionFromMatrix3(bones[bone].mOrientation)};
        MarkBoneWritten(pose, bone, false);
    }
    pose.mFlags |= Pose::InWorldSpace;
}

/// A player waits for whoever may help him up, and sees himself lie there.
bool CharacterRagdoll::MayGiveRagdollUp() const
{
    return !mCharacter.IsAlive() && mCharacter.GetPlayerId() == kNoEntity && !mCharacter.mFlags.mIsRagdollProtected &&
           !mCharacter.mFlags.mIsTaken;
}

void CharacterRagdoll::ReleaseCharacterRagdoll()
{
    ReleaseRagdollSlot(mSlot, true);
}
}
