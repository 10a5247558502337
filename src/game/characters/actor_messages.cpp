// Messages to a character. Those that it doesn't handle go to its base class.

#include "entity/messages/message_router.h"
#include "game/cameras/bulletcam/guest_cams.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/actor_state.h"
#include "game/characters/characters.h"
#include "game/characters/guest_requests.h"
#include "game/objects/object_hooks.h"
#include "game/objects/pickup.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "play/disconnect_reason.h"
#include "play/flow_hooks.h"
#include "play/game_settings.h"
#include "play/level_state.h"

#include <cmath>

namespace Kovra
{
/// Passes the message to the client halves on all machines: only they can carry it out.
bool Actor::PassToClients(const EntityMessage &message)
{
    RepostEntityMessage(message, ToClientObjects, GetId(), Reliability::Yes, false);
    return true;
}

bool Actor::PassToMind(const EntityMessage &message)
{
    if (GetAi())
    {
        GetAi()->QueueMessageCopy(message);
    }
    return true;
}

/// The reviver receives it, and starts or stops reviving the downed character.
bool Actor::HandleReviveMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::StopReviving)
    {
        if (Actor *target = FindActor(mReviveTarget); target && target->mRevive.mReviver == GetId())
        {
            target->EndRevive();
        }
        return true;
    }
    const auto *whom = message.GetPayload<WordPayload>();
    Actor *target = whom ? FindActor(whom->mValue) : nullptr;
    if (target && target != this && GetHealth() > 0 && mPosture != Posture::Down)
    {
        target->StartRevive(GetId(), 0);
    }
    return true;
}

bool Actor::HandleMessage(const EntityMessage &message)
{
    if (!IsSentByHost(message) && !Believe(message.mSenderPlayer, IsPossible(*this, message)))
    {
        return true;
    }
    switch (message.mId)
    {
    case MessageId::EndMove:
        PassToClients(message);
        return PassToMind(message); // it may wait for the move's end
    case MessageId::RequestMove:
    case MessageId::PickUpBody:
    case MessageId::SetActionsDisabled:
    case MessageId::SetActionsEnabled:
    case MessageId::LookAtEntity:
    case MessageId::ForwardToCharacter:
    case MessageId::ForwardToPlayerCharacter:
        return PassToClients(message);
    case MessageId::MoveFinished:
    case MessageId::MoveSequenceEnded:
        return true;
    case MessageId::SetModelPart:
        return PassToClients(message);
    case MessageId::RaiseAchievementEvent: // counts for its player
        if (mPlayer != kNoEntity)
        {
            RepostEntityMessage(message, mPlayer);
        }
        return true;
    case MessageId::AdvanceDowned:
        if (mDowned.mIsInLastStand)
        {
            EnterSecondDownedState();
        }
        return PassToMind(message);
    case MessageId::PauseAi:
    case MessageId::AddTarget:
    case MessageId::RemoveTarget:
    case MessageId::SetTargetFilter:
    case MessageId::SetStance:
    case MessageId::LeaveTurret:
        return PassToMind(message);
    case MessageId::SetInvulnerable:
        if (message.mPayloadSize >= 2)
        {
            const u8 *bytes = static_cast<const u8 *>(message.mPayload);
            if (bytes[1] != 0 && IsNotPlayerSide())
            {
                mDowned.mIsAiInvulnerable = bytes[0] != 0;
            }
        }
        return true;
    case MessageId::RestoreHealth: // the dead stay dead
        return GetHealth() <= 0 || GamePhysicalObject::HandleMessage(message);
    case MessageId::MakeDead:
        mDowned.mIsAiInvulnerable = mDowned.mIsInvulnerable = false;
        ClearDownedState();
        Kill();
        return true;
    case MessageId::PlayerState:
    case MessageId::PackedPlayerState:
        if (CharacterStateRecord record; ReadCharacterStateMessage(message, record, &mLead))
        {
            if (IsAdversarialGame() && GetLevelState() == LevelState::Play && !IsSentByHost(message) &&
                !HasSameData(record))
            {
                CallHook(gFlowHooks.mDisconnectPlayer, mPlayer, DisconnectReason::Checksum);
                return true;
            }
            ApplyCharacterStateRecord(record, message.mTimeStamp);
        }
        return true;
    case MessageId::BulletCamTimeLeft:
        if (const auto *time = message.GetPayload<FloatPayload>())
        {
            NoteGuestCam(GetId(), time->mValue);
        }
        return true;
    case MessageId::StartReviving:
    case MessageId::StopReviving:
        return HandleReviveMessage(message);
    case MessageId::ItemSelection: // he fires, throws or reloads
        mDowned.mProtectionTime = IsAdversarialGame() ? 0 : mDowned.mProtectionTime;
        [[fallthrough]];
    case MessageId::ItemStep:
    case MessageId::RequestWeaponAction:
    case MessageId::RequestItemUse:
    case MessageId::AmmoState:
        mItems.DispatchItemMessage(message);
        return true;
    case MessageId::TakePickup:
        if (const auto *taken = message.GetPayload<WordPayload>())
        {
            Actor *body = FindActor(taken->mValue);
            body ? body->GiveLoot(*this) : GivePickup(taken->mValue, *this);
        }
        return true;
    case MessageId::NearMiss:
        return mPlayer != kNoEntity ? PassToClients(message) : GamePhysicalObject::HandleMessage(message);
    case MessageId::LaunchProjectile:
        if (const auto *request = message.GetPayload<LaunchProjectilePayload>())
        {
            LaunchThrownProjectile(*request, *this);
        }
        return true;
    case MessageId::ReleaseProjectile:
        if (const auto *request = message.GetPayload<ReleaseProjectilePayload>())
        {
            ReleaseHeldProjectile(*request, *this);
        }
        return true;
    case MessageId::PlaceItem:
        if (PlacementRecord record; ReadPlacementRecord(message, record))
        {
            PlaceExplosive(record, *this);
        }
        return true;
    case MessageId::ConsumableUsed:
        if (const auto *used = message.GetPayload<ConsumablePayload>();
            used && std::isfinite(used->mHealth) && std::isfinite(used->mDuration))
        {
            Heal(used->mHealth, used->mDuration);
        }
        return true;
    default:
        return GamePhysicalObject::HandleMessage(message);
    }
}
}
