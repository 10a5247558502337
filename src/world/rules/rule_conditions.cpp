#include "world/rules/rule_conditions.h"

#include "core/type_registry/typed_object.h"

namespace Kovra
{
static constexpr TypeFactory<ConditionDefinition> kConditions[] = {
    MakeTypeFactory<ConditionDefinition, AllCondition>(AllCondition::kType),
    MakeTypeFactory<ConditionDefinition, AnyCondition>(AnyCondition::kType),
    MakeTypeFactory<ConditionDefinition, EventCondition>(EventCondition::kType),
    MakeTypeFactory<ConditionDefinition, PartStateCondition>(PartStateCondition::kType),
    MakeTypeFactory<ConditionDefinition, WholePartStateCondition>(WholePartStateCondition::kType),
    MakeTypeFactory<ConditionDefinition, SubPartStateCondition>(SubPartStateCondition::kType),
};
constexpr TypeRegistry<ConditionDefinition> ConditionDefinitionRegistry(kConditions);

// Two conditions

namespace
{
class PairInstance final : public Condition
{
public:
    PairInstance(const PairCondition &definition, bool needsBoth)
        : mFirst(definition.mFirst ? definition.mFirst->CreateInstance() : nullptr),
          mSecond(definition.mSecond ? definition.mSecond->CreateInstance() : nullptr), mNeedsBoth(needsBoth)
    {
    }
    ~PairInstance() override
    {
        delete mFirst;
        delete mSecond;
    }

    bool Test(const RuleContext &context, const RuleObject &object) override
    {
        const bool first = !mFirst || mFirst->Test(context, object);
        if (first != mNeedsBoth)
        {
            return first;
        }
        return !mSecond || mSecond->Test(context, object);
    }

    void TakeAsSeen(const RuleContext &context, const RuleObject &object) override
    {
        for (Condition *condition : {mFirst, mSecond})
        {
            if (condition)
            {
                condition->TakeAsSeen(context, object);
            }
        }
    }

private:
    Condition *const mFirst;
    Condition *const mSecond;
    const bool mNeedsBoth;
};

class EventInstance final : public Condition
{
public:
    explicit EventInstance(u32 event) : mEvent(event) {}
    bool Test(const RuleContext &context, const RuleObject &) override
    {
        return context.mEvent != 0 && context.mEvent == mEvent;
    }

private:
    const u32 mEvent;
};
}

static ConditionDefinition *CopyCondition(const ConditionDefinition *condition)
{
    return condition ? ConditionDefinitionRegistry.CloneRegisteredObject(*condition) : nullptr;
}

PairCondition::PairCondition(const PairCondition &other)
    : ConditionDefinition(other), mFirst(CopyCondition(other.mFirst)), mSecond(CopyCondition(other.mSecond))
{
}

PairCondition::~PairCondition()
{
    delete mFirst;
    delete mSecond;
}

void PairCondition::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    fields.Expect(1);
    TransferObject(fields, ConditionDefinitionRegistry, mFirst);
    TransferObject(fields, ConditionDefinitionRegistry, mSecond);
}

bool PairCondition::Applies(RuleSide side) const
{
    return (!mFirst || mFirst->Applies(side)) && (!mSecond || mSecond->Applies(side));
}

Condition *AllCondition::CreateInstance() const
{
    return new (std::nothrow) PairInstance(*this, true);
}

Condition *AnyCondition::CreateInstance() const
{
    return new (std::nothrow) PairInstance(*this, false);
}

// An event

void EventCondition::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    fields(mEvent);
}

Condition *EventCondition::CreateInstance() const
{
    return new (std::nothrow) EventInstance(mEvent);
}

// States of pieces

namespace
{
enum class Where : u8
{
    Here,
    Around,
    Within,
};

class StateInstance final : public Condition
{
public:
    StateInstance(Where where, NameHash state, u32 templateId = 0)
        : mWanted(state), mTemplate(templateId), mWhere(where)
    {
    }

    /// Stops at the first piece that has come into the state, so that each of several counts by itself.
    bool Test(const RuleContext &context, const RuleObject &object) override
    {
        StateWords states;
        if (!FindStates(context, object, states))
        {
            return false;
        }
        for (u32 i = 0; i < states.mCount; ++i)
        {
            if (states.mWords[i] != mSeen[i])
            {
                mSeen[i] = states.mWords[i];
                if (mSeen[i] == mWanted)
                {
                    return true;
                }
            }
        }
        return false;
    }

    void TakeAsSeen(const RuleContext &context, const RuleObject &object) override
    {
        StateWords states;
        if (FindStates(context, object, states))
        {
            __builtin_memcpy(mSeen, states.mWords, states.mCount * sizeof(u32));
        }
    }

private:
    bool FindStates(const RuleContext &context, const RuleObject &object, StateWords &outStates)
    {
        if (mPart == kNoPart && context.mPart != kNoPart)
        {
            mPart = mWhere == Where::Here     ? context.mPart
                    : mWhere == Where::Around ? context.mPart >> 8
                                              : object.FindPartWithin(context.mPart, mTemplate);
        }
        return mPart != kNoPart && object.GetPieceStates(mPart, outStates);
    }

    const NameHash mWanted;
    const u32 mTemplate;
    const Where mWhere;
    PartPath mPart = kNoPart; // until it is first found
    u32 mSeen[StateWords::kMost] = {};
};
}

void StateCondition::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    fields(mWords);
}

Condition *PartStateCondition::CreateInstance() const
{
    return new (std::nothrow) StateInstance(Where::Here, mWords[1]);
}

Condition *WholePartStateCondition::CreateInstance() const
{
    return new (std::nothrow) StateInstance(Where::Around, mWords[0]);
}

Condition *SubPartStateCondition::CreateInstance() const
{
    return new (std::nothrow) StateInstance(Where::Within, mWords[1], mWords[0]);
}
}
