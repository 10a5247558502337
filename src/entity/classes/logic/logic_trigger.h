#pragma once

#include "core/containers/dynamic_array.h"
#include "entity/core/logic_block.h"

namespace Kovra
{
/// Combines named inputs, which other entities switch on and off, into one result. Fires the links for true or false.
class LogicTrigger : public LogicBlock
{
public:
    static constexpr u16 kClass = 38;
    enum Flags : u32
    {
        FiresOnChange = 1, // fires when the result changes; otherwise only when triggered
    };
    enum class Mode : u32
    {
        All,
        Any,
        OddNumber,
    };
    struct Input
    {
        u32 mKey = 0;
        u32 mState = 0; // bit 0: on
    };

    explicit LogicTrigger(EntityId id);

    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    void TransferFields(RecordFields &fields) const override;

    /// Returns false if there are no inputs.
    bool GetResult() const;

    DynamicArray<Input> mInputs;
    Mode mMode = Mode::All;
    u16 mTrueLinkSet = kNoLinkSet;
    u16 mFalseLinkSet = kNoLinkSet;
    u32 mFlags = FiresOnChange;

protected:
    void OnTrigger() override;

private:
    void SetInput(u32 key, bool on);
};
}
