#pragma once

// How riders get off. Who sits at a door leaves at once. Those on a lorry's bed go one after the other: over its tail,
// or over its sides, away from the nearest enemy if they can. Each hears from the vehicle where that enemy is.
//
//     LeaveByDoor(vehicle, seat);   // each frame, until he has gone
//     mRear.Update(lorry, seats);   // likewise

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
class Vehicle;

/// Who sits there gets off. False: he can't now, or there is nobody. knowsEnemy: he hurries.
bool LeaveByDoor(Vehicle &vehicle, u32 seat);

class RearDismount
{
public:
    /// seats: a bit for each that is to be emptied.
    void Update(Vehicle &lorry, u32 seats);

private:
    /// How he gets off. Stored nowhere, but in the order of the table.
    enum class Exit : u8
    {
        Tail,
        OwnSide,
        OtherSide,
    };
    struct Step
    {
        u8 mSeat;
        Exit mExit;
    };
    using Order = Step[6];
    static const Order kOrders[5];

    static const Order &ChooseOrder(const Vehicle &lorry);
    bool LetOff(Vehicle &lorry, const Step &step);

    const Order *mOrder = nullptr;
    u32 mStep = 0;
    f32 mPause = 0; // seconds until the next one
};
}
