#include "core/maths/random.h"
#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "render/core/render_textures.h"
#include "render/screen/layers/colour_layers.h"
#include "render/screen/layers/distortion_layers.h"
#include "render/screen/layers/effect_stacks.h"
#include "render/screen/layers/focus_layers.h"
#include "render/screen/layers/motion_blur.h"
#include "render/screen/layers/volume_textures.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/textures/texture_views.h"
#include "tests/render/scene_fixture.h"
#include "tests/support/picture_sheet.h"
#include "tests/support/stored_picture.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace Kovra
{
namespace
{
using Layer = std::unique_ptr<ScreenEffectLayer>;

template <class Kind, class SetUp>
Layer Make(SetUp &&setUp)
{
    auto layer = std::make_unique<Kind>();
    setUp(*layer);
    return layer;
}

std::vector<Ref<TextureView>> sViews; // the table of textures doesn't keep them

i32 MakeTexture(const char *name, u32 width, u32 height, const std::vector<u32> &texels, PixelFormat format)
{
    const PixelData data = {.mData = texels.data(), .mRowPitch = width * 4};
    const Ref<Texture> texture =
        GraphicsDevice::CreateTexture({.mWidth = width, .mHeight = height, .mFormat = format}, &data);
    sViews.push_back(GraphicsDevice::CreateView(texture));
    const i32 index = AcquireTextureIndex(name);
    SetTextureTableView(index, TexturePicture::Loaded, sViews.back());
    return index;
}

class ScreenEffects : public SceneTest
{
protected:
    void SetUp() override
    {
        SeedRandom(1); // motion blur has noise
        SceneTest::SetUp();
        StartRenderTextures();
        StartScreenEffects();
        gFrameTimer.mAverageFrameRate = 60;
        gFrameTimer.mScaledTime = 1;
        gGraphicsOptions.mUseMotionBlur = true;
        mColours = MakeTexture("colours", 3, 1, {0xFF400000, 0xFF0060C0, 0xFFA0FFFF}, PixelFormat::RGBA8Srgb);
        mSquares =
            MakeTexture("squares", 2, 2, {0xFF0000FF, 0xFFFFFFFF, 0xFF00FF00, 0x00000000}, PixelFormat::RGBA8Unorm);
        RandomState random;
        std::vector<u32> texels(64 * 64);
        for (u32 &texel : texels)
        {
            texel = (StepRandom(random) >> 8 & 255) * 0x010101;
        }
        MakeTexture("grain", 64, 64, texels, PixelFormat::RGBA8Unorm);
        AddColourTables();
    }

    void TearDown() override
    {
        ShutdownScreenEffects();
        StopRenderTextures();
        sViews.clear();
        SceneTest::TearDown();
    }

    /// Adds a table that keeps colours as they are, and one that inverts them.
    static void AddColourTables()
    {
        constexpr u32 kSize = 8;
        std::vector<u32> same;
        std::vector<u32> inverse;
        for (u32 i = 0; i < kSize * kSize * kSize; ++i)
        {
            const auto level = [](u32 step) { return step % kSize * 255 / (kSize - 1); };
            same.push_back(level(i) << 16 | level(i / kSize) << 8 | level(i / kSize / kSize) | 0xFF000000);
            inverse.push_back(same.back() ^ 0xFFFFFF);
        }
        ChunkFileWriter file;
        const VolumeTextureData tables[] = {{HashName("same"), kSize, same.data()},
                                            {HashName("inverse"), kSize, inverse.data()}};
        WriteVolumeTextureChunk(file, tables);
        ReadFile(file);
    }

    static void ReadFile(ChunkFileWriter &file)
    {
        const Span<const u8> bytes = file.Finish();
        MemoryStream stream(bytes);
        SetChunkFaultObserver([](const ChunkFault &fault) { ADD_FAILURE() << fault.mReason; });
        EXPECT_TRUE(ReadChunks(stream, "effects"));
        SetChunkFaultObserver(nullptr);
    }

    /// Draws two frames, the second with the camera turned a little, because motion blur needs a previous one.
    Picture Show(ScreenEffectLayer *layer, f32 weight = 1, f32 turn = 0)
    {
        ScreenEffectSet set;
        if (layer)
        {
            set.mLayers.GrowAndAppend(layer);
        }
        SetScreenEffectOverride(layer ? &set : nullptr, weight);
        for (const f32 angle : {0.1f - turn, 0.1f})
        {
            ApplyCamera(
                {.mPosition = {0, -2.2f, -6}, .mOrientation = MatrixFromEulerAngles({-0.12f, angle, 0}), .mFov = 1});
            RenderGameFrame();
        }
        SetScreenEffectOverride(nullptr, 0);
        set.mLayers.TruncateArray(0); // it is the caller's
        return Capture();
    }

    i32 mColours = -1;
    i32 mSquares = -1;
};

struct Effect
{
    const char *mName;
    Layer mLayer;
};

/// The largest difference of any channel, within some columns.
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
    const Effect kNeutral[] = {
        {"brightness", Make<BrightnessContrastLayer>([](auto &) {})},
        {"tint", Make<DesaturateTintLayer>([](auto &layer) { layer.mStrength = 0; })},
        {"gamma", Make<GammaLayer>([](auto &) {})},
        {"colour lookup", Make<ColourLutLayer>([](auto &layer) { layer.mName.mText.AssignText("same"); })},
        {"double vision", Make<DoubleVisionLayer>([](auto &) {})},
        {"radial blur", Make<RadialBlurLayer>([](auto &) {})},
        {"fish eye", Make<FishEyeLayer>([](auto &layer) { layer.mStrength = 0; })},
        {"marker", Make<TextureMarkerLayer>([](auto &) {})},
    };
    const Picture before = Show(nullptr);
    for (const Effect &effect : kNeutral)
    {
        EXPECT_LE(GetDifference(before, Show(effect.mLayer.get()), 0, before.mWidth), 6u) << effect.mName;
    }
}

TEST_F(ScreenEffects, AllLookAsStored)
{
    const auto lens = [](u32 variant)
    { return Make<FishEyeLayer>([variant](FishEyeLayer &layer) { layer.mVariant = variant; }); };
    const auto blend = [this](u32 mode)
    {
        return Make<TextureBlendLayer>(
            [this, mode](TextureBlendLayer &layer)
            {
                layer.mTexture = mSquares;
                layer.mBlendMode = mode;
                layer.mAmount = 0.7f;
                layer.mRotation = 20;
                layer.mKeepsShape = true;
            });
    };
    const Effect kEffects[] = {
        {"brighter", Make<BrightnessContrastLayer>([](auto &layer) { layer.mContrast = 60; })},
        {"tinted",
         Make<DesaturateTintLayer>(
             [](auto &layer)
             {
                 layer.mStrength = 90;
                 layer.mBlue = 50;
             })},
        {"gamma", Make<GammaLayer>([](auto &layer) { layer.mGamma = 2; })},
        {"gamma of red", Make<GammaRgbLayer>([](auto &layer) { layer.mRed = 2; })},
        {"colour map", Make<ColourMapLayer>([this](auto &layer) { layer.mTexture = mColours; })},
        {"colour lookup", Make<ColourLutLayer>([](auto &layer) { layer.mName.mText.AssignText("inverse"); })},
        {"texture", blend(0)},
        {"texture that darkens", blend(1)},
        {"texture multiplied", blend(2)},
        {"texture added", blend(3)},
        {"the same for higher numbers", blend(4)},
        {"double vision",
         Make<DoubleVisionLayer>(
             [](auto &layer) {
                 layer.mCopies[0].mBase = {4, 1};
             })},
        {"radial blur",
         Make<RadialBlurLayer>(
             [](auto &layer)
             {
                 layer.mStrength = 100;
                 layer.mLength = 32;
             })},
        {"fish eye 0", lens(0)},
        {"fish eye 1", lens(1)},
        {"fish eye 2", lens(2)},
        {"fish eye 3", lens(3)},
        {"bloom",
         Make<AdvancedBloomLayer>(
             [](auto &layer) {
                 layer.mThreshold = {0.2f, 0.2f, 0.2f};
             })},
        {"depth of field",
         Make<DepthOfFieldLayer>(
             [](auto &layer) {
                 layer.mFocalDistances = {0, 6, 12, 25};
             })},
        {"bokeh",
         Make<BokehDepthOfFieldLayer>(
             [](auto &layer) {
                 layer.mFocalDepths = {0, 6, 12, 25};
             })},
        {"motion blur", Make<MotionBlurLayer>([](auto &) {})},
    };
    const Picture plain = Show(nullptr);
    PictureSheet sheet(4);
    for (const Effect &effect : kEffects)
    {
        const Picture picture = Show(effect.mLayer.get(), 1, 0.15f);
        EXPECT_GT(GetDifference(plain, picture, 0, plain.mWidth), 30u) << effect.mName;
        sheet.Add(picture);
    }
    gGraphicsOptions.mUseComputeShaders = true;
    for (const char *name : {"depth of field", "bokeh"})
    {
        const auto *effect =
            std::ranges::find_if(kEffects, [name](const Effect &e) { return !std::strcmp(e.mName, name); });
        sheet.Add(Show(effect->mLayer.get()));
    }
    ExpectStoredPicture(sheet.GetPicture(), "effects");
    Layer noise = Make<NoiseLayer>([](auto &layer) { layer.mTextureKey = HashName("grain"); });
    EXPECT_GT(GetDifference(plain, Show(noise.get()), 0, plain.mWidth), 30u) << "another one each time";
}

static constexpr u32 kDark = HashName("Dark");
static constexpr u32 kPale = HashName("Pale");
static constexpr u32 kGrain = HashName("Grain");

/// Adds two sets that silence each other, and a third that is independent.
static void AddSets(ChunkFileWriter &file)
{
    ScreenEffectSet dark;
    dark.mPriority = 7;
    dark.mRectangle[0] = 0.25f;
    dark.mRectangle[2] = 0.5f;
    dark.AddLayer<GammaLayer>().mGamma = 0.5f;
    dark.AddLayer<GammaLayer>().mMask = 126; // never drawn
    WriteScreenEffectSetChunk(file, "Dark", dark);
    ScreenEffectSet pale;
    pale.AddLayer<DesaturateTintLayer>();
    WriteScreenEffectSetChunk(file, "Pale", pale);
    ScreenEffectSet grain;
    grain.mPriority = 3;
    grain.mIsExclusive = false;
    grain.AddLayer<NoiseLayer>().mTextureKey = HashName("grain");
    WriteScreenEffectSetChunk(file, "Grain", grain);
}

TEST_F(ScreenEffects, SetsFadeAndStayInTheirRegion)
{
    ChunkFileWriter file;
    AddSets(file);
    ReadFile(file);
    const auto pass = [](f32 seconds)
    {
        gFrameTimer.mScaledFrameTime = seconds;
        UpdateAllScreenEffectStacks();
    };
    const Picture before = Show(nullptr);
    EXPECT_FALSE(StartScreenEffectSetInCurrentStack(HashName("Nothing"), 1, 0));
    ASSERT_TRUE(StartScreenEffectSetInCurrentStack(kDark, 1, 2));
    pass(1);
    EXPECT_FLOAT_EQ(GetScreenEffectSetWeight(kDark), 0.5f);
    pass(1);
    pass(1);
    EXPECT_FLOAT_EQ(GetScreenEffectSetWeight(kDark), 1);
    const Picture after = Show(nullptr);
    const u32 quarter = before.mWidth / 4;
    EXPECT_EQ(GetDifference(before, after, 0, quarter), 0u);
    EXPECT_EQ(GetDifference(before, after, 3 * quarter, before.mWidth), 0u);
    EXPECT_GT(GetDifference(before, after, quarter, quarter + 1), 40u);
    EXPECT_GT(GetDifference(before, after, 3 * quarter - 1, 3 * quarter), 40u);

    StartScreenEffectSetInCurrentStack(kGrain, 0.5f, 0);
    pass(0);
    EXPECT_FLOAT_EQ(GetScreenEffectSetWeight(kDark), 1);
    StartScreenEffectSetInCurrentStack(kPale, 1, 0);
    EXPECT_FLOAT_EQ(GetScreenEffectSetWeight(kDark), 0) << "there is one of its kind at a time";
    pass(0);
    std::vector<u32> seen;
    VisitActiveScreenEffects([](void *list, u32 name, f32, ScreenEffectSet &)
                             { static_cast<std::vector<u32> *>(list)->push_back(name); },
                             &seen,
                             0);
    EXPECT_EQ(seen, (std::vector<u32>{kGrain, kPale})) << "by their priority";
}

TEST_F(ScreenEffects, StacksAreSavedWithTheirFades)
{
    ChunkFileWriter file;
    AddSets(file);
    ReadFile(file);
    ScreenEffectStack stack(5);
    stack.StartScreenEffectSet(kPale, 1, 2);
    stack.StartScreenEffectSet(kGrain, 0.5f, 0);
    stack.Update(0.5f);
    MemoryStream saved;
    stack.Write(saved);
    ScreenEffectStack copy(6);
    MemoryStream stream(saved.GetData());
    copy.Read(stream);
    copy.Update(0.5f);
    EXPECT_FALSE(stream.HasFailed());
    EXPECT_FLOAT_EQ(copy.GetWeight(kPale), 0.5f);
    EXPECT_FLOAT_EQ(copy.GetWeight(kGrain), 0.5f);
}

// Records in the format of older files.

static void WriteRecord(MemoryStream &stream, u32 version, std::initializer_list<f32> values)
{
    WriteStreamU32(stream, version);
    WriteStreamU32(stream, static_cast<u32>(values.size() * 4));
    WriteStreamU32(stream, 127);
    for (const f32 value : values)
    {
        WriteStreamF32(stream, value);
    }
}

TEST(ScreenEffectLayers, ReadOldRecordsAndSkipOthers)
{
    MemoryStream written;
    WriteRecord(written, 1, {2, 1, 1.2f, 0.5f, 0}); // lens: the scale went by 16:9
    WriteRecord(written, 9, {5, 5, 5});             // gamma of a version that nobody knows
    WriteRecord(written, 1, {3});
    MemoryStream stream(written.GetData());
    FishEyeLayer lens;
    lens.Load(stream);
    EXPECT_EQ(lens.mScale.x, 2);
    EXPECT_EQ(lens.mScale.y, 0.5625f);
    EXPECT_EQ(lens.mStrength, 0.5f);
    GammaLayer gamma;
    gamma.Load(stream);
    EXPECT_EQ(gamma.mGamma, 1);
    gamma.Load(stream);
    EXPECT_EQ(gamma.mGamma, 3);
    EXPECT_EQ(CreateScreenEffectLayer(5), nullptr);
}

TEST(ScreenEffectLayers, BlendWhatMayHaveAnyValue)
{
    DepthOfFieldLayer from;
    DepthOfFieldLayer to;
    to.mFocalDistances.y = 30;
    to.mPasses = 9;
    to.mScreenMask.mName.mText.AssignText("mask");
    const Layer mixed(to.Clone());
    auto &layer = static_cast<DepthOfFieldLayer &>(*mixed);
    EXPECT_STREQ(layer.GetTextureName(), "mask");
    for (const auto &[t, distance] : {std::pair(0.5f, 20.0f), {1.5f, 30.0f}, {-1.0f, 10.0f}})
    {
        layer.Blend(from, to, t);
        EXPECT_FLOAT_EQ(layer.mFocalDistances.y, distance);
        EXPECT_EQ(layer.mPasses, 9u);
    }
}
}
