#pragma once

#include "entity/classes/places/marked_place.h"

namespace Kovra
{
/// Where players can begin. Friends all begin beside the first one that is active.
class StartPoint : public MarkedPlace
{
public:
    static constexpr u16 kClass = 41;

    explicit StartPoint(EntityId id) : MarkedPlace(kClass, id) {}

    void Read(Stream &stream) override;
    void Write(Stream &stream) const override;
};

/// The same on each machine.
class StartPointClient : public MarkedPlaceClient
{
public:
    explicit StartPointClient(EntityId id);
    ~StartPointClient() override;

    void Read(Stream &stream) override;
};

const ClassInstanceTable<StartPointClient> &GetStartPoints();
}
