#include "frontend/match/kill_notes.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"
#include "frontend/hud/match_notices.h"
#include "frontend/hud/shot_scores.h"
#include "frontend/hud/team_mates.h"
#include "frontend/match/hud_events.h"
#include "frontend/match/page_names.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/match_score.h"
#include "game/match/teams.h"
#include "game/moves/player/player_object.h"
#include "gui/draw2d/kill_feed.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"
#include "resources/textures/tiles.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
struct KillNotes
{
    MatchKillPayload mOwnDeath;
    EntityId mMarksman = kNoEntity; // the player who last reported the score of a shot at this player
    f32 mWorth = 0;
    EntityId mHelper = kNoEntity; // the player who had marked this player for him
    f32 mDeathTime = 0;           // seconds left to show the death
    bool mIsDeathShown = false;
    EntityId mVictim = kNoEntity; // of this player's last kill
    EntityId mHelped = kNoEntity; // the player who last killed somebody whom this player had marked
    EntityId mMarked = kNoEntity; // his victim
    f32 mAssistTime = 0;          // seconds left to show that
    bool mIsAssistShown = false;
};
KillNotes sNotes;
constexpr f32 kShownTime = 5; // seconds
}

static FeedPlayer Describe(EntityId player)
{
    return {GetPlayerName(player), GetPlayerTeam(player), player};
}

static KillWeaponKind GetWeaponKind(const MatchKillPayload &kill)
{
    return kill.mIsExplosion || !FindBlueprint(kWeaponCategory, kill.mWeapon) ? KillWeaponKind::Item
           : kill.mWeapon == HashName("pistol")                               ? KillWeaponKind::Pistol
                                                                              : KillWeaponKind::Rifle;
}

static void ShowMatchKill(const MatchKillPayload &kill)
{
    const EntityId own = GetLocalPlayerEntityId();
    if (kill.mKiller == kNoEntity)
    {
        AddDeathMessage(Describe(kill.mVictim), HashName(MatchNames::kDeathTile));
        return;
    }
    const NameHash picture = FindTextureTile(kill.mWeapon) ? kill.mWeapon : HashName(MatchNames::kDeathTile);
    AddKillMessage(Describe(kill.mKiller), Describe(kill.mVictim), picture, GetWeaponKind(kill), kill.mDistance);
    if (kill.mVictim == own)
    {
        sNotes.mOwnDeath = kill;
        sNotes.mDeathTime = kShownTime;
    }
    else if (kill.mKiller == own)
    {
        sNotes.mVictim = kill.mVictim;
    }
}

void UpdateKillNotes(f32 seconds)
{
    sNotes.mDeathTime = std::max(sNotes.mDeathTime - seconds, 0.0f);
    sNotes.mIsDeathShown = sNotes.mDeathTime > 0;
    sNotes.mAssistTime = std::max(sNotes.mAssistTime - seconds, 0.0f);
    sNotes.mIsAssistShown = sNotes.mAssistTime > 0;
}

void ResetKillNotes()
{
    sNotes = {};
}

// Console commands for the pages

static bool PrintKiller()
{
    return ConsolePrintLine(sNotes.mIsDeathShown ? GetPlayerName(sNotes.mOwnDeath.mKiller) : u"");
}

/// Stores how much the killer's shot scored. This can arrive before the kill itself.
static void NoteWorth(const HudEventPacket &event, bool hasHelped)
{
    if (hasHelped)
    {
        sNotes.mHelped = event.mSource;
        sNotes.mMarked = event.mOtherTarget;
        sNotes.mAssistTime = kShownTime;
        return PushMatchNotice({MatchNotice::Kind::Tag, event.mSource, "Tagging.Assist"});
    }
    sNotes.mMarksman = event.mSource;
    sNotes.mWorth = event.mAmount;
    sNotes.mHelper = event.mOtherTarget;
}

static bool IsWorthKnown()
{
    return sNotes.mIsDeathShown && sNotes.mMarksman == sNotes.mOwnDeath.mKiller;
}

static bool PrintKillersScore()
{
    constexpr f32 kStep = 5;
    const i32 worth = IsWorthKnown() ? static_cast<i32>(std::nearbyint(sNotes.mWorth / kStep) * kStep) : 0;
    return worth > 0 ? ConsolePrint(u"+%d", worth) : ConsolePrintLine(u"");
}

static bool PrintKillersShot()
{
    const MatchKillPayload &kill = sNotes.mOwnDeath;
    char16_t text[128] = {};
    if (sNotes.mIsDeathShown && (kill.mHitsHead || kill.mIsExplosion))
    {
        FormatShotScoreString({.mKillCount = 1,
                               .mDistance = kill.mDistance,
                               .mHitsHead = kill.mHitsHead != 0,
                               .mIsExplosion = kill.mIsExplosion != 0},
                              text);
    }
    else if (sNotes.mIsDeathShown && kill.mDistance > 0)
    {
        FormatWideString(text, std::size(text), u"%'.1f m", kill.mDistance);
    }
    return ConsolePrintLine(text);
}

static bool PrintHelper()
{
    const bool hasOne = IsWorthKnown() && *GetPlayerName(sNotes.mHelper);
    const char16_t *format = hasOne ? FindText(HashName(Names::kMenuTexts), HashName("Tagging.MarkedBy")) : nullptr;
    char16_t text[128] = {};
    if (format)
    {
        FormatWideString(text, std::size(text), format, GetPlayerName(sNotes.mHelper));
    }
    return ConsolePrintLine(text);
}

static bool PrintAssist()
{
    return sNotes.mIsAssistShown ? ConsolePrint(GetMenuText("Tagging.Assist"), GetPlayerName(sNotes.mHelped))
                                 : ConsolePrintLine(u"");
}

/// Prints who has killed whom with this player's help.
static bool PrintHelpedKill()
{
    return sNotes.mIsAssistShown
               ? ConsolePrint(GetMenuText("Tagging.Kill"), GetPlayerName(sNotes.mHelped), GetPlayerName(sNotes.mMarked))
               : ConsolePrintLine(u"");
}

static bool PrintVictim()
{
    return ConsolePrintLine(IsAdversarialGame() && IsScoreShown() ? GetPlayerName(sNotes.mVictim) : u"");
}

void RegisterKillNotes()
{
    ResetKillNotes();
    gShowMatchKill = ShowMatchKill;
    StartHudEvents(NoteWorth);
    RegisterBoolVariable(u"DV2.HUD.DisplayShotScoreForLocalPlayerDeath", &sNotes.mIsDeathShown);
    RegisterCommand(u"DV2.HUD.RenderKillerNameFromShotScore", PrintKiller);
    RegisterCommand(u"DV2.HUD.RenderShotScoreForKiller", PrintKillersScore);
    RegisterCommand(u"DV2.HUD.RenderShotScoreStringForKiller", PrintKillersShot);
    RegisterCommand(u"DV2.HUD.RenderTagAssistForDeath", PrintHelper);
    RegisterBoolVariable(u"DV2.HUD.DisplayShotScoreForLocalPlayerTagAssist", &sNotes.mIsAssistShown);
    RegisterCommand(u"DV2.HUD.RenderTagAssistForKill", PrintAssist);
    RegisterCommand(u"DV2.HUD.RenderPlayerKilledPlayerText", PrintHelpedKill);
    RegisterCommand(u"DV2.HUD.RenderVictimNameFromShotScore", PrintVictim);
}
}
