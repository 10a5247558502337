/*
 * Tags move between a count in the player's score record, a pickup on the ground and the score. A
 * character who falls or changes teams turns his count into one pickup, which sTags lists with its
 * time. UpdateTags first banks the counts of players at their own base, then offers the lying tags
 * to players within reach, and last drops entries whose pickup is taken, gone or too old.
 */
#include "game/match/tags.h"

#include "core/containers/dynamic_array.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_lists.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/match_score.h"
#include "game/characters/player_info.h"
#include "game/match/flags.h"
#include "game/match/match.h"
#include "game/objects/pickup.h"
#include "play/game_settings.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct LyingTag
{
    EntityId mPickup = kNoEntity;
    f32 mTime = 0; // game clock
};
DynamicArray<LyingTag> sTags;
}

static bool ArePlayedFor()
{
    return GetGameModeTraits(gGameSettings.mMode).mHasTags;
}

static u8 &GetTagsInHand(PlayerInfoRecord &player)
{
    return player.mScore.mOfModes[static_cast<u32>(ModeCounter::TagsInHand)];
}

void ForgetTags()
{
    sTags.ClearBuffer();
}

/// Drops the character's tags, with his own if he has fallen.
static void Leave(const Actor &character, bool hasFallen, const Actor *killer)
{
    PlayerInfoRecord *record = ArePlayedFor() ? FindPlayerRecord(character.mPlayer) : nullptr;
    // Empties his hand while reading it, so the same tags can't be dropped twice, as when he
    // changes teams and is then killed for it. hasFallen counts as 1: a victim with 2 in hand
    // leaves one pickup of 3, a living player with none leaves nothing.
    const u8 lost = record ? std::exchange(GetTagsInHand(*record), u8(0)) : u8(0);
    if (!record || lost + hasFallen == 0)
    {
        return;
    }
    CountForMode(*record, ModeCounter::TagsLost, lost);
    const PickupRequest request = {.mBlueprint = kTagPickup,
                                   .mPosition = character.GetPosition() + kWorldUp * 0.6f,
                                   .mVelocity = kWorldUp * 1.5f,
                                   .mQuantity = lost + hasFallen,
                                   .mTeam = static_cast<u32>(character.GetActorTeam()),
                                   .mOwner = character.mPlayer};
    if (PickupObject *tag = SpawnPickup(request))
    {
        tag->mSecondPlayer = killer ? killer->mPlayer : kNoEntity;
        sTags.GrowAndAppend({tag->GetId(), gFrameTimer.mGameClock});
    }
}

void LeaveTag(const Actor &victim, const Actor *killer)
{
    Leave(victim, true, killer);
}

void DropTagsOf(const Actor &character)
{
    Leave(character, false, nullptr);
}

static bool IsOwnTag(const PickupContent &tag, const Actor &character)
{
    const i32 team = character.GetActorTeam();
    return tag.mOwner == character.mPlayer || (team != kNoTeam && team == i32(tag.mTeam));
}

void TouchTag(PickupObject &tag, const Actor &character)
{
    PlayerInfoRecord *record = FindPlayerRecord(character.mPlayer);
    if (!record || tag.IsTaken() || character.GetHealth() <= 0 || !IsMatchRunning())
    {
        return;
    }
    // Comes before the limit in hand, so a player with full hands can still remove a friend's tag.
    // The whole pickup goes, with any tags the victim had collected.
    if (IsOwnTag(tag.GetContent(), character))
    {
        tag.Take();
        return;
    }
    u8 &inHand = GetTagsInHand(*record);
    // Takes only what fits under kMostTags. With 2 in hand, a pickup of 4 gives min(4, 3 - 2) = 1
    // and stays with 3; with 3 in hand the pickup is left as it is.
    const i32 count = std::min(tag.GetContent().mQuantity, i32(kMostTags) - inHand);
    if (count <= 0)
    {
        return;
    }
    inHand = static_cast<u8>(inHand + count);
    CountForMode(*record, ModeCounter::TagsCollected, static_cast<u8>(count));
    // The killer gets an assist for a touch that collects something, however many tags it was, but
    // not if he is the collector.
    PlayerInfoRecord *helper = FindPlayerRecord(tag.mSecondPlayer);
    if (helper && helper != record)
    {
        CountForMode(*helper, ModeCounter::TagAssists);
    }
    const i32 rest = tag.GetContent().mQuantity - count; // for others, or for him when he comes back
    rest > 0 ? tag.SetQuantity(rest) : tag.Take();
}

static void BankTags(const Actor &character)
{
    PlayerInfoRecord *record = FindPlayerRecord(character.mPlayer);
    if (record && GetTagsInHand(*record) != 0 && character.GetHealth() > 0 && IsAtOwnBase(character))
    {
        AddMatchPoints(*record, std::exchange(GetTagsInHand(*record), u8(0)));
    }
}

// Tests across and up separately: a tag 1.0 m away and 1.2 m higher is in reach, one 1.2 m away on
// the same floor isn't.
static bool IsInReach(const Actor &character, const Vector3 &place)
{
    constexpr f32 kReach = 1.1f, kLevel = 1.5f; // metres
    const Vector3 way = place - character.GetPosition();
    return std::hypot(way.x, way.z) < kReach && std::fabs(way.y) < kLevel;
}

void UpdateTags()
{
    constexpr f32 kLongest = 40; // seconds that it lies there
    if (!ArePlayedFor())
    {
        return;
    }
    // Banking comes first, so hands emptied at the base have room for a tag in the same frame.
    for (const Actor *character : GetActors())
    {
        if (character->mPlayer != kNoEntity)
        {
            BankTags(*character);
        }
    }
    // Counts down because entries are removed on the way: removing i leaves the lower ones, still
    // to be visited, in place.
    for (u32 i = sTags.GetCount(); i-- > 0;)
    {
        PickupObject *tag = GetPickups().FindClassInstance(sTags[i].mPickup);
        for (const Actor *character : GetActors())
        {
            if (tag && character->mPlayer != kNoEntity && IsInReach(*character, tag->GetPosition()))
            {
                TouchTag(*tag, *character);
            }
        }
        const bool isOld = gFrameTimer.mGameClock - sTags[i].mTime > kLongest;
        if (tag && isOld && !tag->IsTaken())
        {
            tag->Take();
        }
        if (!tag || tag->IsTaken())
        {
            sTags.RemoveArrayElements(i);
        }
    }
}
}
