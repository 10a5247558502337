// Friends on the road to the fort.

#include "data/column/column_mission.h"
#include "data/column/convoy.h"
#include "data/column/valley.h"
#include "entity/messages/event_links.h"
#include "frontend/screens/result_pages.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "play/game_settings.h"
#include "tests/program/column_fighter.h"
#include "tests/together/friends.h"
#include "tests/together/rival.h"

namespace Kovra
{
static constexpr char kColumn[] = "Column/Column_LVL02";

static Vector3 GetMyPlace(GameDriver &)
{
    const ActorClient *me = FindLocalPlayerActor();
    return me ? me->GetPosition() : Vector3();
}

/// They drive there from a few metres before.
static void BringLorries(GameDriver &)
{
    for (u32 number = 0; number < kConvoyLorries; ++number)
    {
        const Vector3 place = FindConvoyPlace(ConvoyBay::Ford, number);
        FindVehicle(kFirstConvoyLorryId + number)
            ->Teleport(FindPlaceByRoad(place.z - 20, place.x - FindRoadMiddle(place.z)) + kWorldUp * 0.1f,
                       QuaternionFromMatrix3(MatrixFromDirection(GetRoadHeading(place.z - 20))));
    }
    EventLinkSet leave;
    AddDeparture(leave, ConvoyBay::Ford);
    FireLinkSet(leave, kNoEntity);
}

/// He doesn't have to walk after them from where they set out. It is over when all lie there.
TEST_F(Together, WhoComesLateBeginsBesideTheLorries)
{
    mParty = std::make_unique<Party>(2, kUsualLine);
    ASSERT_TRUE(mParty->Begin(kColumn, 1));
    ASSERT_TRUE(mParty->WaitUntil(
        [this] { return Host().Ask([](GameDriver &) { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }); }));
    Host().Do(BringLorries);
    const auto isBarShut = [](GameDriver &) { return IsTask(RaiseBarObjective, ObjectiveState::Ready); };
    ASSERT_TRUE(mParty->WaitUntil([&] { return Host().Ask(isBarShut); }));
    ASSERT_TRUE(mParty->Join(1, kColumn));
    mParty->Wait(1);
    EXPECT_LT(Length3(Guest().Ask(GetMyPlace) - FindConvoyPlace(ConvoyBay::Ford, 1)), 6);
    for (u32 player = 0; player < 2; ++player)
    {
        const EntityId character = Get(player).Ask([](GameDriver &) { return FindLocalCharacter(); });
        Host().Do([character](GameDriver &) { FindActor(character)->Kill(); });
    }
    EXPECT_TRUE(mParty->WaitUntil([this] { return Guest().Ask([](GameDriver &) { return IsShowingResults(); }); }));
}

/// By hand: SEED. One does what there is to do, his friend goes along and fights, from the first lorry to the fort.
TEST_F(Together, DISABLED_Column)
{
    const char *chosenSeed = std::getenv("SEED");
    const u32 seed = chosenSeed ? u32(std::atoi(chosenSeed)) : 1;
    mParty = std::make_unique<Party>(2, kUsualLine, GameOptions{.mDrawsWorld = false, .mSeed = seed});
    mParty->SetRules([] { SetDifficultyPreset(gGameSettings.mOptions, HashName("medium")); });
    ASSERT_TRUE(mParty->Begin(kColumn));
    struct Progress
    {
        Vector3 mPlace;
        f32 mHealth = 0;
        u32 mDone = 0, mLorries = 0;
        bool mIsOver = false;
    };
    const auto look = [](GameDriver &)
    {
        Progress progress;
        for (const ObjectiveClient *objective : GetObjectiveClients())
        {
            const u32 number = objective->GetId() - EscortObjective;
            progress.mDone |=
                objective->GetContent().mState == ObjectiveState::Completed && number < 32 ? 1u << number : 0;
        }
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            const PlacedClientObject *vehicle = FindPlacedObject(kFirstConvoyLorryId + lorry);
            progress.mLorries += vehicle && !static_cast<const VehicleClient *>(vehicle)->IsDestroyed();
        }
        if (const ActorClient *me = FindLocalPlayerActor())
        {
            progress.mPlace = me->GetPosition();
            progress.mHealth = me->GetHealth();
        }
        progress.mIsOver = GetLevelState() != LevelState::Play;
        return progress;
    };
    const char *limit = std::getenv("LIMIT");
    f32 reported = 0;
    for (f32 time = 0; time < (limit ? f32(std::atof(limit)) : 1500); time += Fighter::kFrame)
    {
        Host().Do(
            [seed](GameDriver &game)
            {
                static ColumnFighter *sFighter = nullptr;
                sFighter = sFighter ? sFighter : new ColumnFighter(game, {.mSeed = seed});
                sFighter->mIsTalkative = false;
                const ActorClient *me = FindLocalPlayerActor();
                if (!me || !me->IsAlive() || !me->GetCharacterCamera() || !sFighter->Step())
                {
                    sFighter->BeginAgain();
                    game.Frame(Fighter::kFrame);
                }
            });
        Guest().Do(
            [seed](GameDriver &game)
            {
                GetRival().mSeed = seed;
                GetRival().Step(Fighter::kFrame);
                game.Frame(Fighter::kFrame);
            });
        if (time < reported + 10)
        {
            continue;
        }
        reported = time;
        const Progress host = Host().Ask(look), guest = Guest().Ask(look);
        std::printf("%5.0f s done %X %X, lorries %u %u; host (%.0f %.0f) %.0f; guest (%.0f %.0f) %.0f\n",
                    time,
                    host.mDone,
                    guest.mDone,
                    host.mLorries,
                    guest.mLorries,
                    host.mPlace.x,
                    host.mPlace.z,
                    host.mHealth,
                    guest.mPlace.x,
                    guest.mPlace.z,
                    guest.mHealth);
        std::fflush(stdout);
        if (host.mIsOver && guest.mIsOver)
        {
            break;
        }
    }
    TakePictures("column_end");
    ExpectSilence();
}
}
