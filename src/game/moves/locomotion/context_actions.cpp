#include "animation/animation_tree.h"
#include "animation/clip_tags.h"
#include "core/text/name_hash.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/cover.h"
#include "game/moves/move_clips.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
namespace
{
/// How an action requests its move.
struct ContextAction
{
    LocomotionAction mAction;
    NameHash mMove;
    NameHash mAnimation = 0;   // attribute of the move set; 0: the move chooses
    NameHash mInteraction = 0; // blueprint that says where the clip takes him
    bool mClimbs = false;      // without his weapon
};
}

static constexpr ContextAction kActions[] = {
    {LocomotionAction::ToProne, MoveId::kToProne},
    {LocomotionAction::ToStand, MoveId::kToStand},
    {LocomotionAction::ToCrouch, MoveId::kToCrouch},
    {LocomotionAction::ProneEdgeTurn, MoveId::kProneEdgeTurn},
    {LocomotionAction::Incapacitated, MoveId::kToIncapacitated},
    {LocomotionAction::Vault, MoveId::kVault, MoveClip::kVault, HashName("VaultInteraction")},
    {LocomotionAction::Mantle, MoveId::kMantleOn, HashName("MantleOn"), HashName("MantleInteraction")},
    {LocomotionAction::ClimbUp, MoveId::kClimbUp, HashName("ClimbLow"), HashName("ClimbLowInteraction"), true},
    {LocomotionAction::ClimbHigh, MoveId::kClimbUp, HashName("ClimbHigh"), HashName("ClimbHighInteraction"), true},
    {LocomotionAction::EnterCover, MoveId::kEnterCover},
    {LocomotionAction::ExitCover, MoveId::kExitCover},
    {LocomotionAction::CornerTurn, MoveId::kCoverCornerTurn},
    {LocomotionAction::CoverEmerge, MoveId::kCoverEmerge},
    {LocomotionAction::CoverToCover, MoveId::kEnterCover},
    {LocomotionAction::StopAtEnd, MoveId::kCoverStopAtEnd},
    {LocomotionAction::StealthKill, MoveId::kStealthKill, HashName("StealthKill"), HashName("StealthKillInteraction")},
    {LocomotionAction::GrabBody, MoveId::kGrabBody, 0, 0}, // the probe finds its interaction
    {LocomotionAction::DropBody, MoveId::kDropBody, MoveClip::kDropBody, 0},
    {LocomotionAction::SearchCorpse, MoveId::kSearchCorpse, 0, 0},
    {LocomotionAction::Mount, MoveId::kMount, 0, 0},
    {LocomotionAction::Dismount, MoveId::kDismount, 0, 0},
};

static const ContextAction *FindAction(LocomotionAction action)
{
    for (const ContextAction &row : kActions)
    {
        if (row.mAction == action)
        {
            return &row;
        }
    }
    return nullptr;
}

/// Chooses the clip that begins and ends crouched, if he crouches and has it.
static NameHash ChooseVault(const ActorClient &character, NameHash usual)
{
    constexpr NameHash kLow = HashName("VaultLow");
    return character.IsCrouched() && GetBlueprintInt(FindMoveSet(character), kLow, 0) != 0 ? kLow : usual;
}

/// Chooses the clip for victims who are in the middle of something that hits don't interrupt, if the killer has it.
static NameHash ChooseKill(const ActorClient &killer, EntityId victim, NameHash usual)
{
    constexpr NameHash kOfBusyVictim = HashName("StealthKillBusy");
    const ActorClient *other = FindActorClient(victim);
    const bool isBusy = other && other->GetModel() &&
                        CollectActiveChildFlags(other->GetModel()->GetAnimationTree()) & ClipTag::NoFlinch;
    return isBusy && GetBlueprintInt(FindMoveSet(killer), kOfBusyVictim, 0) != 0 ? kOfBusyVictim : usual;
}

bool CharacterLocomotion::CommitLocomotionAction(bool fromCandidate)
{
    if (fromCandidate)
    {
        mAction = mCandidate;
        mActionPosition = mCandidatePosition;
        mActionDirection = mCandidateDirection;
        mCandidatePosition = {};
    }
    const ContextAction *row = FindAction(mAction);
    const bool needsMove = row && BeginCoverAction(*this);
    mAction = mCandidate = LocomotionAction::Other;
    if (!needsMove)
    {
        return false;
    }
    LocomotionMoveRequest request;
    request.mMove = row->mMove;
    request.mPosition = mActionPosition;
    request.mDirection = Normalised({mActionDirection.x, 0, mActionDirection.z});
    request.mProbeDirection = mProbeDirection;
    request.mAnimation = row->mAction == LocomotionAction::Vault ? ChooseVault(mOwner, row->mAnimation)
                         : row->mAction == LocomotionAction::StealthKill
                             ? ChooseKill(mOwner, mActionPartner, row->mAnimation)
                             : row->mAnimation;
    request.mSecondAnimation = row->mInteraction ? row->mInteraction : mActionArgument;
    request.mPartner = mActionPartner;
    request.mClimbs = row->mClimbs;
    mActionPartner = kNoEntity;
    mActionArgument = 0;
    SendMoveRequest(request);
    mHasCommitted = true;
    return true;
}

void CharacterLocomotion::CommitPosture(Posture posture)
{
    const LocomotionAction action = posture == Posture::Crouch  ? LocomotionAction::ToCrouch
                                    : posture == Posture::Prone ? LocomotionAction::ToProne
                                                                : LocomotionAction::ToStand;
    if (mAction != action) // no probe has looked for a place
    {
        CacheLocomotionState();
        mAction = action;
        mActionPosition = {};
        mActionDirection = mProbeDirection = mModelForward;
    }
    CommitLocomotionAction(false);
}

/// Starts the move immediately on this machine, and tells the others.
void CharacterLocomotion::SendMoveRequest(const LocomotionMoveRequest &request)
{
    EntityMessage *message = CreateEntityMessage(MessageId::RequestMove, request);
    if (message)
    {
        message->mAddress = message->mSecondId = mOwner.GetId();
        message->mReliable = true;
        mOwner.HandleMessage(*message);
        static_cast<MoveRequestPayload *>(message->mPayload)->mFlags |= MoveAnnounced;
        PostEntityMessage(message);
    }
}
}
