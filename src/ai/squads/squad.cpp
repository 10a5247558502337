#include "ai/squads/squad.h"

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/volume_base.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/property_names.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
constexpr u32 kSquadVersion = 5, kMemberVersion = 2, kTargetVersion = 5;
constexpr u16 kFirstNewsEvent = 10020; // the first sighting that members share

constexpr NameHash kHasCompany = 0x70834430, kIsCountdownOver = 0x75510D04;

enum StoredFlags : u32
{
    IsTeamSquad = 0x1,
    HasHadMembers = 0x4,
    MustAssign = 0x8,
    KeepsTargets = 0x10,
    OtherKeepsTargets = 0x20,
    AnswersCompany = 0x40,
    HasSharedFirst = 0x80,
};

struct TeamSquad
{
    NameHash mTeam;
    EntityId mSquad;
};
}

static constinit ClassInstanceTable<Squad> sSquads{16};
static TeamSquad sTeamSquads[] = {
    {0x5CB7CF93, kNoEntity}, {0xB587E586, kNoEntity}, {kDeadTeam, kNoEntity}, {0x6DEE1DC7, kNoEntity}};

const ClassInstanceTable<Squad> &GetSquads()
{
    return sSquads;
}

/// Returns null if another squad has got the team squad's id by now.
static Squad *FindSquadOf(const TeamSquad &team)
{
    Squad *squad = sSquads.FindClassInstance(team.mSquad);
    return squad && squad->IsOfWholeTeam() && squad->GetTeam() == team.mTeam ? squad : nullptr;
}

Squad *FindFactionSquad(NameHash team)
{
    for (const TeamSquad &each : sTeamSquads)
    {
        if (each.mTeam == team)
        {
            return FindSquadOf(each);
        }
    }
    return nullptr;
}

Squad *GetActorSquad(const Actor &actor)
{
    Squad *squad = sSquads.FindClassInstance(actor.mSquad);
    return squad ? squad : FindFactionSquad(actor.GetTeam());
}

Squad::Squad(u16 classId, EntityId id) : BaseEntity(classId, id), mLastAssignTime(gFrameTimer.mScaledTime)
{
    RemoveFromSyncTable(*this);
    sSquads.AddClassInstance(*this);
}

Squad::~Squad()
{
    sSquads.RemoveClassInstance(*this);
}

void Squad::MakeTeamSquad()
{
    mIsTeamSquad = true;
    for (TeamSquad &each : sTeamSquads)
    {
        if (each.mTeam == mTeam && !FindSquadOf(each))
        {
            each.mSquad = GetId();
        }
    }
}

void Squad::SetRoleLimits(u32 front, u32 rear)
{
    mSettings[0] = front;
    mSettings[4] = rear;
}

void Squad::Shutdown()
{
    mMembers.ClearBuffer();
    mTargets.ClearBuffer();
    BaseEntity::Shutdown();
}

void Squad::ReapplyState()
{
    mAnswersCompany = true; // until level logic says otherwise
    BaseEntity::ReapplyState();
}

// Members

SquadMember *Squad::FindSquadMember(EntityId character)
{
    for (SquadMember &member : mMembers)
    {
        if (member.mEntity == character)
        {
            return &member;
        }
    }
    return nullptr;
}

bool Squad::IsEligibleMember(EntityId character) const
{
    const Actor *actor = FindActor(character);
    return actor && actor->GetTeam() == mTeam;
}

void Squad::AddMember(EntityId character)
{
    Actor *actor = FindActor(character);
    if (!actor || FindSquadMember(character) || !mMembers.GrowAndAppend({.mEntity = character}))
    {
        return;
    }
    mMustAssign = true;
    actor->SetCharacterSquad(GetId());
}

void Squad::RemoveMember(EntityId character)
{
    SquadMember *member = FindSquadMember(character);
    if (!member)
    {
        return;
    }
    mMustAssign |= member->mTarget != kNoEntity;
    mMembers.RemoveArrayElements(u32(member - mMembers.GetData()));
    mHasSharedFirst &= !mMembers.IsEmpty();
    if (Actor *actor = FindActor(character); actor && actor->GetHealth() > 0)
    {
        actor->SetCharacterSquad(kNoEntity);
    }
}

