#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/context_selection.h"
#include "game/moves/locomotion/cover.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/moves/player/player_controller.h"
#include "game/weapons/item.h"
#include "physics/collision/surface.h"

#include <cmath>

namespace Kovra
{
namespace
{
/// The player's input, relative to the wall.
struct CoverInput
{
    bool mIsNone = true;
    bool mGoesLeft = false, mGoesRight = false;
    bool mPullsAway = false;
};
}

static constexpr bool IsAtEnd(Stance stance)
{
    return stance == Stance::AtRightEnd || stance == Stance::AtLeftEnd;
}

static CoverInput ReadInput(const CharacterLocomotion &loco, const Vector3 &wanted)
{
    constexpr f32 kLeast = 0.1f, kAside = 0.3f, kFull = 0.8f;
    const f32 length = Length3(wanted);
    const Vector3 local = ToLocal(loco.mProbeFrame, wanted); // x to the right, z into the wall
    const f32 forward = length > kLeast ? local.z / length : 0;
    const bool isAlong = std::fabs(forward) <= gLocomotionTuning.mInputForwardCos || std::fabs(local.z) <= kFull;
    return {length < kLeast,
            isAlong && local.x < -kAside,
            isAlong && local.x > kAside,
            forward < -gLocomotionTuning.mInputForwardCos && local.z < -kFull};
}

bool IsLowCover(const CharacterLocomotion &loco, f32 aside)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    constexpr f32 kRifle = 0.3f; // to the right of his middle, when he has turned round
    const f32 half = tuning.mCoverSideReach / 4;
    const Bounds above = {{aside + kRifle - half, aside + kRifle + half},
                          {-1.5f * tuning.mCharacterHeight, -tuning.mCharacterHeight - tuning.mProbeSkin / 2},
                          {tuning.mCoverDepth - tuning.mProbeSkin, tuning.mVaultDepth + tuning.mCoverDepth}};
    return TestOrientedBoxSweep(
        above, loco.mPosition, MatrixFromDirection(-loco.mCoverNormal), SurfaceNoCover, loco.mIgnoredBody);
}

bool IsLookingOutOfCover(const CharacterLocomotion &loco)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const Vector3 &aim = loco.GetOwner().GetAimDirection();
    const Vector3 look = Normalised({aim.x, 0, aim.z});
    const bool isRight = Cross3(loco.mCoverNormal, look).y > 0;
    const f32 limit = loco.mCanEmerge ? (isRight ? tuning.mFacingLimitRightEmerging : tuning.mFacingLimitLeftEmerging)
                                      : (isRight ? tuning.mFacingLimitRight : tuning.mFacingLimitLeft);
    return Dot3(look, loco.mCoverNormal) > limit;
}

/// Returns true if he has room to step away from the wall. If he leans out to shoot, he always has.
static bool HasExitRoom(const CharacterLocomotion &loco)
{
    constexpr f32 kExitRoomDistance = 1; // metres
    const f32 skin = gLocomotionTuning.mProbeSkin;
    const f32 length = kExitRoomDistance + skin;
    const Vector3 start = loco.mPosition + kWorldUp * (2 * skin);
    return loco.GetOwner().IsInCoverStance() ||
           ProbeDistance(start, length, loco.mEntityForward, 0, loco.mIgnoredBody) >= length;
}

/// Prepares leaving the cover. He stands up if he stood before, and there is room.
static void BeginToLeave(CharacterLocomotion &loco)
{
    ActorClient &character = loco.GetOwner();
    const Vector3 way = loco.mActionDirection;
    if (character.mPostureRequest == Posture::None && loco.mStandsUpAfterCover && HasExitRoom(loco) &&
        ProbeStandUp(loco))
    {
        character.mPostureRequest = Posture::Stand;
    }
    loco.mAction = LocomotionAction::ExitCover;
    loco.mActionDirection = way;
    character.SetCharacterStance(Stance::None);
}

