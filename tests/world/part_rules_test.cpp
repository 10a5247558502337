#include "core/streams/memory_stream.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "core/type_registry/typed_object.h"
#include "world/rules/delayed_responses.h"
#include "world/rules/rule_conditions.h"
#include "world/rules/rule_responses.h"

#include <vector>

namespace Kovra
{
namespace
{
constexpr NameHash kWhole = HashName("whole"), kCracked = HashName("cracked"), kBroken = HashName("broken");
constexpr u32 kLidTemplate = 77;
constexpr PartPath kBox = 0, kLid = 2;

/// A box with a lid. Each blow cracks it, and its rules run at once.
class Box final : public RuleObject
{
public:
    Box() { mThis = this; }
    ~Box()
    {
        mThis = nullptr;
        ClearDelayedResponses();
    }

    bool GetPieceStates(PartPath part, StateWords &outStates) const override
    {
        outStates = mStates[part == kLid];
        return part == kBox || part == kLid;
    }
    PartPath FindPartWithin(PartPath, u32 templateId) const override
    {
        return templateId == kLidTemplate ? kLid : kNoPart;
    }
    void DamagePart(PartPath part, f32 amount) override
    {
        mBlows.push_back({part, amount});
        Run();
    }
    void FireRuleEvent(u32 event) override
    {
        mEvents.push_back(event);
        RuleContext context{.mEntity = 5, .mPart = kBox, .mEvent = event};
        mRules.Run(context, *this);
    }
    void SwitchPieces(PartPath part, const StateWords &pieces, bool) override
    {
        mStates[part == kLid] = pieces;
        Run();
    }
    void ShowPartEffect(PartPath part, u32, NameHash effect, bool) override { mEffects.push_back({part, effect}); }
    void Run() { mRules.Run({.mEntity = 5, .mPart = kBox}, *this); }

    void SetRule(ConditionDefinition *condition, ResponseDefinition *response)
    {
        delete mDefinition.mCondition;
        delete mDefinition.mResponse;
        mDefinition.mCondition = condition;
        mDefinition.mResponse = response;
        const PartRuleDefinition *definition = &mDefinition;
        mRules.Create({&definition, 1}, RuleSide::Entity);
    }

