// A full HUD and menu: 250 texts and 250 pictures in turn, so that every one of them changes the texture. Only the time
// of the drawing thread counts. Beside it the same quads without any layout: their vertices copied, and a draw call
// whenever the texture changes.

#include "bench.h"
#include "core/console/run.h"
#include "core/memory/aligned.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "data/data_set.h"
#include "gui/core/object_types.h"
#include "gui/draw2d/fonts.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "gui/gui.h"
#include "render/core/passes.h"
#include "render/core/render_textures.h"
#include "render/core/renderer.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/fonts/fonts.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <malloc.h>
#include <vector>

namespace Kovra
{
void AddFonts(DataSet &data);
void AddButtonPictures(DataSet &data);

static constexpr u32 kPairs = 250;
static constexpr u32 kFrames = 60;
static constexpr const char16_t *kTexts[] = {
    u"Ammunition 120 / 300", u"Hold the bridge until dawn", u"Sergeant", u"Press Start", u"12 June 1944"};
static constexpr NameHash kTiles[] = {HashName("button_pad_a"), HashName("button_mouse"), HashName("button_pad_lb")};

static void DrawScene()
{
    // Ten columns of 128 and 25 rows of 28 fill 1280 by 700 of the 1280 by 720 window. Pair 37
    // stands at 896, 84.
    for (u32 i = 0; i < kPairs; ++i)
    {
        const f32 x = static_cast<f32>(i % 10) * 128;
        const f32 y = static_cast<f32>(i / 10) * 28;
        DrawTileInRect(kTiles[i % 3], {{x, y}, {x + 24, y + 24}}, 0xFFFFFFFF);
        // The text gets 374 units, far more than its column has, so it may run over its
        // neighbours. Every second text is centred in that width.
        const Rect rect = {{x + 26, y}, {x + 400, y + 28}};
        DrawText2D({.mText = kTexts[i % 5],
                    .mClip = &rect,
                    .mSize = 0.6f,
                    .mFlags = kTextInRect | kTextWrap | kTextMiddle | (i % 2 ? kTextCentre : 0u)});
    }
}

namespace
{
// One draw call as the observer saw it, with its own copy of the vertices, so that it can be drawn
// again in later frames.
struct RecordedDraw
{
    DrawState2D mState;
    std::vector<Vertex2D> mVertices;
};
std::vector<RecordedDraw> sRecorded;
}

static void DrawRecorded()
{
    for (const RecordedDraw &draw : sRecorded)
    {
        const u32 count = static_cast<u32>(draw.mVertices.size());
        // Recorded counts are in vertices, but this call wants quads. It returns the place to
        // write them, and the copy must fill it completely.
        Vertex2D *vertices = Add2DQuads(draw.mState, count / kQuadVertices);
        std::memcpy(vertices, draw.mVertices.data(), count * sizeof(Vertex2D));
    }
}

// Opening and closing the pass stay outside the measured time. Flushing is inside, so that work
// which drawing has put off until then counts too.
static f64 MeasureFrame(void (*draw)())
{
    BeginFramePass();
    const f64 start = GetWorkedTime();
    draw();
    FlushOverlayDrawing();
    const f64 time = GetWorkedTime() - start;
    EndFramePass();
    return time;
}

/// The same load as a page of 250 widgets whose texts come from a console command in every frame.
static void OpenFullPage()
{
    // The index comes from mPopulateNumber of each text below, so neighbouring widgets show
    // different texts.
    RegisterIntCommand(u"Bench.Text", [](i32 index, bool) { return ConsolePrintLine(kTexts[index % 5]); });
    MenuPage &page = *CreateMenuPage("Full", {{}, {1280, 720}});
    for (u32 i = 0; i < kPairs; ++i)
    {
        const Vector2 corner{static_cast<f32>(i % 10) * 128, static_cast<f32>(i / 10) * 28};
        GUIObject *button = CreateGUIObject(GUIType::Button, {corner, corner + Vector2{128, 28}});
        page.AddChild(button);
        button->AssignUniqueId();
        // Picture and text have the same sizes and offsets within a button as in DrawScene, which
        // keeps the two loads alike.
        ImageElement *image = AsImage(CreateGUIObject(GUIType::Image, {{}, {24, 24}}));
        image->mTile = kTiles[i % 3];
        button->AddChild(image);
        TextElement *text = CreateTextElement(*button, {{26, 0}, {400, 28}}, nullptr, "");
        text->mSize = 0.6f;
        text->mTextFlags |= kTextMiddle;
        text->AddProperty(kStateHighlighted, GUIPropertyType::Colour)->SetVector4({1, 0, 0, 1});
        // GetOrCreateCommands must come first: it makes the mCommands that the next line uses.
        SetBindingName(text->GetOrCreateCommands().mPopulate, "Bench.Text");
        text->mCommands->mPopulateNumber = i;
    }
    OpenMenuPage(page.GetId());
}

static void StepPage()
{
    // The counter goes up before the update, so that updating and drawing both see a new frame.
    ++gFrameTimer.mFrameCounter;
    UpdateGUI();
    DrawOpenPages(false);
}

// The 60 timed frames come first, so that whatever the page allocates once is done before the
// steady frame is checked for allocations.
static void MeasureFullPage()
{
    InitialiseGUI();
    OpenFullPage();
    f64 best = 1e30;
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        best = std::min(best, MeasureFrame(StepPage));
    }
    ReportBenchmark("page of 500 texts and images, updated, drawn", best, 0, 1e-3);

