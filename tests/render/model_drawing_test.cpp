#include "gui/elements/model_element.h"
#include "render/core/options.h"
#include "render/models/light_probes.h"
#include "render/models/model_shadows.h"
#include "render/models/skin_effects.h"
#include "render/models/xray_cutaway.h"
#include "render/screen/fog.h"
#include "tests/render/model_fixture.h"
#include "tests/render/world_fixture.h"
#include "tests/support/stored_picture.h"

#include <optional>

namespace Kovra
{
namespace
{
/// A yard with a wall, in which models stand.
class ModelDrawing : public WorldTest
{
protected:
    void SetUp() override
    {
        WorldTest::SetUp();
        StartModels();
        for (const auto &[name, colour] : {std::pair{"ground", Vector3{0.4f, 0.45f, 0.35f}},
                                           std::pair{"red", Vector3{0.8f, 0.15f, 0.1f}},
                                           std::pair{"blue", Vector3{0.1f, 0.2f, 0.8f}},
                                           std::pair{"glass", Vector3{0.2f, 0.9f, 0.4f}}})
        {
            mMaterials.push_back(MakeMaterial(name));
            mMaterials.back().mAlbedoModifier = colour;
        }
        mMaterials.back().mBlend = MaterialBlend::Alpha;
        mMaterials.push_back(MakeMaterial("water"));
        mMaterials.back().mIsWater = true;
        mMaterials.back().mWater.mFogColour = {0.02f, 0.15f, 0.2f, 1};
        WriteMaterialChunk(mFile, mMaterials);
        mMesh.AddBox({-20, 0, -20}, {20, 1, 20}, {.mMaterial = HashName("ground")});
        AddToYard();
        ASSERT_TRUE(WriteWorldMesh(mFile, mMesh, mMaterials));
        // Warm light from the left, little from the right.
        LightProbe probe = {{0, -1, 0}, {{0.5f, -0.3f, -0.1f, 0}, {0.45f, -0.25f, -0.1f, 0}, {0.4f, -0.15f, -0.1f, 0}}};
        WriteLightProbeChunk(mFile, MakeLightProbeTree({&probe, 1}));
        ASSERT_TRUE(WriteModel(mFile, MakePole(HashName("red")).GetDesc("pole")));
        const BoxModel blue = MakePole(HashName("blue"));
        ModelDesc thing = blue.GetDesc("thing");
        thing.mIsSkinned = false;
        ASSERT_TRUE(WriteModel(mFile, thing));
        BoxModel glass = MakePole(HashName("glass"));
        for (MeshVertex &vertex : glass.mVertices)
        {
            vertex.mOpacity = 0.5f;
        }
        ASSERT_TRUE(WriteModel(mFile, glass.GetDesc("glass")));
        Load(mFile);
        ApplyCamera({.mPosition = {0, -1.8f, -7}, .mOrientation = {}, .mFov = 1});
        sModels.clear();
        InsertRenderPassAfter(kPassVisibility, 7, SubmitModels);
    }

    void TearDown() override
    {
        RemoveRenderPass(7);
        sModels.clear();
        ClearModels();
        WorldTest::TearDown();
    }

    virtual void AddToYard() {}

    static ModelInstance &Add(const char *name, const Vector3 &position)
    {
        sModels.push_back(std::make_unique<ModelInstance>(HashName(name)));
        sModels.back()->SetModelTransform(position, {});
        return *sModels.back();
    }

    static void SubmitModels()
    {
        for (const auto &model : sModels)
        {
            model->UpdateModelInstance();
        }
    }

