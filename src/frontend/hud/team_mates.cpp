#include "frontend/hud/team_mates.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/hud_tuning.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/player_hud.h"
#include "game/cameras/view_driver.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/moves/player/player_object.h"
#include "game/moves/player/tagging.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "play/game_settings.h"
#include "render/core/view.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
/// In order of priority.
enum News : u32
{
    IsDown,
    HasDied,
    IsUpAgain,
    NewsCount,
};

struct TeamMate
{
    EntityId mPlayer = kNoEntity;
    bool mIsAlive = true, mIsDown = false;
    u32 mDownFrames = 0;
};

struct TeamDisplay
{
    static constexpr u32 kMostMates = 11; // everybody else in the largest game

    TeamMate mMates[kMostMates];
    f32 mTimeLeft[NewsCount] = {}; // seconds for each kind of news; runs only while the news is visible
    EntityId mWho[NewsCount] = {kNoEntity, kNoEntity, kNoEntity};
    bool mIsShown[NewsCount] = {};
    bool mNeedsHelp = false; // of the friend who was drawn last
    f32 mDistance = 1;       // 0 to 1 at 50 metres, of the friend who was drawn last
};

/// Children of the element.
enum Stamp : u32
{
    Standing,
    NeedsHelp,
    Dead,
    Arrow,
    Name,
};
}
static TeamDisplay sTeam;
static SoundHandle sDownSound = kNoSound; // plays while a friend is down

void SilenceTeamMates()
{
    StopSound(&sDownSound);
}

void ResetTeamMates()
{
    SilenceTeamMates();
    sTeam = {};
}

static void Tell(News news, EntityId player, NameHash sound)
{
    constexpr f32 kShownTime = 4; // seconds
    sTeam.mTimeLeft[news] = kShownTime;
    sTeam.mWho[news] = player;
    PlaySound({.mEvent = FindSoundEvent(sound)});
}

/// Returns whether the player has just changed teams. That kills his character, which is no loss for his new team.
static bool HasJustChangedTeam(EntityId player)
{
    constexpr f32 kMoment = 2; // seconds
    const PlayerInfoRecord *record = FindPlayerRecord(player);
    return record && record->mTeamChangeTime >= 0 && gFrameTimer.mGameClock - record->mTeamChangeTime < kMoment;
}

static void FollowMate(TeamMate &mate, const ActorClient &character)
{
    constexpr u32 kLeastFrames = 15; // ignores friends who were down for a shorter time
    const bool isAlive = character.IsAlive(), isDown = isAlive && character.IsDowned();
    if (mate.mIsAlive && !isAlive && !HasJustChangedTeam(mate.mPlayer))
    {
        Tell(HasDied, mate.mPlayer, gHUDTuning.mFriendLostSound);
    }
    else if (isDown && !mate.mIsDown)
    {
        Tell(IsDown, mate.mPlayer, gHUDTuning.mFriendLostSound);
    }
    else if (isAlive && !isDown && mate.mDownFrames >= kLeastFrames)
    {
        Tell(IsUpAgain, mate.mPlayer, gHUDTuning.mFriendUpSound);
        sTeam.mTimeLeft[IsDown] = 0; // the news that he is down is out of date
    }
    mate.mIsAlive = isAlive;
    mate.mIsDown = isDown;
    mate.mDownFrames = isDown ? mate.mDownFrames + 1 : 0;
}

/// Calls visit(player, character) for every other player who has a character.
template <class Visit>
static void VisitOthers(Visit &&visit)
{
    for (const PlayerInfoClient *other : GetPlayerInfoClients())
    {
        const ActorClient *character =
            other->GetId() != GetLocalPlayerEntityId() ? FindActorClient(other->mState.mCharacter) : nullptr;
        if (character)
        {
            visit(other->GetId(), *character);
        }
    }
}

static bool IsFriend(const ActorClient &character, const ActorClient &player)
{
    return IsAdversarialGame()
               ? IsTeamGameType(gGameSettings.mMode) && character.GetActorTeam() == player.GetActorTeam()
               : true;
}

/// Frees the entries of players who have left.
static void ForgetWhoHasLeft()
{
    for (TeamMate &mate : sTeam.mMates)
    {
        if (mate.mPlayer != kNoEntity && !GetPlayerInfoClients().FindClassInstance(mate.mPlayer))
        {
            mate = {};
        }
    }
}

static void FollowDownSound()
{
    const bool seesScene = SeesCutscene(); // during cutscenes nobody could help
    const bool isAnyDown = !seesScene && std::ranges::any_of(sTeam.mMates, &TeamMate::mIsDown);
    if (isAnyDown && sDownSound == kNoSound)
    {
        PlaySound({.mEvent = FindSoundEvent(gHUDTuning.mFriendDownSound), .mOutHandle = &sDownSound});
    }
    else if (!isAnyDown)
    {
        StopSound(&sDownSound);
    }
}

void UpdateTeamMates(const ActorClient &player, f32 seconds)
{
    if (!IsMultiplayerGame())
    {
        return;
    }
    ForgetWhoHasLeft();
    VisitOthers(
        [&](EntityId id, const ActorClient &character)
        {
            const auto isHis = [id](const TeamMate &mate) { return mate.mPlayer == id; };
            const auto isFree = [](const TeamMate &mate) { return mate.mPlayer == kNoEntity; };
            TeamMate *end = std::end(sTeam.mMates);
            TeamMate *mate = std::find_if(sTeam.mMates, end, isHis);
            mate = mate != end ? mate : std::find_if(sTeam.mMates, end, isFree);
            if (mate != end && IsFriend(character, player))
            {
                if (mate->mPlayer != id)
                {
                    *mate = {.mPlayer = id, .mIsAlive = character.IsAlive()}; // his state on joining is no news
                }
                FollowMate(*mate, character);
            }
            else if (mate != end && mate->mPlayer == id)
            {
                *mate = {}; // he has changed teams
            }
        });
    FollowDownSound();
    bool isShown = false;
    for (u32 news = 0; news < NewsCount; ++news)
    {
        sTeam.mIsShown[news] = !isShown && sTeam.mTimeLeft[news] > 0;
        sTeam.mTimeLeft[news] -= sTeam.mIsShown[news] ? seconds : 0;
        isShown |= sTeam.mIsShown[news];
    }
}

