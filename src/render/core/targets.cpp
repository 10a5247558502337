/*
 * Creates the textures that a frame draws into, hands out views of them and finally copies the
 * picture to the back buffer. CreateSizeDependentTargets records the sizes in sSize and builds
 * sTargets from them; ReleaseSizeDependentTargets lets go of the textures. What GetOutput returns
 * depends on the moment of the call: it moves from the scene to the window-sized picture or to an
 * eye's picture as the frame goes on.
 */
#include "render/core/targets.h"

#include "render/core/frame_state.h"
#include "render/core/options.h"
#include "render/core/stereo.h"
#include "render/core/view.h"
#include "render/screen/scene_copy.h"

#include <algorithm>

namespace Kovra
{
namespace
{
struct Targets
{
    Ref<TextureView> mBackBuffers[2]; // the second one on screens that show one to each eye
    ColourPicture mScene;
    ColourPicture mWindowScene; // with supersampling only
    TextureViews mHdrCopy;
    TextureViews mGBuffer[3];
    Ref<TextureView> mDepth;
    Ref<TextureView> mReadOnlyDepth;
    Ref<TextureView> mDepthView;
};
}

static Targets sTargets;
static FrameSize sSize;
// Stays true until ClearFrameSizeChanged, however many changes come before it.
static bool sSizeChanged = true;

i32 GetScaledSize(i32 windowSize)
{
    // Cuts off fractions: 1366 at scale 1.25 is 1707.5 and gives 1707. The lower limit of 1 keeps
    // a tiny window from asking for an empty texture.
    return std::max(static_cast<i32>(static_cast<f32>(windowSize) * sSize.mScale), 1);
}

void CreateTextureViews(TextureViews &views, const TextureDesc &desc)
{
    // Lets go of the old texture before the new one is made, so that both needn't fit into memory
    // at once.
    views = {};
    views.mTexture = GraphicsDevice::CreateTexture(desc);
    if (views.mTexture && (desc.mBind & kBindTexture))
    {
        views.mShaderView = GraphicsDevice::CreateView(views.mTexture);
    }
    if (views.mTexture && (desc.mBind & kBindTarget))
    {
        views.mTargetView = GraphicsDevice::CreateView(views.mTexture, {.mUse = kBindTarget});
    }
    if (views.mTexture && (desc.mBind & kBindUnordered))
    {
        views.mUnorderedView = GraphicsDevice::CreateView(views.mTexture, {.mUse = kBindUnordered});
    }
}

bool CreateColourPicture(ColourPicture &picture, u32 width, u32 height)
{
    // Typeless, so that the same bytes can be viewed as sRGB, with conversion, and as Unorm,
    // without. The picture holds no reference to the texture itself; its views keep it alive.
    const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = width,
                                                                .mHeight = height,
                                                                .mFormat = PixelFormat::RGBA8Typeless,
                                                                .mBind = kBindTexture | kBindTarget});
    if (!texture)
    {
        return false;
    }
    const auto view = [&texture](u32 use, PixelFormat format)
    { return GraphicsDevice::CreateView(texture, {.mUse = use, .mFormat = format}); };
    picture.mTarget = view(kBindTarget, PixelFormat::RGBA8Srgb);
    picture.mTargetLinear = view(kBindTarget, PixelFormat::RGBA8Unorm);
    picture.mView = view(kBindTexture, PixelFormat::RGBA8Srgb);
    picture.mViewLinear = view(kBindTexture, PixelFormat::RGBA8Unorm);
    return picture.mTarget && picture.mTargetLinear && picture.mView && picture.mViewLinear;
}

