// Checks the game's pages against the program: everything that they refer to exists, and their contents fit.

#include "audio/sounds/sound_events.h"
#include "core/startup/user_files.h"
#include "data/pages/page_builder.h"
#include "frontend/screens/confirm_box.h"
#include "frontend/screens/pause_menu.h"
#include "game/characters/game_statistics.h"
#include "gui/core/message_box.h"
#include "gui/elements/image_element.h"
#include "gui/widgets/button.h"
#include "gui/widgets/slider.h"
#include "gui/widgets/value_widget.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/text/text_tables.h"
#include "resources/textures/texture_views.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <set>
#include <string_view>

namespace Kovra
{
/// Loads them in addition to those of the front end.
static void LoadAllPages()
{
    for (const char *file :
         {Names::kStartupPagesFile, Names::kLoadingPagesFile, Names::kLevelLoadingPagesFile, Names::kLevelPagesFile})
    {
        EXPECT_TRUE(LoadChunkFile(file)) << file;
    }
}

static void CheckCommand(const GUICommandBinding &command)
{
    EXPECT_TRUE(command.mKey == 0 || FindConsoleCommandByHash(command.mKey)) << command.mName.GetText();
}

/// A misspelt command would leave its text empty without any error.
static void CheckRowCommands(const ListBox &list)
{
    for (const RowCommands *commands : {&list.mContentCommands, &list.mVisibilityCommands})
    {
        for (const RowCommands::Entry &entry : commands->mEntries)
        {
            CheckCommand(entry.mCommand);
            bool isThere = entry.mChildId == 0;
            for (u32 i = 0; i < ListBox::kMostTemplates && !isThere; ++i)
            {
                isThere = list.GetTemplate(i).FindChildById(entry.mChildId) != nullptr;
            }
            EXPECT_TRUE(isThere) << "no such column";
        }
    }
    CheckCommand(list.mTemplateCommand);
    CheckCommand(list.mSelectedTemplateCommand);
    CheckCommand(list.mRefreshCommand);
    for (const GUIVariableRef *variable : {&list.mSelectionSource, &list.mSelectionTarget, &list.mScrollSource})
    {
        EXPECT_TRUE(!variable->IsBound() || variable->ResolveVariable());
    }
}

static void CheckInputs(const GUIInputBindingTable &inputs)
{
    for (const GUIInputBinding &binding : inputs.mEntries)
    {
        EXPECT_TRUE(binding.mTarget == 0 || FindGUIObject(binding.mTarget));
        std::for_each(binding.mCommands.begin(), binding.mCommands.end(), CheckCommand);
    }
}

static void CheckNames(GUIObject &object)
{
    SCOPED_TRACE(object.GetName());
    for (const GUICondition &condition : object.mVisibilityConditions.mConditions)
    {
        EXPECT_TRUE(!condition.mVariable.IsBound() || condition.mVariable.ResolveVariable());
        CheckCommand(condition.mCommand);
    }
    for (const GUIAnimationRef &ref : object.mAnimationRefs)
    {
        EXPECT_TRUE(ref.mAnimation) << ref.mName.GetText();
    }
    if (object.mCommands)
    {
        CheckCommand(object.mCommands->mPopulate);
        CheckCommand(object.mCommands->mVisibility);
    }
    if (const MenuPage *page = AsPage(&object))
    {
        for (const auto *command :
             {&page->mInitCommand, &page->mUpdateCommand, &page->mDeinitCommand, &page->mBackCommand})
        {
            CheckCommand(*command);
        }
    }
    if (const ImageElement *image = AsImage(&object))
    {
        EXPECT_TRUE(image->mTexture == kNoTexture || GetTexture(image->mTexture)) << GetTextureName(image->mTexture);
    }
    if (object.GetGUIObjectType() == GUIType::Button)
    {
        CheckInputs(static_cast<Button &>(object).mInputBindings);
    }
    if (object.GetGUIObjectType() == GUIType::Slider)
    {
        const NameHash sound = static_cast<Slider &>(object).mSound;
        EXPECT_TRUE(sound == 0 || FindSoundEvent(sound));
    }
    if (const ListBox *list = AsListBox(&object))
    {
        CheckInputs(list->mInputBindings);
        CheckRowCommands(*list);
        VisitObjects(list->GetTemplate(0), CheckNames);
    }
}

/// Checks that everything can be reached from the first focus. Hints have their own keys, and lists handle their own
/// rows.
static void CheckWays(MenuPage &page)
{
    std::set<u32> reached(page.mPreferredFocus.begin(), page.mPreferredFocus.end());
    std::vector<u32> open(reached.begin(), reached.end());
    while (!open.empty())
    {
        const GUIWidget *widget = FindGUIWidget(open.back());
        open.pop_back();
        for (const u32 neighbour : widget ? Span<const u32>(widget->mNeighbours) : Span<const u32>())
        {
            if (neighbour != 0 && reached.insert(neighbour).second)
            {
                open.push_back(neighbour);
            }
        }
    }
    // One is alone when it is visible, the other has its own key.
    constexpr std::string_view kOthers[] = {"MessageBox.StopWaiting", "Loadout.Weapons"};
    VisitObjects(page,
                 [&](GUIObject &object)
                 {
                     const char *name = std::strrchr(object.GetName(), '.');
                     const bool isNamed =
                         name && !std::isdigit(name[1]) && std::ranges::count(kOthers, object.GetName()) == 0;
                     const GUIType type = object.GetGUIObjectType();
                     const ListBox *list = AsListBox(&object);
                     const bool isChoice = type == GUIType::Button || type == GUIType::Slider ||
                                           type == GUIType::Numeric ||
                                           (list && !list->mInputBindings.mEntries.IsEmpty());
                     EXPECT_TRUE(!isNamed || !isChoice || reached.contains(object.GetId()))
                         << object.GetName() << " is only for the mouse";
                 });
}

TEST(Pages, NameOnlyWhatExists)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.ReachFrontEnd());
    LoadAllPages();
    EXPECT_GE(GetMenuPages().mCount, 10u);
    for (MenuPage *page : GetMenuPages())
    {
        CheckWays(*page);
        VisitObjects(*page,
                     [](GUIObject &object)
                     {
                         EXPECT_EQ(FindGUIObject(object.GetId()), &object) << object.GetName() << " shares its id";
                         CheckNames(object);
                     });
    }
    EXPECT_EQ(game.TakeOutput(), "");
}

