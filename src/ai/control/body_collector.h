#pragma once

// The bodies near an agent, which it has to avoid. Its owner updates the list from time to time.

#include "core/maths/bounds.h"
#include "physics/nearby_bodies.h"

namespace Kovra
{
class AiController;

class BodyCollector
{
public:
    virtual ~BodyCollector() = default;

    void UpdateBodies();
    Span<const NearbyBody> GetBodies() const { return mBodies; }

protected:
    /// Returns the box in which it looks for bodies.
    virtual Bounds ComputeBox() const = 0;
    virtual u32 GetGroupMask() const { return ~0u; }
    virtual bool IsExcluded(BodyId body) const = 0;

private:
    DynamicArray<NearbyBody> mBodies;
};

/// Collects all bodies near a controller's own, except that one.
class CharacterBodyCollector final : public BodyCollector
{
public:
    explicit CharacterBodyCollector(AiController &owner) : mOwner(owner) {}

protected:
    Bounds ComputeBox() const override;
    u32 GetGroupMask() const override;
    bool IsExcluded(BodyId body) const override;

private:
    AiController &mOwner;
};
}
