#include "core/input/text_entry.h"
#include "gui/widgets/numeric.h"
#include "gui/widgets/slider.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/loading/load_sets.h"
#include "tests/gui/gui_fixture.h"

namespace Kovra
{
class MenuPages : public GUIFixture
{
protected:
    /// Two pages that lead to each other.
    void SetUp() override
    {
        GUIFixture::SetUp();
        MenuPage &main = AddPage("Main");
        AddButton(main, "Quit", {{100, 100}, {300, 150}});
        TestButton &options = AddButton(main, "ToOptions", {{100, 200}, {300, 250}}, "Options");
        options.mNeighbours[GUIWidget::Up] = HashName("Quit");
        Append(main.mPreferredFocus, HashName("ToOptions"));
        for (MenuPage *page : {&main, &AddPage("Options")})
        {
            SetCommand(page->mInitCommand, "Test.Log", (std::string("+") + page->GetName()).c_str());
            SetCommand(page->mDeinitCommand, "Test.Log", (std::string("-") + page->GetName()).c_str());
            SetCommand(page->mBackCommand, "Test.Log", (std::string("<") + page->GetName()).c_str());
        }
        AddButton(*FindMenuPage(HashName("Options")), "Apply", {{400, 200}, {600, 250}});
    }

    static std::string GetFocus()
    {
        const MenuPage *page = GetFocusedPage();
        const GUIWidget *widget = page ? page->GetFocusedWidget() : nullptr;
        return std::string(page ? page->GetName() : "") + "/" + (widget ? widget->GetName() : "");
    }
};

TEST_F(MenuPages, KeysAndPointerRunEachCommandOnce)
{
    // A pause menu works while the game's time stands still.
    gFrameTimer.mScaledFrameTime = 0;
    EXPECT_TRUE(OpenMenuPage(HashName("Main")));
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "+Main ");
    EXPECT_EQ(GetFocus(), "Main/ToOptions");

    Press(kKeyReturn);
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "ToOptions +Options ");
    EXPECT_EQ(GetFocus(), "Options/Apply");

    Press(kKeyReturn);
    EXPECT_EQ(TakeLog(), "Apply ");

    Press(kKeyEscape);
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "-Options <Options ");
    EXPECT_EQ(GetFocus(), "Main/ToOptions");

    Press(kKeyUp);
    EXPECT_EQ(GetFocus(), "Main/Quit");

    PlacePointer(200, 225);
    Step();
    EXPECT_EQ(GetFocus(), "Main/ToOptions");
    FeedMouseButton(0, true);
    Step(5);
    FeedMouseButton(0, false);
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "ToOptions +Options ");
}

TEST_F(MenuPages, PageThatReturnsWhileItClosesStaysOpen)
{
    MenuPage &main = *FindMenuPage(HashName("Main"));
    OpenMenuPage(main.GetId());
    EXPECT_TRUE(OpenMenuPage(main.GetId()));
    Step(kOpening);
    EXPECT_TRUE(CloseMenuPage(main.GetId()));
    EXPECT_TRUE(CloseMenuPage(main.GetId()));
    EXPECT_TRUE(OpenMenuPage(main.GetId()));
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "+Main -Main +Main ");
    EXPECT_EQ(main.GetState(), kPageOpen);
    EXPECT_EQ(GetFocusedPage(), &main);

    EXPECT_TRUE(CloseMenuPage(main.GetId(), true));
    EXPECT_EQ(main.GetState(), kPageClosed);
    Step();
    EXPECT_EQ(TakeLog(), "-Main ");
    EXPECT_FALSE(GetFocusedPage());
    EXPECT_FALSE(CloseMenuPage(main.GetId()));

    // Opened and closed before anybody saw it.
    OpenMenuPage(main.GetId());
    CloseAllMenuPages();
    Step();
    EXPECT_EQ(TakeLog(), "");
    EXPECT_FALSE(IsMenuPageOpen(main.GetId()));

    // The last command counts.
    OpenMenuPage(main.GetId());
    Step(kOpening);
    CloseMenuPage(main.GetId());
    OpenMenuPage(main.GetId());
    EXPECT_TRUE(CloseMenuPage(main.GetId()));
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "+Main -Main ");
    EXPECT_FALSE(IsMenuPageOpen(main.GetId()));

    // The page's back command opens it again.
    SetCommand(main.mBackCommand, "GUIMenu.OpenPage", "Main");
    OpenMenuPage(main.GetId());
    Step(kOpening);
    Press(kKeyEscape);
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "+Main -Main +Main ");
    EXPECT_EQ(GetFocusedPage(), &main);
}

