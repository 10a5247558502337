#include "frontend/frontend.h"

#include "core/console/registry.h"
#include "core/input/devices.h"
#include "core/startup/command_line.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "frontend/hud/hud.h"
#include "frontend/hud/hud_effects.h"
#include "frontend/online/invitations.h"
#include "frontend/online/leaderboards_page.h"
#include "frontend/online/lobby_boxes.h"
#include "frontend/online/lobby_pages.h"
#include "frontend/online/map_rotation.h"
#include "frontend/online/mode_questions.h"
#include "frontend/online/network_menus.h"
#include "frontend/online/quick_match.h"
#include "frontend/online/rule_lists.h"
#include "frontend/online/server_browser.h"
#include "frontend/online/server_settings.h"
#include "frontend/screens/achievement_page.h"
#include "frontend/screens/career_statistics.h"
#include "frontend/screens/difficulty.h"
#include "frontend/screens/display_options.h"
#include "frontend/screens/game_options.h"
#include "frontend/screens/key_options.h"
#include "frontend/screens/loading_page.h"
#include "frontend/screens/loadout_page.h"
#include "frontend/screens/menu_camera.h"
#include "frontend/screens/menu_commands.h"
#include "frontend/screens/missions.h"
#include "frontend/screens/pause_menu.h"
#include "frontend/screens/player_options.h"
#include "frontend/screens/profile_options.h"
#include "frontend/screens/result_pages.h"
#include "gui/core/message_box.h"
#include "gui/draw2d/chat_display.h"
#include "gui/gui.h"
#include "net/game/lobby_game.h"
#include "net/lobby/lobby.h"
#include "net/service/join_request.h"
#include "platform/graphics/graphics.h"
#include "play/disconnect_reason.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/program_state.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "saves/profile/cloud_file.h"

namespace Kovra
{
namespace
{
constexpr NameHash kTitlePage = HashName(Names::kTitlePage);
constexpr NameHash kMainMenuPage = HashName(Names::kMainMenuPage);

struct FrontEnd
{
    FeSubState mState = FeStart;
    FeSubState mRequested = FeStart;
    bool mShowsTitle = true;
    bool mIsStartPressed = false;
};

FrontEnd sFrontEnd;
bool sHasGraphicsCard = false;
}

bool AreMenusBeforeWorld()
{
    return !GraphicsDevice::IsSoftware() || HasCommandLineSwitch("-menuscene");
}

void RequestFeSubState(FeSubState state)
{
    sFrontEnd.mRequested = state;
}

FeSubState GetFeSubState()
{
    return sFrontEnd.mState;
}

static void EnterFeTitle()
{
    sFrontEnd.mShowsTitle = false;
    CloseAllMessageBoxes();
    CloseAllMenuPages();
    OpenMenuPage(kTitlePage);
}

namespace
{
/// Says why a multiplayer game has ended. Removed if the lobby was lost, too: LobbyStateBox then gives the reason.
class EndReasonBox final : public MessageBox
{
public:
    explicit EndReasonBox(NameHash text) : MessageBox(Confirm, kUsualPriority, text) {}

