#pragma once

#include "data/name_for_hash.h"
#include "gui/draw2d/overlay_quad.h"
#include "resources/fonts/fonts.h"
#include "resources/textures/texture_table.h"
#include "tests/gui/gui_fixture.h"

#include <cmath>

namespace Kovra
{
/// The GUI with a font whose letters are all 10 wide and 20 high, and a record of what is drawn.
class QuadFixture : public GUIFixture
{
protected:
    void SetUp() override
    {
        GUIFixture::SetUp();
        InitTextureTable();
        ReleaseFonts();
        Font *font = new Font;
        constexpr NameHash kTypeface = 0xc9966885; // the font of texts without a font of their own
        std::snprintf(font->mName, sizeof(font->mName), "%s", NameForHash("\\fonts\\", kTypeface).mText);
        font->mLineHeight = 20;
        FontPage page;
        page.mFirstCode = ' ';
        page.mLastCode = '~';
        page.mWidth = 1000;
        page.mHeight = 20;
        for (u16 code = ' '; code <= '~'; ++code)
        {
            Append(page.mGlyphs, FontGlyph{.mU = f32(code - ' ') / 100, .mWidth = 10, .mCode = code});
        }
        Append(font->mPages, std::move(page));
        AddFont(font);
    }

    void TearDown() override
    {
        ReleaseFonts();
        GUIFixture::TearDown();
        ReleaseAllTextures();
    }

    struct Quad
    {
        Rect mPlace; // pixels
        Rect mTexture;
        u32 mColour;
        i32 mTextureIndex;
    };

    template <class Function>
    static std::vector<Quad> Record(Function &&draw)
    {
        Flush2DBatch();
        sQuads.clear();
        SetDraw2DObserver(
            [](const DrawState2D &state, const Vertex2D *vertices, u32 count)
            {
                const PictureSize size = GetPictureSize();
                const auto toPixels = [&size](const Vertex2D &v) {
                    return Vector2{(v.mX + 1) / 2 * size.mWidth, (1 - v.mY) / 2 * size.mHeight};
                };
                for (const Vertex2D *v = vertices; v < vertices + count; v += kQuadVertices)
                {
                    sQuads.push_back({{toPixels(v[0]), toPixels(v[2])},
                                      {{v[0].mU, v[0].mV}, {v[2].mU, v[2].mV}},
                                      v[0].mColour,
                                      state.mTexture});
                }
            });
        draw();
        Flush2DBatch();
        SetDraw2DObserver(nullptr);
        return sQuads;
    }

    /// Draws it as in a widget in its default state.
    static std::vector<Quad> DrawObject(GUIObject &object)
    {
        return Record([&object] { object.Draw(kStateDefault); });
    }

    /// Returns the text written in the test's font. Its letters share their texture coordinates with nothing else.
    static std::string ReadLetters(const std::vector<Quad> &quads)
    {
        std::string text;
        for (const Quad &quad : quads)
        {
            text += static_cast<char>(' ' + std::lround(quad.mTexture.mMin.x * 100));
        }
        return text;
    }

    static void ExpectRect(const Rect &rect, const Rect &expected, const char *what = "")
    {
        EXPECT_NEAR(rect.mMin.x, expected.mMin.x, 0.01f) << what;
        EXPECT_NEAR(rect.mMin.y, expected.mMin.y, 0.01f) << what;
        EXPECT_NEAR(rect.mMax.x, expected.mMax.x, 0.01f) << what;
        EXPECT_NEAR(rect.mMax.y, expected.mMax.y, 0.01f) << what;
    }

    static inline std::vector<Quad> sQuads;
};
}
