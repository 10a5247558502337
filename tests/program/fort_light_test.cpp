// The light of the fort, as the real program shows it.

#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/container_entity.h"
#include "render/lights/light_tree.h"
#include "render/models/object_lighting.h"
#include "render/world/world_geometry.h"
#include "resources/data_names.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"

namespace Kovra
{
static const GameOptions kSmallPicture = {.mWidth = 160, .mHeight = 90};

/// Returns the mean colour of the next frame, 0 to 255.
static Vector3 Look(GameDriver &game)
{
    game.Frame();
    const Picture picture = CaptureScreen();
    Vector3 sum;
    for (size_t first = 0; first < picture.mBytes.size(); first += 4)
    {
        sum += Vector3{f32(picture.mBytes[first]), f32(picture.mBytes[first + 1]), f32(picture.mBytes[first + 2])};
    }
    return sum / f32(picture.mWidth * picture.mHeight);
}

static void GoTo(const char *name)
{
    LookAlong(*FindFortView(name));
}

TEST(FortLight, SunAndLampsAddWarmLight)
{
    GameDriver game(kSmallPicture);
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    gViewTuning.mAdaptationRate = 0;

    GoTo("wall_walk"); // with the sun behind
    const Vector3 withSun = Look(game);
    ASSERT_TRUE(GetCurrentGlobalLight());
    GetCurrentGlobalLight()->mColour = {};
    const Vector3 sun = withSun - Look(game);
    EXPECT_GT(sun.x, 1);
    EXPECT_GT(sun.x, 2 * sun.z);

    GoTo("cellar");
    const Vector3 withLamps = Look(game);
    ASSERT_TRUE(game.Run("Render.Enable.Photons 0"));
    const Vector3 lamps = withLamps - Look(game);
    EXPECT_GT(lamps.x, 5);
    EXPECT_GT(lamps.x, lamps.z);
}

TEST(FortLight, EyeGetsUsedToTheHallAndIsDazzledOutside)
{
    GameDriver game(kSmallPicture);
    ASSERT_TRUE(game.StartFlight(Names::kFortLevel));
    const auto measureChangeAt = [&game](const char *view)
    {
        GoTo(view);
        const f32 atFirst = Look(game).y;
        game.Wait(3, 0.2f);
        return Look(game).y / atFirst;
    };
    measureChangeAt("courtyard");
    EXPECT_GT(measureChangeAt("hall"), 1.1f);
    EXPECT_LT(measureChangeAt("tower"), 0.9f);
}

static bool IsAnyLampDark()
{
    return static_cast<bool>(GetWorldInstances().mVertexBuffers[0].mOtherColours);
}

/// Returns the light on a character who has been there for a while.
static f32 GetLight(ObjectLightingRecord &record, const Vector3 &place)
{
    MoveLightingRecord(record, place);
    UpdateObjectLighting(record, false);
    return gObjectLighting.mAmbient.mRed.w;
}

/// Returns the number of lanterns.
static u32 ShootAllLanterns()
{
    std::vector<EntityId> lanterns;
    for (const ContainerEntity *container : GetContainers())
    {
        if (container->GetTemplateId() == HashName("Lantern.Object"))
        {
            lanterns.push_back(container->GetId());
        }
    }
    for (const EntityId lantern : lanterns)
    {
        DamageEvent event = MakeDamageEvent(0, lantern, 100);
        event.mPosition = FindContainer(lantern)->GetPlace();
        SendDamageEvent(event);
    }
    return static_cast<u32>(lanterns.size());
}

TEST(FortLight, ShotLanternsTakeTheirLightWithThem)
{
    GameDriver game(kSmallPicture);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    game.Wait(1, 0.05f);
    EXPECT_FALSE(IsAnyLampDark());
    const Vector3 besideOne = At(-5.7f, 11.4f, -2); // in the cellar
    ObjectLightingRecord barrel;
    const f32 before = GetLight(barrel, besideOne);
    ASSERT_GT(ShootAllLanterns(), 3u);
    game.Wait(0.3f, 0.05f);
    EXPECT_TRUE(IsAnyLampDark());
    EXPECT_LT(GetLight(barrel, besideOne), before / 2) << "it stands still";

    ASSERT_TRUE(game.ReachCheckpoint());
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && game.ReachPlay());
    game.Frame();
    EXPECT_TRUE(IsAnyLampDark());
    ASSERT_TRUE(game.Run("Core.Restart") && game.Frame() && game.ReachPlay());
    game.Frame();
    EXPECT_FALSE(IsAnyLampDark());
}

/// Objects beside a lantern, lit and after it has been shot: lantern_0.png and lantern_1.png.
TEST(FortLight, DISABLED_LanternsLook)
{
    GameDriver game({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    AddEnemy("Drudge", At(-7, 12.3f, -3.7f));
    AddEnemy("Rifleman", At(-5.2f, 14.2f, -3.7f));
    game.Wait(0.5f);
    const FortView &view = *FindFortView("cellar");
    LookFrom(game, view.mEye, view.mEye + view.GetOrientation().GetForward(), "lantern_0");
    ShootAllLanterns();
    game.Wait(0.5f);
    LookFrom(game, view.mEye, view.mEye + view.GetOrientation().GetForward(), "lantern_1");
}
}