TEST_F(MenuPages, ClosedPagesLetGoOfTheFocusWhileNothingIsDrawn)
{
    OpenMenuPage(HashName("Main"));
    Step(kOpening);
    CloseMenuPage(HashName("Main"));
    for (u32 i = 0; i < 3; ++i)
    {
        ++gFrameTimer.mFrameCounter;
        UpdateGUI();
    }
    EXPECT_FALSE(GetFocusedPage());
}

TEST_F(MenuPages, HiddenPageLeavesTheKeysToTheOneBelow)
{
    static bool isHidden;
    isHidden = false;
    RegisterBoolVariable(u"Test.IsHidden", &isHidden);
    MenuPage &options = *FindMenuPage(HashName("Options"));
    Append(options.mVisibilityConditions.mConditions, MakeCondition("Test.IsHidden", nullptr, "1")); // less than 1
    OpenMenuPage(HashName("Main"));
    OpenMenuPage(options.GetId());
    for (const char *name : {"Options", "Main", "Options"})
    {
        Step(kOpening);
        EXPECT_STREQ(GetFocusedPage()->GetName(), name);
        isHidden = !isHidden;
    }
}

TEST_F(MenuPages, BackEndsAnEditBeforeItLeavesThePage)
{
    for (const bool isDirect : {false, true})
    {
        for (const bool isSlider : {false, true})
        {
            MenuPage &page = AddPage("Values");
            const Rect place{{0, 0}, {100, 20}};
            if (isSlider)
            {
                Add<Slider>(page, "Value", place).mSliderFlags = isDirect ? u32(Slider::Direct) : 0;
            }
            else
            {
                Add<Numeric>(page, "Value", place).mNumericFlags = isDirect ? u32(Numeric::Direct) : 0;
            }
            OpenMenuPageByHash(page.GetId(), HashName("Value"), true, false);
            Step(kOpening);
            Press(kKeyReturn);
            ASSERT_EQ(page.GetFocusedWidget()->GetState(), kStateEditing);
            Press(kKeyEscape);
            EXPECT_EQ(IsMenuPageOpen(page.GetId()), !isDirect) << isSlider;
            Press(kKeyEscape);
            EXPECT_FALSE(IsMenuPageOpen(page.GetId()));
        }
    }
}

TEST_F(MenuPages, TransitionsTakeAsLongAsTheirAnimations)
{
    GUIAnimation *animation = new GUIAnimation;
    animation->mNameHash = HashName("Fade");
    animation->mLength = 1;
    GUIEventAction action;
    action.mEvent = kEventClosing;
    action.mActions = kActionPlay;
    Append(animation->mEvents.mEntries, std::move(action));
    ASSERT_TRUE(RegisterGUIAnimation(animation));
    for (const auto &[speed, frames] : {std::pair{2.0f, 5u}, std::pair{0.1f, 50u}}) // 10 s are cut to 5
    {
        MenuPage &main = *FindMenuPage(HashName("Main"));
        GUIAnimationRef ref;
        SetAnimation(ref, "Fade");
        ref.mSpeed = speed;
        main.mAnimationRefs.ClearBuffer();
        Append(main.mAnimationRefs, std::move(ref));
        OpenMenuPage(main.GetId());
        Step(3);
        CloseMenuPage(main.GetId());
        TakeLog();
        Step(frames - 1);
        EXPECT_EQ(TakeLog(), "");
        Step(2);
        EXPECT_EQ(TakeLog(), "-Main ");
    }
}

