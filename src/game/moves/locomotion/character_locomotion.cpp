#include "game/moves/locomotion/character_locomotion.h"

#include "game/characters/actor_client.h"
#include "game/characters/body_shapes.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/player/player_controller.h"
#include "physics/collision/collision_shape.h"
#include "physics/physics_component.h"

namespace Kovra
{
CharacterLocomotion::CharacterLocomotion(ActorClient &owner) : mOwner(owner) {}

static Vector3 Flatten(const Vector3 &direction)
{
    return Normalised({direction.x, 0, direction.z});
}

void CharacterLocomotion::CacheLocomotionState()
{
    const PhysicsComponent *body = mOwner.GetPhysicsComponent();
    const PlayerController *controller = mOwner.GetPlayerController();
    mIgnoredBody = body ? body->GetBodyId() : kNoBody;
    // Takes the place of the physics body: the drawn one lags behind.
    mPosition = body ? body->GetPhysicsBodyPosition() : mOwner.GetPosition();
    mModelForward = mEntityForward = Flatten(mOwner.GetOrientation().GetForward());
    const Matrix3 aim = MatrixFromDirection(Flatten(mOwner.GetAimDirection()));
    mIntentDirection = Flatten(controller ? ToWorld(aim, controller->mMoveDirection) : mOwner.mMoveInput);
    mHasStance = mOwner.HasStance(true);
    mSpeedClass = controller && controller->mIsMoveLimited ? static_cast<SpeedClass>(controller->mLimitedSpeedClass)
                                                           : mOwner.GetSpeedClass();
}

void CharacterLocomotion::SetProbeDirection(const Vector3 &direction)
{
    mProbeDirection = direction;
    mProbeFrame = MatrixFromDirection(direction);
}

bool CharacterLocomotion::IsBoxClear(const Bounds &box, const Vector3 &place, u16 excuses, u16 bodies) const
{
    return TestOrientedBoxSweep(box, place, mProbeFrame, excuses, mIgnoredBody, bodies);
}

bool ProbeStanceChange(CharacterLocomotion &loco, bool toStand)
{
    constexpr f32 kAboveFeet = 0.5f;
    loco.CacheLocomotionState();
    loco.SetProbeDirection(loco.mModelForward);
    loco.mProbeMask = 0;
    Bounds box = GetBodyShape(toStand ? Posture::Stand : Posture::Crouch).GetBounds();
    box.y.mMax = -kAboveFeet;
    if (!loco.IsBoxClear(box, loco.mPosition, 0))
    {
        return false;
    }
    loco.mActionPosition = loco.mPosition;
    loco.mActionDirection = loco.mProbeDirection;
    loco.mAction = toStand ? LocomotionAction::ToStand : LocomotionAction::ToCrouch;
    return true;
}

/// Checks for room for the head and shoulders of a character that gets up.
bool ProbeStandUp(CharacterLocomotion &loco)
{
    loco.CacheLocomotionState();
    loco.SetProbeDirection(loco.mHasStance ? loco.mEntityForward : loco.mModelForward);
    loco.mProbeMask = 0;
    const f32 skin = gLocomotionTuning.mProbeSkin;
    Bounds box = GetBodyShape(Posture::Crouch).GetBounds();
    box.x = {box.x.mMin + skin, box.x.mMax - skin};
    box.z = {box.z.mMin + skin, box.z.mMax - skin};
    box.y = {-gLocomotionTuning.mStandBoxHeight, skin - gLocomotionTuning.mStandBoxTop};
    if (!loco.IsBoxClear(box, loco.mPosition, 0))
    {
        return false;
    }
    const bool isRunning = loco.mSpeedClass == SpeedClass::Medium;
    loco.mActionPosition = isRunning ? loco.mActionPosition : loco.mPosition;
    loco.mActionDirection = isRunning ? loco.mIntentDirection : loco.mProbeDirection;
    loco.mAction = LocomotionAction::ToStand;
    return true;
}

void PrepareCrouchAction(CharacterLocomotion &loco)
{
    loco.CacheLocomotionState();
    loco.SetProbeDirection(loco.mModelForward);
    const bool isRunning = loco.mSpeedClass == SpeedClass::Medium;
    loco.mActionPosition = isRunning ? loco.mActionPosition : loco.mPosition;
    loco.mActionDirection = isRunning ? loco.mIntentDirection : loco.mProbeDirection;
    loco.mAction = LocomotionAction::ToCrouch;
}
}
