#pragma once

// The bodies near an agent: whom and what it has to get round. Its owner updates it from time to time.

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
    /// Where it looks.
    virtual Bounds ComputeBox() const = 0;
    virtual u32 GetGroupMask() const { return ~0u; }
    virtual bool IsExcluded(BodyId body) const = 0;

private:
    DynamicArray<NearbyBody> mBodies;
};

/// All around whoever a controller drives, but not himself.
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