/// Loads the pages as if they came with the game's data.
static bool LoadOwnPages(std::initializer_list<PageBuilder *> pages)
{
    ChunkFileWriter file;
    for (PageBuilder *page : pages)
    {
        page->ShowBackdrop();
        WritePageChunk(file, page->GetPage());
    }
    char path[kLongestPath];
    const Span<const u8> bytes = file.Finish();
    return BuildSettingsPath("pages.gui", path, sizeof(path)) && WriteWholeFile(path, bytes.mData, bytes.mCount) &&
           LoadChunkFile(path);
}

TEST(Pages, LeadFromThePauseToAnotherPageAndBack)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    PageBuilder pause(Names::kPausePage);
    AddMenu(pause.GetBody(), {{"Pause.Resume"}, {.mKey = "Pause.Restart", .mPage = "Other"}});
    PageBuilder other("Other");
    other.AllowGoingBack();
    ASSERT_TRUE(LoadOwnPages({&pause, &other}));

    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Restart"));
    for (const char *page : {"Other", Names::kPausePage})
    {
        for (u32 frame = 0; frame < 12; ++frame)
        {
            player.Frame(0.05f);
            ASSERT_EQ(FindMenuPage(HashName(Names::kBackdropPage))->GetState(), kPageOpen) << "it flickers";
        }
        EXPECT_EQ(GetCurrentMenuPageName(), HashName(page));
        EXPECT_TRUE(IsGamePaused());
        player.GoBack();
    }
    EXPECT_EQ(Player::GetFocus(), "Pause.Restart");

    ShowConfirmBox("No.Such.Question", nullptr);
    player.TakeOutput();
    EXPECT_TRUE(player.Run("GUIMenu.Messagebox.PopulateDialog 0"));
    EXPECT_EQ(player.TakeOutput(), "Confirm?\n");
}

