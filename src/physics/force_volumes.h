#pragma once

// Boxes in the level that push what is in them. The physics world applies them in each step; who makes one keeps its
// pointer and calls RemoveLater, and the world deletes it. Main thread.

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
    /// It goes with the next step of the world, which applies it once more if it is active.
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

/// Carries what touches it along.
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

/// In each step of the physics world.
void ApplyForceVolumes();
/// When the physics world is emptied or ends. Serial numbers begin anew.
void DestroyAllForceVolumes();
}