static bool CreateDepth(u32 width, u32 height)
{
    // Typeless here too: the depth views need D24S8, while shaders read the 24 depth bits as
    // D24Read.
    const Ref<Texture> texture = GraphicsDevice::CreateTexture({.mWidth = width,
                                                                .mHeight = height,
                                                                .mFormat = PixelFormat::D24S8Typeless,
                                                                .mBind = kBindTexture | kBindDepth});
    if (!texture)
    {
        return false;
    }
    sTargets.mDepth = GraphicsDevice::CreateView(texture, {.mUse = kBindDepth, .mFormat = PixelFormat::D24S8});
    sTargets.mReadOnlyDepth = GraphicsDevice::CreateView(
        texture, {.mUse = kBindDepth, .mFormat = PixelFormat::D24S8, .mReadOnlyDepth = true});
    sTargets.mDepthView = GraphicsDevice::CreateView(texture, {.mFormat = PixelFormat::D24Read});
    return sTargets.mDepth && sTargets.mReadOnlyDepth && sTargets.mDepthView;
}

static bool CreateTargets(u32 width, u32 height)
{
    bool isComplete = CreateColourPicture(sTargets.mScene, width, height) && CreateDepth(width, height);
    // Has the size and format of G-buffer 0, because PrepareSceneCopy copies one to the other
    // without conversion.
    CreateTextureViews(sTargets.mHdrCopy, {.mWidth = width, .mHeight = height, .mFormat = PixelFormat::RGBA16Float});
    isComplete &= sTargets.mHdrCopy.mShaderView != nullptr;
    for (TextureViews &target : sTargets.mGBuffer)
    {
        CreateTextureViews(target,
                           {.mWidth = width,
                            .mHeight = height,
                            .mFormat = PixelFormat::RGBA16Float,
                            .mBind = kBindTexture | kBindTarget});
        isComplete &= target.mShaderView && target.mTargetView;
    }
    return isComplete;
}

void ForgetBackBuffer()
{
    sTargets.mBackBuffers[0] = sTargets.mBackBuffers[1] = {};
}

void FindBackBuffer()
{
    ForgetBackBuffer();
    Texture *picture = SwapChain::GetBackBuffer();
    // Makes one view for each layer, so that each eye's layer can be a target alone. mBackBuffers
    // has room for two.
    for (u32 eye = 0; picture && eye < picture->GetDesc().mLayers; ++eye)
    {
        sTargets.mBackBuffers[eye] =
            GraphicsDevice::CreateView(picture, {.mUse = kBindTarget, .mFirstLayer = eye, .mLayers = 1});
    }
}

bool CreateSizeDependentTargets(i32 width, i32 height, f32 scale)
{
    sSize.mWindowWidth = width;
    sSize.mWindowHeight = height;
    sSize.mScale = scale;
    // GetScaledSize reads mScale, so that has to be stored first. At 1920 x 1080 and scale 1.5 the
    // render size becomes 2880 x 1620, which CreateTargets uses below, while mWindowScene gets
    // 1920 x 1080.
    SetRenderSize(GetScaledSize(width), GetScaledSize(height));
    // Divides by the height, which must not be 0. The window's own size is used, as the scaled one
    // has lost its fractions.
    SetDisplayAspect(static_cast<f32>(width) / static_cast<f32>(height));

    SwapChain::Resize(static_cast<u32>(width), static_cast<u32>(height));
    FindBackBuffer();
    const bool isComplete =
        CreateTargets(static_cast<u32>(sSize.mWidth), static_cast<u32>(sSize.mHeight)) &&
        (scale == 1 || CreateColourPicture(sTargets.mWindowScene, static_cast<u32>(width), static_cast<u32>(height)));
    return isComplete && sTargets.mBackBuffers[0];
}

void ReleaseSizeDependentTargets()
{
    // The context keeps what is bound. Slot 30 holds the fog table, which stays.
    constexpr u32 kTargetSlots = 30;
    gContext->SetTargets(nullptr, 0, nullptr);
    for (u32 slot = 0; slot < kTargetSlots; ++slot)
    {
        gContext->SetTexture(ShaderStage::Vertex, slot, nullptr);
        gContext->SetTexture(ShaderStage::Pixel, slot, nullptr);
    }
    // Also drops the views of the back buffers, which must be gone before the swap chain is
    // resized.
    sTargets = {};
    ReleaseEyePictures();
    // The copy may belong to the targets just released. If mIsResolved stayed true, GetOutput
    // would return the empty mWindowScene.
    gFrameState.mSceneCopy = nullptr;
    gFrameState.mIsResolved = false;
}

