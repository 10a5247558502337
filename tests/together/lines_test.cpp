// Friends who lose their connection, join late, or leave in the middle of something.

#include "core/maths/random.h"
#include "data/fort/fort_plan.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/characters/player_info.h"
#include "game/characters/player_results.h"
#include "game/moves/framework/game_move.h"
#include "tests/together/friends.h"

#include <bit>
#include <cmath>
#include <cstring>

namespace Kovra
{
namespace
{
bool IsInMenus(GameDriver &)
{
    return GetApplicationState() == ApplicationState::FrontEnd;
}

/// Sends forty messages to the host, with numbers that may be valid.
void SayAnything(RandomState random)
{
    std::vector<u32> words = {0, 1, 2, 999, 1000, 1001, 0xFFFFFFFF, 0x7FC00000, 0x7F800000, 0x3F800000, 0x43000000};
    for (const ClientObject *object : WalkClientObjects())
    {
        words.push_back(object->GetId());
    }
    const auto draw = [&](u32 count) { return (StepRandom(random) >> 8) % count; };
    for (u32 i = 0; i < 40; ++i)
    {
        constexpr u32 kEngineMessages = 217, kGameMessages = 295;
        const u32 number = draw(kEngineMessages + kGameMessages);
        const u32 id = number < kEngineMessages ? number : 0x8000 + number - kEngineMessages;
        const bool isPause = MessageId(id) == MessageId::PauseRequestOn; // which is his right
        const bool isState = id == u32(MessageId::PlayerState) || id == u32(MessageId::PackedPlayerState);
        const bool isSaid = !isPause && !isState; // whose data are others is put out
        EntityMessage *message = isSaid ? CreateEntityMessage(MessageId(id), 4 * draw(40) + draw(2)) : nullptr;
        if (!message)
        {
            continue;
        }
        for (u32 byte = 0; byte + 4 <= message->mPayloadSize; byte += 4)
        {
            const u32 word = draw(3) != 0 ? words[draw(u32(words.size()))] : StepRandom(random);
            std::memcpy(static_cast<u8 *>(message->mPayload) + byte, &word, 4);
        }
        message->mAddress = words[draw(u32(words.size()))];
        message->mSecondId = words[draw(u32(words.size()))];
        message->mReliable = draw(2) != 0;
        gMessageHooks.mSendToMachine(*message, 0);
        ReleaseEntityMessage(message);
    }
}

/// Sends messages that a guest is allowed to send, for the right players and about anything. Leaves out his own state,
/// because wrong data would get him kicked.
void SayWhatIsAllowed(RandomState random)
{
    using enum MessageId;
    constexpr MessageId kAllowed[] = {RequestMove,
                                      EndMove,
                                      MoveFinished,
                                      StartReviving,
                                      StopReviving,
                                      ItemSelection,
                                      ItemStep,
                                      AmmoState,
                                      SelectItem,
                                      LaunchProjectile,
                                      ReleaseProjectile,
                                      PlaceItem,
                                      ConsumableUsed,
                                      TakePickup,
                                      BulletCamTimeLeft,
                                      RaiseAchievementEvent,
                                      PackedDamage,
                                      PackedEntityHit,
                                      NearMiss,
                                      ItemCleared,
                                      PackedExplosion,
                                      PackedHitRecord,
                                      PackedShotTrail,
                                      BulletCamRecord,
                                      Tag,
                                      RequestRespawn,
                                      RequestTeam,
                                      SkipCutscenes,
                                      Trigger,
                                      Untrigger,
                                      SearchBegins,
                                      SearchEnds,
                                      ActionKeyPressed,
                                      LookerCountChanged,
                                      RequestState,
                                      PlayerReady,
                                      AppearanceAndLoadout,
                                      HudEventFirst,
                                      HudEventSecond,
                                      MessageId::PlayerResults,
                                      PauseRequestOff};
    const auto draw = [&](u32 count) { return (StepRandom(random) >> 8) % count; };
    const ActorClient *me = FindLocalPlayerActor();
    const u32 own[] = {me ? me->GetId() : kNoEntity, GetLocalMachineId(), ToGameSystem};
    std::vector<u32> things;
    for (const ClientObject *object : WalkClientObjects())
    {
        things.push_back(object->GetId());
    }
    if (things.empty())
    {
        return; // he is out
    }
    const auto drawWord = [&]
    {
        const f32 numbers[] = {0, 1, -1, 0.5f, 1e9f, -1e30f, INFINITY, NAN, me ? me->GetPosition()[draw(3)] : 0};
        const u32 kinds[] = {own[draw(3)],
                             things[draw(u32(things.size()))],
                             draw(8),
                             std::bit_cast<u32>(numbers[draw(u32(std::size(numbers)))]),
                             StepRandom(random)};
        return kinds[draw(u32(std::size(kinds)))];
    };
    for (u32 i = 0; i < 25; ++i)
    {
        EntityMessage *message = CreateEntityMessage(kAllowed[draw(u32(std::size(kAllowed)))], 4 * draw(60) + draw(2));
        if (!message)
        {
            continue;
        }
        for (u32 byte = 0; byte + 4 <= message->mPayloadSize; byte += 4)
        {
            const u32 word = drawWord();
            std::memcpy(static_cast<u8 *>(message->mPayload) + byte, &word, 4);
        }
        message->mAddress = draw(3) != 0 ? own[draw(3)] : things[draw(u32(things.size()))];
        message->mSecondId = own[0];
        message->mReliable = draw(2) != 0;
        gMessageHooks.mSendToMachine(*message, 0);
        ReleaseEntityMessage(message);
    }
}

u32 CountCharacters(GameDriver &)
{
    u32 count = 0;
    for (const ActorClient *character : GetActorClients())
    {
        count += character->GetPlayerId() != kNoEntity;
    }
    return count;
}
}

/// Adds a body in front of the player in the yard.
static EntityId AddBody(Program &host)
{
    return host.Ask(
        [](GameDriver &)
        {
            Actor &body = AddEnemy("Drudge", kYard + kNorth * 1.2f);
            body.SetAiPaused(true);
            body.Kill();
            return body.GetId();
        });
}

static bool IsCarried(Program &program, EntityId id)
{
    return program.Ask(
        [id](GameDriver &)
        {
            const ActorClient *body = FindActorClient(id);
            return body && body->FindBearer();
        });
}

/// The others see him stand there, and his machine is up to date as soon as he is back.
TEST_F(Together, WhoIsAwayForAMomentKeepsHisPlace)
{
    Begin(2);
    Put(1, kYard, kNorth);
    EntityId earth = 2690; // of the first grave, which stirs while he is away
    for (const f32 seconds : {5.0f, 13.0f})
    {
        Host().Do([id = earth++](GameDriver &)
                  { SendEntityMessage(*FindEntity(id), CreateEntityMessage(MessageId::Activate), id); });
        Get(1).Do([](GameDriver &) { FeedKey('S', true); });
        Host().Do([](GameDriver &) { AddEnemy("Drudge", kYard + kNorth * 12).SetAiPaused(true); });
        CutLine(*mParty, seconds);
        Get(1).Do([](GameDriver &) { FeedKey('S', false); });
        mParty->Wait(1);
        ExpectSameSight(1, "back again");
        ExpectSameWorld("back again");
        Put(1, kYard, kNorth);
    }
    ExpectSilence();
}

/// He was about to search a body, which is then free for the others.
TEST_F(Together, WhoIsAwayForLongIsOut)
{
    Begin(2);
    Put(1, kYard, kNorth);
    const EntityId body = AddBody(Host());
    mParty->Wait(2);
    Hold(1, 'E', 0.3f);
    CutLine(*mParty, 25);
    EXPECT_TRUE(mParty->WaitUntil([&] { return Guest().Ask(IsInMenus); }, 0.1f));
    EXPECT_EQ(Guest().TakeOutput(), "connection terminated/failed, reason = KOVRA_NDR_TIMEOUT\n");
    EXPECT_EQ(Host().Ask(CountCharacters), 1u);
    EXPECT_FALSE(Host().Ask([body](GameDriver &) { return FindActorClient(body)->mIsSearched; }));
    ExpectSilence();
}

/// Otherwise, he would keep others out of the game.
TEST_F(Together, WhoJoinsAndNeverFinishesLoadingIsOut)
{
    mParty = std::make_unique<Party>(2);
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel, 1));
    Guest().Do(
        [](GameDriver &)
        {
            static const auto sSend = gMessageHooks.mSendToHost;
            gMessageHooks.mSendToHost = [](const EntityMessage &message)
            {
                if (message.mId != MessageId::PlayerReady)
                {
                    sSend(message);
                }
            };
        });
    mParty->EnterLevel(1, Names::kFortLevel);
    const auto countMachines = [this] { return Host().Ask([](GameDriver &) { return GetMachineSlots().mCount; }); };
    EXPECT_TRUE(mParty->WaitUntil([&] { return countMachines() == 2; }));
    for (u32 i = 0; i < 30 && countMachines() == 2; ++i)
    {
        mParty->Frame(10);
    }
    EXPECT_EQ(countMachines(), 1u);
}

