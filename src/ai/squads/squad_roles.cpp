// Assigns targets and roles to the members of a squad.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/squads/squad.h"
#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/property_names.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
namespace
{
constexpr f32 kPeriod = 2;  // seconds for which a member keeps his target
constexpr f32 kWorthIt = 6; // metres: a member only switches to targets this near
constexpr i32 kEnough = 2;  // attackers for a downed player
constexpr u32 kUnlimited = ~0u;

constexpr NameHash kGoesFirst = 0x0AA86375; // blueprint attribute of the member

f32 SquaredDistance(const SquadMember &member, const SquadTarget &target)
{
    const Vector3 way = member.mPosition - target.mSourcePosition;
    return Dot3(way, way);
}

bool IsOfKind(const SquadMember &member, NameHash kind)
{
    const Actor *actor = FindActor(member.mEntity);
    return actor && GetBlueprintBool(FindObjectBlueprint(*actor), kind, false);
}

bool IsBigOrSuicidal(const Actor &actor)
{
    return actor.GetCharacterType() == CharacterType::Suicide || actor.GetCharacterType() == CharacterType::Big;
}

/// Counts attackers from all squads. Big and suicidal characters don't count, as they never wait for others.
i32 CountAttackers(EntityId target)
{
    i32 count = 0;
    for (const Squad *squad : GetSquads())
    {
        for (const SquadMember &member : squad->GetMembers())
        {
            const Actor *actor = member.mTarget == target ? FindActor(member.mEntity) : nullptr;
            count += actor && actor->GetHealth() > 0 && !IsBigOrSuicidal(*actor);
        }
    }
    return count;
}

/// True if the target is a downed player who has enough other attackers.
bool IsLeftToOthers(const Actor &member, const Actor *target)
{
    return target && target->mPlayer != kNoEntity && target->GetPosture() == Posture::Down &&
           (IsBigOrSuicidal(member) || CountAttackers(target->GetId()) > kEnough);
}

/// All members have a role unless they are away.
bool HasRole(const SquadMember &member)
{
    return member.mIsThere && member.mRole != SquadRole::Away;
}

bool IsFree(const SquadMember &member)
{
    return member.mRole == SquadRole::Support || member.mRole == SquadRole::Open;
}

/// Number of members for each target.
u32 GetQuota(u32 limit, u32 members, u32 targets)
{
    return targets == 0 ? 0 : limit == kUnlimited ? members : (limit + targets - 1) / targets;
}
}

void Squad::ChooseTarget(SquadMember &member)
{
    const Actor &actor = *FindActor(member.mEntity);
    const CharacterPerceptionBrain *brain = GetCharacterBrain(actor);
    const SquadTarget *best = nullptr;
    bool isBestPreferred = false;
    f32 bestDistance = 1e30f;
    DynamicArray<EntityId> players;
    const auto isLeftAlone = [&](EntityId target)
    { return (brain && brain->ExcludesEntity(target)) || IsLeftToOthers(actor, FindActor(target)); };
    for (const SquadTarget &target : mTargets)
    {
        const Actor *other = FindActor(target.mTarget);
        if (isLeftAlone(target.mTarget))
        {
            continue;
        }
        if (brain && other && other->mPlayer != kNoEntity)
        {
            players.GrowAndAppend(target.mTarget);
        }
        const bool isPreferred = brain && brain->PrefersEntity(target.mTarget);
        const f32 distance = SquaredDistance(member, target);
        if (isBestPreferred ? isPreferred && distance < bestDistance : isPreferred || distance < bestDistance)
        {
            best = &target;
            isBestPreferred = isPreferred;
            bestDistance = distance;
        }
    }
    const bool isFar = bestDistance > kWorthIt * kWorthIt;
    EntityId chosen = best ? best->mTarget : kNoEntity;
    if (best && isFar && member.mTarget != kNoEntity && FindSquadTarget(member.mTarget) && !isLeftAlone(member.mTarget))
    {
        chosen = member.mTarget;
    }
    else if (best && isFar && !isBestPreferred && !players.IsEmpty() && member.mTarget == kNoEntity)
    {
        chosen = players[u32(RandomIntInRange(0, 100)) % players.GetCount()];
    }
    member.mTarget = chosen;
    member.mRole = SquadRole::Open;
}

/// Counts the members with a role, in total and for this target.
struct RoleCount
{
    RoleCount(Span<SquadMember *const> members, const SquadTarget &target, SquadRole role)
    {
        for (const SquadMember *member : members)
        {
            const bool counts = member->mRole == role && !(role == SquadRole::Front && member->mWantsRole);
            mAll += counts;
            mHere += counts && member->mTarget == target.mTarget;
        }
    }

    u32 mAll = 0, mHere = 0;
};

/// Gives a role to free members, nearest or farthest first, until the limit or the quota is reached.
static void FillRole(Span<SquadMember *const> members, const SquadTarget &target, SquadRole role, u32 limit, u32 quota,
                     RoleCount count, bool leavesOutTurns)
{
    while (count.mHere < quota && (limit == kUnlimited || count.mAll < limit))
    {
        SquadMember *best = nullptr;
        bool isBestFirst = false;
        f32 bestDistance = 0;
        for (SquadMember *member : members)
        {
            if (!IsFree(*member) || (leavesOutTurns && IsOfKind(*member, kTakesTurns)))
            {
                continue;
            }
            const bool isFirst = IsOfKind(*member, kGoesFirst);
            const f32 distance = SquaredDistance(*member, target);
            const bool isBetter = role == SquadRole::Front ? distance < bestDistance : distance > bestDistance;
            if (!best || (isFirst != isBestFirst ? isFirst : isBetter))
            {
                best = member;
                isBestFirst = isFirst;
                bestDistance = distance;
            }
        }
        if (!best)
        {
            return;
        }
        best->mRole = role;
        ++count.mAll;
        ++count.mHere;
    }
}

