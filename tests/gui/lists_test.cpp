#include "core/input/text_entry.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/gui/every_widget.h"
#include "tests/gui/quad_fixture.h"

#include <functional>
#include <memory>
#include <random>
#include <set>

namespace Kovra
{
class GUILists : public QuadFixture
{
protected:
    using Bytes = std::vector<u8>;

    void SetUp() override
    {
        QuadFixture::SetUp();
        RegisterSampleNames();
        MenuPage page;
        FillEveryWidgetPage(page);
        sFile = Write(page);
        Load();
    }

    static Bytes Write(const MenuPage &page)
    {
        ChunkFileWriter file;
        WritePageChunk(file, page);
        const Span<const u8> bytes = file.Finish();
        return Bytes(bytes.begin(), bytes.end());
    }

    static void Load()
    {
        MemoryStream stream(sFile.data(), static_cast<u32>(sFile.size()));
        ReadChunks(stream, "every.gui");
        ASSERT_TRUE(FindMenuPage(HashName("Every")));
    }

    static MenuPage &GetPage() { return *FindMenuPage(HashName("Every")); }

    template <class Object>
    static Object &Get(const char *name)
    {
        return static_cast<Object &>(*FindGUIObject(HashName(name)));
    }

    static void OpenAt(const char *focus)
    {
        ASSERT_TRUE(OpenMenuPageByHash(HashName("Every"), HashName(focus), true, false));
        Step(kOpening);
    }

    static std::string GetFocus() { return GetPage().GetFocusedWidget()->GetName(); }

    /// Returns the letters that the object draws. Areas without a texture count as nothing.
    static std::string ReadText(GUIObject &object)
    {
        std::vector<Quad> quads = DrawObject(object);
        std::erase_if(quads, [](const Quad &quad) { return GetRectWidth(quad.mTexture) > 0.02f; });
        std::string text = ReadLetters(quads);
        std::erase(text, ' ');
        return text;
    }

    static void Point(f32 x, f32 y)
    {
        PlacePointer(x, y);
        Step();
    }

    static void Click(f32 x, f32 y)
    {
        Point(x, y);
        FeedMouseButton(0, true);
        Step(2);
        FeedMouseButton(0, false);
        Step(3);
    }

    static void Wheel(i32 notches)
    {
        FeedMouseWheel(notches);
        Step(4);
    }

    /// Return and Escape are also typed as characters.
    static void Type(const char *text)
    {
        FeedText(text);
        Step();
    }

    static void PressAll(std::initializer_list<u32> keys)
    {
        for (const u32 key : keys)
        {
            Press(key);
        }
    }

    /// Goes through all widgets. `press` takes keys of the keyboard.
    template <class Function>
    static void WalkThroughPage(Function &&press)
    {
        const auto pressAll = [&press](std::initializer_list<u32> keys) { std::ranges::for_each(keys, press); };
        OpenAt("Name");
        press(kKeyReturn);
        EXPECT_EQ(Get<TextBox>("Name").GetState(), kStateEditing);
        Type("Marie");
        pressAll({kKeyReturn, kKeyDown, kKeyReturn, kKeyDown, kKeyRight, kKeyDown});
        EXPECT_EQ(GetFocus(), "Lives");
        pressAll({kKeyReturn, kKeyRight, kKeyReturn, kKeyDown});
        EXPECT_EQ(GetFocus(), "Quality");
        pressAll({kKeyReturn, kKeyDown, kKeyDown, kKeyReturn, kKeyDown, kKeyReturn});
        pressAll({kKeyRight, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyReturn});
        pressAll({kKeyRight, kKeyDown, kKeyDown, kKeyReturn});
        pressAll({kKeyRight, kKeyDown, kKeyRight, kKeyReturn, kKeyRight, kKeyRight});
        EXPECT_EQ(GetFocus(), "View");
        pressAll({kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyDown, kKeyLeft});
        EXPECT_EQ(Get<ListView>("View").GetSelection(), 7);
        EXPECT_EQ(Get<ListBox>("Carousel").GetSelection(), 7);
        ExpectEndValues();
    }

