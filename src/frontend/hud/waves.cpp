#include "frontend/hud/waves.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "core/text/name_hash.h"
#include "entity/core/class_instance_table.h"
#include "entity/messages/entity_message.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/player_hud.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/game_statistics.h"
#include "game/moves/player/tagging.h"
#include "play/game_settings.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
static constexpr i32 kMostWaves = 9999;

namespace
{
struct WaveDisplay
{
    i32 mNumber = 0;
    i32 mRemaining = -1; // -1: no wave is running
    u32 mCounts[2] = {}; // as the level announces them: number of the wave, number of waves
    f32 mTime = 0;       // seconds since the wave was announced, or since it ended
    bool mIsAnnounced = false;
    bool mIsOver = false;
    bool mIsComplete = false; // until the next wave
    // Set by levels that know when the next wave comes, in a scene.
    bool mShowsCountdown = false;
    f32 mCountdown = 0; // seconds
    bool mShowsStatistics = false, mShowsSoloStatistics = false;
    bool mShowsRemaining = false;
    bool mShowsKills = false, mHasNewKill = false;
    u32 mKills = 0;
};
}
static WaveDisplay sWave;
static DynamicArray<EntityId> sDead; // dead enemies that have been counted

void ResetWaves()
{
    sWave = {};
    sDead.TruncateArray(0);
}

static bool IsDeadEnemy(const ActorClient &character, const ActorClient &player)
{
    return !character.IsAlive() && character.GetTeam() != player.GetTeam();
}

/// Subtracts new dead enemies from the rest. Remembers them, because bodies stay for a while.
static void CountTheDead(const ActorClient &player)
{
    for (const ActorClient *character : GetActorClients())
    {
        const EntityId *end = sDead.GetData() + sDead.GetCount();
        if (IsDeadEnemy(*character, player) &&
            std::count(static_cast<const EntityId *>(sDead.GetData()), end, character->GetId()) == 0)
        {
            sDead.GrowAndAppend(character->GetId());
            sWave.mRemaining -= sWave.mRemaining > 0;
        }
    }
}

void StartWaveHud(const EntityMessage &message)
{
    u32 words[4];
    const ActorClient *player = FindLocalPlayerActor();
    if (!GetPlayerHUD() || !player || message.mPayloadSize < sizeof(words))
    {
        return;
    }
    std::memcpy(words, message.mPayload, sizeof(words));
    sWave.mRemaining = 0;
    CountTheDead(*player); // marks the dead of earlier waves as counted
    sWave.mRemaining = static_cast<i32>(std::min(words[1], u32(kMostWaves)));
    sWave.mCounts[0] = words[2];
    sWave.mCounts[1] = words[3];
    sWave.mNumber = static_cast<i32>(std::min(words[2], u32(kMostWaves)));
    sWave.mTime = 0;
    sWave.mIsAnnounced = true;
    sWave.mIsOver = sWave.mIsComplete = sWave.mShowsRemaining = false;
}

void EndWaveHud()
{
    AddToStatistic(Statistic::Waves, 1);
    if (GetPlayerHUD())
    {
        sWave.mRemaining = -1;
        sWave.mTime = 0;
        sWave.mIsOver = sWave.mIsComplete = true;
        sWave.mShowsStatistics = IsMultiplayerGame();
        sWave.mShowsSoloStatistics = !IsMultiplayerGame();
        sWave.mIsAnnounced = sWave.mShowsRemaining = false;
    }
}

i32 GetEnemiesLeft()
{
    return sWave.mRemaining;
}

void UpdateWaves(const ActorClient &player, f32 seconds)
{
    constexpr f32 kAnnouncedTime = 5, kOverTime = 2; // seconds
    constexpr i32 kFew = 10;
    sWave.mShowsKills = gGameSettings.mMode == GameMode::CoopWaves;
    const u32 kills = GetGameStats().mCounters[u32(Statistic::Kills)];
    sWave.mHasNewKill = kills != sWave.mKills;
    sWave.mKills = kills;
    if (sWave.mRemaining > 0)
    {
        CountTheDead(player);
        MarkRestOfWave(player, sWave.mNumber, sWave.mTime);
    }
    sWave.mTime += seconds;
    sWave.mIsAnnounced = sWave.mIsAnnounced && sWave.mTime < kAnnouncedTime;
    sWave.mIsOver = sWave.mIsOver && sWave.mTime < kOverTime;
    const bool maySeeStatistics = sWave.mIsComplete && !sWave.mShowsCountdown;
    sWave.mShowsStatistics &= maySeeStatistics;
    sWave.mShowsSoloStatistics &= maySeeStatistics;
    sWave.mShowsRemaining = !sWave.mIsAnnounced && sWave.mRemaining > 0 && sWave.mRemaining <= kFew;
}

// Console commands for the pages

static bool PrintCount(i32 which, bool noArgument)
{
    return noArgument || !GetPlayerHUD() || ConsolePrint(u"%u", sWave.mCounts[which != 0]);
}

static bool PrintRemaining(i32, bool noArgument)
{
    const char16_t *text =
        FindText(HashName(Names::kMenuTexts), HashName(sWave.mRemaining == 1 ? "Wave.LastEnemy" : "Wave.Enemies"));
    return noArgument || (text && sWave.mRemaining > 0 ? ConsolePrint(text, sWave.mRemaining) : ConsolePrintLine(u""));
}

void RegisterWaves()
{
    ResetWaves();
    RegisterIntVariable(u"Dravik2.Multiplayer.RemainingHostileEnemies", &sWave.mRemaining, 0, 100)->mReadOnly = true;
    RegisterIntVariable(u"DV2.HUD.WaveNumber", &sWave.mNumber, 0, kMostWaves);
    RegisterBoolVariable(u"DV2.HUD.DisplayWaveDescription", &sWave.mIsAnnounced);
    RegisterBoolVariable(u"DV2.HUD.DisplayRoundStats", &sWave.mIsOver);
    RegisterBoolVariable(u"DV2.HUD.WaveComplete", &sWave.mIsComplete);
    RegisterBoolVariable(u"DV2.HUD.DisplayWaveCountDownTimer", &sWave.mShowsCountdown);
    RegisterFloatVariable(u"DV2.HUD.WaveCountdownTimer", &sWave.mCountdown, 0, 9999.9f);
    RegisterBoolVariable(u"DV2.HUD.DisplayPlayerStats", &sWave.mShowsStatistics);
    RegisterBoolVariable(u"DV2.HUD.DisplaySPPlayerStats", &sWave.mShowsSoloStatistics);
    RegisterBoolVariable(u"DV2.HUD.DisplayRemainingEnemies", &sWave.mShowsRemaining);
    RegisterBoolVariable(u"DV2.HUD.DisplayPlayerKills", &sWave.mShowsKills);
    RegisterBoolVariable(u"DV2.HUD.LocalPlayerKillsChanged", &sWave.mHasNewKill);
    RegisterUnsignedCommand(u"DV2.HUD.WaveDescription_RenderCount", PrintCount);
    RegisterUnsignedCommand(u"DV2.HUD.RenderRemainingEnemeies", PrintRemaining);
}
}
