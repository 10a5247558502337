// Friends on the road to the fort.

#include "audio/sounds/sound_events.h"
#include "data/column/column_mission.h"
#include "data/column/convoy.h"
#include "data/column/valley.h"
#include "entity/messages/event_links.h"
#include "flow/level_states.h"
#include "frontend/screens/result_pages.h"
#include "game/characters/character_ragdoll.h"
#include "game/objects/turret.h"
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

/// A player who joins while the lorries drive doesn't have to run after them: he is where they will stop, and not in
/// their way. They wait for him once more when only his friend has got on. The mission is lost when all players are
/// dead.
TEST_F(Together, WhoComesLateBeginsBesideTheLorries)
{
    mParty = std::make_unique<Party>(2, kUsualLine);
    ASSERT_TRUE(mParty->Begin(kColumn, 1));
    ASSERT_TRUE(mParty->WaitUntil(
        [this] { return Host().Ask([](GameDriver &) { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }); }));
    Host().Do([](GameDriver &) { BringLorries(ConvoyBay::Ford, 80); });
    ASSERT_TRUE(mParty->Join(1, kColumn));
    const auto isOnTheRoad = [](GameDriver &) { return FindVehicle(kFirstConvoyLorryId)->mSpeed > 1; };
    ASSERT_TRUE(Host().Ask(isOnTheRoad));
    const auto haveStopped = [](GameDriver &)
    { return FindVehicle(kFirstConvoyLorryId + 1)->GetPosition().z > FindConvoyPlace(ConvoyBay::Ford, 1).z - 1; };
    f32 time = 0;
    for (; time < 30 && !Host().Ask(haveStopped); time += Party::kFrameTime)
    {
        mParty->Frame();
    }
    EXPECT_LT(time, 16) << "they waited for him";
    mParty->Wait(1);
    EXPECT_LT(Length3(Guest().Ask(GetMyPlace) - FindConvoyPlace(ConvoyBay::Ford, 1)), 6);
    EXPECT_EQ(Guest().Ask([](GameDriver &) { return (*GetTurretClients().begin())->GetAttachParent(); }),
              kFirstConvoyLorryId);

    const EntityId guest = Guest().Ask([](GameDriver &) { return FindLocalCharacter(); });
    Host().Do(
        [guest](GameDriver &)
        {
            const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId);
            FindActor(guest)->SetHealth(1e6f);
            FindActor(FindLocalCharacter())->SetHealth(1e6f);
            gLogicHooks.mPlaceObject(guest, FindPlaceByRoad(240), {});
            gLogicHooks.mPlaceObject(FindLocalCharacter(), OnBed(lorry), lorry.GetOrientation());
            SendEntityMessage(*GetObjectives().FindClassInstance(RaiseBarObjective),
                              CreateEntityMessage(MessageId::CompleteObjective));
        });
    const auto haveLeft = [](GameDriver &)
    { return IsTask(FirstBoardObjective + u32(ConvoyBay::Ford), ObjectiveState::Completed); };
    mParty->Wait(9);
    EXPECT_FALSE(Host().Ask(haveLeft));
    Host().Do([guest](GameDriver &)
              { gLogicHooks.mPlaceObject(guest, BesideLorry(ConvoyBay::Ford, 2) + kWorldUp * 0.1f, {}); });
    mParty->Wait(1);
    EXPECT_TRUE(Host().Ask(haveLeft));

    // A player who blocks the lorries is told. If he doesn't move, he is set aside.
    Host().Do(
        [guest](GameDriver &)
        {
            const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId);
            gLogicHooks.mPlaceObject(guest, lorry.GetPosition() + lorry.GetOrientation().GetForward() * 5, {});
        });
    const auto hasHeardHorn = [](GameDriver &) { return FindSoundEvent(HashName("Vehicle.Horn"))->mWasPlayed; };
    EXPECT_TRUE(mParty->WaitUntil([&] { return Guest().Ask(hasHeardHorn); }));
    EXPECT_TRUE(mParty->WaitUntil(
        [this] { return Host().Ask([](GameDriver &) { return FindVehicle(kFirstConvoyLorryId)->mSpeed > 3; }); }));

    for (u32 player = 0; player < 2; ++player)
    {
        const EntityId character = Get(player).Ask([](GameDriver &) { return FindLocalCharacter(); });
        Host().Do([character](GameDriver &) { FindActor(character)->Kill(); });
    }
    EXPECT_TRUE(mParty->WaitUntil([this] { return Guest().Ask([](GameDriver &) { return IsShowingResults(); }); }));
}

