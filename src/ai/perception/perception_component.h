#pragma once

// One way in which a character learns of others, with what it knows by that way. The brain owns three of them.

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

    /// The newest last. A record stays at its place until the component's next call.
    DynamicArray<PerceptionRecord> &GetRecords() { return mRecords; }
    const DynamicArray<PerceptionRecord> &GetRecords() const { return mRecords; }
    /// Null when it has gone.
    PerceptionRecord *FindSerial(u32 serial);

    /// With a new serial. Null without memory.
    PerceptionRecord *AddRecord(PerceptionRecord record);
    /// 0: all.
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
