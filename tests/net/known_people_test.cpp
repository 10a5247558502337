#include "net/service/known_people.h"

#include "platform/system/signatures.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(KnownPeople, StrangersDontMakeFriendsForgotten)
{
    constexpr u64 kFriend = 7;
    const PublicKey key = {{1}}, impostors = {{2}};
    LoadKnownPeople();
    RememberPerson(kFriend, key);
    for (u64 stranger = 100; stranger < 3100; ++stranger)
    {
        EXPECT_TRUE(IsSameAsBefore(stranger, impostors));
    }
    EXPECT_TRUE(IsSameAsBefore(kFriend, key));
    EXPECT_FALSE(IsSameAsBefore(kFriend, impostors));
    LoadKnownPeople();
}
}
