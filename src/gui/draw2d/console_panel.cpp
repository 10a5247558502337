#include "gui/draw2d/console_panel.h"

#include "core/console/input_line.h"
#include "core/console/lines.h"
#include "core/console/panel.h"
#include "core/console/run.h"
#include "core/text/name_hash.h"
#include "gui/draw2d/fonts.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/draw2d/text_layout.h"
#include "render/core/screenshot.h"
#include "resources/data_names.h"

#include <iterator>

namespace Kovra
{
static constexpr u32 kTextColour = 0xFFFFFFFF;
static constexpr u32 kCaretColour = 0xFFEF2222;
static constexpr f32 kFontScale = 0.6f; // until the player changes it
static constexpr f32 kBottomMargin = 2; // pixels
static constexpr char16_t kPrompt[] = u"> ";

static void SelectPanelFont()
{
    ConsolePanel &panel = GetConsolePanel();
    if (panel.mFont == ConsolePanel::kDefaultFont && panel.mFontName)
    {
        panel.mFont = FindFontByName(panel.mFontName);
        panel.mFontName = panel.mFont == ConsolePanel::kDefaultFont ? nullptr : panel.mFontName;
    }
    SelectFont(panel.mFont);
}

/// Returns the border to the left and right of the text.
static f32 GetBorder(const ConsolePanel &panel)
{
    return panel.mTextBorder * MeasureLineWidth(u" ", panel.mFontScale);
}

static u32 MeasureConsoleLine(const char16_t *text)
{
    const ConsolePanel &panel = GetConsolePanel();
    const i32 before = GetCurrentFont(); // something may be printed while other text is drawn
    SelectPanelFont();
    const f32 width = GetPictureSize().mWidth - 2 * GetBorder(panel);
    const u32 length = GetSelectedFont() ? FitTextLine(text, width, panel.mFontScale).mNext : ~0u;
    SelectFont(before);
    return length;
}

void StartConsolePanel()
{
    GetConsolePanel().mFontScale = kFontScale;
    SetConsoleLineMeasure(MeasureConsoleLine);
}

void ShowRecentLines(u32 count, bool atOnce)
{
    ConsolePanel &panel = GetConsolePanel();
    const i32 before = GetCurrentFont();
    SelectPanelFont();
    const f32 lineHeight = GetLineHeight() * panel.mFontScale;
    SelectFont(before);
    if (lineHeight <= 0)
    {
        return;
    }
    CloseConsole(atOnce);
    if (count > 0)
    {
        panel.mTargetHeight = static_cast<f32>(count) * lineHeight + kBottomMargin;
        panel.mHeight = atOnce ? panel.mTargetHeight : panel.mHeight;
        panel.mIsInputShown = false;
    }
}

static void DrawBackground(const ConsolePanel &panel)
{
    // The lower end of the picture comes first, as if the panel were pulled down.
    const PictureSize size = GetPictureSize();
    const f32 part = panel.mHeight / size.mHeight;
    const bool hasOwnTexture = panel.mBackgroundTexture == ConsolePanel::kOwnTexture;
    const i32 texture =
        hasOwnTexture ? GetTextureIndex(HashNameNoExtension(Names::kConsoleTexture)) : panel.mBackgroundTexture;
    OverlayQuad quad{.mColours = {panel.mBackgroundColour}, .mTexture = texture};
    SetOverlayQuadRect(quad, 0, 0, size.mWidth, panel.mHeight);
    SetOverlayQuadUV(quad, 0, 1 - part, 1, part);
    SubmitOverlayQuad(quad);
}

static void DrawLine(const ConsolePanel &panel, const char16_t *text, f32 x, f32 y, u32 colour = kTextColour)
{
    DrawText2D({.mText = text, .mX = x, .mY = y, .mSize = panel.mFontScale, .mColour = colour});
}

static void DrawInput(const ConsolePanel &panel, f32 x, f32 y)
{
    ConsoleInputLine input = GetConsoleInputLine();
    const char16_t *secret = FindSecret(input.mText);
    for (u32 i = secret ? static_cast<u32>(secret - input.mText) : kConsoleLineSize - 1; input.mText[i]; ++i)
    {
        input.mText[i] = u'*';
    }
    DrawLine(panel, kPrompt, x, y);
    x += MeasureLineWidth(kPrompt, panel.mFontScale);
    DrawLine(panel, input.mText, x, y);
    if (panel.mIsCursorShown)
    {
        const f32 caret = MeasureLineWidth(input.mText, panel.mFontScale, input.mCaret);
        DrawLine(panel, u"|", x + caret - MeasureLineWidth(u"|", panel.mFontScale) / 2, y, kCaretColour);
    }
}

void DrawConsolePass()
{
    const ConsolePanel &panel = GetConsolePanel();
    if (panel.mHeight <= 0 || IsScreenshotDue())
    {
        return;
    }
    DrawBackground(panel);
    SelectPanelFont();
    const f32 lineHeight = GetLineHeight() * panel.mFontScale;
    const f32 x = GetBorder(panel);
    f32 y = panel.mHeight - lineHeight - kBottomMargin;
    if (lineHeight > 0 && y + lineHeight >= 0)
    {
        if (panel.mIsInputShown)
        {
            DrawInput(panel, x, y);
            y -= 2 * lineHeight;
        }
        static ConsoleLine sLines[64];
        const u32 count = GetConsoleLinesInView(sLines, std::size(sLines));
        for (u32 i = 0; i < count && y + lineHeight > 0; ++i, y -= lineHeight)
        {
            DrawLine(panel, sLines[i].mText, x, y);
        }
    }
    FlushOverlayDrawing();
}
}
