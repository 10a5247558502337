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
        model->GetModelPose();
        model->UpdateModelInstance();
    }
}

static void AddPerson(const char *model, const char *clip, const char *weapon, const Vector3 &place, f32 yaw)
{
    sModels.push_back(std::make_unique<ModelInstance>(HashName(model)));
    ModelInstance &person = *sModels.back();
    ASSERT_NE(person.GetPart(0), nullptr) << model;
    RayHit ground;
    ASSERT_TRUE(RayTestStaticWorld({.mStart = place, .mDirection = kWorldDown}, ground));
    person.SetModelTransform(place + kWorldDown * ground.mDistance, MatrixFromEulerAngles({0, yaw, 0}));
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(
        person.GetAnimationTree(), AnimationNode::Active | AnimationNode::Loop, 1, HashName(clip), nullptr);
    ASSERT_TRUE(player && player->GetClip()) << clip;
    player->RequestPlay();
    if (weapon)
    {
        auto *held = new ModelInstance(HashName(weapon));
        EXPECT_TRUE(AttachInstanceToLocator(person, held, HashName("RightHand"), true, 0)) << weapon;
    }
}

TEST(Models, StandInTheFort)
{
    GameDriver game({.mWidth = 640, .mHeight = 360});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    ASSERT_TRUE(game.Run("Player.FlyCam 1"));
    InsertRenderPassAfter(kPassVisibility, 7, SubmitModels);
    const char *wanted = std::getenv("VIEW");
    for (const FortView &view : GetFortViews())
    {
        if (std::string(view.mName).find(wanted ? wanted : "courtyard") == std::string::npos)
        {
            continue;
        }
        const Matrix3 turn = view.GetOrientation();
        const f32 yaw = std::atan2(turn.GetForward().x, turn.GetForward().z) + kPi;
        const auto place = [&](f32 ahead, f32 aside) {
            return view.mEye + Normalised({turn.GetForward().x, 0, turn.GetForward().z}) * ahead +
                   turn.GetRight() * aside;
        };
        AddPerson("soldier", "soldier_idle", "rifle", place(2.4f, -1), yaw + 0.4f);
        AddPerson("soldier", "soldier_idle_aimed", "rifle", place(3.4f, 0.8f), yaw + 1.2f);
        AddPerson("undead_0", "undead_idle", nullptr, place(4, 2.2f), yaw - 0.4f);
        AddPerson("heavy", "heavy_idle", nullptr, place(5.5f, -0.2f), yaw);
        AddPerson("soldier", "soldier_run_0", "rifle", place(9, -2.5f), yaw + 1.5f);
        ApplyCamera({view.mEye, turn});
        game.Wait(1, 0.2f);
        game.TakePicture("model_" + std::string(view.mName));
        sModels.clear();
    }
    RemoveRenderPass(7);
}
}
