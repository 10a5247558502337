// Models in the real game: the same light and fog as the world around them.

#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "data/fort/fort_plan.h"
#include "data/people/body_plan.h"
#include "effects/effects.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "effects/world/effect_attachment.h"
#include "game/objects/pickup.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"
#include "render/core/view_drivers.h"
#include "render/models/object_lighting.h"
#include "render/world/occlusion.h"
#include "render/world/visibility.h"
#include "resources/data_names.h"
#include "tests/render/model_fixture.h"
#include "tests/support/game_driver.h"

#include <memory>
#include <set>

namespace Kovra
{
/// Returns the light on a person from all sides.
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
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDrawsWorld = false});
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

/// Poses the model with a clip. Aiming, for example, bends the arms.
static void Pose(ModelInstance &model, const char *clip)
{
    AnimationClipPlayer *player = AddAnimationPlayerAutoId(
        model.GetAnimationTree(), AnimationNode::Active | AnimationNode::Loop, 1, HashName(clip), nullptr);
    ASSERT_TRUE(player && player->GetClip()) << clip;
    player->RequestPlay();
    model.GetModelPose(0.5f);
}

static f32 GetDistanceOutside(const Bounds &box, const Vector3 &place)
{
    const auto getAlong = [&](u32 axis) {
        return std::max({box[axis].mMin - place[axis], place[axis] - box[axis].mMax, 0.0f});
    };
    return Length3({getAlong(0), getAlong(1), getAlong(2)});
}

/// Compares the nearest box of a bone with the drawn vertices of the limbs.
TEST(Models, AreHitWhereTheirLimbsAreDrawn)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    ModelInstance soldier(HashName("soldier"));
    soldier.SetModelTransform({1, 2, 3}, MatrixFromEulerAngles({0, 1, 0}));
    Pose(soldier, "soldier_idle_aimed");
    SkinningPalette palette;
    BuildSkinningPalette(palette, soldier);
    const Matrix4 world = soldier.GetModelBoneMatrices().mWorld;
    const MeshRecord *mesh = GetModelMesh(*soldier.GetPart(0));
    ASSERT_NE(mesh, nullptr);
    constexpr u32 kArm[] = {kUpperArm, kUpperArmTwist, kForearm, kForearmTwist1, kForearmTwist2};
    u32 count = 0;
    f32 worst = 0, sum = 0;
    for (const SkinVertex &vertex : mesh->mVertices)
    {
        f32 share = 0;
        Vector3 place;
        for (u32 i = 0; i < 4; ++i)
        {
            const f32 weight = static_cast<f32>(vertex.mWeights[i]) / 255;
            const Vector4 bind = {HalfToFloat(vertex.mPosition[0]),
                                  HalfToFloat(vertex.mPosition[1]),
                                  HalfToFloat(vertex.mPosition[2]),
                                  1};
            place += Vector3(bind * palette.mMatrices[vertex.mBones[i]] * world) * weight;
            share += std::find(std::begin(kArm), std::end(kArm), vertex.mBones[i]) != std::end(kArm) ? weight : 0;
        }
        if (share < 0.95f)
        {
            continue;
        }
        f32 nearest = 1e9f;
        for (const u32 bone : kArm)
        {
            Bounds box;
            ModelPlace frame;
            if (soldier.GetBoneBounds(bone, box) && soldier.GetBoneModelSpaceTransform(i32(bone), frame, true))
            {
                nearest =
                    std::min(nearest, GetDistanceOutside(box, ToLocal(frame.mOrientation, place - frame.mPosition)));
            }
        }
        worst = std::max(worst, nearest);
        sum += nearest;
        ++count;
    }
    EXPECT_GT(count, 100u);
    EXPECT_LT(worst, 0.03f) << "mean " << sum / static_cast<f32>(count);
}

/// Returns how much of a box a person would see, tested with rays to a grid of its points. In cells of the occlusion
/// buffer.
static u32 CountSeenCells(const Vector3 &eye, const Bounds &box)
{
    constexpr u32 kSteps = 5;
    const RenderView &view = GetCurrentView();
    std::set<std::pair<i32, i32>> cells;
    for (u32 i = 0; i < kSteps * kSteps * kSteps; ++i)
    {
        const auto get = [&](u32 axis, u32 step)
        { return BlendValue(box[axis].mMin, box[axis].mMax, f32(step % kSteps) / (kSteps - 1)); };
        const Vector3 place = {get(0, i), get(1, i / kSteps), get(2, i / kSteps / kSteps)};
        const Vector3 seen = ToLocal(view.mOrientation, place - eye);
        const f32 x = seen.x / seen.z / view.mHorizontal.mTangent, y = seen.y / seen.z / view.mVertical.mTangent;
        Vector3 way = place - eye;
        const f32 distance = NormaliseVector3(way);
        RayHit hit;
        if (seen.z > 0.3f && std::fabs(x) < 1 && std::fabs(y) < 1 &&
            !RayTestStaticWorld({.mStart = eye, .mDirection = way, .mLength = distance}, hit))
        {
            cells.insert({i32((x + 1) * 128), i32((y + 1) * 72)});
        }
    }
    return static_cast<u32>(cells.size());
}

