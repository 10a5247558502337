// Information about the game itself that host and guests exchange: data, restarts, bullet cameras.

#include "animation/character/animation_controller.h"
#include "core/time/frame_timer.h"
#include "entity/messages/remote_messages.h"
#include "flow/checkpoint.h"
#include "flow/level_states.h"
#include "flow/restarts.h"
#include "game/cameras/bulletcam/bullet_cam.h"
#include "game/characters/character_ragdoll.h"
#include "game/characters/damage_event.h"
#include "game/moves/player/player_object.h"
#include "gui/core/message_box.h"
#include "net/game/network_game.h"
#include "net/packets/driver.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "render/core/view.h"
#include "resources/blueprints/blueprint_store.h"
#include "tests/together/friends.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
namespace
{
class Records : public Together
{
protected:
    EntityId AddDrudge(const Vector3 &place)
    {
        const EntityId id = Host().Ask(
            [place](GameDriver &)
            {
                Actor &actor = AddEnemy("Drudge", place);
                actor.SetAiPaused(true);
                return actor.GetId();
            });
        mParty->Wait(1);
        return id;
    }

    void ExpectShotIsShown(u32 shooter);
};

/// The clocks of both machines are compared, so nothing may arrive late.
constexpr WireOptions kSureLine = {.mDelay = 0.05f};

constexpr char kPutOut[] = "connection terminated/failed, reason = KOVRA_NDR_CHECKSUM\n";

bool IsReading(const char *text)
{
    return GetFirstMessageBox() && GetFirstMessageBox()->mTextKey == HashName(text);
}

/// Changes one value among thousands.
void ChangeData()
{
    const Blueprint *blueprint = FindBlueprint(HashName("BulletCam"), HashName("Rifle"));
    ASSERT_TRUE(blueprint);
    for (const BlueprintEntry &entry : blueprint->mEntries)
    {
        if (entry.mKind == AttributeKind::Float)
        {
            const_cast<BlueprintEntry &>(entry).mWord.mBits ^= 1;
            return;
        }
    }
    FAIL() << "it has no number";
}
}

TEST_F(Records, WhoHasOtherDataIsPutOutOfAMatchAndReadsWhy)
{
    Begin(3, kUsualLine, [] { gGameSettings.mMode = GameMode::Deathmatch; });
    mParty->Wait(3);
    for (const u32 guest : {1u, 2u})
    {
        EXPECT_TRUE(See(0, guest).mIsThere) << "same data";
    }
    Get(1).Do([](GameDriver &) { gLevelProgress.mDigest[5] ^= 1; });
    Get(2).Do([](GameDriver &) { ChangeData(); });
    for (const u32 guest : {1u, 2u})
    {
        EXPECT_TRUE(
            mParty->WaitUntil([&] { return Get(guest).Ask([](GameDriver &) { return IsReading("Lobby_NDR_5"); }); }))
            << guest;
        EXPECT_EQ(Get(guest).TakeOutput(), kPutOut);
        EXPECT_TRUE(mParty->WaitUntil([&] { return !See(0, guest).mIsThere; }));
    }
    const std::string said = Host().TakeOutput();
    EXPECT_EQ(std::count(said.begin(), said.end(), '\n'), 2) << said;
}

