#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
/// Id of temporary entities that only read a level record on behalf of a client half.
inline constexpr EntityId kReaderId = 0;

/// Base of entities that are only logic: they have no client half, and are triggered and untriggered by others.
class LogicBlock : public BaseEntity
{
public:
    LogicBlock(u16 classId, EntityId id);

    bool MirrorsStateToClient() const override { return false; }
    bool IsSaved() const override { return true; }
    bool HandleMessage(const EntityMessage &message) override;
    void OnActivated() override;
    void OnDeactivated() override;
    void TransferFields(RecordFields &fields) const override;

protected:
    // Called after the links of these events have fired.
    virtual void OnActivate() {}
    virtual void OnDeactivate() {}

    // Called only while active.
    virtual void OnTrigger() {}
    virtual void OnUntrigger() {}

    virtual void OnDestroy() { MarkForDestroy(); }

    /// Implements TransferFields. Returns the record's version, for classes that depend on it.
    u32 TransferLogicRecord(RecordFields &fields) const;
};
}
