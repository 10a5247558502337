#include "net/service/join_request.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(JoinRequest, TakesAddressesAndNumbersOfLobbies)
{
    struct Wish
    {
        const char *mText;
        bool mIsTaken;
        u16 mPort;
    };
    constexpr Wish kWishes[] = {{"10.0.0.5", true, 0},
                                {"10.0.0.5:27011", true, 27011},
                                {"10.0.0.5:0", true, 0},
                                {"10.0.0.5:70000", false, 0},
                                {"10.0.0.5:", false, 0},
                                {"10.0.0", false, 0},
                                {"", false, 0}};
    for (const Wish &wish : kWishes)
    {
        ClearJoinRequest();
        EXPECT_EQ(RequestDirectJoin(wish.mText), wish.mIsTaken) << wish.mText;
        EXPECT_EQ(GetJoinRequest().mIsPending, wish.mIsTaken) << wish.mText;
        EXPECT_EQ(GetJoinRequest().mPort, wish.mPort) << wish.mText;
    }
    EXPECT_TRUE(RequestLobbyJoinText("18446744073709551615"));
    EXPECT_FALSE(RequestLobbyJoinText("7")) << "one at a time";
    ClearJoinRequest();
    EXPECT_FALSE(RequestLobbyJoinText("18446744073709551616") || RequestLobbyJoinText("12a"));
}
}
