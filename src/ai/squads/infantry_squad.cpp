#include "ai/squads/infantry_squad.h"

#include "ai/characters/character_controller.h"
#include "ai/squads/squad.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/turret.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kVersion = 5;

// Entities noted by members

void InfantrySquad::NoteEntity(EntityId entity)
{
    if (!IsInSquadEntityList(entity))
    {
        mNoted.GrowAndAppend({entity, gFrameTimer.mScaledTime});
    }
}

bool InfantrySquad::IsInSquadEntityList(EntityId entity) const
{
    for (const Noted &noted : mNoted)
    {
        if (noted.mEntity == entity)
        {
            return true;
        }
    }
    return false;
}

void InfantrySquad::ApplyBlueprint(const Blueprint &)
{
    if (const Blueprint *rules = GetAIRulesBlueprint())
    {
        mNotedMemory = GetBlueprintFloat(rules, 0xEDEBE965, 20);
    }
}

// Mood

void InfantrySquad::TellMood()
{
    u32 calm = 0, suspicious = 0, fighting = 0, searching = 0;
    for (const SquadMember &member : GetMembers())
    {
        const Actor *actor = FindActor(member.mEntity);
        const CharacterAiController *mind = actor ? GetCharacterMind(*actor) : nullptr;
        if (!mind)
        {
            continue;
        }
        fighting += mind->mMemory.mIsEngaged;
        calm += !mind->mMemory.mIsEngaged && mind->GetAwareness() == Awareness::Calm;
        suspicious += !mind->mMemory.mIsEngaged && mind->GetAwareness() == Awareness::Suspicious;
        searching += !mind->mMemory.mIsEngaged && mind->GetAwareness() == Awareness::Searching;
    }
    const Told before = mTold;
    if (calm == GetMembers().mCount)
    {
        mTold = {};
    }
    mTold.mSuspicion |= suspicious != 0;
    mTold.mFight |= fighting != 0;
    mTold.mSearch |= searching != 0;
    mTold.mAllCalm = !mTold.mSuspicion && !mTold.mFight && !mTold.mSearch;
    const Told now = mTold;
    const auto fireNew = [this](bool was, bool is, u16 event)
    {
        if (is && !was)
        {
            FireEvent(event);
        }
    };
    fireNew(before.mAllCalm, now.mAllCalm, EventIsCalm);
    fireNew(before.mSuspicion, now.mSuspicion, EventSuspects);
    fireNew(before.mFight, now.mFight, EventFights);
    fireNew(before.mSearch, now.mSearch, EventSearches);
}

/// True for characters who take turns at the front and do nothing else meanwhile.
static bool TakesTurns(const Actor &actor)
{
    return GetBlueprintBool(FindObjectBlueprint(actor), kTakesTurns, false);
}

// Downed members

static bool IsWaitingForHelp(const Actor *actor)
{
    return actor && actor->IsActive() && actor->GetPosture() == Posture::Down && actor->GetHealth() > 0;
}

/// Returns the character's mind if it is fit to help others, else null.
static CharacterAiController *FindHelpfulMind(const Actor *actor)
{
    const bool isFit = actor && actor->IsActive() && actor->GetHealth() > 0 && actor->GetPosture() != Posture::Down;
    return isFit ? GetCharacterMind(*actor) : nullptr;
}

static bool IsSomebodyComingFor(EntityId wounded)
{
    for (const Actor *actor : GetActors())
    {
        if (actor->mPartner == wounded && FindHelpfulMind(actor))
        {
            return true;
        }
    }
    return false;
}

/// True if a helper has room to kneel beside the character.
static bool HasRoomBeside(const Actor &actor)
{
    return actor.IsOffsetClear({1, 0, 0}) || actor.IsOffsetClear({-1, 0, 0});
}