bool BeginCoverAction(CharacterLocomotion &loco)
{
    ActorClient &character = loco.GetOwner();
    switch (loco.mAction)
    {
    case LocomotionAction::EnterCover:
        loco.mStandsUpAfterCover = character.IsStanding();
        [[fallthrough]];
    case LocomotionAction::CornerTurn:
        loco.mCoverNormal = loco.mActionDirection;
        loco.mPullAwayTime = 0;
        return true;
    case LocomotionAction::ExitCover:
        BeginToLeave(loco);
        return true;
    case LocomotionAction::CoverEmerge:
        loco.mCoverPlace = loco.mPosition;
        if (IsLookingOutOfCover(loco))
        {
            character.SetCharacterStance(Stance::EmergedOver);
            return false;
        }
        return true;
    case LocomotionAction::CoverToCover:
        if (Length3(loco.mCoverPlace - loco.mPosition) < gLocomotionTuning.mProbeSkin)
        {
            character.SetCharacterStance(Stance::InCover);
            return false;
        }
        return true;
    case LocomotionAction::StopAtEnd:
    case LocomotionAction::ToProne:
    case LocomotionAction::ToStand:
    case LocomotionAction::ToCrouch:
    case LocomotionAction::Incapacitated:
        return true;
    default:
        if (character.HasStance(true)) // he vaults over the wall
        {
            character.SetCharacterStance(Stance::None);
            character.SetCharacterPosture(Posture::Stand, true);
        }
        return true;
    }
}

/// The wall may have been destroyed, or he has been teleported.
static bool IsWallThere(const CharacterLocomotion &loco)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    constexpr f32 kFarther = 0.3f;
    const Vector3 knees = loco.mPosition + kWorldUp * (tuning.mCharacterHeight / 2);
    const f32 length = tuning.mCoverDepth + kFarther;
    return ProbeForCover(loco, knees, length, -loco.mCoverNormal) < length;
}

static void LeaveCover(CharacterLocomotion &loco, const Vector3 &way)
{
    loco.mCandidate = LocomotionAction::ExitCover;
    loco.mCandidatePosition = {};
    loco.mCandidateDirection = way;
    loco.CommitLocomotionAction(true);
}

/// Returns to the wall that he came from, unless somebody sits there now.
static void ReturnToCover(CharacterLocomotion &loco)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    Bounds body = tuning.mCrouchBox;
    body.y.mMax = -2 * tuning.mProbeSkin;
    const Matrix3 frame = MatrixFromDirection(loco.mCoverNormal);
    if (loco.GetOwner().GetCharacterStance(true) == Stance::EmergedOver)
    {
        const Vector3 along = frame.GetRight(); // he may have moved along the wall meanwhile
        loco.mCoverPlace += along * Dot3(loco.mPosition - loco.mCoverPlace, along);
    }
    if (!TestOrientedBoxSweep(body, loco.mCoverPlace, frame, 0, loco.mIgnoredBody, SweepBodies))
    {
        LeaveCover(loco, loco.mCoverNormal);
        return;
    }
    loco.mCandidate = LocomotionAction::CoverToCover;
    loco.mCandidatePosition = loco.mCoverPlace;
    loco.mCandidateDirection = loco.mCoverNormal;
    loco.CommitLocomotionAction(true);
}

/// Vaults or climbs the wall if the player asks for it. Otherwise finds out whether he could.
static bool TryToGetOver(CharacterLocomotion &loco, const PlayerController &controller)
{
    const bool isAsked = controller.IsPressed(PlayerAction::ContextMove);
    if (!isAsked && (!gIsContextMovePrompted || gFrameTimer.mFrameCounter % kPromptInterval != 0))
    {
        return false;
    }
    loco.mIsSideVariant = loco.mSkipsClimb = loco.mSkipsVault = false;
    if (HasFreeHand(loco.GetOwner()))
    {
        RunActionProbes(loco, -loco.mCoverNormal);
    }
    loco.mWayOverCover = loco.mAction;
    if (!isAsked)
    {
        loco.mAction = LocomotionAction::Other;
        loco.SetProbeDirection(-loco.mCoverNormal);
    }
    return loco.mAction != LocomotionAction::Other && loco.CommitLocomotionAction(false);
}

