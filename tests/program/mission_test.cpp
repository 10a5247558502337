// The objectives in the fort, and how the player is told of them.

#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/objectives/objective.h"
#include "entity/classes/objectives/objective_marker.h"
#include "flow/checkpoint.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/map_view.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/objective_panel.h"
#include "frontend/hud/screen_place.h"
#include "game/characters/actor_client.h"
#include "game/characters/players.h"
#include "gui/elements/image_element.h"
#include "render/core/view.h"
#include "tests/entity/logic_fixture.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

#include <random>

namespace Kovra
{
static void PutPlayer(const Vector3 &place, const Vector3 &looksAt)
{
    gLogicHooks.mPlaceObject(FindLocalCharacter(), place, BasisFromDirection(kWorldUp, looksAt - place));
}

static constexpr EntityId kFirstSpawner = 2300; // of those round the well

static void KillSleepers(u32 count)
{
    for (Actor *actor : GetActors())
    {
        if (actor->mSpawner == kFirstSpawner && actor->GetHealth() > 0 && count > 0)
        {
            --count;
            actor->Kill();
        }
    }
}

static ObjectiveState GetState(FortObjective objective)
{
    return GetObjectives().FindClassInstance(objective)->mContent.mState;
}

static EntityId GetChosenMarker(FortObjective objective)
{
    return GetObjectiveClients().FindClassInstance(objective)->GetChosenMarker();
}

/// Follows the stations of a way, as the markers lead from one to the next.
static void FollowMarkers(GameDriver &game, FortObjective objective, std::initializer_list<Vector3> places)
{
    EntityId last = kNoEntity;
    for (const Vector3 &place : places)
    {
        PutPlayer(place, place + Vector3{0, 0, 1});
        game.Wait(0.2f);
        EXPECT_NE(GetChosenMarker(objective), kNoEntity) << place.x << ' ' << place.z;
        EXPECT_NE(GetChosenMarker(objective), last) << place.x << ' ' << place.z;
        last = GetChosenMarker(objective);
    }
}

TEST(Mission, IsPlayedUpToTheLamp)
{
    using enum ObjectiveState;
    GameDriver game(kWithPictures);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(2.5f);
    EXPECT_EQ(GetState(GetInObjective), Ready);
    EXPECT_EQ(GetState(ClearYardObjective), NotReady);
    EXPECT_TRUE(GetObjectivePanel().IsLineShown(0) && GetObjectivePanel().IsLineShown(1));
    Look(game, "mission_start");

    // Across the bridge. Its guards would shoot.
    for (Actor *actor : GetActors())
    {
        if (actor->mSpawner != kFirstSpawner && actor->mPlayer == kNoEntity)
        {
            DestroyEntityAndNotify(*actor);
        }
    }
    FollowMarkers(game, GetInObjective, {kFortStart, At(0, -36, 0)});
    PutPlayer(At(0, -14, 0), At(0, 0, 0));
    game.Wait(0.5f);
    EXPECT_EQ(GetState(GetInObjective), Completed);
    EXPECT_EQ(GetState(ClearYardObjective), Ready);

    game.Wait(6);
    EXPECT_TRUE(HasCheckpoint());
    PutPlayer(At(-9, -12, 0), kFortWell);
    Look(game, "mission_yard");
    KillSleepers(3);
    game.Wait(0.3f);
    const ObjectiveContent &yard = GetObjectives().FindClassInstance(ClearYardObjective)->mContent;
    EXPECT_EQ(yard.mCount, 3u);
    EXPECT_EQ(yard.mState, Ready);
    KillSleepers(8);
    game.Wait(0.3f);
    EXPECT_EQ(yard.mState, Completed);
    EXPECT_EQ(GetState(FindOilObjective), Ready);

    FollowMarkers(game, FindOilObjective, {At(0, -9, 0), At(-5, 8, 0), At(-10, 14.2f, -3.2f)});
    PutPlayer(At(-2.2f, 13.3f, -3.2f), At(0, 13.4f, -3.2f));
    game.Wait(0.3f);
    FeedKey('E', true);
    game.Wait(1);
    Look(game, "mission_search");
    game.Wait(1.3f);
    FeedKey('E', false);
    game.Frame();
    EXPECT_EQ(GetState(FindOilObjective), Completed);
    EXPECT_TRUE(gHUD.mCarriesPart);

    FollowMarkers(game,
                  CarryOilObjective,
                  {At(-9, 13.3f, -3.2f), At(-5, 8, 0), At(0, -9, 0), At(16.4f, 0, 5), At(16.55f, 15, 5)});
    PutPlayer(At(15, 14.7f, 17), kFortTowerTop);
    game.Wait(0.3f);
    FeedKey('E', true);
    game.Wait(3.3f);
    FeedKey('E', false);
    EXPECT_EQ(GetState(CarryOilObjective), Completed);
    EXPECT_FALSE(gHUD.mCarriesPart);
    game.Wait(0.5f);
    EXPECT_TRUE(GetObjectives().FindClassInstance(HoldLampObjective)->IsTimerRunning());
    Look(game, "mission_lamp_lit");
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Mission, ShotsWakeTheYardOnlyFromNearBy)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(0.5f);
    for (Actor *actor : GetActors())
    {
        if (actor->mSpawner != kFirstSpawner && actor->mPlayer == kNoEntity)
        {
            DestroyEntityAndNotify(*actor);
        }
    }
    const auto countComing = [&](const Vector3 &place)
    {
        PutPlayer(place, place - Vector3{0, 0, 1}); // away from them: nobody is hit
        game.Wait(1);
        game.Click();
        game.Wait(5);
        u32 count = 0; // of those who come
        for (const Actor *actor : GetActors())
        {
            count += actor->mSpawner == kFirstSpawner && Length3(actor->GetPosition() - kFortWell) > 5;
        }
        return count;
    };
    EXPECT_EQ(countComing(At(0, -44, 0)), 0u) << "before the bridge";
    EXPECT_GT(countComing(At(5, -18, 0)), 0u) << "before the gate";
    PutPlayer(At(0, -36, 0), kFortWell);
    game.Wait(8);
    u32 inside = 0;
    for (const Actor *actor : GetActors())
    {
        inside += actor->mSpawner == kFirstSpawner && actor->GetPosition().z > -13;
    }
    EXPECT_EQ(inside, 4u) << "half of them wait in the yard";
}

