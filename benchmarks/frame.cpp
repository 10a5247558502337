// An empty frame through the whole pass list: what every frame costs before anything is drawn. The program's own work
// counts; showing the picture and the graphics card don't.

#include "bench.h"
#include "core/console/run.h"
#include "core/window/main_window.h"
#include "platform/graphics/graphics.h"
#include "render/core/passes.h"
#include "render/core/render_lock.h"
#include "render/core/renderer.h"
#include "render/screen/scene_copy.h"

namespace Kovra
{
static constexpr u32 kFrames = 200;

template <class Frame>
static f64 MeasureFrame(Frame &&frame)
{
    f64 best = 1e30;
    for (u32 i = 0; i < kFrames; ++i)
    {
        const f64 start = GetWorkedTime();
        frame();
        const f64 time = GetWorkedTime() - start;
        best = time < best ? time : best;
    }
    return best;
}

void Bench_frame()
{
    InitConsole();
    ResizeWindowToClient(640, 360);
    InitRenderer();
    RegisterRenderPasses();
    CreateScreenEffectResources();
    const f64 frame = MeasureFrame(RenderGameFrame);
    const f64 present = MeasureFrame(
        []
        {
            const RenderLockScope lock;
            SwapChain::Present(false);
        });
    ReportBenchmark("empty frame beside its present", frame - present, 0, 0.3e-3);
    ReleaseScreenEffectResources();
    ReleaseRendererResources();
    ShutdownConsole();
}
}
