#pragma once

#include "entity/classes/places/marked_place.h"

namespace Kovra
{
/// A place from which a player without a character sees the level.
class ViewPoint : public MarkedPlace
{
public:
    static constexpr u16 kClass = 0x800C;

    explicit ViewPoint(EntityId id) : MarkedPlace(kClass, id) {}

    void TransferFields(RecordFields &fields) const override;

    bool mTracks = false; // turns to characters nearby
};

/// The client half, on each machine.
class ViewPointClient : public MarkedPlaceClient
{
public:
    explicit ViewPointClient(EntityId id);
    ~ViewPointClient() override;

    void Read(Stream &stream) override;

    bool mTracks = false;
};

const ClassInstanceTable<ViewPointClient> &GetViewPoints();
}