/// Frees helpers whose partner has died.
static void ReleaseHelpers(Span<const SquadMember> members)
{
    for (const SquadMember &member : members)
    {
        Actor *actor = FindActor(member.mEntity);
        const Actor *partner = actor ? FindActor(actor->mPartner) : nullptr;
        const ActorClient *client = actor ? actor->FindClient() : nullptr;
        const bool isCarrying = client && (client->mCarriesBody || client->IsInMove());
        if ((!partner || partner->GetHealth() <= 0) && FindHelpfulMind(actor) && !isCarrying)
        {
            actor->mPartner = kNoEntity;
        }
    }
}

void InfantrySquad::FindWhoNeedsHelp()
{
    ReleaseHelpers(GetMembers());
    for (u32 i = mGivenUp.GetCount(); i > 0; --i)
    {
        if (!IsWaitingForHelp(FindActor(mGivenUp[i - 1])))
        {
            mGivenUp.RemoveArrayElements(i - 1);
        }
    }
    for (const SquadMember &member : mMembers)
    {
        const Actor *actor = FindActor(member.mEntity);
        const bool isGivenUp = std::find(mGivenUp.begin(), mGivenUp.end(), member.mEntity) != mGivenUp.end();
        if (!isGivenUp && IsWaitingForHelp(actor) && !actor->mFlags.mIsTaken && HasRoomBeside(*actor) &&
            !IsSomebodyComingFor(member.mEntity))
        {
            mToHelp = member.mEntity;
            mMustAssign = true;
            return;
        }
    }
}

void InfantrySquad::SendHelp()
{
    constexpr u32 kLeastMembers = 3; // fewer can't fight and help at the same time
    const Actor *wounded = FindActor(mToHelp);
    if (!wounded)
    {
        return;
    }
    SquadMember *helper = nullptr;
    f32 bestDistance = 1e30f;
    for (SquadMember &member : mMembers)
    {
        const Actor *actor = FindActor(member.mEntity);
        const Vector3 way = member.mPosition - wounded->GetPosition();
        if (actor != wounded && FindHelpfulMind(actor) && !actor->mFlags.mIsTaken && actor->mPartner == kNoEntity &&
            member.mRole != SquadRole::Away && !(member.mRole == SquadRole::Front && TakesTurns(*actor)) &&
            Dot3(way, way) < bestDistance)
        {
            helper = &member;
            bestDistance = Dot3(way, way);
        }
    }
    if (helper && mMembers.GetCount() >= kLeastMembers && wounded->GetHealth() > 0)
    {
        FindActor(helper->mEntity)->mPartner = mToHelp;
        helper->mRole = SquadRole::Away;
        helper->mTargetPlace = {};
        helper->mTarget = kNoEntity;
    }
    else
    {
        mGivenUp.GrowAndAppend(mToHelp);
    }
    mToHelp = kNoEntity;
}

// Mounted guns

static bool CanPointAt(const Turret &turret, const Vector3 &place)
{
    const TurretClient *client = FindTurretClient(turret.GetId());
    return client && client->CanPointAt(place);
}

static const Turret *FindTurret(EntityId id)
{
    const BaseEntity *entity = FindEntity(id);
    return entity && entity->GetClassId() == Turret::kClass ? static_cast<const Turret *>(entity) : nullptr;
}

InfantrySquad::TurretLink *InfantrySquad::FindSquadTurretLink(EntityId turret)
{
    for (TurretLink &link : mTurretLinks)
    {
        if (link.mTurret == turret)
        {
            return &link;
        }
    }
    return nullptr;
}

EntityId InfantrySquad::FindTargetFor(const Turret &turret) const
{
    for (const SquadTarget &target : GetTargets())
    {
        if (CanPointAt(turret, target.mPerceivedPosition))
        {
            return target.mTarget;
        }
    }
    return kNoEntity;
}

