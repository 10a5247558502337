#pragma once

#include "game/moves/framework/move_manager.h"

namespace Kovra
{
class ModelClientObject;

/// Moves of objects: plays animation templates that level logic requests. Characters have their own moves.
class ObjectMoveManager final : public MoveManager
{
public:
    explicit ObjectMoveManager(ModelClientObject &object);

    AnimationTree *FindAnimationTree() const override;
    /// Call it each frame from the object's update. Places the object where its move wants it.
    void DriveObject();

private:
    ModelClientObject &mObject;
    bool mWasDriven = false;
};
}
