#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
/// Tells the level's logic that the next point decides a match. A level has one at most.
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
    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;

    /// For the rules of the match, on the host. Nothing in a level without one.
    static void Announce(bool begins);
};
}
