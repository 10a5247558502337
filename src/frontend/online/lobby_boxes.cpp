#include "frontend/online/lobby_boxes.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "frontend/frontend.h"
#include "frontend/online/page_commands.h"
#include "frontend/screens/confirm_box.h"
#include "gui/core/message_box.h"
#include "net/lobby/lobby.h"
#include "play/disconnect_reason.h"

namespace Kovra
{
static bool IsLeftByPlayer(DisconnectReason reason)
{
    return reason == DisconnectReason::None || reason == DisconnectReason::ClientQuit;
}

/// Returns "" if neither the reason nor the general error has a text.
static const char16_t *GetReasonText(DisconnectReason reason)
{
    char key[32];
    FormatString(key, sizeof key, kDisconnectTextKey, static_cast<u32>(reason));
    const char16_t *text = GetMenuText(key);
    FormatString(key, sizeof key, kDisconnectTextKey, static_cast<u32>(DisconnectReason::Unknown));
    return text[0] != 0 ? text : GetMenuText(key);
}

namespace
{
/// Covers the menus while the player can only wait, and says why he is no longer in the lobby.
class LobbyStateBox final : public MessageBox
{
public:
    LobbyStateBox() : MessageBox(Activity, kPriority, 0) {}

    bool IsWanted() override
    {
        return GetFeSubState() == FeMainMenu && (IsWaiting(GetLobby().GetState()) || HasNews());
    }

    void OnQueued() override { Follow(); }

    Result Poll() override
    {
        const LobbyState state = GetLobby().GetState();
        if (state != mState || HasNews())
        {
            Follow();
        }
        if (state == LobbyState::PreGame)
        {
            return Result::Remove;
        }
        const bool isOver = !IsWaiting(state) && !HasNews();
        return isOver && gFrameTimer.mMilliseconds - mSince > kLastLook ? Result::Remove : Result::Keep;
    }

    Result OnAccept() override
    {
        GetLobby().ClearError();
        return Result::Remove;
    }

    bool PopulateText() override
    {
        const DisconnectReason error = GetLobby().GetError();
        const bool isUnanswered =
            mIsCalling && (error == DisconnectReason::Timeout || error == DisconnectReason::LinkFailed);
        ConsolePrintLine(!HasNews()     ? GetMenuText(GetStateKey())
                         : isUnanswered ? GetMenuText("Lobby.NoAnswer")
                                        : GetReasonText(error));
        return true;
    }

private:
    static constexpr i32 kPriority = 1;
    static constexpr u32 kLastLook = 500; // milliseconds that the box stays at least, so that it doesn't flicker

    static bool IsWaiting(LobbyState state)
    {
        return state != LobbyState::Idle && state != LobbyState::PreGame && state != LobbyState::InGame;
    }

    static bool HasNews()
    {
        return GetLobby().GetState() == LobbyState::Idle && !IsLeftByPlayer(GetLobby().GetError()) &&
               !GetLobby().NeedsPassword(); // PasswordBox asks for it
    }

    void Follow()
    {
        mState = GetLobby().GetState();
        if (mState != LobbyState::Terminating && mState != LobbyState::Idle)
        {
            mIsCalling = IsJoiningLobby(mState);
        }
        mSince = gFrameTimer.mMilliseconds;
        SetBoxButtons(HasNews() ? ConfirmWithStatus : Activity);
    }

    const char *GetStateKey() const
    {
        switch (mState)
        {
        case LobbyState::Creating:
            return "Lobby.Creating";
        case LobbyState::AwaitingPassword:
        case LobbyState::JoiningLobby:
        case LobbyState::Connecting:
        case LobbyState::AwaitingLobbyReady:
            return "Lobby.Joining";
        case LobbyState::MigratingAfterLoss:
        case LobbyState::MigratingBeforeStart:
        case LobbyState::MigratingOnRequest:
            return "Lobby.NewHost";
        case LobbyState::EndingGame:
        case LobbyState::PostGame:
        case LobbyState::ReturningToLobby:
            return "Lobby.Returning";
        case LobbyState::Terminating:
            return "Lobby.Leaving";
        default:
            return "Lobby.Starting";
        }
    }

    LobbyState mState = LobbyState::Idle;
    bool mIsCalling = false; // or was, before the lobby closed: the host hasn't answered yet
    u32 mSince = 0;          // milliseconds
};

class PasswordBox final : public MessageBox
{
public:
    PasswordBox() : MessageBox(YesNoWithStatus | TextInput, kPriority, HashName("Lobby.Password")) {}

    /// Also needed by players who join by address: they learn only then that the lobby has a password.
    bool IsWanted() override
    {
        return GetFeSubState() == FeMainMenu && GetLobby().GetState() == LobbyState::Idle && GetLobby().NeedsPassword();
    }
    void OnQueued() override
    {
        ForgetTyped();
        if (GetLobby().NeedsPassword())
        {
            mGame = GetLobby().GetTarget();
            GetLobby().ClearError();
        }
    }
    void OnRemoved() override { ForgetTyped(); }
    /// Closes the box if an invitation has taken the player to another game.
    Result Poll() override { return GetLobby().GetState() == LobbyState::Idle ? Result::Keep : Result::Remove; }
    Result OnAccept() override
    {
        const Var *typed = FindConsoleVariable(kTyped);
        if (!typed || typed->mStorage.mString[0] == 0)
        {
            return Result::Keep;
        }
        GetLobby().SetLobbyPassword(typed->mStorage.mString);
        GetLobby().CancelSearch();
        GetLobby().JoinLobby(mGame);
        return Result::Remove;
    }

    PlayerSlot mGame; // needs the password; its row in the list can change meanwhile

private:
    static constexpr i32 kPriority = 2;
    static void ForgetTyped() { SetConsoleVariableFromText(kTyped, u""); }

    static constexpr char16_t kTyped[] = u"GUIMenu.Messagebox.TextInput";
};

LobbyStateBox *sStateBox;
PasswordBox *sPasswordBox;
}

void JoinGame(u32 row, bool needsPassword)
{
    const PlayerSlot *game = GetLobby().GetSearchResults().GetPlayerSlot(row);
    if (game && needsPassword && !GetLobby().HasPassword()) // the console may have set the password
    {
        sPasswordBox->mGame = *game;
        ShowMessageBox(*sPasswordBox);
        return;
    }
    GetLobby().JoinSearchResult(row);
}

void ShowLobbyFailure(DisconnectReason reason)
{
    char key[32];
    FormatString(key, sizeof key, kDisconnectTextKey, static_cast<u32>(reason));
    ShowMessageBox(*new MessageBox(MessageBox::Confirm, MessageBox::kUsualPriority, HashName(key)), true);
}

void AskToLeaveLobby()
{
    ShowConfirmBox("Question.LeaveLobby", [] { GetLobby().LeaveLobby(DisconnectReason::ClientQuit); });
}

void DeleteLobbyBoxes()
{
    delete sStateBox;
    delete sPasswordBox;
    sStateBox = nullptr;
    sPasswordBox = nullptr;
}

void RegisterLobbyBoxes()
{
    DeleteLobbyBoxes();
    sStateBox = new LobbyStateBox;
    sPasswordBox = new PasswordBox;
}
}
