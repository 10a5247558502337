#pragma once

// The kinds of conditions.

#include "world/rules/part_rules.h"

namespace Kovra
{
/// Combines two conditions, which it owns. Ignores null ones.
class PairCondition : public ConditionDefinition
{
public:
    PairCondition() = default;
    PairCondition(const PairCondition &other);
    ~PairCondition() override;

    void TransferFields(RecordFields &fields) const override;
    bool Applies(RuleSide side) const override;

    ConditionDefinition *mFirst = nullptr;
    ConditionDefinition *mSecond = nullptr;
};

class AllCondition final : public PairCondition
{
public:
    static constexpr u32 kType = 0xF0BBB25F;
    u32 GetTypeId() const override { return kType; }
    Condition *CreateInstance() const override;
};

/// Also holds when the first one is null.
class AnyCondition final : public PairCondition
{
public:
    static constexpr u32 kType = 0x5A58A45B;
    u32 GetTypeId() const override { return kType; }
    Condition *CreateInstance() const override;
};

class EventCondition final : public ConditionDefinition
{
public:
    static constexpr u32 kType = 0x4E114120;
    explicit EventCondition(u32 event = 0) : mEvent(event) {}
    u32 GetTypeId() const override { return kType; }
    void TransferFields(RecordFields &fields) const override;
    Condition *CreateInstance() const override;

    u32 mEvent; // 0 never comes
};

/// True once each time that a piece of a part enters a state.
class StateCondition : public ConditionDefinition
{
public:
    StateCondition(u32 first, u32 second) : mWords{first, second} {}
    void TransferFields(RecordFields &fields) const override;

protected:
    u32 mWords[2]; // one is the state
};

/// Tests the part that has the rule.
class PartStateCondition final : public StateCondition
{
public:
    static constexpr u32 kType = 0x54D9BA0C;
    explicit PartStateCondition(NameHash state = 0) : StateCondition(0, state) {}
    u32 GetTypeId() const override { return kType; }
    Condition *CreateInstance() const override;
};

/// Tests the part around that.
class WholePartStateCondition final : public StateCondition
{
public:
    static constexpr u32 kType = 0x8CD41EB6;
    explicit WholePartStateCondition(NameHash state = 0) : StateCondition(state, 0) {}
    u32 GetTypeId() const override { return kType; }
    Condition *CreateInstance() const override;
};

/// Tests the first part within it that is made from a template.
class SubPartStateCondition final : public StateCondition
{
public:
    static constexpr u32 kType = 0xC0E2404C;
    explicit SubPartStateCondition(u32 templateId = 0, NameHash state = 0) : StateCondition(templateId, state) {}
    u32 GetTypeId() const override { return kType; }
    Condition *CreateInstance() const override;
};
}
