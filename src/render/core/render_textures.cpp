#include "render/core/render_textures.h"

#include "core/text/name_hash.h"
#include "render/core/renderer.h"
#include "render/core/view.h"
#include "render/world/instanced_meshes.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_views.h"
#include "resources/textures/textures.h"

#include <utility>

namespace Kovra
{
GuiRenderTexture gGuiRenderTexture;

void StartRenderTextures()
{
    if (!StartTextureTable())
    {
        ReportRenderInitFailure(1);
    }
}

void StopRenderTextures()
{
    gGuiRenderTexture.ReleaseResources();
    StopTextureTable();
}

StreamingView GetStreamingView(const RenderView &view)
{
    return {.mPosition = view.mPosition,
            .mForward = view.mOrientation.GetForward(),
            .mZoom = kDefaultVerticalFov / (2 * view.mVertical.mAngle)};
}

void TextureStreamingPass()
{
    StreamingView views[kMaxViews];
    u32 count = 0;
    for (u32 index = 0; index < GetViewCount(); ++index)
    {
        if (IsViewActive(index))
        {
            views[count++] = GetStreamingView(GetView(index));
        }
    }
    WaitForInstanceCulling(); // only one thread may wait for a job
    TextureStreamingFrameUpdate({views, count});
}

void TextureStreamingWaitPass()
{
    WaitForTextureStreaming();
}

bool GuiRenderTexture::Create(u32 width, u32 height)
{
    if (!Exists())
    {
        CreateTextureViews(mViews, {.mWidth = width, .mHeight = height, .mBind = kBindTexture | kBindTarget});
    }
    return mViews.mTargetView && mViews.mShaderView;
}

void GuiRenderTexture::ReleaseResources()
{
    Deactivate();
    mViews = {};
}

void GuiRenderTexture::Activate()
{
    static constexpr u32 kKey = HashName("/GUIMenu_Output"); // files name it with an extension
    Deactivate();
    mTexture = Exists() ? GetTextureIndex(kKey) : kNoTexture;
    SetTextureTableView(mTexture, TexturePicture::Rendered, mViews.mShaderView);
}

void GuiRenderTexture::Deactivate()
{
    SetTextureTableView(std::exchange(mTexture, kNoTexture), TexturePicture::Rendered, nullptr);
}

void GuiRenderTexture::BeginDraw(const f32 (&colour)[4])
{
    if (Exists())
    {
        mSavedViewport = gContext->GetViewport();
        const TextureDesc &desc = mViews.mTexture->GetDesc();
        gContext->SetTarget(mViews.mTargetView);
        gContext->SetViewport({.mWidth = static_cast<f32>(desc.mWidth), .mHeight = static_cast<f32>(desc.mHeight)});
        gContext->ClearTarget(mViews.mTargetView, colour);
    }
}

void GuiRenderTexture::EndDraw()
{
    if (Exists())
    {
        gContext->SetTarget(nullptr);
        gContext->SetViewport(mSavedViewport);
    }
}

void DeactivateGuiRenderTexture()
{
    gGuiRenderTexture.Deactivate();
}
}
