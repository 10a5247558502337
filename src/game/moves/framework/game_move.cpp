#include "game/moves/framework/game_move.h"

#include "animation/character/animation_controller.h"
#include "animation/character/clip_names.h"
#include "animation/clip_tags.h"
#include "core/maths/heading_smoother.h"
#include "core/maths/random.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/player/player_controller.h"
#include "physics/nearby_bodies.h"
#include "physics/physics_component.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <new>

namespace Kovra
{
const Blueprint *FindMoveSet(const ActorClient &character)
{
    const CharacterAnimationController *controller = character.GetAnimationController();
    return controller ? FindBlueprint(kClipSetCategory, controller->GetClipSet(false)) : nullptr;
}

GameMove::GameMove(GameMoveManager &manager, NameHash id, MoveKind kind) : Move(manager, id), mKind(kind) {}

ActorClient &GameMove::GetCharacter() const
{
    return static_cast<GameMoveManager &>(mManager).GetCharacter();
}

bool GameMove::GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const
{
    constexpr f32 kStill = 0.01f;
    const Vector3 &velocity = mManager.mMotion.mVelocity;
    outDirection = {velocity.x, 0, velocity.z};
    const bool isMoving = NormaliseVector3(outDirection) >= kStill;
    outDirection = isMoving ? outDirection : Vector3();
    outSpeedClass = isMoving ? mSpeedClass : SpeedClass::Idle;
    return true;
}

void GameMove::SetMoveAnimationBlend(f32 blendTime, f32 blendOutTime, bool blends)
{
    mAnimation.mBlendTime = blendTime;
    mAnimation.mBlendOutTime = blendOutTime;
    mAnimation.mBlends = blends;
}

bool GameMove::FindMoveAnimation(NameHash attribute)
{
    return FindMoveAnimation(attribute, GetCharacter());
}

bool GameMove::FindMoveAnimation(NameHash attribute, const ActorClient &whose)
{
    const NameHash clip = attribute ? GetBlueprintInt(FindMoveSet(whose), attribute, 0) : 0;
    if (clip != 0)
    {
        SetMoveAnimation(clip);
    }
    return clip != 0;
}

void GameMove::TakeOwnerPlace()
{
    const ActorClient &character = GetCharacter();
    MotionRecord &motion = mManager.mMotion;
    motion.mStepStart = motion.mPlace;
    motion.mPlace = {character.GetPosition(), QuaternionFromMatrix3(character.GetOrientation())};
    motion.mVelocity = character.GetVelocity();
}

/// A dead body keeps its mode: it may be falling.
void GameMove::HoldBody(bool isHeld)
{
    const ActorClient &character = GetCharacter();
    PhysicsComponent *body = character.GetPhysicsComponent();
    const BodyKind kind = isHeld ? BodyKind::OwnerMoved : BodyKind::FrameMoved;
    if (body && character.IsAlive() && character.IsSimulatedHere() && body->GetKind() != kind)
    {
        body->SetPhysicsComponentMode(kind);
    }
}

/// Returns its place without the sway of its springs.
static MotionPlace GetBodyPlace(const PhysicalObjectClient &object)
{
    return {object.PhysicalObjectClient::GetPosition(),
            QuaternionFromMatrix3(object.PhysicalObjectClient::GetOrientation())};
}

bool GameMove::CanStart(const MoveRequestView &)
{
    return GetCharacter().IsAlive() != mIsForTheDead;
}

bool GameMove::Begin(const MoveRequestView &request)
{
    if (!Move::Begin(request))
    {
        return false;
    }
    ActorClient &character = GetCharacter();
    mAnimation.mIsUsed = mAnimation.mClip != 0;
    mAnimation.mState = RequestState::Waiting;
    MotionPlace place = {character.GetPosition(), QuaternionFromMatrix3(character.GetOrientation())};
    mCarrier = mPosition.mIsUsed ? FindCarrier() : kNoEntity;
    if (const PhysicalObjectClient *carrier = FindPhysicalObjectClient(mCarrier))
    {
        mCarrierPlace = GetBodyPlace(*carrier);
        // The move steers his body, which doesn't sway either.
        place.mPosition = mManager.mMotion.mPlace.mPosition = GetBodyPlace(character).mPosition;
    }
    if (mPosition.mIsUsed)
    {
        mPosition.mIsStarted = true;
        mPosition.mStart = mPosition.mCurrent = mPosition.mOutput = place.mPosition;
    }
    if (mOrientation.mIsUsed)
    {
        RotationDriver &turn = mOrientation.mTurn;
        turn.mFlags |= RotationDriver::Started | RotationDriver::TurnAboutAxis;
        turn.mStart = turn.mCurrent = turn.mOutput = place.mOrientation;
    }
    if (mPositionMode == PositionMode::Place)
    {
        HoldBody(true);
    }
    if (!character.mFlags.mIsAiDriven)
    {
        character.SetLookLimits(0, mStateValue);
        character.mLookLimits = {mStateVector, mLookLimit};
    }
    mHasPassedExit = mHasExited = mExitsWithoutInput = false;
    return true;
}

Move *GameMove::Update()
{
    StartAnimation();
    mHasPassedExit |= mCanExitEarly && (mAnimation.GetTags() & ClipTag::MoveMayEnd) != 0;
    return Move::Update();
}

bool GameMove::HasMoveInput() const
{
    constexpr f32 kFarEnough = 0.9f;
    const ActorClient &character = GetCharacter();
    const PlayerController *controller = character.GetPlayerController();
    return Length3(controller ? controller->mMoveInput : character.mMoveInput) >= kFarEnough;
}

void GameMove::Tick(f32 time)
{
    mHasExited |= mCanExitEarly && (mExitsWithoutInput || (mHasPassedExit && HasMoveInput()));
    Move::Tick(time);
}

bool GameMove::IsFinished()
{
    return mHasExited || Move::IsFinished();
}

/// Returns the seconds over which a clip that doesn't fade by itself is left.
static f32 GetFadeOutTime(const MoveAnimation &animation)
{
    constexpr f32 kShortBlend = 0.2f;
    return animation.mBlendOutTime > 0 ? animation.mBlendOutTime : kShortBlend;
}

/// Gives him a variation of the idle pose for the move, and the move its place among his clips. Uses a copy of the
/// random state, so that other draws don't change.
static void PrepareAnimation(const ActorClient &character, MoveAnimation &animation)
{
    constexpr f32 kMost = 0.5f; // of the idle pose's clip
    CharacterAnimationController *controller = character.GetAnimationController();
    const PoseClips *clips = controller && animation.mHasParameters
                                 ? FindPoseClips(controller->mState.mPoseTable, animation.mParameters)
                                 : nullptr;
    if (controller && (!clips || clips->mIdlePoseClip == 0))
    {
        clips = controller->GetCurrentAnimationEntry();
    }
    RandomState own = GetThreadRandom();
    const RandomScope scope(own);
    AnimationRequest &shown = animation.mShown;
    shown.mVariation = clips ? clips->mIdlePoseClip : 0;
    shown.mVariationPlace = kMost * RandomUnitFloat();
    shown.mClip = animation.mClip;
    shown.mLayer = 0;
    if (controller && animation.mReplacesStance)
    {
        shown.mLayer = controller->AddMoveLayer(animation.mBlendTime, GetFadeOutTime(animation));
        if (AnimationBlendNode *layer = clips ? FindBlendNode(controller->GetTree(), shown.mLayer) : nullptr)
        {
            controller->PlayIdlePose(*clips, layer, !shown.ShowsVariation());
        }
    }
}

bool GameMove::StartAnimation()
{
    if (IsRequestReady(mAnimation))
    {
        PrepareAnimation(GetCharacter(), mAnimation);
    }
    if (!Move::StartAnimation())
    {
        return false;
    }
    Vector3 velocity;
    if (mAnimation.GetRootVelocity(velocity))
    {
        constexpr f32 kSpeeds[] = {0.2f, 2.5f, 5}; // metres a second, where the next class begins
        const f32 speed = std::hypot(velocity.x, velocity.z);
        i32 speedClass = 0;
        for (const f32 least : kSpeeds)
        {
            speedClass += speed >= least;
        }
        mSpeedClass = static_cast<SpeedClass>(speedClass);
    }
    return true;
}

bool GameMove::TickAnimation(f32 time)
{
    const bool isGoingOn = Move::TickAnimation(time);
    if (mAnimation.mIsUsed && mAnimation.mState == RequestState::Running && mAnimation.mTracksEnd)
    {
        mAnimation.GetRoot(1, mManager.mMotion.mRootEnd);
    }
    return isGoingOn;
}

EntityId GameMove::FindCarrier() const
{
    const ActorClient &character = GetCharacter();
    return character.IsControlledByPlayer() ? FindBodyCarrier(character.GetPhysicsComponent()) : kNoEntity;
}

bool GameMove::GetPositionDelta(f32 time, Vector3 &outPosition)
{
    const bool isOnTheWay = Move::GetPositionDelta(time, outPosition);
    if (const PhysicalObjectClient *carrier = FindPhysicalObjectClient(mCarrier))
    {
        const MotionPlace now = GetBodyPlace(*carrier);
        const Vector3 way = RotateVector3ByQuaternion(ConjugateQuaternion(mCarrierPlace.mOrientation),
                                                      outPosition - mCarrierPlace.mPosition);
        outPosition = now.mPosition + RotateVector3ByQuaternion(now.mOrientation, way);
    }
    return isOnTheWay;
}

bool GameMove::GetOrientationDelta(f32 time, Quaternion &outOrientation)
{
    const bool isOnTheWay = Move::GetOrientationDelta(time, outOrientation);
    if (const PhysicalObjectClient *carrier = FindPhysicalObjectClient(mCarrier))
    {
        const auto getHeading = [](const MotionPlace &place) {
            return GetHeading(RotateVector3ByQuaternion(place.mOrientation, {0, 0, 1}));
        };
        const f32 turn = getHeading(GetBodyPlace(*carrier)) - getHeading(mCarrierPlace); // he stays upright
        outOrientation = QuaternionFromMatrix3(MatrixFromEulerAngles({0, turn, 0})) * outOrientation;
    }
    return isOnTheWay;
}

/// Gives him another variation of the idle pose. Uses a copy of the random state, so that other draws don't change.
static void RerollVariation(const ActorClient &character)
{
    if (CharacterAnimationController *controller = character.GetAnimationController())
    {
        RandomState own = GetThreadRandom();
        const RandomScope scope(own);
        controller->RerollAnimationVariation();
    }
}

/// Blends over to what the character does next.
void GameMove::LeaveAnimation()
{
    if (const AnimationTree *tree = mManager.FindAnimationTree())
    {
        mAnimation.Stop(*tree, GetFadeOutTime(mAnimation));
    }
}

void GameMove::End()
{
    ActorClient &character = GetCharacter();
    character.SetLookLimits(0, 0);
    if (mPositionMode == PositionMode::Place)
    {
        HoldBody(false);
    }
    LeaveAnimation();
    Move::End();
}

void GameMove::Finish()
{
    ActorClient &character = GetCharacter();
    character.SetLookLimits(0, 0);
    if (mAnimation.mReplacesStance)
    {
        RerollVariation(character);
    }
    PhysicsComponent *body = character.GetPhysicsComponent();
    if (mPlacesBodyAtEnd && body && character.IsSimulatedHere())
    {
        const MotionPlace &place = mManager.mMotion.mPlace;
        body->SetPhysicsBodyPosition(place.mPosition);
        body->SetPhysicsBodyOrientation(MatrixFromQuaternion(place.mOrientation));
    }
    const Move *next = FindFollowOnMove();
    if (!next || mPositionMode == PositionMode::Place)
    {
        HoldBody(false);
    }
    // A clip that has faded out by its end needs no blend.
    if (mHasExited || mAnimation.IsLoop() || mAnimation.mBlendOutTime <= 0 || (!next && mAnimation.mStopsWithBlend))
    {
        LeaveAnimation();
    }
    Move::Finish();
}

void GameMove::ReleaseRequests()
{
    Move::ReleaseRequests();
}

GameMoveManager::GameMoveManager(ActorClient &character)
    : MoveManager(character), mCharacter(character), mLocomotion(new (std::nothrow) CharacterLocomotion(character))
{
    mReportsSequences = gGameSettings.mIsHosting;
}

GameMoveManager::~GameMoveManager()
{
    delete mLocomotion;
}

AnimationTree *GameMoveManager::FindAnimationTree() const
{
    const CharacterAnimationController *controller = mCharacter.GetAnimationController();
    return controller ? &controller->GetTree() : nullptr;
}

bool GameMoveManager::IsPlayerControlled(EntityId id) const
{
    return IsPlayerCharacter(id);
}

bool GameMoveManager::IsAnnounced() const
{
    return mCharacter.IsSimulatedHere();
}

bool GameMoveManager::IsRecognisedSender(EntityId id) const
{
    for (const PlayerInfoClient *info : GetPlayerInfoClients())
    {
        if (info->GetId() == id)
        {
            return true;
        }
        if (info->mState.mCharacter == id)
        {
            const ActorClient *character = FindActorClient(id);
            return character && !character->mFlags.mIsAiDriven;
        }
    }
    return false;
}
}
