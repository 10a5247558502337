#include "data/fort/fort_plan.h"

#include "ai/navigation/routes.h"
#include "ai/tasks/follow_path.h"
#include "core/text/name_hash.h"
#include "data/fort/land.h"
#include "data/level/shapes.h"
#include "flow/front_end_loading.h"
#include "physics/collision/static_world.h"
#include "physics/physics.h"
#include "render/core/view_drivers.h"
#include "resources/blueprints/damage_types.h"
#include "resources/chunks/chunk_file.h"
#include "resources/data_names.h"
#include "resources/text/languages.h"
#include "tests/physics/test_walker.h"
#include "tests/support/game_driver.h"
#include "tests/support/heap_growth.h"

#include <optional>
#include <set>

namespace Kovra
{
namespace
{
// Size of a character, in metres.
constexpr f32 kRadius = 0.35f;
constexpr f32 kHeadroom = 2.1f;
constexpr f32 kHighestStep = 0.22f;

/// The built level's collision, without the rest of the program.
class FortShape : public testing::Test
{
protected:
    void SetUp() override
    {
        StartStaticWorld();
        StartNavigation();
        for (const char *file : {kFortWorldFile, kFortFile})
        {
            ASSERT_TRUE(LoadChunkFile((GameDriver::GetBuiltDataFolder() + "/" + file).c_str()));
        }
    }

    void TearDown() override
    {
        StopNavigation();
        FreeStaticCollisionQuads();
    }

    /// The outer span of the bridge is a separate object, so ways across it begin behind it.
    static std::vector<Vector3> GetPlaces(const FortWay &way)
    {
        constexpr Vector3 kBehindSpan = At(0, -31.3f, 0);
        std::vector<Vector3> places(way.mPlaces.begin(), way.mPlaces.end());
        for (Vector3 &place : places)
        {
            place = place.z < kBehindSpan.z ? kBehindSpan : place;
        }
        return places;
    }

    static std::optional<RayHit> Cast(const Vector3 &start, const Vector3 &direction, f32 length)
    {
        RayHit hit(length);
        const RayQuery query = {.mStart = start, .mDirection = direction, .mLength = length, .mHitsBackFaces = true};
        return RayTestStaticQuads(query, hit) ? std::optional(hit) : std::nullopt;
    }

