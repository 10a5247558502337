// Two players hold the lamp. The whole attack takes minutes and is started by hand.

#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/objectives/objective.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/weapons/bullet_path.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"
#include "tests/program/step_meter.h"
#include "tests/together/friends.h"

#include <map>

namespace Kovra
{
namespace
{
constexpr f32 kFrame = 1.0f / 30;

/// Shoots every visible enemy, the nearest first, as fast as his weapon can. Stays where he is.
void FightOn(GameDriver &game)
{
    static EntityId sTarget = kNoEntity;
    static u32 sFrame = 0;
    ActorClient *soldier = FindLocalPlayerActor();
    ++sFrame;
    if (!soldier || !soldier->IsAlive())
    {
        FeedMouseButton(0, false);
        game.Frame(kFrame);
        return;
    }
    const Vector3 eye = GetCurrentView().mPosition;
    if (sFrame % 8 == 0)
    {
        f32 nearest = 70;
        sTarget = kNoEntity;
        for (const ActorClient *enemy : GetActorClients())
        {
            const Vector3 chest = enemy->GetPosition() + kWorldUp * 1.2f, way = chest - eye;
            RayHit wall;
            if (enemy->GetPlayerId() == kNoEntity && enemy->IsAlive() && Length3(way) < nearest &&
                !RayTestStaticWorld({.mStart = eye, .mDirection = Normalised(way), .mLength = Length3(way)}, wall))
            {
                nearest = Length3(way);
                sTarget = enemy->GetId();
            }
        }
    }
    const ActorClient *enemy = FindActorClient(sTarget);
    if (enemy && enemy->IsAlive())
    {
        soldier->GetCharacterCamera()->SetCameraLookDirection(Normalised(enemy->GetPosition() + kWorldUp * 1.2f - eye));
    }
    FeedMouseButton(0, enemy && sFrame % 8 > 3);
    game.Frame(kFrame);
}

struct Spot
{
    EntityId mId;
    Vector3 mPlace;
};
struct Spots
{
    u32 mCount;
    Spot mSpots[120];
};

Spots FindTheLiving(GameDriver &)
{
    Spots spots{};
    for (const ActorClient *character : GetActorClients())
    {
        if (character->IsAlive() && spots.mCount < std::size(spots.mSpots))
        {
            spots.mSpots[spots.mCount++] = {character->GetId(), character->GetPosition()};
        }
    }
    return spots;
}

/// How walking enemies look to a player who watches them.
struct Gaits
{
    f32 mSlide = 0;  // metres, of a foot that stands
    f32 mChange = 0; // metres a second, of their speed, from frame to frame: the jerkiest tenth
    f32 mReturn = 0; // metres a second: how much they go back on their way
};

/// Called once a frame. If `tells` is set, returns the results and resets them.
Gaits WatchGaits(bool tells)
{
    struct Walker
    {
        StepMeter mSteps;
        Vector3 mPlace, mVelocity;
        u32 mFrame = 0;
    };
    static std::map<EntityId, Walker> sWalkers;
    static std::vector<f32> sChanges;
    static f32 sReturn = 0;
    static u32 sFrame = 0;
    ++sFrame;
    for (const ActorClient *character : GetActorClients())
    {
        if (!character->IsAlive() || character->GetPlayerId() != kNoEntity || !character->GetModel() ||
            Length3(character->GetPosition() - FindLocalPlayerActor()->GetPosition()) > 40)
        {
            continue;
        }
        Walker &walker = sWalkers[character->GetId()];
        walker.mSteps.Look(*character);
        Vector3 velocity = (character->GetPosition() - walker.mPlace) / kFrame;
        velocity.y = 0;
        if (walker.mFrame + 1 == sFrame && Length3(velocity) < 15)
        {
            sChanges.push_back(Length3(velocity - walker.mVelocity));
            sReturn += std::max(-Dot3(velocity, character->GetOrientation().GetForward()), 0.0f);
        }
        walker.mPlace = character->GetPosition();
        walker.mVelocity = velocity;
        walker.mFrame = sFrame;
    }
    Gaits gaits;
    if (tells && !sChanges.empty())
    {
        std::sort(sChanges.begin(), sChanges.end());
        u32 steps = 0;
        for (const auto &[id, walker] : sWalkers)
        {
            for (const f32 slide : walker.mSteps.mSlides)
            {
                gaits.mSlide += slide;
                ++steps;
            }
        }
        gaits.mSlide /= f32(std::max(steps, 1u));
        gaits.mChange = sChanges[sChanges.size() * 9 / 10];
        gaits.mReturn = sReturn / f32(sChanges.size());
        sChanges.clear();
        sWalkers.clear();
        sReturn = 0;
    }
    return gaits;
}

/// Distances between the host's and the guest's positions of characters.
struct Distances
{
    void Add(Program &host, Program &guest)
    {
        const Spots real = host.Ask(FindTheLiving), seen = guest.Ask(FindTheLiving);
        std::map<EntityId, Vector3> places;
        for (u32 i = 0; i < real.mCount; ++i)
        {
            places[real.mSpots[i].mId] = real.mSpots[i].mPlace;
        }
        for (u32 i = 0; i < seen.mCount; ++i)
        {
            if (const auto place = places.find(seen.mSpots[i].mId); place != places.end())
            {
                const f32 distance = Length3(place->second - seen.mSpots[i].mPlace);
                mSum += distance;
                mLargest = std::max(mLargest, distance);
                ++mCount;
            }
        }
    }
    f32 mSum = 0, mLargest = 0;
    u32 mCount = 0;
};
}

/// From the first attack to the column's arrival, by the game's clock.
TEST_F(Together, DISABLED_Siege)
{
    const char *delay = std::getenv("DELAY");
    Begin(2, {.mDelay = delay ? f32(std::atof(delay)) : 0.05f, .mLoss = 0.02f});
    const char *until = std::getenv("UNTIL");
    const f32 end = until ? f32(std::atof(until)) : 380;
    Host().Do(
        [](GameDriver &game)
        {
            for (Actor *actor : GetActors())
            {
                actor->SetActorOptionByte(true); // nobody can hurt them
            }
            for (const u32 objective : {GetInObjective, ClearYardObjective, FindOilObjective, CarryOilObjective})
            {
                SendEntityMessage(*GetObjectives().FindClassInstance(HoldLampObjective),
                                  CreateEntityMessage(MessageId::CompleteObjective),
                                  objective);
                game.Wait(0.1f);
            }
        });
    Put(0, At(15, 14.7f, 17), kSouth);
    Put(1, At(-2, -6, 0), kSouth);
    ExpectSameWorld("the lamp burns");
    u64 bytes = Host().Ask([](GameDriver &) { return GetSentBytes(); });
    Distances distances;
    f32 lastReport = 0;
    const bool watches = std::getenv("GAITS");
    for (f32 time = 0; time < end; time += kFrame)
    {
        for (u32 i = 0; i < 2; ++i)
        {
            Get(i).Do(FightOn);
        }
        if (watches)
        {
            Guest().Do([](GameDriver &) { WatchGaits(false); });
        }
        WatchDifferences(time);
        if (i32(time / kFrame) % 15 == 0)
        {
            distances.Add(Host(), Guest());
        }
        if (time - lastReport >= 20)
        {
            const u64 now = Host().Ask([](GameDriver &) { return GetSentBytes(); });
            std::printf("%.0f s: %.2f KB a second, others %.2f m off, at most %.1f, %u seen\n",
                        time,
                        f32(now - bytes) / (time - lastReport) / 1024,
                        distances.mSum / f32(std::max(distances.mCount, 1u)),
                        distances.mLargest,
                        distances.mCount);
            if (watches)
            {
                const Gaits gaits = Guest().Ask([](GameDriver &) { return WatchGaits(true); });
                std::printf("      feet slide %.3f m, speeds change by %.2f m/s a frame, backwards %.3f m/s\n",
                            gaits.mSlide,
                            gaits.mChange,
                            gaits.mReturn);
            }
            std::fflush(stdout);
            bytes = now;
            distances = {};
            lastReport = time;
            char when[32];
            std::snprintf(when, sizeof(when), "siege_%.0f", time);
            TakePictures(when);
            if (!Host().Ask([](GameDriver &) { return GetLevelState() == LevelState::Play; }))
            {
                break;
            }
        }
    }
    ExpectSilence();
}
}
