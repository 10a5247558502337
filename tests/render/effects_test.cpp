#include "render/screen/effects.h"

#include "core/maths/random.h"
#include "tests/render/scene_fixture.h"

namespace Kovra
{
namespace
{
void (*sEffect)();
Ref<TextureView> sTexture; // for effects that take one

class ScreenEffects : public SceneTest
{
protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        sEffect = nullptr;
        InsertRenderPassAfter(kPassScreenEffects,
                              10,
                              []
                              {
                                  if (sEffect)
                                  {
                                      sEffect();
                                      CopySceneToOutput();
                                  }
                              });
    }

    void TearDown() override
    {
        sTexture = nullptr;
        SceneTest::TearDown();
    }

    static Picture Show(void (*effect)())
    {
        sEffect = effect;
        RenderGameFrame();
        return Capture();
    }
};

Ref<TextureView> MakeTexture(u32 width, u32 height, const std::vector<u32> &texels, PixelFormat format)
{
    const PixelData data = {.mData = texels.data(), .mRowPitch = width * 4};
    const Ref<Texture> texture =
        GraphicsDevice::CreateTexture({.mWidth = width, .mHeight = height, .mFormat = format}, &data);
    return GraphicsDevice::CreateView(texture);
}

template <class Constants>
void DrawStep(EffectShader effect, const Constants &constants)
{
    BindEffectConstants(2, constants);
    BeginScreenEffectStep();
    SetBlendMode(BlendMode::Off);
    BindEffect(effect);
    DrawScreenEffectTriangle();
}

/// A cubic curve near x^(1 / gamma).
GammaConstants MakeGamma(f32 gamma)
{
    const f32 start = 10 * std::pow(0.1f, 1 / gamma);
    const f32 end = 10 * (1 - std::pow(0.9f, 1 / gamma));
    const auto all = [](f32 value) { return Vector4{value, value, value, 1}; };
    return {{all(0), all(start), all(3 - 2 * start - end), all(start - 2 + end)}};
}

void ColourMap()
{
    sTexture = MakeTexture(3, 1, {0xFF400000, 0xFF0060C0, 0xFFA0FFFF}, PixelFormat::RGBA8Srgb);
    gContext->SetTexture(ShaderStage::Pixel, 1, sTexture);
    DrawStep(EffectShader::ColourMap, ColourMapConstants{1});
}

template <bool kIsOn>
void DoubleVision()
{
    constexpr f32 kOffset = kIsOn ? 0.03f : 0;
    constexpr f32 kZoom = 1 / (1 + kOffset);
    const FrameSize &size = GetFrameSize();
    const Vector2 pixel = {1 / static_cast<f32>(size.mWidth), 1 / static_cast<f32>(size.mHeight)};
    DrawStep(EffectShader::DoubleVision,
             DoubleVisionConstants{.mOffset1 = {kOffset, kOffset / 3},
                                   .mOffset2 = {-kOffset, -kOffset / 3},
                                   .mAdd = pixel * (1 - kZoom),
                                   .mMultiply = pixel * (2 * kZoom - 1)});
}

void Noise()
{
    RandomState random;
    std::vector<u32> texels(64 * 64);
    for (u32 &texel : texels)
    {
        texel = (StepRandom(random) >> 8 & 255) * 0x010101;
    }
    sTexture = MakeTexture(64, 64, texels, PixelFormat::RGBA8Unorm);
    BindEffectConstants(2, NoiseConstants{.mRepeats = {8, 4}, .mIntensity = 0.5f});
    gContext->SetTexture(ShaderStage::Pixel, 1, sTexture);
    SetBlendMode(BlendMode::MultiplyAndAdd);
    BindEffect(EffectShader::Noise);
    DrawScreenEffectTriangle();
}

/// A quarter of a turn, in the middle of the picture.
void BlendTexture(BlendMode mode, f32 colourMode)
{
    sTexture = MakeTexture(2, 2, {0xFF0000FF, 0xFFFFFFFF, 0xFF00FF00, 0x00000000}, PixelFormat::RGBA8Unorm);
    BindEffectConstants(2, TextureBlendConstants{.mAmount = 0.7f, .mColourMode = colourMode});
    BindEffectConstants(3, TextureMaskVSConstants{{{0, 1, 0, 0}, {-1, 0, 0, 0}, {0, 0, 1, 0}}});
    gContext->SetTexture(ShaderStage::Pixel, 1, sTexture);
    SetBlendMode(mode);
    BindEffect(EffectShader::TextureBlend);
    DrawMaskTriangle();
}

template <bool kIsOn>
void RadialBlur()
{
    RadialBlurConstants constants;
    if (kIsOn)
    {
        constants.mWeights = {0.25f, 0.28125f, 0.28125f, 0.1875f};
    }
    for (const bool isVertical : {false, true})
    {
        for (u32 k = 0; k < 4; ++k)
        {
            const f32 pull = 1 - (k == 0 ? 0 : 0.015f * static_cast<f32>(2 * k - 1));
            Matrix4 &matrix = constants.mTransforms[k];
            matrix.m[0][0] = 0.5f * (isVertical ? 1 : pull);
            matrix.m[1][1] = -0.5f * (isVertical ? pull : 1);
            matrix.m[3][0] = 0.5f;
            matrix.m[3][1] = 0.5f;
        }
        BindEffectConstants(2, constants);
        BeginScreenEffectStep();
        SetBlendMode(BlendMode::Off);
        BindEffect(EffectShader::RadialBlur);
        DrawRadialBlurTriangle();
    }
}

template <EffectShader kLens, bool kIsOn = true>
void FishEye()
{
    constexpr f32 kFov = kPi / 2;
    sTexture = MakeTexture(1, 1, {0xFFFFFFFF}, PixelFormat::RGBA8Unorm);
    gContext->SetTexture(ShaderStage::Pixel, 1, sTexture);
    BindEffectConstants(3, TextureMaskVSConstants());
    BindEffectConstants(2,
                        FishEyeConstants{.mHalfFov = kFov / 2,
                                         .mStrength = kIsOn ? 1.0f : 0.0f,
                                         .mInverseTanHalfFov = 1 / std::tan(kFov / 2),
                                         .mSinQuarterFov = std::sin(kFov / 4),
                                         .mTanQuarterFov = std::tan(kFov / 4)});
    BeginScreenEffectStep();
    SetBlendMode(BlendMode::Off);
    BindEffect(kLens);
    DrawMaskTriangle();
}

/// From one picture into another. What is bound as target can't be read, so the textures come after it.
void DrawBetween(EffectShader effect, TextureView *target, TextureView *source, u32 slot = 0)
{
    const TextureDesc &desc = target->GetTexture()->GetDesc();
    gContext->SetTarget(target);
    gContext->SetViewport({.mWidth = static_cast<f32>(desc.mWidth), .mHeight = static_cast<f32>(desc.mHeight)});
    gContext->SetTexture(ShaderStage::Pixel, slot, source);
    SetBlendMode(BlendMode::Off);
    BindEffect(effect);
    DrawScreenEffectTriangle(true);
}

void Bloom()
{
    const TextureViews &blur1 = GetEffectTarget(EffectTarget::BloomBlur1);
    const TextureViews &blur2 = GetEffectTarget(EffectTarget::BloomBlur2);
    AdvancedBloomConstants constants = {.mBlurSize = MakeSizeConstants(blur1.mTexture),
                                        .mPictureSize = MakeSizeConstants(GetSceneCopyTarget().mTexture),
                                        .mThreshold = {0.5f, 0.5f, 0.5f, 0},
                                        .mOutputColour = {1, 0.6f, 0.2f, 1},
                                        .mSaturation = 0.5f,
                                        .mInputScale = 2};
    {
        const TargetScope scope;
        BindEffectConstants(2, constants);
        DrawBetween(EffectShader::BloomThreshold, blur1.mTargetView, GetSceneColourView());
        for (u32 pass = 0; pass < 4; ++pass)
        {
            constants.mUvOffset = {
                pass % 2 == 0 ? 3 * constants.mBlurSize.z : 0, pass % 2 == 0 ? 0 : 3 * constants.mBlurSize.w, 0, 0};
            BindEffectConstants(2, constants);
            DrawBetween(EffectShader::BloomBlur,
                        pass % 2 == 0 ? blur2.mTargetView : blur1.mTargetView,
                        pass % 2 == 0 ? blur1.mShaderView : blur2.mShaderView);
        }
    }
    gContext->SetTexture(ShaderStage::Pixel, 0, blur1.mShaderView);
    SetBlendMode(BlendMode::Additive);
    BindEffect(EffectShader::BloomOutput);
    DrawScreenEffectTriangle();
}

void DepthOfField()
{
    const TextureViews &blur1 = GetEffectTarget(EffectTarget::Focus1);
    const TextureViews &blur2 = GetEffectTarget(EffectTarget::Focus2);
    DepthOfFieldConstants constants = {.mBlurSize = MakeSizeConstants(blur1.mTexture),
                                       .mPictureSize = MakeSizeConstants(GetSceneCopyTarget().mTexture),
                                       .mFocalDistances = {0, 6, 12, 25}};
    gContext->SetTexture(ShaderStage::Pixel, 1, GetGBuffer1View());
    {
        const TargetScope scope;
        BindEffectConstants(2, constants);
        DrawBetween(EffectShader::FocusDownSample, blur1.mTargetView, GetSceneColourView());
        for (u32 pass = 0; pass < 4; ++pass)
        {
            constants.mUvOffset = {
                pass % 2 == 0 ? 2 * constants.mBlurSize.z : 0, pass % 2 == 0 ? 0 : 2 * constants.mBlurSize.w, 0, 0};
            BindEffectConstants(2, constants);
            DrawBetween(EffectShader::FocusBlur,
                        pass % 2 == 0 ? blur2.mTargetView : blur1.mTargetView,
                        pass % 2 == 0 ? blur1.mShaderView : blur2.mShaderView);
        }
    }
    sTexture = MakeTexture(1, 1, {0xFFFFFFFF}, PixelFormat::RGBA8Unorm);
    BindEffectConstants(3, TextureMaskVSConstants());
    gContext->SetTexture(ShaderStage::Pixel, 0, blur1.mShaderView);
    gContext->SetTexture(ShaderStage::Pixel, 2, sTexture);
    SetBlendMode(BlendMode::Alpha);
    BindEffect(EffectShader::FocusComposite);
    DrawMaskTriangle();
}

void Bokeh()
{
    const TextureViews &circles = GetEffectTarget(EffectTarget::BokehCircles);
    const TextureViews &scene = GetEffectTarget(EffectTarget::BokehScene);
    const TextureViews &blur1 = GetEffectTarget(EffectTarget::BokehBlur1);
    const TextureViews &blur2 = GetEffectTarget(EffectTarget::BokehBlur2);
    const TextureViews &result = GetEffectTarget(EffectTarget::BokehResult);
    const Vector4 half = MakeSizeConstants(scene.mTexture);
    const Vector2 pixel = {half.z, half.w};
    {
        const TargetScope scope;
        BindEffectConstants(1, CocConstants{{0, 6, 12, 25}});
        DrawBetween(EffectShader::BokehCircle, circles.mTargetView, GetGBuffer1View(), 1);
        BindEffectConstants(1, BokehSceneConstants{pixel, std::pow(10.0f, 0.4f)});
        gContext->SetTarget(nullptr);
        gContext->SetTexture(ShaderStage::Pixel, 1, circles.mShaderView);
        DrawBetween(EffectShader::BokehScene, scene.mTargetView, GetSceneColourView());

        const Vector2 directions[] = {{0, -1}, {-0.866f, 0.5f}, {0.866f, 0.5f}};
        TextureView *const targets[] = {blur1.mTargetView, blur2.mTargetView};
        BindEffectConstants(1, BokehBlurConstants{{directions[0], directions[1]}, pixel});
        gContext->SetTargets(targets, 2, nullptr);
        gContext->SetTexture(ShaderStage::Pixel, 0, scene.mShaderView);
        BindEffect(EffectShader::BokehFirstBlur);
        DrawScreenEffectTriangle(true);

        BindEffectConstants(1, BokehBlurConstants{{directions[1], directions[2]}, pixel});
        BindEffectConstants(2, BokehSceneConstants{{}, std::pow(10.0f, -0.4f)});
        gContext->SetTarget(nullptr);
        gContext->SetTexture(ShaderStage::Pixel, 1, blur2.mShaderView);
        DrawBetween(EffectShader::BokehSecondBlur, result.mTargetView, blur1.mShaderView);
    }
    const Vector4 full = MakeSizeConstants(circles.mTexture);
    BindEffectConstants(1, BokehCombineConstants{{full.z, full.w}});
    gContext->SetTexture(ShaderStage::Pixel, 0, result.mShaderView);
    gContext->SetTexture(ShaderStage::Pixel, 1, circles.mShaderView);
    SetBlendMode(BlendMode::Alpha);
    BindEffect(EffectShader::BokehCombine);
    DrawScreenEffectTriangle(true);
}

/// The camera has turned to the right.
void MotionBlur()
{
    const TextureViews &velocity = GetEffectTarget(EffectTarget::MotionVelocity);
    const TextureViews &blur1 = GetEffectTarget(EffectTarget::MotionBlur1);
    const TextureViews &blur2 = GetEffectTarget(EffectTarget::MotionBlur2);
    const RenderView &view = GetCurrentView();
    const FrameConstants now = MakeFrameConstants(view, 1, 1);
    RenderView before = view;
    before.SetViewRotation(MatrixFromEulerAngles({view.mPitch, view.mYaw - 0.08f, 0}));
    const Vector4 size = MakeSizeConstants(GetSceneCopyTarget().mTexture);
    const Vector4 half = MakeSizeConstants(velocity.mTexture);
    const f32 most = size.y / 9;
    BeginScreenEffectStep();
    {
        const TargetScope scope;
        BindEffectConstants(
            2,
            MotionBlurConstants{.mPictureSize = size,
                                .mHalfSize = half,
                                .mInverseView = now.mInverseView,
                                .mViewProjection = now.mViewProjection,
                                .mPreviousViewProjection = MakeFrameConstants(before, 1, 1).mViewProjection,
                                .mScreenToWorld = {view.mAspect * view.mVertical.mTangent,
                                                   view.mVertical.mTangent,
                                                   2 * half.z,
                                                   2 * half.w},
                                .mDepthCutoff = {0.8f, 0.4f, 0, 0},
                                .mVelocityPacking = {half.x / most, half.y / most, most / half.x, most / half.y},
                                .mOther = {0, 1, most / 2, 2 / most}});
        gContext->SetTexture(ShaderStage::Pixel, 3, GetMotionNoise());
        DrawBetween(EffectShader::MotionVelocity, velocity.mTargetView, GetGBuffer1View(), 1);
        gContext->SetTarget(nullptr);
        gContext->SetTexture(ShaderStage::Pixel, 2, velocity.mShaderView);
        DrawBetween(EffectShader::MotionPrepare, blur2.mTargetView, GetSceneColourView());
        for (u32 i = 0; i < 3; ++i)
        {
            BindEffectConstants(3, MotionBlurIterationConstants{static_cast<f32>(i), 1 / static_cast<f32>(1 << i)});
            DrawBetween(EffectShader::MotionBlur,
                        i % 2 == 0 ? blur1.mTargetView : blur2.mTargetView,
                        i % 2 == 0 ? blur2.mShaderView : blur1.mShaderView,
                        4);
        }
    }
    gContext->SetTexture(ShaderStage::Pixel, 0, GetSceneColourView());
    gContext->SetTexture(ShaderStage::Pixel, 4, blur1.mShaderView);
    SetBlendMode(BlendMode::Off);
    BindEffect(EffectShader::MotionComposite);
    DrawScreenEffectTriangle();
}

/// Reads what is displayed, as the pass that draws it does: the copy's linear light holds the bytes of the picture.
void IdentityLut()
{
    constexpr u32 kSize = 8;
    std::vector<u32> texels;
    for (u32 i = 0; i < kSize * kSize * kSize; ++i)
    {
        const auto level = [](u32 step) { return step % kSize * 255 / (kSize - 1); };
        texels.push_back(level(i) | level(i / kSize) << 8 | level(i / kSize / kSize) << 16 | 0xFF000000);
    }
    const PixelData data = {.mData = texels.data(), .mRowPitch = kSize * 4, .mSlicePitch = kSize * kSize * 4};
    const Ref<Texture> lut = GraphicsDevice::CreateTexture(
        {.mWidth = kSize, .mHeight = kSize, .mDepth = kSize, .mFormat = PixelFormat::RGBA8Srgb, .mDimension = 3},
        &data);
    sTexture = GraphicsDevice::CreateView(lut);
    const FrameSize &size = GetFrameSize();
    CopyTextureToTarget(GetSceneColourViewLinear(), GetSceneCopyTarget().mTargetView, size.mWidth, size.mHeight);
    BindEffectConstants(2, ColourMapConstants{1});
    gContext->SetTexture(ShaderStage::Pixel, 0, GetSceneCopyTarget().mShaderView);
    gContext->SetTexture(ShaderStage::Pixel, 1, sTexture);
    SetBlendMode(BlendMode::Off);
    BindEffect(EffectShader::ColourLut);
    DrawScreenEffectTriangle();
}

struct Effect
{
    const char *mName;
    void (*mDraw)();
};

constexpr Effect kEffects[] = {
    {"none", nullptr},
    {"brighter",
     [] {
         DrawStep(EffectShader::BrightnessContrast, BrightnessAndContrastConstants{-0.05f, 1.3f});
     }},
    {"tinted",
     [] {
         DrawStep(EffectShader::DesaturateTint, DesaturateAndTintConstants{{1, 0.8f, 0.5f}, 0.9f});
     }},
    {"gamma 2", [] { DrawStep(EffectShader::GammaCurve, MakeGamma(2)); }},
    {"colour map", ColourMap},
    {"noise", Noise},
    {"texture", [] { BlendTexture(BlendMode::Alpha, 0); }},
    {"texture multiplied", [] { BlendTexture(BlendMode::Multiply, 1); }},
    {"double vision", DoubleVision<true>},
    {"radial blur", RadialBlur<true>},
    {"fish eye 0", FishEye<EffectShader::FishEye0>},
    {"fish eye 1", FishEye<EffectShader::FishEye1>},
    {"fish eye 2", FishEye<EffectShader::FishEye2>},
    {"fish eye 3", FishEye<EffectShader::FishEye3>},
    {"bloom", Bloom},
    {"depth of field", DepthOfField},
    {"bokeh", Bokeh},
    {"motion blur", MotionBlur},
};

// With these values the picture stays as it is.
constexpr Effect kNeutral[] = {
    {"brightness", [] { DrawStep(EffectShader::BrightnessContrast, BrightnessAndContrastConstants()); }},
    {"tint", [] { DrawStep(EffectShader::DesaturateTint, DesaturateAndTintConstants()); }},
    {"gamma", [] { DrawStep(EffectShader::GammaCurve, MakeGamma(1)); }},
    {"gamma to and fro",
     []
     {
         DrawStep(EffectShader::GammaCurve, MakeGamma(1.25f));
         DrawStep(EffectShader::GammaCurve, MakeGamma(0.8f));
     }},
    {"colour lookup", IdentityLut},
    {"double vision", DoubleVision<false>},
    {"radial blur", RadialBlur<false>},
    {"fish eye", FishEye<EffectShader::FishEye1, false>},
};

/// The largest of any channel, within some columns.
u32 GetDifference(const Picture &a, const Picture &b, u32 firstColumn, u32 endColumn)
{
    u32 difference = 0;
    for (u32 i = 0; i < a.mBytes.size(); ++i)
    {
        const u32 column = i / 4 % a.mWidth;
        if (column >= firstColumn && column < endColumn)
        {
            difference = std::max(difference, static_cast<u32>(std::abs(a.mBytes[i] - b.mBytes[i])));
        }
    }
    return difference;
}
}

