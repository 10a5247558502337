#include "game/moves/framework/game_move.h"
#include "game/moves/moves/company_moves.h"
#include "game/moves/moves/moves_list.h"

#include <new>

namespace Kovra
{
namespace
{
struct MoveRow
{
    const char *mName;
    MoveKind mKind;
    GameMove *(*mCreate)(GameMoveManager &manager, NameHash id, MoveKind kind);
    const char *mMayFollow[3] = {}; // moves after which it may begin by itself
};
}

template <class T>
static GameMove *Create(GameMoveManager &manager, NameHash id, MoveKind kind)
{
    return new (std::nothrow) T(manager, id, kind);
}

/// All moves of characters. Where several may follow, the order decides.
static constexpr MoveRow kMoves[] = {
    {"Dravik2_Generic_Move", MoveKind::Other, Create<TraversalMove>},
    {"Dravik2_Move_Vault", MoveKind::Vault, Create<VaultMove>},
    {"Dravik2_Move_MantleOn", MoveKind::Mantle, Create<ClimbUpMove>},
    {"Dravik2_Move_ClimbUp", MoveKind::ClimbUp, Create<ClimbUpMove>},
    {"Dravik2_Move_EnterCover", MoveKind::EnterCover, Create<EnterCoverMove>},
    {"Dravik2_Move_ExitCover", MoveKind::ExitCover, Create<ExitCoverMove>},
    {"Dravik2_Move_Cover_CornerTurn", MoveKind::CornerTurn, Create<CoverCornerTurnMove>},
    {"Dravik2_Move_CoverEmerge", MoveKind::CoverEmerge, Create<CoverEmergeMove>},
    {"Dravik2_Move_Cover_StopAtEnd", MoveKind::StopAtEnd, Create<CoverStopAtEndMove>},
    {"Dravik2_GenericMove_With_Pos_And_Ori", MoveKind::Other, Create<PositionedMove>},
    {"Dravik2_Move_AICover_Enter", MoveKind::Other, Create<PositionedMove>},
    {"Dravik2_Move_AICover_EnterHigh", MoveKind::Other, Create<PositionedMove>},
    {"Dravik2_Move_AICover_Return", MoveKind::Other, Create<PositionedMove>},
    {"Dravik2_Move_AICover_ReturnHigh", MoveKind::Other, Create<PositionedMove>},
    {"Dravik2_Move_AICover_In",
     MoveKind::Other,
     Create<AiCoverMove>,
     {"Dravik2_Move_AICover_Enter", "Dravik2_Move_AICover_Return"}},
    {"Dravik2_Move_AICover_InHigh",
     MoveKind::Other,
     Create<AiCoverMove>,
     {"Dravik2_Move_AICover_EnterHigh", "Dravik2_Move_AICover_ReturnHigh"}},
    {"Dravik2_Move_Jump", MoveKind::Other, Create<JumpMove>},
    {"Dravik2_Move_Fall", MoveKind::Fall, Create<FallMove>},
    {"Dravik2_Move_Impact", MoveKind::Fall, Create<ImpactMove>, {"Dravik2_Move_Fall"}},
    {"Dravik2_Move_MeleeAttack", MoveKind::Other, Create<MeleeAttackMove>},
    {"Dravik2_Move_MeleeAttackRangeClose", MoveKind::Other, Create<MeleeLeapMove>},
    {"Dravik2_Move_MeleeAttackRangeMedium", MoveKind::Other, Create<MeleeLeapMove>},
    {"Dravik2_Move_ToProne", MoveKind::ToProne, Create<ToProneMove>},
    {"Dravik2_Move_Prone_EdgeTurn", MoveKind::ProneEdgeTurn, Create<ProneEdgeTurnMove>},
    {"Dravik2_Move_ToCrouch", MoveKind::ToCrouch, Create<ToCrouchMove>},
    {"Dravik2_Move_ToStand", MoveKind::ToStand, Create<ToStandMove>},
    {"Dravik2_Move_MovementStateTransition", MoveKind::Other, Create<MovementTransitionMove>},

    // With others, and with things.
    {"Dravik2_Move_GrabBody", MoveKind::GrabBody, Create<GrabBodyMove>},
    {"Dravik2_Move_PickupBody", MoveKind::PickupBody, Create<PickupBodyMove>, {"Dravik2_Move_GrabBody"}},
    {"Dravik2_Move_DropBody", MoveKind::DropBody, Create<DropBodyMove>},
    {"Dravik2_Move_Grabbed", MoveKind::Grabbed, Create<GrabbedMove>},
    {"Dravik2_Move_Pickedup", MoveKind::Pickedup, Create<PickedUpMove>, {"Dravik2_Move_Grabbed"}},
    {"Dravik2_Move_Carried", MoveKind::Pickedup, Create<CarriedMove>, {"Dravik2_Move_Pickedup"}},
    {"Dravik2_Move_Dropped", MoveKind::Dropped, Create<DroppedMove>},
    {"Dravik2_Move_StealthKill", MoveKind::StealthKill, Create<StealthKillMove>},
    {"Dravik2_Move_StealthKilled", MoveKind::StealthKill, Create<StealthKilledMove>},
    {"Dravik2_Move_Suicide", MoveKind::Other, Create<SuicideMove>},
    {"Dravik2_Move_Mount", MoveKind::Mount, Create<MountMove>},
    {"Dravik2_Move_Dismount", MoveKind::Dismount, Create<DismountMove>},
    {"Dravik2_Move_Turret_Turn", MoveKind::TurretTurn, Create<TurretTurnMove>},
    {"Dravik2_Move_SearchCorpse", MoveKind::SearchCorpse, Create<SearchCorpseMove>},
    {"Dravik2_Move_UseCrate", MoveKind::UseCrate, Create<UseCrateMove>},
    {"Dravik2_Move_ToIncapacitated", MoveKind::Incapacitated, Create<ToIncapacitatedMove>},
    {"Dravik2_Move_ToPlayerIncapacitated",
     MoveKind::Incapacitated,
     Create<ToPlayerIncapacitatedMove>,
     {"Dravik2_Move_ToIncapacitated"}},
    {"Dravik2_Move_ResuscitationStart", MoveKind::Resuscitation, Create<ReviveMove>},
    {"Dravik2_Move_ResuscitationLoop",
     MoveKind::Resuscitation,
     Create<ReviveMove>,
     {"Dravik2_Move_ResuscitationStart"}},
    {"Dravik2_Move_ResuscitationEnd",
     MoveKind::Resuscitation,
     Create<ReviveEndMove>,
     {"Dravik2_Move_ResuscitationStart", "Dravik2_Move_ResuscitationLoop"}},
    {"Dravik2_Move_ResurrectRecover", MoveKind::ToStand, Create<ResurrectMove>},

    // What an AI shows.
    {"Dravik2_Move_ShotReaction", MoveKind::Other, Create<VariantMove>},
    {"Dravik2_Move_SuspiciousReaction", MoveKind::Other, Create<VariantMove>},
    {"Dravik2_Move_LookAround", MoveKind::Other, Create<VariantMove>},
    {"Dravik2_Move_ReturnToPassive", MoveKind::Other, Create<VariantMove>},
    {"Dravik2_Move_PointForward", MoveKind::Other, Create<VariantMove>},
    {"Dravik2_Move_GrenadeReaction", MoveKind::Other, Create<GrenadeReactionMove>},
    {"Dravik2_Move_AITurn", MoveKind::Other, Create<AITurnMove>},
    {"Kovra_Move_AnimTemplateAnim", MoveKind::Other, Create<TemplateMove>},
};

GameMoveManager *CreateCharacterMoves(ActorClient &character)
{
    GameMoveManager *manager = new (std::nothrow) GameMoveManager(character);
    if (!manager)
    {
        return nullptr;
    }
    for (const MoveRow &row : kMoves)
    {
        GameMove *move = row.mCreate(*manager, HashName(row.mName), row.mKind);
        for (const char *before : row.mMayFollow)
        {
            Move *first = before ? manager->FindMoveById(HashName(before)) : nullptr;
            if (move && first)
            {
                first->LinkFollowOnMove(*move);
            }
        }
    }
    return manager;
}
}
