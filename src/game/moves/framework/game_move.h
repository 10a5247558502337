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

/// What others want to know of the running move. Also the numbers of the actions that ask for them.
enum class MoveKind : i32
{
    Other = 0,
    Vault = 1,
    Mantle = 2,
    ClimbUp = 3,
    EnterCover = 4,
    ExitCover = 5,
    ClimbHigh = 7,
    ToProne = 8,
    ToStand = 9,
    ToCrouch = 10,
    CornerTurn = 12,
    CoverEmerge = 13,
    CoverToCover = 14,
    Fall = 17,
    Incapacitated = 18,
    Resuscitation = 19,
    Mount = 20,
    Dismount = 21,
    GrabBody = 22,
    PickupBody = 23,
    Grabbed = 24,
    Pickedup = 25,
    DropBody = 26,
    Dropped = 27,
    StealthKill = 28,
    StopAtEnd = 29,
    ProneEdgeTurn = 30,
    TurretTurn = 31,
    SearchCorpse = 32,
    UseCrate = 33,
};

class GameMove : public Move
{
public:
    GameMove(GameMoveManager &manager, NameHash id, MoveKind kind);

    MoveKind GetKind() const { return mKind; }
    ActorClient &GetCharacter() const;
    /// The player may do something else.
    bool IsInterruptible() const { return mIsInterruptible; }
    /// Weapons may be used.
    bool IsFree() const { return mIsFree; }

    /// Where the move takes the character. False: it goes where its input says.
    virtual bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const;
    virtual Stance GetStance() const { return mStance; }
    /// Each frame, with the ClipTags that begin in it: of all clips that play on the character.
    virtual void ApplyOwnerStance(u32) {}

    /// The dead do nothing; what is done with them are moves too.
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
    /// Along with what carries him: it may drive off meanwhile.
    bool GetPositionDelta(f32 time, Vector3 &outPosition) override;
    /// A vehicle or a lift. kNoEntity: he comes to the ground.
    virtual EntityId FindCarrier() const;
    virtual void OnFinishWithoutSuccessor() {}
    /// The player pushes the stick far enough to end the move early.
    virtual bool HasMoveInput() const;

    void SetMoveAnimation(NameHash clip) { mAnimation.mClip = clip; }
    void SetMoveAnimationBlend(f32 blendTime, f32 blendOutTime, bool blends);
    /// From the character's animation set. False when that has no such attribute; the clip stays.
    bool FindMoveAnimation(NameHash attribute);
    /// The same from that of another, whose clip fits together with this one.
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
    bool mHasPassedExit = false;     // it does
    bool mExitsWithoutInput = false; // at once then
    bool mHasExited = false;
    bool mIsInterruptible = false;
    bool mIsFree = false;
    bool mPlacesBodyAtEnd = false;
    bool mIsForTheDead = false;

    /// The body goes where the move says, through walls too.
    void HoldBody(bool isHeld);

private:
    void LeaveAnimation();

    EntityId mCarrier = kNoEntity;
    MotionPlace mCarrierPlace; // when he began
};

class GameMoveManager : public MoveManager
{
public:
    explicit GameMoveManager(ActorClient &character);
    ~GameMoveManager() override;

    ActorClient &GetCharacter() const { return mCharacter; }
    /// Null without memory.
    CharacterLocomotion *GetLocomotion() const { return mLocomotion; }
    /// They are all moves of the game.
    GameMove *GetCurrentGameMove() const { return static_cast<GameMove *>(GetCurrentMove()); }

    AnimationTree *FindAnimationTree() const override;
    bool IsPlayerControlled(EntityId id) const override;
    bool IsAnnounced() const override;
    bool IsRecognisedSender(EntityId id) const override;

private:
    ActorClient &mCharacter;
    CharacterLocomotion *mLocomotion;
};

/// The clips for the moves of a character, by attribute: its weapon names them. Null without data.
const Blueprint *FindMoveSet(const ActorClient &character);

/// All moves that a character can make, with their links. Null without memory.
[[nodiscard]] GameMoveManager *CreateCharacterMoves(ActorClient &character);
}
