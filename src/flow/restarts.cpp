#include "flow/restarts.h"

#include "core/text/name_hash.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "flow/level_states.h"
#include "frontend/screens/confirm_box.h"
#include "game/characters/players.h"
#include "gui/core/message_box.h"
#include "gui/core/message_box_page.h"
#include "gui/core/page_registry.h"
#include "net/game/joining_players.h"
#include "play/game_rules.h"
#include "play/level_state.h"

namespace Kovra
{
namespace
{
struct RestartAnswer
{
    u8 mQuestion = 0;
    u8 mIsYes = 0;
};

struct Wish
{
    EntityId mPlayer = kNoEntity;
    bool mFromCheckpoint = false;
};

Wish sWish;      // host: about which he is asked
bool sMustBegin; // the others: the host's world has begun anew
}

static void ShowNotice(const char *text)
{
    constexpr i32 kPriority = 3;
    ShowMessageBox(*new MessageBox(MessageBox::Confirm, kPriority, HashName(text)), true);
}

void ShowRestartNotice(bool isAsked)
{
    ShowNotice(isAsked ? kRestartAsked : kRestartTooEarly);
}

// The host's answer

static void Refuse()
{
    const RestartAnswer answer = {u8(sWish.mFromCheckpoint)};
    if (EntityMessage *message = CreateEntityMessage(MessageId::AnswerRestart, answer))
    {
        message->mAddress = ToMachineOfPlayer;
        message->mSecondId = sWish.mPlayer;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void AskAboutRestart(EntityId player, bool fromCheckpoint)
{
    sWish = {player, fromCheckpoint};
    if (!FindMenuPage(kMessageBoxPage))
    {
        return Refuse(); // nobody can answer
    }
    ShowConfirmBox(
        fromCheckpoint ? kCheckpointWish : kRestartWish, [] { RestartFromCheckpoint(sWish.mFromCheckpoint); }, Refuse);
}

static bool TakeAnswer(const EntityMessage &message)
{
    const auto *answer = message.GetPayload<RestartAnswer>();
    if (answer && !answer->mIsYes)
    {
        CloseAllMessageBoxes();
        ShowNotice(kRestartRefused);
    }
    return true;
}

// All begin

void TellOthersToRestart()
{
    EntityMessage *message =
        IsNetworkGame() && IsHost() ? CreateEntityMessage(MessageId::RestartFromCheckpoint) : nullptr;
    if (message)
    {
        message->mAddress = ToOtherMachines;
        message->mReliable = true;
        PostEntityMessage(message);
        CountRestart(0);
    }
}

static bool TakeRestart(const EntityMessage &message)
{
    if (!IsHost())
    {
        CountRestart(message.mTimeStamp);
        sMustBegin = true;
    }
    return true;
}

void FollowHostsRestart()
{
    const LevelState state = GetLevelState();
    if (!sMustBegin || IsHost() || state == LevelState::StartWorld || state == LevelState::FadeIn)
    {
        return; // a world that is just being made has to be whole first
    }
    sMustBegin = false;
    if (state == LevelState::Play || state == LevelState::Results)
    {
        RequestLevelRestart(false);
    }
    else if (state == LevelState::WaitForLevel)
    {
        CreateLocalPlayerObject(); // says once more that he is ready
    }
}

void StartRestarts()
{
    sMustBegin = false;
    SetGameNotice(MessageId::RestartFromCheckpoint, TakeRestart);
    SetGameNotice(MessageId::AnswerRestart, TakeAnswer);
}
}
