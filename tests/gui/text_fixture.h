#pragma once

#include "data/data_set.h"
#include "gui/draw2d/glyph_batch.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/draw2d/text_layout.h"
#include "render/core/render_textures.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/fonts/fonts.h"
#include "tests/render/render_fixture.h"

namespace Kovra
{
void AddFonts(DataSet &data);
void AddButtonPictures(DataSet &data);

/// The renderer with the game's own font.
class TextTest : public RenderTest
{
protected:
    void SetUp() override { StartWithPicture(1280, 720); }

    void StartWithPicture(i32 width, i32 height)
    {
        InitConsole();
        ResizeWindowToClient(width, height);
        StartRenderer();
        StartRenderTextures();
        StartFonts();
        for (const std::vector<u8> &file : GetFontFiles())
        {
            MemoryStream stream(Span<const u8>(file.data(), static_cast<u32>(file.size())));
            ReadChunks(stream, "fonts");
        }
        ASSERT_GE(SelectFont(0), 0);
    }

    void TearDown() override
    {
        ReleaseFonts();
        StopRenderTextures();
        RenderTest::TearDown();
    }

    /// Created once, because it takes half a second.
    static const std::vector<std::vector<u8>> &GetFontFiles()
    {
        static const std::vector<std::vector<u8>> sFiles = []
        {
            DataSet data;
            AddFonts(data);
            AddButtonPictures(data);
            std::vector<std::vector<u8>> files;
            for (const char *path : {"Fonts\\fonts.asr", "Fonts\\buttons.asr"})
            {
                const Span<const u8> bytes = data.File(path).Finish();
                files.emplace_back(bytes.begin(), bytes.end());
            }
            return files;
        }();
        return sFiles;
    }

    /// Draws one frame over a dark picture.
    template <class Draw>
    static Picture DrawFrame(Draw &&draw)
    {
        BeginFramePass();
        FillScreen(0xFF1C1E20);
        draw();
        EndFramePass();
        return Capture();
    }
};
}
