#pragma once

#include "animation/bone_modifier.h"
#include "core/containers/dynamic_array.h"
#include "core/maths/matrix.h"

namespace Kovra
{
/// Makes the wheels and runners of a vehicle follow the ground. The owner sets the vehicle's position and orientation
/// in each frame. The game's vehicles don't use it: they have game/objects/vehicles/vehicle_springs.h.
class SuspensionModifier final : public BoneModifier
{
public:
    SuspensionModifier(ModelInstance &model, EntityId vehicle) : BoneModifier(&model, true, true), mVehicle(vehicle) {}

    /// Neighbouring bones affect each other: add them in their order on the vehicle.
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
        f32 mTarget = 0;   // metres down, from the last probe
        f32 mSmoothed = 0; // applied to the bone
        Vector3 mLastPosition;
        bool mHasLast = false;
    };

    void FollowMotion(Follower &follower, const Vector3 &position);
    bool ProbeGround(const Vector3 &position, f32 &outOffset) const;

    const EntityId mVehicle;
    DynamicArray<Follower> mFollowers;
    u32 mFrame = 0;
    f32 mTime = 0; // seconds for the next Apply
};
}
