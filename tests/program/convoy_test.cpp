// The mission in the valley: three lorries on their way to the fort.

#include "data/column/column_mission.h"
#include "data/column/convoy.h"
#include "data/column/valley.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/vehicles/vehicle_client.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace Kovra
{
namespace
{
class Convoy : public testing::Test
{
protected:
    static constexpr f32 kFrame = 1.0f / 20;

    void Start(const GameOptions &options)
    {
        mGame = std::make_unique<Player>(options);
        ASSERT_TRUE(mGame->ReachFrontEnd());
        ASSERT_TRUE(mGame->StartLevel("Column/Column_LVL02"));
    }
    static f32 GetNorth(u32 lorry)
    {
        const Vehicle *vehicle = FindVehicle(kFirstConvoyLorryId + lorry);
        return vehicle ? vehicle->GetPosition().z : 0;
    }

    std::unique_ptr<Player> mGame;
};
}

TEST_F(Convoy, DISABLED_DrivesToTheFort)
{
    Start(kQuick);
    f32 shown = 0, highest = 0;
    for (f32 time = 0; time < 400 && GetNorth(2) < 1170; time += kFrame)
    {
        mGame->Frame(kFrame);
        for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
        {
            const Vector3 place = FindVehicle(kFirstConvoyLorryId + lorry)->GetPosition();
            highest = std::max(highest, -place.y - GetValleyHeight(place.x, place.z));
        }
        if (time >= shown)
        {
            std::printf("%3.0f s:", static_cast<f64>(time));
            for (u32 lorry = 0; lorry < kConvoyLorries; ++lorry)
            {
                const Vector3 place = FindVehicle(kFirstConvoyLorryId + lorry)->GetPosition();
                std::printf("  %.0f (%+.1f)",
                            static_cast<f64>(place.z),
                            static_cast<f64>(place.x - FindRoadMiddle(place.z)));
            }
            std::printf("\n");
            shown += 5;
        }
    }
    EXPECT_GE(GetNorth(2), 1170);
    EXPECT_LT(highest, 0.5f);
    EXPECT_EQ(mGame->TakeOutput(), "");
}

/// For people: build/pictures/valley_*.png. VIEW=name takes one of them.
TEST_F(Convoy, DISABLED_Looks)
{
    Start({.mWidth = 960, .mHeight = 540, .mDrawsWorld = false});
    const auto near = [](f32 north, f32 aside, f32 height) { return FindPlaceByRoad(north, aside) + kWorldUp * height; };
    const auto at = [](f32 x, f32 z, f32 height) { return OnValleyGround(x, z) + kWorldUp * height; };
    const struct
    {
        const char *mName;
        Vector3 mEye, mTarget;
    } views[] = {
        {"start", near(-4, 1, 1.7f), near(60, 0, 2)},
        {"lorries", near(52, 5, 1.7f), near(30, 0, 1.5f)},
        {"road", near(180, 0, 1.7f), near(240, 0, 2)},
        {"ford_bay", near(318, 2, 1.7f), near(400, 0, 2)},
        {"ford", near(356, 1, 1.7f), at(10, 408, 3)},
        {"mill", near(392, -6, 1.7f), at(13, 411, 4)},
        {"brook", near(376, 3, 1.6f), near(380, 40, 0)},
        {"mill_inside", at(10, 410, 1.6f), at(15.5f, 409, 1)},
        {"bend", near(500, 0, 1.7f), near(580, 0, 2)},
        {"sawmill", near(618, 2, 1.7f), at(-39, 641, 3)},
        {"sawmill_inside", at(-34, 640, 1.7f), at(-42, 644, 1)},
        {"quarry", near(832, 0, 1.7f), at(40, 860, 3)},
        {"quarry_inside", at(28, 850, 1.7f), at(48, 862, 4)},
        {"ledge", at(57, 866, 1.7f), near(1060, 0, 1)},
        {"below_pass", near(960, 0, 1.7f), near(1060, 0, 2)},
        {"pass", near(1080, 0, 1.7f), near(1180, 0, 2)},
        {"fort", near(1196, 0, 1.7f), kFortInValley + At(0, 0, 8)},
        {"above", near(300, -60, 70), near(420, 0, 0)},
        {"far_above", near(700, -90, 90), near(860, 20, 0)},
    };
    const char *chosen = std::getenv("VIEW");
    for (const auto &view : views)
    {
        if (!chosen || std::string(view.mName).starts_with(chosen))
        {
            LookFrom(*mGame, view.mEye, view.mTarget, std::string("valley_") + view.mName);
        }
    }
    EXPECT_EQ(mGame->TakeOutput(), "");
}
}
