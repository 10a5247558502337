#include "world/rules/part_rules.h"

#include "core/type_registry/typed_object.h"

namespace Kovra
{
RuleObject *(*gFindRuleObject)(const RuleContext &context);
bool (*gIsRuleObjectAsleep)(const RuleContext &context);

PartRuleDefinition::~PartRuleDefinition()
{
    delete mCondition;
    delete mResponse;
}

void PartRuleDefinition::TransferFields(RecordFields &fields) const
{
    fields.Expect(1);
    TransferObject(fields, ConditionDefinitionRegistry, mCondition);
    TransferObject(fields, ResponseDefinitionRegistry, mResponse);
}

bool PartRuleDefinition::Applies(RuleSide side) const
{
    return (!mCondition || mCondition->Applies(side)) && (!mResponse || mResponse->Applies(side));
}

PartRules::~PartRules()
{
    Clear();
}

void PartRules::Clear()
{
    for (const PartRule &rule : mRules)
    {
        delete rule.mCondition;
    }
    mRules.ClearBuffer();
}

void PartRules::Create(Span<const PartRuleDefinition *const> definitions, RuleSide side)
{
    Clear();
    for (const PartRuleDefinition *definition : definitions)
    {
        if (!definition->mResponse || !definition->Applies(side))
        {
            continue;
        }
        Condition *condition = definition->mCondition ? definition->mCondition->CreateInstance() : nullptr;
        if ((definition->mCondition && !condition) || !mRules.GrowAndAppend({definition, condition, false}))
        {
            delete condition;
            return;
        }
    }
}

void PartRules::Run(const RuleContext &context, RuleObject &object)
{
    for (u32 i = 0; i < mRules.GetCount(); ++i)
    {
        PartRule &rule = mRules[i];
        if (rule.mIsRunning || (rule.mCondition && !rule.mCondition->Test(context, object)))
        {
            continue;
        }
        rule.mIsRunning = true;
        rule.mDefinition->mResponse->Run(context, object);
        rule.mIsRunning = false;
    }
}

void PartRules::TakeAsSeen(const RuleContext &context, const RuleObject &object)
{
    for (const PartRule &rule : mRules)
    {
        if (rule.mCondition)
        {
            rule.mCondition->TakeAsSeen(context, object);
        }
    }
}
}