/// Turns his head the way he goes, or ahead if the input points elsewhere.
static Stance ChooseFacing(Stance stance, const CoverInput &input)
{
    if (input.mGoesLeft || input.mGoesRight)
    {
        const Stance end = input.mGoesLeft ? Stance::AtLeftEnd : Stance::AtRightEnd;
        return stance == end ? stance : input.mGoesLeft ? Stance::FacingLeft : Stance::FacingRight;
    }
    return input.mIsNone || IsAtEnd(stance) ? stance : Stance::InCover;
}

static bool GoesOnAhead(const CharacterLocomotion &loco, const Vector3 &way)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const Vector3 ahead = loco.mPosition + way * tuning.mCoverSideReach;
    const Vector3 inWall = ahead - loco.mCoverNormal * tuning.mCoverDepth;
    const Matrix3 frame = MatrixFromDirection(-loco.mCoverNormal);
    const f32 skin = tuning.mProbeSkin;
    for (const f32 height : {tuning.mCharacterHeight, tuning.mCharacterHeight / 4})
    {
        const Bounds slab = {{-skin / 2, skin / 2}, {-height - skin, skin - height}, {-skin, skin}};
        constexpr u16 kWalls = SweepWorld | SweepFixedBodies | SweepOwnerMovedBodies;
        if (TestOrientedBoxSweep(slab, inWall, frame, SurfaceNoCover, loco.mIgnoredBody, kWalls))
        {
            return false;
        }
    }
    Vector3 normal;
    const f32 floor = ProbeForCover(loco, ahead + kWorldUp * skin, 3 * skin, kWorldDown, &normal);
    return floor < 3 * skin && -normal.y > tuning.mInputCos45;
}

/// Returns how much farther from the wall he is than he should be, in metres.
static f32 MeasureGap(const CharacterLocomotion &loco)
{
    const LocomotionTuning &tuning = gLocomotionTuning;
    const Vector3 chest = loco.mPosition + kWorldUp * (tuning.mCharacterHeight / 2);
    const f32 length = 2 * tuning.mCoverDepth;
    const f32 distance = ProbeForCover(loco, chest, length, -loco.mCoverNormal);
    return distance < length ? distance - tuning.mCoverDepth : 0;
}

static void Slide(CharacterLocomotion &loco, const CoverInput &input)
{
    ActorClient &character = loco.GetOwner();
    const bool isOut = character.IsInCoverStance();
    const Stance end = input.mGoesRight ? Stance::AtRightEnd : Stance::AtLeftEnd;
    if (character.GetCharacterStance(true) == end)
    {
        return;
    }
    const Vector3 way = loco.mProbeFrame.GetRight() * (input.mGoesRight ? 1.0f : -1.0f);
    // The probes expect him right at the wall. He gets there as he moves along.
    const f32 gap = MeasureGap(loco);
    loco.mPosition -= loco.mCoverNormal * gap;
    if (ProbeCoverCorner(loco, way))
    {
        if (loco.mCandidate == LocomotionAction::CornerTurn)
        {
            loco.CommitLocomotionAction(true);
        }
        return;
    }
    if (GoesOnAhead(loco, way))
    {
        constexpr f32 kNext = 0.2f;
        if (!isOut || IsLowCover(loco, input.mGoesRight ? kNext : -kNext))
        {
            constexpr f32 kPull = 4, kMostPull = 0.3f;
            const f32 pull = isOut ? 0 : ClampValue(kPull * gap, -kMostPull, kMostPull);
            loco.mCoverSlide = way - loco.mCoverNormal * pull;
        }
        return;
    }
    if (!isOut && ProbeCoverEnd(loco, way))
    {
        character.SetCharacterStance(end);
    }
}

