#pragma once

// Boxes in the level that push the bodies in them. The physics world applies them in each step. The creator of a volume
// keeps a pointer to it and calls RemoveLater; the world then deletes it. Main thread.

#include "core/containers/dynamic_array.h"
#include "physics/collision/oriented_box.h"

namespace Kovra
{
struct PhysicsBody;

class ForceVolume
{
public:
    ForceVolume(const ForceVolume &) = delete;
    ForceVolume &operator=(const ForceVolume &) = delete;

    i32 GetSerial() const { return mSerial; }
    void SetActive(bool isActive) { mIsActive = isActive; }
    bool IsActive() const { return mIsActive; }
    /// Removes the volume in the next step of the world, which applies it once more if it is active.
    void RemoveLater() { mIsRemoved = true; }

protected:
    ForceVolume();
    virtual ~ForceVolume();

private:
    friend void ApplyForceVolumes();
    friend void DestroyAllForceVolumes();

    virtual void Apply() = 0;

    i32 mSerial;
    bool mIsActive = true;
    bool mIsRemoved = false;
};

/// Carries along the bodies that touch it.
class ConveyorForceVolume final : public ForceVolume
{
public:
    /// velocity: metres per second.
    ConveyorForceVolume(const Vector3 &velocity, const OrientedBox &box) : mBox(box), mVelocity(velocity) {}

private:
    void Apply() override;

    OrientedBox mBox;
    Vector3 mVelocity;
    DynamicArray<PhysicsBody *> mBodies; // only during a step; kept for its memory
};

/// Called in each step of the physics world.
void ApplyForceVolumes();
/// Called when the physics world is reset or shut down. Restarts the serial numbers.
void DestroyAllForceVolumes();
}
