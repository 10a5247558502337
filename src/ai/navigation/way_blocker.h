#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/turned_box.h"
#include "entity/core/volume_base.h"

namespace Kovra
{
/// Blocks links of the navigation graph while it is active: for a gate, or a bridge that isn't down.
class WaypointBlocker : public VolumeBase
{
public:
    static constexpr u16 kClass = 77;

    struct BlockedLink
    {
        u16 mNode = 0;
        u16 mLink = 0; // index among the node's links
    };

    explicit WaypointBlocker(EntityId id);
    ~WaypointBlocker() override;

    bool IsBlocking() const { return mIsBlocking; }

    void ReapplyState() override;
    void Shutdown() override;
    void TransferFields(RecordFields &fields) const override;

    f32 mExtent = 5;
    DynamicArray<TurnedBox> mBoxes; // from which the links were found when the level was made
    DynamicArray<BlockedLink> mLinks;

private:
    void OnActivate() override { SetBlocking(IsActive()); }
    void OnDeactivate() override { SetBlocking(IsActive()); }
    void SetBlocking(bool isOn);

    bool mIsBlocking = false;
};
}
