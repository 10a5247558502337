#include "game/moves/locomotion/character_motion.h"

#include "animation/character/animation_controller.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/moves/framework/game_move.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/airlock_constraint.h"
#include "game/moves/player/body_turn_limits.h"
#include "game/moves/player/player_controller.h"
#include "game/objects/turret.h"
#include "physics/lift_room.h"
#include "physics/physics_component.h"

#include <cmath>

namespace Kovra
{
static constexpr f32 kAcceleration = 20; // metres a second squared
static constexpr f32 kDeceleration = 25;
static constexpr f32 kTurnRate = 2 * kPi; // radians a second

f32 GetCharacterSpeed(Posture posture, SpeedClass speedClass)
{
    constexpr f32 kStanding[] = {0, 1.7f, 4, 7};
    constexpr f32 kCrouched = 1.5f;
    constexpr f32 kProne = 0.5f;
    if (speedClass == SpeedClass::Idle || posture == Posture::Down)
    {
        return 0;
    }
    return posture == Posture::Crouch  ? kCrouched
           : posture == Posture::Prone ? kProne
                                       : kStanding[static_cast<u32>(speedClass)];
}

bool ConstrainPlayerVelocity(Vector3 &velocity)
{
    const ActorClient *player = FindLocalPlayerActor();
    if (player && player->GetPlayerController() && player->GetPlayerController()->IsInputBlockTimerRunning())
    {
        velocity = {};
        return false;
    }
    const f32 against = Dot3(velocity, gAirlockBlock.mNormal);
    if (gAirlockBlock.mIsBlocked && against < 0)
    {
        velocity -= gAirlockBlock.mNormal * against;
        return false;
    }
    return true;
}

/// Returns the average velocity of this frame, so that the distance doesn't depend on the frame rate.
static Vector3 Accelerate(Vector3 &velocity, const Vector3 &wanted, f32 time)
{
    const Vector3 before = velocity;
    const Vector3 change = wanted - velocity;
    const bool isStopping = Dot3(wanted, wanted) < Dot3(velocity, velocity);
    const f32 most = (isStopping ? kDeceleration : kAcceleration) * time;
    const f32 length = Length3(change);
    if (length <= most)
    {
        velocity = wanted;
        const f32 share = most > 0 ? length / most : 0; // part of the frame that it took
        return LerpVector3(wanted, (before + wanted) * 0.5f, share);
    }
    velocity += change * (most / length);
    return (before + velocity) * 0.5f;
}

/// Returns true if the body must turn to the look. A standing one starts at a large angle, then turns all the way.
static bool WantsToTurn(const ActorClient &character, CharacterLocomotion &loco, f32 angle)
{
    constexpr f32 kStraight = 2 * kDegree, kFarAside = 60 * kDegree;
    const bool mustFace = character.GetSpeedClass() != SpeedClass::Idle || character.mFlags.mAimsThroughSight;
    loco.mIsTurning = mustFace || std::fabs(angle) > kFarAside || (loco.mIsTurning && std::fabs(angle) > kStraight);
    return loco.mIsTurning;
}

/// Returns true if he has the clips and the time to step round. In a fight a step would come too late, and it would end
/// an animation that his mind plays. During a move it would cover the move's clip.
static bool TurnsWithClip(const ActorClient &character)
{
    const CharacterAnimationController *animations = character.GetAnimationController();
    return character.GetSpeedClass() == SpeedClass::Idle && !character.IsInMove() &&
           !character.mFlags.mAimsThroughSight && character.IsStanding() && !character.HasStance() &&
           !(animations && animations->IsPlayingTemplate()) &&
           (character.IsControlledByPlayer() || character.GetAlertness() < Awareness::Fighting) &&
           FindTurnClip(character, kPi / 2) != 0;
}

static void TurnBody(ActorClient &character, CharacterLocomotion &loco, PhysicsComponent &body, f32 time)
{
    const bool leansOnWall = character.HasStance() && !character.IsInCoverStance();
    const f32 now = GetHeading(body.GetPhysicsBodyOrientation().GetForward());
    const Vector3 wanted = leansOnWall ? loco.mCoverNormal : character.GetAimDirection();
    const f32 angle = std::remainder(GetHeading(wanted) - now, 2 * kPi);
    if (TurnsWithClip(character))
    {
        loco.mIsTurning = false;
        const f32 heading = loco.mTurn.Update(character, now, angle, time);
        if (heading != now)
        {
            body.SetPhysicsBodyOrientation(MatrixFromEulerAngles({0, heading, 0}));
        }
        return;
    }
    loco.mTurn.Stop(character);
    if (leansOnWall || WantsToTurn(character, loco, angle))
    {
        const f32 turn = ClampValue(angle, -kTurnRate * time, kTurnRate * time);
        const Matrix3 orientation = MatrixFromEulerAngles({0, now + turn, 0});
        if (!character.IsProne() || IsProneBodyClear(loco, orientation.GetForward()))
        {
            body.SetPhysicsBodyOrientation(orientation);
        }
    }
}

static void FollowMove(const MoveManager &manager, PhysicsComponent &body, bool isPlaced)
{
    const MotionRecord &motion = manager.mMotion;
    if (isPlaced)
    {
        body.SetPhysicsBodyPosition(motion.mPlace.mPosition - GetRideAhead(body));
    }
    else
    {
        body.SetFrameVelocity({motion.mVelocity.x, body.GetFrameVelocity().y, motion.mVelocity.z});
    }
    if (manager.GetCurrentMove()->IsTurning())
    {
        body.SetPhysicsBodyOrientation(MatrixFromQuaternion(motion.mPlace.mOrientation));
    }
}

static void Walk(ActorClient &character, CharacterLocomotion &loco, PhysicsComponent &body, f32 time)
{
    const f32 speed = GetCharacterSpeed(character.GetPosture(), character.GetSpeedClass());
    const Vector3 input = {character.mMoveInput.x, 0, character.mMoveInput.z};
    Vector3 velocity = Accelerate(loco.mWalkVelocity, input * speed, time);
    if (character.IsControlledByPlayer() && !ConstrainPlayerVelocity(velocity))
    {
        loco.mWalkVelocity = velocity;
    }
    // The physics body itself controls the fall.
    body.SetFrameVelocity({velocity.x, body.GetFrameVelocity().y, velocity.z});
    TurnBody(character, loco, body, time);
}

/// Moves the gunner round the gun as he turns it.
static void FollowTurret(const ActorClient &character, CharacterLocomotion &loco, PhysicsComponent &body, f32 time)
{
    if (const TurretClient *turret = FindTurretClient(character.mTurret))
    {
        // He may have looked aside as he took the gun.
        const Vector3 aim =
            turret->TurnAim(body.GetPhysicsBodyOrientation().GetForward(), character.GetAimDirection(), time);
        const Vector3 place = turret->GetGunnerPlace(aim) - GetRideAhead(body);
        loco.mWalkVelocity = (place - body.GetPhysicsBodyPosition()) / time;
        body.SetPhysicsBodyPosition(place);
        body.SetPhysicsBodyOrientation(MatrixFromDirection(Normalised({aim.x, 0, aim.z})));
        body.SetFrameVelocity({});
        // On a lorry he steps over its benches, which would push him away from the gun.
        f32 heading = 0;
        body.SetPhysicsBodyLink(FindCarrierHeading(body, heading));
    }
}

/// Hurts a player who has fallen farther than from the top of a wall. A fall from a tower kills him.
static void LandAfterFall(ActorClient &character, f32 depth)
{
    constexpr f32 kHarmless = 5.5f, kDeadly = 12; // metres
    const f32 share = (depth - kHarmless) / (kDeadly - kHarmless);
    if (share > 0 && character.IsControlledByPlayer())
    {
        character.mFlags.mHasLandedHard = share >= 1;
        DamageEvent event =
            MakeDamageEvent(HashName("Fall"), character.GetId(), share * share * character.GetMaximumHealth());
        event.mInstigator = character.GetId();
        SendDamageEvent(event);
    }
}

/// Steps and slopes don't count as falls.
static void NoteFall(ActorClient &character, CharacterLocomotion &loco, const PhysicsComponent &body, f32 time)
{
    constexpr f32 kLeastTime = 0.3f;
    constexpr f32 kLeastSpeed = 3; // metres a second
    const f32 height = body.GetPhysicsBodyPosition().y;
    if (body.HasLanded())
    {
        loco.mAirTime = 0;
        if (character.IsAirborne())
        {
            character.mFlags.mIsAirborne = false;
            LandAfterFall(character, height - character.mFallStartHeight);
        }
        return;
    }
    character.mFallStartHeight = loco.mAirTime == 0 ? height : std::fmin(character.mFallStartHeight, height);
    loco.mAirTime += time;
    if (!character.IsAirborne() && loco.mAirTime > kLeastTime && body.GetFrameVelocity().y > kLeastSpeed)
    {
        character.mFlags.mIsAirborne = true;
        character.mFlags.mHasLandedHard = false;
        character.RequestFallMove();
    }
}

/// Keeps only as much of a move's speed as he could reach by himself, or he would slide on.
static Vector3 KeepOwnSpeed(const ActorClient &character, const Vector3 &velocity)
{
    const Vector3 way = Normalised({character.mMoveInput.x, 0, character.mMoveInput.z});
    const f32 most = GetCharacterSpeed(character.GetPosture(), character.GetSpeedClass());
    return way * ClampValue(Dot3(way, velocity), 0, most);
}

static void MoveCharacterBody(ActorClient &character, f32 time)
{
    PhysicsComponent *body = character.GetPhysicsComponent();
    CharacterLocomotion *loco = character.GetLocomotion();
    const MoveManager *manager = character.GetMoveManager();
    if (!body || !loco || !character.IsAlive() || character.IsRagdoll() || character.mFlags.mIsHeldByBulletCam)
    {
        return;
    }
    const Move *move = manager ? manager->GetCurrentMove() : nullptr;
    const PositionMode mode = move ? move->GetPositionMode() : PositionMode::Free;
    if (move || character.mTurret != kNoEntity)
    {
        loco->mTurn.Stop(character);
    }
    if (mode != PositionMode::Free)
    {
        const bool isPlaced = mode == PositionMode::Place;
        const Vector3 velocity = {manager->mMotion.mVelocity.x, 0, manager->mMotion.mVelocity.z};
        loco->mWalkVelocity = isPlaced ? KeepOwnSpeed(character, velocity) : velocity;
        FollowMove(*manager, *body, isPlaced);
    }
    else if (character.mTurret != kNoEntity)
    {
        FollowTurret(character, *loco, *body, time);
    }
    else if (!character.IsRiding())
    {
        Walk(character, *loco, *body, time);
        NoteFall(character, *loco, *body, time);
    }
}

/// Keeps a guest's gunner at his gun on the host. Where his messages put him, the benches of a lorry would push him
/// away again.
static void KeepAtTurret(const ActorClient &gunner, CharacterLocomotion &loco, f32 time)
{
    PhysicsComponent *body = gunner.GetPhysicsComponent();
    if (!body || !gunner.FindEntityHalf() || gunner.mTurret == kNoEntity || !gunner.IsAlive())
    {
        return;
    }
    if (const Move *move = gunner.GetMoveManager()->GetCurrentMove();
        move && move->GetPositionMode() != PositionMode::Free)
    {
        body->SetPhysicsBodyLink(kNoBody); // he leaves it
    }
    else
    {
        FollowTurret(gunner, loco, *body, time);
    }
}

/// For characters that another machine moves and turns: only plays their steps.
static void ShowSteps(const ActorClient &character, f32 time)
{
    constexpr f32 kSmoothing = 0.1f; // seconds: his positions arrive in jerks
    const auto *manager = static_cast<const GameMoveManager *>(character.GetMoveManager());
    CharacterLocomotion *loco = manager ? manager->GetLocomotion() : nullptr;
    if (!loco)
    {
        return;
    }
    const Vector3 velocity = (character.GetPosition() - loco->mPosition) / time;
    loco->mWalkVelocity = LerpVector3(loco->mWalkVelocity, velocity, std::fmin(time / kSmoothing, 1));
    loco->mPosition = character.GetPosition();
    KeepAtTurret(character, *loco, time);
    if (!character.IsAlive() || character.IsRagdoll() || character.mTurret != kNoEntity || !TurnsWithClip(character))
    {
        loco->mTurn.Stop(character);
        return;
    }
    const f32 heading = GetHeading(character.GetOrientation().GetForward());
    const f32 angle = std::remainder(GetHeading(character.GetAimDirection()) - heading, 2 * kPi);
    loco->mTurn.Update(character, heading, angle, time);
}

void MoveCharacterBodies()
{
    const f32 time = gFrameTimer.mScaledFrameTime;
    if (time <= 0)
    {
        return;
    }
    for (ActorClient *character : GetActorClients())
    {
        if (character->IsSimulatedHere())
        {
            MoveCharacterBody(*character, time);
        }
        else
        {
            ShowSteps(*character, time);
        }
    }
}
}