TEST(Models, NeverVanishWhileTheyCanBeSeen)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    std::vector<Vector3> places;
    for (const FortWay &way : GetFortWays())
    {
        places.insert(places.end(), way.mPlaces.begin(), way.mPlaces.end());
    }
    u32 hidden = 0;
    for (u32 trial = 0; trial < 400; ++trial)
    {
        const auto pick = [&] { return places[static_cast<u32>(RandomIntInRange(0, i32(places.size()) - 1))]; };
        const Vector3 eye = pick() + kWorldUp * RandomFloatInRange(0.8f, 2);
        const Vector3 feet = pick() + Vector3{RandomFloatInRange(-0.5f, 0.5f), 0, RandomFloatInRange(-0.5f, 0.5f)};
        if (Length3(feet - eye) < 3)
        {
            continue;
        }
        ApplyCamera({eye, MatrixFromDirection(feet + kWorldUp - eye)});
        UpdateOcclusionBuffer();
        const Bounds box = {{feet.x - 0.3f, feet.x + 0.3f}, {feet.y - 1.8f, feet.y}, {feet.z - 0.3f, feet.z + 0.3f}};
        if (!IsBoxVisible(box, false, true))
        {
            ++hidden;
            // A slit that is narrower than a cell may lie in two of them.
            EXPECT_LE(CountSeenCells(eye, box), 2u) << "from " << eye.x << ", " << eye.y << ", " << eye.z << " to "
                                                    << feet.x << ", " << feet.y << ", " << feet.z;
        }
    }
    EXPECT_GT(hidden, 50u) << "it saves work";
}

/// The model moves with the camera, so that nobody can get closer to it.
TEST(Models, CanBelongToTheSky)
{
    GameDriver game({.mWidth = 160, .mHeight = 90});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    PickupObjectClient *found = nullptr;
    for (PickupObjectClient *pickup : GetPickupClients())
    {
        found = found || !pickup->GetModel() ? found : pickup;
    }
    ASSERT_NE(found, nullptr);
    PhysicalObject *entity = FindPhysicalObject(found->GetId());
    ASSERT_NE(entity, nullptr);
    const auto isInSky = [&]
    {
        return found->GetModel()->mDrawFrame + 1 >= gFrameTimer.mFrameCounter &&
               Length3(found->GetModel()->GetPosition() - found->GetPosition() - GetCurrentView().mPosition) < 0.01f;
    };
    EXPECT_FALSE(isInSky());
    entity->SetStateFlag(PhysicalObject::Absent, true);
    game.Wait(0.3f);
    EXPECT_TRUE(isInSky());
    entity->SetStateFlag(PhysicalObject::Absent, false);
    game.Wait(0.3f);
    EXPECT_FALSE(isInSky());
}

/// The effect moves with the hand, and is removed when it has ended.
TEST(Models, CarryEffects)
{
    GameDriver game({.mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    ModelInstance soldier(HashName("soldier"));
    const NameHash smoke = HashName(Names::kMuzzleSmokeEffect);
    EXPECT_FALSE(AttachEffect(soldier, HashName("no such effect")));
    ASSERT_TRUE(AttachEffect(soldier, smoke, HashName("RightHand")));
    const auto *attachment = static_cast<const EffectAttachment *>(soldier.GetAttachments());
    soldier.SetModelTransform({5, 1, 2}, {});
    soldier.GetModelPose();
    ModelPlace hand;
    ASSERT_TRUE(soldier.FindModelLocator(HashName("RightHand"), hand, true));
    const EffectInstance *effect = FindEffect(attachment->GetEffect());
    ASSERT_NE(effect, nullptr);
    EXPECT_LT(Length3(effect->mPosition - hand.mPosition), 0.001f);
    ASSERT_TRUE(AttachEffectAtBone(soldier, smoke, kHead, {5, -0.8f, 2}, kWorldUp));
    const auto hasEnded = [&]
    {
        soldier.GetModelPose();
        return soldier.GetAttachments() == nullptr;
    };
    EXPECT_TRUE(game.WaitUntil(hasEnded));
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
    Pose(person, clip);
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
        AddPerson("drudge_0", "undead_idle", nullptr, place(4, 2.2f), yaw - 0.4f);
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
