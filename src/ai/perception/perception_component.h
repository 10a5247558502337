#pragma once

// One of a character's senses, with what it has perceived. The brain owns three of them.

#include "ai/perception/perception_record.h"
#include "core/containers/dynamic_array.h"

namespace Kovra
{
class CharacterPerceptionBrain;
struct EntityMessage;

class PerceptionComponent
{
public:
    PerceptionComponent(CharacterPerceptionBrain &brain, PerceptionOrigin origin) : mBrain(brain), mOrigin(origin) {}
    PerceptionComponent(const PerceptionComponent &) = delete;
    PerceptionComponent &operator=(const PerceptionComponent &) = delete;

    /// Returns all records, newest last. Pointers to them are valid until the component's next call.
    DynamicArray<PerceptionRecord> &GetRecords() { return mRecords; }
    const DynamicArray<PerceptionRecord> &GetRecords() const { return mRecords; }
    /// Returns null if the record has been removed.
    PerceptionRecord *FindSerial(u32 serial);

    /// Adds a record with a new serial. Returns null if out of memory.
    PerceptionRecord *AddRecord(PerceptionRecord record);
    /// Removes all other records; serial 0: all of them.
    void ForgetAllBut(u32 serial);
    void ForgetEntity(EntityId entity);
    void RefreshPreferred();

protected:
    ~PerceptionComponent() = default;

    CharacterPerceptionBrain &mBrain;
    const PerceptionOrigin mOrigin;
    DynamicArray<PerceptionRecord> mRecords;
};
}
