/*
 * Holds the renderer's live options and the console names that change them. Options that need no
 * more than storing are registered by address, while others go through a command that checks the
 * value or calls a setter. SetGamma also computes the output exponent, and SetMaxAnisotropy
 * rebuilds the samplers. Texture detail, the streaming budget and supersampling are passed on to
 * their owners and not stored in gGraphicsOptions.
 */
#include "render/core/options.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "render/core/display.h"
#include "render/core/states.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_loading.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kDefaultTextureDetail = 2;
static constexpr u32 kMostAnisotropy = 16;
static constexpr i32 kMostShadowFiltering = 4;
static constexpr u32 kMegabyteShift = 20;

// The position in each of these tables is the level. CheckLevel takes its upper limit from the
// table's length, so a new name also makes a new level valid.
static constexpr const char *kTextureDetailNames[] = {"Low (256)", "Medium (512)", "High (1024)", "Ultra"};
static constexpr const char *kShadowDetailNames[] = {
    "Off", "Very Low (256)", "Low (512)", "Medium (1024)", "High (2048)", "Ultra (4096)"};
static constexpr const char *kAntiAliasingNames[] = {"Off", "Low", "Medium", "High"};

GraphicsOptions gGraphicsOptions;

bool IsFeatureLevel11()
{
    constexpr u32 kLevel11 = 0xB000;
    return gContext && GraphicsDevice::GetFeatureLevel() >= kLevel11;
}

void SetGamma(f32 setting)
{
    constexpr f32 kLeastChange = 0.001f;
    constexpr f32 kDarkest = 1.3f;
    constexpr f32 kBrightest = 0.7f;
    // Compares with the stored setting, so small steps are not lost: they add up until they differ
    // from it by a thousandth.
    if (std::abs(gGraphicsOptions.mGammaSetting - setting) >= kLeastChange)
    {
        gGraphicsOptions.mGammaSetting = setting;
        // Only the exponent is clamped, while the stored setting keeps the number given. 0.5 lies
        // midway between 1.3 and 0.7 and gives 1, which leaves the picture unchanged.
        gGraphicsOptions.mOutputGamma = BlendValue(kDarkest, kBrightest, ClampToUnit(setting));
    }
}

void SetMaxAnisotropy(u32 samples)
{
    samples = std::clamp(samples, 1u, kMostAnisotropy);
    // Sampler states contain the anisotropy and have to be created anew, so an unchanged value
    // returns without that work.
    if (samples != gGraphicsOptions.mMaxAnisotropy)
    {
        gGraphicsOptions.mMaxAnisotropy = samples;
        CreateSamplerStates();
    }
}

// Does not clamp, so the caller has to pass 0 to 4.
void SetShadowFiltering(i32 level)
{
    if (IsFeatureLevel11())
    {
        gGraphicsOptions.mShadowFiltering = level;
    }
}

i32 GetEffectiveShadowFiltering()
{
    // The console variable writes the field directly, whatever the device, so the feature level is
    // tested again when reading.
    return IsFeatureLevel11() ? gGraphicsOptions.mShadowFiltering : 0;
}

// Console commands. Without an argument each prints its value.

/// Says so when the level has no name.
static bool CheckLevel(i32 level, Span<const char *const> names, const char *option)
{
    // As an unsigned number -1 becomes 4,294,967,295, so one comparison rejects levels below 0 as
    // well as those past the end.
    const bool isValid = static_cast<u32>(level) < names.mCount;
    if (!isValid)
    {
        ConsolePrint(u"Invalid %s setting. Must be in range 0-%u.", option, names.mCount - 1);
    }
    return isValid;
}

static bool GammaCommand(f32 setting, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"Gamma: %f", gGraphicsOptions.mGammaSetting);
    }
    SetGamma(setting);
    return true;
}

static bool LodMultiplierCommand(f32 multiplier, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"LOD: %f", gGraphicsOptions.mLodMultiplier);
    }
    gGraphicsOptions.mLodMultiplier = multiplier;
    return true;
}

static bool TextureDetailCommand(i32 level, bool noArgument)
{
    if (!noArgument)
    {
        if (!CheckLevel(level, kTextureDetailNames, "texture detail"))
        {
            return false;
        }
        SetTextureDetail(static_cast<u32>(level));
    }
    // Reads the level back from its owner, so the line shows what is in force after the change.
    return ConsolePrint(u"Texture detail: %s", kTextureDetailNames[GetTextureDetail()]);
}

