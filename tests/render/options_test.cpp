#include "core/console/registry.h"
#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "render/core/display_settings.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_loading.h"
#include "tests/render/render_fixture.h"
#include "tests/support/stored_picture.h"
#include "tests/support/test_folder.h"

#include <string>

namespace Kovra
{
namespace
{
class Options : public RenderTest
{
protected:
    void SetUp() override
    {
        RenderTest::SetUp();
        StartDisplaySettings();
    }

    void TearDown() override
    {
        StopDisplaySettings();
        RenderTest::TearDown();
    }

    /// Returns what the line prints, and "!" if it fails.
    static std::string Run(const std::string &line)
    {
        static std::string sOutput;
        sOutput.clear();
        const auto listen = [](const char16_t *text)
        {
            sOutput.append(text, text + std::char_traits<char16_t>::length(text));
            return true;
        };
        bool result = true;
        const bool isKnown = RunConsoleLine(std::u16string(line.begin(), line.end()).c_str(), &result, listen);
        return sOutput + (isKnown && result ? "" : "!");
    }

    /// Changes an option as the page does.
    static void Choose(const std::string &line)
    {
        Run("Frontend.Options.Display." + line);
        do
        {
            gDisplaySettings = gEditedDisplaySettings;
            gDisplaySettings.Apply();
        } while (gDisplaySettings != gEditedDisplaySettings);
    }
};
}

TEST_F(Options, CommandsCheckApplyAndTellTheirValues)
{
    const char *const kDialogue[][2] = {
        {"MaxTextureSize 5", "Invalid texture detail setting. Must be in range 0-3.!"},
        {"MaxTextureSize", "Texture detail: High (1024)"},
        {"MaxTextureSize 0", "Texture detail: Low (256)"},
        {"SetStreamingTextureMemory", "Texture Memory: 100 MB"},
        {"SetStreamingTextureMemory 4097", "Texture Memory: 4095 MB"},
        {"SetStreamingTextureMemory 256", "Texture Memory: 256 MB"},
        {"MaxAnisotropy 40", ""},
        {"MaxAnisotropy", "Max anisotropy: 16"},
        {"MaxAnisotropy 0", ""},
        {"MaxAnisotropy", "Max anisotropy: 1"},
        {"ShadowDetail 6", "Invalid shadow detail setting. Must be in range 0-5.!"},
        {"ShadowDetail", "Shadow detail: Medium (1024)"},
        {"AADetail 4", "Invalid FXAA quality setting. Must be in range 0-3.!"},
        {"AADetail 3", "FXAA quality: High"},
        {"SuperSampling 3", "Invalid supersampling setting. Must be in range 0-2.!"},
        {"SuperSampling 2", ""},
        {"SuperSampling", "Supersampling: Ultra"},
        {"LODMultiplier 2.5", ""},
        {"LODMultiplier", "LOD: 2.500000"},
        {"UseVSync 1", ""},
        {"UseVSync", "V-sync: on"},
    };
    for (const auto &[line, answer] : kDialogue)
    {
        EXPECT_EQ(Run(std::string("Render.GraphicsOptions.") + line), answer) << line;
    }
    EXPECT_EQ(GetStreamingBudget(), 256u << 20);
    EXPECT_EQ(GetFrameSize().mWidth, 2 * kWidth);
    RenderGameFrame();

    const f32 kGammas[][2] = {{0, 1.3f}, {0.25f, 1.15f}, {0.2505f, 1.15f}, {0.5f, 1}, {7, 0.7f}};
    for (const auto &[setting, exponent] : kGammas)
    {
        Run("Render.GraphicsOptions.Gamma " + std::to_string(setting));
        EXPECT_FLOAT_EQ(gGraphicsOptions.mOutputGamma, exponent) << setting;
    }
}

TEST_F(Options, OnlyChangedSettingsReachTheRenderer)
{
    Choose("Brightness 1");
    EXPECT_EQ(gDisplaySettings.mPreset, GraphicsDevice::IsSoftware() ? kPresetLow : kPresetMedium);
    EXPECT_EQ(GetTextureDetail(), gDisplaySettings.mTextureDetail) << "defaults count as changed";
    EXPECT_FLOAT_EQ(gGraphicsOptions.mOutputGamma, 0.7f);

    Run("Render.GraphicsOptions.LODMultiplier 9");
    Choose("ReduceMouseLag 1");
    EXPECT_TRUE(gGraphicsOptions.mSyncToGpu);
    EXPECT_EQ(gGraphicsOptions.mLodMultiplier, 9);

    Choose("AnisotropicFiltering 8");
    EXPECT_EQ(gDisplaySettings.mPreset, kPresetCustom);

    Choose("GraphicDetail 3");
    EXPECT_EQ(gDisplaySettings.mPreset, kPresetUltra);
    EXPECT_EQ(GetTextureDetail(), 3u);
    EXPECT_EQ(gGraphicsOptions.mMaxAnisotropy, 16u);
    EXPECT_EQ(gGraphicsOptions.mLodMultiplier, 4);
    Choose("AmbientOcclusion 0");
    EXPECT_EQ(gDisplaySettings.mPreset, kPresetCustom);
    EXPECT_FALSE(gGraphicsOptions.mUseSSAO);
}

TEST(DisplaySettings, ProfilesOfAllVersionsGiveTheBrightness)
{
    MemoryStream stream;
    DisplaySettings settings;
    settings.mBrightness = 0.25f;
    WriteRecord(stream, settings);
    const u8 options[34] = {1, 2, 3};
    WriteStreamU32(stream, 2);
    WriteStreamF32(stream, 0.75f);
    WriteStreamBytes(stream, sizeof(options), options);
    WriteStreamU32(stream, 9); // unknown, without more
    WriteStreamU32(stream, 1);
    WriteStreamF32(stream, 300); // damaged
    WriteStreamU32(stream, 3);   // cut off

    MemoryStream profile(stream.GetData());
    DisplaySettings read;
    for (const f32 brightness : {0.25f, 0.75f, 0.75f, 0.75f, 0.75f})
    {
        EXPECT_FALSE(profile.HasFailed());
        ReadRecord(profile, read);
        settings.mBrightness = brightness;
        EXPECT_EQ(read, settings);
    }
    EXPECT_TRUE(profile.HasFailed());
}

TEST_F(Options, ScreenshotsShowWhatThePlayerSaw)
{
    const TestFolder folder;
    BeginFramePass();
    gContext->ClearTarget(GetOutputTarget(), {1, 0.5f, 0, 0});
    EndFramePass();
    EXPECT_EQ(Run("Render.GrabScreenshot"), "Writing a screenshot into '\\sshots\\' folder");
    Run("Render.GrabScreenshot");
    u32 count = 0;
    for (const auto &file : std::filesystem::directory_iterator("sshots"))
    {
        const Picture picture = ReadPictureFile(file.path(), kWidth, kHeight);
        ASSERT_EQ(picture.mBytes, Capture().mBytes);
        EXPECT_EQ(picture.At(5, 5) & 0xFF00FFFF, 0xFF0000FF);
        ++count;
    }
    EXPECT_EQ(count, 2u) << "neither replaces the other";

    std::filesystem::remove_all("sshots");
    std::ofstream("sshots") << "in the way";
    EXPECT_EQ(Run("Render.GrabScreenshot"), "The screenshot can't be written!");
}
}