    struct Blow
    {
        PartPath mPart;
        f32 mAmount;
    };
    std::vector<Blow> mBlows;
    std::vector<u32> mEvents;
    std::vector<std::pair<PartPath, NameHash>> mEffects;
    StateWords mStates[2] = {{2, {kWhole, kWhole}}, {1, {kWhole}}};
    PartRuleDefinition mDefinition;
    PartRules mRules;
    static Box *mThis;
};
Box *Box::mThis;

class RulesOfParts : public testing::Test
{
protected:
    void SetUp() override
    {
        gFindRuleObject = [](const RuleContext &context) -> RuleObject *
        { return context.mEntity == 5 ? Box::mThis : nullptr; };
        gFrameTimer.mScaledTime = 10;
    }
    void TearDown() override { gFindRuleObject = nullptr; }
};
}

TEST_F(RulesOfParts, EachPieceThatComesIntoTheStateCountsOnce)
{
    Box box;
    box.SetRule(new PartStateCondition(kCracked), new PartEventResponse(9));
    box.Run();
    EXPECT_TRUE(box.mEvents.empty());
    box.mStates[0] = {2, {kCracked, kCracked}};
    for (u32 i = 0; i < 4; ++i)
    {
        box.Run();
    }
    EXPECT_EQ(box.mEvents, std::vector<u32>({9, 9}));

    // An object that is restored in pieces doesn't break again.
    box.SetRule(new PartStateCondition(kCracked), new PartEventResponse(9));
    box.mRules.TakeAsSeen({.mEntity = 5}, box);
    box.Run();
    EXPECT_EQ(box.mEvents.size(), 2u);
}

TEST_F(RulesOfParts, PairsHoldWithOneOrBoth)
{
    Box box;
    const auto holds = [&](PairCondition *pair, u32 first, u32 second)
    {
        pair->mFirst = first ? new EventCondition(first) : nullptr;
        pair->mSecond = second ? new EventCondition(second) : nullptr;
        box.SetRule(pair, new DamagePartResponse);
        box.mBlows.clear();
        box.mRules.Run({.mEntity = 5, .mEvent = 3}, box);
        return !box.mBlows.empty();
    };
    EXPECT_TRUE(holds(new AllCondition, 3, 3));
    EXPECT_FALSE(holds(new AllCondition, 3, 4));
    EXPECT_TRUE(holds(new AllCondition, 0, 0));
    EXPECT_TRUE(holds(new AnyCondition, 4, 3));
    EXPECT_FALSE(holds(new AnyCondition, 4, 4));
    EXPECT_TRUE(holds(new AnyCondition, 0, 4));
}

TEST_F(RulesOfParts, APartThatBreaksHurtsTheWholeAndSmokes)
{
    Box box;
    auto *damage = new DamageWholePartResponse;
    damage->mDamage = {5, 5};
    auto *smoke = new PartEffectResponse;
    smoke->mEffect = HashName("smoke");
    auto *both = new GroupResponse;
    both->Add(damage);
    both->Add(smoke);
    box.SetRule(new EventCondition(3), both);
    box.mRules.Run({.mEntity = 5, .mPart = kLid, .mEvent = 3}, box);
    ASSERT_EQ(box.mBlows.size(), 1u);
    EXPECT_EQ(box.mBlows[0].mPart, kBox);
    EXPECT_EQ(box.mBlows[0].mAmount, 5);
    const PartRuleDefinition *definition = &box.mDefinition;
    box.mRules.Create({&definition, 1}, RuleSide::Client);
    box.mRules.Run({.mSide = RuleSide::Client, .mEntity = 5, .mPart = kLid, .mEvent = 3}, box);
    EXPECT_EQ(box.mBlows.size(), 1u);
    ASSERT_EQ(box.mEffects.size(), 1u);
    EXPECT_EQ(box.mEffects[0], (std::pair{kLid, HashName("smoke")}));
}

TEST_F(RulesOfParts, RuleThatBringsItselfAboutEnds)
{
    Box box;
    box.SetRule(new EventCondition(3), new PartEventResponse(3));
    box.FireRuleEvent(3);
    EXPECT_EQ(box.mEvents.size(), 2u);

    // The same using the clock, with a delay that is too short for it.
    auto *group = new GroupResponse;
    group->mDelay = 1e-9f;
    group->Add(new DamagePartResponse);
    box.SetRule(nullptr, group);
    box.Run();
    for (u32 frame = 1; frame < 4; ++frame)
    {
        RunDueResponses();
        EXPECT_EQ(box.mBlows.size(), frame);
    }
}

TEST_F(RulesOfParts, DelayedResponseComesOnceAndOnlyToWhatIsThere)
{
    Box box;
    auto *group = new GroupResponse;
    group->mDelay = 0.5f;
    auto *lid = new DamageSubPartsResponse;
    lid->mTemplates.GrowAndAppend(kLidTemplate);
    lid->mDamage = {20, 30};
    group->Add(lid);
    box.SetRule(new EventCondition(3), group);
    box.FireRuleEvent(3);
    EXPECT_TRUE(AreResponsesPending());
    for (const f32 time : {10.4f, 10.5f, 10.6f})
    {
        gFrameTimer.mScaledTime = time;
        RunDueResponses();
        EXPECT_EQ(box.mBlows.size(), time < 10.5f ? 0u : 1u);
    }
    EXPECT_EQ(box.mBlows[0].mPart, kLid);
    EXPECT_GE(box.mBlows[0].mAmount, 20);
    EXPECT_LT(box.mBlows[0].mAmount, 30);

    box.FireRuleEvent(3);
    EXPECT_TRUE(CancelDelayedResponses(RuleSide::Entity, 5));
    EXPECT_FALSE(CancelDelayedResponses(RuleSide::Entity, 5));
    for (u32 i = 0; i < 513; ++i)
    {
        EXPECT_EQ(QueueDelayedResponse(0, *group, {.mEntity = 6}), i < 512);
    }
    RunDueResponses(); // for somebody who has gone
    EXPECT_FALSE(AreResponsesPending());
}

TEST_F(RulesOfParts, RulesAreStoredByteForByte)
{
    PartRuleDefinition rule;
    auto *any = new AnyCondition;
    any->mFirst = new SubPartStateCondition(kLidTemplate, kBroken);
    auto *all = new AllCondition;
    all->mFirst = new WholePartStateCondition(kCracked);
    all->mSecond = new EventCondition(8);
    any->mSecond = all;
    rule.mCondition = any;
    auto *group = new GroupResponse;
    group->mDelay = 2;
    group->Add(new DamageWholePartResponse);
    group->Add(new PartPiecesResponse({2, {kBroken, kWhole}}));
    auto *effect = new PartEffectResponse;
    effect->mEffect = 4;
    effect->mIsUpright = true;
    group->Add(effect);
    auto *subParts = new DamageSubPartsResponse;
    subParts->mTemplates.GrowAndAppend(kLidTemplate);
    group->Add(subParts);
    rule.mResponse = group;
    EXPECT_TRUE(rule.Applies(RuleSide::Entity));
    EXPECT_TRUE(rule.Applies(RuleSide::Client));

    MemoryStream written;
    WriteRecord(written, rule);
    const Span<const u8> bytes = written.GetData();
    for (u32 size = 0; size <= bytes.mCount; ++size)
    {
        std::vector<u8> cut(bytes.begin(), bytes.begin() + size); // of its own, so that reads beyond its end show
        MemoryStream stream(Span<const u8>{cut.data(), size});
        PartRuleDefinition read;
        ReadRecord(stream, read);
        ASSERT_EQ(!stream.HasFailed(), size == bytes.mCount) << size;
        if (size == bytes.mCount)
        {
            MemoryStream again;
            WriteRecord(again, read);
            EXPECT_TRUE(std::equal(bytes.begin(), bytes.end(), again.GetData().begin(), again.GetData().end()));
        }
    }
}
}