static bool IsLiveMember(const SquadMember &member)
{
    const Actor *actor = FindActor(member.mEntity);
    return actor && actor->IsActive() && actor->GetHealth() > 0;
}

u32 Squad::CountLiveMembers() const
{
    u32 count = 0;
    for (const SquadMember &member : mMembers)
    {
        count += IsLiveMember(member);
    }
    return count;
}

void Squad::RefreshMembers()
{
    if (mRefreshFrame == gFrameTimer.mFrameCounter)
    {
        return;
    }
    mRefreshFrame = gFrameTimer.mFrameCounter;
    for (u32 i = mMembers.GetCount(); i > 0; --i)
    {
        if (!FindActor(mMembers[i - 1].mEntity))
        {
            RemoveMember(mMembers[i - 1].mEntity); // the entity is gone, whether it died or not
        }
    }
    for (SquadMember &member : mMembers)
    {
        Actor *actor = FindActor(member.mEntity);
        member.mIsThere = true;
        member.mPosition = actor->GetPosition();
        member.mWantsRole = false;
        TypedValue value;
        EnumValue role;
        bool isTaken = true;
        if (actor->GetProperty(MindProperty::kRoleNow, value, nullptr) && value.GetEnumValue(role))
        {
            member.mRole = SquadRole(role.mValue);
        }
        member.mWantsRole =
            actor->GetProperty(MindProperty::kIsRoleNew, value, nullptr) && value.GetBoolValue(isTaken) && !isTaken;
    }
}

bool Squad::GetPosition(Vector3 &outPosition) const
{
    outPosition = mCentre;
    return !mMembers.IsEmpty();
}

// Known targets

SquadTarget *Squad::FindSquadTarget(EntityId target)
{
    for (SquadTarget &each : mTargets)
    {
        if (each.mTarget == target)
        {
            return &each;
        }
    }
    return nullptr;
}

void Squad::ShareSquadSighting(const PerceptionRecord &record, EntityId reporter)
{
    if (SquadTarget *known = FindSquadTarget(record.mEntity))
    {
        known->Take(record, reporter);
    }
    else
    {
        SquadTarget target;
        target.mTarget = record.mEntity;
        target.Take(record, reporter);
        mMustAssign |= mTargets.GrowAndAppend(target);
    }
    if (!mHasSharedFirst && mMembers.GetCount() > 1)
    {
        mHasSharedFirst = true;
        FireEvent(kFirstNewsEvent);
    }
}

void Squad::ForgetTarget(EntityId target)
{
    if (const SquadTarget *known = FindSquadTarget(target))
    {
        mTargets.RemoveArrayElements(u32(known - mTargets.GetData()));
        mMustAssign |= std::any_of(
            mMembers.begin(), mMembers.end(), [target](const SquadMember &member) { return member.mTarget == target; });
    }
}

bool Squad::HasExpired(const SquadTarget &target) const
{
    constexpr f32 kWithoutReporter = 240; // seconds
    const Actor *actor = FindActor(target.mTarget);
    if (!FindEntity(target.mTarget) ||
        (actor && actor->GetTeam() != mTeam && (actor->GetHealth() <= 0 || !actor->IsActive())) ||
        CountLiveMembers() == 0)
    {
        return true;
    }
    if (!ForgetsPercepts())
    {
        return false;
    }
    const Actor *reporter = FindActor(target.mReporter);
    const CharacterPerceptionBrain *brain = reporter ? GetCharacterBrain(*reporter) : nullptr;
    f32 memory = kWithoutReporter;
    if (brain)
    {
        const SensesSettings &settings = brain->GetSettings();
        memory = target.mOrigin == PerceptionOrigin::Seen    ? settings.mForgetsSeen
                 : target.mOrigin == PerceptionOrigin::Heard ? settings.mForgetsHeard
                                                             : settings.mForgetsTouched;
    }
    return memory < target.GetAge();
}

