#include "game/characters/last_friend.h"

#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/machine_table.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "play/game_rules.h"
#include "play/game_settings.h"
#include "play/level_state.h"

namespace Kovra
{
static f32 sFallenTime; // seconds since the last player fell; below 0: nobody has stood yet

static bool IsAnyoneStanding()
{
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const Actor *character = FindActor(player->GetCharacter());
        if (character && character->GetHealth() > 0 && character->GetPosture() != Posture::Down)
        {
            return true;
        }
    }
    return false;
}

static void EndForAll()
{
    const EndGamePayload end = {
        .mKind = 0, .mWord = HashName("GameOver.AllFallen"), .mOutcome = static_cast<u32>(GameOutcome::AllDead)};
    EntityMessage *message = CreateEntityMessage(MessageId::EndGame, end);
    if (message)
    {
        message->mAddress = ToGameSystem;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

void UpdateLastFriend()
{
    constexpr f32 kLastLook = 2.5f; // seconds
    if (!IsCoopMultiplayerGame() || !RunsEntities() || GetLevelState() != LevelState::Play || IsLevelComplete())
    {
        sFallenTime = -1;
        return;
    }
    if (IsAnyoneStanding())
    {
        sFallenTime = 0;
        return;
    }
    if (IsInCutscene())
    {
        return; // it may be the ending that they have fought for
    }
    const f32 before = sFallenTime;
    sFallenTime += before < 0 ? 0 : gFrameTimer.mScaledFrameTime;
    // Players who fall after the mission's end was triggered have lost nothing: the pending end comes now.
    if (before < kLastLook && sFallenTime >= kLastLook && !HastenDelayedLinks(MessageId::EndGame))
    {
        EndForAll();
    }
}
}