TEST_F(Records, AllBeginAgainWhenAllWantTo)
{
    Begin(3);
    const auto wants = [&](u32 who) { Get(who).Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Core.Restart")); }); };
    const auto isAsked = [&](u32 who)
    { return mParty->WaitUntil([&] { return Get(who).Ask([](GameDriver &) { return IsReading(kRestartWish); }); }); };
    wants(1);
    EXPECT_TRUE(isAsked(0) && isAsked(2));
    Get(2).Do([](GameDriver &) { EXPECT_EQ(GetFirstMessageBox()->OnAccept(), MessageBox::Result::Keep); }); // in haste
    mParty->Wait(1.1f);
    Get(2).Do([](GameDriver &) { GetFirstMessageBox()->OnDecline(), CloseAllMessageBoxes(); });
    for (const u32 who : {0u, 1u})
    {
        const auto isRefused = [&] { return Get(who).Ask([](GameDriver &) { return IsReading(kRestartRefused); }); };
        EXPECT_TRUE(mParty->WaitUntil(isRefused)) << who; // the line may lose the first message
        Get(who).Do([](GameDriver &) { CloseAllMessageBoxes(); });
    }
    wants(1);
    mParty->Wait(0.5f);
    EXPECT_FALSE(Get(2).Ask([](GameDriver &) { return IsReading(kRestartWish); })) << "he can't ask without end";
    Get(1).Do([](GameDriver &) { CloseAllMessageBoxes(); });
    const u32 before = Host().Ask([](GameDriver &) { return GetClientObjectCount(); });
    wants(0);
    EXPECT_TRUE(isAsked(1) && isAsked(2));
    mParty->Wait(1.1f);
    Get(2).Do([](GameDriver &) { GetFirstMessageBox()->OnAccept(); });
    mParty->Wait(0.5f);
    EXPECT_EQ(Host().Ask([](GameDriver &) { return GetLevelState(); }), LevelState::Play) << "one hasn't answered";
    wants(1); // instead of an answer
    mParty->Wait(0.5f);
    const auto isPlayed = [&](u32 who)
    { return Get(who).Ask([](GameDriver &) { return GetLevelState() == LevelState::Play; }); };
    ASSERT_TRUE(mParty->WaitUntil([&] { return isPlayed(0) && isPlayed(1); }));
    mParty->Wait(1);
    for (const u32 who : {0u, 1u})
    {
        EXPECT_GT(Get(who).Ask([](GameDriver &) { return GetClientObjectCount(); }), before) << "the dead are back";
    }
    ExpectSilence();

    Get(1).Do([](GameDriver &) { LeaveCheckpoints(); }); // as if there had been no room for the level's start
    Host().Do([](GameDriver &) { RequestLevelRestart(false); });
    EXPECT_TRUE(mParty->WaitUntil([&] { return Get(1).Ask([](GameDriver &) { return IsReading("Lobby_NDR_13"); }); }));
    EXPECT_EQ(Get(1).TakeOutput(), "connection terminated/failed, reason = KOVRA_NDR_SERVER_RESET\n");
}

TEST_F(Records, PlayersWhoTryAgainAndThoseTheyAskReadThatTheHostIsGone)
{
    Begin(3);
    for (const EntityId character : mCharacters)
    {
        Host().Do([character](GameDriver &) { FindActor(character)->Kill(); });
    }
    const auto waitForGuests = [&](auto isTrue)
    { return mParty->WaitUntil([&] { return Get(1).Ask(isTrue) && Get(2).Ask(isTrue); }); };
    const auto hasResults = [](GameDriver &) { return GetLevelState() == LevelState::Results; };
    ASSERT_TRUE(waitForGuests(hasResults));
    mParty->Wait(1);
    Get(1).Do([](GameDriver &game) { game.PressKey(kKeyReturn); });
    EXPECT_TRUE(mParty->WaitUntil([&] { return Get(2).Ask([](GameDriver &) { return IsReading(kCheckpointWish); }); }));
    EXPECT_TRUE(Get(1).Ask([](GameDriver &) { return IsReading(kRestartAsked); }));
    Host().Kill();
    EXPECT_TRUE(waitForGuests([](GameDriver &) { return IsReading("Lobby_NDR_11"); }));
    EXPECT_TRUE(waitForGuests(hasResults)) << "they can go on reading them";
}

/// Slow motion affects all players, and all see the same.
void Records::ExpectShotIsShown(u32 shooter)
{
    constexpr Vector3 kStand{-20, 0, -16}; // the meadow is level for 29 metres along +z
    Host().Do([id = mCharacters[shooter], kStand](GameDriver &) { gLogicHooks.mPlaceObject(id, kStand, {}); });
    Get(shooter).Do(
        [](GameDriver &game)
        {
            EXPECT_TRUE(game.Run("Player.Controls.BulletCams 1"));
            FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(kNorth);
        });
    const EntityId enemy = AddDrudge(kStand + kNorth * 27);
    Click(shooter, 2);
    mParty->Wait(1);
    Get(shooter).Do(
        [enemy](GameDriver &)
        {
            const Vector3 chest = FindActorClient(enemy)->GetPosition() + kWorldUp * 1.25f;
            FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
                Normalised(chest - GetCurrentView().mPosition));
        });
    mParty->Frame();
    Click(shooter, 0);
    mParty->Wait(0.6f);
    struct Show
    {
        bool mIsOn;
        EntityId mShooter, mVictim;
        f32 mTimeLeft;
        Vector3 mBullet;
    };
    const auto look = [](GameDriver &)
    {
        const BulletCam &camera = *GetBulletCam();
        return Show{camera.IsActive(),
                    camera.GetShooter(),
                    camera.GetVictim(),
                    camera.GetRemainingTime(),
                    camera.GetBulletPlace()};
    };
    const Show own = Get(shooter).Ask(look), other = Get(1 - shooter).Ask(look);
    ASSERT_TRUE(own.mIsOn);
    ASSERT_TRUE(other.mIsOn);
    EXPECT_EQ(other.mShooter, mCharacters[shooter]);
    EXPECT_EQ(other.mVictim, enemy);
    EXPECT_NEAR(other.mTimeLeft, own.mTimeLeft, 0.3f);
    EXPECT_LT(Length3(other.mBullet - own.mBullet), 5); // it is fast, and the news of it takes its time
    constexpr u32 kBones = 30;
    struct Limbs
    {
        Quaternion mTurns[kBones];
    };
    const auto stand = [enemy](GameDriver &)
    {
        AnimationTree &tree = FindActorClient(enemy)->GetAnimationController()->GetTree();
        SampleTreeBones(tree);
        Limbs limbs;
        for (u32 bone = 0; bone < kBones; ++bone)
        {
            limbs.mTurns[bone] = tree.GetPose().mBones[bone].mRotation;
        }
        return limbs;
    };
    const Limbs real = Get(shooter).Ask(stand), shown = Get(1 - shooter).Ask(stand);
    f32 least = 1;
    for (u32 bone = 0; bone < kBones; ++bone)
    {
        least = std::min(least, std::fabs(DotQuaternion(real.mTurns[bone], shown.mTurns[bone])));
    }
    EXPECT_GT(least, 0.997f) << "he is hit as he stood there";
    TakePictures(shooter == 0 ? "shot_of_host" : "shot_of_guest");
    const auto isOver = [](GameDriver &) { return !IsBulletCamActive() && gFrameTimer.mTimeScale == 1; };
    if (shooter == 0)
    {
        Hold(1, kKeySpace, 0.1f);
        mParty->Wait(0.2f);
        EXPECT_FALSE(Host().Ask(isOver) || Guest().Ask(isOver)) << "it isn't his shot";
        Hold(0, kKeySpace, 0.1f);
        mParty->Wait(0.2f);
        EXPECT_TRUE(Host().Ask(isOver) && Guest().Ask(isOver)) << "he has seen enough, and all go on";
    }
    EXPECT_TRUE(mParty->WaitUntil([&] { return Host().Ask(isOver) && Guest().Ask(isOver); }));
    mParty->Wait(0.5f);
    for (const u32 viewer : {0u, 1u})
    {
        EXPECT_FALSE(Get(viewer).Ask([enemy](GameDriver &) { return FindActorClient(enemy)->IsAlive(); })) << viewer;
    }
    ExpectSilence();
}