void Squad::UpdateTargets()
{
    for (u32 i = mTargets.GetCount(); i > 0; --i)
    {
        const SquadTarget target = mTargets[i - 1];
        if (HasExpired(target))
        {
            ForgetTarget(target.mTarget);
            continue;
        }
        for (const SquadMember &member : mMembers)
        {
            const Actor *actor = FindActor(member.mEntity);
            CharacterPerceptionBrain *brain = actor ? GetCharacterBrain(*actor) : nullptr;
            if (brain && member.mEntity != target.mReporter && IsLiveMember(member) &&
                (member.mTarget == kNoEntity || member.mTarget == target.mTarget))
            {
                HearSquadReport(*brain, target);
            }
        }
    }
}

// Per-frame update

void Squad::RestFromThrowing()
{
    constexpr NameHash kThrowRest = 0xC8FD23A3;
    mCountdown = GetBlueprintFloat(GetAIRulesBlueprint(), kThrowRest, 5);
}

void Squad::Update()
{
    constexpr f32 kPeriod = 2; // seconds
    RefreshMembers();
    mCentre = {};
    u32 present = 0;
    bool isAsked = false;
    for (const SquadMember &member : mMembers)
    {
        mCentre = member.mIsThere ? mCentre + member.mPosition : mCentre;
        present += member.mIsThere;
        isAsked |= member.mWantsRole;
    }
    mCentre = present != 0 ? mCentre * (1 / f32(present)) : Vector3();
    mHasHadMembers |= CountLiveMembers() != 0;
    UpdateTargets();
    mCountdown = std::max(mCountdown - gFrameTimer.mScaledFrameTime, 0.0f);
    if (mMustAssign || isAsked || gFrameTimer.mScaledTime - mLastAssignTime > kPeriod)
    {
        AssignSquadTargets();
        mMustAssign = false;
    }
}

// Properties and messages

bool Squad::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case PositionProperty:
    {
        EntityId asked = kNoEntity;
        const SquadMember *member = query && query->GetEntityIdValue(asked) ? FindSquadMember(asked) : nullptr;
        outValue.AssignVector3Value(member ? member->mPosition : mCentre);
        return CountLiveMembers() != 0;
    }
    case kHasCompany:
        outValue.AssignBoolValue(mAnswersCompany && CountLiveMembers() >= 2);
        return true;
    case kIsCountdownOver:
        outValue.AssignBoolValue(mCountdown <= 0);
        return true;
    default:
        return BaseEntity::GetProperty(key, outValue, query);
    }
}

bool Squad::SetProperty(NameHash key, const TypedValue &value)
{
    return key == kHasCompany ? value.GetBoolValue(mAnswersCompany) : BaseEntity::SetProperty(key, value);
}

/// Members may leave during the calls.
void Squad::PassToMembers(const EntityMessage &message, bool isForActiveOnly)
{
    for (u32 i = mMembers.GetCount(); i > 0; --i)
    {
        const Actor *actor = i <= mMembers.GetCount() ? FindActor(mMembers[i - 1].mEntity) : nullptr;
        const bool isPlayer = actor && actor->mPlayer != kNoEntity;
        if (actor && !(isForActiveOnly && isPlayer) && !(message.mId == MessageId::Activate && actor->GetHealth() <= 0))
        {
            RepostEntityMessage(message, actor->GetId(), GetId());
        }
    }
}

bool Squad::HandleJoin(const EntityMessage &message)
{
    const auto *join = message.GetPayload<JoinSquadPayload>();
    if (!join)
    {
        return true;
    }
    const EntityId character = join->mMember;
    if (join->mJoins != 1)
    {
        RemoveMember(character);
    }
    else if (!FindSquadMember(character) && IsEligibleMember(character))
    {
        if (Squad *before = sSquads.FindClassInstance(FindActor(character)->mSquad))
        {
            before->RemoveMember(character);
        }
        AddMember(character);
    }
    return true;
}

