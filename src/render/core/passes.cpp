#include "render/core/passes.h"

#include "core/console/registry.h"
#include "core/time/step_watch.h"
#include "effects/effects.h"
#include "gui/draw2d/console_panel.h"
#include "gui/draw2d/gui_overlay.h"
#include "gui/draw2d/teleport_fade.h"
#include "platform/graphics/graphics.h"
#include "render/core/frame_state.h"
#include "render/core/render_textures.h"
#include "render/core/renderer.h"
#include "render/core/view_drivers.h"
#include "render/decals/decals.h"
#include "render/glow/coronas.h"
#include "render/glow/light_shafts.h"
#include "render/lights/deferred_lighting.h"
#include "render/lights/lamp_shadows.h"
#include "render/lights/light_culling.h"
#include "render/lights/shadow_cascades.h"
#include "render/lights/shadow_casters.h"
#include "render/models/draw_list.h"
#include "render/models/skin_effects.h"
#include "render/screen/ambient_occlusion.h"
#include "render/screen/anti_aliasing.h"
#include "render/screen/fog.h"
#include "render/screen/hdr_bloom.h"
#include "render/screen/layers/effect_stacks.h"
#include "render/screen/tone_mapping.h"
#include "render/sky/sky_objects.h"
#include "render/world/ground_cover_drawing.h"
#include "render/world/instanced_drawing.h"
#include "render/world/occlusion.h"
#include "render/world/visibility.h"
#include "render/world/world_drawing.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct Pass
{
    u32 mId;
    const char *mName;
    RenderFeature mFeature; // switched off, the pass doesn't run
    void (*mRun)();
    bool mEnabled = true;
};
}

/// Keeps a place in the order, for those who insert passes beside it.
static void DrawNothing() {}