TEST_F(MenuPages, PagesAreDrawnFromTheLowestToTheTopmost)
{
    for (const auto &[name, priority] : {std::pair{"HUD", 10}, std::pair{"First", 500}, std::pair{"Second", 500}})
    {
        MenuPage &page = AddPage(name);
        page.mPriority = priority;
        Add<TestPicture>(page, name, {{0, 0}, {10, 10}});
        OpenMenuPage(page.GetId());
        Step();
    }
    Step(kOpening);
    const auto getDrawn = []
    {
        std::string names;
        for (const TestPicture::Drawn &drawn : TestPicture::sDrawn)
        {
            names += drawn.mName + " ";
        }
        return names;
    };
    EXPECT_EQ(getDrawn(), "HUD First Second ");
    EXPECT_STREQ(GetFocusedPage()->GetName(), "Second");
    SetHUDPagesShown(false);
    Step();
    EXPECT_EQ(getDrawn(), "First Second ");
}

TEST_F(MenuPages, ChildPagesComeAndGoWithTheirPage)
{
    // The pages contain each other, which must not open them for ever.
    const char *names[] = {"Parent", "Child", "Grandchild"};
    for (u32 i = 0; i < 3; ++i)
    {
        MenuPage &page = AddPage(names[i]);
        page.mChildPageOnly = i == 1;
        page.mPageFlags |= i == 2 ? u32(kEventDriven) : 0;
        Append(page.mChildPages, HashName(names[(i + 1) % 3]));
        SetCommand(page.mDeinitCommand, "Test.Log", names[i]);
    }
    for (u32 round = 0; round < 2; ++round)
    {
        OpenMenuPage(HashName("Parent"));
        Step(kOpening);
        EXPECT_EQ(GetOpenPageRecords().mCount, 3u);
        EXPECT_STREQ(GetFocusedPage()->GetName(), "Parent");
        EXPECT_EQ(FindMenuPage(HashName("Grandchild"))->GetState(), kPageOpen);
        CloseMenuPage(HashName("Parent"));
        Step(kOpening);
        EXPECT_EQ(GetOpenPageRecords().mCount, 0u);
        EXPECT_EQ(TakeLog(), "Child Grandchild Parent ");
    }

    // No other page lets go of one that was opened by itself.
    MenuPage &alone = AddPage("Alone");
    alone.mChildPageOnly = true;
    OpenMenuPage(alone.GetId());
    Step(kOpening);
    CloseMenuPage(alone.GetId());
    Step(kOpening);
    EXPECT_EQ(GetOpenPageRecords().mCount, 0u);
}

TEST_F(MenuPages, CommandsMayRemoveTheirOwnPage)
{
    const TestTypes types;
    RegisterTextCommand(u"Test.Replace",
                        [](const char *name, bool)
                        {
                            CreateMenuPage(name, {{}, {1280, 720}}); // the old one goes
                            return true;
                        });
    RegisterCommand(u"Test.Reset",
                    []
                    {
                        ResetGUIState();
                        return true;
                    });
    RegisterTextCommand(u"Test.Load",
                        [](const char *name, bool)
                        {
                            ReleaseMenuPage(HashName(name));
                            ++gFrameTimer.mFrameCounter;
                            UpdateGUI(); // for a loading page
                            return true;
                        });
    for (const char *command : {"Test.Replace", "Test.Load", "Test.Reset"})
    {
        MenuPage &page = AddPage("Fragile");
        TestButton &button = AddButton(page, "Self-destruct", {{0, 0}, {100, 100}});
        SetCommand(button.mBindings.mEntries[0].mCommands[0], command, "Fragile");
        SetCommand(page.mDeinitCommand, "Test.Log", "gone");
        OpenMenuPage(page.GetId());
        Step(kOpening);
        TakeLog();
        SetCommand(page.mUpdateCommand, "Test.Log", "updated too late");
        Press(kKeyReturn);
        EXPECT_EQ(TakeLog(), "gone ");
        EXPECT_FALSE(GetFocusedPage());
        EXPECT_FALSE(FindGUIWidget(HashName("Self-destruct")));
        EXPECT_EQ(FindMenuPage(HashName("Fragile")) != nullptr, command == std::string("Test.Replace"));
    }
}