/// On his machine the lorry stands still meanwhile, and continues from where it is now.
TEST_F(Together, WhoRidesALorryStaysOnItWhenHisLineIsCut)
{
    mParty = std::make_unique<Party>(2, kUsualLine);
    ASSERT_TRUE(mParty->Begin(kColumn));
    const auto isFast = [](GameDriver &) { return FindVehicle(kFirstConvoyLorryId)->mSpeed > 7; };
    ASSERT_TRUE(mParty->WaitUntil(
        [this] { return Host().Ask([](GameDriver &) { return FindVehicle(kFirstConvoyLorryId)->mSpeed > 1; }); }));
    const EntityId guest = Guest().Ask([](GameDriver &) { return FindLocalCharacter(); });
    Host().Do(
        [guest](GameDriver &)
        {
            const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId);
            for (const EntityId character : {guest, FindLocalCharacter()})
            {
                FindActor(character)->SetHealth(1e6f);
                gLogicHooks.mPlaceObject(character, OnBed(lorry), lorry.GetOrientation());
            }
        });
    const auto isOnIt = [](GameDriver &)
    {
        const Vector3 way =
            FindLocalPlayerActor()->GetPosition() - FindPlacedObject(kFirstConvoyLorryId)->GetPosition();
        return Length3(way) < 4 && way.y < -0.7f;
    };
    for (const f32 seconds : {1.0f, 1.5f, 3.0f})
    {
        ASSERT_TRUE(mParty->WaitUntil([&] { return Host().Ask(isFast); }));
        ASSERT_TRUE(Guest().Ask(isOnIt)) << "before a break of " << seconds << " s";
        CutLine(*mParty, seconds);
        mParty->Wait(1);
        EXPECT_TRUE(Guest().Ask(isOnIt)) << "after a break of " << seconds << " s";
    }
}

/// Returns where a character stands or lies on a lorry.
static Vector3 GetPlaceOn(u32 lorry, EntityId id)
{
    // That of its body: between two frames, the lorry itself is already where a guest will see it next.
    const BodyPlace bed = FindPhysicalObjectClient(kFirstConvoyLorryId + lorry)->GetPhysicsComponent()->GetDrawnPlace();
    const ActorClient *character = FindActorClient(id);
    const Vector3 place = !character               ? Vector3()
                          : character->IsRagdoll() ? GetRagdollRootPosition(*character->GetRagdoll()->GetRagdoll())
                                                   : character->GetPosition();
    return ToLocal(bed.mOrientation, place - bed.mPosition);
}