    /// Puts the foot on the floor, if that is within a step. Returns an error text, or null.
    static const char *Step(Vector3 &foot)
    {
        const std::optional<RayHit> floor = Cast(foot + kWorldUp * kHighestStep, kWorldDown, 2 * kHighestStep);
        if (!floor || Dot3(floor->mNormal, kWorldUp) < 0.8f)
        {
            return "no floor within a step";
        }
        foot.y += floor->mDistance - kHighestStep;
        if (Cast(foot + kWorldUp * kHighestStep, kWorldUp, kHeadroom - kHighestStep))
        {
            return "no headroom";
        }
        for (const f32 height : {0.6f, 1.0f, 1.4f, 1.8f})
        {
            for (f32 angle = 0; angle < 2 * kPi; angle += kPi / 6)
            {
                if (Cast(foot + kWorldUp * height, GetLevelDirection(angle), kRadius))
                {
                    return "too narrow";
                }
            }
        }
        return nullptr;
    }
};
}

static std::string Describe(const Vector3 &place)
{
    return (testing::Message() << "x " << place.x << ", z " << place.z << ", height " << -place.y).GetString();
}

TEST_F(FortShape, EveryWayCanBeWalked)
{
    constexpr f32 kStride = 0.04f;
    for (const FortWay &way : GetFortWays())
    {
        const std::vector<Vector3> places = GetPlaces(way);
        Vector3 foot = places[0];
        const char *fault = nullptr;
        for (const Vector3 &goal : places)
        {
            for (f32 left = 1; left > kStride && !fault;)
            {
                Vector3 ahead = {goal.x - foot.x, 0, goal.z - foot.z};
                left = NormaliseVector3(ahead);
                foot += ahead * std::min(left, kStride);
                fault = Step(foot);
            }
            fault = !fault && std::fabs(foot.y - goal.y) > 0.1f ? "on another floor" : fault;
        }
        EXPECT_EQ(fault, nullptr) << way.mName << ": " << Describe(foot);
    }
}

TEST_F(FortShape, ACapsuleWalksEveryWayThereAndBackWithoutLosingTimeOrGround)
{
    for (const auto &[speed, frameTime] : {std::pair{1.5f, 1.0f / 144}, {6.0f, 1.0f / 30}})
    {
        for (const FortWay &way : GetFortWays())
        {
            const std::vector<Vector3> places = GetPlaces(way);
            std::vector<Vector3> goals = places;
            goals.insert(goals.end(), places.rbegin(), places.rend());
            PhysicsComponent *walker = AddWalker(goals[0]);
            u32 framesInAir = 0;
            for (const Vector3 &goal : goals)
            {
                const auto getWay = [&]
                {
                    const Vector3 feet = walker->GetPhysicsBodyPosition();
                    return Vector3{goal.x - feet.x, 0, goal.z - feet.z};
                };
                for (f32 time = Length3(getWay()) / speed + 0.1f; time > 0; time -= frameTime)
                {
                    Steer(*walker, std::min(speed, 30 * Length3(getWay())) * Normalised(getWay()));
                    StepPhysicsWorld(frameTime);
                    framesInAir += &goal != goals.data() && !walker->HasLanded();
                }
                ASSERT_LT(Length3(walker->GetPhysicsBodyPosition() - goal), 0.1f)
                    << way.mName << " at " << speed << ": " << Describe(walker->GetPhysicsBodyPosition());
            }
            EXPECT_EQ(framesInAir, 0u) << way.mName << " at " << speed;
            ResetPhysicsWorld();
        }
    }
}

/// Short cuts around corners and through doors as well as over open ground.
TEST_F(FortShape, ACapsuleCanTakeAllShortCuts)
{
    constexpr u32 kWays = 300;
    constexpr f32 kSpeed = 5, kFrameTime = 1.0f / 30, kLate = 1; // seconds
    constexpr f32 kNear = 0.4f; // metres: some nodes stand where only a slimmer body fits
    RandomState random;
    f32 before = 0, after = 0; // metres
    for (u32 i = 0; i < kWays; ++i)
    {
        const auto draw = [&] { return u16(RandomIntInRange(random, 0, i32(GetNavNodeCount()) - 1)); };
        const u16 from = draw(), to = draw();
        const Vector3 start = GetNavNode(from)->mPosition, goal = GetNavNode(to)->mPosition;
        const auto isInFort = [](const Vector3 &place) { return place.z > -13 && std::fabs(place.y) < 0.3f; };
        const auto isBeforeIt = [](const Vector3 &place) { return place.z < -42; };
        if (!(isInFort(start) && isInFort(goal)) && !(isBeforeIt(start) && isBeforeIt(goal)))
        {
            continue; // a part of the bridge is a thing by itself
        }
        NavQueryFilter walks;
        walks.mLinkMask |= NavLinkCrossed | NavLinkJump;
        walks.mAgentRadius = kWalkerRadius;
        NavPath path;
        NodeRoute route;
        route.SetFilter(walks);
        route.mPath = &path;
        route.mStartNode = from;
        route.mStart = start;
        route.mGoalNode = to;
        route.mGoal = goal;
        ASSERT_EQ(route.RunRoute(), RouteState::Done) << Describe(start);
        before += GetPathLengthFrom(path, {start, 0});
        SmoothingRoute smoothing(RouteKind::ShortCuts);
        smoothing.SetFilter(walks);
        smoothing.mPath = &path;
        ASSERT_EQ(smoothing.RunRoute(), RouteState::Done);
        after += GetPathLengthFrom(path, {start, 0});
        PhysicsComponent *walker = AddWalker(start);
        for (const PathPoint &point : path)
        {
            const auto getWay = [&]
            {
                const Vector3 feet = walker->GetPhysicsBodyPosition();
                return Vector3{point.mPosition.x - feet.x, 0, point.mPosition.z - feet.z};
            };
            const Vector3 last = walker->GetPhysicsBodyPosition();
            f32 time = Length3(getWay()) / kSpeed + kLate;
            for (; time > 0 && Length3(getWay()) > kNear; time -= kFrameTime)
            {
                Steer(*walker, std::min(kSpeed, 30 * Length3(getWay())) * Normalised(getWay()));
                StepPhysicsWorld(kFrameTime);
            }
            ASSERT_GT(time, 0) << "from " << Describe(last) << " to " << Describe(point.mPosition) << " he is stuck at "
                               << Describe(walker->GetPhysicsBodyPosition());
        }
        ResetPhysicsWorld();
    }
    EXPECT_LT(after, 0.98f * before);
}

/// In a match nobody would find him.
TEST_F(FortShape, NobodyRunsAwayFromIt)
{
    constexpr f32 kSpeed = 7, kFrameTime = 1.0f / 30, kTime = 15, kFarthest = 8; // metres from where people may walk
    for (Vector3 start : {kFortStart, At(-20, -80, 0), At(-22, 10, 0), At(22, 30, 0)})
    {
        start.y = -GetFortLand().mGetHeight(start.x, start.z) - kHighestStep;
        for (f32 angle = 0; angle < 2 * kPi; angle += kPi / 4)
        {
            PhysicsComponent *walker = AddWalker(start);
            for (f32 time = kTime; time > 0; time -= kFrameTime)
            {
                Steer(*walker, GetLevelDirection(angle) * kSpeed);
                StepPhysicsWorld(kFrameTime);
            }
            const Vector3 end = walker->GetPhysicsBodyPosition();
            EXPECT_TRUE(end.x > kFortGround.x.mMin - kFarthest && end.x < kFortGround.x.mMax + kFarthest &&
                        end.z > kFortGround.z.mMin - kFarthest && end.z < kFortGround.z.mMax + kFarthest)
                << "from " << Describe(start) << " to " << Describe(end);
            ResetPhysicsWorld();
        }
    }
}

TEST_F(FortShape, NobodySeesWhereTheOthersBegin)
{
    const auto isSeen = [](const Vector3 &eye, const Vector3 &start)
    {
        const Vector3 way = start + kWorldUp * 1.3f - eye;
        return !Cast(eye, Normalised(way), Length3(way));
    };
    std::vector<Vector3> eyes = {kFortGunner + kWorldUp * 1.2f}; // low, behind the mounted gun
    for (const NavNode &node : gNavNodes)
    {
        eyes.push_back(node.mPosition + kWorldUp * 1.6f);
    }
    for (const Vector3 &eye : eyes)
    {
        const bool isInFort = eye.z > kFortRavine.z;
        for (const Vector3 &start : isInFort ? Span<const Vector3>(kFortStartsOutside) : kFortStartsInside)
        {
            ASSERT_FALSE(isSeen(eye, start)) << Describe(start) << " from " << Describe(eye);
        }
    }
}

/// As far as the mountains, the land must be above the bottom of the world, where characters die.
TEST(Fort, LiesAboveTheBottomOfTheWorld)
{
    constexpr f32 kBottom = -25, kFar = 1200, kStep = 7; // metres
    const LandShape land = GetFortLand();
    for (f32 x = -kFar; x < kFar; x += kStep)
    {
        for (f32 z = -kFar; z < kFar; z += kStep)
        {
            ASSERT_GT(land.mGetHeight(x, z), kBottom + 0.5f) << "x " << x << ", z " << z;
        }
    }
}

// A ray that meets the back of a face has come through a gap.
TEST_F(FortShape, FromTheWaysOneSeesNoGapInFloorsOrWalls)
{
    RandomState random;
    for (const FortWay &way : GetFortWays())
    {
        for (u32 ray = 0; ray < 20000; ++ray)
        {
            const Vector3 eye = way.mPlaces[ray % way.mPlaces.mCount] + kWorldUp * 1.7f;
            const Vector3 direction = RandomUnitVector(random);
            const std::optional<RayHit> hit = Cast(eye, direction, 3000);
            ASSERT_TRUE(hit || direction.y < 0.1f) << "no ground, from " << Describe(eye);
            ASSERT_TRUE(!hit || Dot3(GetStaticTriangle(hit->mTriangle).GetNormal(), direction) < 0.01f)
                << Describe(eye + direction * hit->mDistance) << " from " << Describe(eye);
        }
    }
}

TEST_F(FortShape, BrokenWallsCoverWhoCrouchesButNotWhoStands)
{
    for (const Piece &piece : GetFortPieces())
    {
        const PlanBox &box = piece.mBox;
        if (piece.mShape == Shape::Ruin && box.mSouth > -14) // in the courtyard
        {
            const Vector3 along = GetDirection(piece.mHeading);
            const Vector3 across = Cross3(along, kWorldUp);
            const Vector3 before = At((box.mWest + box.mEast) / 2, (box.mSouth + box.mNorth) / 2, 0) - along - across;
            EXPECT_TRUE(Cast(before + kWorldUp * 0.95f, across, 2)) << Describe(before);
            EXPECT_FALSE(Cast(before + kWorldUp * 1.45f, across, 2)) << Describe(before);
        }
    }
}

// Also files that the game never opens. Texts can only be read in the program's language.
TEST(BuiltData, EveryFileInEveryLanguagePassesStrictReading)
{
    const std::filesystem::path folder = GameDriver::GetBuiltDataFolder();
    std::set<std::filesystem::path> unread;
    for (const auto &entry : std::filesystem::recursive_directory_iterator(folder))
    {
        // Sounds are loaded at each start, and a second definition is refused. So are the parts that the scene behind
        // the menus shares with its level; its own test reads that one.
        const std::string path = entry.path().lexically_relative(folder);
        const NameHash name = HashName(path.c_str());
        const bool holdsSounds = name == HashName(Names::kSoundsFile) || name == HashName(Names::kMenuSoundsFile) ||
                                 name == HashName(Names::kStreamedSoundsFile);
        const bool isMenuScene = name == HashName(kMenuSceneFile), isShared = name == HashName(Names::kLevelsFile);
        const bool isFilm = entry.path().extension() == ".ogv";
        if (entry.is_regular_file() && entry.path().parent_path() != folder && !path.starts_with("bin/") &&
            !path.starts_with("sshots/") && !holdsSounds && !isMenuScene && !isShared && !isFilm &&
            entry.path().extension() != ".id")
        {
            unread.insert(path);
        }
    }
    ASSERT_GT(unread.size(), 15u);

    for (const std::string language : {"english", "french", "italian", "german", "spanish"})
    {
        GameDriver game({.mWidth = 160, .mHeight = 90, .mArguments = "-language=" + language, .mDrawsWorld = false});
        ASSERT_TRUE(game.ReachFrontEnd());
        EXPECT_TRUE(LoadChunkFile(Names::kLevelsFile));
        EXPECT_EQ(game.TakeOutput(), "") << language;
        std::filesystem::path level; // one in each start: entities of others have the same ids
        for (const std::filesystem::path &path : std::set(unread))
        {
            const bool isInLevel = *path.begin() == "Envs";
            level = isInLevel && level.empty() ? path.parent_path() : level;
            const bool isOther = isInLevel && path.parent_path() != level;
            const bool isText = *path.begin() == "Text";
            if (!isOther && (!isText || path.stem().string().ends_with(std::string("_") + GetLanguageCode())))
            {
                EXPECT_TRUE(LoadChunkFile(path.c_str())) << path;
                EXPECT_EQ(game.TakeOutput(), "") << path;
                unread.erase(path);
            }
        }
    }
    EXPECT_EQ(unread, std::set<std::filesystem::path>());
}

TEST(Fort, LoadsWithoutComplaintAndShowsSomethingFromEveryView)
{
    GameDriver game({.mWidth = 320, .mHeight = 180});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    EXPECT_NE(GetDamageTypeBits(), 0u);

    for (const FortView &view : GetFortViews())
    {
        ApplyCamera({view.mEye, view.GetOrientation()});
        game.Frame();
        const Picture picture = game.TakePicture(std::string("fort_") + view.mName);
        std::set<u32> colours;
        for (u32 pixel = 0; pixel < picture.mWidth * picture.mHeight; ++pixel)
        {
            colours.insert(picture.At(pixel % picture.mWidth, pixel / picture.mWidth));
        }
        EXPECT_GT(colours.size(), 2000u) << view.mName;
    }
    EXPECT_EQ(game.TakeOutput(), "");
}

// The heap of the whole process, with the graphics driver's: see platform/graphics/constant_branches.h.
TEST(Fort, MemoryStaysLevelWhileItIsDrawn)
{
    GameDriver game({.mWidth = 160, .mHeight = 90});
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    HeapGrowth growth;
    for (u32 round = 0; round < 5; ++round)
    {
        for (const FortView &view : GetFortViews())
        {
            ApplyCamera({view.mEye, view.GetOrientation()});
            game.Frame();
        }
        CaptureScreen(); // waits for the frames
        growth.EndRound();
    }
    EXPECT_LT(growth.GetLeast(), 1024);
}
}