const FrameSize &GetFrameSize()
{
    return sSize;
}

void SetRenderSize(i32 width, i32 height)
{
    if (width != sSize.mWidth || height != sSize.mHeight)
    {
        sSize.mWidth = width;
        sSize.mHeight = height;
        // Halved as a whole number: 1365 gives 682, not 682.5.
        sSize.mHalfWidth = static_cast<f32>(width / 2);
        sSize.mHalfHeight = static_cast<f32>(height / 2);
        sSizeChanged = true;
    }
}

bool IsFrameSizeChanged()
{
    return sSizeChanged;
}

void ClearFrameSizeChanged()
{
    sSizeChanged = false;
}

static const ColourPicture &GetOutput()
{
    const ColourPicture *eye = GetEyePicture();
    // An eye's picture goes first: once BuildEyePair has run, overlays belong there, whether or
    // not the scene was copied down.
    return eye ? *eye : gFrameState.mIsResolved ? sTargets.mWindowScene : sTargets.mScene;
}

TextureView *GetOutputTarget()
{
    return GetOutput().mTarget;
}

TextureView *GetOutputTargetLinear()
{
    return GetOutput().mTargetLinear;
}

TextureView *GetGBufferTarget(u32 index)
{
    return index < 3 ? sTargets.mGBuffer[index].mTargetView.Get() : nullptr;
}

TextureView *GetDepthTarget()
{
    return sTargets.mDepth;
}

TextureView *GetReadOnlyDepthTarget()
{
    return sTargets.mReadOnlyDepth;
}

TextureView *GetSceneColourView()
{
    return sTargets.mScene.mView;
}

TextureView *GetSceneColourViewLinear()
{
    return sTargets.mScene.mViewLinear;
}

TextureView *GetGBufferView(u32 index)
{
    return index < 3 ? sTargets.mGBuffer[index].mShaderView.Get() : nullptr;
}

TextureView *GetDepthView()
{
    return sTargets.mDepthView;
}

bool PrepareSceneCopy()
{
    if (!gFrameState.mIsHdrScene)
    {
        gFrameState.mSceneCopy = ResolveSceneCopy();
    }
    else if (sTargets.mHdrCopy.mTexture && sTargets.mGBuffer[0].mTexture)
    {
        // Each call copies again, so a later copy also holds what was drawn into G-buffer 0 since
        // the last one.
        gContext->Copy(sTargets.mHdrCopy.mTexture, sTargets.mGBuffer[0].mTexture);
        gFrameState.mSceneCopy = sTargets.mHdrCopy.mShaderView;
    }
    return gFrameState.mSceneCopy != nullptr;
}

TextureView *GetSceneCopyView()
{
    return gFrameState.mSceneCopy;
}

void CopySceneToBackBuffer()
{
    // Has to come before the loop. GetFinishedEye returns null until the right picture is done,
    // and both buffers would then get the left one.
    DrawRightEyeOverlays();
    for (u32 eye = 0; eye < 2 && sTargets.mBackBuffers[eye]; ++eye)
    {
        const ColourPicture *own = GetFinishedEye(eye);
        // Without a pair, a stereo screen gets the same output in both buffers. On other screens
        // the second view is null, which ends the loop after one copy.
        CopyWithGamma(own ? own->mView : GetOutput().mView,
                      sTargets.mBackBuffers[eye],
                      sSize.mWindowWidth,
                      sSize.mWindowHeight,
                      gGraphicsOptions.mOutputGamma);
    }
}
}