// All passes in the order in which they run. Several lines with one id are steps of one pass. Whoever builds a pass
// enters its function here.
//
// "G-buffer" binds its three targets and the depth target, which stay bound up to "light target". From "tone mapping"
// on the output target is bound.
static constexpr Pass kPasses[] = {
    {kPassViewTuning, "exposure of the current view", RenderFeature::Always, ApplyExposureTuning},
    {kPassBeginFrame, "begin: RenderGameFrame does it", RenderFeature::Always, DrawNothing},
    {kPassOverlayPrepare, "", RenderFeature::Always, DrawNothing},
    {kPassGuiTexture, "menus on a screen in the world", RenderFeature::GUI, GuiTexturePass},
    {kPassBindGBuffer, "G-buffer", RenderFeature::Always, BindGBufferPass},
    {kPassBindGBuffer, "fog of this frame", RenderFeature::Always, FogConstantsPass},
    {kPassResetDrawList, "empty draw list", RenderFeature::Always, ResetDrawListPass},
    {kPassResetDrawList, "particles stand: models move effects from here on", RenderFeature::Always, WaitEffectUpdate},
    {kPassVisibility, "visibility tree", RenderFeature::Always, VisibilityPass},
    {kPassSortDrawList, "sorted draw list, opaque models", RenderFeature::Always, SortDrawListPass},
    {kPassLightCulling, "shadow set-up", RenderFeature::Shadows, CollectShadowCasters},
    {kPassLightCulling, "light culling", RenderFeature::Always, LightCullingPass},
    {kPassInstances, "instanced meshes", RenderFeature::Instances, InstancesPass},
    {kPassEnv, "opaque world", RenderFeature::Env, EnvPass},
    {kPassCarpet, "ground cover", RenderFeature::Carpet, GroundCoverPass},
    {kPassDecals, "decals", RenderFeature::Decals, DecalsPass},
    {kPassObjects, "sky and sky objects", RenderFeature::Skybox, ObjectsPass},
    {kPassParticlesMain, "far particles", RenderFeature::PFX, DrawParticlePass<EffectBucket::Far>},
    {kPassBindLightTarget, "light target", RenderFeature::Always, BindLightTargetPass},
    {kPassTextureStreaming, "texture streaming", RenderFeature::Always, TextureStreamingPass},
    {kPassDeferredLighting, "shadow maps of the sun", RenderFeature::CSM, RenderSunShadows},
    {kPassDeferredLighting, "shadow maps of lamps", RenderFeature::Shadows, RenderLampShadows},
    {kPassDeferredLighting, "sun and lamps", RenderFeature::Always, DeferredLightingPass},
    {kPassDeferredLighting, "ambient occlusion", RenderFeature::SSAO, ApplySsao},
    {kPassDeferredLighting, "fog", RenderFeature::Fog, DrawFogIfActive},
    {kPassDeferredLighting, "translucent sky objects", RenderFeature::Skybox, TranslucentSkyObjectsPass},
    {kPassWaterForward, "water, if that is on too", RenderFeature::EnvForward, WaterPass},
    {kPassWaterForward, "translucent world", RenderFeature::EnvForward, EnvForwardPass},
    {kPassDrawList, "translucent models", RenderFeature::Always, DrawListPass},
    {kPassDrawList, "particles among them", RenderFeature::PFX, DrawParticlePass<EffectBucket::Translucent>},
    {kPassGlow, "coronas", RenderFeature::Coronas, RenderCoronas},
    {kPassGlow, "light shafts", RenderFeature::LightShafts, DrawVisibleLightShafts},
    {kPassGlow, "particles", RenderFeature::PFX, DrawParticlePass<EffectBucket::Scene>},
    {kPassGlow, "models that bend the scene behind them", RenderFeature::Objects, DrawQueuedSkinEffects},
    {kPassGlow, "bloom", RenderFeature::HDRbloom, DrawHdrBloom},
    {kPassLateScreen, "tone mapping, eye adaptation", RenderFeature::Always, ToneMapPass},
    {kPassLateScreen, "end of the HDR scene", RenderFeature::Always, EndHdrScenePass},
    {kPassScreenEffects, "anti-aliasing", RenderFeature::RMLAA, ApplyAntiAliasing},
    {kPassScreenEffects, "effect layers", RenderFeature::FSFX, ApplyAllScreenEffectStacks},
    {kPassScreenEffects, "effect layers of cutscenes", RenderFeature::Always, ApplyScreenEffectOverride},
    {kPassParticlesLate, "particles over the picture", RenderFeature::PFX, DrawParticlePass<EffectBucket::Overlay>},
    {kPassParticlesLate, "supersampling", RenderFeature::Always, ResolveSupersampling},
    {kPassEmptySlot1, "", RenderFeature::Always, DrawNothing},
    {kPassScreenFade, "screen fades", RenderFeature::Always, DrawScreenFadePass},
    {kPassFrontEndHook, "", RenderFeature::Always, DrawNothing},
    {kPassEmptySlot2, "", RenderFeature::Always, DrawNothing},
    {kPassAnimationHook, "animation", RenderFeature::Always, DrawNothing},
    {kPassGuiDraw, "GUI and menus", RenderFeature::GUI, GuiDrawPass},
    {kPassOcclusionDebug, "occlusion buffer, for the developer", RenderFeature::Always, DrawOcclusionDebug},
    {kPassOverlayRect, "never drawn", RenderFeature::Always, DrawNothing},
    {kPassConsolePanel, "console", RenderFeature::Always, DrawConsolePass},
    {kPassEndFrame, "end: RenderGameFrame does it", RenderFeature::Always, DrawNothing},
    {kPassTextureStreamingWait, "end of texture streaming", RenderFeature::Always, TextureStreamingWaitPass},
};

namespace
{
struct Feature
{
    const char16_t *mName;
    bool mIsOn;
};
}

// In the order of RenderFeature.
static Feature sFeatures[] = {
    {u"Render.Enable.Skybox", true},      {u"Render.Enable.Env", true},         {u"Render.Enable.EnvForward", true},
    {u"Render.Enable.Objects", true},     {u"Render.Enable.Botanicals", true},  {u"Render.Enable.Carpet", true},
    {u"Render.Enable.Instances", true},   {u"Render.Enable.Water", true},       {u"Render.Enable.Shadows", true},
    {u"Render.Enable.Beams", true},       {u"Render.Enable.Decals", true},      {u"Render.Enable.ObjectDecals", true},
    {u"Render.Enable.Photons", true},     {u"Render.Enable.Projectors", true},  {u"Render.Enable.PFX", true},
    {u"Render.Enable.Coronas", true},     {u"Render.Enable.LightShafts", true}, {u"Render.Enable.Fog", true},
    {u"Render.Enable.FSFX", true},        {u"Render.Enable.GUI", true},         {u"Render.Enable.HUD", true},
    {u"Render.Enable.ClearScreen", true}, {u"Render.Enable.CSM", true},         {u"Render.Enable.HDRbloom", true},
    {u"Render.Enable.SSAO", true},        {u"Render.Enable.Weather", true},     {u"Render.Enable.RMLAA", true},
};
static_assert(sizeof(sFeatures) / sizeof(sFeatures[0]) == static_cast<u32>(RenderFeature::Count));