TEST(Mission, ShowsTheMap)
{
    GameDriver game({.mWidth = 1720, .mHeight = 720, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(2.5f);
    EXPECT_FALSE(GetMapView());
    Look(game, "mission_wide");
    FeedKey(kKeyTab, true);
    game.Wait(0.8f);
    ASSERT_TRUE(GetMapView());
    EXPECT_TRUE(GetMapView()->mWindow.Contains(kFortStart.x, kFortStart.z));
    Look(game, "mission_map");

    // The mouse wheel zooms the map, and does nothing else meanwhile.
    const f32 width = GetMapView()->mWindow.GetWidth();
    const ActorClient &player = *FindLocalPlayerActor();
    const Item *weapon = player.GetCurrentWeapon();
    FeedMouseWheel(1);
    game.Wait(1);
    EXPECT_LT(GetMapView()->mWindow.GetWidth(), width);
    EXPECT_TRUE(GetMapView()->mWindow.Contains(player.GetPosition().x, player.GetPosition().z));
    EXPECT_EQ(player.GetCurrentWeapon(), weapon);
    FeedKey(kKeyTab, false);
    game.Wait(0.8f);
    EXPECT_FALSE(GetMapView());
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Mission, MapStaysWithinItsLimits)
{
    MapView view{.mWindow = {0, 50, 60, 0}, .mLimits = {0, 100, 100, 0}, .mZoomStep = 10, .mPanStep = 20};
    view.Pan(1, 0);
    view.Pan(1, 1);
    EXPECT_EQ(view.mWindow.mLeft, 40);
    EXPECT_EQ(view.mWindow.mTop, 70);
    view.Pan(1, 0);
    EXPECT_EQ(view.mWindow.mLeft, 40) << "it stays, rather than go a part of the way";
    view.Zoom(-1);
    EXPECT_EQ(view.mWindow.mRight, 100);
    EXPECT_EQ(view.mWindow.GetWidth(), 80) << "the other side moves";
    EXPECT_EQ(view.GetPictureRect().mMin.x, 0.2f);
    EXPECT_EQ(view.GetPoint({{100, 100}, {200, 200}}, 60, 45).x, 150);
    EXPECT_EQ((MapView{}.GetPictureRect().mMax.x), 1) << "a level that doesn't know its limits";
}

TEST(Mission, SignsNeverJump)
{
    const Vector2 picture = {1280, 720};
    const Rect area = {{56, 56}, {1224, 520}};
    std::minstd_rand random(5);
    const auto draw = [&](f32 least, f32 most) { return std::uniform_real_distribution<f32>(least, most)(random); };
    f32 farthest = 0;
    for (u32 round = 0; round < 200; ++round)
    {
        RenderView view;
        view.SetVerticalFov(kDefaultVerticalFov, 1);
        view.mHorizontal.mScale = view.mVertical.mScale * picture.y / picture.x;
        const f32 pitch = draw(-0.6f, 0.6f);
        const f32 heading = draw(0, 2 * kPi);
        const Vector3 place = {20 * std::sin(heading), draw(-8, 8), 20 * std::cos(heading)};
        ScreenPlace before;
        for (u32 step = 0; step <= 3600; ++step)
        {
            const f32 yaw = static_cast<f32>(step) * (2 * kPi / 3600);
            view.SetViewRotation(MatrixFromEulerAngles({pitch, yaw, 0}));
            const ScreenPlace now = FindScreenPlace(view, picture, area, place);
            ASSERT_TRUE(now.mPoint.x >= area.mMin.x - 0.01f && now.mPoint.x <= area.mMax.x + 0.01f);
            ASSERT_TRUE(now.mPoint.y >= area.mMin.y - 0.01f && now.mPoint.y <= area.mMax.y + 0.01f);
            const Vector3 local = ToLocal(view.mOrientation, place);
            if (!now.mIsSeen && std::fabs(local.x) > 1)
            {
                ASSERT_EQ(now.mPoint.x > picture.x / 2, local.x > 0) << "on the wrong side";
            }
            if (step > 0)
            {
                const Vector2 way = now.mPoint - before.mPoint;
                farthest = std::max(farthest, std::hypot(way.x, way.y));
            }
            before = now;
        }
    }
    EXPECT_LT(farthest, 12) << "pixels for a tenth of a degree";
    RenderView level;
    level.SetVerticalFov(kDefaultVerticalFov, 1);
    for (const f32 height : {-8.0f, 0.0f, 8.0f})
    {
        EXPECT_EQ(FindScreenPlace(level, picture, area, {12, height, -16}).mPoint.x, area.mMax.x)
            << "the way to turn, not below the sights";
    }
}

TEST(Mission, NoNameLiesOnAnArrow)
{
    ImageElement arrow;
    arrow.SetScreenRect({{}, {46, 46}});
    DrawnSigns drawn;
    drawn.DrawArrow(arrow, {{28, 300}, false, -kPi / 2}, 1);
    EXPECT_FALSE(drawn.Take({60, 290}, {100, 26}));
    EXPECT_TRUE(drawn.Take({110, 290}, {100, 26}));
}

using ObjectivePanelTest = LogicTest;

TEST_F(ObjectivePanelTest, ShowsLineByLine)
{
    gHUDTuning = {};
    ObjectivePanel panel;
    const auto see = [&]
    {
        const ObjectivePanel::Entry *entry = panel.GetCurrent();
        std::string lines = entry ? std::to_string(entry->mObjective) + ":" : "";
        for (u32 line = 0; line < 2; ++line)
        {
            lines += panel.IsLineShown(line) ? "NUCT"[u32(entry->mLines[line])] : '-';
        }
        return lines;
    };
    const auto step = [&](f32 seconds)
    {
        for (; seconds > 0.01f; seconds -= 0.1f)
        {
            panel.Update(0.1f);
        }
        return see();
    };
    gObjectiveHooks = {};
    for (const EntityId id : {102, 101})
    {
        auto *objective = new Objective(id);
        objective->mContent.mNumber = id;
        objective->ReapplyState();
        objective->ReplicateState(kNoEntity, true);
    }
    const ObjectiveClient &first = *GetObjectiveList()[0], &second = *GetObjectiveList()[1];
    panel.Add(second, ObjectivePanel::Line::New);
    panel.Add(first); // a reminder, which stands before it
    EXPECT_EQ(see(), "--");
    EXPECT_EQ(step(0.6f), "101:T-");
    EXPECT_EQ(step(5.1f), "--");
    EXPECT_TRUE(panel.IsFlashing());
    EXPECT_EQ(step(0.6f), "102:N-");
    EXPECT_EQ(step(1), "102:NT");
    EXPECT_EQ(step(4.2f), "102:-T");
    panel.Remove(102);
    EXPECT_EQ(step(0.1f), "--");

    // A completed objective and the next one are shown together.
    Objective &done = *GetObjectives().FindClassInstance(101);
    done.SetObjectiveState(ObjectiveState::Completed);
    done.ReplicateState(kNoEntity, true);
    panel.Add(first);
    panel.Add(second, ObjectivePanel::Line::New);
    EXPECT_EQ(step(0.6f), "102:C-");
    EXPECT_EQ(step(1), "102:CT");
    EXPECT_EQ(step(4), "102:-T");
    EXPECT_EQ(step(5), "--");
    EXPECT_FALSE(panel.IsFlashing());

    // But not with a reminder: the next one may still come.
    panel.Add(first);
    panel.Add(second);
    EXPECT_EQ(step(0.6f), "101:C-");
}
}