TEST_F(Records, GoodShotsOfGuestsAreShownToTheHost)
{
    Begin(2, kSureLine);
    ExpectShotIsShown(1);

    // A shot that the host can't show. The guest can't be hurt until he has seen enough.
    const EntityId marksman = mCharacters[1];
    const auto isSafe = [marksman](GameDriver &) { return FindActor(marksman)->IsInvulnerable(); };
    EXPECT_FALSE(Host().Ask(isSafe));
    Guest().Do(
        [](GameDriver &)
        { SendReliably(*FindLocalPlayerActor(), CreateEntityMessage(MessageId::BulletCamTimeLeft, FloatPayload{8})); });
    mParty->Wait(0.5f);
    EXPECT_TRUE(Host().Ask(isSafe));
    Guest().Do([marksman](GameDriver &) { SendBulletCamEnd(marksman); });
    mParty->Wait(0.5f);
    EXPECT_FALSE(Host().Ask(isSafe));
}

TEST_F(Records, GoodShotsOfTheHostAreShownToGuests)
{
    Begin(2, kSureLine);
    ExpectShotIsShown(0);
}

TEST_F(Records, TheDeadLieInTheSamePlaceForAll)
{
    mParty = std::make_unique<Party>(3, kUsualLine);
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel, 2));
    Host().Do([](GameDriver &game) { EmptyTheFort(game); });
    mParty->Wait(1.5f);
    const EntityId dead = AddDrudge(kYard + kNorth * 6);
    Host().Do(
        [dead](GameDriver &)
        {
            DamageEvent hit = MakeDamageEvent(HashName("Bullet"), dead, 1000);
            hit.mDirection = kNorth;
            SendDamageEvent(hit);
        });
    mParty->Wait(6);
    const auto findPlace = [dead](GameDriver &)
    {
        const ActorClient *client = FindActorClient(dead);
        const Ragdoll *ragdoll = client && client->GetRagdoll() ? client->GetRagdoll()->GetRagdoll() : nullptr;
        return ragdoll ? GetRagdollRootPosition(*ragdoll) : Vector3{};
    };
    const Vector3 place = Host().Ask(findPlace);
    ASSERT_GT(Length3(place), 0);
    EXPECT_LT(Length3(Guest().Ask(findPlace) - place), 0.02f);
    ASSERT_TRUE(mParty->Join(2, Names::kFortLevel));
    mParty->Wait(1);
    EXPECT_LT(Length3(Get(2).Ask(findPlace) - place), 0.02f) << "he has come later";
    ExpectSilence();
}

