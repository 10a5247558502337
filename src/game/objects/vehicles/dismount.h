#pragma once

// How riders get off. Those next to a door leave at once. Those on a lorry's bed get off one after the other: over the
// tail or the sides, away from the nearest enemy if possible. The vehicle tells each one where that enemy is.
//
//     LeaveByDoor(vehicle, seat);   // each frame, until he has left
//     mRear.Update(lorry, seats);   // likewise

#include "core/text/name_hash.h"
#include "core/types.h"

namespace Kovra
{
class Vehicle;

/// Lets a rider get off. He hurries if the vehicle knows of an enemy. Returns false if he can't leave now, or the seat
/// is empty.
bool LeaveByDoor(Vehicle &vehicle, u32 seat);

class RearDismount
{
public:
    /// seats: one bit for each seat to empty.
    void Update(Vehicle &lorry, u32 seats);

private:
    /// The way off the bed. Not saved, but the table depends on the order.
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
