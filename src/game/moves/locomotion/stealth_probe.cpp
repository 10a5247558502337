#include "game/moves/locomotion/stealth_probe.h"

#include "entity/core/class_instance_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "physics/physics_component.h"

namespace Kovra
{
bool CanBeKilledSilently(const ActorClient &killer, const ActorClient &other)
{
    const CharacterType type = other.GetCharacterType();
    return &killer != &other && other.mFlags.mIsAiDriven && other.IsAlive() && other.IsStanding() &&
           other.GetTeam() != killer.GetTeam() && !other.IsRiding() && other.mTurret == kNoEntity &&
           other.GetCharacterMarkByte() == 0 && other.mStealthKillPartner == kNoEntity && !other.mFlags.mIsTaken &&
           type != CharacterType::Big && type != CharacterType::Unnamed7 && type != CharacterType::Unnamed8;
}

bool IsWayToCharacterFree(const ActorClient &from, const ActorClient &to)
{
    const f32 skin = gLocomotionTuning.mProbeSkin;
    const f32 half = 2 * skin;
    SweepQuery query;
    query.mStart = from.GetPosition() + kWorldUp * (3 * skin);
    query.mDelta = to.GetPosition() - from.GetPosition();
    query.mShape = MakeOrientedBox({{-half, half}, {-half, half}, {-half, half}}, AxisRows());
    query.mFlags = SweepStops | SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies | SweepFrameMovedBodies;
    query.mExcludeMask = kProbeExcludeMask;
    const PhysicsComponent *bodies[] = {from.GetPhysicsComponent(), to.GetPhysicsComponent()};
    for (u32 i = 0; i < 2; ++i)
    {
        query.mIgnoredBodies[i] = bodies[i] ? bodies[i]->GetBodyId() : kNoBody;
    }
    return !SweepPhysicsWorld(query).HitSomething();
}

bool FindStealthKillTarget(CharacterLocomotion &loco)
{
    constexpr f32 kFromBehind = 0.35f; // cosine between the victim's facing and the direction to him
    const ActorClient &killer = loco.GetOwner();
    const LocomotionTuning &tuning = gLocomotionTuning;
    f32 mostAhead = tuning.mStealthKillConeCosA;
    for (const ActorClient *other : GetActorClients())
    {
        const Vector3 way = other->GetPosition() - killer.GetPosition();
        const Vector3 level = Normalised({way.x, 0, way.z});
        const f32 ahead = Dot3(level, loco.mModelForward);
        if (Length3(way) < tuning.mStealthKillReach && CanBeKilledSilently(killer, *other) &&
            other->GetAlertness() < Awareness::Fighting && ahead > mostAhead &&
            Dot3(level, other->GetFacing()) > kFromBehind && IsWayToCharacterFree(killer, *other))
        {
            mostAhead = ahead;
            loco.mAction = LocomotionAction::StealthKill;
            loco.mActionPosition = other->GetPosition();
            loco.mActionDirection = -level;
            loco.mActionPartner = other->GetId();
        }
    }
    return mostAhead > tuning.mStealthKillConeCosA;
}
}