    static void ExpectEndValues()
    {
        EXPECT_EQ(std::u16string(gSample.mName), u"Marie");
        EXPECT_TRUE(gSample.mHints);
        EXPECT_NEAR(gSample.mVolume, 0.75f, 0.01f);
        EXPECT_NEAR(Get<ProgressBar>("Bar").GetProgress(), gSample.mVolume, 0.01f);
        EXPECT_EQ(gSample.mLives, 4);
        EXPECT_EQ(gSample.mQuality, 3);
        EXPECT_EQ(gSample.mScore, 5);
        EXPECT_EQ(gSample.mPlayer, 2);
        EXPECT_EQ(gSample.mPicked, "b1 t5 e2 c4 ");
        EXPECT_EQ(ReadText(Get<DropDown>("Quality")), "Item3");
        EXPECT_EQ(ReadText(Get<TextBox>("Name")), "Marie");
    }

    static inline Bytes sFile;
};

static void CollectTypes(GUIObject &object, std::set<GUIType> &types)
{
    types.insert(object.GetGUIObjectType());
    for (u32 i = 0; i < object.GetChildCount(); ++i)
    {
        CollectTypes(*object.GetChild(i), types);
    }
}

TEST_F(GUILists, PageOfEveryTypeIsWrittenTheSameAfterReading)
{
    EXPECT_EQ(Write(GetPage()), sFile);
    OpenAt("Name");
    std::set<GUIType> types;
    CollectTypes(GetPage(), types);
    for (const ObjectType &type : GetObjectTypes())
    {
        EXPECT_TRUE(!type.mName || types.contains(type.mType)) << type.mName;
    }
}

TEST_F(GUILists, KeyboardWorksEveryWidget)
{
    WalkThroughPage(Press);
}

TEST_F(GUILists, PadWorksEveryWidget)
{
    const i32 pad = PlugInPad();
    Step();
    WalkThroughPage(
        [pad](u32 key)
        {
            const u32 button = key == kKeyReturn ? kPadA
                               : key == kKeyDown ? kPadDown
                               : key == kKeyLeft ? kPadLeft
                                                 : kPadRight;
            FeedPadValue(pad, button, 1);
            Step(2);
            FeedPadValue(pad, button, 0);
            Step();
        });
    PullOutPad(pad);
}

TEST_F(GUILists, MouseWorksEveryWidget)
{
    OpenAt("Done");
    Click(300, 100);
    Type("Marie");
    Click(300, 150); // accepts the name as well
    Click(330, 200);
    Click(370, 250);
    Click(300, 300);
    Click(300, 322 + 3 * 40 + 18);
    Click(300, 350);
    Click(770, 232); // the arrow
    Wheel(-1);
    Click(700, 80 + 3 * 40 + 20);
    Click(700, 280 + 2 * 40 + 18);
    Click(1000, 160);
    Point(1000, 280 + 54 + 20);
    EXPECT_EQ(Get<ListView>("View").GetSelection(), 1);
    ExpectEndValues();
}

TEST_F(GUILists, CopiesFindTheirOwnChildren)
{
    MenuPage &copy = AddPage("Copy");
    CloneTree(GetPage(), copy);
    const auto readPage = [](MenuPage &page)
    {
        OpenMenuPage(page.GetId());
        Step(kOpening);
        return ReadText(page);
    };
    const std::string text = readPage(GetPage());
    EXPECT_NE(text.find("Karl"), std::string::npos);
    EXPECT_EQ(readPage(copy), text);
}

TEST_F(GUILists, HeldKeyRepeatsAndStopsAtTheEnd)
{
    ListBox &list = Get<ListBox>("Players");
    list.mNeighbours[GUIWidget::Down] = HashName("View");
    OpenAt("Players");
    FeedKey(kKeyDown, true);
    Step(5);
    EXPECT_EQ(gSample.mPlayer, 1);
    Step(4);
    EXPECT_EQ(gSample.mPlayer, 3);
    Step(30);
    EXPECT_EQ(GetFocus(), "Players");
    EXPECT_EQ(ReadText(list), "Item4Item5Item6Item7");

    // The press that leaves the list doesn't move the next one, too.
    FeedKey(kKeyDown, false);
    Step();
    FeedKey(kKeyDown, true);
    Step(10);
    EXPECT_EQ(GetFocus(), "View");
    EXPECT_EQ(Get<ListView>("View").GetSelection(), 0);
}

TEST_F(GUILists, SelectionComesFromItsVariableAndFollowsAShrinkingList)
{
    gSample.mScore = gSample.mPlayer = 6;
    OpenAt("Name");
    TextListBox &scores = Get<TextListBox>("Scores");
    ListBox &players = Get<ListBox>("Players");
    EXPECT_EQ(scores.GetSelection(), 6);
    EXPECT_EQ(ReadText(scores), "Item4Item5Item6Item7");
    EXPECT_EQ(players.GetScroll(), 3);

    gSample.mItemCount = 3;
    Step(5);
    for (ListWidget *list : std::initializer_list<ListWidget *>{&scores, &players})
    {
        EXPECT_EQ(list->GetSelection(), 2);
        EXPECT_EQ(ReadText(*list), "Item0Item1Item2");
        for (const u32 index : {1u, 3u}) // the second isn't there
        {
            SendGUIEvent(
                {GUIEventKind::ValueReport, ListWidget::Select, list->GetGUIObjectType(), list->GetId(), 0, index});
            EXPECT_EQ(list->GetSelection(), 1);
        }
    }
    gSample.mItemCount = 0;
    Step();
    EXPECT_EQ(scores.GetSelection(), ListWidget::kNoSelection);
    EXPECT_EQ(ReadText(players) + ReadText(Get<Grid>("Grid")), "");
}

TEST_F(GUILists, ScrollbarsAreDragged)
{
    OpenAt("Name");
    for (const auto &[name, top, bottom] : {std::tuple{"Scores", 110.0f, 260.0f}, {"Players", 310.0f, 470.0f}})
    {
        Point(770, top);
        FeedMouseButton(0, true);
        Step();
        Point(900, bottom);
        Step(3);
        FeedMouseButton(0, false);
        Step();
        EXPECT_EQ(ReadText(Get<GUIObject>(name)), "Item4Item5Item6Item7") << name;
        EXPECT_EQ(Get<PathElement>((std::string(name) + " track").c_str()).GetPathPosition(), 1);
    }
    EXPECT_EQ(gSample.mPicked, "");
}

TEST_F(GUILists, ListBoxFillsOnlyWhenAsked)
{
    ListBox &list = Get<ListBox>("Players");
    list.mListFlags = 0;
    SetCommand(list.mRefreshCommand, "Sample.Echo", "0");
    OpenAt("Players");
    gSample.mItemCount = 2;
    Step();
    EXPECT_EQ(list.GetFilledCount(), 8u);
    SetCommand(list.mRefreshCommand, "Sample.Echo", "1");
    Step();
    EXPECT_EQ(list.GetFilledCount(), 2u);
}

TEST_F(GUILists, OpenListBoxChangesItsNumberOfEntries)
{
    ListBox &list = Get<ListBox>("Players");
    list.mListFlags = 0;
    OpenAt("Players");
    list.SetListBoxSelection(7);
    Step(30);
    for (const u32 count : {3u, 0u, 2u, 6u})
    {
        list.SetListBoxEntryCount(count);
        DrawObject(list); // before it is filled again
        Step();
        EXPECT_EQ(list.GetFilledCount(), count);
        EXPECT_FALSE(list.GetItem(static_cast<i32>(count)));
        EXPECT_EQ(ReadText(list).empty(), count == 0);
    }
    EXPECT_EQ(list.GetSelection(), 1);
}

TEST_F(GUILists, SelectedEntryTakesItsOwnTemplateAndGrows)
{
    RegisterIntCommand(u"Test.One", [](i32, bool) { return ConsolePrint(u"1"); });
    RegisterIntCommand(u"Test.Five", [](i32, bool) { return ConsolePrint(u"5"); });
    ListBox &list = Get<ListBox>("Players");
    ListBoxEntry &large = *list.AddTemplate();
    large.SetDesignRect({{}, {320, 76}});
    list.mContentCommands.SetCommand(AddLabel(large, large.mDesignRect).GetId(), "Sample.Item");
    SetCommand(list.mTemplateCommand, "Test.Five"); // there is no such template
    SetCommand(list.mSelectedTemplateCommand, "Test.One");
    OpenAt("Players");
    const auto getTop = [&list](i32 index) { return list.GetItem(index)->GetRect().mMin.y - 280; };
    EXPECT_NEAR(getTop(1), 80, 0.01f);
    Press(kKeyDown);
    EXPECT_GT(getTop(1), 41);
    EXPECT_LT(getTop(1), 79);
    Step(3);
    EXPECT_NEAR(getTop(1), 40, 0.01f);
    EXPECT_NEAR(getTop(2), 120, 0.01f);
}

TEST_F(GUILists, ButtonInAnEntryTakesItsOwnClicks)
{
    Button &button = Add<Button>(Get<ListBox>("Players").GetTemplate(0), "Kick", {{280, 0}, {320, 36}});
    button.mButtonFlags = 0;
    BindAccept(button.mInputBindings, "Sample.PickButton", "9");
    OpenAt("Players");
    Click(740, 330);
    EXPECT_EQ(gSample.mPlayer, 1);
    Click(600, 370);
    EXPECT_EQ(gSample.mPicked, "b9 e2 ");
}

TEST_F(GUILists, RecordsAreMendedOrRefused)
{
    const auto readAgain = [](const GUIObject &object, GUIType type)
    {
        MemoryStream written;
        WriteStreamU32(written, FindObjectType(type)->mNewestVersion);
        WriteStreamU32(written, static_cast<u32>(type));
        object.Write(written);
        MemoryStream stream(written.GetData());
        return std::unique_ptr<GUIObject>(ReadChildRecord(stream, GetPage()));
    };
    ListBox &list = Get<ListBox>("Players");
    EXPECT_EQ(AsListBox(readAgain(list, GUIType::CarouselListBox).get())->mListFlags,
              list.mListFlags | ListBox::Carousel);
    list.mEntryCapacity = ~0u;
    EXPECT_FALSE(readAgain(list, GUIType::ListBox));

    Grid &grid = Get<Grid>("Grid");
    grid.mColumns = 0;
    EXPECT_EQ(static_cast<Grid &>(*readAgain(grid, GUIType::Grid)).mColumns, 1u);
    grid.mColumns = grid.mRows = 1000;
    EXPECT_FALSE(readAgain(grid, GUIType::Grid));

    ListView &view = Get<ListView>("View");
    view.mLayout.mType = static_cast<ListViewLayout::Type>(4);
    EXPECT_FALSE(readAgain(view, GUIType::ListView));
}

TEST_F(GUILists, CarouselGoesRoundTheShortWay)
{
    ListBox &list = Get<ListBox>("Carousel");
    OpenAt("Carousel");
    EXPECT_NEAR(list.GetItem(0)->GetRect().mMin.x, 840 - 75, 0.01f);
    EXPECT_NEAR(list.GetItem(7)->GetRect().mMin.x, 840 - 75 - 154, 0.01f);
    FeedKey(kKeyLeft, true);
    Step();
    EXPECT_NEAR(list.GetScroll(), 7.3f, 0.01f);
    Step();
    EXPECT_NEAR(list.GetItem(7)->GetRect().mMin.x, 840 - 75, 0.01f);
}

TEST_F(GUILists, FlungListFollowsThePointerAndComesToRest)
{
    ListBox &carousel = Get<ListBox>("Carousel");
    carousel.GetTemplate(0).mAnchorX = GUIObject::Anchor::Scaled;
    carousel.GetTemplate(0).mFlags |= kScaleWidthByX;
    OpenAt("Carousel");
    const auto fling = [](ListBox &list, const Vector2 &pixels)
    {
        list.ProcessInput({.mPointerMovement = pixels, .mPointerWasHeld = true});
        Step();
    };
    carousel.SetScreenRect({{}, {1600, 40}}); // twice as wide as designed
    fling(carousel, {308, 0});
    EXPECT_NEAR(carousel.GetScroll(), 7, 0.01f);
    Step(20);
    EXPECT_EQ(carousel.GetSelection(), 6);
    EXPECT_EQ(carousel.GetScroll(), 6);

    ListBox &players = Get<ListBox>("Players");
    fling(players, {0, -1000});
    EXPECT_NEAR(players.GetItem(7)->GetRect().mMax.y, players.GetRect().mMax.y, 0.01f);
    EXPECT_EQ(players.GetSelection(), 0);
}

TEST_F(GUILists, ListOfOneEntryScrollsToTheEndOfItsText)
{
    RegisterIntCommand(u"Test.Lines", [](i32, bool) { return ConsolePrint(u"1\n2\n3\n4\n5"); });
    ListBox &list = Add<ListBox>(GetPage(), "Story", {{40, 600}, {240, 640}});
    list.mEntryCapacity = 1;
    list.mListFlags = ListBox::SelectsFirst;
    TextElement &text = Add<TextElement>(list.GetTemplate(0), "Lines", {{}, {200, 400}});
    text.mClipToParent = true;
    list.mContentCommands.SetCommand(text.GetId(), "Test.Lines");
    OpenAt("Story");
    const auto getScrolled = [&list] { return 600 - list.GetItem(0)->GetRect().mMin.y; };
    EXPECT_EQ(ReadText(list), "12");
    Press(kKeyDown);
    EXPECT_NEAR(getScrolled(), 5, 0.01f);
    Wheel(-1);
    EXPECT_NEAR(getScrolled(), 20, 0.01f);
    for (u32 i = 0; i < 20; ++i)
    {
        Press(kKeyDown);
    }
    EXPECT_NEAR(getScrolled(), 60, 0.01f);
    EXPECT_EQ(ReadText(list), "45");
    Press(kKeyUp);
    EXPECT_NEAR(getScrolled(), 55, 0.01f);
}

TEST_F(GUILists, VariableSaysHowManyEntriesStandBeforeTheSelection)
{
    ListBox &list = Get<ListBox>("Players");
    list.mScrollSource.SetBindingName("Sample.Volume");
    gSample.mVolume = 1;
    OpenAt("Players");
    for (i32 selection = 0; selection < 8; ++selection)
    {
        EXPECT_NEAR(list.GetItem(selection)->GetRect().mMin.y, 320, 0.01f) << selection;
        Press(kKeyDown);
        Step(2);
    }
}

TEST_F(GUILists, CommandsColourTheTextOfTheirRow)
{
    RegisterIntCommand(u"Test.Coloured",
                       [](i32 index, bool)
                       {
                           const TextSource source{.mText = u"x", .mColour = {0, 0, 0, 1}, .mHasColour = index == 1};
                           return index < 2 && ApplyTextSourceToTarget(source);
                       });
    ListBox &list = Get<ListBox>("Players");
    list.mVisibilityCommands.mEntries.ClearBuffer();
    list.mContentCommands.SetCommand(list.GetTemplate(0).GetChild(1)->GetId(), "Test.Coloured");
    OpenAt("Name");
    EXPECT_EQ(ReadText(list), "xx");
    EXPECT_EQ(list.GetItem(0)->GetChild(1)->mColour.x, 1);
    EXPECT_EQ(list.GetItem(1)->GetChild(1)->mColour.x, 0);
}

TEST_F(GUILists, ClosingPageWaitsForTheAnimationsOfEntries)
{
    GUIAnimation *animation = new GUIAnimation;
    animation->mNameHash = HashName("Leave");
    animation->mLength = 2;
    GUIEventAction action;
    action.mEvent = kEventClosing;
    action.mActions = kActionPlayInReverse;
    Append(animation->mEvents.mEntries, std::move(action));
    ASSERT_TRUE(RegisterGUIAnimation(animation));
    GUIAnimationRef ref;
    SetAnimation(ref, "Leave");
    Append(Get<ListBox>("Players").GetTemplate(0).mAnimationRefs, std::move(ref));
    OpenAt("Name");
    CloseMenuPage(GetPage().GetId());
    Step(15);
    EXPECT_TRUE(GetPage().IsTransitionClosing());
    Step(10);
    EXPECT_EQ(GetPage().GetState(), kPageClosed);
}

/// Fields that were added later are missing from old records, or have their old form there.
TEST_F(GUILists, OldRecordsOfListBoxesAreReadToTheirEnd)
{
    const ListBox &source = Get<ListBox>("Players");
    for (u32 version = 0; version < 19; ++version)
    {
        MemoryStream stream;
        const auto write = [&](bool isThere, std::initializer_list<f32> words)
        {
            std::ranges::for_each(words,
                                  [&](f32 word)
                                  {
                                      if (isThere)
                                      {
                                          WriteStreamF32(stream, word);
                                      }
                                  });
        };
        RecordFields fields(stream, false);
        source.GUIWidget::TransferFields(fields, ~0u);
        WriteStreamU32(stream, 0);
        write(version < 6, {320, 176});
        WriteStreamU32(stream, 7);
        write(true, {99});
        WriteRecord(stream, source.mInputBindings);
        WriteChildRecord(stream, source.GetTemplate(0));
        WriteStreamU32(stream, 0);
        write(true, {0.25f, 0.125f});
        if (version >= 3)
        {
            version < 12 ? WriteStreamBool(stream, true) : WriteStreamU32(stream, ListBox::WrapsAround);
        }
        write(version >= 17, {99});
        write(version >= 5, {0, 0, 0});
        write(version >= 7, {1, 0});
        write(version >= 13, {2, 3, 4, 5});
        write(version >= 8, {1, 1, 1, 1, 0.5f});
        for (const u32 since : {9u, 10u, 18u})
        {
            if (version >= since)
            {
                WriteRecord(stream, source.mSelectionSource);
            }
        }
        if (version >= 14)
        {
            WriteStreamBool(stream, true);
        }
        if (version >= 15)
        {
            WriteRecord(stream, GUICommandBinding());
        }

        MemoryStream record(stream.GetData());
        ListBox list;
        list.Read(record, version);
        SCOPED_TRACE(version);
        EXPECT_FALSE(record.HasFailed());
        EXPECT_EQ(record.GetBytesLeft(), 0u);
        EXPECT_EQ(list.mEntrySpacing, 0);
        EXPECT_EQ(list.mRepeat.mInterval, 0.125f);
        EXPECT_EQ(bool(list.mListFlags & ListBox::WrapsAround), version >= 3);
        EXPECT_EQ(bool(list.mListFlags & ListBox::RefreshesAlways), version < 16);
        EXPECT_EQ(list.mControls.mFlashDuration, version >= 8 ? 0.5f : 0.1f);
        ExpectRect(list.mDesignRect, source.mDesignRect);
    }
}

TEST_F(GUILists, BackClosesTheDropDownAndNotItsPage)
{
    DropDown &box = Get<DropDown>("Quality");
    OpenAt("Quality");
    for (const bool isLive : {false, true})
    {
        box.mLiveUpdate = isLive;
        EXPECT_FALSE(box.ContainsPoint({100, 400}));
        PressAll({kKeyReturn, kKeyDown});
        EXPECT_TRUE(box.ContainsPoint({100, 400}));
        EXPECT_EQ(gSample.mQuality, isLive ? 2 : 1);
        Press(kKeyEscape);
        EXPECT_FALSE(box.IsOpen());
        EXPECT_EQ(gSample.mQuality, 1);
        EXPECT_EQ(GetPage().GetState(), kPageOpen);
    }
    gSample.mQuality = 6;
    Step();
    EXPECT_EQ(ReadText(box), "Item6");
}

TEST_F(GUILists, GridStepsOverEmptyPlaces)
{
    Grid &grid = Get<Grid>("Grid");
    grid.mCellLimit = 5;
    grid.mRememberCell = true;
    std::ranges::fill(grid.mNeighbours, 0);
    OpenAt("Grid");
    std::string cells;
    for (const u32 key : {kKeyLeft, kKeyDown, kKeyLeft, kKeyUp, kKeyRight})
    {
        Press(key);
        cells += std::to_string(grid.GetSelection());
    }
    EXPECT_EQ(cells, "22143");
    Point(300, 350);
    EXPECT_EQ(grid.GetSelection(), ListWidget::kNoSelection);
    GetPage().ChangeFocus(grid.GetId());
    EXPECT_EQ(grid.GetSelection(), 3);
    EXPECT_STREQ(grid.GetItem(4)->GetName(), "Group 5");
}

TEST_F(GUILists, GridsOfGridsDontMultiplyForEver)
{
    Grid &outer = Get<Grid>("Grid");
    outer.mColumns = outer.mRows = 50;
    outer.mCellLimit = 0;
    const auto findCell = [](const Grid &grid)
    {
        GUIObject *cell = nullptr;
        for (GUIObject *child : grid.GetOwnChildren())
        {
            cell = child->GetGUIObjectType() == GUIType::Group ? child : cell;
        }
        return cell;
    };
    for (u32 depth = 0; depth < 3; ++depth)
    {
        GUIObject *inner = CloneObject(nullptr, outer);
        ASSERT_TRUE(findCell(outer)->AddChild(inner));
    }
    OpenMenuPageByHash(HashName("Every"), HashName("Grid"), true, false);
    Step(1);
    const std::function<u32(const GUIObject &)> count = [&](const GUIObject &object)
    {
        u32 sum = 1;
        for (u32 i = 0; i < object.GetChildCount(); ++i)
        {
            sum += count(*object.GetChild(i));
        }
        return sum;
    };
    EXPECT_LT(count(GetPage()), 100000u);
}

TEST_F(GUILists, GridScrollsToItsFocus)
{
    Grid &grid = Get<Grid>("Grid");
    grid.SetDesignRect({{820, 80}, {1140, 242}}); // 100 too narrow
    OpenAt("Grid");
    PressAll({kKeyRight, kKeyRight});
    Step(40);
    EXPECT_NEAR(grid.GetItem(2)->GetRect().mMax.x, 1140, 0.02f);
    grid.mScrollable = false;
    Step(40);
    EXPECT_NEAR(grid.GetItem(0)->GetRect().mMin.x, 820, 0.02f);
}

TEST_F(GUILists, GridFollowsItsDraggedTrack)
{
    Grid &grid = Get<Grid>("Grid");
    grid.SetDesignRect({{820, 80}, {1140, 242}}); // 100 too narrow
    grid.mTrackIds[0] = AddTrack(grid, {{0, 165}, {220, 185}}, {20, 20}).GetId();
    OpenAt("Name");
    Point(835, 255); // beside the middle of the thumb
    FeedMouseButton(0, true);
    Step();
    Point(935, 100); // over a cell
    FeedMouseButton(0, false);
    Step(40);
    EXPECT_NEAR(grid.GetItem(0)->GetRect().mMin.x, 820 - 50, 0.6f);
    EXPECT_EQ(gSample.mPicked, "");
}

TEST_F(GUILists, ListViewOfButtonsDoesNotDrawItsTemplate)
{
    ListView &view = Add<ListView>(GetPage(), "Buttons", {{40, 600}, {240, 680}});
    Button &model = Add<Button>(view, "Model", {{}, {200, 40}});
    model.mFlags = kAllWidgetStates;
    AddLabel(model, {{}, {200, 40}}, "Sample.Item");
    view.mItemCount = 2;
    OpenAt("Name");
    EXPECT_EQ(ReadText(view), "Item0Item1");
}

TEST_F(GUILists, HiddenSliderLosesTheFocus)
{
    OpenAt("Volume");
    Get<Slider>("Volume").mVisibilityConditions.mDisabled = true;
    Step(2);
    Press(kKeyRight);
    EXPECT_EQ(Get<Slider>("Volume").GetState(), kStateDefault);
    EXPECT_EQ(gSample.mVolume, 0.5f);
}

TEST_F(GUILists, ListViewMovesItsWindowInHalfASecond)
{
    ListView &view = Get<ListView>("View");
    view.mItemCount = 7;
    view.mLayout = {ListViewLayout::Type::Table, 2, 2, 3};
    std::ranges::fill(view.mNeighbours, 0);
    OpenAt("View");
    PressAll({kKeyDown, kKeyRight, kKeyDown}); // nothing is below the fifth
    EXPECT_EQ(view.GetSelection(), 4);
    EXPECT_EQ(ReadText(view), "Item0Item1Item3Item4");
    Press(kKeyRight);
    EXPECT_NEAR(view.GetWindow().x, 0.4f, 0.01f);
    Step(4);
    EXPECT_EQ(ReadText(view), "Item1Item2Item4Item5");
}

TEST_F(GUILists, TextBoxKeepsToItsVariableAndItsOptions)
{
    TextBox &box = Get<TextBox>("Name");
    box.mOptions.mIsPassword = box.mOptions.mReeditOnCancel = box.mOptions.mClearOnCancel = true;
    SetCommand(box.mCancelCommand, "Test.Log", "cancelled");
    SetCommand(box.mAcceptCommand, "Test.Log", "accepted");
    OpenAt("Name");
    EXPECT_EQ(box.GetMaxLength(), 8u);
    EXPECT_EQ(ReadText(box), "********");
    Press(kKeyReturn);
    Type("abc");
    EXPECT_EQ(ReadText(box), "***");
    Press(kKeyEscape);
    EXPECT_TRUE(box.IsEdited());
    Type("\"long\"");
    CloseMenuPage(GetPage().GetId());
    Step(kOpening);
    EXPECT_EQ(TakeLog(), "cancelled accepted ");
    EXPECT_EQ(std::u16string(gSample.mName), u"\"long\"") << "a player's own words";

    // The buffer goes with a page that is read again.
    OpenAt("Name");
    Press(kKeyReturn);
    Load();
    Step();
    EXPECT_FALSE(IsTextEntryActive());
}

/// When the text is longer than the box, the box shows the part before the caret.
TEST_F(GUILists, TextBoxShowsWhatStandsBeforeTheCaret)
{
    TextBox &box = Get<TextBox>("Name");
    box.ResizeTextBuffer(20);
    box.mOptions.mShowCaret = true;
    TextElement &display = Get<TextElement>("Name label");
    display.mTextFlags &= ~u32(kTextWrap);
    OpenAt("Name");
    Press(kKeyReturn);
    for (char letter[] = "a"; letter[0] <= 'h'; ++letter[0])
    {
        Type(letter);
    }
    display.SetDesignRect({{0, 0}, {MeasureLineWidth(u"defgh_...", display.mSize) + 1, 40}});
    Step();
    EXPECT_EQ(ReadText(box), "defgh_");
    PressAll({kKeyHome});
    EXPECT_EQ(ReadText(box).substr(0, 4), "_abc");
}

TEST_F(GUILists, TextBoxWithoutLengthScrollsItsText)
{
    Get<TextBox>("Name").ResizeTextBuffer(0);
    TextElement &text = Get<TextElement>("Name label");
    text.mSize = 1;
    text.SetTextElementText(u"1\n2\n3\n4");
    Get<TextBox>("Name").mNeighbours[GUIWidget::Down] = 0;
    OpenAt("Name");
    Press(kKeyReturn);
    EXPECT_EQ(GetEditedWidget(), 0u);
    for (const auto &[key, offset] : {std::pair{kKeyDown, -40.0f}, {kKeyUp, 0.0f}})
    {
        FeedKey(key, true);
        Step(20);
        FeedKey(key, false);
        EXPECT_EQ(text.mOffset.y, offset);
    }
}

/// Also on pages with absurd numbers, as long as they can be read at all.
TEST_F(GUILists, AnyInputOnAnyContent)
{
    constexpr u32 kKeys[] = {kKeyReturn, kKeyUp, kKeyDown, kKeyLeft, kKeyRight, kKeyEscape};
    std::minstd_rand random;
    const Bytes whole = sFile;
    u32 openFrames = 0;
    for (u32 round = 0; round < 150; ++round)
    {
        sFile = whole;
        for (u32 i = 0; round % 2 && i < 6; ++i)
        {
            sFile[64 + random() % (sFile.size() - 64)] = static_cast<u8>(random());
        }
        MemoryStream stream(sFile.data(), static_cast<u32>(sFile.size()));
        ReadChunks(stream, "every.gui");
        for (u32 frame = 0; frame < 100; ++frame)
        {
            OpenMenuPage(HashName("Every"));
            FeedKey(kKeys[random() % 6], random() % 2);
            FeedMouseButton(0, random() % 4 == 0);
            if (random() % 6 == 0)
            {
                PlacePointer(static_cast<f32>(random() % 1280), static_cast<f32>(random() % 600));
                FeedMouseWheel(static_cast<i32>(random() % 3) - 1);
                gSample.mItemCount = static_cast<i32>(random() % 15);
            }
            Step();
            openFrames += GetFocusedPage() != nullptr;
        }
    }
    EXPECT_GT(openFrames, 5000u);
    EXPECT_FALSE(gSample.mPicked.empty());
}
}