/// When he joins, one player is using a gun, and the other carries a body.
TEST_F(Together, AThirdComesLateAndLeavesEarly)
{
    mParty = std::make_unique<Party>(3, kUsualLine);
    ASSERT_TRUE(mParty->Begin(Names::kFortLevel, 2));
    Host().Do([](GameDriver &game) { EmptyTheFort(game); });
    mParty->Wait(2);
    for (const u32 who : {0u, 1u})
    {
        mCharacters.push_back(Get(who).Ask([](GameDriver &) { return FindLocalCharacter(); }));
    }
    Put(0, kFortGunner + Vector3{0, 0, 0.8f}, kSouth);
    Put(1, kYard, kNorth);
    const EntityId body = AddBody(Host());
    mParty->Wait(2);
    Hold(0, 'E', 0.1f);
    Hold(1, 'E', 0.3f);
    mParty->Wait(3);
    Hold(1, 'E', 0.3f);
    mParty->Wait(2.5f);
    EXPECT_TRUE(IsCarried(Host(), body));
    ASSERT_TRUE(mParty->Join(2, Names::kFortLevel));
    EXPECT_LT(mParty->GetJoiningTime(), 2 + 0.4f); // 2 s, and more when his first words were lost
    const auto isAtGun = [gunner = mCharacters[0]](GameDriver &)
    {
        const ActorClient *client = FindActorClient(gunner);
        return client && client->mTurret != kNoEntity && !client->IsInMove();
    };
    for (u32 i = 0; i < 40; ++i)
    {
        EXPECT_TRUE(Get(2).Ask(isAtGun)) << "he has been there for long";
        mParty->Wait(0.1f);
    }
    EXPECT_TRUE(IsCarried(Get(2), body));
    ExpectSameWorld("all three are there");
    EXPECT_EQ(Guest().Ask(CountCharacters), 3u);
    Get(2).Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Core.Quit")); });
    mParty->Wait(1);
    EXPECT_EQ(Host().Ask(CountCharacters), 2u);
    EXPECT_EQ(Guest().Ask(CountCharacters), 2u);
    EXPECT_EQ(Host().TakeOutput(), "");
    EXPECT_EQ(Guest().TakeOutput(), "");
}

