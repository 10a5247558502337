#include "frontend/online/people_page.h"
#include "gui/core/open_pages.h"
#include "net/node/online_node.h"
#include "net/service/steam.h"
#include "online/users/local_user.h"
#include "tests/program/player.h"

#include <cstdlib>

namespace Kovra
{
namespace
{
/// Somebody with a program of his own, who opens a game and invites whom he sees.
struct Friend
{
    explicit Friend(const char *name)
    {
        mNode.Start({.mKey = &mKey,
                     .mName = name,
                     .mRoom = u32(std::atoi(std::getenv("GRAVECALL_ROOM"))),
                     .mThisMachineOnly = true});
        mCreated.Register(mNode);
        EXPECT_TRUE(mNode.Connect());
    }
    void OnCreated(const LobbyCreatedEvent &event) { mLobby = event.mLobby; }

    SigningKey mKey = MakeSigningKey({9});
    OnlineNode mNode;
    u64 mLobby = 0;
    SteamCallbackObject mCreated = SteamCallbackObject::To<&Friend::OnCreated>(this);
};
}

TEST(PeoplePage, ShowsWhoIsThereAndAsksWhoIsInvited)
{
    Player player({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    Friend anna("Anna");
    const auto waitUntil = [&](auto condition)
    {
        for (u32 i = 0; i < 200 && !condition(); ++i)
        {
            player.Wait(0.05f);
            anna.mNode.RunEvents();
        }
        return condition();
    };
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    EXPECT_FALSE(IsSteamRunning() && GetOnlineNode().IsConnected())
        << "nobody sees who opens no page of games with others";
    CloseAllMenuPages(true);
    OpenMenuPage(HashName(kPeoplePage));
    ASSERT_TRUE(waitUntil([] { return IsSteamRunning() && GetOnlineNode().GetPeople().mCount == 1; }));
    player.Wait(1);
    player.TakePicture("people_page");

    anna.mNode.Lobbies().Create(false, 4);
    ASSERT_TRUE(waitUntil([&] { return anna.mLobby != 0; }));
    anna.mNode.AskAround();
    ASSERT_TRUE(waitUntil([&] { return anna.mNode.GetPeople().mCount == 1; }));
    anna.mNode.Lobbies().Invite(anna.mLobby, GetUserId());
    ASSERT_TRUE(waitUntil([] { return GetCurrentMenuPageName() == HashName(Names::kMessageBoxPage); }));
    player.Wait(0.5f);
    player.TakePicture("people_invitation");
    ASSERT_TRUE(player.Choose("MessageBox.Yes"));
    EXPECT_TRUE(waitUntil([&] { return anna.mNode.Lobbies().IsMember(anna.mLobby, GetUserId()); }));
}
}
