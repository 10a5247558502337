#pragma once

#include "entity/core/trigger_base.h"

namespace Kovra
{
/// Waits for the player to do something that has a name: see PlayerDeed in game/characters/action_names.h.
class ActionTrigger : public TriggerBase
{
public:
    explicit ActionTrigger(EntityId id);
    ~ActionTrigger() override;

    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    NameHash mAction = 0;
    bool mDisablesItself = true;
    bool mHasFired = false; // in its next update

protected:
    bool ShouldTrigger() override { return mHasFired; }
    void OnTrigger() override;
};

/// The player did it, such as by pressing the key for it. Any machine.
void FireActionTriggers(NameHash action);
}
