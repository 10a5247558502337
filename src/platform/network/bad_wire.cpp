#include "platform/network/bad_wire.h"

#include "core/memory/aligned.h"

#include <cstring>

namespace Kovra
{
BadWire::BadWire(u32 seed, const WireFaults &faults) : mFaults(faults), mRandom{seed * 2654435761u, 1}
{
    for (u32 i = 0; i < 16; ++i) // skips the first numbers, which are small for small seeds
    {
        StepRandom(mRandom);
    }
}

BadWire::~BadWire()
{
    for (const Datagram &datagram : mUnderWay)
    {
        FreeHeap(datagram.mData);
    }
    FreeHeap(mTaken);
}

void BadWire::Enter(Span<const u8> datagram, u64 receiver, u32 now)
{
    auto *data = static_cast<u8 *>(AllocHeap(datagram.mCount));
    if (!data)
    {
        return;
    }
    memcpy(data, datagram.mData, datagram.mCount);
    if (datagram.mCount > 2 && RandomUnitFloat(mRandom) < mFaults.mChanged)
    {
        const u32 place = 2 + (StepRandom(mRandom) >> 8) % (datagram.mCount - 2);
        data[place] ^= u8(1 + (StepRandom(mRandom) >> 8) % 255);
    }
    const f32 delay = RandomFloatInRange(mRandom, mFaults.mShortestDelay, mFaults.mLongestDelay);
    const u32 arrival = now + u32(delay + 0.5f);
    u32 place = mUnderWay.GetCount();
    while (place > 0 && i32(mUnderWay[place - 1].mArrival - arrival) > 0)
    {
        --place;
    }
    if (!mUnderWay.GrowArray() || !mUnderWay.InsertArrayElement(place, {data, datagram.mCount, arrival, receiver}))
    {
        FreeHeap(data);
    }
}

void BadWire::Send(Span<const u8> datagram, u64 receiver, u32 now)
{
    if (RandomUnitFloat(mRandom) < mFaults.mLost)
    {
        return;
    }
    Enter(datagram, receiver, now);
    if (RandomUnitFloat(mRandom) < mFaults.mRepeated)
    {
        Enter(datagram, receiver, now);
    }
}

bool BadWire::Take(u32 now, Span<const u8> &outDatagram, u64 &outReceiver)
{
    if (mUnderWay.IsEmpty() || i32(mUnderWay[0].mArrival - now) > 0)
    {
        return false;
    }
    FreeHeap(mTaken);
    mTaken = mUnderWay[0].mData;
    outDatagram = {mTaken, mUnderWay[0].mSize};
    outReceiver = mUnderWay[0].mReceiver;
    mUnderWay.RemoveArrayElements(0);
    return true;
}
}
