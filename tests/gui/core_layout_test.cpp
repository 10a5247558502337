#include "gui/core/virtual_screen.h"
#include "tests/gui/gui_fixture.h"

namespace Kovra
{
class GUILayout : public GUIFixture
{
protected:
    static void ExpectRect(const GUIObject &object, const Rect &expected)
    {
        const Rect &rect = object.GetRect();
        EXPECT_NEAR(rect.mMin.x, expected.mMin.x, 0.01f) << object.GetName();
        EXPECT_NEAR(rect.mMin.y, expected.mMin.y, 0.01f) << object.GetName();
        EXPECT_NEAR(rect.mMax.x, expected.mMax.x, 0.01f) << object.GetName();
        EXPECT_NEAR(rect.mMax.y, expected.mMax.y, 0.01f) << object.GetName();
    }
};

TEST_F(GUILayout, ChildrenFollowTheirAnchorsAndScales)
{
    // The parent is designed 100 x 100 and becomes 200 x 300.
    const struct
    {
        GUIObject::Anchor mAnchor;
        u32 mFlags;
        Rect mExpected;
    } kCases[] = {
        {GUIObject::Anchor::Near, 0, {{10, 20}, {30, 60}}},
        {GUIObject::Anchor::Centre, 0, {{60, 120}, {80, 160}}},
        {GUIObject::Anchor::Far, 0, {{110, 220}, {130, 260}}},
        {GUIObject::Anchor::Scaled, 0, {{20, 60}, {40, 100}}},
        {GUIObject::Anchor::ScaledAcross, 0, {{30, 40}, {50, 80}}},
        {GUIObject::Anchor::Near, kScaleWidthByX | kScaleHeightByY, {{10, 20}, {50, 140}}},
        {GUIObject::Anchor::Near, kScaleWidthByY | kScaleHeightByX, {{10, 20}, {70, 100}}},
    };
    for (const auto &test : kCases)
    {
        TestButton parent;
        parent.SetDesignRect({{0, 0}, {100, 100}});
        TestPicture &child = Add<TestPicture>(parent, "child", {{10, 20}, {30, 60}});
        child.mAnchorX = test.mAnchor;
        child.mAnchorY = test.mAnchor;
        child.mFlags = test.mFlags;
        parent.Layout({{0, 0}, {200, 300}});
        ExpectRect(child, test.mExpected);
    }
}

TEST_F(GUILayout, PagesFitTheScreen)
{
    const struct
    {
        i32 mWidth, mHeight;
        u32 mPageFlags;
        Rect mPage, mChild; // the page is designed as 640 x 360 for 1280 x 720
    } kCases[] = {
        {1280, 720, 0, {{0, 0}, {1280, 720}}, {{200, 100}, {400, 200}}},
        {1920, 1080, 0, {{0, 0}, {1920, 1080}}, {{300, 150}, {600, 300}}},
        {1920, 1440, kCentrePage, {{0, 180}, {1920, 1260}}, {{300, 330}, {600, 480}}},
        {2560, 1080, kFillScreen, {{320, 0}, {2240, 1080}}, {{620, 150}, {920, 300}}},
    };
    MenuPage &page = AddPage("Page");
    page.SetDesignRect({{0, 0}, {640, 360}});
    page.mDesignSize = {1280, 720};
    TestPicture &child = Add<TestPicture>(page, "child", {{100, 50}, {200, 100}});
    // Open only as the child of another.
    page.mChildPageOnly = true;
    Append(AddPage("Parent").mChildPages, page.GetId());
    EXPECT_TRUE(OpenMenuPage(HashName("Parent")));
    for (const auto &test : kCases)
    {
        page.mPageFlags = test.mPageFlags;
        ResizeRenderTarget(test.mWidth, test.mHeight);
        gWindowHooks.mRefreshGuiLayout();
        ExpectRect(page, test.mPage);
        ExpectRect(child, test.mChild);
    }
}

TEST_F(GUILayout, WidgetsClipWhatIsInThem)
{
    TestButton outer;
    outer.SetDesignRect({{0, 0}, {100, 100}});
    TestButton &inner = Add<TestButton>(outer, "inner", {{50, 50}, {150, 80}});
    TestPicture &picture = Add<TestPicture>(inner, "picture", {{0, 0}, {5, 5}});
    outer.Layout({{0, 0}, {100, 100}});
    Rect clip;
    EXPECT_TRUE(picture.GetClipRect(clip));
    EXPECT_EQ(clip.mMin, (Vector2{50, 50}));
    EXPECT_EQ(clip.mMax, (Vector2{100, 80}));

    inner.MoveBy({200, 0.005f});
    EXPECT_EQ(picture.GetRect().mMin.x, 250);
    EXPECT_TRUE(inner.GetClipRect(clip));
    EXPECT_EQ(GetRectSize(clip), (Vector2{0, 0}));
}

TEST_F(GUILayout, CopiesHaveIdsOfTheirOwn)
{
    const TestTypes types;
    MenuPage &page = AddPage("Page");
    TestButton &button = AddButton(page, "Button", {{10, 10}, {60, 40}});
    button.mColour = {1, 0, 0, 1};
    GUIObject *copy = CloneObject(&page, button);
    ASSERT_TRUE(copy);
    EXPECT_STREQ(copy->GetName(), "Button_1");
    EXPECT_EQ(copy->mDesignRect.mMax, button.mDesignRect.mMax);
    EXPECT_EQ(copy->mColour, button.mColour);
    ASSERT_EQ(copy->GetChildCount(), 1u);
    EXPECT_NE(copy->GetChild(0)->GetId(), button.GetChild(0)->GetId());
    EXPECT_EQ(FindGUIObject(copy->GetChild(0)->GetId()), copy->GetChild(0));
    EXPECT_FALSE(FindGUIObject(0));
}
}
