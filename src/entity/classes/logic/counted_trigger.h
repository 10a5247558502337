#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/trigger_base.h"

namespace Kovra
{
/// Counts how often it is triggered, and fires the links of each threshold that the count crosses.
class CountedTrigger : public TriggerBase
{
public:
    static constexpr u16 kClass = 13;
    struct Threshold
    {
        enum Flags : u16
        {
            Armed = 1,
            Repeats = 2, // stays armed
        };

        u32 mKey = 0;
        i32 mCount = 0;
        u16 mLinkSet = kNoLinkSet;
        u16 mFlags = Armed;
    };

    explicit CountedTrigger(EntityId id);

    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    i32 mCount = 0;
    DynamicArray<Threshold> mThresholds;

protected:
    bool ShouldTrigger() override { return false; }
    void OnTrigger() override;
    void OnUntrigger() override;

private:
    void ChangeCount(i64 count, bool check, bool fromOld);
    Threshold *FindThreshold(const EntityMessage &message);
    void FireThreshold(Threshold &threshold);
    void MoveThreshold(Threshold &threshold, i32 count);
};
}