/// An enemy has died on the second lorry before it leaves. On the way a guest takes the first one's gun, and leaves it
/// again.
TEST_F(Together, RidersOfALorryAreOnItForAll)
{
    mParty = std::make_unique<Party>(2, kUsualLine);
    ASSERT_TRUE(mParty->Begin(kColumn));
    const EntityId dead = Host().Ask(
        [](GameDriver &)
        {
            Actor &enemy = AddEnemy("Rifleman.Pass", OnBed(*FindVehicle(kFirstConvoyLorryId + 1)));
            enemy.SetDamageable(true);
            return enemy.GetId();
        });
    mParty->Wait(0.2f);
    Host().Do([dead](GameDriver &) { FindActor(dead)->Kill(); });
    mParty->Wait(4);
    const EntityId guest = Guest().Ask([](GameDriver &) { return FindLocalCharacter(); });
    Host().Do(
        [guest](GameDriver &)
        {
            const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId);
            const Matrix3 ahead = lorry.GetOrientation();
            const Vector3 gunner = lorry.GetPosition() - ahead.GetForward() * 2.1f + kWorldUp * 1.2f;
            const Vector3 besideHim = gunner + ahead.GetForward() * 1.1f + ahead.GetRight() * 0.6f;
            for (const EntityId character : {guest, FindLocalCharacter()})
            {
                FindActor(character)->SetHealth(1e6f);
                gLogicHooks.mPlaceObject(character, character == guest ? gunner : besideHim, ahead);
            }
        });
    ASSERT_TRUE(mParty->WaitUntil(
        [this] { return Host().Ask([](GameDriver &) { return FindVehicle(kFirstConvoyLorryId + 1)->mSpeed > 7; }); }));
    const auto getDead = [dead](GameDriver &) { return GetPlaceOn(1, dead); };
    const Vector3 lies = Host().Ask(getDead);
    EXPECT_LT(lies.y, -0.7f) << "on the bed";
    EXPECT_LT(Length3(Guest().Ask(getDead) - lies), 1);

    Guest().Do(
        [](GameDriver &)
        {
            const Vector3 ahead = FindPlacedObject(kFirstConvoyLorryId)->GetOrientation().GetForward();
            FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(ahead);
        });
    mParty->Wait(0.7f);
    const auto getGuest = [guest](GameDriver &) { return GetPlaceOn(0, guest); };
    const auto isAtGun = [guest](GameDriver &) { return FindActorClient(guest)->mTurret != kNoEntity; };
    for (const bool takesIt : {true, false})
    {
        Hold(1, 'E', 0.05f);
        Vector3 place = Guest().Ask(getGuest);
        f32 leap = 0;
        for (f32 time = 0; time < 1.5f; time += Party::kFrameTime)
        {
            mParty->Frame();
            const Vector3 before = std::exchange(place, Guest().Ask(getGuest));
            leap = std::max(leap, Length3(place - before));
        }
        EXPECT_LT(leap, 0.2f);
        EXPECT_LT(Length3(Host().Ask(getGuest) - place), 0.15f) << "the host sees him elsewhere";
        EXPECT_EQ(Guest().Ask(isAtGun), takesIt);
        EXPECT_EQ(Host().Ask(isAtGun), takesIt);
        // Aiming aside, he stands where a bench is.
        Guest().Do(
            [](GameDriver &)
            {
                const Matrix3 bed = FindPlacedObject(kFirstConvoyLorryId)->GetOrientation();
                FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(
                    Normalised(bed.GetForward() + bed.GetRight()));
            });
        mParty->Wait(0.7f);
        place = Host().Ask(getGuest);
        leap = 0;
        for (u32 frame = 0; frame < 12; ++frame)
        {
            mParty->Frame();
            const Vector3 before = std::exchange(place, Host().Ask(getGuest));
            leap = std::max(leap, Length3(place - before));
        }
        EXPECT_LT(leap, 0.06f) << "the host sees him shake";
    }
}

