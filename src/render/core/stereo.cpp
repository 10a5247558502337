/*
 * Turns the finished scene into two pictures with one draw and leads the output through them by
 * means of mState. FollowStereoOption resets it to None, BuildEyePair moves it to Left, and
 * DrawRightEyeOverlays takes it through Right to Finished. GetEyePicture and GetFinishedEye answer
 * from this state, so code that asks for the output target gets the right picture without knowing
 * about eyes.
 */
#include "render/core/stereo.h"

#include "core/startup/command_line.h"
#include "core/window/main_window.h"
#include "render/core/frame_state.h"
#include "render/core/options.h"
#include "render/core/passes.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/draw2d/batch2d.h"
#include "render/screen/effects.h"
#include "render/screen/scene_copy.h"

namespace Kovra
{
namespace
{
enum class EyeState : u8
{
    None, // no pictures in this frame
    Left, // is drawn into
    Right,
    Finished,
};

struct Stereo
{
    ColourPicture mEyes[2];
    EyeState mState = EyeState::None;
    bool mIsOn = false; // the screen shows two pictures
};
}

static Stereo sStereo;
static bool sIsAllowed = true;

// While this is false, BuildEyePair makes no pair, but the screen stays in stereo mode and both
// back buffers get the same picture.
void AllowStereo(bool isAllowed)
{
    sIsAllowed = isAllowed;
}

bool HasStereoScreen()
{
    return !GetStartupOptions().mNoStereo && SwapChain::HasStereo();
}

void ReleaseEyePictures()
{
    sStereo.mEyes[0] = sStereo.mEyes[1] = {};
    sStereo.mState = EyeState::None;
}

void FollowStereoOption()
{
    sStereo.mState = EyeState::None;
    const bool isWanted = gGraphicsOptions.mUseStereo && IsFullScreen() && HasStereoScreen();
    if (isWanted != sStereo.mIsOn)
    {
        ReleaseEyePictures();
        // Swap chains can't change their buffers while views of them are held.
        ForgetBackBuffer();
        // If switching on fails, mIsOn stays false and the next frame tries again.
        sStereo.mIsOn = SwapChain::SetStereo(isWanted) && isWanted;
        FindBackBuffer();
    }
}

/// Returns false if out of memory.
static bool PrepareEyes()
{
    const FrameSize &size = GetFrameSize();
    for (ColourPicture &eye : sStereo.mEyes)
    {
        // Finished pictures are kept between frames. After a change of the window size,
        // ReleaseEyePictures must run, or the old size stays in use.
        if (!eye.mTarget && !CreateColourPicture(eye, u32(size.mWindowWidth), u32(size.mWindowHeight)))
        {
            return false;
        }
    }
    return true;
}

bool BuildEyePair()
{
    constexpr f32 kMostShift = 0.015f;     // of the picture's height, at the greatest distance
    constexpr f32 kScreenDistance = 1.25f; // metres: what is there has no depth
    // PrepareEyes comes last, so that memory is taken only if the other conditions hold.
    if (!sStereo.mIsOn || !sIsAllowed || gGraphicsOptions.mStereoStrength <= 0 || sStereo.mState != EyeState::None ||
        !PrepareEyes())
    {
        return false;
    }
    const FrameSize &size = GetFrameSize();
    const f32 width = static_cast<f32>(size.mWindowWidth);
    const f32 height = static_cast<f32>(size.mWindowHeight);
    TextureView *const targets[] = {sStereo.mEyes[0].mTarget, sStereo.mEyes[1].mTarget};
    // 2D drawing that still waits belongs to the scene, so it has to go out before the targets
    // change.
    Flush2DBatch();
    // The shift is a fraction of the width. At 1920 x 1080 and strength 1 it is 1080 * 0.015 =
    // 16.2 pixels, or 16.2 / 1920 = 0.0084.
    BindEffectConstants(2,
                        StereovisionConstants{{1 / width, 1 / height},
                                              kScreenDistance,
                                              height * kMostShift * gGraphicsOptions.mStereoStrength / width});
    gContext->SetTargets(targets, 2, nullptr);
    gContext->SetViewport({.mWidth = width, .mHeight = height});
    gContext->SetTexture(ShaderStage::Pixel, 0, GetSceneColourView());
    gContext->SetTexture(ShaderStage::Pixel, 1, GetDepthView());
    SetBlendMode(BlendMode::Off);
    BindEffect(EffectShader::EyePair);
    DrawScreenEffectTriangle(true);
    UnbindEffectTextures();
    sStereo.mState = EyeState::Left;
    return true;
}

void DrawRightEyeOverlays()
{
    if (sStereo.mState == EyeState::Left)
    {
        // Set before GetOutputTarget is called, which then returns the right eye's picture.
        sStereo.mState = EyeState::Right;
        gContext->SetTarget(GetOutputTarget());
        SetWholeViewport();
        ResetScissorRect();
        RunOverlayPassList();
        Flush2DBatch();
        sStereo.mState = EyeState::Finished;
    }
}

const ColourPicture *GetEyePicture()
{
    return sStereo.mState == EyeState::Left    ? &sStereo.mEyes[0]
           : sStereo.mState == EyeState::Right ? &sStereo.mEyes[1]
                                               : nullptr;
}

const ColourPicture *GetFinishedEye(u32 eye)
{
    return sStereo.mState == EyeState::Finished ? &sStereo.mEyes[eye] : nullptr;
}
}
