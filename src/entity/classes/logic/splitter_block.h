#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
/// Passes a trigger on to its outputs: to all of them, to each in turn, or to a random one; at once or after a random
/// delay.
class SplitterBlock : public LogicBlock
{
public:
    static constexpr u16 kClass = 11;
    enum Flags : u32
    {
        PicksByWeight = 1,
        DisablesOutputs = 2, // once they have fired
        DelaysAtRandom = 4,
        TakesTurns = 8,      // rather than PicksByWeight
        DelaysLinks = 0x100, // the delayed links are queued outside the splitter, and so survive it
    };
    struct Output
    {
        static constexpr u16 Enabled = 1;

        u16 mLinkSet = kNoLinkSet;
        u16 mFlags = Enabled;
        i32 mWeight = 1;
        f32 mPending = 0; // seconds until it fires; 0: not pending
    };

    explicit SplitterBlock(EntityId id) : LogicBlock(kClass, id) {}

    bool HandleMessage(const EntityMessage &message) override;
    void Update() override;
    void TransferFields(RecordFields &fields) const override;

    DynamicArray<Output> mOutputs;
    f32 mLeastDelay = 0; // seconds
    f32 mMostDelay = 0;
    u32 mFlags = 0;
    u32 mNext = 0; // output whose turn it is

protected:
    void OnDeactivate() override;
    void OnTrigger() override;

private:
    bool CanOutputsWait() const;
    void FireOutput(u32 index, f32 delay);
    void SelectOutput(u32 index);
    void SelectInTurn();
    void SelectByWeight();
};
}
