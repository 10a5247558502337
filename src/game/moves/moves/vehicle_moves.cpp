#include "game/moves/moves/vehicle_moves.h"

#include "game/characters/actor_client.h"

namespace Kovra
{
VehiclePassengerIdleMove::VehiclePassengerIdleMove(GameMoveManager &manager, NameHash id, MoveKind kind)
    : GameMove(manager, id, kind)
{
    mIsContinuous = mIsHolding = true;
}

bool VehiclePassengerIdleMove::Begin(const MoveRequestView &view)
{
    const auto request = ReadMoveRequest<PassengerMoveRequest>(view);
    if (!view || request.mVehicle == kNoEntity)
    {
        return false;
    }
    SetMoveAnimation(request.mClip);
    if (request.mClip != 0)
    {
        SetMoveAnimationBlend(0, 0, true);
        GetCharacter().HolsterWeapon();
    }
    return GameMove::Begin(view);
}
}
