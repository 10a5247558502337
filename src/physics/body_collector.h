#pragma once

// What moves or stands near somebody, as it was when he last looked: for those who walk or drive around others.
//
//     class Neighbours final : public BodyCollector { Bounds ComputeBox() const override; ... };
//     mNeighbours.UpdateBodies(); // now and then
//     for (const NearbyBody &body : mNeighbours.GetBodies())
//
// Main thread.

#include "core/containers/dynamic_array.h"
#include "physics/collision/oriented_box.h"
#include "physics/physics_component.h"

namespace Kovra
{
struct NearbyBody
{
    BodyId mBody = kNoBody;
    EntityId mOwner = kNoEntity;
    BodyKind mKind = BodyKind::Fixed;
    bool mIsCapsule = false;
    Vector3 mVelocity; // metres a second
    OrientedBox mBox;
    Bounds mBounds; // of the box, along the world's axes
};

class BodyCollector
{
public:
    virtual ~BodyCollector() = default;

    /// Looks again.
    void UpdateBodies();
    Span<const NearbyBody> GetBodies() const { return {mBodies.begin(), mBodies.GetCount()}; }

protected:
    /// Where to look, in the world.
    virtual Bounds ComputeBox() const = 0;
    /// Bodies whose categories share no bit with it don't count.
    virtual u32 GroupMask() const { return ~0u; }
    virtual bool IsExcluded(BodyId) const { return false; }

private:
    DynamicArray<NearbyBody> mBodies;
};
}
