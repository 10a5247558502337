#pragma once

#include "animation/bone_modifier.h"
#include "core/containers/dynamic_array.h"
#include "core/maths/matrix.h"

namespace Kovra
{
/// Wheels and runners of a vehicle that follow the ground below them. Its maker sets the place of the vehicle in each
/// frame. The game's vehicles don't use it: they have game/objects/vehicles/vehicle_springs.h.
class SuspensionModifier final : public BoneModifier
{
public:
    SuspensionModifier(ModelInstance &model, EntityId vehicle) : BoneModifier(&model, true, true), mVehicle(vehicle) {}

    /// Neighbours help each other: add them in the order in which they stand.
    bool AddSuspensionBone(i32 bone);

    void Update(f32 dt) override;
    void Apply(u32 first, u32 last) override;

    Vector3 mPosition;
    Matrix3 mOrientation;
    f32 mMaxLower = 0.5f, mMaxRaise = 0.5f; // metres
    f32 mRestOffset = 0;

private:
    struct Follower
    {
        i32 mBone;
        f32 mTarget = 0;   // metres down that the last probe found
        f32 mSmoothed = 0; // that the bone has
        Vector3 mLastPosition;
        bool mHasLast = false;
    };

    void FollowMotion(Follower &follower, const Vector3 &position);
    bool ProbeGround(const Vector3 &position, f32 &outOffset) const;

    const EntityId mVehicle;
    DynamicArray<Follower> mFollowers;
    u32 mFrame = 0;
    f32 mTime = 0; // seconds that the next Apply has
};
}
