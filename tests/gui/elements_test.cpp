#include "gui/draw2d/fonts.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/image_element.h"
#include "gui/elements/path_element.h"
#include "gui/elements/status_text_element.h"
#include "gui/elements/text_element.h"
#include "gui/elements/text_reveal.h"
#include "gui/elements/text_style.h"
#include "gui/widgets/group.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/text/text_file.h"
#include "resources/text/text_tables.h"
#include "resources/textures/tiles.h"
#include "tests/gui/quad_fixture.h"

namespace Kovra
{
class GUIElements : public QuadFixture
{
protected:
    template <class Object>
    static Object &AddElement(const Rect &place)
    {
        MenuPage &page = AddPage("Page");
        Object &object = Add<Object>(page, "Object", place);
        page.Layout({{0, 0}, {1280, 720}});
        return object;
    }
};

TEST_F(GUIElements, CodeMakesImagesAndPaths)
{
    MenuPage &page = AddPage("Page");
    const Rect place{{0, 0}, {100, 100}};
    const Vector4 red{1, 0, 0, 1};
    const ImageElement &image = *CreateImageElement(page, place, "sign.dds", &red);
    const Vector2 points[] = {{0, 0}, {50, 80}, {100, 0}};
    const PathElement &path = *CreatePathElement(page, place, points);
    EXPECT_FALSE(CreatePathElement(page, place, {points, 1}));
    EXPECT_EQ(page.GetChildCount(), 2u);
    EXPECT_EQ(image.mTexture, AcquireTextureIndex("\\GUI\\sign.dds"));
    EXPECT_EQ(image.mColour.y, 0);
    for (u32 i = 0; i < 3; ++i)
    {
        const Vector2 stored = EvaluateSampledCurve(path.mCurve, f32(i) / 2);
        ExpectRect({EvaluateCurve(path.mCurve, f32(i) / 2), stored}, {points[i], points[i]});
    }
}

TEST_F(GUIElements, PropertiesSetByCodeSurviveAFile)
{
    const auto store = [](const GUIProperty &property)
    {
        MemoryStream file;
        WriteRecord(file, property);
        MemoryStream stream(file.GetData());
        GUIProperty read;
        ReadRecord(stream, read);
        return read;
    };
    GUIProperty property;
    property.SetWideText(u"a longer one");
    property.SetWideText(u"wide");
    property.SetWideText(nullptr);
    property.SetText(nullptr);
    EXPECT_EQ(std::u16string(store(property).GetWideText()), u"wide");
    property.SetTexture("sign");
    EXPECT_EQ(store(property).mTexture, AcquireTextureIndex("sign"));
    property.SetTexture(nullptr);
    EXPECT_EQ(store(property).mTexture, kNoTexture);
    property.SetRect({{1, 2}, {3, 4}});
    EXPECT_EQ(store(property).GetVector4().w, 4);
    property.SetVector2({5, 6});
    EXPECT_EQ(store(property).GetVector2(), Vector2(5, 6));
    property.SetTextKey(7, 8);
    EXPECT_EQ(store(property).mWords[1], 8u);
}

TEST_F(GUIElements, TextsStandInTheirPlace)
{
    const struct
    {
        const char16_t *mText;
        u32 mFlags;
        Vector2 mOffset;
        const char *mLetters; // without blanks
        Vector2 mFirst;       // corner of the first letter
    } kCases[] = {
        {u"ab", 0, {}, "ab", {100, 50}},
        {u"ab", kTextCentre | kTextMiddle, {}, "ab", {140, 60}},
        {u"ab", kTextRight | kTextBottom, {}, "ab", {180, 70}},
        {u"ab", 0, {5, 7}, "ab", {105, 57}},
        {u"0123456789", 0, {}, "0123456789", {100, 50}},
        {u"0123456789a", 0, {}, "0123456...", {100, 50}},
        {u"0123456789", 0, {10, 0}, "012345...", {110, 50}},
        {u"\xE000"
         u"2\xE000"
         u"ab",
         kTextRight,
         {},
         "ab",
         {160, 50}},
        {u"\xE000"
         u"2\xE000"
         u"012345",
         0,
         {},
         "01...",
         {100, 50}},
        {u"01234 56789", kTextWrap, {}, "0123456789", {100, 50}},
    };
    TextElement &text = AddElement<TextElement>({{100, 50}, {200, 90}});
    for (const auto &test : kCases)
    {
        text.SetTextElementText(test.mText);
        text.mTextFlags = test.mFlags;
        text.mOffset = test.mOffset;
        const std::vector<Quad> quads = DrawObject(text);
        EXPECT_EQ(ReadLetters(quads), test.mLetters);
        ASSERT_FALSE(quads.empty());
        EXPECT_NEAR(quads[0].mPlace.mMin.x, test.mFirst.x, 0.01f) << test.mLetters;
        EXPECT_NEAR(quads[0].mPlace.mMin.y, test.mFirst.y, 0.01f) << test.mLetters;
    }

    // The pointer and other objects see only the letters.
    text.SetTextElementText(u"ab");
    text.mTextFlags = kTextRight | kTextMiddle;
    text.mOffset = {};
    ExpectRect(text.GetScreenRect(), {{180, 60}, {200, 80}});
    EXPECT_TRUE(text.ContainsPoint({185, 55}));
    EXPECT_FALSE(text.ContainsPoint({175, 55}));
}

TEST_F(GUIElements, ShortenedTextKeepsItsColourToItself)
{
    TextElement &text = AddElement<TextElement>({{100, 50}, {200, 90}});
    text.mTextFlags = 0;
    text.SetTextElementText(u"\xE882"
                            u"0123456789a\xE886");
    EXPECT_EQ(ReadLetters(DrawObject(text)), "0123456...");
    text.SetTextElementText(u"next");
    EXPECT_EQ(DrawObject(text)[0].mColour, 0xFFFFFFFFu);
}

TEST_F(GUIElements, CapitalsAreMeasuredAsTheyAreDrawn)
{
    const_cast<FontGlyph *>(FindGlyph(*GetSelectedFont(), 'A').mGlyph)->mWidth = 20;
    TextElement &text = AddElement<TextElement>({{100, 50}, {200, 90}});
    text.mTextFlags = kTextCapitals;
    text.SetTextElementText(u"aaaaaa");
    EXPECT_EQ(ReadLetters(DrawObject(text)), "AAA...");
    text.mTickerSpeed = 1200;
    gFrameTimer.mFrameTime = 0.1f;
    DrawObject(text);
    ExpectRect(DrawObject(text).at(0).mPlace, {{180, 50}, {200, 70}}, "the second round begins behind the gap");
}

TEST_F(GUIElements, CaretFollowsALastLineFeed)
{
    const std::vector<Quad> quads = Record([] { DrawText2D({.mText = u"a\n", .mCaret = 2, .mIsCaretSteady = true}); });
    ASSERT_EQ(ReadLetters(quads), "a_");
    ExpectRect(quads[1].mPlace, {{0, 20}, {10, 40}});
}

TEST_F(GUIElements, LongTextsRunThroughTheirPlace)
{
    TextElement &text = AddElement<TextElement>({{100, 50}, {200, 90}});
    text.SetTextElementText(u"0123456789abc");
    text.mTextFlags = kTextRight;
    text.mTickerSpeed = 200;
    gFrameTimer.mFrameTime = 0.1f;
    const char *const kFrames[] = {"0123456789", "23456789ab", "456789abc", "6789abc", "89abc", "abc", "c0", "012"};
    for (const char *frame : kFrames)
    {
        EXPECT_EQ(ReadLetters(DrawObject(text)), frame);
    }
    text.HandleGUIEvent({GUIEventKind::Open});
    EXPECT_EQ(ReadLetters(DrawObject(text)), kFrames[0]);
    text.SetTextElementText(u"short");
    EXPECT_EQ(DrawObject(text)[0].mPlace.mMin.x, 150);
}

TEST_F(GUIElements, TextsGrowWithTheirPlace)
{
    TextElement &text = AddElement<TextElement>({{100, 50}, {200, 90}});
    text.SetTextElementText(u"a");
    text.mTextFlags = kTextScaled;
    text.mOffset = {10, 0};
    text.Layout({{200, 100}, {500, 180}});
    std::vector<Quad> quads = DrawObject(text);
    ASSERT_EQ(quads.size(), 1u);
    ExpectRect(quads[0].mPlace, {{230, 100}, {250, 140}}); // twice as high, three times as wide
    text.AddProperty(kStateDefault, GUIPropertyType::TextSize)->SetFloat(0.5f);
    ExpectRect(DrawObject(text)[0].mPlace, {{230, 100}, {240, 120}}, "sizes of properties grow, too");
    text.mColour.w = 0;
    EXPECT_TRUE(DrawObject(text).empty());
}

TEST_F(GUIElements, RevealedTextsAppearInTheirOrder)
{
    using Order = TextRevealEffect::Order;
    const struct
    {
        Order mOrder;
        const char *mLetters;
    } kCases[] = {
        {Order::Forwards, "01234"},
        {Order::EachLineBackwards, "234"},
        {Order::LastLineFirst, "01567"},
        {Order::Backwards, "567"},
        {Order::AllLinesForwards, "01234567"},
        {Order::AllLinesBackwards, "234567"},
        {static_cast<Order>(6), ""},
    };
    TextElement &text = AddElement<TextElement>({{100, 50}, {300, 90}});
    text.mTextFlags = 0;
    text.SetTextElementText(u"01234\n567");
    for (const auto &test : kCases)
    {
        text.SetTextRevealEnabled(false);
        text.SetTextRevealEnabled(true);
        text.mReveal->mIsPerGlyph = true;
        text.mReveal->mGlyphsPerSecond = 10;
        text.mReveal->mDelay = 0.2f;
        text.mReveal->mOrder = test.mOrder;
        gFrameTimer.mFrameTime = 0.65f; // 4.5 letters after the delay
        ++gFrameTimer.mFrameCounter;
        EXPECT_EQ(ReadLetters(DrawObject(text)), test.mLetters);
    }
}

TEST_F(GUIElements, RevealEffectStartsAnewAfterEachBreak)
{
    TextElement &text = AddElement<TextElement>({{100, 50}, {300, 90}});
    text.SetTextElementText(u"Zz9");
    text.SetTextRevealEnabled(true);
    text.mReveal->mIsPerGlyph = true;
    text.mReveal->mGlyphsPerSecond = 10;
    text.mReveal->mFadeTime = 0.2f;
    text.mReveal->mHasCursor = true;
    gFrameTimer.mFrameTime = 0.1f;
    const auto drawFrame = [&text]
    {
        ++gFrameTimer.mFrameCounter;
        return DrawObject(text);
    };
    const std::vector<Quad> first = drawFrame();
    EXPECT_EQ(ReadLetters(first), "Z_");
    EXPECT_EQ(first[0].mColour >> 24, 127u);
    drawFrame();
    drawFrame();
    EXPECT_EQ(ReadLetters(drawFrame()), "Zz9_");
    ++gFrameTimer.mFrameCounter; // out of sight
    EXPECT_EQ(ReadLetters(drawFrame()), "Z_");
    text.SetTextElementText(u"zz9");
    EXPECT_EQ(ReadLetters(drawFrame()), "zz_"); // the same but for its case
    text.SetTextElementText(u"ab");
    EXPECT_EQ(ReadLetters(drawFrame()), "a_");

    // Other letters of the same kind come first.
    text.SetTextElementText(u"Aa0");
    text.mReveal->mIsPerGlyph = false;
    text.mReveal->mHasCursor = false;
    text.mReveal->mIsScrambled = true;
    text.mReveal->mScrambleStep = 0.1f;
    text.mReveal->mScrambleTime = 10;
    for (u32 frame = 0; frame < 60; ++frame)
    {
        const std::string letters = ReadLetters(drawFrame());
        ASSERT_EQ(letters.size(), 3u);
        EXPECT_TRUE(letters[0] >= 'A' && letters[0] < 'Z') << letters;
        EXPECT_TRUE(letters[1] >= 'a' && letters[1] < 'z') << letters;
        EXPECT_TRUE(letters[2] >= '0' && letters[2] <= '9') << letters;
    }
}

TEST_F(GUIElements, PicturesAreCutTurnedAndBlended)
{
    ImageElement &image = AddElement<ImageElement>({{100, 100}, {300, 200}});
    MenuPage &page = *image.GetRootPage();
    image.SetImageTexture("picture.dds");
    EXPECT_STREQ(GetTextureName(image.mTexture), "\\GUI\\picture.dds");
    std::vector<Quad> quads = DrawObject(image);
    ASSERT_EQ(quads.size(), 1u);
    ExpectRect(quads[0].mPlace, {{100, 100}, {300, 200}});
    ExpectRect(quads[0].mTexture, {{0, 0}, {1, 1}});
    EXPECT_EQ(quads[0].mTextureIndex, image.mTexture);

    // A quarter turn shows the texture's left side above, in the same place.
    image.mFlags |= kRotateUnitSquare;
    image.mAngle = kPi / 2;
    quads = DrawObject(image);
    ExpectRect(quads[0].mPlace, {{300, 100}, {100, 200}});

    // The widget shows only the right quarter and the upper half of it.
    Group &window = Add<Group>(page, "Window", {{250, 50}, {400, 150}});
    page.RemoveChild(&image);
    window.AddChild(&image);
    image.SetDesignRect({{-150, 50}, {50, 150}});
    page.Layout({{0, 0}, {1280, 720}});
    EXPECT_EQ(DrawObject(image).size(), 1u);
    image.mClipToParent = true;
    quads = DrawObject(image);
    ExpectRect(quads[0].mPlace, {{300, 100}, {250, 150}});
    ExpectRect(quads[0].mTexture, {{0, 0}, {0.5f, 0.25f}});

    // Rotated by an eighth, it sticks out of the window, which clips it: nothing moves, and nothing is drawn outside.
    image.mAngle = kPi / 4;
    image.mFlags &= ~kRotateUnitSquare;
    quads = DrawObject(image);
    ASSERT_GT(quads.size(), 0u);
    for (const Quad &quad : quads)
    {
        for (const auto &[place, texture] :
             {std::pair{quad.mPlace.mMin, quad.mTexture.mMin}, std::pair{quad.mPlace.mMax, quad.mTexture.mMax}})
        {
            EXPECT_TRUE(place.x > 249.9f && place.x < 400.1f && place.y > 49.9f && place.y < 150.1f);
            const f32 x = (place.x - 200) * std::sqrt(0.5f);
            const f32 y = (place.y - 150) * std::sqrt(0.5f);
            EXPECT_NEAR(texture.x, (x + y) / 200 + 0.5f, 0.001f);
            EXPECT_NEAR(texture.y, (y - x) / 100 + 0.5f, 0.001f);
        }
    }
    image.mFlags |= kRotateUnitSquare;
    image.mAngle = 0;
    quads = DrawObject(image);
    ExpectRect(quads[0].mPlace, {{250, 100}, {300, 150}});
    ExpectRect(quads[0].mTexture, {{0.75f, 0}, {1, 0.5f}});

    // If it is smaller than its place, its pivot positions it.
    image.mClipToParent = false;
    image.mPivot = {1, 0.5f};
    GUIProperty &width = *image.AddProperty(kStateDefault, GUIPropertyType::Width);
    width.mKind = GUIProperty::Kind::Float;
    width.mFloats[0] = 20;
    ExpectRect(DrawObject(image)[0].mPlace, {{280, 100}, {300, 200}});

    image.mFlags |= kCornerColours;
    image.mCornerColours[2] = 0x80123456;
    EXPECT_EQ(DrawObject(image).size(), 1u);
    for (u32 &colour : image.mCornerColours)
    {
        colour &= 0x00FFFFFF;
    }
    EXPECT_TRUE(DrawObject(image).empty());
}

TEST_F(GUIElements, TilesKeepTheirNeighboursOut)
{
    ImageElement &image = AddElement<ImageElement>({{0, 0}, {64, 32}});
    image.mTile = HashName("elements test tile");
    EXPECT_TRUE(DrawObject(image).empty());
    TextureTile tile{.mTexture = 7,
                     .mFirstU = 0.5f,
                     .mFirstV = 0,
                     .mSecondU = 0.75f,
                     .mSecondV = 0.25f,
                     .mWidth = 256,
                     .mHeight = 128,
                     .mGroup = 77};
    ASSERT_TRUE(AddTextureTile(image.mTile, std::move(tile)));
    // A texel for each pixel.
    const std::vector<Quad> quads = DrawObject(image);
    ASSERT_EQ(quads.size(), 1u);
    EXPECT_EQ(quads[0].mTextureIndex, 7);
    ExpectRect(quads[0].mTexture, {{0.5f, 0}, {0.75f, 0.25f}});
    // Enlarged, half a texel stays away on each side.
    image.Layout({{0, 0}, {128, 32}});
    const Rect enlarged = DrawObject(image)[0].mTexture;
    EXPECT_NEAR(enlarged.mMin.x, 0.5f + 0.5f / 256, 1e-5f);
    EXPECT_NEAR(enlarged.mMax.x, 0.75f - 0.5f / 256, 1e-5f);
    EXPECT_NEAR(enlarged.mMax.y, 0.25f, 1e-5f);
    ReleaseTilesInGroupRange(77, 77);
}

TEST_F(GUIElements, StatusTextFollowsItsVariable)
{
    InitTextTables();
    const TextData texts[] = {{HashName("MANY"), u"many"}, {HashName("THREE"), u"three"}};
    ChunkFileWriter file;
    WriteTextChunk(file, HashName("Test"), 0, texts);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "texts"));

    static i32 sState = 0;
    RegisterIntVariable(u"Test.State", &sState, 0, 100);
    StatusTextElement &text = AddElement<StatusTextElement>({{100, 50}, {300, 90}});
    text.mVariable.SetBindingName("Test.State");
    Append(text.mEntries, {GUICompare::Greater, 10, HashName("Test"), HashName("MANY"), {1, 0, 0, 1}});
    Append(text.mEntries, {GUICompare::Equal, 3, HashName("Test"), HashName("THREE"), {0, 1, 0, 1}});
    const struct
    {
        i32 mValue;
        const char *mLetters;
        u32 mColour;
    } kCases[] = {{11, "many", 0xFFFF0000}, {3, "three", 0xFF00FF00}, {4, "", 0}};
    for (const auto &test : kCases)
    {
        sState = test.mValue;
        text.Update(0.1f);
        const std::vector<Quad> quads = DrawObject(text);
        EXPECT_EQ(ReadLetters(quads), test.mLetters);
        EXPECT_EQ(quads.empty() ? 0 : quads[0].mColour, test.mColour);
    }
    ClearTextTables();
}

