// The map for two teams: its look, and whether both halves are equal.

#include "ai/navigation/nav_store.h"
#include "core/time/frame_timer.h"
#include "core/time/step_watch.h"
#include "data/fort/fort_plan.h"
#include "data/sluice/sluice_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "game/cameras/fly_camera.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "game/match/match.h"
#include "game/match/teams.h"
#include "game/objects/wind.h"
#include "game/triggers/interaction_trigger.h"
#include "physics/collision/ray_cast.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/support/find_way.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <ctime>

namespace Kovra
{
// Takes pictures of a two-sided map, works its bridge and flood in a real match, and lets
// simulated players fight to compare the halves and to time frames. The fights rest on Bot: a step
// looks up the player's character, chooses an enemy, then shoots at him or walks on. BeginMatch
// comes before spawning and placing anybody, because it leaves the menus, sets mode and level, and
// waits for play. Places are mostly written for the western half, where x is below 0, and Turned
// gives their counterparts in the east. Frame costs gather in file-wide statics that WatchStep
// updates.
static constexpr char kSluiceLevel[] = "Sluice/Sluice_LVL01";

/// "east_" before a name: the same view in the other half.
static constexpr FortView kSluiceViews[] = {
    {"start", At(-23.8f, 5.6f, 1.7f), At(-19, -4, 1.4f)},
    {"flag", At(-14.6f, 3, 1.7f), At(-17, -3, 1)},
    {"forecourt", At(-12.6f, 2.1f, 1.7f), At(0, -1, 1.4f)},
    {"north_yard", At(-20, 8.2f, 1.7f), At(-8, 11, 1.5f)},
    {"south_yard", At(-22, -12.6f, 1.7f), At(-8, -8, 1.5f)},
    {"canal", At(-3, -6, -1.3f), At(1, 10, -0.6f)},
    {"platform", At(-14.6f, -5.4f, 5.7f), At(0, 2, 2)},
    {"dam", At(-4, 15.3f, 5.7f), At(9, 2, 1)},
    {"wall_walk", At(-20, 16.6f, 5.7f), At(2, 13, 4)},
    {"tower_stairs", At(-27.4f, 12.2f, 1.7f), At(-23, 17, 3.5f)},
    {"tower", At(-22, 12, 9.7f), At(2, 0, 2)},
    {"outside", At(-7, 42, 3), At(2, 10, 3)},
    {"above", At(-30, -46, 30), At(0, 0, 0)},
    {"map", At(0, -1, 70), At(0, 0, 0)},
    {"card", At(-3.6f, -12.4f, 4.4f), At(0.6f, 6, 0.2f)},
    {"gun", At(-3.6f, 13.6f, 5.9f), At(0, 0, 0)},
    {"bunks", At(-19.2f, -5.8f, 1.7f), At(-24, 0, 1)},
};

/// Pictures to look at: build/pictures/sluice_*.png. VIEWS=canal,dam takes only those.
TEST(Sluice, DISABLED_Looks)
{
    GameDriver game({.mWidth = 960, .mHeight = 540, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartFlight(kSluiceLevel));
    gGraphicsOptions.mLodMultiplier = 3;
    const char *wanted = std::getenv("VIEWS");
    for (const FortView &view : kSluiceViews)
    {
        for (const bool isEastern : {false, true})
        {
            const std::string name = std::string(isEastern ? "east_" : "") + view.mName;
            // Commas around both the list and the name make only whole names match:
            // VIEWS=canal,dam becomes ",canal,dam,", which contains ",dam,", while
            // VIEWS=tower_stairs doesn't also take "tower". Without VIEWS the eastern views are
            // skipped.
            if (wanted ? !std::strstr((std::string(",") + wanted + ",").c_str(), ("," + name + ",").c_str())
                       : isEastern)
            {
                continue;
            }
            isEastern ? LookAt(Turned(view.mEye), Turned(view.mTarget)) : LookAt(view.mEye, view.mTarget);
            game.Wait(1, 0.25f);
            Look(game, "sluice_" + name);
        }
    }
    ASSERT_TRUE(game.Run("Player.FlyCam 0"));
    game.Wait(0.5f);
    // The key stays down until the picture is taken, so that the page is still open in it.
    FeedKey(kKeyTab, true);
    game.Wait(0.8f);
    game.TakePicture("sluice_map_page");
    FeedKey(kKeyTab, false);
    EXPECT_EQ(game.TakeOutput(), "");
}

// Matches

namespace
{
// Game time between two steps of a bot. The long matches run one frame for each step, the cost
// test three frames of a third.
constexpr f32 kFrame = 0.1f; // seconds

/// Plays like somebody who knows the map. He goes where enemies may be, by any of the ways, sees those in front of him,
/// needs a moment to react, hits less with distance, and respawns after his death. His character and the walls are
/// real. Only the input is simulated, because twelve bots play in one program.
class Bot
{
public:
    // The player's number is mixed in, so that bots of one match draw different numbers. Seed 2
    // and player 3 give 15841.
    Bot(EntityId player, u32 seed) : mPlayer(player) { mRandom.y = seed * 7919 + player; }
    void Step();

    EntityId mPlayer;
    u32 mStuck = 0;                    // times that he has found no way
    u32 mDeaths = 0, mEarlyDeaths = 0; // all, and those where his team begins

private:
    // Null while the player has no character. Step checks this before it calls Fight, which uses
    // the result unchecked.
    Actor *GetCharacter() const { return FindActor(FindPlayerCharacter(mPlayer)); }
    const Actor *ChooseTarget(const Actor &me) const;
    void Fight(const Actor &me, const Actor &target);
    void Walk(const Actor &me);

    RandomState mRandom;
    // Points still to be reached, the next one in front. When it is empty, Walk looks for a new
    // goal.
    std::vector<Vector3> mWay;
    // Unit vector, the middle of his field of view. Walking turns it along the way, fighting turns
    // it to the enemy.
    Vector3 mLook = {0, 0, 1};
    // The enemy of the last step. Fight compares it with the new one to see whether he has to
    // react afresh.
    EntityId mTarget = kNoEntity;
    f32 mAlarm = 0; // seconds until he shoots
    // Zero also means that his death hasn't been counted yet.
    f32 mAway = 0;  // seconds since he fell
};
}

/// LEVEL=fort plays there instead of the Sluice.
static bool IsInFort()
{
    // Read once, at the first call, so the level can't change within a run.
    static const char *const kLevel = std::getenv("LEVEL");
    return kLevel && std::strcmp(kLevel, "fort") == 0;
}

// Team 1 has the side above the dividing coordinate, team 0 the rest with the line itself. For x =
// -3 the left side is false, which equals "team == 1" for team 0, so the place is in its half.
static bool IsInHalfOf(i32 team, const Vector3 &place)
{
    return (IsInFort() ? place.z > kFortRavine.z : place.x > 0) == (team == 1);
}

// The fort has a list of starts for each team. The Sluice has one list, written for the west, so a
// place of team 1 is turned into that half before distances are taken.
static bool IsNearStartOf(i32 team, const Vector3 &place)
{
    constexpr f32 kNear = 6; // metres
    const Span<const Vector3> fort = team == 0 ? Span<const Vector3>(kFortStartsOutside) : kFortStartsInside;
    const Span<const Vector3> starts = IsInFort() ? fort : kSluiceStarts;
    const Vector3 asInWest = IsInFort() || team == 0 ? place : Turned(place);
    return std::any_of(
        starts.begin(), starts.end(), [&](const Vector3 &start) { return Length3(start - asInWest) < kNear; });
}

// The direction goes in with its full length. Normalising returns that length, which limits the
// ray, so that a wall behind the target doesn't count. The seers are left out of the cast, or
// their own bodies would block the view.
static bool IsFree(const Vector3 &eye, const Vector3 &target, Span<const EntityId> seers = {})
{
    RayQuery query = {.mStart = eye, .mDirection = target - eye};
    query.mLength = NormaliseVector3(query.mDirection);
    RayHit hit(query.mLength);
    return !CastRay(query, hit, {.mExcludedEntities = seers});
}

// Finds the nearest living enemy within 90 m, or null. Closer than 7 m he is noticed in any
// direction, farther away only within about 70 degrees to either side of mLook: an enemy 5 m
// behind is noticed, one 10 m behind isn't. Walls hide him in both cases.
const Actor *Bot::ChooseTarget(const Actor &me) const
{
    constexpr f32 kHeard = 7, kCosine = 0.35f; // metres; of half his field of view
    const Actor *best = nullptr;
    f32 nearest = 90;
    for (const Actor *other : GetActors())
    {
        const Vector3 way = other->GetPosition() - me.GetPosition();
        const f32 distance = Length3(way);
        const EntityId both[] = {me.GetId(), other->GetId()};
        // The ray comes last, so that it is cast only for those who pass the cheaper checks.
        // Comparing teams also drops the bot himself.
        if (other->mPlayer != kNoEntity && other->GetActorTeam() != me.GetActorTeam() && other->GetHealth() > 0 &&
            distance < nearest && (distance < kHeard || Dot3(Normalised(way), mLook) > kCosine) &&
            IsFree(me.GetPosition() + kWorldUp * 1.6f, other->GetPosition() + kWorldUp * 1.3f, both))
        {
            nearest = distance;
            best = other;
        }
    }
    return best;
}

void Bot::Fight(const Actor &me, const Actor &target)
{
    constexpr f32 kReaction = 0.45f, kPause = 1.1f, kDamage = 55; // seconds
    const Vector3 way = target.GetPosition() - me.GetPosition();
    // The exchange stores the new enemy and returns the former one. A change starts a delay of
    // 0.45 to 0.85 seconds before the first shot, while the same enemy lets the alarm run on.
    if (std::exchange(mTarget, target.GetId()) != target.GetId())
    {
        mAlarm = kReaction + 0.4f * RandomUnitFloat(mRandom);
    }
    mLook = Normalised(way);
    mAlarm -= kFrame;
    if (mAlarm <= 0)
    {
        // Set before the hit is drawn, so a miss costs the same pause as a hit.
        mAlarm = kPause;
        // The chance falls with distance: 0.5 at 35 m. It stays at 0.85 up to 10.5 m and at 0.25
        // from 52.5 m on.
        if (RandomUnitFloat(mRandom) < std::clamp(1 - Length3(way) / 70, 0.25f, 0.85f))
        {
            SendDamageEvent(MakeDamageEvent(HashName("Bullet"), target.GetId(), kDamage, me.GetId()));
            GetCharacter()->mDowned.mProtectionTime = 0; // as after any shot
        }
    }
}

/// Walks to any place of the other half, or now and then of his own.
void Bot::Walk(const Actor &me)
{
    constexpr f32 kSpeed = 4.6f;
    // A goal may be refused or have no way to it, so up to 20 are tried. If none works, he stands
    // still for this step.
    for (u32 attempt = 0; mWay.empty() && attempt < 20; ++attempt)
    {
        const auto node =
            static_cast<u16>(RandomUnitFloat(mRandom) * static_cast<f32>(GetNavGraph().mNodes.GetCount()));
        const Vector3 goal = GetNavGraph().mNodes[node].mPosition;
        // Goals outside his own half are always tried, those inside it one time in four.
        if (!IsInHalfOf(me.GetActorTeam(), goal) || RandomUnitFloat(mRandom) < 0.25f)
        {
            mWay = FindWay(me.GetPosition(), goal);
        }
    }
    // Adds one if the way is still empty after all attempts. The long test expects this sum to
    // stay zero.
    mStuck += mWay.empty();
    Vector3 place = me.GetPosition();
    // Spends the 0.46 m of one step, if need be past several points. If the next is 0.2 m away, he
    // reaches it and has 0.26 m left for the one after. If it is farther than what is left, the
    // rest turns negative, which ends the loop and keeps the point.
    for (f32 left = kSpeed * kFrame; left > 0 && !mWay.empty();)
    {
        const Vector3 way = mWay[0] - place;
        const f32 length = Length3(way);
        // A point right at his feet gives no usable direction, so he keeps the old one instead of
        // dividing by almost zero.
        mLook = length > 0.01f ? way * (1 / length) : mLook;
        place = length <= left ? mWay[0] : place + mLook * left;
        left -= length;
        if (left >= 0)
        {
            mWay.erase(mWay.begin());
        }
    }
    gLogicHooks.mPlaceObject(me.GetId(), place, {});
}

// One step of kFrame seconds. A bot without a living character only waits for his return;
// otherwise he fights if he sees or hears somebody, and walks if not.
void Bot::Step()
{
    const Actor *me = GetCharacter();
    if (!me || me->GetHealth() <= 0)
    {
        constexpr f32 kReturns = 5; // seconds
        // True just in the first step after the fall, since mAway grows below. Without it the same
        // death would count again at each step until he returns.
        if (me && mAway == 0)
        {
            ++mDeaths;
            mEarlyDeaths += IsNearStartOf(me->GetActorTeam(), me->GetPosition());
        }
        mWay.clear();
        mTarget = kNoEntity;
        mAway += kFrame;
        // If spawning fails, mAway stays above the limit and the next step tries again.
        if (mAway > kReturns && SpawnPlayer(mPlayer))
        {
            mAway = 0;
        }
        return;
    }
    const Actor *target = ChooseTarget(*me);
    target ? Fight(*me, *target) : Walk(*me);
    // Losing sight of the enemy forgets him, so the reaction time starts afresh even if the same
    // one comes back into view.
    mTarget = target ? mTarget : kNoEntity;
}

/// Like LookFrom, but also works in matches, where players can't use the fly camera.
static void LookDown(GameDriver &game, const Vector3 &eye, const Vector3 &target, const char *name)
{
    StartFlyCamera(eye, MatrixFromDirection(Normalised(target - eye)));
    game.Wait(0.3f); // glows fade in
    Look(game, name);
    gIsFlyCameraOn = false;
}

// Starts a match from the menus and returns once play has begun. All settings have to be made
// before the state is requested.
static void BeginMatch(GameDriver &game, GameMode mode, f32 minutes, const char *level = kSluiceFile)
{
    ASSERT_TRUE(game.ReachFrontEnd());
    gGameSettings.mIsCampaign = false;
    gGameSettings.mMode = mode;
    // One above the minutes asked for, so that the clock doesn't end a match while bots still
    // play: 4 gives a limit of 5, and the long test steps through 240 seconds.
    gGameSettings.mMatchTimeLimit = static_cast<i32>(minutes) + 1;
    ApplyGameModeFlags();
    // Written after the mode's flags are applied, so that these values stand whatever that call
    // sets.
    gGameSettings.mOptions.mScoreLimit = 0;
    gGameSettings.mOptions.mSuddenDeath = true;
    SelectLevel(level);
    RequestApplicationState(ApplicationState::InLevel);
    ASSERT_TRUE(game.ReachPlay());
}

/// PICTURES=1 takes pictures: build/pictures/sluice_bridge_*.png and sluice_flood_*.png.
TEST(Sluice, TheBridgeCanBeRaisedAndSuddenDeathFloodsTheCanal)
{
    constexpr EntityId kOther = kHostId + 1, kInMouth = kHostId + 2;
    GameDriver game({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    const auto show = [&game](const char *name, const Vector3 &eye, const Vector3 &target)
    {
        if (std::getenv("PICTURES"))
        {
            LookDown(game, eye, target, name);
        }
    };
    // Moves the player's character, then lets the game run for half a second, so that what depends
    // on his place can follow.
    const auto put = [&game](EntityId player, const Vector3 &place)
    {
        gLogicHooks.mPlaceObject(FindPlayerCharacter(player), place, {});
        game.Wait(0.5f, 0.05f);
    };
    const auto getPlace = [](EntityId player) { return FindActor(FindPlayerCharacter(player))->GetPosition(); };
    // That a way exists isn't enough, because a detour may lead over higher ground. Each point has
    // to stay below 0.4 m. Height is y in a Vector3, but the last argument of At.
    const auto isWayOverBridge = []
    {
        const std::vector<Vector3> way = FindWay(At(-7, 0, 0), At(7, 0, 0));
        return !way.empty() && std::all_of(way.begin(), way.end(), [](const Vector3 &place) { return place.y < 0.4f; });
    };
    // Set before the match begins, so that it starts with this wind.
    gGameSettings.mOptions.mWindStrength = 3;
    BeginMatch(game, GameMode::TeamDeathmatch, 9);
    ASSERT_TRUE(SpawnPlayer(kOther) && SpawnPlayer(kInMouth));
    game.Wait(4, 0.1f); // who has just come can't be hurt
    EXPECT_GT(std::fabs(GetWindVector().z), 5) << "across the shots from side to side";
    show("sluice_wind", At(-24, -20, 6), At(-3, -8, 0));
    EXPECT_TRUE(isWayOverBridge());

    put(kOther, At(-0.6f, 0, 0)); // on the bridge
    put(kHostId, At(-6.3f, -2.5f, 0));
    // Without an offer the key would do nothing, and the checks below would fail for a less
    // obvious reason.
    ASSERT_NE(GetTriggerOffer().mPrompt, nullptr);
    game.PressKey('E');
    game.Wait(2.5f);
    show("sluice_bridge_rises", At(-11.5f, 3.6f, 2.6f), At(0, 0, 1));
    game.Wait(4);
    show("sluice_bridge_up", At(-12.6f, 2.1f, 1.7f), At(0, -1, 1.4f));
    show("sluice_bridge_up_canal", At(-3, -6, -1.3f), At(1, 10, -0.6f));
    EXPECT_FALSE(isWayOverBridge());
    // From eye height on one bank to chest height on the other, so the raised bridge itself has to
    // block the ray.
    EXPECT_FALSE(IsFree(At(-8, 0, 1.6f), At(8, 0, 1.3f))) << "those on the banks don't see each other";
    const Vector3 fallen = getPlace(kOther);
    EXPECT_LT(std::fabs(fallen.x), 9) << "he has slid off";
    EXPECT_TRUE(std::fabs(fallen.y) < 0.3f || std::fabs(fallen.y - 3) < 0.3f) << fallen.y;
    // Wherever he has landed, he must be able to walk back to the bank.
    EXPECT_FALSE(FindWay(fallen, At(-12, -1, 0)).empty());
    // The first place after half a turn about the middle: (-6.3, -2.5) becomes (6.3, 2.5). Both
    // sides must be able to work the bridge.
    put(kHostId, At(6.3f, 2.5f, 0)); // from the other side
    game.PressKey('E');
    game.Wait(6);
    EXPECT_TRUE(isWayOverBridge());

    put(kOther, At(3, 0, -3));
    put(kInMouth, At(0, 13.1f, -3));
    // Puts the start of the level 600.1 seconds back. BeginMatch made a limit of 10 minutes from
    // the 9 above, so time is up at once and sudden death begins. Change both numbers together.
    SetLevelTimer(gFrameTimer.mGameClock - 10 * 60 - 0.1f);
    game.Wait(4);
    show("sluice_flood_begins", At(-3, -6, -1.3f), At(1, 10, -0.6f));
    EXPECT_GT(GetSuddenDeathEnd(), 0);
    EXPECT_GT(FindActor(FindPlayerCharacter(kOther))->GetHealth(), 0) << "he has time to get out";
    game.Wait(3);
    show("sluice_flood_gate", At(-3.5f, 6, -1.3f), At(0, 14, -1.8f));
    game.Wait(11);
    show("sluice_flood_canal", At(-4.5f, 11, 1.5f), At(1, -6, -1.5f));
    // About 18 seconds after the time ran out, both in the canal are dead. The host on the bank
    // shows that the flood spares those who stay out.
    EXPECT_LE(FindActor(FindPlayerCharacter(kOther))->GetHealth(), 0);
    EXPECT_LE(FindActor(FindPlayerCharacter(kInMouth))->GetHealth(), 0) << "before a sluice's gate";
    EXPECT_GT(FindActor(FindPlayerCharacter(kHostId))->GetHealth(), 0);
    EXPECT_EQ(game.TakeOutput(), "");
}

/// SIDE=6 SEEDS=20 MINUTES=4: players in each team, number of matches, and their length. FIRST=21 continues with other
/// seeds, LEVEL=fort plays there.
TEST(Sluice, DISABLED_BothHalvesAreWorthTheSame)
{
    const auto get = [](const char *name, i32 usual)
    { return std::getenv(name) ? std::atoi(std::getenv(name)) : usual; };
    const u32 side = static_cast<u32>(get("SIDE", 2)), seeds = static_cast<u32>(get("SEEDS", 20));
    const u32 first = static_cast<u32>(get("FIRST", 1));
    const auto minutes = static_cast<f32>(get("MINUTES", 4));
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false});
    i32 points[2] = {};
    u32 deaths[2] = {}, earlyDeaths[2] = {}, stuck = 0;
    // FIRST=21 with SEEDS=20 plays the seeds 21 to 40.
    for (u32 seed = first; seed < first + seeds; ++seed)
    {
        SeedRandom(seed);
        BeginMatch(game, GameMode::TeamDeathmatch, minutes, IsInFort() ? kFortFile : kSluiceFile);
        std::vector<Bot> bots;
        for (EntityId player = kHostId; player < kHostId + 2 * side; ++player)
        {
            // The host has his character since play began; the others are spawned here.
            ASSERT_TRUE(player == kHostId || SpawnPlayer(player));
            bots.emplace_back(player, seed);
        }
        // Four minutes are about 2400 steps. All bots act first, then the game advances by the
        // same time.
        for (f32 time = 0; time < 60 * minutes; time += kFrame)
        {
            std::for_each(bots.begin(), bots.end(), [](Bot &bot) { bot.Step(); });
            std::reverse(bots.begin(), bots.end()); // nobody is always the first to shoot
            game.Frame(kFrame);
        }
        // Scores and teams are read before the match is left below.
        for (u32 team = 0; team < 2; ++team)
        {
            points[team] += GetTeamScore(team);
        }
        for (const Bot &bot : bots)
        {
            const i32 team = GetPlayerTeam(bot.mPlayer);
            stuck += bot.mStuck;
            deaths[team] += bot.mDeaths;
            earlyDeaths[team] += bot.mEarlyDeaths;
        }
        std::printf("%u a side, seed %u: %d to %d, in all %d to %d; near their start fell %u of %u and %u of %u\n",
                    side,
                    seed,
                    GetTeamScore(0),
                    GetTeamScore(1),
                    points[0],
                    points[1],
                    earlyDeaths[0],
                    deaths[0],
                    earlyDeaths[1],
                    deaths[1]);
        // A run takes long, so each result is shown as soon as it is known.
        std::fflush(stdout);
        game.Run("Core.Quit");
        ASSERT_TRUE(game.WaitUntil([] { return GetApplicationState() == ApplicationState::FrontEnd; }));
    }
    EXPECT_EQ(stuck, 0u) << "times that somebody found no way";
    // The lead must stay below a tenth of the higher score: 200 to 185 passes, 200 to 175 fails. A
    // run without any points fails as well.
    EXPECT_LT(std::abs(points[0] - points[1]), 0.1f * static_cast<f32>(std::max(points[0], points[1])));
    for (const u32 team : {0, 1})
    {
        // At most a quarter of a team's deaths may happen near its start: 10 of 40 pass, 11 don't.
        EXPECT_LE(4 * earlyDeaths[team], deaths[team]) << "team " << team << " is shot where it begins";
    }
}

// Speed

static f64 sFrameTime, sStepStart;
// Whether the step that began at sStepStart counts towards the frame.
static bool sIsMeasured;

/// Returns the time that this thread has worked, because other programs may use the machine, too.
static f64 GetWorkedTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<f64>(time.tv_sec) + 1e-9 * static_cast<f64>(time.tv_nsec);
}

/// Measures everything except the graphics driver's work.
static void WatchStep(const char *name)
{
    // Each call ends the step before it and begins the named one. With "a" at 1 ms, "the driver"
    // at 3 ms and null at 7 ms, 2 ms are added: the driver's 4 ms are left out, and null begins
    // nothing that counts.
    const f64 now = GetWorkedTime();
    sFrameTime += sIsMeasured ? now - sStepStart : 0;
    sStepStart = now;
    // Ten characters are the whole of "the driver", so longer names that begin with it are left
    // out, too.
    sIsMeasured = name && std::strncmp(name, "the driver", 10) != 0;
}

/// Prints the cost of a fight, six on each side, with everything that the player sees. Run it while the machine is
/// idle.
TEST(Sluice, DISABLED_Costs)
{
    constexpr u32 kFrames = 600;
    GameDriver game({.mWidth = 160, .mHeight = 90, .mHasLoader = true});
    ASSERT_TRUE(game.ReachFrontEnd());
    // Unlike GetWorkedTime, this counts the work of all threads of the process, so loading in the
    // background is included.
    const std::clock_t start = std::clock();
    BeginMatch(game, GameMode::TeamDeathmatch, 9);
    const f64 loading = static_cast<f64>(std::clock() - start) / CLOCKS_PER_SEC;
    std::vector<Bot> bots;
    for (EntityId player = kHostId; player < kHostId + 12; ++player)
    {
        ASSERT_TRUE(player == kHostId || SpawnPlayer(player));
        bots.emplace_back(player, 1);
    }
    std::vector<f64> times;
    gWatchStep = WatchStep;
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        // Three frames of a third make up one step of the bots, so they act at their usual pace.
        if (frame % 3 == 0)
        {
            std::for_each(bots.begin(), bots.end(), [](Bot &bot) { bot.Step(); });
        }
        // Cleared after the bots have moved, so that their work isn't part of the frame's cost.
        sFrameTime = 0;
        WatchStep("the frame");
        game.Frame(kFrame / 3);
        WatchStep(nullptr);
        times.push_back(1000 * sFrameTime);
    }
    gWatchStep = nullptr;
    std::sort(times.begin(), times.end());
    // The times are sorted, so entry 300 of 600 is the middle one, and only five frames come after
    // entry 594.
    std::printf("From the menus into play %.1f s of all processors; half of all frames %.2f ms, 99 of 100 %.2f ms\n",
                loading,
                times[kFrames / 2],
                times[kFrames * 99 / 100]);
}
}