    static inline std::vector<std::unique_ptr<ModelInstance>> sModels;
    std::vector<MaterialRecord> mMaterials;
    ChunkFileWriter mFile;
    WorldMesh mMesh;
};

TEST_F(ModelDrawing, SkinnedRigidAndTranslucentModelsStandInTheYard)
{
    ModelInstance &bent = Add("pole", {-2, 0, 0});
    const BendBone bend(bent, 1, {0, 0, 1}, -0.9f);
    const BendBone back(bent, 2, {0, 0, 1}, 1.2f);
    ASSERT_TRUE(AttachInstanceToLocator(bent, new ModelInstance(HashName("thing")), HashName("top"), true, 0));
    auto *atBone = new InstanceAttachment(new ModelInstance(HashName("thing")), true);
    ASSERT_TRUE(atBone->AttachToBone(bent, {{0, -0.5f, 0}, QuaternionFromAxisAngle({0, 0, 1}, kPi / 2)}, 1, true));
    Add("thing", {1, 0, 0});
    ModelInstance &leaning = Add("thing", {2.2f, 0, 2});
    const BendBone lean(leaning, 1, {1, 0, 0}, 0.8f);
    Add("glass", {-0.3f, 0, -2});
    RenderGameFrame();
    ExpectStoredPicture(Capture(), "models");
}

/// Coarser levels are bluer. Each group belongs to a slot.
TEST_F(ModelDrawing, LevelsGoByDistanceAndGroupsCanBeHidden)
{
    BoxModel near;
    near.mBones.push_back({});
    near.AddBox({-0.3f, -1, -0.3f}, {0.3f, 0, 0.3f}, HashName("red"), 0);
    near.AddBox({-0.2f, -1.6f, -0.2f}, {0.2f, -1, 0.2f}, HashName("red"), 0, 20);   // shown at first
    near.AddBox({-0.6f, -0.7f, -0.1f}, {0.6f, -0.5f, 0.1f}, HashName("red"), 0, 3); // hidden at first
    BoxModel far;
    far.AddBox({-0.3f, -1.6f, -0.3f}, {0.3f, 0, 0.3f}, HashName("blue"), 0);
    const ModelLevel level = {.mName = "statue_1", .mDistance = 6, .mMesh = far.GetMesh()};
    ModelDesc desc = near.GetDesc("statue");
    desc.mLevels = {&level, 1};
    ASSERT_TRUE(LoadModel(desc));
    const ModelResource *statue = FindModelResource(HashName("statue"));
    ASSERT_NE(statue, nullptr);

    const f32 border = 6 / GetCurrentView().mLodFactor;
    EXPECT_EQ(SelectModelLod(*statue, border * 0.99f), statue);
    EXPECT_EQ(SelectModelLod(*statue, border * 1.01f), statue->mNextLevel);
    EXPECT_EQ(statue->mNextLevel->mPreviousLevel, statue);
    gGraphicsOptions.mLodMultiplier = 2;
    EXPECT_EQ(SelectModelLod(*statue, border * 1.5f), statue);
    gGraphicsOptions.mLodMultiplier = 1;

    Add("statue", {-2, 0, -3});
    ModelInstance &armed = Add("statue", {0, 0, -3});
    armed.SetGroupShown(3, true);
    ModelInstance &headless = Add("statue", {1.5f, 0, -3});
    headless.SetGroupShown(20, false);
    Add("statue", {3, 0, 6});
    RenderGameFrame();
    ExpectStoredPicture(Capture(), "model_levels");
}

/// Drawn over the middle of the finished picture.
TEST_F(ModelDrawing, MenusShowModelsInViewsOfTheirOwn)
{
    static ModelElement *sElement;
    ModelElement element, inside;
    sElement = &element;
    inside.SetModel(HashName("thing"), 0, 1);
    inside.Update(0);
    static_cast<ModelInstance *>(inside.GetShownModel())->SetModelTransform({0, -0.4f, 0}, {});
    element.SetModel(HashName("pole"), 0, 1);
    element.mSettings.mCameraPosition = {0, -1.5f, -7};
    element.mSettings.mModelRotation = {0, 0.6f, 0};
    element.Update(0);
    const auto draw = []
    {
        const Rect rects[] = {{{20, 20}, {100, 160}}, {{120, 20}, {200, 160}}, {{220, 20}, {300, 160}}};
        sElement->DrawContent(0, rects[0]);
        sElement->Update(0.5f);
        sElement->DrawContent(0, rects[1]); // cut open half way
        sElement->SetCut({});
        sElement->mSettings.mIsOrthographic = true;
        sElement->mSettings.mViewScale = 2;
        sElement->DrawContent(0, rects[2]);
    };
    element.SetCut({.mStartBone = 0,
                    .mEndBone = 1,
                    .mRadius = 0.4f,
                    .mRadiusSeconds = 0.5f,
                    .mWaySeconds = 1,
                    .mInside = &inside});
    InsertRenderPassAfter(kPassGuiDraw, 8, draw);
    RenderGameFrame();
    RemoveRenderPass(8);
    ExpectStoredPicture(Capture(), "model_views");
}

/// Draws instances with its own functions, in both halves of the frame.
template <class Draw>
class TestHook final : public DrawHook
{
public:
    TestHook(ModelInstance &instance, Draw draw) : mInstance(instance), mDraw(draw) {}
    bool TakeInstance(ModelInstance &instance) override { return &instance == &mInstance; }
    void OnOpaqueDrawn() override { mDraw(mInstance); }
    void OnTranslucentDrawn() override { mDraw(mInstance); }

private:
    ModelInstance &mInstance;
    Draw mDraw;
};

/// The model is invisible above a plane, with a glowing rim, and the scene behind it shimmers.
class VanishingEffect final : public SkinEffect
{
public:
    bool FillParams(SkinEffectParams &params) override
    {
        params = {.mOffset = {0.04f, 0.04f, 0, 0.2f},
                  .mPlane = {0, -1, 0, -mHeight},
                  .mTransitionColour = {4, 1.5f, 0.2f, 1},
                  .mSizes = {0.25f, 0.1f},
                  .mUseNoise = 1,
                  .mUsePlane = 1};
        return true;
    }
    bool DrawsNothing() const override { return mIsHidden; }

