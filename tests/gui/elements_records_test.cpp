#include "core/streams/memory_stream.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/fmv_element.h"
#include "gui/elements/image_element.h"
#include "gui/elements/model_element.h"
#include "gui/elements/path_element.h"
#include "gui/elements/status_text_element.h"
#include "gui/elements/text_element.h"
#include "gui/elements/text_reveal.h"
#include "gui/elements/text_style.h"
#include "gui/widgets/anim_image.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/group.h"
#include "gui/widgets/numeric.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/slider.h"
#include "tests/gui/quad_fixture.h"

#include <memory>

namespace Kovra
{
using Bytes = std::vector<u8>;

class ElementRecords : public QuadFixture
{
protected:
    static Bytes Write(const GUIObject &object)
    {
        MemoryStream stream;
        WriteChildRecord(stream, object);
        const Span<const u8> data = stream.GetData();
        return Bytes(data.begin(), data.end());
    }

    static GUIObject *Read(const Bytes &bytes, GUIObject &parent)
    {
        MemoryStream stream(bytes.data(), static_cast<u32>(bytes.size()));
        GUIObject *object = ReadChildRecord(stream, parent);
        EXPECT_EQ(stream.GetBytesLeft(), 0u);
        return object;
    }

    /// Expects that the object, read again or copied, is written in the same way. Some objects don't copy a part of
    /// their data.
    static void ExpectSame(GUIObject &object, bool isCopiedWhole = true)
    {
        const ObjectType &type = *FindObjectType(object.GetGUIObjectType());
        FillCommonRecord(object);
        object.SetName("Name");
        object.SetObjectId(5);
        const Bytes bytes = Write(object);
        MenuPage parent;
        GUIObject *again = Read(bytes, parent);
        ASSERT_TRUE(again) << type.mName;
        EXPECT_EQ(Write(*again), bytes) << type.mName;
        GUIObject *copy = type.mCreate();
        copy->SetName("Name");
        copy->SetObjectId(5);
        copy->CopyFrom(*again);
        EXPECT_EQ(Write(*copy) == bytes, isCopiedWhole) << type.mName;
        EXPECT_NE(Write(*std::unique_ptr<GUIObject>(type.mCreate())).size(), bytes.size());
        delete again;
        delete copy;
    }

