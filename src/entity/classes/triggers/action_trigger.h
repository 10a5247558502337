#pragma once

#include "entity/core/trigger_base.h"

namespace Kovra
{
/// Triggers when the player performs a named action: see PlayerDeed in game/characters/action_names.h.
class ActionTrigger : public TriggerBase
{
public:
    explicit ActionTrigger(EntityId id);
    ~ActionTrigger() override;

    void TransferFields(RecordFields &fields) const override;

    NameHash mAction = 0;
    bool mDisablesItself = true;
    bool mHasFired = false; // triggers at the next update

protected:
    bool ShouldTrigger() override { return mHasFired; }
    void OnTrigger() override;
};

/// Called when the player performs the action, for example by pressing its key. Works on any machine.
void FireActionTriggers(NameHash action);
}
