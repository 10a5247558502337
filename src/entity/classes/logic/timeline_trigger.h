#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
/// Plays a timeline of keys, and fires the links of each key that it passes.
class TimelineTrigger : public LogicBlock
{
public:
    static constexpr u16 kClass = 42;
    enum Flags : u32
    {
        Loops = 1,
        Paused = 2,
    };
    struct Key
    {
        static constexpr u16 Enabled = 1;

        u32 mId = 0;
        f32 mTime = 0; // seconds
        u16 mLinkSet = kNoLinkSet;
        u16 mFlags = Enabled;
    };

    explicit TimelineTrigger(EntityId id) : LogicBlock(kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void TransferFields(RecordFields &fields) const override;

    DynamicArray<Key> mKeys;
    f32 mTime = 0; // seconds
    u32 mFlags = 0;

private:
    bool IsPlaying() const;
    f32 GetLength() const;
    void SetTime(f32 time);
    void FireKeys(f32 from, f32 to);
    Key *FindKey(const EntityMessage &message);
    void MoveKey(Key &key, f32 time);
};
}