static i32 sChosenRow;
static u32 sRefreshCount;

static void RegisterRowCommands()
{
    sChosenRow = -1;
    sRefreshCount = 0;
    RegisterUnsignedCommand(u"Test.RowName",
                            [](i32 row, bool)
                            { return (row < 40 && ConsolePrintLine(u"A game with a rather long name")); });
    RegisterUnsignedCommand(u"Test.RowNumber",
                            [](i32 row, bool)
                            {
                                char16_t text[8];
                                FormatWideString(text, std::size(text), u"%d", row);
                                return (row < 40 && ConsolePrintLine(text));
                            });
    RegisterUnsignedCommand(u"Test.IsRowEven",
                            [](i32 row, bool) { return (row < 40 && ConsolePrintLine(row % 2 ? u"0" : u"1")); });
    RegisterIntCommand(u"Test.Choose", [](i32 row, bool) { return (sChosenRow = row) >= 0; });
    RegisterCommand(u"Test.Refresh", [] { return ++sRefreshCount > 0; });
}

TEST(Pages, ScrollThroughListsWithEveryDevice)
{
    for (const Device device : {Device::Keyboard, Device::Mouse, Device::Pad})
    {
        SCOPED_TRACE(static_cast<int>(device));
        Player player(kWithPictures, device);
        ASSERT_TRUE(player.ReachFrontEnd());
        RegisterRowCommands();
        PageBuilder page("Rows");
        AddHeading(page.GetBody(), "Main.Career", 150);
        ListBox &list = AddList(page.GetBody(),
                                {.mName = "List", .mPlace = MakePlace(96, 210, 800, 374), .mChoose = "Test.Choose"},
                                {{.mCommand = "Test.IsRowEven", .mWidth = 40, .mSign = Look::kDiamondTexture},
                                 {.mCommand = "Test.RowName", .mWidth = 220, .mHeading = "Main.Play"},
                                 {.mCommand = "Test.RowNumber", .mHeading = "Stat.1082", .mTextFlags = kTextRight}});
        PreferFocus(list);
        page.AddHints(true, {{"Hint.Select", kInputX, "Test.Refresh"}});
        ASSERT_TRUE(LoadOwnPages({&page}));
        CloseMenuPage(HashName(Names::kTitlePage));
        OpenMenuPage(HashName("Rows"));
        ASSERT_TRUE(player.See("Rows"));
        const ListBox &shown = *AsListBox(FindGUIWidget(HashName("Rows.List")));
        player.Wait(0.3f);
        EXPECT_EQ(shown.GetFilledCount(), 40u);
        EXPECT_EQ(Player::GetFocus(), "Rows.List");

        for (u32 step = 0; step < 14; ++step)
        {
            device == Device::Pad ? player.PressPad(kPadDown) : player.PressKey(kKeyDown);
        }
        player.Wait(0.5f);
        EXPECT_EQ(shown.GetSelection(), 14);
        EXPECT_EQ(shown.GetScroll(), 4) << "eleven rows are in sight";
        player.TakePicture("list");
        const auto click = [&player](const Rect &place)
        {
            const Vector2 middle = (place.mMin + place.mMax) * 0.5f;
            player.PointAt(middle.x, middle.y);
            player.Click();
        };
        i32 chosen = 14;
        if (device == Device::Mouse)
        {
            chosen = 9;
            click(shown.GetItem(chosen)->GetRect());
        }
        else
        {
            device == Device::Pad ? player.PressPad(kPadA) : player.PressKey(kKeyReturn);
        }
        EXPECT_EQ(sChosenRow, chosen);
        if (device == Device::Mouse)
        {
            Button *hint = nullptr;
            VisitObjects(*shown.GetRootPage(),
                         [&hint](GUIObject &object)
                         {
                             const bool isSeen =
                                 object.GetGUIObjectType() == GUIType::Button && GetRectWidth(object.GetRect()) > 0;
                             hint = isSeen ? static_cast<Button *>(&object) : hint;
                         });
            ASSERT_TRUE(hint);
            click(hint->GetRect());
            player.PressKey(kKeyUp);
            EXPECT_EQ(Player::GetFocus(), "Rows.List") << "keys lead back from a hint";
        }
        else
        {
            device == Device::Pad ? player.PressPad(kPadX) : player.PressKey(kKeyF1);
        }
        EXPECT_EQ(sRefreshCount, 1u);
        EXPECT_EQ(player.TakeOutput(), "");
    }
}

