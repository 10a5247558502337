#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
/// For an entity that only reads a level record in place of its client half, and goes at once. No other has this id.
inline constexpr EntityId kReaderId = 0;

/// Base of entities that are only logic: they have no client half, and others trigger and untrigger them.
class LogicBlock : public BaseEntity
{
public:
    LogicBlock(u16 classId, EntityId id);

    bool MirrorsStateToClient() const override { return false; }
    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void OnActivated() override;
    void OnDeactivated() override;
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

protected:
    // After the links of these events.
    virtual void OnActivate() {}
    virtual void OnDeactivate() {}

    // Only while active.
    virtual void OnTrigger() {}
    virtual void OnUntrigger() {}

    virtual void OnDestroy() { MarkForDestroy(); }

    /// What Read does. Returns the record's version, for classes that go by it.
    u32 ReadLogicRecord(Stream &stream);
};
}