namespace
{
/// Searches for games, and keeps the last answer.
struct Search final : PacketListener
{
    void HandleListenerPacket(const NetAddress &, u16, Span<const u8> packet) override
    {
        constexpr u32 kHeader = 4;
        if (packet.mCount >= kHeader + sizeof(mAnswer))
        {
            __builtin_memcpy(&mAnswer, packet.mData + kHeader, sizeof(mAnswer));
            mDescription.assign(packet.mData + kHeader + sizeof(mAnswer), packet.mData + packet.mCount);
        }
    }
    void OnPeerGone(const NetAddress &, u16) override {}

    SocketTransport mTransport;
    HostInformationMessage mAnswer{};
    std::vector<u8> mDescription;
};
}

TEST_F(Records, WhoLooksForGamesFindsTheOneThatRuns)
{
    mParty = std::make_unique<Party>(2);
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel, 1));
    const u16 port = Host().Ask([](GameDriver &) { return GetNetworkDriver()->GetLocalPort(); });
    static Search *sSearch; // of the other program
    Guest().Do(
        [port](GameDriver &)
        {
            sSearch = new Search;
            u16 own = 0;
            ASSERT_TRUE(sSearch->mTransport.Open(own));
            FindHostsMessage question = {{ControlMessage::FindHosts, kPacketProtocolVersion}};
            question.mGame = kGameIdentifier;
            NetAddress host;
            u16 unused;
            TextToAddress("127.0.0.1", AddressMode::IPv4, host, unused);
            EXPECT_TRUE(SendBareControl(sSearch->mTransport, host, port, question));
        });
    mParty->Wait(0.1f);
    Guest().Do(
        [](GameDriver &)
        {
            EXPECT_TRUE(sSearch->mTransport.Receive(*sSearch));
            EXPECT_EQ(sSearch->mAnswer.mPlayerCount, 1);
            EXPECT_EQ(sSearch->mAnswer.mPlayerCapacity, 2);
            ASSERT_EQ(sSearch->mDescription.size(), 136u);
            EXPECT_TRUE(std::strstr(reinterpret_cast<const char *>(sSearch->mDescription.data() + 4), "Fort"));
            delete sSearch;
        });
    ExpectSilence();
}
}