TEST_F(MenuPages, TooManyPagesAreRefused)
{
    char name[16];
    u32 open = 0;
    u32 registered = GetMenuPages().mCount;
    for (u32 i = 0; i < 200; ++i)
    {
        FormatString(name, sizeof(name), "Page%u", i);
        registered += CreateMenuPage(name, {{}, {1, 1}}) != nullptr;
        open += OpenMenuPage(HashName(name));
    }
    EXPECT_EQ(registered, 160u);
    EXPECT_EQ(open, 30u);
    Step(3);
}

TEST_F(MenuPages, PagesGoWithTheirLoadSet)
{
    const u32 set = 3;
    FindMenuPage(HashName("Main"))->mLoadSet = set;
    LoadContext context;
    context.mSet = set;
    ASSERT_TRUE(OpenLoadSet("Test set", 5, context));
    FindMenuPage(HashName("Options"))->mLoadSet = context.mSet;
    EXPECT_TRUE(UnloadLoadSet("Test set"));
    EXPECT_FALSE(FindMenuPage(HashName("Options")));
    EXPECT_TRUE(FindMenuPage(HashName("Main")));
}

TEST_F(MenuPages, FocusPassesOverWidgetsThatCantHaveIt)
{
    MenuPage &page = AddPage("Row");
    const char *names[] = {"A", "B", "C", "D"};
    for (u32 i = 0; i < 4; ++i)
    {
        const f32 x = 100.0f * static_cast<f32>(i);
        TestButton &button = AddButton(page, names[i], {{x, 0}, {x + 90, 50}});
        button.mNeighbours[GUIWidget::Right] = HashName(names[(i + 1) % 4]);
        button.mNeighbours[GUIWidget::Down] = HashName("Nobody");
    }
    FindGUIWidget(HashName("B"))->mFocusable = false;
    Append(page.mPreferredFocus, HashName("A"));
    OpenMenuPage(page.GetId());
    Step(kOpening);
    Press(kKeyRight);
    EXPECT_EQ(GetFocus(), "Row/C");
    Press(kKeyDown);
    EXPECT_EQ(GetFocus(), "Row/C");

    // A widget that can't keep the focus passes it on.
    FindGUIWidget(HashName("C"))->mFocusable = false;
    Step();
    EXPECT_EQ(GetFocus(), "Row/D");
    for (const char *name : {"A", "C"})
    {
        FindGUIWidget(HashName(name))->mFocusable = false;
    }
    EXPECT_EQ(FindGUIWidget(HashName("D"))->FindNeighbour(GUIWidget::Right), HashName("D"));
    FindGUIWidget(HashName("D"))->mFocusable = false;
    EXPECT_EQ(FindGUIWidget(HashName("A"))->CountNeighbours(), 0u);
}

TEST_F(MenuPages, WidgetsSoundAsTheirTableSays)
{
    static std::string played;
    played.clear();
    gGUISoundHooks.mPlay = [](NameHash event)
    {
        played += std::to_string(event);
        return -1;
    };
    ChunkFileWriter file;
    const NameHash sounds[] = {1, 2, 3, 4, 5, 6, 7};
    WriteGUISoundTable(file, sounds);
    MemoryStream stream(file.Finish());
    ReadChunks(stream, "GUIAudio.asr");

    OpenMenuPage(HashName("Main"));
    Step(kOpening);
    Press(kKeyUp);     // moves
    Press(kKeyUp);     // nowhere to go
    Press(kKeyReturn); // a command succeeds
    PlacePointer(200, 225);
    Step();
    FindGUIWidget(HashName("ToOptions"))->AddProperty(0, GUIPropertyType::SoundMask)->SetInt(kNoMoveSound);
    Press(kKeyUp);
    Press(kKeyEscape);
    gGUISoundHooks = {};
    EXPECT_EQ(played, "1263");
}

