#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/base_entity.h"

namespace Kovra
{
/// Forwards every message to its targets, which can change. The proxy itself only handles the Proxy messages: even
/// Destroy is forwarded.
class ProxyTrigger : public BaseEntity
{
public:
    static constexpr u16 kClass = 52;
    enum Flags : u32
    {
        AdoptsTargets = 1, // becomes the parent of targets without one, so that their events fire its links too
    };

    explicit ProxyTrigger(EntityId id);

    bool IsSaved() const override { return true; }
    void ReapplyState() override;
    bool HandleMessage(const EntityMessage &message) override;
    void OnActivated() override;
    void OnDeactivated() override;
    void TransferFields(RecordFields &fields) const override;

    u32 mTargetClass = 0; // 0: any
    u32 mFlags = 0;
    DynamicArray<EntityId> mTargets;

private:
    bool IsAdopting() const { return (mFlags & AdoptsTargets) && !GetEventLinks().IsEmpty(); }
    void Adopt(EntityId target);
    void Release(EntityId target);
    void AddTarget(EntityId target);
    void RemoveTarget(EntityId target);
    void PassOn(const EntityMessage &message);
};
}
