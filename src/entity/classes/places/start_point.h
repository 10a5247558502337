#pragma once

#include "entity/classes/places/marked_place.h"

namespace Kovra
{
/// A place where players can start. In co-op all players start beside the first active one.
class StartPoint : public MarkedPlace
{
public:
    static constexpr u16 kClass = 41;

    explicit StartPoint(EntityId id) : MarkedPlace(kClass, id) {}

    void TransferFields(RecordFields &fields) const override;
};

/// The start point on each machine.
class StartPointClient : public MarkedPlaceClient
{
public:
    explicit StartPointClient(EntityId id);
    ~StartPointClient() override;

    void Read(Stream &stream) override;
};

const ClassInstanceTable<StartPointClient> &GetStartPoints();
}