bool Squad::HandleMessage(const EntityMessage &message)
{
    constexpr auto kFirstForMembers = MessageId(0x801B), kSecondForMembers = MessageId(0x801C);
    switch (message.mId)
    {
    case MessageId::Activate:
        PassToMembers(message, true);
        break;
    case MessageId::Deactivate:
        PassToMembers(message, true);
        mTargets.TruncateArray(0);
        break;
    case MessageId::RemoveTarget:
        if (const auto *target = message.GetPayload<RemoveTargetPayload>())
        {
            ForgetTarget(CharacterPerceptionBrain::ResolvePlayerSlot(target->mTarget)); // or it would tell them again
        }
        [[fallthrough]];
    case MessageId::RestoreHealth:
    case MessageId::AddTarget:
    case MessageId::SetTargetFilter:
    case MessageId::SetStance:
    case kFirstForMembers:
    case kSecondForMembers:
        PassToMembers(message, false);
        return true;
    case MessageId::JoinSquad:
        return HandleJoin(message);
    case MessageId::SetSquadValue:
        if (const auto *change = message.GetPayload<KeyValuePayload>(); change && change->mKey < std::size(mSettings))
        {
            mMustAssign |= mSettings[change->mKey] != u32(change->mValue);
            mSettings[change->mKey] = u32(change->mValue);
        }
        return true;
    default:
        break;
    }
    return BaseEntity::HandleMessage(message);
}

// Records

static void TransferFields(RecordFields &fields, const SquadMember &member)
{
    const u32 version = fields.Value(kMemberVersion);
    fields(member.mEntity, member.mTarget);
    fields.Unused(version == 1 ? 9 : 0);
    fields(member.mUsesStoredPlace, member.mTargetPlace, member.mTime, member.mValue);
}

static void TransferFields(RecordFields &fields, const SquadTarget &target)
{
    const u32 version = fields.Value(kTargetVersion);
    fields(target.mTarget);
    fields.Unused(version >= 1 && version <= 3 ? 8 : 0);
    fields.Set(target.mTime, fields.Value(target.mTime - gFrameTimer.mScaledTime) + gFrameTimer.mScaledTime);
    fields(target.mPerceivedPosition);
    fields.If(version >= 3, target.mSourcePosition);
    fields(target.mOrigin);
    fields.If(version >= 2, target.mReporter);
    fields.If(version >= 5, target.mDetail);
}

void Squad::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kSquadVersion);
    BaseEntity::TransferFields(fields);
    fields(mMembers);
    const auto bit = [](bool isSet, u32 flag) { return isSet ? flag : 0; };
    const u32 flags = fields.Value(bit(mIsTeamSquad, IsTeamSquad) | bit(mHasHadMembers, HasHadMembers) |
                                   bit(mMustAssign, MustAssign) | bit(mKeepsTargets, KeepsTargets) |
                                   bit(mOtherKeepsTargets, OtherKeepsTargets) | bit(mAnswersCompany, AnswersCompany) |
                                   bit(mHasSharedFirst, HasSharedFirst));
    fields.Set(mHasHadMembers, flags & HasHadMembers);
    fields.Set(mMustAssign, flags & MustAssign);
    fields.Set(mKeepsTargets, flags & KeepsTargets);
    fields.Set(mOtherKeepsTargets, flags & OtherKeepsTargets);
    fields.Set(mAnswersCompany, flags & AnswersCompany);
    fields.Set(mHasSharedFirst, flags & HasSharedFirst);
    fields(mTargets);
    const u32 count = version >= 2 ? fields.Count(std::size(mSettings), sizeof(u32)) : 2;
    for (u32 i = 0; i < count; ++i)
    {
        const u32 index = version >= 2 ? i : i - 1;
        index < std::size(mSettings) ? fields(mSettings[index]) : fields.Unused(4);
    }
    fields.If(version >= 1, mTeam);
    fields.If(version >= 3, mCountdown);
    fields.If(version >= 4, mUsesAlternative, mOtherFrontLimit, mOtherRearLimit);
    if (fields.IsReading() && (flags & IsTeamSquad))
    {
        fields.Edit(*this).MakeTeamSquad();
    }
}
}
