#pragma once

#include "entity/core/logic_block.h"

namespace Kovra
{
/// Base of entities that check a condition each frame, and fire an event when it becomes true and when it ceases to be
/// true.
class TriggerBase : public LogicBlock
{
public:
    TriggerBase(u16 classId, EntityId id) : LogicBlock(classId, id) {}

    void Update() override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    virtual bool IsTriggered() const { return false; }

protected:
    virtual bool ShouldTrigger() = 0;
    virtual bool ShouldUntrigger() { return false; }
    virtual void OnActivateTrigger() {}

    void OnActivate() override { OnActivateTrigger(); }
    void OnTrigger() override;
    void OnUntrigger() override;
    void OnDestroy() override;

    /// Writes the creation data of client halves, which trigger_client.h reads.
    virtual void WriteClientState(Stream &stream) const;
};

/// Whether a trigger is triggered. For some other entities, whether their condition is true.
inline constexpr NameHash kTriggeredProperty = 0x6D018FFD;
}