/// Lets him come out when the player aims. Returns true if nothing else may happen in this frame.
static bool TryToEmerge(CharacterLocomotion &loco, PlayerController &controller, bool isAiming)
{
    if (isAiming && IsLookingOutOfCover(loco))
    {
        loco.mCandidate = LocomotionAction::CoverEmerge;
        loco.mCandidatePosition = loco.mPosition;
        loco.mCandidateDirection = -loco.mCoverNormal;
        loco.CommitLocomotionAction(true);
        return true;
    }
    const bool canEmerge = ProbeCoverEmerge(loco);
    if (isAiming && canEmerge)
    {
        loco.CommitLocomotionAction(true);
    }
    else if (canEmerge)
    {
        loco.mPromptCandidate = loco.mCandidate;
    }
    else if (isAiming && controller.mRequestedViewMode == ViewMode::Binoculars)
    {
        LeaveCover(loco, loco.mCoverNormal); // binoculars don't need cover
    }
    else if (isAiming)
    {
        controller.mIsScopeToggled = controller.mIsAimToggled = false; // or he would aim later, unexpectedly
    }
    return isAiming;
}

static bool IsPullingAway(CharacterLocomotion &loco, const CoverInput &input)
{
    loco.mPullAwayTime = input.mPullsAway ? loco.mPullAwayTime + gFrameTimer.mScaledFrameTime : 0;
    return loco.mPullAwayTime > gLocomotionTuning.mPullAwayTime;
}

void UpdateCoverMovement(CharacterLocomotion &loco, const Vector3 &wanted, const CoverControls &controls)
{
    ActorClient &character = loco.GetOwner();
    PlayerController *controller = character.GetPlayerController();
    loco.mCoverSlide = {};
    loco.mPromptCandidate = LocomotionAction::Other;
    if (!controller)
    {
        return;
    }
    const MoveKind move = character.GetCurrentMoveKind();
    if (character.IsInMove())
    {
        loco.mWayOverCover = LocomotionAction::Other; // he may get to another wall
        const bool entersCover =
            move == MoveKind::CoverEmerge || move == MoveKind::CoverToCover || move == MoveKind::EnterCover;
        if (entersCover && controls.mPressesCover)
        {
            character.SetCharacterStance(Stance::None); // the move notices it, and ends
        }
        return;
    }
    loco.SetProbeDirection(-loco.mCoverNormal);
    loco.mAction = loco.mCandidate = LocomotionAction::Other;
    const bool isOut = character.IsInCoverStance();
    if (!character.IsCrouched() || (!isOut && !IsWallThere(loco)))
    {
        character.SetCharacterStance(Stance::None);
        return;
    }
    const CoverInput input = ReadInput(loco, wanted);
    const bool isBlocked = controller->IsActionBlocked(PlayerAction::Cover);
    const bool isAiming = controller->mRequestedViewMode != ViewMode::Normal || character.mFlags.mAimsThrow;
    const Item *weapon = character.GetCurrentWeapon();
    const bool isDrawing = weapon && weapon->GetState() == ItemState::Drawing; // he waits for it behind the wall
    const bool wantsOut = controls.mPressesCover || character.mPostureRequest != Posture::None || controls.mSprints ||
                          (controls.mFires && !isOut && !isAiming);
    if (!isBlocked && (wantsOut || (!isOut && IsPullingAway(loco, input))))
    {
        controller->mHasFiredOutOfCover = controls.mFires && !IsLookingOutOfCover(loco);
        LeaveCover(loco, wanted);
        return;
    }
    if (!isOut &&
        (TryToGetOver(loco, *controller) || (isAiming && isDrawing) || TryToEmerge(loco, *controller, isAiming)))
    {
        return;
    }
    if (isOut && (!isAiming || isDrawing))
    {
        ReturnToCover(loco);
        return;
    }
    loco.mCandidate = LocomotionAction::Other;
    if (!isOut)
    {
        character.SetCharacterStance(ChooseFacing(character.GetCharacterStance(true), input));
    }
    if ((input.mGoesLeft || input.mGoesRight) && (!isOut || character.GetCharacterStance(true) == Stance::EmergedOver))
    {
        Slide(loco, input);
    }
}
}