/// True if any character, of any squad, is on its way to the gun.
static bool IsSomebodyOnHisWayTo(EntityId turret)
{
    for (const Actor *actor : GetActors())
    {
        const CharacterAiController *mind = GetCharacterMind(*actor);
        if (mind && mind->mMemory.mTurret == turret && actor->IsActive() && actor->GetHealth() > 0)
        {
            return true;
        }
    }
    return false;
}

/// Releases guns whose gunner is gone, and gives the other gunners targets that their guns can reach.
void InfantrySquad::UpdateGunners()
{
    for (TurretLink &link : mTurretLinks)
    {
        const Actor *gunner = FindActor(link.mMember);
        const CharacterAiController *mind = gunner ? GetCharacterMind(*gunner) : nullptr;
        if (link.mMember != kNoEntity && (!gunner || !gunner->IsActive() || gunner->GetHealth() <= 0 || !mind ||
                                          mind->mMemory.mTurret != link.mTurret))
        {
            link.mPrevious = link.mMember;
            link.mMember = kNoEntity;
        }
    }
    for (SquadMember &member : mMembers)
    {
        const Actor *actor = FindActor(member.mEntity);
        if (!actor || member.mRole != SquadRole::Away || actor->mTurret == kNoEntity)
        {
            continue;
        }
        const Turret *turret = FindTurret(actor->mTurret);
        const SquadTarget *now = FindSquadTarget(member.mTarget);
        if (turret && now && CanPointAt(*turret, now->mPerceivedPosition))
        {
            continue;
        }
        member.mRole = turret ? member.mRole : SquadRole::Open;
        member.mTarget = turret ? FindTargetFor(*turret) : kNoEntity;
        TellMember(member);
    }
}

/// Chooses the nearest free gun that can reach an enemy.
void InfantrySquad::ChooseTurret()
{
    f32 bestDistance = 1e30f;
    for (const TurretClient *client : GetTurretClients())
    {
        const Turret *turret = FindTurret(client->GetId());
        if (!turret || !turret->IsActive() || turret->GetHealth() <= 0 || turret->GetOperator() != kNoEntity ||
            FindTargetFor(*turret) == kNoEntity || IsSomebodyOnHisWayTo(turret->GetId()))
        {
            continue;
        }
        const TurretLink *link = FindSquadTurretLink(turret->GetId());
        const bool isTaken = link && (link->mMember != kNoEntity || turret->GetReleaseTime() > gFrameTimer.mScaledTime);
        const Vector3 way = turret->GetPosition() - mCentre;
        if (!isTaken && Dot3(way, way) < bestDistance)
        {
            bestDistance = Dot3(way, way);
            mTurretToMan = turret->GetId();
            mMustAssign = true;
        }
    }
}

void InfantrySquad::UpdateTurrets()
{
    constexpr f32 kLeast = 0.1f;
    UpdateGunners();
    if ((mUsesAlternative ? mOtherTurretWeight : mTurretWeight) < kLeast)
    {
        return;
    }
    if (const TurretLink *link = FindSquadTurretLink(mOrderedTurret); link && link->mMember == kNoEntity)
    {
        mTurretToMan = mOrderedTurret;
    }
    if (mOrderedTurret != kNoEntity && mOrderedTurret == mTurretToMan)
    {
        mMustAssign = true;
        return;
    }
    ChooseTurret();
}

/// Characters who guard an area don't leave it.
static bool MayGoTo(const Actor &actor, const Vector3 &place)
{
    const AnchorPoint *anchor = GetAnchorPoints().FindClassInstance(actor.mAnchor);
    return !anchor || anchor->ContainsPoint(place);
}