TEST_F(MenuPages, HUDElementsAreFoundOnceAndForgottenWithTheirPage)
{
    const NameHash pages[] = {HashName("Main")};
    const NameHash elements[] = {HashName("Quit"), HashName("Nobody")};
    SetHUDElementNames(pages, elements);
    EXPECT_FALSE(GetCachedHUDElement(0, 0, true));
    OpenMenuPage(pages[0]);
    Step();
    EXPECT_EQ(GetCachedHUDElement(0, 0, true), FindGUIObject(elements[0]));
    EXPECT_FALSE(GetCachedHUDElement(1, 0));
    EXPECT_FALSE(GetCachedHUDElement(2, 0));
    AddPage("Main");
    EXPECT_FALSE(GetCachedHUDElement(0, 0));
    SetHUDElementNames({}, {});
}

TEST_F(MenuPages, DraggedPagesComeToRestAWholePageFurther)
{
    MenuPage &page = AddPage("Wide");
    TestPicture &picture = Add<TestPicture>(page, "Picture", {{0, 0}, {5000, 100}});
    picture.mFollowsSwipe = true;
    OpenMenuPage(page.GetId());
    Step(kOpening);
    const struct
    {
        f32 mDistance, mSpeed, mRest;
    } kCases[] = {{-300, -5, 0}, {200, 20, 0}, {-300, -20, -1280}, {-700, 0, -2560}, {700, 0, -1280}};
    for (const auto &test : kCases)
    {
        GUIInput input;
        input.mPointerHeld = true;
        input.mPressPosition = {600, 50};
        input.mPointer = {600, 50};
        page.ProcessInput(input);
        input.mPointer.x += test.mDistance;
        page.ProcessInput(input);
        input.mPointerMovement.x = test.mSpeed;
        input.mPointerHeld = false;
        input.mPointerReleased = true;
        page.ProcessInput(input);
        Step(200);
        EXPECT_NEAR(picture.GetRect().mMin.x, test.mRest, 1) << test.mDistance;
    }
}

/// A field of eight characters.
class TestField : public GUIWidget
{
public:
    TestField() : GUIWidget(GUIType::TextBox) {}
    bool OnInput(const GUIEvent &) override
    {
        SetEditedWidget(GetId());
        BeginTextEntry(mText, 7, &mCaret, false);
        return true;
    }
    void EndEdit(bool accepted) override { mEnd = accepted ? "accepted" : "cancelled"; }

    char16_t mText[8] = {};
    u32 mCaret = 0;
    std::string mEnd;
};

TEST_F(MenuPages, TypingEndsBeforeItsFieldGoes)
{
    MenuPage &page = AddPage("Form");
    TestField &field = Add<TestField>(page, "Field", {{0, 0}, {100, 20}});
    Add<TestPicture>(field, "Shape", {{0, 0}, {100, 20}});
    OpenMenuPage(page.GetId());
    Step(kOpening);
    for (const auto &[key, end] : {std::pair{kKeyReturn, "accepted"}, std::pair{kKeyEscape, "cancelled"}})
    {
        Press(kKeyReturn);
        EXPECT_TRUE(IsTextEntryActive());
        FeedText("a");
        Press('A');
        Press(key);
        EXPECT_EQ(field.mEnd, end);
        EXPECT_EQ(GetFocus(), "Form/Field"); // the keys were for the field alone
    }
    EXPECT_EQ(std::u16string(field.mText), u"aa");

    Press(kKeyReturn);
    field.mEnd.clear();
    ReleaseMenuPage(page.GetId());
    EXPECT_EQ(field.mEnd, "cancelled");
    EXPECT_FALSE(IsTextEntryActive());
}
}
