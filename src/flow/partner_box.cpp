#include "flow/partner_box.h"

#include "core/console/print.h"
#include "core/startup/shutdown_callbacks.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/machine_table.h"
#include "flow/async_loader.h"
#include "gui/core/message_box.h"
#include "net/lobby/lobby.h"
#include "play/flow_hooks.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
namespace
{
/// Values of EndGamePayload::mOutcome.
constexpr u32 kTooFewPlayers = 3;
constexpr u32 kHostLeft = 4;
constexpr u32 kWon = 7;
constexpr u32 kLost = 8;

class PartnerMessageBox final : public MessageBox
{
public:
    PartnerMessageBox() : MessageBox(Activity, kUsualPriority, 0) {}

    bool IsWanted() override
    {
        CountPlayers();
        return IsOverForLackOfPlayers() || IsWaitingForOthers() || HasPartnerLeft();
    }

    void OnQueued() override
    {
        mTime = 0;
        mIsConfirmed = false;
        SetBoxButtons(HasPartnerLeft() ? ConfirmWithStatus : Activity);
    }

    Result Poll() override
    {
        constexpr f32 kReadingTime = 2; // seconds
        mTime += gFrameTimer.mFrameTime;
        if (IsOverForLackOfPlayers()) // the result stays longer than this notice
        {
            return mTime > kReadingTime ? OnAccept() : Result::Keep;
        }
        return IsWaitingForOthers() || HasPartnerLeft() ? Result::Keep : Result::Remove;
    }

    Result OnAccept() override
    {
        mIsConfirmed = true;
        return Result::Remove;
    }

    bool PopulateText() override
    {
        const auto print = [](const char *key, const char16_t *otherwise)
        {
            const char16_t *text = FindText(HashName("Menu"), HashName(key));
            return ConsolePrintLine(text ? text : otherwise);
        };
        return IsOverForLackOfPlayers() ? print("Partner.TooFew", u"Not enough players to play the game")
               : IsWaitingForOthers()   ? print("Partner.Waiting", u"Syncing...")
               : HasPartnerLeft()       ? print("Partner.Left", u"A player has left the game")
                                        : false;
    }

private:
    static u32 GetPlayerCount()
    {
        const LobbyMemberList *members = GetLobby().GetMembers();
        return members ? members->GetCount() : 0;
    }

    void CountPlayers()
    {
        const LevelState state = GetLevelState();
        if (state < LevelState::Results)
        {
            mIsConfirmed = false;
            mPlayersAtStart = state < LevelState::FadeIn ? GetPlayerCount() : mPlayersAtStart;
        }
    }

    /// Returns true while this player waits for others to load. Those who take too long are kicked, so there is no need
    /// to ask about them earlier.
    static bool IsWaitingForOthers()
    {
        const LevelState state = GetLevelState();
        if (!IsMultiplayerGame() || state < LevelState::WaitForPlayers || state > LevelState::StartWorld ||
            !IsLoaderIdle())
        {
            return false;
        }
        return IsHost() ? gFlowHooks.mArePlayersReady && !gFlowHooks.mArePlayersReady()
                        : !CallHook(gFlowHooks.mIsHostReady);
    }

    bool IsOverForLackOfPlayers() const
    {
        return !mIsConfirmed && IsMultiplayerGame() && GetLevelState() == LevelState::Results &&
               GetLevelResult().mOutcome == kTooFewPlayers;
    }

    bool HasPartnerLeft() const
    {
        const u32 outcome = GetLevelResult().mOutcome;
        const bool isOtherEnd =
            outcome == kTooFewPlayers || outcome == kHostLeft || outcome == kWon || outcome == kLost;
        return !mIsConfirmed && IsCoopMultiplayerGame() && GetLevelState() == LevelState::Results && !isOtherEnd &&
               GetPlayerCount() < mPlayersAtStart;
    }

    u32 mPlayersAtStart = 0;   // of the level
    bool mIsConfirmed = false; // the player has confirmed how the level ended
    f32 mTime = 0;             // seconds since it is shown
};

PartnerMessageBox *sBox;
}

static void DeleteBox()
{
    delete sBox;
    sBox = nullptr;
}

void StartPartnerBox()
{
    static ShutdownCallback sCallback = {"partner box", DeleteBox};
    RegisterShutdownCallback(sCallback);
    DeleteBox();
    sBox = new PartnerMessageBox;
}
}
