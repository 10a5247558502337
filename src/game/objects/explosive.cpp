#include "game/objects/explosive.h"

#include "entity/messages/achievement_triggers.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/characters.h"
#include "game/characters/player_spawn.h"
#include "game/objects/explosion.h"
#include "game/weapons/firearm.h"
#include "game/weapons/weapon_attributes.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
ExplosiveObject::ExplosiveObject(u16 classId, EntityId id) : GamePhysicalObject(classId, id)
{
    mBlueprintCategory = kItemCategory;
}

void ExplosiveObject::TakeDamage(const DamageEvent &event, bool isCounted, bool isLocal)
{
    const bool wasAlive = IsEntityLive(*this) && mHealth > 0;
    const Blueprint *type = FindBlueprint(kDamageTypeCategory, event.mType);
    GamePhysicalObject::TakeDamage(
        event, isCounted || GetBlueprintBool(type, DamageTypeAttribute::kIsFinishing, false), isLocal);
    if (wasAlive && mHealth <= 0)
    {
        mKiller = event.mSecondId != kNoEntity ? event.mSecondId : event.mInstigator;
        mKillerShot = event.mShot;
        Detonate();
    }
}

EntityId ExplosiveObject::FindInstigator() const
{
    return mKiller != kNoEntity && IsPlayerControlled(mKiller) ? mKiller : FindOwner();
}

EntityId ExplosiveObject::FindOwner() const
{
    return FindPresentCharacter(GetOwnerId(), mOwnerPlayer);
}

void ExplosiveObject::NoteOwnerPlayer()
{
    const Actor *owner = mOwnerPlayer == kNoEntity ? FindActor(GetOwnerId()) : nullptr;
    mOwnerPlayer = owner ? owner->mPlayer : mOwnerPlayer;
}

void ExplosiveObject::EndExploded()
{
    DestroyEntityAndNotify(*this);
}

void ExplosiveObject::Detonate()
{
    if (mHasExploded || IsMarkedForDestroy())
    {
        return;
    }
    mHasExploded = true; // its neighbours may kill it again
    if (!CanExplode())
    {
        EndExploded();
        return;
    }
    const EntityId instigator = FindInstigator();
    const Charge charge = GetCharge();
    const ExplosionRecord blast{.mDamageType = charge.mDamageType,
                                .mItem = mBlueprintName,
                                .mSource = GetId(),
                                .mInstigator = instigator,
                                .mShot = instigator == mKiller && mKiller != kNoEntity ? mKillerShot
                                         : IsPlayerControlled(instigator)              ? NextLocalShotSerial()
                                                                                       : 0,
                                .mDamage = charge.mDamage,
                                .mImpulse = charge.mImpulse,
                                .mIgnored = GetId(),
                                .mInnerRadius = charge.mInnerRadius,
                                .mOuterRadius = charge.mOuterRadius,
                                .mPosition = GetPosition()};
    OnDetonated();
    const Blueprint *type = FindBlueprint(kDamageTypeCategory, charge.mDamageType);
    const Actor *thrower = FindActor(instigator);
    if (thrower && thrower->GetPlayerId() != kNoEntity && type &&
        !GetBlueprintBool(type, DamageTypeAttribute::kIsFinishing, false))
    {
        const i32 kind = GetBlueprintInteger(FindObjectBlueprint(*this), WeaponAttribute::kItemType, 0);
        if (EntityMessage *message = CreateEntityMessage(MessageId::RaiseAchievementEvent,
                                                         KeyValuePayload{AchievementEvent::kExplosiveUsed, kind},
                                                         GetClassId()))
        {
            message->mReliable = true;
            SendEntityMessage(*this, message, thrower->GetPlayerId());
        }
    }
    EndExploded();
    ApplyExplosion(blast);
}
}