/// A guest sends random messages to everything that exists. Started by hand, best with sanitizers: SEED and FRAMES
/// choose how.
TEST_F(Together, DISABLED_MadeUpMessagesDoNoHarm)
{
    const auto choose = [](const char *name, u32 otherwise)
    {
        const char *value = std::getenv(name);
        return value ? u32(std::atoi(value)) : otherwise;
    };
    Begin(2, {});
    Put(0, kYard, kNorth);
    Host().Do([](GameDriver &) { AddEnemy("Drudge", kYard + kNorth * 8).SetAiPaused(true); });
    mParty->Wait(1);
    const auto describe = [](GameDriver &)
    {
        struct World
        {
            u32 mObjects;
            f32 mHealth;
            Vector3 mPlace;
        };
        const ActorClient &me = *FindLocalPlayerActor();
        return World{GetClientObjectCount(), me.GetHealth(), me.GetPosition()};
    };
    const auto before = Host().Ask(describe);
    const u32 seed = choose("SEED", 1);
    for (u32 frame = choose("FRAMES", 600); frame > 0; --frame)
    {
        Guest().Do([seed, frame](GameDriver &) { SayAnything({seed, frame}); });
        mParty->Frame();
    }
    mParty->Wait(2);
    const auto after = Host().Ask(describe);
    EXPECT_EQ(after.mObjects, before.mObjects);
    EXPECT_EQ(after.mHealth, before.mHealth);
    EXPECT_LT(Length3(after.mPlace - before.mPlace), 0.1f);
    EXPECT_TRUE(Host().Ask([](GameDriver &) { return GetLevelState() == LevelState::Play && !IsGamePaused(); }));
    std::printf("%s", Host().TakeOutput().c_str());
    Guest().TakeOutput();
}