/// Keeps a third of the members who take turns at the front, and relieves those who have been there long enough.
/// Returns false if there are too few of them.
static bool TakeTurns(Span<SquadMember *const> members, const SquadTarget &target)
{
    DynamicArray<SquadMember *> front, others;
    bool isSomebodyTired = false;
    for (SquadMember *member : members)
    {
        if (member->mTarget == target.mTarget && IsOfKind(*member, kTakesTurns))
        {
            (member->mRole == SquadRole::Front ? front : others).GrowAndAppend(member);
            isSomebodyTired |= member->mWantsRole;
        }
    }
    const u32 count = front.GetCount() + others.GetCount();
    if (count < 3)
    {
        return false;
    }
    for (u32 i = front.GetCount(); isSomebodyTired && i > 0; --i)
    {
        if (SquadMember *member = front[i - 1]; member->mWantsRole)
        {
            member->mWantsRole = false;
            if (CharacterAiController *mind = GetCharacterMind(*FindActor(member->mEntity)))
            {
                mind->mMemory.mHasModeChanged = true; // acknowledges his request
            }
            others.GrowAndAppend(member);
            front.RemoveArrayElements(i - 1);
        }
    }
    for (u32 inFront = front.GetCount(); inFront < count / 3; ++inFront)
    {
        u32 next = 0;
        for (u32 i = 1; i < others.GetCount() && !others[next]->mWantsRole; ++i)
        {
            const bool isFarther = SquaredDistance(*others[i], target) > SquaredDistance(*others[next], target);
            next = others[i]->mWantsRole || isFarther ? i : next;
        }
        others[next]->mWantsRole = false;
        others[next]->mRole = SquadRole::Front;
        others.RemoveArrayElements(next);
    }
    for (SquadMember *member : others)
    {
        member->mRole = SquadRole::Support;
    }
    return true;
}

void Squad::ShareOutRoles(const SquadTarget &target)
{
    DynamicArray<SquadMember *> all;
    for (SquadMember &member : mMembers)
    {
        if (HasRole(member))
        {
            all.GrowAndAppend(&member);
        }
    }
    const Span<SquadMember *const> members = all;
    const RoleCount inFront(members, target, SquadRole::Front), inRear(members, target, SquadRole::Rear);
    const bool takeTurns = TakeTurns(members, target);
    const auto quota = [&](u32 limit) { return GetQuota(limit, mMembers.GetCount(), mTargets.GetCount()); };
    FillRole(members, target, SquadRole::Front, GetFrontLimit(), quota(GetFrontLimit()), inFront, takeTurns);
    FillRole(members, target, SquadRole::Rear, GetRearLimit(), quota(GetRearLimit()), inRear, takeTurns);
    for (SquadMember *member : members)
    {
        const bool isOver = member->mRole == SquadRole::Front && member->mWantsRole;
        if ((isOver || member->mRole == SquadRole::Open) && !(takeTurns && IsOfKind(*member, kTakesTurns)))
        {
            member->mRole = SquadRole::Support;
        }
    }
}

void Squad::TellMember(const SquadMember &member)
{
    Actor *actor = FindActor(member.mEntity);
    if (!actor)
    {
        return;
    }
    if (member.mRole != SquadRole::Away)
    {
        actor->SetProperty(MindProperty::kRole,
                           MakeValue(&TypedValue::AssignEnumValue, EnumValue{u32(member.mRole), kSquadRoleType}));
    }
    actor->SetProperty(MindProperty::kGivenTarget, MakeValue(&TypedValue::AssignEntityIdValue, member.mTarget));
    if (const SquadTarget *target = FindSquadTarget(member.mTarget))
    {
        actor->SetProperty(MindProperty::kGivenTargetPlace,
                           MakeValue(&TypedValue::AssignVector3Value, target->mPerceivedPosition));
    }
}

void Squad::AssignSquadTargets()
{
    const bool isTime = gFrameTimer.mScaledTime - mLastAssignTime > kPeriod;
    for (SquadMember &member : mMembers)
    {
        const Actor *actor = FindActor(member.mEntity);
        if (!actor || actor->mPlayer != kNoEntity || actor->mFlags.mIsTaken || !HasRole(member))
        {
            continue;
        }
        if (member.mTarget != kNoEntity && !FindSquadTarget(member.mTarget))
        {
            member.mTarget = kNoEntity;
            member.mRole = SquadRole::Open;
        }
        if (member.mTarget == kNoEntity || (isTime && member.mRole != SquadRole::Rear))
        {
            ChooseTarget(member);
        }
    }
    mLastAssignTime = gFrameTimer.mScaledTime;
    for (const SquadTarget &target : mTargets)
    {
        ShareOutRoles(target);
    }
    for (const SquadMember &member : mMembers)
    {
        TellMember(member);
    }
}
}