// Console commands for the pages

const char16_t *GetPlayerName(EntityId player)
{
    const PlayerInfoRecord *record = FindPlayerRecord(player);
    return !record ? u"" : record->mClientName[0] ? record->mClientName : record->mLocalName;
}

static bool PrintWho()
{
    const bool *shown = std::find(sTeam.mIsShown, std::end(sTeam.mIsShown), true);
    return ConsolePrintLine(shown != std::end(sTeam.mIsShown) ? GetPlayerName(sTeam.mWho[shown - sTeam.mIsShown])
                                                              : u"");
}

/// Prints whom the dead player is watching.
static bool PrintWatchedFriend()
{
    const PlayerObject *player = GetLocalPlayer();
    const ActorClient *watched = player ? FindActorClient(player->mCamera.GetWatchedFriend()) : nullptr;
    return watched && ConsolePrint(GetMenuText("Match.Watching"), GetPlayerName(watched->GetPlayerId()));
}

/// Fades distant friends in matches, where the signs reach less far.
static f32 GetMateAlpha(f32 distance)
{
    constexpr f32 kNear = 10, kRange = 100, kLeast = 0.1f;
    return IsAdversarialGame() ? std::max(1 - std::max(distance - kNear, 0.0f) / kRange, kLeast) : 1;
}

/// Draws the name only if the player looks towards the friend.
static void DrawName(const CustomElement &element, const char16_t *name, const Vector2 &middle, const Vector3 &way,
                     f32 alpha)
{
    constexpr f32 kCone = 16 * kDegree;
    const f32 length = Length3(way);
    const f32 ahead = length > 0 ? Dot3(way, GetCurrentView().mOrientation.GetForward()) / length : 1;
    const f32 angle = std::acos(ClampValue(ahead, -1, 1));
    TextElement *text = AsText(element.GetChild(Name));
    if (!text || angle >= kCone)
    {
        return;
    }
    const Vector2 half = GetRectSize(text->GetRect()) * 0.5f;
    text->SetTextElementText(name);
    text->mColour.w = alpha * (1 - angle / kCone);
    text->DrawContent(element.GetDrawMask(), {middle - half, middle + half});
}

static void DrawMate(const CustomElement &element, EntityId id, const ActorClient &mate, const ActorClient &player)
{
    constexpr f32 kFar = 50; // metres
    const bool isDead = !mate.IsAlive(), needsHelp = !isDead && mate.IsDowned();
    const ImageElement *sign = AsImage(element.GetChild(isDead ? Dead : needsHelp ? NeedsHelp : Standing));
    const ImageElement *arrow = AsImage(element.GetChild(Arrow));
    if (!sign || !arrow)
    {
        return;
    }
    const f32 distance = Length3(mate.GetPosition() - player.GetPosition());
    const f32 alpha = gHUD.mGlobalAlpha * GetMateAlpha(distance);
    sTeam.mNeedsHelp = needsHelp;
    sTeam.mDistance = ClampToUnit(distance / kFar);
    const Vector3 anchor = FindTagAnchor(mate);
    const ScreenPlace place = FindSignPlace(element, anchor);
    if (!place.mIsSeen)
    {
        if (needsHelp)
        {
            DrawPlaceSign(*arrow, place.mPoint, place.mAngle, alpha);
        }
        return;
    }
    const f32 half = GetRectSize(sign->GetRect()).y / 2;
    DrawPlaceSign(*sign, place.mPoint - Vector2{0, half}, 0, alpha);
    DrawName(
        element, GetPlayerName(id), place.mPoint - Vector2{0, 3.2f * half}, anchor - GetCurrentView().mPosition, alpha);
}

static bool DrawTeamMates()
{
    const CustomElement *element = GetCurrentCustomElement();
    const ActorClient *player = element && MayShowPlaces() && IsMultiplayerGame() ? FindLocalPlayerActor() : nullptr;
    if (player)
    {
        VisitOthers(
            [&](EntityId id, const ActorClient &character)
            {
                if (IsFriend(character, *player))
                {
                    DrawMate(*element, id, character, *player);
                }
            });
    }
    return true;
}

void RegisterTeamMates()
{
    ResetTeamMates();
    constexpr const char16_t *kNews[] = {
        u"DV2.HUD.DisplayKOedNotification", u"DV2.HUD.DisplayDiedNotification", u"DV2.HUD.DisplayRevivedNotification"};
    for (u32 news = 0; news < NewsCount; ++news)
    {
        RegisterBoolVariable(kNews[news], &sTeam.mIsShown[news]);
    }
    RegisterBoolVariable(u"DV2.HUD.BuddyIsIncap", &sTeam.mNeedsHelp);
    RegisterFloatVariable(u"DV2.HUD.BuddyDistanceParametric", &sTeam.mDistance, 0, 1);
    RegisterCommand(u"DV2.HUD.PopulateRevivedNotification", PrintWho);
    RegisterCommand(u"DV2.HUD.RenderWatchedFriend", PrintWatchedFriend);
    RegisterCommand(u"DV2.HUD.RenderBuddyPosition", DrawTeamMates);
}
}