namespace
{
/// The host. He completes the objectives, and revives his friends.
class ColumnLeader final : public ColumnFighter
{
public:
    using ColumnFighter::ColumnFighter;

private:
    void Plan() override
    {
        constexpr f32 kItSees = 32; // metres: whoever kneels there is shot, too
        const Vehicle &tank = *FindVehicle(kOldTankId);
        const bool isTankNear = !tank.IsDestroyed() && Length3(tank.GetPosition() - GetPlace()) < kItSees;
        if (isTankNear || !HelpFriend())
        {
            ColumnFighter::Plan();
        }
    }
};

struct Journey
{
    Vector3 mPlace;
    f32 mHealth = 0;
    u32 mDone = 0; // objectives, as bits
    u32 mLorries = 0;
    f32 mTankHealth = 0, mTankNorth = 0; // as the host has it
    bool mIsDown = false, mIsOver = false;
};

Journey GetJourney(GameDriver &)
{
    Journey journey;
    for (const ObjectiveClient *objective : GetObjectiveClients())
    {
        const u32 number = objective->GetId() - EscortObjective;
        const bool isDone = objective->GetContent().mState == ObjectiveState::Completed;
        journey.mDone |= isDone && number < 32 ? 1u << number : 0;
    }
    for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
    {
        const PlacedClientObject *vehicle = FindPlacedObject(kFirstConvoyLorryId + lorry);
        journey.mLorries += vehicle && !static_cast<const VehicleClient *>(vehicle)->IsDestroyed();
    }
    if (const Vehicle *tank = FindVehicle(kOldTankId))
    {
        journey.mTankHealth = tank->GetHealth();
        journey.mTankNorth = tank->GetPosition().z;
    }
    if (const ActorClient *me = FindLocalPlayerActor())
    {
        journey.mPlace = me->GetPosition();
        journey.mHealth = me->GetHealth();
        journey.mIsDown = me->GetPosture() == Posture::Down;
    }
    journey.mIsOver = GetLevelState() != LevelState::Play;
    return journey;
}

/// Puts friends onto the last lorry that is left while they drive, because players in front of one stop them all. No
/// way of the navigation leads down from it, so they are set down where it stops.
void TakeFriendsAlong(bool areRiding)
{
    u32 last = kConvoyLorries - 1;
    while (last > 0 && FindVehicle(kFirstConvoyLorryId + last)->IsDestroyed())
    {
        --last;
    }
    const Vehicle &lorry = *FindVehicle(kFirstConvoyLorryId + last);
    const Vector3 stop = lorry.GetPosition();
    const Vector3 bed = OnBed(lorry);
    const Vector3 beside = FindPlaceByRoad(stop.z, stop.x > FindRoadMiddle(stop.z) ? 2.4f : -2.4f);
    for (const Actor *actor : GetActors())
    {
        const bool isFriend = actor->mPlayer != kNoEntity && actor->GetId() != FindLocalCharacter();
        const bool isOnIt = Length3(actor->GetPosition() - bed) < 3 && stop.y - actor->GetPosition().y > 0.8f;
        if (isFriend && isOnIt != areRiding)
        {
            gLogicHooks.mPlaceObject(actor->GetId(), areRiding ? bed : beside, lorry.GetOrientation());
        }
    }
}

/// Getting off stops the lorry.
bool IsOnMovingLorry()
{
    const ActorClient *me = FindLocalPlayerActor();
    for (u32 lorry = 0; me && lorry < kConvoyLorries; ++lorry)
    {
        const auto *vehicle = static_cast<const VehicleClient *>(FindPlacedObject(kFirstConvoyLorryId + lorry));
        if (vehicle && vehicle->GetSpeed() > 0.2f && Length3(vehicle->GetPosition() - me->GetPosition()) < 4)
        {
            return true;
        }
    }
    return false;
}

void LeadColumn(GameDriver &game, u32 seed)
{
    static ColumnLeader *sLeader = nullptr;
    static bool sWasAlive = true;
    if (!sLeader)
    {
        sLeader = new ColumnLeader(game, {.mSeed = seed});
        sLeader->mIsTalkative = std::getenv("TELLS");
    }
    const ActorClient *me = FindLocalPlayerActor();
    const bool isAlive = me && me->IsAlive() && me->GetCharacterCamera();
    if (isAlive != std::exchange(sWasAlive, isAlive))
    {
        sLeader->BeginAgain();
    }
    if (!isAlive || !sLeader->Step())
    {
        game.Frame(Fighter::kFrame);
    }
    else
    {
        // The last lorry arrives later than his own.
        TakeFriendsAlong(sLeader->IsRiding() || FindVehicle(kFirstConvoyLorryId + kConvoyLorries - 1)->mSpeed > 1);
    }
}

/// Completes everything before the quarry.
void SkipToQuarry(GameDriver &)
{
    for (const EntityId done : {EntityId(RaiseBarObjective),
                                EntityId(FindFuelObjective),
                                EntityId(CarryFuelObjective),
                                FirstBoardObjective + EntityId(ConvoyBay::Ford),
                                FirstBoardObjective + EntityId(ConvoyBay::Sawmill)})
    {
        GetObjectives().FindClassInstance(done)->mContent.mState = ObjectiveState::Completed;
    }
    BringLorries(ConvoyBay::Quarry, 20);
}

u32 GetNumber(const char *name, u32 otherwise)
{
    const char *value = std::getenv(name);
    return value ? u32(std::atoi(value)) : otherwise;
}
}