static bool StreamingMemoryCommand(i32 megabytes, bool noArgument)
{
    // This is 4095. A request for 4096 would be shifted to 0, but the minimum below turns it into
    // 4095; a negative number becomes huge and ends there too.
    constexpr u32 kMostMegabytes = ~0u >> kMegabyteShift; // more would wrap round to a small limit
    const u32 bytes = std::min(static_cast<u32>(megabytes), kMostMegabytes) << kMegabyteShift;
    // Without an argument the computed bytes mean nothing, so noArgument is tested first.
    if (!noArgument && bytes != GetStreamingBudget())
    {
        SetStreamingBudget(bytes);
    }
    return ConsolePrint(u"Texture Memory: %d MB", GetStreamingBudget() >> kMegabyteShift);
}

static bool AnisotropyCommand(i32 samples, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"Max anisotropy: %u", gGraphicsOptions.mMaxAnisotropy);
    }
    // A negative number turns into a huge one here and is clamped to 16, while 0 becomes 1.
    SetMaxAnisotropy(static_cast<u32>(samples));
    return true;
}

static bool ShadowDetailCommand(i32 level, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"Shadow detail: %s", kShadowDetailNames[gGraphicsOptions.mShadowDetail]);
    }
    // The check has to come before the level is stored, because the stored level is later used as
    // an index into the names.
    if (!CheckLevel(level, kShadowDetailNames, "shadow detail"))
    {
        return false;
    }
    gGraphicsOptions.mShadowDetail = static_cast<u32>(level);
    return true;
}

static bool AADetailCommand(i32 level, bool noArgument)
{
    if (!noArgument)
    {
        if (!CheckLevel(level, kAntiAliasingNames, "FXAA quality"))
        {
            return false;
        }
        gGraphicsOptions.mAntiAliasing = static_cast<u32>(level);
    }
    return ConsolePrint(u"FXAA quality: %s", kAntiAliasingNames[gGraphicsOptions.mAntiAliasing]);
}

static bool VSyncCommand(bool isOn, bool noArgument)
{
    if (noArgument)
    {
        return ConsolePrint(u"V-sync: %s", gGraphicsOptions.mUseVSync ? "on" : "off");
    }
    // EndRenderFrame reads this at each Present, so the next picture shown already follows it.
    gGraphicsOptions.mUseVSync = isOn;
    return true;
}

void RegisterGraphicsOptionVariables()
{
    GraphicsOptions &options = gGraphicsOptions;
    // Resets the values in place. The variables below keep pointing into this global structure, so
    // it must not be replaced by another object.
    options = {};
    // The assignment above does not reach the texture detail, which is kept elsewhere and needs
    // its own default.
    SetTextureDetail(kDefaultTextureDetail);

    // Has to stay alive until the last registration, as its permission is meant for the names
    // below.
    const ConsolePermissionScope scope(kConsoleDefault);
    RegisterBoolVariable(u"Render.GraphicsOptions.SyncToGPU", &options.mSyncToGpu);
    RegisterBoolVariable(u"Render.GraphicsOptions.UseMotionBlur", &options.mUseMotionBlur);
    RegisterBoolVariable(u"Render.GraphicsOptions.UseParallaxMapping", &options.mUseParallaxMapping);
    RegisterBoolVariable(u"Render.GraphicsOptions.UseSSAO", &options.mUseSSAO);
    RegisterBoolVariable(u"Render.GraphicsOptions.UseComputeShaders", &options.mUseComputeShaders);
    RegisterIntVariable(u"Render.GraphicsOptions.ShadowFiltering", &options.mShadowFiltering, 0, kMostShadowFiltering);
    RegisterFloatCommand(u"Render.GraphicsOptions.Gamma", GammaCommand, "Controls gamma setting.");
    RegisterFloatCommand(u"Render.GraphicsOptions.LODMultiplier", LodMultiplierCommand, "Controls LOD setting.");
    RegisterUnsignedCommand(
        u"Render.GraphicsOptions.SuperSampling", SupersamplingCommand, "Controls SuperSampling setting.");
    RegisterUnsignedCommand(
        u"Render.GraphicsOptions.MaxTextureSize", TextureDetailCommand, "Controls maximum texture size.");
    RegisterUnsignedCommand(u"Render.GraphicsOptions.SetStreamingTextureMemory",
                            StreamingMemoryCommand,
                            "Sets the streaming texture limit in megabytes.");
    RegisterUnsignedCommand(
        u"Render.GraphicsOptions.MaxAnisotropy", AnisotropyCommand, "Controls anisotropic filtering.");
    RegisterUnsignedCommand(u"Render.GraphicsOptions.ShadowDetail", ShadowDetailCommand, "Controls shadow detail.");
    RegisterUnsignedCommand(u"Render.GraphicsOptions.AADetail", AADetailCommand, "Controls FXAA quality.");
    RegisterBoolCommand(u"Render.GraphicsOptions.UseVSync", VSyncCommand, "Controls v-sync.");
}
}