static void CheckAllTexts(GameDriver &game)
{
    for (const char *question : {"Core.OnQuitPressed",
                                 "Core.OnRestartPressed",
                                 "Dravik2.Checkpoint.OnCheckpointRestartPressed",
                                 "Core.OnQuitApplicationPressed"})
    {
        ASSERT_TRUE(game.Run(question));
        EXPECT_TRUE(HasText(GetFirstMessageBox()->mTextCategory, GetFirstMessageBox()->mTextKey)) << question;
        CheckTexts(*FindMenuPage(HashName(Names::kMessageBoxPage)));
    }
    for (MenuPage *page : GetMenuPages())
    {
        CheckTexts(*page);
    }
    CloseAllMessageBoxes();
}

TEST(Pages, FitEveryScreenInEveryLanguage)
{
    const std::pair<std::string, std::u16string> languages[] = {
        {"", u"Yes"}, {"french", u"Oui"}, {"italian", u"Sì"}, {"german", u"Ja"}, {"spanish", u"Sí"}};
    for (const auto &[language, yes] : languages)
    {
        GameDriver game({.mWidth = 320,
                         .mHeight = 180,
                         .mArguments = language.empty() ? "" : "-language=" + language,
                         .mDrawsWorld = false});
        ASSERT_TRUE(game.ReachFrontEnd());
        const char16_t *answer = FindText(HashName(Names::kMenuTexts), HashName("Answer.Yes"));
        EXPECT_TRUE(answer && answer == yes) << language;
        AddToStatistic(Statistic::Deaths, 3); // the death page shows its longest text
        LoadAllPages();
        for (const bool usesPad : {false, true})
        {
            usesPad ? game.PressPad(kPadY) : game.PressKey('Y');
            for (const i32 width : {960, 1280, 1680})
            {
                SCOPED_TRACE(language + (usesPad ? " with a pad at " : " at ") + std::to_string(width));
                ASSERT_TRUE(ResizeRenderTarget(width, 720));
                CheckAllTexts(game);
            }
        }
        EXPECT_EQ(game.TakeOutput(), "");
    }
}

/// SHAPE=1260x540 and LANGUAGE=german: pictures for other screens and languages. PAGE=Career takes only one page.
TEST(Pages, DISABLED_Look)
{
    const auto getOption = [](const char *name)
    {
        const char *value = std::getenv(name);
        return std::string(value ? value : "");
    };
    const std::string language = getOption("LANGUAGE"), only = getOption("PAGE");
    i32 width = 960, height = 720;
    std::sscanf(getOption("SHAPE").c_str(), "%dx%d", &width, &height);
    Player player({.mWidth = width,
                   .mHeight = height,
                   .mArguments = language.empty() ? "" : "-language=" + language,
                   .mDrawsWorld = false});
    ASSERT_TRUE(player.Choose("TitlePage.Start") && player.See(Names::kMainMenuPage));
    LoadAllPages();
    std::vector<std::string> names;
    for (const MenuPage *page : GetMenuPages())
    {
        names.push_back(page->GetName());
    }
    for (const std::string &name : names)
    {
        if (only.empty() || name == only)
        {
            CloseAllMenuPages(true);
            OpenMenuPage(HashName(name.c_str()));
            player.Wait(1);
            player.TakePicture("page_" + name);
        }
    }
}
}
