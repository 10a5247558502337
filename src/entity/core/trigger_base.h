#pragma once

#include "entity/core/logic_block.h"

namespace Kovra
{
/// Base of entities that ask a question each frame, and fire an event when it comes true and when it ceases to be.
class TriggerBase : public LogicBlock
{
public:
    TriggerBase(u16 classId, EntityId id) : LogicBlock(classId, id) {}

    void Update() override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    virtual bool IsTriggered() const { return false; }

protected:
    virtual bool ShouldTrigger() = 0;
    virtual bool ShouldUntrigger() { return false; }
    virtual void OnActivateTrigger() {}

    void OnActivate() override { OnActivateTrigger(); }
    void OnTrigger() override;
    void OnUntrigger() override;
    void OnDestroy() override;

    /// What client halves get when they are made; trigger_client.h reads it.
    virtual void WriteClientState(Stream &stream) const;
};

/// Whether a trigger is triggered; of some other entities, whether what they ask is true.
inline constexpr NameHash kTriggeredProperty = 0x6D018FFD;
}
