// Four enemies of a kind follow a player who runs through the fort, up its stairs and through its doors. They must not
// block each other's way or line of fire. Prints their actions.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/cameras/fly_camera.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/objects/sniper_point.h"
#include "game/weapons/firearm.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kCount = 4;
constexpr f32 kStep = 0.25f; // seconds

struct Hunt
{
    const char *mKind, *mWay;
    f32 mSeconds = 20;
};

std::ostream &operator<<(std::ostream &out, const Hunt &hunt)
{
    return out << hunt.mKind << " " << hunt.mWay;
}

/// A player who runs, looking where he wants to go.
class Runner
{
public:
    explicit Runner(const char *way)
    {
        for (const FortWay &each : GetFortWays())
        {
            mPlaces = std::strcmp(each.mName, way) == 0 ? each.mPlaces : mPlaces;
        }
        gLogicHooks.mPlaceObject(FindLocalPlayerActor()->GetId(), mPlaces[0], {});
    }

    /// Runs to the end of the way, and back.
    void Step()
    {
        ActorClient &player = *FindLocalPlayerActor();
        const Vector3 way = mPlaces[mNext] - player.GetPosition();
        if (std::hypot(way.x, way.z) < 0.6f)
        {
            mIsBack = mNext + 1 == mPlaces.mCount ? true : mNext == 0 ? false : mIsBack;
            mNext += mIsBack ? -1 : 1;
        }
        player.GetCharacterCamera()->SetCameraLookDirection(Normalised({way.x, 0, way.z}));
        FeedKey('W', true);
    }

private:
    Span<const Vector3> mPlaces;
    u32 mNext = 1;
    bool mIsBack = false;
};

struct Hunter
{
    EntityId mId = kNoEntity;
    Vector3 mPlaces[4]; // in the last second
    f32 mHealth = 0, mHeldUp = 0, mIdle = 0;
    f32 mLongestHeldUp = 0, mLongestIdle = 0; // seconds
    u32 mHitByFriends = 0;
    u32 mRounds = 0, mShots = 0;
};

class Hunters : public testing::TestWithParam<Hunt>
{
protected:
    void SetUp() override
    {
        ASSERT_TRUE(mGame.StartLevel(Names::kFortLevel));
        EmptyTheFort(mGame);
    }

    /// Takes a picture from behind the player, over the nearest of them.
    void ShowHunt(const Hunter (&hunters)[kCount], const Actor &player)
    {
        constexpr f32 kFarthest = 12; // metres
        const Actor *nearest = nullptr;
        const auto getDistance = [&](const Actor *actor)
        { return actor ? Length3(actor->GetPosition() - player.GetPosition()) : 1e30f; };
        for (const Hunter &hunter : hunters)
        {
            const Actor *actor = FindActor(hunter.mId);
            nearest = getDistance(actor) < getDistance(nearest) ? actor : nearest;
        }
        const f32 distance = getDistance(nearest);
        if (mHasPicture || distance > kFarthest)
        {
            return;
        }
        mHasPicture = true;
        const Vector3 back = Normalised(nearest->GetPosition() - player.GetPosition());
        StartFlyCamera(nearest->GetPosition() + back * 3.5f + kWorldUp * 2.6f,
                       MatrixFromDirection(Normalised(kWorldDown * 0.2f - back)));
        ShowWorldPasses(true);
        mGame.Frame();
        mGame.TakePicture(std::string("hunt_") + GetParam().mKind);
        ShowWorldPasses(false);
        gIsFlyCameraOn = false;
    }

    void Watch(Hunter &hunter, const Actor &player, u32 step, std::string &line) const;

    Player mGame{{.mDrawsWorld = false}};
    bool mHasPicture = false;
};
}

/// Returns whether a marksman is at a post, where he waits for a target.
static bool IsAtPost(const Vector3 &place)
{
    constexpr f32 kNear = 0.6f; // metres
    for (const SniperPoint *point : GetSniperPoints())
    {
        if (!point->IsFree() && Length3(point->mPosition - place) < kNear)
        {
            return true;
        }
    }
    return false;
}

