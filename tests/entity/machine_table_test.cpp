#include "entity/core/machine_table.h"

#include "core/time/frame_timer.h"
#include "entity/core/friend_place.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(MachineTable, WhoLeavesMakesRoomForOthers)
{
    GameSetup setup;
    setup.mIsNetworked = true;
    setup.mHostHandler = [](const EntityMessage &) { return false; };
    setup.mPlayerCapacity = 2;
    setup.mMachineSlots = 2;
    ASSERT_TRUE(StartNetworkGame(setup));
    gFrameTimer.mMilliseconds = 1000;
    for (EntityId id = 1001; id <= 1040; ++id)
    {
        if (GetFriendPlace(id) == GetFriendPlace(kHostId))
        {
            continue; // enemies would take him for the host
        }
        const i32 slot = AddMachine(1);
        ASSERT_EQ(slot, 1);
        ASSERT_EQ(AddMachine(1), kNoMachine);
        ASSERT_EQ(AllotPlayerId(), id);
        ASSERT_TRUE(AddPlayerToMachine(id, slot));
        ASSERT_EQ(FindMachineOfPlayer(id), slot);
        ASSERT_EQ(GetPlayers().mCount, 2u);
        RemoveMachine(slot);
        ASSERT_EQ(FindMachineOfPlayer(id), kNoMachine);
        ASSERT_EQ(GetPlayers().mCount, 1u);
    }
    RemoveMachine(0);
    EXPECT_EQ(GetPlayers().mCount, 1u);

    // Short ids are reused once everybody has forgotten their last owners.
    gFrameTimer.mMilliseconds += 29999;
    EXPECT_EQ(AllotPlayerId(), 1041u);
    gFrameTimer.mMilliseconds += 1;
    EXPECT_EQ(AllotPlayerId(), 1001u);
    EXPECT_EQ(AllotPlayerId(), 1002u);
    EXPECT_EQ(AllotPlayerId(), 1003u);
    EXPECT_EQ(AllotPlayerId(), 1005u);
    ResetMessageRouting();
}
}
