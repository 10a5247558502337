#pragma once

#include "entity/core/trigger_base.h"

namespace Kovra
{
/// Counts mRemaining down and triggers when it reaches 0. It then disables itself, or restarts with mPeriod if it
/// repeats. If mRemaining is 0 at the start, it triggers at once.
class TimeTrigger : public TriggerBase
{
public:
    static constexpr u16 kClass = 1;
    enum Flags : u32
    {
        Repeats = 1,
        WaitsForCutscenes = 2,
        Paused = 4,
        Fired = 0x8000'0000, // until the next update
    };

    explicit TimeTrigger(EntityId id) : TriggerBase(kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void TransferFields(RecordFields &fields) const override;
    bool IsTriggered() const override { return (mFlags & Fired) != 0; }

    f32 mPeriod = 0;    // seconds
    f32 mRemaining = 0; // seconds
    u32 mFlags = 0;

protected:
    bool ShouldTrigger() override;
    void OnActivateTrigger() override;

private:
    void SetPeriod(f32 period);
};
}
