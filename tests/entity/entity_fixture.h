#pragma once

#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"

#include <gtest/gtest.h>

namespace Kovra
{
/// A game on this machine alone, with all entity classes. Fails if anything is left afterwards.
class EntityTest : public testing::Test
{
protected:
    void SetUp() override
    {
        InitEntityClasses();
        ResetEntityIdState();
        GameSetup setup;
        setup.mHostHandler = [](const EntityMessage &) { return false; };
        setup.mClientHandler = [](const EntityMessage &) { return false; };
        ASSERT_TRUE(StartNetworkGame(setup));
    }

    void TearDown() override
    {
        TearDownWorld();
        EXPECT_EQ(GetEntityCount(), 0u);
        EXPECT_EQ(GetClientObjectCount(), 0u);
        EXPECT_EQ(GetMessagesInUse(), 0u);
        ResetMessageRouting();
        ShutdownEntityClassTables();
    }
};
}
