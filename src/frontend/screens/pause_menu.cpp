#include "frontend/screens/pause_menu.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "core/window/main_window.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "frontend/frontend.h"
#include "frontend/hud/team_mates.h"
#include "frontend/online/server_settings.h"
#include "frontend/screens/level_pages.h"
#include "frontend/screens/player_options.h"
#include "game/characters/player_info.h"
#include "game/moves/player/player_object.h"
#include "gui/core/message_box.h"
#include "gui/core/message_box_page.h"
#include "gui/core/page_registry.h"
#include "gui/draw2d/gui_overlay.h"
#include "gui/elements/fmv_element.h"
#include "gui/elements/row_content.h"
#include "gui/gui.h"
#include "net/lobby/lobby.h"
#include "play/disconnect_reason.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "play/program_state.h"
#include "play/screen_fade.h"
#include "play/selected_level.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"
#include "resources/levels/level_catalogue.h"
#include "resources/text/languages.h"
#include "resources/text/text_tables.h"
#include "resources/textures/texture_names.h"

#include <iterator>
#include <utility>

namespace Kovra
{
static constexpr f32 kLeastTimeScale = 0.000001f;
static constexpr u32 kPauseAction = 0;

/// A film's blueprint: its file name without folder and extension.
static constexpr NameHash kFilmCategory = HashName("Film"), kFilmFile = HashName("File");

static bool sIsRequested; // by this player, alone or in a match. Matches go on behind the menu
static bool sIsPaused;
static f32 sGameSpeed = 1;     // as set by the level
static bool sIsCutOff;         // IsPlayerCutOff in the previous frame
static u32 sPage = kPagePause; // or kPageMovie
static bool sHasOtherResumed;
// Console variable: whether players may join the running game, and its value in the previous frame.
static bool sAllowsJoining, sAllowedJoining;
static ActionMap sKeys;

void SetTimeScale(f32 scale)
{
    gFrameTimer.mTimeScale = scale > 0 && scale < kLeastTimeScale ? 0 : scale;
}

void ApplyGameSpeed()
{
    SetTimeScale(sIsPaused ? 0 : sGameSpeed);
}

void SetGameSpeed(f32 speed)
{
    sGameSpeed = speed;
    if (!IsBulletCamActive()) // it sets its own speed until it ends
    {
        ApplyGameSpeed();
    }
}

bool IsGamePaused()
{
    return sIsPaused;
}

void SetLocalPauseRequest(bool isOn)
{
    sIsRequested = isOn && !IsCoopMultiplayerGame();
    if (IsAdversarialGame())
    {
        return;
    }
    if (EntityMessage *message = CreateEntityMessage(isOn ? MessageId::PauseRequestOn : MessageId::PauseRequestOff))
    {
        message->mAddress = message->mSecondId = GetLocalPlayerEntityId();
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

static bool IsAnyPlayerFlagged(PlayerInfoState::Flag flag, EntityId except = kNoEntity)
{
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        if (player->GetId() != except && player->mState.mFlags & flag)
        {
            return true;
        }
    }
    return false;
}

/// Returns true if the host has left a level that is already won. Nobody could end his last pause.
static bool IsHostGone()
{
    return !IsHost() && CallHook(gFlowHooks.mGetSessionEnd) != DisconnectReason::None;
}

static bool IsPauseRequested()
{
    return IsCoopMultiplayerGame() ? IsAnyPlayerFlagged(PlayerInfoState::WantsPause) && !IsHostGone() : sIsRequested;
}

bool IsPauseMenuShown(bool failsIfClosing, bool needsActive)
{
    return IsMenuPageShown(GetLevelPage(sPage), failsIfClosing, needsActive);
}

/// Returns whether the level stays visible, dimmed, behind the pause menu and options. Results wait for the fade.
static bool IsLevelSeen()
{
    return AreMenusBeforeWorld() && GetApplicationState() == ApplicationState::InLevel &&
           GetLevelState() == LevelState::Play && (!IsLevelComplete() || IsInCutscene());
}

/// Returns false while the page fades in or out, because the world shows through.
static bool DoesPauseMenuHideWorld()
{
    return !IsLevelSeen() && IsPauseMenuShown(true, true) && FindMenuPage(GetLevelPage(sPage))->GetState() == kPageOpen;
}

/// Hides the HUD behind the menus, whose backdrop doesn't fill every window.
static bool DoMenusHideHUD()
{
    const MenuPage *backdrop = FindMenuPage(HashName(Names::kBackdropPage));
    return backdrop && backdrop->GetState() == kPageOpen;
}

/// Prints whether menus cover the level.
static bool PrintIsLevelHidden()
{
    return ConsolePrint(u"%d", GetApplicationState() == ApplicationState::InLevel && !IsLevelSeen());
}

static bool ShowLevelPicture()
{
    const LevelEntry *level = FindMap(GetCurrentLevelName(), gGameSettings.mMode);
    const char *path = level ? GetLevelImagePath(*level, false) : nullptr;
    constexpr Vector4 kWhite = {1, 1, 1, 1};
    return path && ApplyImageSourceToTarget({.mTexture = AcquireTextureIndex(path),
                                             .mHasTextureRect = false,
                                             .mColour = kWhite,
                                             .mHasColour = true});
}

bool IsPauseKeyPressed()
{
    return GetActionValue(sKeys, kPauseAction) != 0;
}

void RequestPauseMenu()
{
    // Without the pause page nothing could end the pause. After the player's death there is nothing to continue.
    if (GetLevelState() == LevelState::Play && !gIsPrologue && FindMenuPage(GetLevelPage(kPagePause)) &&
        !IsMenuPageListedOpen(HashName(Names::kGameOverPage)))
    {
        SetLocalPauseRequest(true);
    }
}

static void PauseWhileAway()
{
    if (!IsMultiplayerGame() && !gGameSettings.mIsBenchmark)
    {
        RequestPauseMenu();
    }
}

/// Returns whether the player can't control the game: another program has the keyboard, or his pad is gone.
static bool IsPlayerCutOff()
{
    return GetLevelState() == LevelState::Play && (!IsMainWindowActive() || IsPadLost());
}

static bool DoesAnyPagePauseGame()
{
    for (const OpenPageRecord &record : GetOpenPageRecords())
    {
        if (record.mOpen && record.mPage->mPageFlags & kPauseGame)
        {
            return true;
        }
    }
    return false;
}

static FMVElement *FindFilmElement()
{
    GUIObject *object = FindGUIObject(HashName("Movie.Film"));
    return object && object->GetGUIObjectType() == GUIType::FMV ? static_cast<FMVElement *>(object) : nullptr;
}

/// Opens the page of a film for all players if one of them has started it.
static void ChoosePage()
{
    if (IsPauseMenuShown())
    {
        return;
    }
    sPage = kPagePause;
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const PlayerInfoState &state = player->mState;
        FMVElement *element = state.mFlags & PlayerInfoState::WantsFilm ? FindFilmElement() : nullptr;
        const char *file = element ? GetBlueprintString(FindBlueprint(kFilmCategory, state.mFilm), kFilmFile, "") : "";
        if (*file)
        {
            element->mMovieName.AssignText(file);
            element->mAudioTrack = GetLanguageIndex();
            element->RebindMovie();
            sPage = kPageMovie;
            return;
        }
    }
}

void UpdatePause()
{
    if (IsPauseKeyPressed())
    {
        RequestPauseMenu();
    }
    const bool wasCutOff = std::exchange(sIsCutOff, IsPlayerCutOff());
    if (sIsCutOff && !wasCutOff)
    {
        PauseWhileAway();
    }
    const bool mayOpen = GetLevelState() == LevelState::Play && ScreenFadeAllowsMenus() && !GetFocusedPage();
    const bool isRequested = IsPauseRequested();
    if (isRequested && mayOpen && !IsPauseMenuShown(true))
    {
        ChoosePage();
        OpenMenuPage(GetLevelPage(sPage), true, true);
    }
    const bool isPaused = (isRequested && !IsAdversarialGame()) || (DoesAnyPagePauseGame() && !IsPauseMenuShown());
    if (isPaused != sIsPaused)
    {
        sIsPaused = isPaused;
        ApplyGameSpeed();
    }
}

void ResetPauseForLevel()
{
    sIsRequested = false;
    sIsPaused = false;
    sPage = kPagePause;
    sGameSpeed = 1;
    ApplyGameSpeed();
}

/// Returns whether the film's page is open and the film has ended.
static bool HasFilmEnded()
{
    const FMVElement *film = sPage == kPageMovie ? FindFilmElement() : nullptr;
    return film && !film->IsPlaying() && FindMenuPage(GetLevelPage(sPage))->GetState() == kPageOpen;
}

/// Sends a change of the variable to the lobby. Otherwise the variable follows the lobby.
static void ApplyAllowsJoining()
{
    if (sAllowsJoining != sAllowedJoining && GetLobby().IsLobbyActive())
    {
        GetLobby().SetAllowJoinInProgress(sAllowsJoining);
    }
    sAllowsJoining = sAllowedJoining = GetLobby().IsJoinInProgressAllowed();
}

static bool UpdatePausePage()
{
    ApplyAllowsJoining();
    if (HasFilmEnded())
    {
        SetLocalPauseRequest(false);
    }
    const bool isRequested = IsPauseRequested();
    sHasOtherResumed = isRequested && IsMultiplayerGame() &&
                       IsAnyPlayerFlagged(PlayerInfoState::WantsResume, GetLocalPlayerEntityId());
    if (isRequested)
    {
        return true;
    }
    if (GetFirstMessageBox() || IsMenuPageOpen(kMessageBoxPage))
    {
        CloseAllMessageBoxes();
    }
    else if (IsPauseMenuShown(true))
    {
        CloseMenuPage(GetLevelPage(sPage));
    }
    return true;
}

/// In co-op: prints whether this player has chosen to resume, and which players haven't yet.
static bool PrintWaiting()
{
    if (!IsCoopMultiplayerGame() || !IsPauseRequested() || GetPlayerInfoClients().GetCount() < 2)
    {
        return false;
    }
    char16_t names[256] = {}, line[512];
    bool isReady = false;
    for (const PlayerInfoClient *player : GetPlayerInfoClients())
    {
        const bool wantsResume = player->mState.mFlags & PlayerInfoState::WantsResume;
        isReady |= wantsResume && player->GetId() == GetLocalPlayerEntityId();
        if (!wantsResume)
        {
            const u32 length = GetWideTextLength(names);
            FormatWideString(names + length,
                             std::size(names) - length,
                             length > 0 ? u", %s" : u"%s",
                             GetPlayerName(player->GetId()));
        }
    }
    const char16_t *text = FindText(HashName(Names::kMenuTexts), HashName(isReady ? "Pause.Ready" : "Pause.Waiting"));
    return text && names[0] && FormatWideString(line, std::size(line), text, names) && ConsolePrintLine(line);
}

static bool Resume()
{
    SetLocalPauseRequest(false);
    return true;
}

/// Saves options and progress, so that nothing is lost if the program is killed.
static bool LeavePausePage()
{
    SavePlayerOptions();
    return true;
}

void StartPauseMenu()
{
    if (sKeys.mCount == 0)
    {
        InitActionMap(sKeys, 1);
        AddKeySource(sKeys, kPauseAction, kKeyEscape, PressMode::Pressed);
        AddKeySource(*GetOrCreateActionMap(sKeys, kFirstPad), kPauseAction, kPadStart, PressMode::Pressed);
    }
    AddOwnerActionMap(&sKeys, sKeys);
    RegisterBoolVariable(u"FrontEnd.InGame.Pause.OtherPlayerResumed", &sHasOtherResumed);
    sAllowsJoining = sAllowedJoining = GetLobby().IsJoinInProgressAllowed();
    RegisterBoolVariable(u"Frontend.InGame.Pause.ToggleAllowJoin", &sAllowsJoining);
    RegisterCommand(u"Frontend.InGame.Pause.OnUpdate", UpdatePausePage);
    RegisterCommand(u"Frontend.InGame.Pause.OnBackRequest", Resume);
    RegisterCommand(u"Frontend.InGame.Pause.GetWaiting", PrintWaiting);
    RegisterCommand(u"Frontend.InGame.Pause.OnBack", [] { return true; });
    RegisterCommand(u"Frontend.InGame.Pause.OnDeInit", LeavePausePage);
    RegisterCommand(u"Frontend.InGame.Pause.IsInCutscene", [] { return ConsolePrint(u"%d", IsInCutscene()); });
    RegisterCommand(u"Frontend.InGame.Pause.IsLevelSeen", [] { return ConsolePrint(u"%d", IsLevelSeen()); });
    RegisterCommand(u"Frontend.InGame.Pause.IsLevelHidden", PrintIsLevelHidden);
    RegisterCommand(u"Frontend.InGame.Pause.PopulateLevelPicture", ShowLevelPicture);
    // Levels can pause the game, too.
    SetGameRule(MessageId::RequestPause, [](const EntityMessage &) { return RequestPauseMenu(), true; });
    SetGameRule(MessageId::RequestResume, [](const EntityMessage &) { return SetLocalPauseRequest(false), true; });
    gOverlayHooks.mIsPauseMenuShown = DoesPauseMenuHideWorld;
    gOverlayHooks.mIsHUDHidden = DoMenusHideHUD;
    gWindowHooks.mMinimise = PauseWhileAway;
    ResetPauseForLevel();
}

void ShutdownPauseMenu()
{
    gWindowHooks.mMinimise = nullptr;
    gOverlayHooks.mIsPauseMenuShown = gOverlayHooks.mIsHUDHidden = nullptr;
    RemoveOwnerActionMaps(&sKeys);
}
}
