#pragma once

#include "game/moves/framework/move_manager.h"

namespace Kovra
{
class ModelClientObject;

/// The moves of things: they play templates of animations, as level logic asks. Characters have their own.
class ObjectMoveManager final : public MoveManager
{
public:
    explicit ObjectMoveManager(ModelClientObject &object);

    AnimationTree *FindAnimationTree() const override;
    /// Each frame, from the object's update: it goes where its move has it.
    void DriveObject();

private:
    ModelClientObject &mObject;
    bool mWasDriven = false;
};
}
