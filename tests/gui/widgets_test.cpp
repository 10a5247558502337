#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "gui/elements/image_element.h"
#include "gui/elements/path_element.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/anim_image.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/group.h"
#include "gui/widgets/numeric.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/slider.h"
#include "tests/gui/quad_fixture.h"

namespace Kovra
{
class GUIWidgets : public QuadFixture
{
protected:
    void SetUp() override
    {
        QuadFixture::SetUp();
        sHints = false;
        sInverted = true;
        sVolume = 15;
        sGamma = 0.5f;
        sLives = 9;
        RegisterBoolVariable(u"Test.Hints", &sHints);
        RegisterBoolVariable(u"Test.Inverted", &sInverted);
        RegisterFloatVariable(u"Test.Volume", &sVolume, 10, 20);
        RegisterFloatVariable(u"Test.Gamma", &sGamma, 0, 1);
        RegisterIntVariable(u"Test.Lives", &sLives, 0, 10);
    }

    /// Adds a widget below the last one, with a shape for the pointer.
    template <class Widget>
    static Widget &AddWidget(MenuPage &page, const char *name, const char *variable = nullptr)
    {
        const Span<GUIObject *const> before = page.GetOwnChildren();
        GUIWidget *above = before.IsEmpty() ? nullptr : AsWidget(before[before.mCount - 1]);
        const f32 y = static_cast<f32>(before.mCount) * 50;
        Widget &widget = Add<Widget>(page, name, {{100, y}, {300, y + 40}});
        Add<ImageElement>(widget, (std::string(name) + " shape").c_str(), {{0, 0}, {200, 40}});
        if (above)
        {
            above->mNeighbours[GUIWidget::Down] = widget.GetId();
            widget.mNeighbours[GUIWidget::Up] = above->GetId();
        }
        if constexpr (std::is_base_of_v<ValueWidget, Widget>)
        {
            widget.mVariable.SetBindingName(variable);
        }
        return widget;
    }

    /// Adds a track as wide as the widget.
    static PathElement &AddTrack(GUIWidget &widget)
    {
        PathElement &track =
            Add<PathElement>(widget, (std::string(widget.GetName()) + " track").c_str(), {{0, 0}, {200, 40}});
        InitCurveFromPoints(track.mCurve, 2, Vector2{0, 0}, Vector2{200, 0}, 0, 1);
        return track;
    }

    static Slider &AddSlider(MenuPage &page, const char *name, const char *variable, u32 steps, u32 flags = 0)
    {
        Slider &slider = AddWidget<Slider>(page, name, variable);
        slider.mTrackId = AddTrack(slider).GetId();
        slider.mStepCount = steps;
        slider.mSliderFlags = flags;
        return slider;
    }

    static Button &AddRealButton(MenuPage &page, const char *name, const char *target = nullptr, u32 flags = 0)
    {
        Button &button = AddWidget<Button>(page, name);
        button.mButtonFlags = flags;
        GUIInputBinding &binding = *AddGUIInputBinding(button.mInputBindings, kInputAccept);
        binding.mTarget = HashName(target);
        GUICommandBinding command;
        SetCommand(command, "Test.Log", name);
        Append(binding.mCommands, std::move(command));
        return button;
    }

    static void OpenAndWait(const MenuPage &page)
    {
        ASSERT_TRUE(OpenMenuPage(page.GetId()));
        Step(kOpening);
    }

    static const char *GetFocusedName()
    {
        const GUIWidget *widget = GetFocusedPage() ? GetFocusedPage()->GetFocusedWidget() : nullptr;
        return widget ? widget->GetName() : "";
    }

    static void Hold(u32 key, u32 frames)
    {
        FeedKey(key, true);
        Step(frames);
        FeedKey(key, false);
        Step();
    }

