#include "frontend/match/mode_notices.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "frontend/hud/hud_character.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/match_clocks.h"
#include "frontend/hud/match_notices.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/player_hud.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/match/match.h"
#include "game/match/tags.h"
#include "game/match/teams.h"
#include "game/match/zones.h"
#include "game/moves/player/player_object.h"
#include "game/objects/controlled_zone.h"
#include "game/objects/pickup.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "play/game_settings.h"
#include "play/screen_fade.h"
#include "render/core/view.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace Kovra
{
namespace
{
constexpr i32 kUnseen = -1; // players who have just joined aren't told what happened before

struct FlagSight
{
    bool mIsAtHome = false, mIsLying = false;
    EntityId mCarrier = kNoEntity; // player id
    f32 mSince = 0;                // game clock
    i32 mCaptures = 0;             // his captures when he took the flag
    f32 mHomeTime = 0;             // seconds at home without an explanation of how it got there
    f32 mGoneTime = 0;             // seconds since it was last seen
    Vector3 mPlace;

    bool IsKnown() const { return mIsAtHome || mIsLying || mCarrier != kNoEntity; }
};

struct ModeView
{
    FlagSight mFlags[kMatchTeams];
    i32 mDefender = kNoTeam; // of AttackDefend
    i32 mTagsInHand = 0, mScore = 0, mTagAssists = 0;
    bool mHasHandChanged = false, mHasScoreChanged = false; // in this frame
    i32 mPoints[kMatchTeams] = {};
    i32 mZoneOwners[8] = {};   // by zone number
    i32 mOwnerOfAll = kNoTeam; // the team that holds all zones
};
ModeView sView;
}

static bool HasFlags()
{
    return IsAdversarialGame() && GetGameModeTraits(gGameSettings.mMode).mHasFlags;
}

static bool HasTurns()
{
    return IsAdversarialGame() && gGameSettings.mMode == GameMode::AttackDefend;
}

static bool HasZones()
{
    return IsAdversarialGame() && gGameSettings.mMode == GameMode::Domination;
}

static bool HasTags()
{
    return IsAdversarialGame() && GetGameModeTraits(gGameSettings.mMode).mHasTags;
}

// Flags

static FlagSight LookForFlag(u32 team)
{
    FlagSight sight;
    for (const ActorClient *character : GetActorClients())
    {
        if (character->mFlags.mCarriesFlag && character->GetActorTeam() != i32(team))
        {
            sight.mCarrier = character->GetPlayerId();
            sight.mPlace = character->GetPosition() + kWorldUp * 2.1f;
            return sight;
        }
    }
    for (const PickupObjectClient *pickup : GetPickupClients())
    {
        const PickupContent &content = pickup->GetContent();
        if (content.mKind == PickupKind::Flag && content.mTeam == team && !pickup->IsTaken())
        {
            (content.mIsAtHome ? sight.mIsAtHome : sight.mIsLying) = true;
            sight.mPlace = pickup->GetPosition() + kWorldUp * 2.8f;
        }
    }
    return sight;
}

static void Tell(u32 index, EntityId player, const char *const (&texts)[kMatchTeams], bool isGood)
{
    PushMatchNotice({MatchNotice::Kind::Flag, player, texts[index]});
    PlaySound({.mEvent = FindSoundEvent(isGood ? gHUDTuning.mFriendUpSound : gHUDTuning.mFriendLostSound)});
}

static void CompareFlag(u32 team, const FlagSight &before, const FlagSight &now)
{
    constexpr const char *kTaken[] = {"Flag.RedTaken", "Flag.BlueTaken"};
    constexpr const char *kDropped[] = {"Flag.RedDropped", "Flag.BlueDropped"};
    constexpr const char *kCaptured[] = {"Flag.RedCaptured", "Flag.BlueCaptured"};
    constexpr const char *kReturned[] = {"Flag.RedReturned", "Flag.BlueReturned"};
    const bool isOwn = GetPlayerTeam(GetLocalPlayerEntityId()) == i32(team);
    if (now.mCarrier != before.mCarrier && now.mCarrier != kNoEntity)
    {
        Tell(team, now.mCarrier, kTaken, !isOwn);
    }
    else if (before.mCarrier != kNoEntity && now.mIsAtHome)
    {
        Tell(team, before.mCarrier, kCaptured, !isOwn);
    }
    else if (before.mCarrier != kNoEntity && now.mIsLying)
    {
        Tell(team, before.mCarrier, kDropped, isOwn);
    }
    else if (before.mIsLying && now.mIsAtHome)
    {
        Tell(team, kNoEntity, kReturned, isOwn);
    }
}

static i32 CountCaptures(EntityId player)
{
    const PlayerInfoRecord *record = FindPlayerRecord(player);
    return record ? record->mScore.mOfModes[u32(ModeCounter::FlagsCaptured)] : 0;
}

static constexpr f32 kPatience = 0.5f; // seconds for messages that belong together

/// Returns whether it is clear how the flag got home. The carrier's score arrives in another message, so wait for it
/// briefly: without a capture he died beside a defender, who returned the flag at once.
static bool IsItsWayKnown(FlagSight &before, const FlagSight &now)
{
    if (before.mCarrier == kNoEntity || !now.mIsAtHome || CountCaptures(before.mCarrier) > before.mCaptures)
    {
        return true;
    }
    before.mHomeTime += gFrameTimer.mScaledFrameTime;
    if (before.mHomeTime < kPatience)
    {
        return false;
    }
    before.mCarrier = kNoEntity;
    before.mIsLying = true;
    return true;
}

/// Tells the player what to do in the new turn.
static void BeginTurn(i32 defender)
{
    constexpr u32 kBlack = 0xFF000000;
    gMatchClocks.mTurnPause = 0;
    if (std::exchange(sView.mDefender, defender) != kNoTeam)
    {
        StartScreenFade(FadeMode::FromColour, 1, kBlack); // all have just been brought to their starts
    }
    const bool isOwn = GetPlayerTeam(GetLocalPlayerEntityId()) == defender;
    PushMatchNotice({MatchNotice::Kind::Flag, kNoEntity, isOwn ? "Flag.Defend" : "Flag.Attack"});
}

static void UpdateFlagNotices()
{
    for (u32 team = 0; team < kMatchTeams; ++team)
    {
        FlagSight now = LookForFlag(team);
        FlagSight &before = sView.mFlags[team];
        if (HasTurns() && now.mIsAtHome && sView.mDefender != i32(team))
        {
            BeginTurn(i32(team));
        }
        const bool isSame = now.mCarrier == before.mCarrier;
        now.mSince = !before.IsKnown() ? gFrameTimer.mGameClock - gFlagTime // this player has just joined
                     : isSame          ? before.mSince
                                       : gFrameTimer.mGameClock;
        now.mCaptures = isSame ? before.mCaptures : CountCaptures(now.mCarrier);
        if (!now.IsKnown())
        {
            before.mGoneTime += gFrameTimer.mScaledFrameTime;
            if (before.mGoneTime > kPatience) // else it is changing hands
            {
                before = {};
            }
        }
        else if (IsItsWayKnown(before, now))
        {
            if (HasFlags())
            {
                CompareFlag(team, before, now);
            }
            before = now;
        }
    }
}

bool GetModeTimeLeft(f32 &outSeconds)
{
    if (HasZones())
    {
        outSeconds = gMatchClocks.mTotalDomination;
        return outSeconds > 0;
    }
    for (const FlagSight &flag : sView.mFlags)
    {
        if (HasTurns() && (flag.mCarrier != kNoEntity || flag.mIsLying))
        {
            const FlagRules &rules = gGameSettings.mFlags;
            const f32 limit = flag.mIsLying ? rules.mRespawnTime : static_cast<f32>(rules.mCaptureTime);
            outSeconds = std::clamp(limit - (gFrameTimer.mGameClock - flag.mSince), 0.0f, limit);
            return true;
        }
    }
    return false;
}

const char *GetModeOrder()
{
    const EntityId own = GetLocalPlayerEntityId();
    if (HasZones() && gMatchClocks.mTotalDomination > 0)
    {
        return GetPlayerTeam(own) == sView.mOwnerOfAll ? "Zone.HoldAll" : "Zone.TakeOne";
    }
    for (const FlagSight &flag : sView.mFlags)
    {
        if (HasTurns() && flag.mCarrier != kNoEntity)
        {
            return flag.mCarrier == own                                 ? "Flag.HoldOn"
                   : GetPlayerTeam(flag.mCarrier) == GetPlayerTeam(own) ? "Flag.Protect"
                                                                        : "Flag.Eliminate";
        }
        if (HasTurns() && flag.mIsLying)
        {
            return "Flag.GoesHome";
        }
    }
    return nullptr;
}

/// A point ends the turn. The flag may be gone before it is known who earned the point, so the notice names no player.
/// Players who join without seeing a flag have come between two turns, and wait like the others.
static void UpdateTurnNotices()
{
    f32 &pause = gMatchClocks.mTurnPause;
    pause = std::max(pause - gFrameTimer.mScaledFrameTime, 0.0f);
    const bool hasFlag = sView.mFlags[0].IsKnown() || sView.mFlags[1].IsKnown();
    constexpr const char *kPoints[] = {"Flag.RedPoint", "Flag.BluePoint"};
    for (u32 team = 0; team < kMatchTeams; ++team)
    {
        const i32 points = GetTeamScore(team);
        const i32 before = std::exchange(sView.mPoints[team], points);
        const bool hasScored = before != kUnseen && points > before;
        if (hasScored)
        {
            Tell(team, kNoEntity, kPoints, GetPlayerTeam(GetLocalPlayerEntityId()) == i32(team));
        }
        if (hasScored || (before == kUnseen && !hasFlag && IsMatchRunning()))
        {
            pause = gGameSettings.mFlags.mRespawnTime;
        }
    }
}

// Zones

template <class Function>
static void ForEachZone(Function function)
{
    u32 number = 0;
    for (const ClientObject *object : WalkClientObjects())
    {
        if (object->GetClassId() == ControlledZone::kClass && number < std::size(sView.mZoneOwners))
        {
            function(static_cast<const ControlledZoneClient &>(*object), sView.mZoneOwners[number++]);
        }
    }
}

static void UpdateZoneNotices()
{
    ForEachZone(
        [](const ControlledZoneClient &zone, i32 &before)
        {
            constexpr const char *kTaken[] = {"Zone.OthersTake", "Zone.OwnTeamTakes"};
            const i32 owner = zone.GetOwner();
            if (owner != before && before != kUnseen && owner < i32(kMatchTeams))
            {
                const bool isOwn = GetPlayerTeam(GetLocalPlayerEntityId()) == owner;
                Tell(isOwn, kNoEntity, kTaken, isOwn);
            }
            before = owner;
        });
}

/// Returns kNoTeam if the teams share the zones or a zone has no owner.
static i32 FindOwnerOfAllZones()
{
    i32 first = kNoTeam;
    u32 count = 0, same = 0;
    ForEachZone(
        [&](const ControlledZoneClient &zone, i32)
        {
            first = count++ == 0 ? zone.GetOwner() : first;
            same += zone.GetOwner() == first;
        });
    return count > 1 && same == count ? first : kNoTeam;
}

/// Counts down on this machine. The host runs its own clock, which may be slightly ahead.
static void UpdateDominationClock()
{
    const i32 owner = gGameSettings.mDomination.mHasTotalDomination != 0 ? FindOwnerOfAllZones() : kNoTeam;
    f32 &left = gMatchClocks.mTotalDomination;
    left = owner == kNoTeam             ? 0
           : owner != sView.mOwnerOfAll ? kTotalDominationTime
                                        : std::max(left - gFrameTimer.mScaledFrameTime, 0.0f);
    sView.mOwnerOfAll = owner;
}

// Tags

static void UpdateTagNotices()
{
    const PlayerInfoRecord *record = FindPlayerRecord(GetLocalPlayerEntityId());
    if (!record)
    {
        return;
    }
    const i32 inHand = record->mScore.mOfModes[u32(ModeCounter::TagsInHand)], score = record->mScore.mScore;
    const char *text = score > sView.mScore         ? "Tag.Banked"
                       : inHand > sView.mTagsInHand ? "Tag.Collected"
                       : inHand < sView.mTagsInHand ? "Tag.Lost"
                                                    : nullptr;
    if (text)
    {
        PushMatchNotice({MatchNotice::Kind::Tag, record->mPlayer, text});
    }
    const i32 assists = record->mScore.mOfModes[u32(ModeCounter::TagAssists)];
    if (assists > sView.mTagAssists)
    {
        PushMatchNotice({MatchNotice::Kind::Tag, record->mPlayer, "Tag.Assist"});
    }
    sView.mHasHandChanged = inHand != sView.mTagsInHand;
    sView.mHasScoreChanged = score != sView.mScore;
    sView.mTagsInHand = inHand;
    sView.mScore = score;
    sView.mTagAssists = assists;
}

void UpdateModeNotices()
{
    if (HasFlags() || HasTags())
    {
        UpdateFlagNotices();
    }
    if (HasTags())
    {
        UpdateTagNotices();
    }
    if (HasTurns())
    {
        UpdateTurnNotices();
    }
    if (HasZones())
    {
        UpdateZoneNotices();
        UpdateDominationClock();
    }
}

const Vector3 *FindFlagPlace(u32 team)
{
    return HasFlags() && sView.mFlags[team].IsKnown() ? &sView.mFlags[team].mPlace : nullptr;
}

void ResetModeNotices()
{
    sView = {};
    gMatchClocks = {};
    std::fill(std::begin(sView.mPoints), std::end(sView.mPoints), kUnseen);
    std::fill(std::begin(sView.mZoneOwners), std::end(sView.mZoneOwners), kUnseen);
}

// Console commands for the pages

/// The element has a sign and an arrow for each team, and a pair for neither.
static void DrawSign(const CustomElement &element, u32 team, const Vector3 &place)
{
    const ScreenPlace seen = FindSignPlace(element, place);
    if (const ImageElement *sign = AsImage(element.GetChild(2 * team + (seen.mIsSeen ? 0 : 1))))
    {
        DrawPlaceSign(*sign, seen.mPoint, seen.mAngle, gHUD.mGlobalAlpha);
    }
}

/// Returns whether to show the flag. In tag modes flags only mark where to take the tags.
static bool IsFlagWanted(u32 team)
{
    const EntityId own = GetLocalPlayerEntityId();
    const i32 ownTeam = GetPlayerTeam(own);
    const FlagSight &flag = sView.mFlags[team];
    const bool isOwnBase = ownTeam == kNoTeam || ownTeam == i32(team);
    return flag.IsKnown() && (HasFlags() ? flag.mCarrier != own : HasTags() && sView.mTagsInHand > 0 && isOwnBase);
}

static bool DrawFlags()
{
    const CustomElement *element = GetCurrentCustomElement();
    for (u32 team = 0; team < kMatchTeams && element && MayShowPlaces(); ++team)
    {
        if (IsFlagWanted(team))
        {
            DrawSign(*element, team, sView.mFlags[team].mPlace);
        }
    }
    if (element && HasZones() && MayShowPlaces())
    {
        ForEachZone(
            [element](const ControlledZoneClient &zone, i32)
            {
                const i32 owner = zone.GetOwner();
                const bool isOwned = owner >= 0 && owner < i32(kMatchTeams);
                const u32 colour = owner == GetPlayerTeam(GetLocalPlayerEntityId()); // the beam's: blue if own
                DrawSign(*element, isOwned ? colour : kMatchTeams, zone.GetData().mPosition + kWorldUp * 3);
            });
    }
    return true;
}

/// Writes how many tags lie in each place that the player looks at. The element's child is the text.
static bool DrawTagCounts()
{
    constexpr f32 kCone = 16 * kDegree, kAbove = 0.7f; // metres over the tags
    constexpr Vector4 kOwn = {0.4f, 0.6f, 1, 0.5f}, kOthers = {1, 0, 0, 1};
    const CustomElement *element = GetCurrentCustomElement();
    TextElement *text = element && HasTags() && MayShowPlaces() ? AsText(element->GetChild(0)) : nullptr;
    if (!text)
    {
        return true;
    }
    const RenderView &view = GetCurrentView();
    for (const PickupObjectClient *pickup : GetPickupClients())
    {
        const Vector3 place = pickup->GetPosition() + kWorldUp * kAbove;
        const f32 ahead = Dot3(Normalised(place - view.mPosition), view.mOrientation.GetForward());
        const ScreenPlace seen = FindSignPlace(*element, place);
        if (pickup->GetContent().mKind == PickupKind::Tag && !pickup->IsTaken() && seen.mIsSeen &&
            ahead > std::cos(kCone) && !IsPlaceHidden(place, GetPlayerHUD()->GetOwnerId()))
        {
            char16_t count[16];
            FormatWideString(count, std::size(count), u"%d", pickup->GetContent().mQuantity);
            text->SetTextElementText(count);
            text->mColour = pickup->IsOwn() ? kOwn : kOthers;
            text->mColour.w *= gHUD.mGlobalAlpha;
            const Vector2 half = GetRectSize(text->GetRect()) * 0.5f;
            text->DrawContent(element->GetDrawMask(), {seen.mPoint - half, seen.mPoint + half});
        }
    }
    return true;
}

void RegisterModeNotices()
{
    ResetModeNotices();
    RegisterCommand(u"DV2.HUD.HasTags", [] { return ConsolePrint(u"%d", HasTags()); });
    RegisterBoolVariable(u"DV2.HUD.TagHarvestHandScoreChanged", &sView.mHasHandChanged);
    RegisterBoolVariable(u"DV2.HUD.TagHarvestBankedScoreChanged", &sView.mHasScoreChanged);
    RegisterCommand(u"DV2.HUD.RenderTagHarvestHandScore",
                    [] { return !HasTags() || ConsolePrint(u"%d/%d", sView.mTagsInHand, kMostTags); });
    RegisterCommand(u"DV2.HUD.RenderTagHarvestBankedScore",
                    [] { return !HasTags() || ConsolePrint(u"%d", sView.mScore); });
    RegisterCommand(u"DV2.HUD.RenderFlagIndicators", DrawFlags);
    RegisterCommand(u"DV2.HUD.RenderMultiTagValue", DrawTagCounts);
}
}
