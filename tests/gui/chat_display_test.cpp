#include "gui/draw2d/chat_display.h"
#include "gui/draw2d/kill_feed.h"
#include "play/program_state.h"
#include "resources/textures/tiles.h"
#include "tests/gui/every_widget.h"
#include "tests/gui/quad_fixture.h"

namespace Kovra
{
class ChatDisplay : public QuadFixture
{
protected:
    void SetUp() override
    {
        QuadFixture::SetUp();
        InitChatDisplay();
        gFrameTimer.mGameClock = 100;
    }

    /// Returns "-" if the command fails.
    static std::u16string Ask(const std::string &name, u32 index)
    {
        GUICommandBinding command;
        SetBindingName(command, name.c_str());
        CommandAnswer answer;
        EXPECT_TRUE(RunForAnswer(command, std::to_string(index).c_str(), answer)) << name;
        return answer.mSucceeded ? answer.mText : u"-";
    }

    static std::u16string AskKill(const char *name, u32 index)
    {
        return Ask(std::string("Dravik2.Chat.KilledMessage") + name, index);
    }
    static std::u16string GetLine(u32 index) { return Ask("Multiplayer.GetSpamMessageByIndex", index); }

    static void Wait(f32 seconds)
    {
        gFrameTimer.mGameClock += seconds;
        ExpireChatLines();
    }
};

TEST_F(ChatDisplay, KillMessagesAnswerForTheirRow)
{
    gFeedViewer = {.mPlayer = 7, .mTeam = 1, .mIsTeamGame = true};
    AddKillMessage({u"Ann", 1, 7}, {u"Bob", 0, 8}, 1, KillWeaponKind::Rifle, 12.34f);
    AddKillMessage({u"Bob", 0, 8}, {u"Cy", 1, 9}, 1, KillWeaponKind::Item, 3);
    AddDeathMessage({u"Cy", 1, 9}, 2);
    const std::pair<const char *, const char16_t *> kAnswers[] = {
        {"KillerName", u"Cy|Bob|Ann|-|"},
        {"VictimName", u"|Cy|Bob|-|"},
        {"LocalKillerNameVisibility", u"1|0|1|-|"},
        {"RemoteKillerNameVisibility", u"0|1|0|-|"},
        {"LocalVictimNameVisibility", u"0|1|0|-|"},
        {"RemoteVictimNameVisibility", u"0|0|1|-|"},
        {"Distance", u"0.0m|3.0m|12.3m|-|"},
        {"DistanceVisibility", u"0|0|1|-|"},
        {"WeaponIsRifle", u"0|0|1|-|"},
        {"WeaponIsPistol", u"0|0|0|-|"},
        {"WeaponIsItem", u"1|1|0|-|"},
        {"IsLocalPlayer", u"0|0|1|-|"},
    };
    for (const auto &[name, expected] : kAnswers)
    {
        std::u16string answers;
        for (u32 index = 0; index < 4; ++index)
        {
            answers += AskKill(name, index) + u"|";
        }
        EXPECT_EQ(answers, expected) << name;
    }
    gFeedViewer.mIsTeamGame = false;
    EXPECT_EQ(AskKill("LocalKillerNameVisibility", 2), u"0");

    AddTextureTile(1, {.mTexture = 5, .mFirstU = 0.25f, .mSecondU = 0.5f, .mSecondV = 1});
    ImageElement image;
    const PopulateTargetScope scope(&image);
    AskKill("WeaponIcon", 2);
    ExpectRect(image.mTextureRect, {{0.5f, 0}, {0.25f, 1}});
    ReleaseTilesInGroupRange(0, ~0u);
}

TEST_F(ChatDisplay, OldMessagesGo)
{
    for (char16_t name[] = u"a"; name[0] <= u'm'; ++name[0])
    {
        AddDeathMessage({name}, 0);
        AddMessageLine(name);
        Wait(0.5f);
    }
    EXPECT_EQ(AskKill("KillerName", 0) + AskKill("KillerName", 7) + AskKill("KillerName", 8), u"mf-");
    EXPECT_EQ(GetLine(0) + GetLine(11) + GetLine(12), u"mb-");
    AddSystemLine(u"joined");
    Wait(7.25f);
    EXPECT_EQ(AskKill("KillerName", 0) + AskKill("KillerName", 1), u"m-");
    Wait(2); // the box is still shown
    EXPECT_EQ(GetLine(0), u"\xE883joined\xE887");
    Wait(1);
    EXPECT_EQ(GetLine(0), u"m");
    AddSystemLine(u"wants to restart");
    HideSystemLines(); // all have agreed
    EXPECT_EQ(GetLine(0), u"m");
    AddSystemLine(u"joined the lobby");
    gFrameTimer.mGameClock = 1; // a game begins
    ShowChatBox(false);
    Wait(0);
    EXPECT_EQ(GetLine(0), u"m");
}

TEST_F(ChatDisplay, LinesAreFilteredAndCannotBeFaked)
{
    gFeedViewer = {.mTeam = 0, .mIsTeamGame = true};
    OnChatMessage({u"Ann", u"go", ChatAudience::FirstTeam});
    OnChatMessage({u"Bob", u"not for us", ChatAudience::LastTeam});
    OnChatMessage({u"Bob", u"nor this"});
    EXPECT_EQ(GetLine(0) + GetLine(1),
              u"\xE881"
              u"Ann (Team):\xE885 go-");
    SetFeedViewer({.mTeam = 1, .mIsTeamGame = true});
    EXPECT_EQ(GetLine(0),
              u"\xE882"
              u"Ann (Team):\xE886 go")
        << "he changes sides, and her name stays red";
    SetFeedViewer({.mTeam = 0, .mIsTeamGame = true});
    const ApplicationState before = GetApplicationState();
    SetApplicationState(ApplicationState::FrontEnd);
    OnChatMessage({u"Bob", u"not for us", ChatAudience::LastTeam});
    OnChatMessage({u"Bob", u"who begins?"});
    EXPECT_EQ(GetLine(0) + GetLine(1),
              u"\xE880"
              u"Bob:\xE884 who begins?-")
        << "before the match rivals talk";
    SetApplicationState(before);
    gFeedViewer.mIsTeamGame = false;
    OnChatMessage({u"SERVER", u"\xE883%s\nbye\xE000"});
    EXPECT_EQ(GetLine(0), u"\xE882SERVER:\xE886 %s bye");
    OnChatMessage({u"0123456789012345678901234567890123456789", std::u16string(10000, u'x').c_str()});
    EXPECT_EQ(GetLine(0).substr(1, 21), u"01234567890123456...:");
    EXPECT_EQ(GetLine(0).size(), kMostChatLine);
    OnChatMessage({.mText = std::u16string(300, u'x').c_str(), .mIsFromServer = true});
    EXPECT_EQ(GetLine(0).back(), u'\xE887');
}

TEST_F(ChatDisplay, TemplateHasRoomForTheLine)
{
    MenuPage &page = AddPage("Lobby");
    Add<TextElement>(Add<ListBox>(page, "Chat", {{}, {100, 100}}).GetTemplate(0), "Text_1", {{}, {100, 20}});
    EXPECT_EQ(ChooseChatTemplate(page, u"one line"), 0u);
    EXPECT_EQ(ChooseChatTemplate(page, u"these are two lines"), 1u);
    EXPECT_EQ(ChooseChatTemplate(page, u"and these are more than two"), 2u);

    SetChatTemplates(0, page.GetId());
    const ApplicationState before = GetApplicationState();
    SetApplicationState(ApplicationState::InLevel);
    AddMessageLine(u"this is so long that there is no room for it all");
    EXPECT_EQ(Ask("Frontend.Lobby.Chat.EntryTemplate", 0), u"2");
    EXPECT_EQ(GetLine(0).substr(GetLine(0).size() - 3), u"...") << "else it would cover the next one";
    SetApplicationState(before);
    SetChatTemplates(0, 0);
}
}
