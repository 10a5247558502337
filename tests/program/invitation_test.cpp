#include "net/lobby/lobby.h"
#include "net/node/online_node.h"
#include "net/service/join_request.h"
#include "play/disconnect_reason.h"
#include "saves/users/local_user.h"
#include "tests/program/player.h"

#include <cstdlib>
#include <string>

namespace Kovra
{
namespace
{
/// A friend with his own program, who opens a game and invites everybody he sees.
struct Friend
{
    explicit Friend(const char *name, u8 key = 9) : mKey(MakeSigningKey({key}))
    {
        mNode.Start({.mKey = &mKey,
                     .mName = name,
                     .mRoom = u32(std::atoi(std::getenv("GRAVECALL_ROOM"))),
                     .mThisMachineOnly = true});
        mCreated.Register(mNode);
        EXPECT_TRUE(mNode.Connect());
    }
    void OnCreated(const LobbyCreatedEvent &event) { mLobby = event.mLobby; }

    SigningKey mKey;
    OnlineNode mNode;
    u64 mLobby = 0;
    SteamCallbackObject mCreated = SteamCallbackObject::To<&Friend::OnCreated>(this);
};
}

TEST(Invitation, LeadsFromTheMenusIntoTheLobby)
{
    Player player(kQuick);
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
    anna.mNode.AskAround();
    EXPECT_FALSE(waitUntil([&] { return anna.mNode.GetPeople().mCount > 0; }))
        << "nobody sees who has opened no page of games with others";

    // Except for players who are told by the command line to join a lobby.
    anna.mNode.Lobbies().Create(false, 4);
    ASSERT_TRUE(waitUntil([&] { return anna.mLobby != 0; }));
    EXPECT_TRUE(RequestLobbyJoinText(std::to_string(anna.mLobby).c_str()));
    EXPECT_TRUE(waitUntil([&] { return anna.mNode.Lobbies().IsMember(anna.mLobby, GetUserId()); }));
    GetLobby().LeaveLobby(DisconnectReason::ClientQuit);
    ASSERT_TRUE(waitUntil([&] { return anna.mNode.Lobbies().CountMembers(anna.mLobby) == 1; }));

    ASSERT_TRUE(player.Choose("MainMenuPage.Together") && player.See(Names::kCoopMenuPage));
    anna.mNode.AskAround();
    ASSERT_TRUE(waitUntil([&] { return anna.mNode.GetPeople().mCount == 1; }));
    anna.mNode.Lobbies().Invite(anna.mLobby, GetUserId());
    ASSERT_TRUE(waitUntil([] { return GetCurrentMenuPageName() == HashName(Names::kMessageBoxPage); }));
    player.Wait(1.2f); // it comes unasked, and is deaf at first
    ASSERT_TRUE(player.Choose("MessageBox.Yes"));
    EXPECT_TRUE(waitUntil([&] { return anna.mNode.Lobbies().IsMember(anna.mLobby, GetUserId()); }));
}

/// An attacker with two keys invites the player in each frame.
TEST(Invitation, DoesntComeAgainAtOnceAfterANo)
{
    Player player(kQuick);
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.Choose("MainMenuPage.Together") &&
                player.See(Names::kCoopMenuPage));
    Friend first("Rude", 10), second("Ruder", 11);
    u32 questions = 0;
    for (u32 step = 0; step < 400; ++step)
    {
        for (Friend *rude : {&first, &second})
        {
            if (rude->mLobby == 0 && step == 0)
            {
                rude->mNode.Lobbies().Create(false, 4);
            }
            if (step % 20 == 0)
            {
                rude->mNode.AskAround();
            }
            rude->mNode.Lobbies().Invite(rude->mLobby, GetUserId());
            rude->mNode.RunEvents();
        }
        player.Wait(0.05f);
        if (GetCurrentMenuPageName() == HashName(Names::kMessageBoxPage))
        {
            ++questions;
            player.Wait(1.2f);
            ASSERT_TRUE(player.Choose("MessageBox.No"));
            player.Wait(0.5f);
        }
    }
    EXPECT_EQ(questions, 1u);
}
}