void Hunters::Watch(Hunter &hunter, const Actor &player, u32 step, std::string &line) const
{
    constexpr f32 kNearHim = 4; // metres: others may strike him already
    const Actor *actor = FindActor(hunter.mId);
    const ActorClient *client = actor && actor->GetHealth() > 0 ? actor->FindClient() : nullptr;
    if (!client)
    {
        line += " | gone                  ";
        return;
    }
    const Vector3 place = actor->GetPosition();
    const f32 way = Length3(place - std::exchange(hunter.mPlaces[step % 4], place));
    const bool isBusy = client->IsInMove() || Length3(place - player.GetPosition()) < kNearHim || IsAtPost(place);
    const bool wantsToWalk = client->GetSpeedClass() != SpeedClass::Idle;
    hunter.mHeldUp = wantsToWalk && !isBusy && way < 0.3f ? hunter.mHeldUp + kStep : 0;
    hunter.mIdle = way < 0.1f && !isBusy && !actor->mFlags.mAimsThroughSight ? hunter.mIdle + kStep : 0;
    hunter.mLongestHeldUp = std::max(hunter.mLongestHeldUp, hunter.mHeldUp);
    hunter.mLongestIdle = std::max(hunter.mLongestIdle, hunter.mIdle);
    const Actor *attacker = FindActor(actor->GetLastAttacker());
    const bool isHit =
        actor->GetHealth() < hunter.mHealth && attacker && attacker != actor && attacker->GetTeam() == actor->GetTeam();
    hunter.mHitByFriends += isHit;
    hunter.mHealth = actor->GetHealth();
    const Item *weapon = actor->GetCurrentWeapon();
    const u32 rounds =
        weapon && weapon->GetKind() == ItemKind::Firearm ? static_cast<const Firearm *>(weapon)->GetClipRounds() : 0;
    const bool shoots = rounds < hunter.mRounds;
    hunter.mShots += shoots;
    hunter.mRounds = rounds;
    char text[64];
    snprintf(text,
             sizeof(text),
             " | %-6s%s %5.1f %4.1f %5.1f",
             client->IsInMove()                ? "moves"
             : hunter.mHeldUp > 0              ? "WANTS"
             : shoots                          ? "fires"
             : actor->mFlags.mAimsThroughSight ? "aims"
             : way > 0.3f                      ? "walks"
                                               : "waits",
             isHit ? "HIT" : "   ",
             place.x,
             -place.y,
             place.z);
    line += text;
}

TEST_P(Hunters, ComeAfterHim)
{
    const Hunt &hunt = GetParam();
    Runner runner(hunt.mWay);
    Actor &player = *FindActor(FindLocalPlayerActor()->GetId());
    mGame.Wait(0.5f);
    Hunter hunters[kCount];
    for (u32 i = 0; i < kCount; ++i)
    {
        hunters[i].mId = AddEnemy(hunt.mKind, At(-4 + 2.0f * f32(i), -11, 0)).GetId();
    }
    mGame.Wait(0.1f);
    for (const Hunter &hunter : hunters)
    {
        GetCharacterBrain(*FindActor(hunter.mId))->AcquireNearestTarget(true);
    }
    f32 nearest = 1e30f;
    for (u32 step = 0; f32(step) * kStep < hunt.mSeconds; ++step)
    {
        runner.Step();
        mGame.Wait(kStep);
        player.PhysicalObject::SetHealth(1000, 1000);
        std::string line;
        for (Hunter &hunter : hunters)
        {
            Watch(hunter, player, step, line);
            const Actor *actor = FindActor(hunter.mId);
            nearest = actor ? std::min(nearest, Length3(actor->GetPosition() - player.GetPosition())) : nearest;
        }
        ShowHunt(hunters, player);
        if (step % 2 == 0)
        {
            const Vector3 place = player.GetPosition();
            printf("%5.2f s  he %5.1f %4.1f %5.1f%s\n", f32(step) * kStep, place.x, -place.y, place.z, line.c_str());
        }
    }
    FeedKey('W', false);
    for (const Hunter &hunter : hunters)
    {
        printf("held up for %.2f s, idle for %.2f s, %u shots, hit by friends %u times\n",
               hunter.mLongestHeldUp,
               hunter.mLongestIdle,
               hunter.mShots,
               hunter.mHitByFriends);
        EXPECT_LT(hunter.mLongestHeldUp, 6) << "on the bridge, behind somebody who aims";
        EXPECT_LT(hunter.mLongestIdle, 6);
        EXPECT_LE(hunter.mHitByFriends, 1u) << "only by a shot that missed somebody else";
    }
    EXPECT_LT(nearest, 15);
    EXPECT_EQ(mGame.TakeOutput(), "");
}
INSTANTIATE_TEST_SUITE_P(InTheFort, Hunters,
                         testing::Values(Hunt{"Drudge", "to the gallery"}, Hunt{"Climber", "to the gallery"},
                                         Hunt{"Fuse", "to the hall"}, Hunt{"Rifleman", "to the gallery"},
                                         Hunt{"Marksman", "to the hall"}, Hunt{"Captain", "to the hall"}));
}
