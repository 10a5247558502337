#include "gui/elements/draw_overrides.h"
#include "tests/gui/gui_fixture.h"

#include <cmath>

namespace Kovra
{
class GUIAnimations : public GUIFixture
{
protected:
    /// Adds an animation with one number for each key.
    static GUIAnimation &AddAnimation(const char *name, GUIPropertyType type, std::vector<std::pair<f32, f32>> keys)
    {
        GUIAnimation *animation = new GUIAnimation;
        animation->mNameHash = HashName(name);
        animation->mType = type;
        animation->mLength = 2;
        animation->mFlags = GUIAnimation::Interpolate;
        for (const auto &[time, value] : keys)
        {
            Append(animation->mKeyTimes, time);
            Append(animation->mKeyValues, value);
        }
        EXPECT_TRUE(RegisterGUIAnimation(animation));
        return *animation;
    }

    static GUIAnimationRef &Play(GUIObject &object, const char *name, f32 speed = 1)
    {
        GUIAnimationRef ref;
        SetAnimation(ref, name);
        ref.mSpeed = speed;
        ref.mFlags |= GUIAnimationRef::Playing;
        Append(object.mAnimationRefs, std::move(ref));
        return object.mAnimationRefs[object.mAnimationRefs.GetCount() - 1];
    }

