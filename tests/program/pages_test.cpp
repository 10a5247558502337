// The game's own pages against the program: what they name exists, and what they show fits.

#include "core/startup/user_files.h"
#include "data/pages/page_builder.h"
#include "frontend/screens/pause_menu.h"
#include "gui/elements/image_element.h"
#include "gui/widgets/button.h"
#include "gui/widgets/value_widget.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/text/text_tables.h"
#include "resources/textures/texture_views.h"
#include "gui/core/message_box.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"

namespace Kovra
{
/// Beside those of the front end.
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

static void CheckNames(GUIObject &object)
{
    SCOPED_TRACE(object.GetName());
    EXPECT_EQ(FindGUIObject(object.GetId()), &object) << "another has its id";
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
        for (const GUIInputBinding &binding : static_cast<Button &>(object).mInputBindings.mEntries)
        {
            EXPECT_TRUE(binding.mTarget == 0 || FindGUIObject(binding.mTarget));
            std::for_each(binding.mCommands.begin(), binding.mCommands.end(), CheckCommand);
        }
    }
}

TEST(Pages, NameOnlyWhatExists)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.ReachFrontEnd());
    LoadAllPages();
    EXPECT_GE(GetMenuPages().mCount, 10u);
    for (MenuPage *page : GetMenuPages())
    {
        VisitObjects(*page, CheckNames);
    }
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(Pages, LeadFromThePauseToAnotherPageAndBack)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    PageBuilder pause(Names::kPausePage);
    AddMenu(pause.GetBody(), {{"Pause.Resume"}, {.mKey = "Pause.Restart", .mPage = "Other"}});
    PageBuilder other("Other");
    other.AllowGoingBack();
    ChunkFileWriter file;
    for (PageBuilder *page : {&pause, &other})
    {
        page->ShowBackdrop();
        WritePageChunk(file, page->GetPage());
    }
    char path[kLongestPath];
    const Span<const u8> bytes = file.Finish();
    ASSERT_TRUE(BuildSettingsPath("pages.gui", path, sizeof(path)) && WriteWholeFile(path, bytes.mData, bytes.mCount) &&
                LoadChunkFile(path));

    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Restart"));
    for (const char *page : {"Other", Names::kPausePage})
    {
        for (u32 frame = 0; frame < 12; ++frame)
        {
            player.Frame(0.05f);
            ASSERT_EQ(FindMenuPage(HashName(kBackdropPage))->GetState(), kPageOpen) << "it flickers";
        }
        EXPECT_EQ(GetCurrentMenuPageName(), HashName(page));
        EXPECT_TRUE(IsGamePaused());
        player.GoBack();
    }
    EXPECT_EQ(Player::GetFocus(), "Pause.Restart");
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
}