    Result Poll() override { return GetLobby().GetError() != DisconnectReason::None ? Result::Remove : Result::Keep; }
};
}

static void ShowNotice(NameHash text)
{
    ShowMessageBox(*new MessageBox(MessageBox::Confirm, MessageBox::kUsualPriority, text), true);
}

/// Says why the last level couldn't be loaded or ended early.
static void ShowLevelFailure()
{
    if (TakeLevelFailure())
    {
        ShowNotice(HashName(Names::kLevelFailure));
    }
    char key[32];
    const DisconnectReason reason = TakeEndReason();
    FormatString(key, sizeof(key), kDisconnectTextKey, u32(reason));
    const bool isToldByLobby = GetLobby().GetError() != DisconnectReason::None;
    if (isToldByLobby || reason != DisconnectReason::None)
    {
        ForceNextCutscene(); // the camera may have been on its way elsewhere when the connection broke
    }
    if (reason != DisconnectReason::Unknown && !isToldByLobby && FindText(HashName(Names::kMenuTexts), HashName(key)))
    {
        ShowMessageBox(*new EndReasonBox(HashName(key)), true);
    }
}

/// Tells the player that something has happened to his files.
static void TellOf(const char *text, bool hasHappened)
{
    constexpr i32 kPriority = 2;
    if (hasHappened)
    {
        ShowMessageBox(*new MessageBox(MessageBox::Confirm, kPriority, HashName(text)), true);
    }
}

static void EnterFeMainMenu()
{
    const NameHash menu = HashName(GetMenuToReturnTo());
    gGameSettings.mIsCampaign = menu == kMainMenuPage;
    ForgetLobbyPage();
    CloseAllMessageBoxes();
    // This order keeps pages open that both share, and shows the menu only once the title has gone.
    if (OpenMenuPage(menu) && IsMenuPageOpen(kTitlePage))
    {
        SetBackLink(*FindMenuPage(menu), *FindMenuPage(kTitlePage), true);
    }
    if (menu != kMainMenuPage)
    {
        SetPageBackTarget(menu, kMainMenuPage);
    }
    CloseMenuPage(kTitlePage);
    ShowLevelFailure();
    TellOf(kDamagedFiles, WasFileSetAside());
}

static void SwitchFeSubState()
{
    const FeSubState state = sFrontEnd.mRequested;
    if (state == sFrontEnd.mState)
    {
        return;
    }
    if (state == FeTitle)
    {
        EnterFeTitle();
    }
    else if (state == FeMainMenu)
    {
        EnterFeMainMenu();
    }
    sFrontEnd.mState = state;
}

void UpdateFrontEnd(bool (*updateWorld)())
{
    SwitchFeSubState();
    switch (sFrontEnd.mState)
    {
    case FeStart:
        RequestFeSubState(FeLoading);
        break;
    case FeLoading:
        if (updateWorld())
        {
            RequestFeSubState(sFrontEnd.mShowsTitle ? FeTitle : FeMainMenu);
        }
        break;
    case FeTitle:
        updateWorld();
        if (sFrontEnd.mIsStartPressed || GetJoinRequest().mIsPending)
        {
            RequestFeSubState(FeMainMenu);
        }
        break;
    case FeMainMenu:
        FollowModeNumber();
        UpdateQuickMatch();
        FollowLobby();
        TellOf(kUnsavedFiles, TakeSavingFailure());
        updateWorld();
        if (UpdateLobbyController())
        {
            RequestApplicationState(ApplicationState::InLevel);
        }
        break;
    }
}

void EnterFrontEnd()
{
    RequestFeSubState(FeStart);
    SetTimeScale(1);
}

void LeaveFrontEnd()
{
    CloseAllMessageBoxes();
    ResetCameraTransitions();
    sFrontEnd.mState = FeStart;
    sFrontEnd.mRequested = FeStart;
}

static bool PressStart()
{
    sFrontEnd.mIsStartPressed = true;
    return true;
}

void StartFrontEnd()
{
    sFrontEnd = {};
    sHasGraphicsCard = !GraphicsDevice::IsSoftware();
    RegisterBoolVariable(u"FrontEnd.HasGraphicsCard", &sHasGraphicsCard)->mReadOnly = true;
    RegisterCommand(u"FrontEnd.Start.OnPressStart", PressStart);
    RegisterMenuCommands();
    RegisterMenuCamera();
    RegisterDisplayOptionCommands();
    RegisterPlayerOptionCommands();
    RegisterGameOptions();
    RegisterProfileCommands();
    RegisterAchievementPage();
    RegisterLeaderboardCommands();
    RegisterNetworkMenuCommands();
    RegisterModeQuestions();
    RegisterServerSettings();
    RegisterRuleLists();
    RegisterServerBrowser();
    RegisterMapRotationCommands();
    RegisterLobbyPages();
    SetChatTemplates(HashName("Lobby.ChatLines"), HashName("HUD.ChatLines")); // MatchNames::kChatLines
    RegisterLobbyBoxes();
    RegisterInvitations();
    RegisterQuickMatch();
    RegisterKeyOptionCommands();
    RegisterMissionCommands();
    RegisterLoadingPage();
    RegisterLoadoutPage();
    RegisterDifficultyCommands();
    RegisterCommand(u"Profile.CMD.Control.IsControllerPluggedIn", PrintIsControllerPluggedIn);
    StartPauseMenu();
    StartHUD();
    StartResultPages();
    RegisterCareerStatistics();
}

void ShutdownFrontEnd()
{
    DeleteLobbyBoxes();
    DeleteInvitationBox();
    DeleteQuickMatchBox();
    ShutdownPauseMenu();
    ShutdownHUDEffects();
    sFrontEnd = {};
}
}