    // Static, because a lambda that serves as a plain function cannot capture a local variable.
    // The observer is set for a single frame, so this is the count of one frame.
    static u32 sQuadCount;
    SetDraw2DObserver([](const DrawState2D &, const Vertex2D *, u32 count) { sQuadCount += count / kQuadVertices; });
    // Makes the next allocation fail. If the frame allocates nothing, the failure is still waiting
    // and hits the AllocHeap below, which then gives null. If that call succeeds, the frame has
    // used the failure up. Nothing else may allocate between the two.
    FailAllocationAfter(0);
    MeasureFrame(StepPage);
    void *first = AllocHeap(16); // fails, unless the frame has had that failure
    SetDraw2DObserver(nullptr);
    std::printf(
        "%-44s %u quads, %s\n", "  its steady frame", sQuadCount, first ? "allocates  MISSED" : "no allocation");
    FreeHeap(first);
    ShutdownGUI();
}

void Bench_draw2d()
{
    mallopt(M_TRIM_THRESHOLD, 1 << 30); // of the software driver, which takes memory for each command
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    InitConsole();
    // The grid of DrawScene and the menu page are both laid out for this size.
    ResizeWindowToClient(1280, 720);
    InitRenderer();
    RegisterRenderPasses();
    StartRenderTextures();
    StartFonts();
    DataSet data;
    AddFonts(data);
    AddButtonPictures(data);
    for (const char *path : {"Fonts\\fonts.asr", "Fonts\\buttons.asr"})
    {
        // The font files are built in memory and read from there, so the benchmark needs no files
        // on disk.
        MemoryStream stream(data.File(path).Finish());
        ReadChunks(stream, path);
    }
    SelectFont(0);

    // Records the draw calls of one frame of the scene, which DrawRecorded then repeats without
    // layout.
    SetDraw2DObserver(
        [](const DrawState2D &state, const Vertex2D *vertices, u32 count) {
            sRecorded.push_back({state, {vertices, vertices + count}});
        });
    MeasureFrame(DrawScene);
    // The observer must go before the timed frames, or copying the vertices would count and
    // sRecorded would grow while it is being drawn.
    SetDraw2DObserver(nullptr);
    f64 scene = 1e30;
    f64 recorded = 1e30;
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        // Both are measured in turn, so that other work on the machine disturbs them alike.
        scene = std::min(scene, MeasureFrame(DrawScene));
        recorded = std::min(recorded, MeasureFrame(DrawRecorded));
    }
    ReportBenchmark("250 texts and 250 pictures", scene, 0, 1e-3);
    ReportBenchmark("the same beside their vertices alone", scene, recorded, 2);
    sRecorded.clear();
    MeasureFullPage();

    // Taken down in the reverse order of starting: fonts, render textures, renderer, console.
    ReleaseFonts();
    StopRenderTextures();
    ReleaseRendererResources();
    ShutdownConsole();
}
}