void InfantrySquad::SendToTurret(const Turret &turret)
{
    const TurretLink *before = FindSquadTurretLink(turret.GetId());
    SquadMember *gunner = nullptr;
    f32 bestDistance = 1e30f;
    for (SquadMember &member : mMembers)
    {
        const Actor *actor = FindActor(member.mEntity);
        const CharacterAiController *mind = actor ? GetCharacterMind(*actor) : nullptr;
        const Vector3 way = member.mPosition - turret.GetPosition();
        if (mind && !TakesTurns(*actor) && MayGoTo(*actor, turret.GetPosition()) && actor->GetHealth() > 0 &&
            !actor->mFlags.mIsTaken && mind->mMemory.mTurret == kNoEntity &&
            !(before && before->mPrevious == member.mEntity) &&
            (member.mRole == SquadRole::Support || member.mRole == SquadRole::Open) && Dot3(way, way) < bestDistance)
        {
            gunner = &member;
            bestDistance = Dot3(way, way);
        }
    }
    const EntityId target = FindTargetFor(turret);
    if (!gunner || (turret.GetId() != mOrderedTurret && target == kNoEntity))
    {
        return;
    }
    GetCharacterMind(*FindActor(gunner->mEntity))->mMemory.mTurret = turret.GetId();
    if (!before)
    {
        mTurretLinks.GrowAndAppend({turret.GetId()});
    }
    if (TurretLink *link = FindSquadTurretLink(turret.GetId()))
    {
        link->mPrevious = link->mMember;
        link->mMember = gunner->mEntity;
    }
    mTurretToMan = kNoEntity;
    gunner->mRole = SquadRole::Away;
    gunner->mTarget = target;
}

void InfantrySquad::AssignSquadTargets()
{
    SendHelp();
    const Turret *turret = FindTurret(mTurretToMan);
    if (turret && turret->GetOperator() == kNoEntity)
    {
        SendToTurret(*turret);
    }
    Squad::AssignSquadTargets();
}

// Update

void InfantrySquad::Update()
{
    RefreshMembers();
    FindWhoNeedsHelp();
    UpdateTurrets();
    while (!mNoted.IsEmpty() && gFrameTimer.mScaledTime - mNoted[0].mTime > mNotedMemory)
    {
        mNoted.RemoveArrayElements(0);
    }
    TellMood();
    Squad::Update();
}

void InfantrySquad::Shutdown()
{
    Squad::Shutdown();
    mTurretLinks.ClearBuffer();
    mGivenUp.ClearBuffer();
    mNoted.ClearBuffer();
}

bool InfantrySquad::HandleMessage(const EntityMessage &message)
{
    if (message.mId == MessageId::ManTurret)
    {
        const auto *order = message.GetPayload<WordPayload>();
        if (const Turret *turret = order ? FindTurret(order->mValue) : nullptr; turret && turret->IsActive())
        {
            mTurretToMan = mOrderedTurret = turret->GetId();
            mMustAssign = true;
        }
        return true;
    }
    if (message.mId == MessageId::LeaveTurret)
    {
        if (message.mPayloadSize == 0)
        {
            return true;
        }
        mTurretToMan = mTurretToMan == mOrderedTurret ? kNoEntity : mTurretToMan;
        for (const SquadMember &member : mMembers)
        {
            const Actor *actor = FindActor(member.mEntity);
            const CharacterAiController *mind = actor ? GetCharacterMind(*actor) : nullptr;
            if (mOrderedTurret != kNoEntity && mind && mind->mMemory.mTurret == mOrderedTurret)
            {
                RepostEntityMessage(message, actor->GetId());
            }
        }
        return true;
    }
    return Squad::HandleMessage(message);
}

void InfantrySquad::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kVersion);
    Squad::TransferFields(fields);
    fields.If(version >= 2, mTurretWeight);
    fields.If(version >= 3, mOtherTurretWeight);
    fields.If(version >= 4, mTold.mAllCalm, mTold.mSuspicion, mTold.mFight, mTold.mSearch);
    fields.If(version >= 5, mOrderedTurret); // or nobody could be called off after a restart
}

extern const EntityClass DRAVIK2_ENTITYCLASS_SQUAD_INFANTRY = {
    InfantrySquad::kClass, "DRAVIK2_ENTITYCLASS_SQUAD_INFANTRY", CreateEntity<InfantrySquad>};
}