    f32 mHeight = 2;
    bool mIsHidden = false;
};

TEST_F(ModelDrawing, ModelsVanishShimmerAndAreCutOpen)
{
    VanishingEffect vanishing, shimmering;
    shimmering.mDistortionRange = 100;
    shimmering.mHeight = 9;
    shimmering.mIsHidden = true;
    ModelInstance &first = Add("pole", {-2.5f, 0, 0});
    ModelInstance &second = Add("pole", {0, 0, 0});
    ModelInstance &third = Add("pole", {2, 0, 0});
    Add("thing", {0.2f, 0, 1});
    Add("pole", {-1.2f, 0, 0}).SetModelUserWord(0.6f, false);
    ModelInstance inner(HashName("thing"));
    inner.SetModelTransform({2, -0.7f, 0}, {});
    const std::unique_ptr<EffectHandleObject> handle(CreateEffectHandleObject(EffectHandleObject::kXRay));
    EXPECT_EQ(CreateEffectHandleObject(2), nullptr);
    auto &xray = static_cast<XRayCutaway &>(*handle);
    xray.SetCutStart({2, -2.5f, -0.3f});
    xray.SetCutEnd({2, -1, -0.3f});
    xray.SetSecondCutRadius(0);
    xray.mFirstRadius = 0.35f;
    xray.mInnerModel = &inner;

    TestHook vanish(first, [&](ModelInstance &model) { DrawSkinEffectEntity(vanishing, model); });
    TestHook shimmer(second, [&](ModelInstance &model) { DrawSkinEffectEntity(shimmering, model); });
    TestHook cut(third, [&](ModelInstance &model) { xray.DrawHandledModel(model); });
    static std::vector<DrawHook *> sHooks;
    sHooks = {&vanish, &shimmer, &cut};
    const auto submit = []
    {
        for (u32 i = 0; i < sHooks.size(); ++i)
        {
            PushDrawHook(*sHooks[i]);
            sModels[i]->UpdateModelInstance();
            EXPECT_EQ(PopDrawHook(), sHooks[i]);
        }
        EXPECT_EQ(GetDrawItems().mCount, 0u);
        sModels[3]->UpdateModelInstance();
        sModels[4]->UpdateModelInstance(); // half gone
    };
    RemoveRenderPass(7);
    InsertRenderPassAfter(kPassVisibility, 7, submit);
    RenderGameFrame();
    ExpectStoredPicture(Capture(), "model_effects");
}

TEST_F(ModelDrawing, MistMayBelongToThings)
{
    MaterialRecord mist = MakeMaterial("mist");
    mist.mBlend = MaterialBlend::Alpha;
    mist.mFlags = kMaterialIsSoft;
    ChunkFileWriter file;
    WriteMaterialChunk(file, {&mist, 1});
    ASSERT_TRUE(WriteModel(file, MakePole(mist.mHash).GetDesc("mist")));
    Load(file);
    const auto getMiddle = []
    {
        RenderGameFrame();
        const Picture picture = Capture();
        return picture.At(picture.mWidth / 2, picture.mHeight * 2 / 3);
    };
    const u32 ground = getMiddle();
    Add("mist", {0, 0, -4});
    EXPECT_NE(getMiddle(), ground);
}

/// A pool on the left, and a wall on the right.
class ModelSurroundings : public ModelDrawing
{
    void AddToYard() override
    {
        mMesh.AddQuad({-20, -1.2f, -3}, {18.5f, 0, 0}, {0, 0, 6}, {.mMaterial = HashName("water"), .mOpacity = 0.6f});
        mMesh.AddBox({1, -2.2f, -2}, {4, 0, -1.8f}, {.mMaterial = HashName("blue")});
    }
};

TEST_F(ModelSurroundings, StandInWaterInFogAndAreSeenThroughWalls)
{
    StartFog();
    SetFogSwitch(true);
    SetFogColour({0.6f, 0.65f, 0.7f, 1});
    SetFogStart(6);
    SetFogEnd(24);
    Add("pole", {-2.6f, 0, 0});
    Add("pole", {-0.5f, 0, 2});
    Add("pole", {0.6f, 0, 9});
    ModelInstance &hidden = Add("pole", {2.3f, 0, 0});
    ModelInstance inner(HashName("thing"));
    inner.SetModelTransform({2.3f, 0.4f, 0}, {});
    const std::unique_ptr<EffectHandleObject> handle(CreateEffectHandleObject(EffectHandleObject::kXRay));
    auto &xray = static_cast<XRayCutaway &>(*handle);
    xray.SetCutStart({2.3f, -1.8f, 0});
    xray.SetCutEnd({2.3f, -0.8f, 0});
    xray.SetSecondCutRadius(0);
    xray.mFirstRadius = 0.4f;
    xray.mInnerModel = &inner;
    TestHook cut(hidden, [&](ModelInstance &model) { xray.DrawHandledModel(model); });
    static DrawHook *sHook;
    sHook = &cut;
    RemoveRenderPass(7);
    InsertRenderPassAfter(kPassVisibility,
                          7,
                          []
                          {
                              PushDrawHook(*sHook);
                              SubmitModels();
                              PopDrawHook();
                          });
    RenderGameFrame();
    ResetFog();
    ExpectStoredPicture(Capture(), "model_surroundings");
}

TEST_F(ModelDrawing, ShadowsAreThoseOfThePose)
{
    constexpr u32 kSize = 64;
    ModelInstance &model = Add("pole", {0, 0, 5});
    std::optional<BendBone> bend(std::in_place, model, 1, Vector3{0, 0, 1}, kPi / 2); // to the right
    TextureViews map;
    CreateTextureViews(map,
                       {.mWidth = kSize, .mHeight = kSize, .mFormat = PixelFormat::R32Typeless, .mBind = kBindDepth});
    const RenderLockScope lock;
    const Ref<TextureView> depth =
        GraphicsDevice::CreateView(map.mTexture, {.mUse = kBindDepth, .mFormat = PixelFormat::D32Float});
    gContext->SetTargets(nullptr, 0, depth);
    gContext->ClearDepth(depth, 1, 0);
    gContext->SetViewport({.mWidth = kSize, .mHeight = kSize});
    gContext->SetDepth();
    gContext->SetRaster(kWorldRaster);
    BeginModelShadows(OrthographicMatrix(8, 8, 0, 10)); // from z = 0 to 10, 8 texels a metre
    SubmitModelShadow(model);
    std::vector<f32> texels(kSize * kSize);
    ASSERT_TRUE(gContext->ReadTexture(map.mTexture, texels.data(), kSize * kSize * 4));
    const auto getDepth = [&](f32 x, f32 y) { return texels[u32(32 + y * 8) * kSize + u32(32 + x * 8)]; };
    EXPECT_NEAR(getDepth(0, -0.5f), 0.48f, 0.01f);
    EXPECT_NEAR(getDepth(1.5f, -1), 0.48f, 0.01f); // the end of the bent pole
    EXPECT_EQ(getDepth(0, -2.5f), 1);              // where it would stand

    // Another pose within the same frame takes effect at once.
    bend.reset();
    model.InvalidateModelCaches();
    SubmitModelShadow(model);
    ASSERT_TRUE(gContext->ReadTexture(map.mTexture, texels.data(), kSize * kSize * 4));
    EXPECT_NEAR(getDepth(0, -2.5f), 0.48f, 0.01f);
    gContext->SetTargets(nullptr, 0, nullptr);
}
}
}
