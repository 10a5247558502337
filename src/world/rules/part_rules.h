#pragma once

// Rules for what an object does when one of its parts changes. A compound template has rules: a condition, such as "one
// of my pieces is cracked now", and a response, such as "half a second later, show the halves". They are made of small
// objects that data files refer to by number, so content can define behaviour without code:
//
//     auto *rule = new PartRuleDefinition;
//     rule->mCondition = new PartStateCondition(HashName("cracked"));
//     auto *later = new GroupResponse;
//     later->mDelay = 0.5f;
//     later->Add(new PartPiecesResponse({1, {HashName("broken")}}));
//     rule->mResponse = later;
//
// A rule runs on each half of an object: changes of the game on the entity half, purely visible ones on the client
// half. Definitions are shared and never change; what one object's rules remember stands in its PartRules.

#include "core/containers/dynamic_array.h"
#include "core/type_registry/type_registry.h"
#include "world/state_words.h"

namespace Kovra
{
class RecordFields;

/// A part of an object: the steps from its top to a compound, as in world_object.h.
using PartPath = u32;
inline constexpr PartPath kNoPart = ~0u;

enum class RuleSide : u32
{
    Entity = 1,
    Client = 2,
};

/// The object for which a rule runs. Holds ids only, since it may wait for a delayed response.
struct RuleContext
{
    RuleSide mSide = RuleSide::Entity;
    EntityId mEntity = kNoEntity;
    PartPath mPart = 0;
    u32 mEvent = 0; // what has triggered the rules; 0 at other times
};

/// Interface of the object to whose parts the rules apply. Each half of a container implements it.
class RuleObject
{
public:
    /// Gets the states of the part's pieces at its present value. Returns false if there is no such part.
    virtual bool GetPieceStates(PartPath part, StateWords &outStates) const = 0;
    /// Returns the first part of this template within another part, or kNoPart.
    virtual PartPath FindPartWithin(PartPath part, u32 templateId) const = 0;

    // For the entity half.
    virtual void DamagePart(PartPath, f32 /*amount*/) {}
    virtual void FireRuleEvent(u32 /*event*/) {}
    virtual void SwitchPieces(PartPath, const StateWords &, bool /*on*/) {}

    // For the client half. attachment: template of the alias object within the part where the effect is. isUpright: it
    // rises straight up, however the part lies.
    virtual void ShowPartEffect(PartPath, u32 /*attachment*/, NameHash /*effect*/, bool /*isUpright*/) {}

protected:
    ~RuleObject() = default;
};
/// Returns null if the object is gone. Set by the owner of the objects.
extern RuleObject *(*gFindRuleObject)(const RuleContext &context);
/// Returns true if the object exists, but is frozen or switched off: its delayed responses wait.
extern bool (*gIsRuleObjectAsleep)(const RuleContext &context);

/// State of a condition for one object.
class Condition
{
public:
    virtual ~Condition() = default;
    virtual bool Test(const RuleContext &context, const RuleObject &object) = 0;
    /// Treats the current state as already seen. For objects that are restored from a saved state.
    virtual void TakeAsSeen(const RuleContext &, const RuleObject &) {}
};

class ConditionDefinition
{
public:
    ConditionDefinition() = default;
    virtual ~ConditionDefinition() = default;
    ConditionDefinition &operator=(const ConditionDefinition &) = delete;

    virtual u32 GetTypeId() const = 0;
    virtual void TransferFields(RecordFields &fields) const = 0;
    virtual bool Applies(RuleSide) const { return true; }
    /// Returns null if out of memory.
    virtual Condition *CreateInstance() const = 0;

protected:
    ConditionDefinition(const ConditionDefinition &) = default;
};

class ResponseDefinition
{
public:
    ResponseDefinition() = default;
    virtual ~ResponseDefinition() = default;
    ResponseDefinition &operator=(const ResponseDefinition &) = delete;

    virtual u32 GetTypeId() const = 0;
    virtual void TransferFields(RecordFields &fields) const = 0;
    virtual bool Applies(RuleSide side) const = 0;
    /// Call it only on a side where it applies.
    virtual void Run(const RuleContext &context, RuleObject &object) const = 0;

protected:
    ResponseDefinition(const ResponseDefinition &) = default;
};

extern const TypeRegistry<ConditionDefinition> ConditionDefinitionRegistry;
extern const TypeRegistry<ResponseDefinition> ResponseDefinitionRegistry;

/// Owns its condition and response. A null condition is always true; a null response does nothing.
struct PartRuleDefinition
{
    PartRuleDefinition() = default;
    ~PartRuleDefinition();
    PartRuleDefinition(const PartRuleDefinition &) = delete;
    PartRuleDefinition &operator=(const PartRuleDefinition &) = delete;

    void TransferFields(RecordFields &fields) const;
    bool Applies(RuleSide side) const;

    ConditionDefinition *mCondition = nullptr;
    ResponseDefinition *mResponse = nullptr;
};

/// The rules of one compound of one half of an object. The definitions must outlive it.
class PartRules
{
public:
    PartRules() = default;
    ~PartRules();
    PartRules(const PartRules &) = delete;
    PartRules &operator=(const PartRules &) = delete;

    /// Replaces the rules by those that apply to this half, in their order.
    void Create(Span<const PartRuleDefinition *const> definitions, RuleSide side);
    bool IsEmpty() const { return mRules.IsEmpty(); }

    /// Runs the responses of all rules whose conditions hold. A rule that triggers itself isn't run again recursively.
    void Run(const RuleContext &context, RuleObject &object);
    void TakeAsSeen(const RuleContext &context, const RuleObject &object);

private:
    struct PartRule
    {
        const PartRuleDefinition *mDefinition;
        Condition *mCondition;
        bool mIsRunning;
    };
    void Clear();

    DynamicArray<PartRule> mRules;
};
}
