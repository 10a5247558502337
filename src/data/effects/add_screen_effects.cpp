// Full-screen effects.

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/pages/hud_look.h"
#include "frontend/hud/hud_effects.h"
#include "render/screen/layers/colour_layers.h"
#include "render/screen/layers/distortion_layers.h"
#include "render/screen/layers/effect_sets.h"
#include "render/screen/layers/focus_layers.h"
#include "render/screen/layers/motion_blur.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

namespace Kovra
{
static void AddWorldPicture(ChunkFileWriter &file)
{
    ScreenEffectSet set;
    set.mPriority = 9; // last, so that motion blur includes all other effects
    set.mIsExclusive = false;
    BrightnessContrastLayer &grade = set.AddLayer<BrightnessContrastLayer>();
    grade.mBrightness = 5;
    grade.mContrast = 14;
    MotionBlurLayer &blur = set.AddLayer<MotionBlurLayer>();
    blur.mBlurAmount = 0.4f;
    blur.mDepthCutoffFrom = 4; // keeps the player's own character sharp
    blur.mDepthCutoffTo = 7;
    WriteScreenEffectSetChunk(file, Names::kWorldPicture, set);
}

/// length: pixels at the border. Its few samples would show as copies of the picture, so a short blur fills the gaps.
static void AddRadialBlur(ScreenEffectSet &set, f32 strength, f32 length)
{
    for (const f32 each : {length / 4, length})
    {
        RadialBlurLayer &blur = set.AddLayer<RadialBlurLayer>();
        blur.mStrength = strength;
        blur.mLength = each;
    }
}

static void AddHarmPictures(ChunkFileWriter &file)
{
    ScreenEffectSet weak;
    weak.mIsExclusive = false;
    DesaturateTintLayer &pale = weak.AddLayer<DesaturateTintLayer>();
    pale.mStrength = 80;
    pale.mGreen = pale.mBlue = 80;
    AddRadialBlur(weak, 70, 12);
    WriteScreenEffectSetChunk(file, Names::kLowHealthPicture, weak);

    ScreenEffectSet hit;
    hit.mIsExclusive = false;
    hit.mPriority = 6;
    AddRadialBlur(hit, 100, 28);
    BrightnessContrastLayer &shock = hit.AddLayer<BrightnessContrastLayer>();
    shock.mBrightness = 0;
    shock.mContrast = 22;
    WriteScreenEffectSetChunk(file, kHitPicture, hit);

    // Double vision, and a darker picture.
    ScreenEffectSet downed;
    downed.mIsExclusive = false;
    downed.mPriority = 7;
    DoubleVisionLayer &sway = downed.AddLayer<DoubleVisionLayer>();
    sway.mCopies[0] = {.mBase = {0.6f, 0}, .mAmplitude = {0.8f, 0.4f}, .mSpeed = 1.3f};
    sway.mCopies[1] = {.mBase = {-0.6f, 0}, .mAmplitude = {0.8f, 0.5f}, .mSpeed = 1.1f, .mPhase = 2};
    GammaLayer &dark = downed.AddLayer<GammaLayer>();
    dark.mGamma = 0.75f;
    WriteScreenEffectSetChunk(file, kDownedPicture, downed);
}

static void AddScopePictures(ChunkFileWriter &file)
{
    ScreenEffectSet focus;
    focus.mIsExclusive = false;
    focus.mPriority = 3;
    focus.AddLayer<DepthOfFieldLayer>().mBlurSpread = 4;
    WriteScreenEffectSetChunk(file, kFocusPicture, focus);

    // The game shows the first at a quarter of its strength at most, the second at half.
    ScreenEffectSet narrow;
    narrow.mIsExclusive = false;
    narrow.mPriority = 5;
    AddRadialBlur(narrow, 100, 40);
    WriteScreenEffectSetChunk(file, kNarrowPicture, narrow);

    ScreenEffectSet pale;
    pale.mIsExclusive = false;
    pale.mPriority = 5;
    pale.AddLayer<DesaturateTintLayer>().mStrength = 100;
    WriteScreenEffectSetChunk(file, kPalePicture, pale);

    ScreenEffectSet zoom;
    zoom.mIsExclusive = false;
    zoom.mPriority = 4;
    AddRadialBlur(zoom, 100, 36);
    WriteScreenEffectSetChunk(file, kZoomPicture, zoom);
}

static void AddBulletPictures(ChunkFileWriter &file)
{
    // Cold and harsh, with the edges of the picture rushing past.
    ScreenEffectSet bullet;
    bullet.mIsExclusive = false;
    DesaturateTintLayer &cold = bullet.AddLayer<DesaturateTintLayer>();
    cold.mStrength = 35;
    cold.mRed = 92;
    cold.mGreen = 97;
    BrightnessContrastLayer &hard = bullet.AddLayer<BrightnessContrastLayer>();
    hard.mContrast = 12;
    AddRadialBlur(bullet, 70, 16);
    WriteScreenEffectSetChunk(file, kBulletPicture, bullet);

    ScreenEffectSet splatter;
    splatter.mIsExclusive = false;
    splatter.mPriority = 8;
    TextureBlendLayer &blood = splatter.AddLayer<TextureBlendLayer>();
    blood.mTextureName.mText.AssignText(HUDLook::kSplatter);
    blood.mBlendMode = 0; // alpha
    WriteScreenEffectSetChunk(file, kSplatterPicture, splatter);
}

/// Keeps people sharp wherever the player focuses: only the far background is blurred.
static void AddScopeFocus(DataSet &data)
{
    constexpr f32 kDepths[] = {-9999, -10, 100, 400};
    DynamicArray<BlueprintAttributeData> attributes;
    for (u32 i = 0; i < 4; ++i)
    {
        attributes.GrowAndAppend(BlueprintAttributeData::Float(kFocusDepths[i], kDepths[i]));
    }
    for (const char *instrument : {kScopeFocus, kBinocularFocus})
    {
        data.AddBlueprint("Player", {HashName(instrument), 0, attributes});
    }
}

void AddScreenEffects(DataSet &data)
{
    ChunkFileWriter &file = data.File(Names::kCommonFile);
    AddWorldPicture(file);
    AddHarmPictures(file);
    AddScopePictures(file);
    AddBulletPictures(file);
    AddScopeFocus(data);
}
}