    static void FillText(BaseTextElement &text)
    {
        text.mFontName = 11;
        text.mSize = 0.5f;
        text.mTextFlags = 0x123;
        text.SetTextRevealEnabled(true);
        *text.mReveal = {};
        text.mReveal->mDelay = 1;
        text.mReveal->mGlyphsPerSecond = 33;
        text.mReveal->mOrder = TextRevealEffect::Order::Backwards;
        text.mReveal->mScrambleTime = 2;
        text.mReveal->mHasCursor = true;
        text.mReveal->mCursorLife = 3;
        TextStyle &style = text.GetOrCreateStyle();
        style.mShadow = true;
        style.mShadowOffset = {1, 2};
        style.mGlowApart = true;
        style.mOutlineColour = {1, 2, 3, 4};
    }
};

TEST_F(ElementRecords, HoldAllThatElementsHave)
{
    ImageElement image;
    image.SetImageTexture("\\Textures\\map.dds", true);
    image.mTextureRect = {{0.1f, 0.2f}, {0.3f, 0.4f}};
    image.mIsRenderTarget = true;
    image.mTile = 7;
    image.mAngle = 1;
    image.mCornerColours[1] = 0x12345678;
    ExpectSame(image);

    TextElement text;
    FillText(text);
    text.mTextCategory = 1;
    text.mTextKey = 2;
    text.mTickerSpeed = 3;
    text.mLineSpacing = 4;
    text.mOffset = {5, 6};
    ExpectSame(text);

    StatusTextElement status;
    FillText(status);
    status.mVariable.SetBindingName("A.B");
    Append(status.mEntries, {GUICompare::Less, -5, 1, 2, {3, 4, 5, 6}});
    ExpectSame(status);

    PathElement path;
    InitCurveFromPoints(path.mCurve, 2, Vector2{1, 2}, Vector2{30, 40}, 0, 1);
    ExpectSame(path);

    ModelElement model;
    model.mSettings = {.mModel = 1,
                       .mAnimation = 2,
                       .mAnimationParameter = 3,
                       .mFieldOfView = 4,
                       .mViewScale = 5,
                       .mCameraPosition = {6, 7, 8},
                       .mModelRotation = {9, 10, 11},
                       .mModelPosition = {12, 13, 14},
                       .mCameraRotation = {15, 16, 17},
                       .mSpin = {18, 19, 20},
                       .mIsOrthographic = true};
    ExpectSame(model);

    FMVElement film;
    film.SetImageTexture("film");
    film.mMovieName.AssignText("intro");
    film.mAudioTrack = 32;
    film.mHasSound = false;
    film.mIsLooped = true;
    film.mDecoderOption = true;
    film.mSoundCategory = 9;
    film.mAngle = 2;
    ExpectSame(film);

    CustomElement custom;
    SetCommand(custom.mDrawCommand, "Test.Log", "draw");
    SetCommand(custom.mUpdateCommand, "Test.Log", "update");
    ExpectSame(custom, false);
}

TEST_F(ElementRecords, HoldAllThatWidgetsHave)
{
    Button button;
    button.mButtonFlags = Button::HotKey;
    AddGUIInputBinding(button.mInputBindings, 0x40)->mTarget = 9;
    Append(button.mInputBindings.mEntries[0].mCommands, GUICommandBinding());
    SetCommand(button.mInputBindings.mEntries[0].mCommands[0], "Test.Log", "x");
    button.mAppearDelay = 1;
    button.mAutoActivateTime = 2;
    SetCommand(button.mRollOnCommand, "Test.Log", "on");
    ExpectSame(button);

    CheckBox box;
    box.mVariable.SetBindingName("A.B");
    box.mCheckBoxFlags = 3;
    ExpectSame(box);

    Slider slider;
    slider.mStepCount = 12;
    slider.mSound = 13;
    slider.mSliderFlags = 5;
    slider.mVariable.SetBindingName("A.B");
    ExpectSame(slider);

    Numeric numeric;
    numeric.mMinimum = -2147483648.0f;
    numeric.mMaximum = 5;
    numeric.SetNumericStep(2);
    numeric.mHighlightColour = {1, 0, 0, 1};
    numeric.mFlashDuration = 3;
    numeric.mIsInteger = true;
    numeric.mDecimals = 2;
    numeric.mRepeat.mFirstDelay = 4;
    numeric.mRepeat.mInterval = 5;
    numeric.mNumericFlags = Numeric::Direct;
    numeric.mVariable.SetBindingName("A.B");
    ExpectSame(numeric);

    ProgressBar bar;
    bar.mMinimum = -3;
    bar.mMaximum = -1;
    bar.mIncrement = 0.5f;
    bar.mVariable.SetBindingName("A.B");
    SetCommand(bar.mValueCommand, "Test.Log", "x");
    bar.mParts[3] = {0, ProgressBar::Fill::FromTop, 1};
    ExpectSame(bar);

    Group group;
    group.mGroupIndex = 3;
    group.mIsTemplate = true;
    ExpectSame(group, false);

    AnimImage image;
    image.mFrameSources.GrowAndAppend({AcquireTextureIndex("frames"), {{0, 0}, {1, 0.5f}}, {1, 2}, {3, 4}});
    AnimImage::Animation animation;
    animation.mFrameRate = 12;
    Append(animation.mFrames, 0u);
    Append(image.mAnimations, std::move(animation));
    ExpectSame(image);
}

TEST_F(ElementRecords, CopiesFindTheirOwnChildren)
{
    MenuPage page;
    Slider &slider = Add<Slider>(page, "Slider", {{0, 0}, {9, 9}});
    slider.mTrackId = Add<PathElement>(slider, "Track", {{0, 0}, {9, 9}}).GetId();
    ProgressBar &bar = Add<ProgressBar>(page, "Bar", {{0, 0}, {9, 9}});
    bar.mParts[0].mImageId = Add<ImageElement>(bar, "Fill", {{0, 0}, {9, 9}}).GetId();
    const Slider &slider2 = static_cast<const Slider &>(*CloneObject(&page, slider));
    EXPECT_EQ(slider2.mTrackId, slider2.GetChild(0)->GetId());
    EXPECT_NE(slider2.mTrackId, slider.mTrackId);
    const ProgressBar &bar2 = static_cast<const ProgressBar &>(*CloneObject(&page, bar));
    EXPECT_EQ(bar2.mParts[0].mImageId, bar2.GetChild(0)->GetId());
}

namespace
{
/// Reads an old record that has these words after the base's part.
template <class Object>
void ReadOld(Object &object, u32 version, const std::vector<u32> &words)
{
    MemoryStream stream;
    if constexpr (std::is_base_of_v<GUIWidget, Object>)
    {
        GUIWidget(object.GetGUIObjectType()).Write(stream);
    }
    else
    {
        TestPicture().GUIElement::Write(stream);
    }
    for (const u32 word : words)
    {
        WriteStreamU32(stream, word);
    }
    stream.SetPosition(0);
    object.Read(stream, version);
    EXPECT_FALSE(stream.HasFailed()) << version;
    EXPECT_EQ(stream.GetBytesLeft(), 0u) << version;
}

u32 AsWord(f32 value)
{
    return __builtin_bit_cast(u32, value);
}
}

TEST_F(ElementRecords, OldOnesMeanWhatTheyMeant)
{
    TextElement text; // brings its text itself
    ReadOld(text, 4, {2, 'a' | 'b' << 16, 0, 'x', AsWord(2), 0, 0});
    EXPECT_EQ(std::u16string(text.GetTextElementText()), u"ab");
    EXPECT_EQ(text.mFontName, HashName("x"));
    EXPECT_EQ(text.mTextFlags, 0x80u);

    Button command; // has one
    ReadOld(command, 1, {0, 99, 0, 0, 'G' | 'o' << 8, 0});
    EXPECT_STREQ(FindGUIInputBinding(command.mInputBindings, kInputAccept)->mCommands[0].mName.GetText(), "Go");
    Button target; // names it apart
    ReadOld(target, 4, {0, 99, 0, 2, 0, 0, 0, 0x20, 0});
    EXPECT_EQ(FindGUIInputBinding(target.mInputBindings, 0x20)->mTarget, 99u);
    EXPECT_EQ(target.mButtonFlags, u32(Button::HotKey));

    Slider slider; // has the size of a step
    ReadOld(slider, 1, {0, 7, AsWord(0.25f), 8, 1});
    EXPECT_EQ(slider.mStepCount, 4u);

    ModelElement model; // looks the other way
    ReadOld(model, 1, {1, 2, 3, 0, 0, 0, 0, 0, 0, AsWord(1), 0, 0});
    EXPECT_NEAR(model.mSettings.mModelRotation.y, 1 - kPi, 1e-5f);

    Numeric numeric;
    ReadOld(numeric, 0, {0, AsWord(-2147483648.0f), 0, 0, 0, 0, 0, 0, 0, 1, 7, 0, 0, 0});
    EXPECT_EQ(numeric.mMaximum, 2147483648.0f);
    EXPECT_EQ(numeric.mDecimals, 3u);
}
}
