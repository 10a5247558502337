#include "game/moves/framework/game_move.h"
#include "game/moves/moves.h"
#include "game/moves/moves/company_moves.h"
#include "game/moves/moves/moves_list.h"
#include "game/moves/moves/vehicle_moves.h"

#include <new>

namespace Kovra
{
namespace
{
/// Whether players may start a move themselves. Others happen to a character, or are requested by AIs and levels.
enum Beginner : u8
{
    Players,
    Others,
};

struct MoveRow
{
    const char *mName;
    MoveKind mKind;
    Beginner mBeginner;
    GameMove *(*mCreate)(GameMoveManager &manager, NameHash id, MoveKind kind);
    const char *mMayFollow[3] = {}; // moves after which it may start by itself
};
}

template <class T>
static GameMove *Create(GameMoveManager &manager, NameHash id, MoveKind kind)
{
    return new (std::nothrow) T(manager, id, kind);
}

/// All moves of characters. If several may follow a move, their order here decides.
static constexpr MoveRow kMoves[] = {
    {"Dravik2_Generic_Move", MoveKind::Other, Others, Create<TraversalMove>},
    {"Dravik2_Move_Vault", MoveKind::Vault, Players, Create<VaultMove>},
    {"Dravik2_Move_MantleOn", MoveKind::Mantle, Players, Create<ClimbUpMove>},
    {"Dravik2_Move_ClimbUp", MoveKind::ClimbUp, Players, Create<ClimbUpMove>},
    {"Dravik2_Move_EnterCover", MoveKind::EnterCover, Players, Create<EnterCoverMove>},
    {"Dravik2_Move_ExitCover", MoveKind::ExitCover, Players, Create<ExitCoverMove>},
    {"Dravik2_Move_Cover_CornerTurn", MoveKind::CornerTurn, Players, Create<CoverCornerTurnMove>},
    {"Dravik2_Move_CoverEmerge", MoveKind::CoverEmerge, Players, Create<CoverEmergeMove>},
    {"Dravik2_Move_Cover_StopAtEnd", MoveKind::StopAtEnd, Players, Create<CoverStopAtEndMove>},
    {"Dravik2_GenericMove_With_Pos_And_Ori", MoveKind::Other, Others, Create<PositionedMove>},
    {"Dravik2_Move_AICover_Enter", MoveKind::Other, Others, Create<PositionedMove>},
    {"Dravik2_Move_AICover_EnterHigh", MoveKind::Other, Others, Create<PositionedMove>},
    {"Dravik2_Move_AICover_Return", MoveKind::Other, Others, Create<PositionedMove>},
    {"Dravik2_Move_AICover_ReturnHigh", MoveKind::Other, Others, Create<PositionedMove>},
    {"Dravik2_Move_AICover_In",
     MoveKind::Other,
     Others,
     Create<AiCoverMove>,
     {"Dravik2_Move_AICover_Enter", "Dravik2_Move_AICover_Return"}},
    {"Dravik2_Move_AICover_InHigh",
     MoveKind::Other,
     Others,
     Create<AiCoverMove>,
     {"Dravik2_Move_AICover_EnterHigh", "Dravik2_Move_AICover_ReturnHigh"}},
    {"Dravik2_Move_Jump", MoveKind::Other, Others, Create<JumpMove>},
    {"Dravik2_Move_Fall", MoveKind::Fall, Players, Create<FallMove>},
    {"Dravik2_Move_Impact", MoveKind::Fall, Players, Create<ImpactMove>, {"Dravik2_Move_Fall"}},
    {"Dravik2_Move_MeleeAttack", MoveKind::Other, Others, Create<MeleeAttackMove>},
    {"Dravik2_Move_MeleeAttackRangeClose", MoveKind::Other, Others, Create<MeleeLeapMove>},
    {"Dravik2_Move_MeleeAttackRangeMedium", MoveKind::Other, Others, Create<MeleeLeapMove>},
    {"Dravik2_Move_ToProne", MoveKind::ToProne, Players, Create<ToProneMove>},
    {"Dravik2_Move_Prone_EdgeTurn", MoveKind::ProneEdgeTurn, Players, Create<ProneEdgeTurnMove>},
    {"Dravik2_Move_ToCrouch", MoveKind::ToCrouch, Players, Create<ToCrouchMove>},
    {"Dravik2_Move_ToStand", MoveKind::ToStand, Players, Create<ToStandMove>},
    {"Dravik2_Move_MovementStateTransition", MoveKind::Other, Players, Create<MovementTransitionMove>},

    // With other characters and objects.
    {"Dravik2_Move_GrabBody", MoveKind::GrabBody, Players, Create<GrabBodyMove>},
    {"Dravik2_Move_PickupBody", MoveKind::PickupBody, Players, Create<PickupBodyMove>, {"Dravik2_Move_GrabBody"}},
    {"Dravik2_Move_DropBody", MoveKind::DropBody, Players, Create<DropBodyMove>},
    {"Dravik2_Move_Grabbed", MoveKind::Grabbed, Others, Create<GrabbedMove>},
    {"Dravik2_Move_Pickedup", MoveKind::Pickedup, Others, Create<PickedUpMove>, {"Dravik2_Move_Grabbed"}},
    {"Dravik2_Move_Carried", MoveKind::Pickedup, Others, Create<CarriedMove>, {"Dravik2_Move_Pickedup"}},
    {"Dravik2_Move_Dropped", MoveKind::Dropped, Others, Create<DroppedMove>},
    {"Dravik2_Move_StealthKill", MoveKind::StealthKill, Players, Create<StealthKillMove>},
    {"Dravik2_Move_StealthKilled", MoveKind::StealthKill, Others, Create<StealthKilledMove>},
    {"Dravik2_Move_Suicide", MoveKind::Other, Others, Create<SuicideMove>},
    {"Dravik2_Move_Mount", MoveKind::Mount, Players, Create<MountMove>},
    {"Dravik2_Move_Dismount", MoveKind::Dismount, Players, Create<DismountMove>},
    {"Dravik2_Move_Turret_Turn", MoveKind::TurretTurn, Players, Create<TurretTurnMove>},
    {"Dravik2_Move_SearchCorpse", MoveKind::SearchCorpse, Players, Create<SearchCorpseMove>},
    {"Dravik2_Move_UseCrate", MoveKind::UseCrate, Players, Create<UseCrateMove>},
    {"Dravik2_Move_ToIncapacitated", MoveKind::Incapacitated, Players, Create<ToIncapacitatedMove>},
    {"Dravik2_Move_ToPlayerIncapacitated",
     MoveKind::Incapacitated,
     Players,
     Create<ToPlayerIncapacitatedMove>,
     {"Dravik2_Move_ToIncapacitated"}},
    {"Dravik2_Move_ResuscitationStart", MoveKind::Resuscitation, Players, Create<ReviveMove>},
    {"Dravik2_Move_ResuscitationLoop",
     MoveKind::Resuscitation,
     Players,
     Create<ReviveMove>,
     {"Dravik2_Move_ResuscitationStart"}},
    {"Dravik2_Move_ResuscitationEnd",
     MoveKind::Resuscitation,
     Players,
     Create<ReviveEndMove>,
     {"Dravik2_Move_ResuscitationStart", "Dravik2_Move_ResuscitationLoop"}},
    {"Dravik2_Move_ResurrectRecover", MoveKind::ToStand, Others, Create<ResurrectMove>},

    // In vehicles, and getting off them.
    {"Dravik2_Move_VehiclePassengerIdle", MoveKind::Other, Others, Create<VehiclePassengerIdleMove>},
    {"Dravik2_Move_VehiclePassengerDismount",
     MoveKind::Other,
     Others,
     Create<VehicleDismountMove>,
     {"Dravik2_Move_VehiclePassengerIdle"}},
    {"Dravik2_Move_VehiclePassengerDismountStand",
     MoveKind::Other,
     Others,
     Create<VehicleDismountStandMove>,
     {"Dravik2_Move_VehiclePassengerIdle"}},
    {"Dravik2_Move_VehiclePassengerDismountWalk",
     MoveKind::Other,
     Others,
     Create<VehicleDismountWalkMove>,
     {"Dravik2_Move_VehiclePassengerDismountStand"}},
    {"Dravik2_Move_VehiclePassengerDismountJump",
     MoveKind::Other,
     Others,
     Create<VehicleDismountJumpMove>,
     {"Dravik2_Move_VehiclePassengerDismountWalk"}},
    {"Dravik2_Move_VehiclePassengerDismountJumpSide",
     MoveKind::Other,
     Others,
     Create<VehicleDismountJumpSideMove>,
     {"Dravik2_Move_VehiclePassengerIdle"}},
    {"Dravik2_Move_VehiclePassengerDismountLand",
     MoveKind::Other,
     Others,
     Create<VehicleDismountLandMove>,
     {"Dravik2_Move_VehiclePassengerDismountJump"}},
    {"Dravik2_Move_VehiclePassengerDismountLandSide",
     MoveKind::Other,
     Others,
     Create<VehicleDismountLandMove>,
     {"Dravik2_Move_VehiclePassengerDismountJumpSide"}},
    {"Dravik2_Move_TankCommanderIdle",
     MoveKind::Other,
     Others,
     Create<TankCommanderMove>,
     {"Dravik2_Move_TankCommanderUnemerge"}},
    {"Dravik2_Move_TankCommanderEmerge",
     MoveKind::Other,
     Others,
     Create<TankCommanderMove>,
     {"Dravik2_Move_TankCommanderIdle"}},
    {"Dravik2_Move_TankCommanderEmergedIdle",
     MoveKind::Other,
     Others,
     Create<TankCommanderMove>,
     {"Dravik2_Move_TankCommanderEmerge"}},
    {"Dravik2_Move_TankCommanderUnemerge",
     MoveKind::Other,
     Others,
     Create<TankCommanderMove>,
     {"Dravik2_Move_TankCommanderEmergedIdle"}},
    {"Dravik2_Move_VehicleDeathSpecial", MoveKind::Other, Others, Create<VehicleDeathSpecialMove>},
    {"Dravik2_Move_VehicleDeath", MoveKind::Other, Others, Create<VehicleDeathMove>},
    {"Dravik2_Move_VehicleDeathIdle",
     MoveKind::Other,
     Others,
     Create<VehicleDeathIdleMove>,
     {"Dravik2_Move_VehicleDeath"}},
    {"Dravik2_Move_VehicleDeathIdleFromCheckPoint", MoveKind::Other, Others, Create<VehicleDeathIdleMove>},

    // Reactions of AIs.
    {"Dravik2_Move_ShotReaction", MoveKind::Other, Others, Create<VariantMove>},
    {"Dravik2_Move_SuspiciousReaction", MoveKind::Other, Others, Create<VariantMove>},
    {"Dravik2_Move_LookAround", MoveKind::Other, Others, Create<VariantMove>},
    {"Dravik2_Move_ReturnToPassive", MoveKind::Other, Others, Create<VariantMove>},
    {"Dravik2_Move_PointForward", MoveKind::Other, Others, Create<VariantMove>},
    {"Dravik2_Move_GrenadeReaction", MoveKind::Other, Others, Create<GrenadeReactionMove>},
    {"Dravik2_Move_AITurn", MoveKind::Other, Others, Create<AITurnMove>},
    {"Kovra_Move_AnimTemplateAnim", MoveKind::Other, Others, Create<TemplateMove>},
};

bool MayPlayersBegin(NameHash move)
{
    for (const MoveRow &row : kMoves)
    {
        if (HashName(row.mName) == move)
        {
            return row.mBeginner == Players;
        }
    }
    return false;
}

GameMoveManager *CreateCharacterMoves(ActorClient &character)
{
    GameMoveManager *manager = new (std::nothrow) GameMoveManager(character);
    if (!manager)
    {
        return nullptr;
    }
    for (const MoveRow &row : kMoves)
    {
        row.mCreate(*manager, HashName(row.mName), row.mKind);
    }
    for (const MoveRow &row : kMoves) // a second pass: a move may follow a later one
    {
        Move *move = manager->FindMoveById(HashName(row.mName));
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