TEST_F(ScreenEffects, NeutralValuesChangeNothing)
{
    const Picture before = Show(nullptr);
    for (const Effect &effect : kNeutral)
    {
        const Picture after = Show(effect.mDraw);
        EXPECT_LE(GetDifference(before, after, 0, before.mWidth), 6u) << effect.mName;
    }
}

TEST_F(ScreenEffects, StayInTheirRegion)
{
    const Picture before = Show(nullptr);
    const Picture after = Show(
        []
        {
            SetScreenEffectRegion(0.25f, 0, 0.5f, 1);
            DrawStep(EffectShader::GammaCurve, MakeGamma(2));
            DrawStep(EffectShader::GammaCurve, MakeGamma(2));
            SetScreenEffectRegion(0, 0, 1, 1);
        });
    const u32 quarter = before.mWidth / 4;
    EXPECT_EQ(GetDifference(before, after, 0, quarter), 0u);
    EXPECT_EQ(GetDifference(before, after, 3 * quarter, before.mWidth), 0u);
    EXPECT_GT(GetDifference(before, after, quarter, quarter + 1), 40u);
    EXPECT_GT(GetDifference(before, after, 3 * quarter - 1, 3 * quarter), 40u);
}

// To be looked at, see ShowPicture.
TEST_F(ScreenEffects, AllDrawSomething)
{
    constexpr u32 kColumns = 3;
    constexpr u32 kCount = sizeof(kEffects) / sizeof(kEffects[0]);
    Picture plain;
    Picture sheet;
    for (u32 index = 0; index < kCount; ++index)
    {
        const Picture picture = Show(kEffects[index].mDraw);
        if (index == 0)
        {
            plain = picture;
            sheet.mWidth = picture.mWidth * kColumns;
            sheet.mHeight = picture.mHeight * ((kCount + kColumns - 1) / kColumns);
            sheet.mBytes.resize(sheet.mWidth * sheet.mHeight * 4);
        }
        EXPECT_EQ(GetDifference(plain, picture, 0, plain.mWidth) > 30, index != 0) << kEffects[index].mName;
        for (u32 y = 0; y < picture.mHeight; ++y)
        {
            const u32 row = index / kColumns * picture.mHeight + y;
            std::copy_n(&picture.mBytes[y * picture.mWidth * 4],
                        picture.mWidth * 4,
                        &sheet.mBytes[(row * sheet.mWidth + index % kColumns * picture.mWidth) * 4]);
        }
    }
    ShowPicture(sheet, "effects");
}
}