static constexpr u32 kMaxPasses = 96;
static Pass sPasses[kMaxPasses];
static u32 sPassCount = 0;

void RegisterRenderFeatures()
{
    for (Feature &feature : sFeatures)
    {
        feature.mIsOn = true;
        RegisterBoolVariable(feature.mName, &feature.mIsOn);
    }
}

bool IsRenderFeatureOn(RenderFeature feature)
{
    return feature == RenderFeature::Always || sFeatures[static_cast<u32>(feature)].mIsOn;
}

void RegisterRenderPasses()
{
    sPassCount =
        static_cast<u32>(std::copy(kPasses, kPasses + sizeof(kPasses) / sizeof(kPasses[0]), sPasses) - sPasses);
}

// Where the list that runs stands: a pass may insert and remove others.
static u32 sNextPass = 0;
static u32 sEndOfPasses = 0;

static void RunPasses(u32 first, u32 end)
{
    sNextPass = first;
    sEndOfPasses = end;
    while (sNextPass < sEndOfPasses && gContext)
    {
        const Pass pass = sPasses[sNextPass++];
        if (pass.mEnabled && IsRenderFeatureOn(pass.mFeature))
        {
            NoteStep(pass.mName);
            pass.mRun();
        }
    }
}

/// Returns the index of the pass's first line, or the number of lines if there is none.
static u32 FindPass(u32 id)
{
    u32 index = 0;
    while (index < sPassCount && sPasses[index].mId != id)
    {
        ++index;
    }
    return index;
}

static u32 FindPassEnd(u32 id)
{
    u32 index = FindPass(id);
    while (index < sPassCount && sPasses[index].mId == id)
    {
        ++index;
    }
    return index;
}

void RunPassList()
{
    RunPasses(0, sPassCount);
}

void RunOverlayPassList()
{
    RunPasses(FindPassEnd(kPassParticlesLate), FindPassEnd(kPassConsolePanel));
}

static bool InsertPass(u32 index, u32 id, void (*pass)())
{
    if (sPassCount == kMaxPasses || FindPass(id) < sPassCount)
    {
        return false;
    }
    std::copy_backward(sPasses + index, sPasses + sPassCount, sPasses + sPassCount + 1);
    sPasses[index] = {id, "", RenderFeature::Always, pass};
    ++sPassCount;
    sNextPass += index < sNextPass;
    sEndOfPasses += index < sEndOfPasses;
    return true;
}

bool InsertRenderPassBefore(u32 anchor, u32 id, void (*pass)())
{
    const u32 index = FindPass(anchor);
    return index < sPassCount && InsertPass(index, id, pass);
}

bool InsertRenderPassAfter(u32 anchor, u32 id, void (*pass)())
{
    return FindPass(anchor) < sPassCount && InsertPass(FindPassEnd(anchor), id, pass);
}

void RemoveRenderPass(u32 id)
{
    const u32 first = FindPass(id);
    const u32 end = FindPassEnd(id);
    std::copy(sPasses + end, sPasses + sPassCount, sPasses + first);
    sPassCount -= end - first;
    sNextPass -= std::min(sNextPass, end) - std::min(sNextPass, first);
    sEndOfPasses -= std::min(sEndOfPasses, end) - std::min(sEndOfPasses, first);
}

bool EnableRenderPass(u32 id, bool on)
{
    const u32 end = FindPassEnd(id);
    for (u32 index = FindPass(id); index < end; ++index)
    {
        sPasses[index].mEnabled = on;
    }
    return FindPass(id) < sPassCount;
}
}
