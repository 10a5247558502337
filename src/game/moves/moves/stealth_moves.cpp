#include "animation/clip_tags.h"
#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "entity/core/class_instance_table.h"
#include "game/cameras/shakes/camera_shakes.h"
#include "game/characters/action_names.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/framework/body_links.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/locomotion/stealth_probe.h"
#include "game/moves/moves/company_moves.h"
#include "game/objects/impacts.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr NameHash kKilledClip = HashName("StealthKilled"); // of move sets
static constexpr NameHash kShake = 0x06854F06;
static constexpr f32 kAlignTime = 0.25f; // seconds

bool StealthKillMove::CanBeInterruptedBy(const MoveRequestView &)
{
    return GetCharacter().IsDowned();
}

bool StealthKillMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    ActorClient &killer = GetCharacter();
    mVictim = kNoEntity;
    if (killer.mCarriesBody || killer.mTurret != kNoEntity || request.mSecondAnimation == 0 ||
        !TraversalMove::Begin(view))
    {
        return false;
    }
    mPosition.mDuration = std::min(mPosition.mDuration, kAlignTime);
    LocomotionMoveRequest partner;
    partner.mMove = MoveId::kStealthKilled;
    partner.mPosition = killer.GetPosition();
    partner.mDirection = -request.mDirection;
    partner.mPartner = killer.GetId();
    if (!StartPartnerMove(killer, request.mPartner, partner))
    {
        return false;
    }
    mVictim = request.mPartner;
    mHasStruck = false;
    return true;
}

Move *StealthKillMove::Update()
{
    if (!mHasStruck && mAnimation.GetTags() & ClipTag::Decided)
    {
        mHasStruck = true;
        Strike();
    }
    return TraversalMove::Update();
}

/// Returns true for the victim, and for others so close in front of the killer that the blow hits them too.
bool StealthKillMove::IsStruck(const ActorClient &other) const
{
    const ActorClient &killer = GetCharacter();
    const LocomotionTuning &tuning = gLocomotionTuning;
    if (other.GetId() == mVictim)
    {
        return true;
    }
    const Vector3 way = other.GetPosition() - killer.GetPosition();
    return CanBeKilledSilently(killer, other) && Length3(way) < tuning.mStealthKillReach &&
           Dot3(Normalised({way.x, 0, way.z}), killer.GetFacing()) > tuning.mStealthKillConeCos &&
           IsWayToCharacterFree(killer, other);
}

/// The host decides about the damage, so only the killer's machine sends it.
void StealthKillMove::Strike()
{
    constexpr f32 kDeadly = 10000;
    const ActorClient &killer = GetCharacter();
    DynamicArray<EntityId> struck;
    for (const ActorClient *other : GetActorClients())
    {
        if (other != &killer && other->IsAlive() && IsStruck(*other))
        {
            struck.GrowAndAppend(other->GetId());
        }
    }
    for (const EntityId id : struck)
    {
        ActorClient *other = FindActorClient(id);
        if (!other)
        {
            continue;
        }
        const Vector3 place = other->GetPosition();
        PlaySound({.mEvent = FindSoundEvent(ActionSound::kQuietKill), .mPosition = &place});
        other->mStealthKillPartner = killer.GetId();
        if (killer.IsSimulatedHere())
        {
            DamageEvent event = MakeDamageEvent(kMeleeDamage, id, kDeadly, killer.GetId());
            event.mPosition = place;
            event.mIsQuiet = 1;
            SendDamageEvent(event);
        }
    }
    if (struck.GetCount() > 0)
    {
        const Blueprint *blow = FindBlueprint(kDamageTypeCategory, kMeleeDamage);
        StartCameraShake(GetBlueprintInt(blow, kShake, kStealthKillShake), GetCharacter().GetId());
    }
}

/// Frees a victim whom the blow hasn't hit.
void StealthKillMove::LetVictimGo()
{
    ActorClient *victim = FindActorClient(mVictim);
    mVictim = kNoEntity;
    if (victim && victim->GetCurrentMoveKind() == MoveKind::StealthKill &&
        victim->mStealthKillPartner == GetCharacter().GetId())
    {
        victim->GetMoveManager()->AbortCurrentMove();
    }
}

void StealthKillMove::End()
{
    TraversalMove::End();
    LetVictimGo();
}

void StealthKillMove::Finish()
{
    TraversalMove::Finish();
    LetVictimGo();
}

/// The victim stays in his place, turned away from the killer.
bool StealthKilledMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
    ActorClient &victim = GetCharacter();
    const ActorClient *killer = view ? FindActorClient(request.mPartner) : nullptr;
    if (!killer || killer == &victim || victim.mStealthKillPartner != kNoEntity)
    {
        return false;
    }
    mAnimation.mClip = 0;
    if (!FindMoveAnimation(kKilledClip))
    {
        FindMoveAnimation(kKilledClip, *killer);
    }
    SetMoveAnimationBlend(0.15f, 0.2f, true);
    mAnimation.mReplacesStance = true;
    mPosition.Aim(victim.GetPosition(), kAlignTime, PathKind::Straight);
    mOrientation.Aim(QuaternionFromMatrix3(MatrixFromDirection(request.mDirection)), kAlignTime, PathKind::Straight);
    AttachMovePositionTarget();
    AttachMoveOrientationTarget();
    if (!GameMove::Begin(view))
    {
        return false;
    }
    victim.mStealthKillPartner = killer->GetId();
    return true;
}

/// If the victim dies he keeps his partner: his death needs it to let him fall out of the killer's arms.
void StealthKilledMove::End()
{
    GameMove::End();
    if (GetCharacter().IsAlive())
    {
        GetCharacter().mStealthKillPartner = kNoEntity;
    }
}

void StealthKilledMove::Finish()
{
    GameMove::Finish();
    if (GetCharacter().IsAlive())
    {
        GetCharacter().mStealthKillPartner = kNoEntity;
    }
}
}