    static inline bool sHints;
    static inline bool sInverted;
    static inline f32 sVolume;
    static inline f32 sGamma;
    static inline i32 sLives;
};

TEST_F(GUIWidgets, KeysChangeWhatIsBound)
{
    MenuPage &page = AddPage("Options");
    CheckBox &hints = AddWidget<CheckBox>(page, "Hints", "Test.Hints");
    CheckBox &inverted = AddWidget<CheckBox>(page, "Inverted", "Test.Inverted");
    inverted.mCheckBoxFlags = CheckBox::TogglesSideways | CheckBox::FollowsVariable;
    Slider &volume = AddSlider(page, "Volume", "Test.Volume", 10);
    AddSlider(page, "Gamma", "Test.Gamma", 4, Slider::Direct);
    Numeric &lives = AddWidget<Numeric>(page, "Lives", "Test.Lives");
    lives.SetNumericStep(3);
    lives.mIsInteger = true;
    TextElement &display = Add<TextElement>(lives, "Display", {{0, 0}, {200, 40}});
    lives.mDisplayId = display.GetId();
    ProgressBar &bar = AddWidget<ProgressBar>(page, "Bar", "Test.Volume");
    bar.mMinimum = 0;
    bar.mMaximum = 20;
    bar.mFocusable = false;
    AddRealButton(page, "Done");
    Append(page.mPreferredFocus, hints.GetId());
    OpenAndWait(page);
    EXPECT_STREQ(GetFocusedName(), "Hints");
    EXPECT_TRUE(inverted.mIsChecked);
    EXPECT_EQ(volume.GetPosition(), 0.5f);

    Press(kKeyReturn);
    EXPECT_TRUE(sHints);
    Press(kKeyReturn);
    Press(kKeyReturn);
    EXPECT_TRUE(sHints);

    Press(kKeyDown);
    Press(kKeyReturn);
    EXPECT_TRUE(sInverted);
    Press(kKeyLeft);
    EXPECT_FALSE(sInverted);
    sInverted = true;
    Step();
    EXPECT_TRUE(inverted.mIsChecked);

    Press(kKeyDown);
    Press(kKeyRight); // not edited yet
    EXPECT_EQ(sVolume, 15);
    Press(kKeyReturn);
    Press(kKeyRight);
    EXPECT_NEAR(sVolume, 16, 1e-4f);
    Hold(kKeyRight, 6); // at once, after 0.3 seconds, and each 0.1 then
    EXPECT_NEAR(sVolume, 19, 1e-4f);
    Hold(kKeyRight, 20);
    EXPECT_NEAR(sVolume, 20, 1e-4f);
    Press(kKeyReturn);
    Press(kKeyLeft);
    EXPECT_NEAR(sVolume, 20, 1e-4f);
    EXPECT_EQ(bar.GetProgress(), 1);

    Press(kKeyDown);
    Press(kKeyLeft); // at once
    EXPECT_NEAR(sGamma, 0.25f, 1e-4f);

    Press(kKeyDown);
    EXPECT_STREQ(GetFocusedName(), "Lives");
    Press(kKeyReturn);
    Press(kKeyRight);
    EXPECT_EQ(sLives, 0); // from 9 over the end
    Press(kKeyLeft);
    EXPECT_EQ(sLives, 10);
    EXPECT_EQ(std::u16string(display.GetTextElementText()), u"10");
    sLives = 5; // by something else on the page
    Step();
    Press(kKeyLeft);
    EXPECT_EQ(sLives, 2);
    Press(kKeyReturn);

    Press(kKeyDown); // over the bar
    Press(kKeyReturn);
    EXPECT_EQ(TakeLog(), "Done ");
}

TEST_F(GUIWidgets, SlidersHoldTheirSoundWhileTheyAreEdited)
{
    static i32 sPlaying;
    static f32 sLoudness;
    sPlaying = 0;
    const GUISoundHooks before = gGUISoundHooks;
    gGUISoundHooks = {.mPlay = [](NameHash) { return sPlaying++; },
                      .mIsPlaying = [](i32) { return sPlaying > 0; },
                      .mRelease = [](i32) { --sPlaying; },
                      .mSetVolume = [](i32, f32 volume) { sLoudness = volume; }};
    for (const u32 flags : {0u, u32(Slider::Direct)})
    {
        sVolume = 15;
        MenuPage &page = AddPage(flags == 0 ? "Options" : "Direct");
        Slider &slider = AddSlider(page,
                                   flags == 0 ? "Volume" : "Direct volume",
                                   "Test.Volume",
                                   10,
                                   flags | Slider::HoldsSound | Slider::SoundFollows);
        slider.mSound = HashName("Hum");
        OpenAndWait(page);
        EXPECT_EQ(sPlaying, flags == 0 ? 0 : 1);
        if (flags == 0)
        {
            Press(kKeyReturn);
        }
        Press(kKeyRight);
        EXPECT_EQ(sPlaying, 1);
        EXPECT_NEAR(sLoudness, 0.6f, 1e-4f);
        CloseMenuPage(page.GetId());
        Step(2);
        EXPECT_EQ(sPlaying, 0);
    }
    gGUISoundHooks = before;
}

TEST_F(GUIWidgets, PointerDragsUntilItIsReleased)
{
    MenuPage &page = AddPage("Options");
    Slider &volume = AddSlider(page, "Volume", "Test.Volume", 0);
    Slider &gamma = AddSlider(page, "Gamma", "Test.Gamma", 0, Slider::Direct);
    Numeric &number = AddWidget<Numeric>(page, "Number", "Test.Lives");
    AddTrack(number);
    number.SetNumericStep(1);
    number.mIsInteger = true;
    AddRealButton(page, "Done");
    OpenAndWait(page);

    PlacePointer(150, 20);
    FeedMouseButton(0, true);
    Step(2);
    EXPECT_NEAR(sVolume, 12.5f, 0.01f);
    PlacePointer(250, 400); // no longer on the slider, which holds it
    Step();
    EXPECT_NEAR(sVolume, 17.5f, 0.01f);
    EXPECT_STREQ(GetFocusedName(), "Volume");
    FeedMouseButton(0, false);
    Step();
    EXPECT_EQ(volume.GetState(), kStateHighlighted);
    Press(kKeyDown);
    EXPECT_STREQ(GetFocusedName(), "Gamma");

    PlacePointer(300, 70);
    FeedMouseButton(0, true);
    Step(2);
    FeedMouseButton(0, false);
    Step();
    EXPECT_NEAR(sGamma, 1, 0.01f);
    EXPECT_EQ(gamma.GetState(), kStateEditing);
    Press(kKeyLeft);
    EXPECT_NEAR(sGamma, 1 - 1.0f / 60, 1e-3f); // as fast as at 60 frames a second

    PlacePointer(200, 120);
    FeedMouseButton(0, true);
    Step(2);
    FeedMouseButton(0, false);
    Step();
    EXPECT_EQ(sLives, 5); // the middle of 0 to 10
}

TEST_F(GUIWidgets, ChildrenOfNumericStepWhileTheyArePressed)
{
    MenuPage &page = AddPage("Options");
    Numeric &number = AddWidget<Numeric>(page, "Number", "Test.Lives");
    number.SetNumericStep(1);
    number.mHighlightColour = {1, 0, 0, 1};
    number.mFlashDuration = 0.25f;
    Add<ImageElement>(number, "Decrement_Image", {{0, 0}, {40, 40}}).SetObjectId(1);
    Add<ImageElement>(number, "more", {{100, 0}, {140, 40}}).SetObjectId(2);
    number.mIncreaseChildId = 2;
    AddRealButton(page, "Done");
    OpenAndWait(page);
    const struct
    {
        f32 mX;
        u32 mFrames;
        i32 mLives; // from 5
        i32 mFlashing;
    } kCases[] = {
        {110, 1, 4, 1},  // the left child
        {110, 10, 2, 1}, // at once, after half a second, each fifth of one
        {210, 1, 6, 1},  // the right one
        {170, 1, 6, 0},  // between them
        {280, 1, 5, 0},  // beside them
    };
    for (const auto &test : kCases)
    {
        sLives = 5;
        SendGUIEventTo(&number, 0, GUIEventKind::Open);
        PlacePointer(test.mX, 20);
        Step();
        FeedMouseButton(0, true);
        Step(test.mFrames);
        const std::vector<Quad> quads = DrawObject(number);
        EXPECT_EQ(
            std::count_if(quads.begin(), quads.end(), [](const Quad &quad) { return quad.mColour == 0xFFFF0000; }),
            test.mFlashing)
            << test.mX;
        FeedMouseButton(0, false);
        Step(3);
        EXPECT_EQ(sLives, test.mLives) << test.mX << " " << test.mFrames;
    }
}

TEST_F(GUIWidgets, ButtonsLeadWhereTheirFlagsSay)
{
    const struct
    {
        const char *mName;
        const char *mTarget;
        u32 mFlags;
        const char *mPages; // open afterwards
        u32 mBackPage;      // of the page that is open now
    } kCases[] = {
        {"to a page", "Target", 0, "Start Menu Target ", HashName("Menu")},
        {"in its place", "Target", Button::ClosesPage, "Start Target ", HashName("Menu")},
        {"without a way back", "Target", Button::NoBackLink, "Start Menu Target ", 0},
        {"with its way back", "Target", Button::PassesBackLink, "Start Menu Target ", HashName("Start")},
        {"to a widget elsewhere", "There", Button::ClosesPage, "Start Target ", HashName("Menu")},
        {"to a widget beside it", "Other", Button::ClosesPage, "Start Menu ", HashName("Start")},
        {"back", nullptr, Button::GoesBack, "Start ", 0},
        {"nowhere", nullptr, Button::ClosesPage, "Start ", 0},
        {"to nothing", "Missing", Button::ClosesPage, "Start Menu ", HashName("Start")},
    };
    for (const auto &test : kCases)
    {
        MenuPage &start = AddPage("Start");
        AddRealButton(start, "Open", "Menu");
        MenuPage &menu = AddPage("Menu");
        AddRealButton(menu, "Press", test.mTarget, test.mFlags);
        AddRealButton(menu, "Other");
        Append(menu.mPreferredFocus, HashName("Press"));
        MenuPage &target = AddPage("Target");
        AddRealButton(target, "Here");
        AddRealButton(target, "There");
        OpenAndWait(start);
        Press(kKeyReturn);
        Step(kOpening);
        Press(kKeyReturn);
        Step(kOpening);
        EXPECT_EQ(TakeLog(), "Open Press ") << test.mName;
        std::string pages;
        for (const char *name : {"Start", "Menu", "Target"})
        {
            pages += IsMenuPageOpen(HashName(name)) ? std::string(name) + " " : "";
        }
        EXPECT_EQ(pages, test.mPages) << test.mName;
        EXPECT_EQ(GetFocusedPage()->mBackPageId, test.mBackPage) << test.mName;
        if (test.mTarget && FindGUIWidget(HashName(test.mTarget)))
        {
            EXPECT_STREQ(GetFocusedName(), test.mTarget);
        }
        ResetGUIState();
        Step();
        sLog.clear();
    }
}

TEST_F(GUIWidgets, ButtonsPressThemselves)
{
    MenuPage &page = AddPage("Page");
    AddRealButton(page, "First");
    Button &automatic = AddRealButton(page, "Automatic", nullptr, Button::Automatic);
    automatic.mAutoActivateTime = 1.15f;
    Button &hotKey = AddRealButton(page, "HotKey", nullptr, Button::HotKey);
    hotKey.mInputBindings.mEntries[0].mInputMask = kInputAccept << 1;
    Button &late = AddRealButton(page, "Late");
    late.mAppearDelay = 0.5f;
    Append(page.mPreferredFocus, HashName("First"));
    ASSERT_TRUE(OpenMenuPage(page.GetId()));
    Step(5);
    EXPECT_TRUE(late.IsFullyHidden());
    EXPECT_EQ(TakeLog(), "");
    Step(5);
    EXPECT_FALSE(late.IsHidden());
    Press(kKeyF1);
    EXPECT_EQ(TakeLog(), "HotKey ");
    EXPECT_EQ(hotKey.GetState(), kStateDefault);
    Step(20);
    EXPECT_EQ(TakeLog(), "Automatic "); // once
    CloseMenuPage(page.GetId());
    Press(kKeyF1);
    EXPECT_EQ(TakeLog(), "");
}

TEST_F(GUIWidgets, DisabledButtonIgnoresItsHotKey)
{
    MenuPage &page = AddPage("Page");
    AddRealButton(page, "First");
    Button &button = AddRealButton(page, "Hot", nullptr, Button::HotKey);
    Append(page.mPreferredFocus, HashName("First"));
    OpenAndWait(page);
    for (const bool isEnabled : {false, true})
    {
        SendGUIEventTo(&button, 0, GUIEventKind::EnableChanged, isEnabled);
        Press(kKeyReturn);
        EXPECT_EQ(TakeLog(), isEnabled ? "First Hot " : "First ");
    }
}

TEST_F(GUIWidgets, OldRecordsKeepTheirMeaning)
{
    MemoryStream stream;
    const auto read = [&stream](GUIWidget &widget, u32 version, auto &&writeFields)
    {
        stream.Clear();
        RecordFields fields(stream, false);
        widget.GUIWidget::TransferFields(fields, ~0u);
        WriteStreamU32(stream, 0); // children
        writeFields();
        MemoryStream record(stream.GetData());
        widget.Read(record, version);
        EXPECT_FALSE(record.HasFailed() || record.GetBytesLeft() > 0);
    };
    const auto words = [&stream](std::initializer_list<u32> values)
    { std::ranges::for_each(values, [&stream](u32 value) { WriteStreamU32(stream, value); }); };
    GUICommandBinding command;
    SetCommand(command, "Test.Log");

    Button single;
    read(single, 1, [&] { words({0, 0}), WriteRecord(stream, command); });
    EXPECT_EQ(FindGUIInputBinding(single.mInputBindings, kInputAccept)->mCommands[0].mKey, command.mKey);

    // Two commands for accept in a table of the old kind, and a target for another key.
    Button hot;
    read(hot,
         4,
         [&]
         {
             words({77, 0, 1, 2, kInputAccept, 0});
             WriteRecord(stream, command);
             words({kInputAccept, 0});
             WriteRecord(stream, command);
             words({0, 0, 0x20, 0});
         });
    EXPECT_EQ(FindGUIInputBinding(hot.mInputBindings, kInputAccept)->mCommands.GetCount(), 2u);
    EXPECT_EQ(FindGUIInputBinding(hot.mInputBindings, 0x20)->mTarget, 77u);
    EXPECT_EQ(hot.mButtonFlags, Button::HotKey);

    Slider slider;
    read(slider, 1, [&] { words({0}), WriteStreamF32(stream, 0.05f), words({0, 0}); });
    EXPECT_EQ(slider.mStepCount, 20u);

    ProgressBar bar; // without limits
    read(bar, 0, [&] { words({0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}); });
    EXPECT_EQ(bar.mMaximum, 1);
}

TEST_F(GUIWidgets, BarsCutTheirPictures)
{
    using Fill = ProgressBar::Fill;
    const struct
    {
        Fill mFill;
        u32 mOptions;
        Rect mPlace; // of 100 x 40 at (100, 0)
        Rect mTexture;
    } kCases[] = {
        {Fill::FromLeft, 0, {{100, 0}, {125, 40}}, {{0, 0}, {1, 1}}},
        {Fill::FromLeft, 1, {{100, 0}, {125, 40}}, {{0, 0}, {0.25f, 1}}},
        {Fill::FromRight, 1, {{175, 0}, {200, 40}}, {{0.75f, 0}, {1, 1}}},
        {Fill::FromTop, 1, {{100, 0}, {200, 10}}, {{0, 0}, {1, 0.25f}}},
        {Fill::FromBottom, 1, {{100, 30}, {200, 40}}, {{0, 0.75f}, {1, 1}}},
    };
    MenuPage &page = AddPage("Page");
    ProgressBar &bar = Add<ProgressBar>(page, "Bar", {{100, 0}, {300, 40}});
    ImageElement &image = Add<ImageElement>(bar, "Fill", {{0, 0}, {100, 40}});
    page.Layout({{0, 0}, {1280, 720}});
    bar.mMaximum = 200;
    static f32 sValue;
    sValue = 50;
    RegisterFloatVariable(u"Test.Value", &sValue, -1000, 1000);
    bar.mVariable.SetBindingName("Test.Value");
    for (const auto &test : kCases)
    {
        bar.mParts[2] = {image.GetId(), test.mFill, test.mOptions};
        bar.Update(0.1f);
        const std::vector<Quad> quads = DrawObject(bar);
        ASSERT_EQ(quads.size(), 1u);
        ExpectRect(quads[0].mPlace, test.mPlace);
        ExpectRect(quads[0].mTexture, test.mTexture);
    }
    sValue = -5;
    bar.Update(0.1f);
    EXPECT_TRUE(DrawObject(bar).empty());

    // The value comes from a command, unless there is a variable.
    RegisterIntCommand(u"Test.Print",
                       [](i32 value, bool)
                       {
                           ConsolePrint(u"%d", value);
                           return true;
                       });
    SetCommand(bar.mValueCommand, "Test.Print", "150");
    bar.Update(0.1f);
    EXPECT_EQ(bar.GetProgress(), 0);
    bar.mVariable.SetBindingName(nullptr);
    bar.Update(0.1f);
    EXPECT_EQ(bar.GetProgress(), 0.75f);
}

TEST_F(GUIWidgets, AnimationsPlayAsOftenAsTheyShould)
{
    using Mode = AnimImage::PlayMode;
    const struct
    {
        Mode mMode;
        u32 mLoops;
        AnimImage::Request mRequest;
        const char *mFrames;
    } kCases[] = {
        {Mode::Once, 0, AnimImage::Play, "01222222222"},
        {Mode::Once, 0, AnimImage::PlayBackwards, "21000000000"},
        {Mode::Loop, 2, AnimImage::Play, "01201222222"},
        {Mode::Loop, 2, AnimImage::PlayBackwards, "21021000000"},
        {Mode::Loop, 255, AnimImage::Play, "01201201201"},
        {Mode::PingPong, 2, AnimImage::Play, "01210121000"},
        {Mode::PingPong, 1, AnimImage::PlayBackwards, "21012222222"},
        {Mode::Loop, 0, AnimImage::Play, "00000000000"},
    };
    MenuPage &page = AddPage("Page");
    AnimImage &image = Add<AnimImage>(page, "Image", {{0, 0}, {100, 100}});
    AnimImage::Animation animation;
    animation.mFrameRate = 10;
    for (const u32 frame : {5u, 6u, 7u})
    {
        Append(animation.mFrames, frame);
    }
    Append(image.mAnimations, std::move(animation));
    for (const auto &test : kCases)
    {
        const u32 value = static_cast<u32>(test.mMode) << 8 | test.mLoops << 16;
        SendGUIEvent({GUIEventKind::ValueReport, test.mRequest, GUIType::AnimImage, image.GetId(), 0, value});
        std::string frames;
        for (u32 i = 0; i < 11; ++i)
        {
            frames += static_cast<char>('0' + image.GetCurrentFrame());
            image.Update(i == 0 ? 0.105f : 0.1f);
        }
        EXPECT_EQ(frames, test.mFrames) << static_cast<u32>(test.mMode) << " " << test.mLoops;
    }
}

TEST_F(GUIWidgets, SteadyPageAllocatesNothing)
{
    RegisterCommand(u"Test.Print", [] { return ConsolePrintLine(u"a longer text than fits into its small place"); });
    MenuPage &page = AddPage("Page");
    for (const ObjectType &type : GetObjectTypes())
    {
        if (type.mName && type.mType != GUIType::MenuPage)
        {
            GUIObject *object = CreateGUIObject(type.mType, {{0, 0}, {200, 100}});
            object->AssignUniqueId();
            Append(object->mVisibilityConditions.mConditions, MakeCondition("Test.Gamma", nullptr, "0.7"));
            page.AddChild(object);
            if (type.mType == GUIType::AnimImage)
            {
                continue; // takes images only
            }
            TextElement &text = Add<TextElement>(*object, "Text", {{0, 0}, {100, 50}});
            text.mTextFlags = 0;
            text.SetTextRevealEnabled(true);
            SetCommand(text.GetOrCreateCommands().mPopulate, "Test.Print", "x");
        }
    }
    OpenAndWait(page);
    const auto runFrame = []
    {
        ++gFrameTimer.mFrameCounter;
        UpdateGUI();
        DrawOpenPages(false);
    };
    runFrame();
    FailAllocationAfter(0);
    runFrame();
    EXPECT_FALSE(AllocHeap(16)); // the first one since then
    EXPECT_FALSE(Record([] { DrawOpenPages(false); }).empty());
}
}