/// Started by hand. All players have died at the quarry, and restart beside the lorries.
TEST_F(Together, DISABLED_FriendsTryAgainBesideTheLorries)
{
    constexpr u32 kPlayers = 3;
    mParty = std::make_unique<Party>(kPlayers, kUsualLine);
    ASSERT_TRUE(mParty->Begin(kColumn));
    ASSERT_TRUE(mParty->WaitUntil(
        [this] { return Host().Ask([](GameDriver &) { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }); }));
    Host().Do(SkipToQuarry);
    const auto forEach = [this](void (*deed)(EntityId character))
    {
        for (u32 i = 0; i < kPlayers; ++i)
        {
            const EntityId character = Get(i).Ask([](GameDriver &) { return FindLocalCharacter(); });
            Host().Do([=](GameDriver &) { deed(character); });
        }
    };
    forEach([](EntityId character)
            { gLogicHooks.mPlaceObject(character, BesideLorry(ConvoyBay::Quarry, 1) + kWorldUp * 0.1f, {}); });
    ASSERT_TRUE(mParty->WaitUntil(
        [this]
        { return Host().Ask([](GameDriver &) { return IsTask(HoldQuarryObjective, ObjectiveState::Ready); }); }));
    mParty->Wait(5);
    forEach([](EntityId character) { FindActor(character)->Kill(); });
    const auto areIn = [this](LevelState state)
    {
        bool are = true;
        for (u32 i = 0; i < kPlayers; ++i)
        {
            are &= Get(i).Ask([state](GameDriver &) { return GetLevelState() == state; });
        }
        return are;
    };
    ASSERT_TRUE(mParty->WaitUntil([&] { return areIn(LevelState::Results); }));
    Host().Do([](GameDriver &) { RequestLevelRestart(true); });
    ASSERT_TRUE(mParty->WaitUntil([&] { return areIn(LevelState::Play); }));
    mParty->Wait(10);
    ExpectSameWorld("at the quarry");
    for (u32 i = 0; i < kPlayers; ++i)
    {
        EXPECT_LT(Length3(Get(i).Ask(GetMyPlace) - FindConvoyPlace(ConvoyBay::Quarry, 1)), 15) << i;
    }
    ExpectSilence();
}

/// Started by hand: PLAYERS, SEED, DIFFICULTY; FROM=quarry begins there. One player completes the objectives, and his
/// friends follow and fight, from the first lorry to the fort.
TEST_F(Together, DISABLED_Column)
{
    const u32 seed = GetNumber("SEED", 1), players = GetNumber("PLAYERS", 2);
    mParty = std::make_unique<Party>(
        players, kUsualLine, GameOptions{.mWidth = 160, .mHeight = 90, .mDrawsWorld = false, .mSeed = seed});
    mParty->SetRules(
        []
        {
            const char *difficulty = std::getenv("DIFFICULTY");
            SetDifficultyPreset(gGameSettings.mOptions, HashName(difficulty ? difficulty : "medium"));
        });
    ASSERT_TRUE(mParty->Begin(kColumn));
    for (u32 i = 0; i < players; ++i)
    {
        Get(i).Do([](GameDriver &game) { game.Run("Render.Enable.Instances 0"); }); // nobody sees the woods
    }
    if (std::getenv("FROM"))
    {
        ASSERT_TRUE(mParty->WaitUntil(
            [this]
            { return Host().Ask([](GameDriver &) { return FindVehicle(kFirstConvoyLorryId + 2)->mSpeed > 1; }); }));
        Host().Do(SkipToQuarry);
    }
    f32 reported = 0;
    for (f32 time = 0; time < f32(GetNumber("LIMIT", 1800)); time += Fighter::kFrame)
    {
        Host().Do([seed](GameDriver &game) { LeadColumn(game, seed); });
        for (u32 i = 1; i < players; ++i)
        {
            Get(i).Do(
                [seed, i](GameDriver &game)
                {
                    GetRival().mSeed = seed + i - 1;
                    GetRival().mStays = IsOnMovingLorry();
                    GetRival().Step(Fighter::kFrame);
                    game.Frame(Fighter::kFrame);
                });
        }
        ASSERT_EQ(FindWhoIsGone(), "") << "after " << time << " s";
        WatchDifferences(time);
        if (time < reported + 10)
        {
            continue;
        }
        reported = time;
        std::printf("%5.0f s", time);
        bool isOver = true;
        for (u32 i = 0; i < players; ++i)
        {
            const Journey journey = Get(i).Ask(GetJourney);
            isOver &= journey.mIsOver;
            std::printf("; done %X, lorries %u, (%.0f %.0f) %.0f%s",
                        journey.mDone,
                        journey.mLorries,
                        journey.mPlace.x,
                        journey.mPlace.z,
                        journey.mHealth,
                        journey.mIsDown ? " lies there" : "");
            if (i == 0)
            {
                std::printf(", tank (%.0f) %.0f", journey.mTankNorth, journey.mTankHealth);
            }
        }
        std::printf("\n");
        std::fflush(stdout);
        if (isOver)
        {
            break;
        }
    }
    mParty->Wait(3);
    for (u32 i = 0; i < players; ++i)
    {
        EXPECT_TRUE(Get(i).Ask([](GameDriver &) { return IsShowingResults(); })) << i;
        EXPECT_TRUE(Get(i).Ask(GetJourney).mDone & 1) << "they have lost, says " << i;
    }
    TakePictures("column_end");
    ExpectSilence();
}
}