TEST_F(GUIElements, PathsLeadTheirChildren)
{
    PathElement &path = AddElement<PathElement>({{100, 100}, {300, 200}});
    GUIObject &thumb = Add<ImageElement>(path, "Thumb", {{0, 0}, {10, 10}});
    InitCurveFromPoints(path.mCurve, 2, Vector2{0, 50}, Vector2{200, 50}, 0, 1);
    path.Layout({{100, 100}, {500, 200}}); // twice as wide
    ExpectRect(thumb.GetRect(), {{100, 100}, {120, 110}}, "at the start");
    path.SetPathPosition(0.25f);
    ExpectRect(thumb.GetRect(), {{200, 100}, {220, 110}}, "after a quarter");
    path.Layout({{100, 100}, {500, 200}});
    ExpectRect(thumb.GetRect(), {{200, 100}, {220, 110}}, "laid out again");

    EXPECT_NEAR(path.ProjectOnTrack({300, 900}, false), 0.5f, 1e-4f);
    EXPECT_NEAR(path.ProjectOnTrack({900, 150}, false), 2, 1e-4f);
    EXPECT_EQ(path.ProjectOnTrack({900, 150}, true), 1);
    path.mCurve.mSamples.ClearBuffer();
    for (const Vector2 point : {Vector2{0, 0}, Vector2{200, 0}, Vector2{200, 100}})
    {
        Append(path.mCurve.mSamples, point);
    }
    path.mCurve.mKeys.ClearBuffer();
    EXPECT_NEAR(path.ProjectOnTrack({520, 150}, true), 0.75f, 1e-4f);
    path.Layout({{100, 100}, {500, 100}});
    EXPECT_EQ(path.ProjectOnTrack({520, 150}, true), 0);
}

TEST_F(GUIElements, CustomElementRunsItsCommands)
{
    static const CustomElement *sSeen = nullptr;
    RegisterCommand(u"Test.Draw",
                    []
                    {
                        sSeen = GetCurrentCustomElement();
                        return true;
                    });
    CustomElement &element = AddElement<CustomElement>({{100, 50}, {300, 90}});
    SetCommand(element.mDrawCommand, "Test.Draw");
    SetCommand(element.mUpdateCommand, "Test.Log", "update");
    element.Update(0.5f);
    EXPECT_EQ(TakeLog(), "update ");
    EXPECT_EQ(element.GetUpdateSeconds(), 0.5f);
    element.Draw(kStateClicked);
    EXPECT_EQ(sSeen, &element);
    EXPECT_EQ(element.GetDrawMask(), u32(kStateClicked));
    EXPECT_EQ(GetCurrentCustomElement(), nullptr);
}
}
