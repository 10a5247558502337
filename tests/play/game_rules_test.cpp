#include "play/game_rules.h"

#include "tests/flow/flow_fixture.h"

#include <gtest/gtest-death-test.h>

namespace Kovra
{
TEST_F(FlowTest, RulesGoToTheirOwners)
{
    Start(false);
    ASSERT_TRUE(ReachFrontEnd());
    static std::string sHeard;
    sHeard.clear();
    const auto rule = [](const EntityMessage &) { return !(sHeard += "rule ").empty(); };
    const auto notice = [](const EntityMessage &) { return !(sHeard += "notice ").empty(); };
    SetGameRule(MessageId::Explosion, nullptr);
    SetGameNotice(MessageId::HitRecord, nullptr);
    EXPECT_DEBUG_DEATH(SetGameRule(MessageId::EndGame, rule), "one owner") << "has an owner";
    EXPECT_DEBUG_DEATH(SetGameRule(MessageId::Trigger, rule), "needs a row") << "is no rule";
    EXPECT_TRUE(SetGameRule(MessageId::Explosion, rule));
    EXPECT_TRUE(SetGameNotice(MessageId::HitRecord, notice));
    for (const MessageId id : {MessageId::Explosion, MessageId::HitRecord, MessageId::RequestTeam})
    {
        EntityMessage *message = CreateEntityMessage(id);
        message->mAddress = ToGameSystem;
        PostEntityMessage(message);
    }
    EXPECT_EQ(sHeard, "rule notice ") << "hits are told to all machines";
    SetGameRule(MessageId::Explosion, nullptr);
    SetGameNotice(MessageId::HitRecord, nullptr);
    Stop();
}
}
