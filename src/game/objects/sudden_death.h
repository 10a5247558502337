#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
/// Tells the level's logic when the next point decides the match. A level has at most one.
class SuddenDeath final : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x8022;
    enum Event : u16
    {
        EventBegins = 10015,
        EventEnds = 10016,
    };

    explicit SuddenDeath(EntityId id);
    ~SuddenDeath() override;

    bool MirrorsStateToClient() const override { return false; }
    bool IsSaved() const override { return true; }
    void TransferFields(RecordFields &fields) const override;

    /// Called by the match rules on the host. Does nothing if the level has none.
    static void Announce(bool begins);
};
}
