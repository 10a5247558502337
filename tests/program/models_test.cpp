// Models in the real game: the same light and fog as the world around them.

#include "data/level/fort_plan.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view_drivers.h"
#include "render/models/object_lighting.h"
#include "resources/data_names.h"
#include "tests/render/model_fixture.h"
#include "tests/support/game_driver.h"

#include <memory>

namespace Kovra
{
/// What falls on a person from all sides.
static f32 GetBrightness(ObjectLightingRecord &record, const Vector3 &feet)
{
    MoveLightingRecord(record, feet + kWorldUp);
    UpdateObjectLighting(record, false);
    const AmbientLight &light = gObjectLighting.mAmbient;
    return light.mRed.w + light.mGreen.w + light.mBlue.w;
}

TEST(Models, GetDarkerAndBrighterOnTheirWayWithoutAJump)
{
    constexpr f32 kStep = 0.1f;
    GameDriver game({.mWidth = 160, .mHeight = 90});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    f32 darkest = 1e9f, brightest = 0;
    for (const FortWay &way : GetFortWays())
    {
        ObjectLightingRecord record;
        f32 last = GetBrightness(record, way.mPlaces[0]);
        for (u32 i = 0; i + 1 < way.mPlaces.mCount; ++i)
        {
            const f32 length = Length3(way.mPlaces[i + 1] - way.mPlaces[i]);
            for (f32 done = 0; done < length; done += kStep)
            {
                const Vector3 feet = LerpVector3(way.mPlaces[i], way.mPlaces[i + 1], done / length);
                const f32 light = GetBrightness(record, feet);
                EXPECT_NEAR(light, last, 0.08f) << way.mName << ", " << i << ", " << done;
                darkest = std::min(darkest, light);
                brightest = std::max(brightest, light);
                last = light;
            }
        }
    }
    EXPECT_LT(darkest, brightest / 3); // the stairs to the cellar, and the sun on the wall
}

static std::vector<std::unique_ptr<ModelInstance>> sModels;

static void SubmitModels()
{
    for (const auto &model : sModels)
    {
        model->UpdateModelInstance();
    }
}

TEST(Models, StandInTheFort)
{
    GameDriver game({.mWidth = 640, .mHeight = 360});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    const char *name = std::getenv("MODEL") ? std::getenv("MODEL") : "pole";
    if (!FindModelResource(HashName(name)))
    {
        ASSERT_TRUE(LoadModel(MakePole().GetDesc("pole")));
        name = "pole";
    }
    InsertRenderPassAfter(kPassVisibility, 7, SubmitModels);
    for (const FortView &view : GetFortViews())
    {
        if (std::getenv("VIEW") && std::string(view.mName).find(std::getenv("VIEW")) == std::string::npos)
        {
            continue;
        }
        const Matrix3 turn = view.GetOrientation();
        for (u32 i = 0; i < 3; ++i)
        {
            const Vector3 aside = turn.GetRight() * (static_cast<f32>(i) * 1.6f - 1.6f);
            const Vector3 place = view.mEye + turn.GetForward() * (3.0f + 3 * static_cast<f32>(i)) + aside;
            sModels.push_back(std::make_unique<ModelInstance>(HashName(name)));
            sModels.back()->SetModelTransform(
                FindGroundBelow(place), MatrixFromEulerAngles({0, kPi + 0.6f * static_cast<f32>(i), 0}) * Matrix3());
        }
        ApplyCamera({view.mEye, turn});
        game.Wait(1, 0.2f);
        game.TakePicture("model_" + std::string(view.mName));
        sModels.clear();
    }
    RemoveRenderPass(7);
}
}
