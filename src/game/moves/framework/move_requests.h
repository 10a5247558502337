#pragma once

// How to request a move. Every request is a MoveRequestPayload, followed by the parameters of the move: one struct for
// each form. Requests come from other machines too, so read them only with ReadMoveRequest, which fills in what a short
// one leaves out.
//
//     LocomotionMoveRequest request;
//     request.mMove = MoveId::kMount;
//     request.mPartner = turret;
//     RequestMove(character, request);
//
//     const auto request = ReadMoveRequest<LocomotionMoveRequest>(view); // in Begin

#include "core/maths/quaternion.h"
#include "core/text/name_hash.h"
#include "entity/messages/message_ids.h"

#include <type_traits>

namespace Kovra
{
/// Moves are known by the hashes of their names.
namespace MoveId
{
inline constexpr NameHash kVault = HashName("Dravik2_Move_Vault");
inline constexpr NameHash kMantleOn = HashName("Dravik2_Move_MantleOn");
inline constexpr NameHash kClimbUp = HashName("Dravik2_Move_ClimbUp");
inline constexpr NameHash kEnterCover = HashName("Dravik2_Move_EnterCover");
inline constexpr NameHash kExitCover = HashName("Dravik2_Move_ExitCover");
inline constexpr NameHash kCoverCornerTurn = HashName("Dravik2_Move_Cover_CornerTurn");
inline constexpr NameHash kCoverEmerge = HashName("Dravik2_Move_CoverEmerge");
inline constexpr NameHash kCoverStopAtEnd = HashName("Dravik2_Move_Cover_StopAtEnd");
inline constexpr NameHash kAiLowCover = HashName("Dravik2_Move_AICover_In"); // they sit there
inline constexpr NameHash kAiHighCover = HashName("Dravik2_Move_AICover_InHigh");
inline constexpr NameHash kToProne = HashName("Dravik2_Move_ToProne");
inline constexpr NameHash kToCrouch = HashName("Dravik2_Move_ToCrouch");
inline constexpr NameHash kToStand = HashName("Dravik2_Move_ToStand");
inline constexpr NameHash kProneEdgeTurn = HashName("Dravik2_Move_Prone_EdgeTurn");
inline constexpr NameHash kMovementStateTransition = HashName("Dravik2_Move_MovementStateTransition");
inline constexpr NameHash kToIncapacitated = HashName("Dravik2_Move_ToIncapacitated");
inline constexpr NameHash kToPlayerIncapacitated = HashName("Dravik2_Move_ToPlayerIncapacitated");
inline constexpr NameHash kResuscitationStart = HashName("Dravik2_Move_ResuscitationStart");
inline constexpr NameHash kResurrectRecover = HashName("Dravik2_Move_ResurrectRecover");
inline constexpr NameHash kSearchCorpse = HashName("Dravik2_Move_SearchCorpse");
inline constexpr NameHash kUseCrate = HashName("Dravik2_Move_UseCrate");
inline constexpr NameHash kMount = HashName("Dravik2_Move_Mount");
inline constexpr NameHash kDismount = HashName("Dravik2_Move_Dismount");
inline constexpr NameHash kFall = HashName("Dravik2_Move_Fall");
inline constexpr NameHash kImpact = HashName("Dravik2_Move_Impact");
inline constexpr NameHash kJump = HashName("Dravik2_Move_Jump");
inline constexpr NameHash kGrabBody = HashName("Dravik2_Move_GrabBody");
inline constexpr NameHash kPickupBody = HashName("Dravik2_Move_PickupBody");
inline constexpr NameHash kGrabbed = HashName("Dravik2_Move_Grabbed");
inline constexpr NameHash kPickedup = HashName("Dravik2_Move_Pickedup");
inline constexpr NameHash kCarried = HashName("Dravik2_Move_Carried");
inline constexpr NameHash kDropBody = HashName("Dravik2_Move_DropBody");
inline constexpr NameHash kDropped = HashName("Dravik2_Move_Dropped");
inline constexpr NameHash kStealthKill = HashName("Dravik2_Move_StealthKill");
inline constexpr NameHash kStealthKilled = HashName("Dravik2_Move_StealthKilled");
inline constexpr NameHash kMeleeAttack = HashName("Dravik2_Move_MeleeAttack");
inline constexpr NameHash kMeleeAttackClose = HashName("Dravik2_Move_MeleeAttackRangeClose");
inline constexpr NameHash kMeleeAttackMedium = HashName("Dravik2_Move_MeleeAttackRangeMedium");
inline constexpr NameHash kSuicide = HashName("Dravik2_Move_Suicide");
inline constexpr NameHash kAITurn = HashName("Dravik2_Move_AITurn");
inline constexpr NameHash kGrenadeReaction = HashName("Dravik2_Move_GrenadeReaction");
inline constexpr NameHash kAnimTemplate = HashName("Kovra_Move_AnimTemplateAnim");
inline constexpr NameHash kVehiclePassengerIdle = HashName("Dravik2_Move_VehiclePassengerIdle");
inline constexpr NameHash kTankCommanderIdle = HashName("Dravik2_Move_TankCommanderIdle");
inline constexpr NameHash kPositioned = HashName("Dravik2_GenericMove_With_Pos_And_Ori");
}

/// Bits of MoveRequestPayload::mFlags.
enum MoveRequestFlag : u16
{
    MoveAnnounced = 1, // a move manager tells the others what it does
    MoveForced = 2,    // replaces the current move without asking it
};

/// The request for most moves. Values that a move doesn't need keep their defaults.
struct LocomotionMoveRequest : MoveRequestPayload
{
    Vector3 mPosition;  // of the obstacle or object
    Vector3 mDirection; // towards it, or out of it
    Vector3 mProbeDirection;
    NameHash mAnimation = 0;       // attribute of the character's animation set
    NameHash mSecondAnimation = 0; // like mAnimation, or a blueprint of interactions
    EntityId mPartner = kNoEntity; // turret, body or victim
    u8 mClimbs = 0;
    u8 mUnused2[3] = {};
};

/// Turns a walking character with a clip of its own.
struct TransitionMoveRequest : MoveRequestPayload
{
    NameHash mClip = 0;
    f32 mHeading = 0; // radians, from where it looks
    u32 mParameters[5] = {};
};

/// Brings a character to a place. The orientation's rows are those of Matrix3.
struct PositionedMoveRequest : MoveRequestPayload
{
    Vector3 mPosition;
    u32 mPositionPath = 0; // PathKind
    Matrix3 mOrientation;
    u32 mOrientationPath = 0;
    u32 mStopsWithBlend = 0;
    f32 mBlendTime = 0;    // seconds
    f32 mBlendOutTime = 0; // seconds
    u32 mBlends = 0;
    NameHash mClip = 0; // 0: none
    u32 mHolds = 0;     // goes on after its end
    u32 mThirdParameter = 0;
    u32 mReplacesStance = 0;
    u32 mFirstParameter = 0;
    u32 mTakesClipLength = 0;
    f32 mDuration = 0; // seconds, without that
};

struct TemplateMoveRequest : MoveRequestPayload
{
    u32 mUserWord = 0;
    NameHash mTemplate = 0;
    u32 mNodeWord = 0;
    f32 mStartPhase = 0; // 0 to 1
    Vector3 mPosition;
    Quaternion mOrientation;
    u8 mUsesOwnModes = 0; // instead of the place above
    u8 mAligns = 0;       // else the clip moves the character
    u8 mUnused2[2] = {};
};

struct MeleeMoveRequest : MoveRequestPayload
{
    EntityId mTarget = kNoEntity;
    f32 mReach = 0;
    i32 mCharacterType = 0;
    NameHash mClip = 0;
};

struct SuicideMoveRequest : MoveRequestPayload
{
    NameHash mClip = 0;
    NameHash mAttribute = 0; // of the animation set, instead of a clip
    EntityId mTarget = kNoEntity;
};

struct PassengerMoveRequest : MoveRequestPayload
{
    NameHash mClip = 0;
    EntityId mVehicle = kNoEntity;
    u32 mIsOnBed = 0;
};

struct JumpMoveRequest : MoveRequestPayload
{
    Vector3 mStart;
    Vector3 mEnd;
};

struct VehicleDeathMoveRequest : LocomotionMoveRequest
{
    NameHash mClip = 0;
    NameHash mIdleClip = 0;
};

/// Turns an AI: the angle is in the first value, two parameters follow. Or makes it react to a grenade: the values are
/// its position.
struct DirectedMoveRequest : LocomotionMoveRequest
{
    f32 mValues[3] = {};
};

struct ResurrectMoveRequest : MoveRequestPayload
{
    Vector3 mPosition;
    Vector3 mDirection;
    NameHash mAnimationSet = 0;
    u32 mUnused2 = 0;
    u8 mFirstFlag = 0;
    u8 mSecondFlag = 0;
    u8 mUnused3[2] = {};
};

static_assert(sizeof(LocomotionMoveRequest) == 60 && sizeof(TransitionMoveRequest) == 36 &&
              sizeof(PositionedMoveRequest) == 108 && sizeof(TemplateMoveRequest) == 56 &&
              sizeof(MeleeMoveRequest) == 24 && sizeof(SuicideMoveRequest) == 20 && sizeof(JumpMoveRequest) == 32 &&
              sizeof(VehicleDeathMoveRequest) == 68 && sizeof(DirectedMoveRequest) == 72);

/// A request as received. Empty if the move starts by itself.
struct MoveRequestView
{
    const void *mData = nullptr;
    u32 mSize = 0;

    explicit operator bool() const { return mData != nullptr; }
};

/// Values that a short request leaves out keep their defaults, as do all of an empty one.
template <class T>
T ReadMoveRequest(const MoveRequestView &view)
{
    static_assert(std::is_base_of_v<MoveRequestPayload, T> && std::is_trivially_copyable_v<T>);
    T request;
    // Whole words: half a number would be a wrong one.
    const u32 size = view.mSize < sizeof(T) ? view.mSize & ~3u : static_cast<u32>(sizeof(T));
    if (view.mData)
    {
        __builtin_memcpy(&request, view.mData, size);
    }
    return request;
}

/// Requests a move from a character, on all machines. Returns false if out of messages.
bool PostMoveRequest(EntityId character, const MoveRequestPayload &request, u32 size);
template <class T>
bool RequestMove(EntityId character, const T &request)
{
    static_assert(std::is_base_of_v<MoveRequestPayload, T> && std::is_trivially_copyable_v<T>);
    return PostMoveRequest(character, request, sizeof(T));
}
/// Requests a move without parameters.
bool RequestMove(EntityId character, NameHash move);
/// Ends the running move, whichever it is.
bool RequestMoveEnd(EntityId character);
}
