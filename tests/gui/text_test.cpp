#include "core/input/action_map.h"
#include "core/time/frame_timer.h"
#include "gui/core/reply_text.h"
#include "gui/draw2d/button_glyphs.h"
#include "gui/draw2d/captions.h"
#include "gui/draw2d/kill_feed.h"
#include "gui/draw2d/line_breaking.h"
#include "gui/draw2d/text_ticker.h"
#include "gui/elements/text_style.h"
#include "resources/files/data_file.h"
#include "resources/text/languages.h"
#include "resources/textures/tiles.h"
#include "tests/gui/text_fixture.h"
#include "tests/support/test_folder.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace Kovra
{
namespace
{
/// A quad that was drawn for a text, in pixels.
struct DrawnQuad
{
    f32 mLeft;
    f32 mTop;
    f32 mRight;
    f32 mBottom;
    u32 mColour;
    i32 mTexture;
};
std::vector<DrawnQuad> sQuads;

void RecordQuads(const DrawState2D &state, const Vertex2D *vertices, u32 count)
{
    const PictureSize size = GetPictureSize();
    for (u32 i = 0; i < count; i += kQuadVertices)
    {
        const Vertex2D &first = vertices[i];
        const Vertex2D &opposite = vertices[i + 2];
        sQuads.push_back({(first.mX + 1) / 2 * size.mWidth,
                          (1 - first.mY) / 2 * size.mHeight,
                          (opposite.mX + 1) / 2 * size.mWidth,
                          (1 - opposite.mY) / 2 * size.mHeight,
                          first.mColour,
                          state.mTexture});
    }
}

class Text : public TextTest
{
protected:
    template <class Draw>
    static const std::vector<DrawnQuad> &Record(Draw &&draw)
    {
        BeginFramePass();
        Flush2DBatch();
        sQuads.clear();
        SetDraw2DObserver(RecordQuads);
        draw();
        Flush2DBatch();
        SetDraw2DObserver(nullptr);
        EndFramePass();
        return sQuads;
    }

    static const std::vector<DrawnQuad> &Record(const TextRequest &request)
    {
        return Record([&request] { DrawText2D(request); });
    }

    /// Returns the lines of a text as they would be drawn.
    static std::vector<std::u16string> Break(const std::u16string &text, f32 width)
    {
        std::vector<std::u16string> lines;
        for (size_t first = 0; first < text.size();)
        {
            const TextLine line = FitTextLine(text.c_str() + first, width, 1);
            EXPECT_GT(line.mNext, 0u);
            std::u16string part = text.substr(first, line.mNext);
            part.erase(part.find_last_not_of(u" \n") + 1);
            EXPECT_NEAR(line.mWidth, MeasureLineWidth((part + (line.mHasHyphen ? u"-" : u"")).c_str(), 1), 1.5f);
            lines.push_back(line.mHasHyphen ? part + u"-" : part);
            first += line.mNext;
        }
        return lines;
    }

    // The padding around a letter in the texture.
    static constexpr f32 kPadding = 4;
};
}

TEST_F(Text, LinesEndBetweenWords)
{
    using Lines = std::vector<std::u16string>;
    const f32 width = MeasureLineWidth(u"one two", 1);
    EXPECT_EQ(Break(u"one two three", width), (Lines{u"one two", u"three"})) << "a blank may stand beyond the line";
    EXPECT_EQ(Break(u"one  two\nthree", 1000), (Lines{u"one  two", u"three"}));
    EXPECT_EQ(Break(u"one two-three", MeasureLineWidth(u"one two-", 1)), (Lines{u"one two-", u"three"}));
    EXPECT_EQ(Break(u"abcdefgh", MeasureLineWidth(u"abcd-", 1)), (Lines{u"abcd-", u"efgh"}));
    EXPECT_EQ(Break(u"a abcdefgh", MeasureLineWidth(u"abcd-", 1)), (Lines{u"a", u"abcd-", u"efgh"}));
    EXPECT_EQ(Break(u"abc", 1), (Lines{u"a", u"b", u"c"})) << "one character at least";

    constexpr u32 kJapanese = 7;
    const u32 before = GetLanguageIndex();
    SetCurrentLanguage(kJapanese);
    EXPECT_EQ(Break(u"abcdefgh", MeasureLineWidth(u"abcd", 1)), (Lines{u"abcd", u"efgh"})) << "no hyphen";
    SetCurrentLanguage(before);
    EXPECT_TRUE(CanBreakAfter(kJapanese, 0x65E5, 0x672C));
    EXPECT_FALSE(CanBreakAfter(kJapanese, 0x65E5, 0x3002)) << "a full stop stays with its sentence";
    EXPECT_FALSE(CanBreakAfter(kJapanese, 0x300C, 0x65E5));
    EXPECT_FALSE(CanBreakAfter(kJapanese, 'a', 'b'));
    EXPECT_FALSE(CanBreakAfter(0, 0x65E5, 0x672C));
}

TEST_F(Text, LettersThatTheFontLacksLoseTheirMarks)
{
    const auto find = [](char16_t code) { return FindGlyph(*GetSelectedFont(), code).mGlyph; };
    const std::u16string lacking = u"\u0100\u0142\u0171\u017c\u01a1\u01b0\u1ea0\u1ebf\u1ef9\u65e5\u01a2\u1efa";
    const std::u16string shown = u"AluzouAey???";
    for (size_t i = 0; i < lacking.size(); ++i)
    {
        EXPECT_EQ(find(lacking[i]), find(shown[i])) << "letter " << i;
    }
    for (const char16_t code : u"šжѓЯςώ")
    {
        EXPECT_TRUE(code == 0 || find(code)->mCode == code) << u32(code);
    }
}

TEST_F(Text, StandsWhereItsFlagsWantItInEveryPicture)
{
    static constexpr char16_t kText[] = u"Hxxx\nHx";
    static constexpr struct
    {
        u32 mFlags;
        f32 mX; // how much of the spare width and height lies before the text
        f32 mY;
    } kCases[] = {
        {0, 0, 0},
        {kTextCentre, 0.5f, 0},
        {kTextRight, 1, 0},
        {kTextBottom, 0, 1},
        {kTextMiddle, 0, 0.5f},
        {kTextWrap | kTextCentre | kTextMiddle, 0.5f, 0.5f},
    };
    for (const i32 height : {720, 1080})
    {
        ASSERT_TRUE(OnWindowResized(height * 16 / 9, height));
        const PictureSize size = GetPictureSize();
        ASSERT_EQ(size.mHeight, static_cast<f32>(height));
        const Rect rect = {{0.25f, 0.25f}, {0.5f, 0.75f}};
        const f32 width = MeasureTextWidth(kText, rect, 1, kTextInFractions);
        const f32 textHeight = MeasureTextHeight(kText, rect, 1, 1, kTextInFractions);
        EXPECT_NEAR(width * size.mWidth, MeasureLineWidth(u"Hxxx", 1), 1e-2f);
        EXPECT_NEAR(textHeight * size.mHeight, 80, 1e-2f);
        for (const auto &test : kCases)
        {
            const std::vector<DrawnQuad> &quads =
                Record({.mText = kText, .mLayout = &rect, .mFlags = test.mFlags | kTextInRect | kTextInFractions});
            ASSERT_EQ(quads.size(), 6u);
            const f32 spareX = 0.25f - width;
            const f32 spareY = 0.5f - textHeight;
            const f32 baseline = test.mFlags & kTextMiddle ? GetSelectedFont()->mBaseline : 0;
            EXPECT_NEAR(quads[0].mLeft + kPadding, (0.25f + spareX * test.mX) * size.mWidth, 0.05f) << test.mFlags;
            EXPECT_NEAR(quads[0].mTop, (0.25f + spareY * test.mY) * size.mHeight + baseline, 0.05f) << test.mFlags;
            EXPECT_NEAR(quads[4].mTop - quads[0].mTop, 40, 0.05f);
        }
    }
}

TEST_F(Text, JustifiedLinesFillTheirPlaceButTheLast)
{
    const Rect rect = {{100, 100}, {400, 400}};
    for (const u32 alignment : {0u, u32(kTextCentre), u32(kTextRight)})
    {
        const std::vector<DrawnQuad> &quads = Record({.mText = u"HH HH HH HH HH HH HH HH HH",
                                                      .mLayout = &rect,
                                                      .mFlags = kTextInRect | kTextWrap | kTextJustify | alignment});
        const auto lineEnd = [&quads](f32 top)
        {
            f32 end = 0;
            for (const DrawnQuad &quad : quads)
            {
                end = std::fabs(quad.mTop - top) < 1 ? std::max(end, quad.mRight - kPadding) : end;
            }
            return end;
        };
        EXPECT_NEAR(lineEnd(100), 400, 0.1f) << alignment;
        EXPECT_EQ(lineEnd(140) > 380, alignment == kTextRight);
    }
}

TEST_F(Text, IsMeasuredAsItIsDrawn)
{
    const Rect rect = {{100, 100}, {100 + MeasureLineWidth(u"abcd-", 1), 400}};
    f32 ends[2] = {};
    for (const bool isMeasured : {false, true})
    {
        const u32 flags = kTextInRect | kTextWrap | (isMeasured ? u32(kTextMeasureOnly) : 0);
        Record(
            [&]
            { ends[isMeasured] = DrawText2D({.mText = u"abcdefgh", .mLayout = &rect, .mFlags = flags}).mRightmost; });
    }
    EXPECT_EQ(ends[0], ends[1]);
}

TEST_F(Text, IsCutAtItsClipRectangle)
{
    const Rect clip = {{100, 100}, {110, 120}};
    const std::vector<DrawnQuad> &quads =
        Record({.mText = u"HHHH", .mClip = &clip, .mX = 0, .mY = -5, .mFlags = kTextInRect});
    ASSERT_EQ(quads.size(), 1u);
    EXPECT_NEAR(quads[0].mRight, 110, 1e-2f);
    EXPECT_NEAR(quads[0].mTop, 100, 1e-2f);
    EXPECT_NEAR(quads[0].mBottom, 120, 1e-2f);
}

TEST_F(Text, ShortensAndScrolls)
{
    char16_t text[] = u"Ammunition";
    EXPECT_TRUE(FitTextToWidth(text, MeasureLineWidth(u"Ammu...", 1), 1, true));
    EXPECT_EQ(std::u16string(text), u"Ammu...");
    EXPECT_FALSE(FitTextToWidth(text, 5, 1, true));
    EXPECT_EQ(std::u16string(text), u"...");

    gFrameTimer.mFrameTime = 0.5f;
    const Rect rect = {{100, 100}, {200, 140}};
    const TextRequest request = {.mText = u"A text that is much too long", .mLayout = &rect};
    const f32 length = MeasureLineWidth(request.mText, 1) + MeasureLineWidth(u"        ", 1);
    TextTicker ticker;
    EXPECT_FALSE(ticker.Step(u"short", 1, 0, rect, 20));
    ASSERT_TRUE(ticker.Step(request.mText, 1, 0, rect, 20));
    ASSERT_TRUE(ticker.Step(request.mText, 1, 0, rect, 20));
    const std::vector<DrawnQuad> quads = Record([&] { ticker.Draw(request); });
    EXPECT_NEAR(quads[0].mLeft, 100 - kPadding, 11) << "moved by ten pixels and cut";
    for (f32 way = 10; way < length - 50; way += 10)
    {
        ASSERT_TRUE(ticker.Step(request.mText, 1, 0, rect, 20));
    }
    const std::vector<DrawnQuad> &later = Record([&] { ticker.Draw(request); });
    ASSERT_FALSE(later.empty());
    EXPECT_GT(later[0].mLeft, 130) << "it comes in again";
    EXPECT_LE(later.back().mRight, 200.01f);
}

TEST_F(Text, CaretBlinksAtItsCharacter)
{
    const auto countAt = [](i32 caret, u32 milliseconds, const char16_t *text)
    {
        gFrameTimer.mMilliseconds = milliseconds;
        return Record({.mText = text, .mCaret = caret}).size();
    };
    EXPECT_EQ(countAt(1, 0, u"ab"), 3u);
    EXPECT_EQ(countAt(2, 511, u"ab"), 3u);
    EXPECT_EQ(countAt(2, 512, u"ab"), 2u);
    EXPECT_EQ(countAt(-1, 0, u"ab"), 2u);
    EXPECT_EQ(countAt(0, 0, nullptr), 1u);
    EXPECT_EQ(countAt(0, 600, nullptr), 0u);
}

TEST_F(Text, ShowsTheButtonThatAnActionHas)
{
    constexpr u32 kFire = 33;
    constexpr u32 kUse = 45;
    constexpr u32 kNothing = 50;
    ActionMap controls(76);
    AddKeySource(controls, kFire, kMouseButton1, PressMode::Held);
    AddKeySource(controls, 0, kKeySpace, PressMode::Held);
    AddKeySource(controls, 0, kMouseButton2, PressMode::Held);
    AddKeySource(controls, kUse, kKeyF1, PressMode::Held);
    AddKeySource(controls, 59, kKeyTab, PressMode::Held);
    SetButtonControls(&controls);
    const auto count = [](char16_t code)
    {
        const char16_t text[] = {'A', code, 'B', 0};
        return Record({.mText = text}).size() - 2;
    };
    const auto action = [](u32 number) { return static_cast<char16_t>(kFirstActionCode + number); };
    const i32 pictures = GetTextureIndex(HashName("\\fonts\\buttons"));

    EXPECT_EQ(count(action(kFire)), 1u);
    EXPECT_EQ(sQuads[1].mTexture, pictures);
    EXPECT_NEAR(sQuads[2].mLeft - sQuads[0].mLeft, MeasureLineWidth(u"A", 1) + 32, 0.1f) << "its width counts";
    constexpr u32 kPlate = 3; // two ends and a middle that is as wide as the name needs
    EXPECT_EQ(count(action(kUse)), kPlate + 2) << "F1";
    EXPECT_EQ(sQuads[1].mTexture, pictures);
    EXPECT_NEAR(sQuads[2].mLeft - sQuads[1].mLeft, 8, 0.1f);
    EXPECT_GT(sQuads[4].mLeft, sQuads[1].mLeft);
    EXPECT_EQ(count(action(kNothing)), 0u);
    EXPECT_EQ(count(action(0)), kPlate + 5) << "Space";
    EXPECT_EQ(count(kFirstSecondaryCode), 1u) << "what else is bound to action 0";
    EXPECT_EQ(count(action(13)), kPlate + 3) << "bound as action 59";
    EXPECT_EQ(count(GetPadButtonCode(kPadA)), 1u);
    EXPECT_EQ(count(GetPadButtonCode(kPadRightStick)), 1u);
    EXPECT_EQ(count(kLastButtonCode), 1u);
    EXPECT_EQ(count(GetButtonPartCode(ButtonPart::Mouse)), 1u);
    EXPECT_EQ(count(GetButtonPartCode(ButtonPart::LeftStick)), 0u) << "no pad is in use";
    SetButtonControls(nullptr);
    EXPECT_EQ(count(action(kFire)), 0u) << "without data, nothing is bound";
}

TEST_F(Text, CodesColourAndSizeIt)
{
    const char16_t text[] = {
        'a', kFriendColourCode, 'b', kFriendColourCode + kEndOfColour, 'c', kOthersColourCode, 'd', 0};
    const std::vector<DrawnQuad> quads = Record({.mText = text, .mColour = 0x80FFFFFF});
    ASSERT_EQ(quads.size(), 4u);
    EXPECT_EQ(quads[0].mColour, 0x80FFFFFFu);
    EXPECT_EQ(quads[1].mColour, 0x807FB0F5u);
    EXPECT_EQ(quads[2].mColour, 0x80FFFFFFu);
    EXPECT_EQ(quads[3].mColour, 0x80F07A68u);
    const char16_t end[] = {'e', kOthersColourCode + kEndOfColour, 0};
    EXPECT_EQ(Record({.mText = end})[0].mColour, 0xFFF07A68u) << "it goes on in the next text";
    gFeedViewer = {.mTeam = 0, .mIsTeamGame = true};
    EXPECT_EQ(GetColourCharacterColour(kFriendColourCode), 0xFFF07A68u) << "the red team's own";
    EXPECT_EQ(GetColourCharacterColour(kOthersColourCode), 0xFF7FB0F5u);
    gFeedViewer = {};

    EXPECT_EQ(GetTextSizePrefix(u"\xE000"
                                u"1.5\xE000"
                                u"x"),
              1.5f);
    EXPECT_EQ(GetTextSizePrefix(u"1.5"), 1);
    EXPECT_EQ(GetTextSizePrefix(u"\xE000"
                                u"big\xE000"),
              1);
}

TEST_F(Text, CaptionsFollowThePlayersOption)
{
    SetCaptionsShown(false);
    EXPECT_TRUE(Record([] { DrawCaptionLine(u"Who goes there?", 1); }).empty());
    EXPECT_FALSE(Record([] { DrawCaptionLine(u"}Game saved", 1); }).empty());
    SetCaptionsShown(true);
    const std::vector<DrawnQuad> &quads = Record([] { DrawCaptionLine(u"Who goes there?", 0.5f); });
    ASSERT_EQ(quads.size(), 2 * 13u) << "each letter has a shadow";
    EXPECT_EQ(quads[1].mColour, 0x80FFFFFFu);
    EXPECT_GE(quads[0].mTop, 0.74f * 720 - 1);
}

TEST(ReplyText, IsReadAsNumbersAndWords)
{
    EXPECT_TRUE(ParseDecimalReply(u"4294967295"));
    EXPECT_EQ(GetDecimalReply(), 4294967295u);
    EXPECT_TRUE(ParseDecimalReply(u""));
    EXPECT_EQ(GetDecimalReply(), 0u);
    for (const char16_t *text : {u"1 2", u"-1", u"4294967296"})
    {
        EXPECT_FALSE(ParseDecimalReply(text));
        EXPECT_EQ(GetDecimalReply(), 0u);
    }
    const char16_t *cursor = u"ab  cd";
    EXPECT_EQ(std::u16string(SkipWord(cursor)), u"cd");
    EXPECT_EQ(*SkipWord(cursor), 0);
}

TEST_F(Text, ComesFromTheGamesFiles)
{
    const TestFolder folder;
    DataSet data;
    AddFonts(data);
    AddButtonPictures(data);
    ASSERT_TRUE(data.Save("."));
    ReleaseFonts();
    StopRenderTextures();
    StartRenderTextures();
    InitDataFiles();
    LoadChunkFile("Fonts\\fonts.asr");
    LoadChunkFile("Fonts\\buttons.asr");
    EXPECT_TRUE(GetSelectedFont());
    EXPECT_EQ(SelectFont(5), FindFontByHash(0xc9966885)) << "in place of one that isn't there";
    EXPECT_TRUE(FindTextureTile(HashName("button_pad_a")));
}

/// An outline widens the letters, and nothing of the style stays for the next text.
TEST_F(Text, StylesAddOutlineAndGlow)
{
    const auto countInk = [](const TextStyle *style)
    {
        const Picture picture = DrawFrame(
            [style]
            {
                if (style)
                {
                    const TextStyleScope scope(*style);
                    DrawTextAtSized(20, 20, 3, 0xFFFFFFFF, 0, u"HOI");
                }
                else
                {
                    DrawTextAtSized(20, 20, 3, 0xFFFFFFFF, 0, u"HOI");
                }
            });
        u32 count = 0;
        for (u32 i = 0; i < picture.mWidth * 200; ++i)
        {
            count += picture.At(i % picture.mWidth, i / picture.mWidth) != 0x1C1E20FF;
        }
        return count;
    };
    TextStyle outline{.mOutline = true, .mOutlineWidth = 0.1f, .mOutlineColour = {1, 0, 0, 1}};
    TextStyle glow{.mGlow = true, .mGlowColour = {0, 1, 0, 1}};
    const u32 plain = countInk(nullptr);
    EXPECT_GT(countInk(&outline), plain * 11 / 10);
    EXPECT_GT(countInk(&glow), plain * 12 / 10);
    EXPECT_EQ(countInk(nullptr), plain);
}
}
