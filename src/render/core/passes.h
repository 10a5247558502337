#pragma once

// The passes of a frame. They stand in one table in passes.cpp, in the order in which they run: to add a pass, enter
// its function there. Game states can insert a temporary pass beside another one, by id, and remove it again.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
/// Switches for parts of the picture, all on at start-up: "Render.Enable.Skybox" and so on. A pass with a switch in the
/// table only runs while that is on; other code calls IsRenderFeatureOn.
enum class RenderFeature : u8
{
    Skybox,
    Env,
    EnvForward,
    Objects,
    Botanicals,
    Carpet,
    Instances,
    Water,
    Shadows,
    Beams,
    Decals,
    ObjectDecals,
    Photons,
    Projectors,
    PFX,
    Coronas,
    LightShafts,
    Fog,
    FSFX, // full-screen effects
    GUI,
    HUD,
    ClearScreen,
    CSM, // sun shadows
    HDRbloom,
    SSAO,
    Weather,
    RMLAA, // anti-aliasing
    Count,
    Always = Count,
};

bool IsRenderFeatureOn(RenderFeature feature);

/// Start-up: switches all on and registers their console variables.
void RegisterRenderFeatures();

/// Inserted passes use the hash of their name.
enum RenderPassId : u32
{
    kPassViewTuning = 0xfb68ba03,
    kPassBeginFrame = 0x9ac55336,
    kPassOverlayPrepare = 0x6bec49f1,
    kPassGuiTexture = 0x47542848,
    kPassBindGBuffer = 0xbff62f78,
    kPassResetDrawList = 0x8e62f095,
    kPassVisibility = 0xbf4a3073,
    kPassSortDrawList = 0x6c4d25ce,
    kPassLightCulling = 0x4d9a2060,
    kPassInstances = 0xa33cb381,
    kPassEnv = 0xa07f31ca,
    kPassCarpet = 0x4b0f0e8b,
    kPassDecals = 0x9e058569,
    kPassObjects = 0xa09da96c,
    kPassParticlesMain = 0x2093f70a,
    kPassBindLightTarget = 0xa01bd6aa,
    kPassTextureStreaming = 0xb334f497,
    kPassDeferredLighting = 0x47e5292d,
    kPassWaterForward = 0x36f2f1d1,
    kPassDrawList = 0xf1010a25,
    kPassGlow = 0xb87b10eb,
    kPassLateScreen = 0x901c57e3,
    kPassScreenEffects = 0x4e73d872,
    kPassParticlesLate = 0xbba8b0bd,
    kPassEmptySlot1 = 0x352db996,
    kPassScreenFade = 0x09c45c2b,
    kPassFrontEndHook = 0x3e94d4a0,
    kPassEmptySlot2 = 0xcca7753c,
    kPassAnimationHook = 0xd3cc7a5a,
    kPassGuiDraw = 0x8654d812,
    kPassOcclusionDebug = 0x72aa5a51,
    kPassOverlayRect = 0xbcb649a0,
    kPassConsolePanel = 0xf86fedf4,
    kPassEndFrame = 0x081df5e8,
    kPassTextureStreamingWait = 0x40ba5968,
};

/// Start-up: fills the list from the table.
void RegisterRenderPasses();

/// Runs the passes of a frame in order, between BeginFramePass and EndFramePass.
void RunPassList();

/// Runs only the passes that draw over the finished scene.
void RunOverlayPassList();

// Insert a pass. Return false if the anchor is missing, the id is taken or the list is full.
bool InsertRenderPassBefore(u32 anchor, u32 id, void (*pass)());
bool InsertRenderPassAfter(u32 anchor, u32 id, void (*pass)());
void RemoveRenderPass(u32 id);

/// Keeps the order of the others. Returns false if there is no such pass.
bool EnableRenderPass(u32 id, bool on);
}
