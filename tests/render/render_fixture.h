#pragma once

#include "core/console/run.h"
#include "core/window/main_window.h"
#include "render/core/display.h"
#include "render/core/options.h"
#include "render/core/passes.h"
#include "render/core/render_lock.h"
#include "render/core/renderer.h"
#include "render/core/states.h"
#include "render/core/targets.h"
#include "render/screen/scene_copy.h"
#include "tests/platform/graphics_fixture.h"

namespace Kovra
{
/// Captures the final picture.
inline Picture CaptureScreen()
{
    const RenderLockScope lock;
    const TextureDesc &desc = SwapChain::GetBackBuffer()->GetDesc();
    Picture picture = {desc.mWidth, desc.mHeight, std::vector<u8>(desc.mWidth * desc.mHeight * 4)};
    EXPECT_TRUE(SwapChain::Capture(picture.mBytes.data(), static_cast<u32>(picture.mBytes.size())));
    return picture;
}

/// The whole renderer without a window, with a small picture. Messages of the validation layer and leaked objects fail
/// the test.
class RenderTest : public testing::Test
{
protected:
    static constexpr i32 kWidth = 64;
    static constexpr i32 kHeight = 48;

    void SetUp() override
    {
        setenv("LP_NUM_THREADS", "2", 1);
        InitConsole();
        ResizeWindowToClient(kWidth, kHeight);
        StartRenderer();
    }

    void TearDown() override
    {
        StopRenderer();
        ShutdownConsole();
    }

    static void StartRenderer(bool validate = kValidation)
    {
        ValidateRenderer(validate);
        InitRenderer();
        RegisterRenderPasses();
        CreateScreenEffectResources();
        gGraphicsOptions.mAntiAliasing = 0; // pictures are compared pixel by pixel
    }

    static void StopRenderer()
    {
        ReleaseScreenEffectResources();
        ReleaseRendererResources();
        EXPECT_EQ(GraphicsDevice::GetLiveObjectCount(), 0u);
        EXPECT_EQ(GraphicsDevice::GetMessageCount(), 0u);
    }

    static Picture Capture() { return CaptureScreen(); }
};
}