    /// Returns the value after so many seconds, or NaN if there is none.
    static f32 GetValueAt(GUIAnimationRef &ref, f32 seconds, u32 numbers = 1)
    {
        ref.mTime = 0;
        gFrameTimer.mFrameTime = seconds;
        ++gFrameTimer.mFrameCounter;
        TrackValue value;
        return EvaluateTrack(ref, numbers, value) ? value.Interpolate().x : NAN;
    }
};

TEST_F(GUIAnimations, TracksRepeatOrStayAtTheirEnd)
{
    GUIAnimation &animation = AddAnimation("Track", GUIPropertyType::Alpha, {{0, 0}, {0.5f, 10}, {0.5f, 50}, {1, 100}});
    TestPicture picture;
    GUIAnimationRef &ref = Play(picture, "Track");
    const struct
    {
        u32 mFlags;
        f32 mSeconds, mValue;
    } kCases[] = {
        {GUIAnimation::Interpolate, 0.5f, 5},
        {GUIAnimation::Interpolate, 1, 50}, // a jump
        {GUIAnimation::Interpolate, 1.5f, 75},
        {GUIAnimation::Interpolate, 9, 100},
        {0, 0.9f, 0},
        {0, 1.9f, 50},
        {GUIAnimation::Interpolate | GUIAnimation::Loop, 4.5f, 5},
        {GUIAnimation::Interpolate | GUIAnimation::PingPong, 2.5f, 75},
        {GUIAnimation::Interpolate | GUIAnimation::PingPong, 4.5f, 5},
    };
    for (const auto &test : kCases)
    {
        animation.mFlags = test.mFlags;
        EXPECT_NEAR(GetValueAt(ref, test.mSeconds), test.mValue, 0.01f) << test.mFlags << " at " << test.mSeconds;
    }

    // Twice as fast, but only after a while.
    animation.mFlags = GUIAnimation::Interpolate;
    ref.mSpeed = 2;
    ref.mDelayLeft = 1;
    EXPECT_NEAR(GetValueAt(ref, 1.25f), 5, 0.01f);
    SetAnimationRefToEnd(ref);
    gFrameTimer.mFrameTime = 0;
    TrackValue value;
    EXPECT_TRUE(EvaluateTrack(ref, 1, value));
    EXPECT_EQ(value.Interpolate().x, 100);

    // Invalid data.
    EXPECT_TRUE(std::isnan(GetValueAt(ref, 1, 2)));
    animation.mLength = 0;
    EXPECT_EQ(GetValueAt(ref, 1), 100);
    animation.mKeyTimes.TruncateArray(0);
    EXPECT_TRUE(std::isnan(GetValueAt(ref, 1)));
}

TEST_F(GUIAnimations, LastFrameIsTheSameAtAnySpeed)
{
    GUIAnimation &animation = AddAnimation("Track", GUIPropertyType::Alpha, {{0, 0}, {1, 100}});
    GUIEventAction action;
    action.mEvent = kEventShown;
    action.mActions = kActionToLastFrame;
    Append(animation.mEvents.mEntries, std::move(action));
    TestPicture picture;
    GUIAnimationRef &ref = Play(picture, "Track", 4);
    picture.FireEvent(kEventShown, false);
    TrackValue value;
    ASSERT_TRUE(EvaluateTrack(ref, 1, value));
    EXPECT_EQ(value.Interpolate().x, 100);
}

TEST_F(GUIAnimations, VariablesDriveTracks)
{
    static f32 health;
    health = 25;
    RegisterFloatVariable(u"Test.Health", &health, 0, 100);
    RegisterFloatVariable(u"Test.Fixed", &health, 5, 5);
    GUIAnimation &animation = AddAnimation("Track", GUIPropertyType::Alpha, {{0, 0}, {1, 1}});
    animation.mVariable.SetBindingName("Test.Health");
    TestPicture picture;
    GUIAnimationRef &ref = Play(picture, "Track");
    EXPECT_NEAR(GetValueAt(ref, 7), 0.25f, 0.001f);

    animation.mSmoothing = true;
    animation.mSmoothingTime = 2;
    RewindAnimationRef(ref);
    health = 100;
    EXPECT_NEAR(GetValueAt(ref, 0.5f), 0.5f, 0.001f);
    EXPECT_NEAR(GetValueAt(ref, 5), 1, 0.001f);

    animation.mSmoothing = false;
    animation.mVariable.SetBindingName("Test.Fixed");
    EXPECT_EQ(GetValueAt(ref, 1), 0);
}

TEST_F(GUIAnimations, PropertiesAndTracksOfParentsChangeWhatIsDrawn)
{
    MenuPage &page = AddPage("Page");
    TestButton &button = AddButton(page, "Button", {{0, 0}, {100, 50}});
    TestPicture &picture = static_cast<TestPicture &>(*button.GetChild(0));
    AddAnimation("Fade", GUIPropertyType::Alpha, {{0, 0.5f}});
    AddAnimation("Grow", GUIPropertyType::ScaleX, {{0, 2}});
    AddAnimation("Short", GUIPropertyType::PagePosition, {{0, 9}}); // has one number for two
    Play(page, "Fade");
    Play(button, "Grow");
    Play(picture, "Short");
    picture.AddProperty(kStateHighlighted, GUIPropertyType::Colour)->SetVector4({1, 0, 0, 1});
    picture.AddProperty(kStateDefault | kStateHighlighted, GUIPropertyType::Width)->SetFloat(30);

    for (const bool isHighlighted : {false, true})
    {
        const u32 mask = isHighlighted ? kStateHighlighted : kStateDefault;
        ImageDrawValues image;
        image.mSize = {10, 10};
        ApplyImageOverrides(picture, mask, image);
        EXPECT_EQ(image.mSize, (Vector2{60, 10}));
        EXPECT_EQ(image.mColour, (Vector4{1, isHighlighted ? 0.0f : 1.0f, isHighlighted ? 0.0f : 1.0f, 0.5f}));
        EXPECT_EQ(image.mCornerColours[3], isHighlighted ? 0x80FF0000 : 0x80FFFFFF);

        TextDrawValues text;
        text.mRect = {{5, 5}, {15, 15}};
        ApplyTextOverrides(picture, mask, text);
        EXPECT_EQ(text.mRect.mMin, (Vector2{5, 5}));
        EXPECT_EQ(text.mRect.mMax, (Vector2{65, 15}));
        EXPECT_EQ(text.mColour, isHighlighted ? 0x80FF0000 : 0x80FFFFFF);
    }

    // An animation that doesn't play has no effect and is back at its start.
    page.mAnimationRefs[0].mFlags = 0;
    page.mAnimationRefs[0].mTime = 1;
    TextDrawValues text;
    ApplyTextOverrides(picture, kStateDefault, text);
    EXPECT_EQ(text.mColour, ~0u);
    EXPECT_EQ(page.mAnimationRefs[0].mTime, 0);
}

TEST_F(GUIAnimations, HiddenObjectsAreDrawnUntilTheirAnimationEnds)
{
    static bool isShown = true;
    isShown = true;
    RegisterBoolVariable(u"Test.Shown", &isShown);
    GUIAnimation &animation = AddAnimation("Fade", GUIPropertyType::Alpha, {{0, 1}, {1, 0}});
    GUIEventAction action;
    action.mEvent = kEventHidden;
    action.mActions = kActionPlay;
    Append(animation.mEvents.mEntries, std::move(action));
    animation.mLength = 0.45f;

    MenuPage &page = AddPage("Page");
    TestPicture &picture = Add<TestPicture>(page, "Picture", {{0, 0}, {10, 10}});
    Play(picture, "Fade").mFlags = GUIAnimationRef::RewindOnReset;
    GUICondition condition;
    condition.mVariable.SetBindingName("Test.Shown");
    condition.mCompareText.AssignText("1");
    Append(picture.mVisibilityConditions.mConditions, std::move(condition));
    OpenMenuPage(page.GetId());
    Step(3);
    EXPECT_EQ(TestPicture::sDrawn.size(), 1u);
    isShown = false;
    std::string drawn;
    for (u32 frame = 0; frame < 7; ++frame)
    {
        Step();
        drawn += TestPicture::sDrawn.empty() ? "." : "x";
    }
    EXPECT_EQ(drawn, "xxxx...");
    isShown = true;
    Step();
    EXPECT_EQ(TestPicture::sDrawn.size(), 1u);

    // Objects that are hidden when their page opens are never visible.
    isShown = false;
    CloseMenuPage(page.GetId(), true);
    Step();
    OpenMenuPage(page.GetId());
    for (u32 frame = 0; frame < 5; ++frame)
    {
        Step();
        EXPECT_TRUE(TestPicture::sDrawn.empty()) << frame;
    }
}
}
