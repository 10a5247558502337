#pragma once

#include "animation/animation_tree.h"
#include "core/maths/matrix.h"

namespace Kovra
{
/// Points a mounted gun along its gunner's aim, with two clips of its model held at the right positions.
class TurretAim
{
public:
    explicit TurretAim(AnimationTree &tree) : mTree(tree) {}
    ~TurretAim();
    TurretAim(const TurretAim &) = delete;
    TurretAim &operator=(const TurretAim &) = delete;

    struct Operator
    {
        Vector3 mAimDirection;   // in the world
        bool mIsLeaving = false; // the gunner has let go
    };
    /// Once a frame. gunner: null if the gun is unmanned. orientation: the turret's, in the world.
    void UpdateTurretAim(const Operator *gunner, const Matrix3 &orientation, f32 dt);
    /// True if the gun is unmanned and has stopped moving.
    bool IsTurretAtRest() const;

    // From its blueprint.
    NameHash mYawClip = 0, mPitchClip = 0;
    NameHash mMannedClip = 0, mUnmannedClip = 0;
    f32 mYawLimit = 2.0943951f, mPitchLimit = 1.0471976f; // radians

private:
    struct Layer
    {
        u32 mNode = 0;
        u32 mPlayer = 0;
        f32 mPosition = 0.5f;
    };
    void UpdateLayer(Layer &layer, const char *name, NameHash clip, bool isActive, f32 dt);
    void UpdateIdle(NameHash clip);

    AnimationTree &mTree;
    Layer mYaw, mPitch;
    u32 mIdle = 0;
};
}