/// The same with messages that guests are allowed to send. He may do harm with them, like any guest, but the game must
/// go on.
TEST_F(Together, DISABLED_SenselessDeedsDoNoHarm)
{
    const char *seed = std::getenv("SEED"), *frames = std::getenv("FRAMES");
    Begin(2, {});
    Put(0, kYard, kNorth);
    Host().Do([](GameDriver &) { AddEnemy("Drudge", kYard + kNorth * 8).SetAiPaused(true); });
    for (u32 frame = frames ? u32(std::atoi(frames)) : 900; frame > 0; --frame)
    {
        Guest().Do([random = RandomState{seed ? u32(std::atoi(seed)) : 1, frame}](GameDriver &)
                   { SayWhatIsAllowed(random); });
        mParty->Frame();
    }
    mParty->Wait(2);
    EXPECT_EQ(Host().Ask([](GameDriver &) { return GetLevelState(); }), LevelState::Play);
    EXPECT_TRUE(Host().Ask(
        [](GameDriver &)
        {
            bool areSomewhere = true;
            for (const ActorClient *character : GetActorClients())
            {
                areSomewhere = areSomewhere && Length3(character->GetPosition()) < 1000;
            }
            return areSomewhere;
        }));
    std::printf("%s\n%s\n", Host().TakeOutput().c_str(), Guest().TakeOutput().c_str());
}

/// He carries a body, which falls.
TEST_F(Together, WhoQuitsInTheMiddleOfAMoveLeavesTheOtherFree)
{
    Begin(2);
    Put(1, kYard, kNorth);
    const EntityId drudge = AddBody(Host());
    mParty->Wait(2);
    Hold(1, 'E', 0.3f);
    mParty->Wait(3);
    Hold(1, 'E', 0.3f);
    mParty->Wait(0.7f);
    EXPECT_EQ(See(0, 1).mMove, i32(MoveKind::GrabBody));
    Guest().Do([](GameDriver &game) { EXPECT_TRUE(game.Run("Core.Quit")); });
    mParty->Wait(1.5f);
    EXPECT_FALSE(See(0, 1).mIsThere);
    EXPECT_TRUE(Host().Ask(
        [drudge](GameDriver &)
        {
            const ActorClient *body = FindActorClient(drudge);
            return body && !body->FindBearer() && body->IsRagdoll() && body->mCarrier == kNoEntity;
        }));
    EXPECT_EQ(Host().TakeOutput(), "");
}
}
