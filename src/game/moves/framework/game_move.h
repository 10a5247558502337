#pragma once

// The moves of characters. Most of them set up animation and targets in Begin and leave the rest to this class:
//
//     bool Mount::Begin(const MoveRequestView &view)
//     {
//         const auto request = ReadMoveRequest<LocomotionMoveRequest>(view);
//         if (!FindMoveAnimation(request.mAnimation)) { return false; }
//         mPosition.Aim(request.mPosition, mAnimation.GetDuration(), PathKind::EndsAtTarget);
//         AttachMovePositionTarget();
//         return GameMove::Begin(view);
//     }
//
// Main thread.

#include "game/characters/character_types.h"
#include "game/moves/framework/move_manager.h"

namespace Kovra
{
class ActorClient;
class CharacterLocomotion;
class GameMoveManager;
struct Blueprint;

class GameMove : public Move
{
public:
    GameMove(GameMoveManager &manager, NameHash id, MoveKind kind);

    MoveKind GetKind() const { return mKind; }
    ActorClient &GetCharacter() const;
    /// Returns true if the player may do something else.
    bool IsInterruptible() const { return mIsInterruptible; }
    /// Returns true if weapons may be used.
    bool IsFree() const { return mIsFree; }

    /// Gets where the move takes the character. Returns false if it goes where its input says.
    virtual bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const;
    virtual Stance GetStance() const { return mStance; }
    /// Each frame, with the ClipTags that begin in it, of all clips that play on the character.
    virtual void ApplyOwnerStance(u32) {}

    /// Returns false for the dead, except for moves of dead bodies.
    bool CanStart(const MoveRequestView &) override;
    bool CanAutoStart() override { return true; }
    bool Begin(const MoveRequestView &request) override;
    Move *Update() override;
    bool IsFinished() override;
    void End() override;
    void Finish() override;

protected:
    void ReleaseRequests() override;
    void Tick(f32 time) override;
    bool StartAnimation() override;
    bool TickAnimation(f32 time) override;
    // Also move and turn along with the vehicle or lift that carries him: it may drive off during the move.
    bool GetPositionDelta(f32 time, Vector3 &outPosition) override;
    bool GetOrientationDelta(f32 time, Quaternion &outOrientation) override;
    /// Returns the vehicle or lift on to which the move leads, or kNoEntity if it leads to the ground.
    virtual EntityId FindCarrier() const;
    /// Returns true if the player pushes the stick far enough to end the move early.
    virtual bool HasMoveInput() const;

    void SetMoveAnimation(NameHash clip) { mAnimation.mClip = clip; }
    void SetMoveAnimationBlend(f32 blendTime, f32 blendOutTime, bool blends);
    /// Takes the clip from the character's animation set. Returns false, and keeps the present clip, if the set has no
    /// such attribute.
    bool FindMoveAnimation(NameHash attribute);
    /// Takes the clip from another character's set: it fits together with that one's clip.
    bool FindMoveAnimation(NameHash attribute, const ActorClient &whose);
    /// Re-reads where the character is: for moves that don't steer it.
    void TakeOwnerPlace();

    MoveKind mKind;
    Stance mStance = Stance::None;
    SpeedClass mSpeedClass = SpeedClass::Idle; // of the clip
    i32 mStateValue = 1;                       // limits of the look: 0 free, 1 fixed, 4 within mLookLimit
    Vector3 mStateVector;
    f32 mLookLimit = kPi / 3;

    bool mCanExitEarly = false;      // once the clip allows it
    bool mHasPassedExit = false;     // the clip allows it now
    bool mExitsWithoutInput = false; // as soon as the clip allows it
    bool mHasExited = false;
    bool mIsInterruptible = false;
    bool mIsFree = false;
    bool mPlacesBodyAtEnd = false;
    bool mIsForTheDead = false;

    /// Makes the body go where the move says, through walls too.
    void HoldBody(bool isHeld);

private:
    void LeaveAnimation();

    EntityId mCarrier = kNoEntity;
    MotionPlace mCarrierPlace; // when the move began
};

class GameMoveManager : public MoveManager
{
public:
    explicit GameMoveManager(ActorClient &character);
    ~GameMoveManager() override;

    ActorClient &GetCharacter() const { return mCharacter; }
    /// Returns null if out of memory.
    CharacterLocomotion *GetLocomotion() const { return mLocomotion; }
    /// All its moves are GameMoves.
    GameMove *GetCurrentGameMove() const { return static_cast<GameMove *>(GetCurrentMove()); }

    AnimationTree *FindAnimationTree() const override;
    bool IsPlayerControlled(EntityId id) const override;
    bool IsAnnounced() const override;
    bool IsRecognisedSender(EntityId id) const override;

private:
    ActorClient &mCharacter;
    CharacterLocomotion *mLocomotion;
};

/// Returns the clips for a character's moves, by attribute, as its weapon names them. Null without data.
const Blueprint *FindMoveSet(const ActorClient &character);

/// Creates all moves that a character can make, with their links. Returns null if out of memory.
[[nodiscard]] GameMoveManager *CreateCharacterMoves(ActorClient &character);
}
