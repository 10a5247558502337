#include "game/spawners/spawn_controller.h"

#include "core/maths/random.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"
#include "entity/values/typed_value.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/character_types.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/characters/players.h"
#include "game/spawners/spawn_request.h"
#include "physics/collision/ray_cast.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
static constexpr NameHash kMaxInPlayProperty = 0x00D43258;
static constexpr NameHash kMaxToSpawnProperty = 0xC57159AD;

static constinit ClassInstanceTable<SpawnController> sControllers{32};

const ClassInstanceTable<SpawnController> &GetSpawnControllers()
{
    return sControllers;
}

void NoteSpawnedEnd(EntityId object, bool wasKilled)
{
    for (SpawnPoint *point : GetSpawnPoints())
    {
        if (point->NoteSpawnedEnd(object, wasKilled))
        {
            break;
        }
    }
    for (SpawnController *controller : sControllers)
    {
        if (controller->NoteSpawnedEnd(object, wasKilled))
        {
            break;
        }
    }
}

void NotifySpawnedReplaced(EntityId object, EntityId next)
{
    for (SpawnPoint *point : GetSpawnPoints())
    {
        if (point->ReplaceSpawnedId(object, next))
        {
            break;
        }
    }
    for (SpawnController *controller : sControllers)
    {
        if (controller->ReplaceSpawnedId(object, next))
        {
            break;
        }
    }
}

SpawnController::SpawnController(EntityId id) : Node(kClass, id)
{
    SetUpdateListExcluded(false);
    sControllers.AddClassInstance(*this);
}

SpawnController::~SpawnController()
{
    sControllers.RemoveClassInstance(*this);
}

void SpawnController::Shutdown()
{
    mWaiting.ClearBuffer();
    Node::Shutdown();
}

i32 SpawnController::GetPlayerCount() const
{
    // Players who leave don't make it easier.
    return std::clamp(static_cast<i32>(CountCompany()), std::max(mPlayerCount, 1), i32(kMostPlayers));
}

const SpawnLimits &SpawnController::GetLimits() const
{
    return mLimits[GetPlayerCount() - 1];
}

// Conditions for spawning

bool SpawnController::IsSpent() const
{
    const i32 most = GetLimits().mMaxToSpawn;
    return most != SpawnPoint::kNoLimit && mSpawnedTotal >= most;
}

/// Limits the number, as data can ask for any.
static i32 GetMostInPlay(const SpawnLimits &limits)
{
    constexpr i32 kMost = 256;
    return std::clamp(limits.mMaxInPlay, 0, kMost);
}

bool SpawnController::HasRoom() const
{
    return !IsSpent() && static_cast<i32>(mInPlay.GetCount()) < GetMostInPlay(GetLimits());
}

bool SpawnController::CanSpawnAtAll() const
{
    const SpawnLimits &limits = GetLimits();
    return IsEntityLive(*this) && !mPoints.IsEmpty() && !mTemplates.IsEmpty() && mTimer <= 0 &&
           GetMostInPlay(limits) - static_cast<i32>(mInPlay.GetCount()) >= limits.mSpawnsPerStep;
}

bool SpawnController::CanSpawn() const
{
    const bool isFirstWave = mSpawnedTotal < GetLimits().mMaxInPlay && mLinkedActor == kNoEntity;
    if (!CanSpawnAtAll() || (!isFirstWave && mGameTimer > 0))
    {
        return false;
    }
    const Actor *linked = FindActor(mLinkedActor);
    return mLinkedActor == kNoEntity || (linked && linked->GetHealth() > 0);
}

void SpawnController::Update()
{
    if (mGameTimer < -50)
    {
        mGameTimer = RandomFloatInRange(mMinimumGameDelay, mMaximumGameDelay);
    }
    mPlayerCount = GetPlayerCount();
    mTimer -= gFrameTimer.mScaledFrameTime;
    const bool waitsForRequests = mControllerFlags & OnlyOnRequest;
    const i32 steps = CanSpawn() ? GetLimits().mSpawnsPerStep : 0;
    for (i32 i = 0; i < steps && HasRoom() && IsEntityLive(*this); ++i)
    {
        SpawnRequest request;
        if (!mWaiting.IsEmpty())
        {
            request = mWaiting[0];
            mWaiting.RemoveArrayElements(0);
            Spawn(request);
        }
        else if (!waitsForRequests && ChooseTemplate(request.mTemplate) && ChoosePoint(request))
        {
            Spawn(request);
        }
    }
    if (CanSpawnAtAll())
    {
        if (!waitsForRequests)
        {
            TellReady();
        }
        mGameTimer = std::max(mGameTimer - gFrameTimer.mScaledFrameTime, 0.0f);
    }
    SetUpdateListExcluded(waitsForRequests && mWaiting.IsEmpty());
}

void SpawnController::TellReady()
{
    if (!mHasToldReady)
    {
        mHasToldReady = true;
        if (Actor *linked = FindActor(mLinkedActor))
        {
            linked->mFlags.mIsSpawnerReady = true;
        }
        FireEvent(SpawnerEvent::kReady);
    }
}

// Choice of blueprint and place

/// Returns the tree of characters for whom neither the controller nor their blueprint names one. 0: none.
static NameHash GetTreeOfType(const Blueprint *blueprint)
{
    constexpr auto kOrdinary = static_cast<i32>(CharacterType::Ordinary);
    switch (static_cast<CharacterType>(GetBlueprintInteger(blueprint, ActorAttribute::kCharacterType, kOrdinary)))
    {
    case CharacterType::Plain:
    case CharacterType::LastStand:
        return 0x1863F3EE;
    case CharacterType::Shooter:
    case CharacterType::Big:
        return 0x43D2A20D;
    default:
        return 0;
    }
}

bool SpawnController::ChooseTemplate(SpawnTemplate &outTemplate)
{
    const i32 choice = mTemplateChooser.Choose(mTemplates);
    if (choice < 0)
    {
        return false;
    }
    outTemplate = mTemplates[static_cast<u32>(choice)];
    const Blueprint *blueprint = FindBlueprint(outTemplate.mBlueprintCategory, outTemplate.mBlueprintName);
    if (outTemplate.mVariant == 0 && GetBlueprintInt(blueprint, ActorAttribute::kBehaviourTree, 0) == 0)
    {
        outTemplate.mVariant = GetTreeOfType(blueprint);
    }
    return blueprint != nullptr;
}

bool SpawnController::ChoosePoint(SpawnRequest &request)
{
    const SpawnTemplate &whom = request.mTemplate;
    const Blueprint *blueprint = FindBlueprint(whom.mBlueprintCategory, whom.mBlueprintName);
    DynamicArray<f32> weights;
    for (const PointSlot &slot : mPoints)
    {
        const SpawnPoint *point = GetSpawnPoints().FindClassInstance(slot.mPoint);
        const bool isUsable =
            point && IsEntityLive(*point) && point->IsTemplateAllowed(blueprint) && MayUsePoint(*point);
        weights.GrowAndAppend(isUsable ? slot.mWeight : 0);
    }
    const i32 choice = mPointChooser.Choose(weights);
    request.mPoint = choice < 0 ? kNoEntity : mPoints[static_cast<u32>(choice)].mPoint;
    request.mController = GetId();
    return choice >= 0;
}

/// Returns true if somebody stands there.
static bool IsPlaceTaken(const Vector3 &place)
{
    constexpr f32 kRoom = 0.8f; // metres
    for (const Actor *actor : GetActors())
    {
        if (actor->GetHealth() > 0 && Length3(actor->GetPosition() - place) < kRoom)
        {
            return true;
        }
    }
    return false;
}

/// Returns true if the character is on a player's side.
static bool IsComrade(const Actor &actor)
{
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const Actor *character = FindActor(player->GetCharacter());
        if (character && character->GetTeam() != 0 && character->GetTeam() == actor.GetTeam())
        {
            return true;
        }
    }
    return false;
}

static bool IsLivingEnemy(const Actor &actor)
{
    return actor.mPlayer == kNoEntity && actor.GetHealth() > 0 && !IsComrade(actor);
}

u32 CountLivingEnemies()
{
    u32 count = 0;
    for (const Actor *actor : GetActors())
    {
        count += IsLivingEnemy(*actor);
    }
    return count;
}

/// Returns true if the character has been there from the start and knows of nobody: players have sneaked past him.
static bool IsStillAtHisPost(const Actor &actor)
{
    const SpawnPoint *point = GetSpawnPoints().FindClassInstance(actor.mSpawnPoint);
    return point && point->mMaxToSpawn != SpawnPoint::kNoLimit && actor.mAlertness == u32(Awareness::Calm);
}

/// Returns true if new enemies must wait until there is room in the fight. Those from a point with a limit don't wait:
/// they are in the level from the beginning, or are to come however many are left.
static bool IsTooEarlyFor(const SpawnPoint &point)
{
    const i32 most = GetBlueprintInteger(GetAIRulesBlueprint(), AiRulesAttribute::kMostEnemies, 0);
    if (most <= 0 || point.mMaxToSpawn != SpawnPoint::kNoLimit)
    {
        return false;
    }
    i32 count = 0;
    for (const Actor *actor : GetActors())
    {
        count += IsLivingEnemy(*actor) && !IsStillAtHisPost(*actor);
    }
    return count >= most;
}

static bool FacesPoint(const Actor &player, const SpawnPoint &point)
{
    return Dot3(point.mPosition - player.GetPosition(), player.mLookDirection) > 0;
}

bool SpawnController::MayUsePoint(const SpawnPoint &point) const
{
    if (!point.CanSpawnHere(false) || !point.IsRested() || IsTooEarlyFor(point) ||
        IsPlaceTaken(point.GetPlace().mPosition))
    {
        return false;
    }
    bool isInView = !(mControllerFlags & OnlyInView), hasPlayers = false;
    for (const PlayerInfo *player : GetPlayerInfos())
    {
        const Actor *character = FindActor(player->GetCharacter());
        if (!character || character->GetHealth() <= 0)
        {
            continue;
        }
        if (!MayUsePointNear(point, *character))
        {
            return false;
        }
        hasPlayers = true;
        isInView |= FacesPoint(*character, point); // one player is enough: friends look in all directions
    }
    return isInView || !hasPlayers;
}

/// Returns true if the player could see somebody who stands there.
static bool IsInSight(const Vector3 &place, const Actor &player)
{
    const Vector3 eye = player.GetAimPoint();
    for (const f32 height : {0.3f, 1.0f, 1.7f})
    {
        const Vector3 point = place + kWorldUp * height;
        RayQuery query;
        query.mStart = point;
        query.mDirection = Normalised(eye - point);
        query.mLength = Length3(eye - point);
        RayHit hit;
        if (!RayTestStaticWorld(query, hit))
        {
            return true;
        }
    }
    return false;
}

bool SpawnController::MayUsePointNear(const SpawnPoint &point, const Actor &player) const
{
    if ((mControllerFlags & (OnlyInView | OnlyOutOfView)) == OnlyOutOfView && FacesPoint(player, point))
    {
        return false;
    }
    if (mControllerFlags & ChecksDistance)
    {
        const f32 distance = Length3(point.mPosition - player.GetPosition());
        if (distance < mMinimumDistance || distance > mMaximumDistance)
        {
            return false;
        }
    }
    return !(point.mSpawnPointFlags & SpawnPoint::IsHiddenFromPlayers) ||
           !IsInSight(point.GetPlace().mPosition, player);
}

// Spawning and deaths

void SpawnController::Spawn(const SpawnRequest &request)
{
    SpawnPoint *point = GetSpawnPoints().FindClassInstance(request.mPoint);
    SpawnRequest whole = request;
    whole.mGuidanceNode = mGuidanceNode;
    whole.mSquad = mSquad;
    PhysicalObject *object = point ? point->Spawn(whole) : nullptr;
    if (!object)
    {
        return;
    }
    const EntityId id = object->GetId();
    CountSpawned(id);
    object = FindPhysicalObject(id); // the level's logic may have removed it
    point = GetSpawnPoints().FindClassInstance(request.mPoint);
    if (object && point)
    {
        point->FinishSpawn(*object, whole);
        FireEvent(SpawnerEvent::kSpawned);
    }
}

void SpawnController::CountSpawned(EntityId object)
{
    ++mSpawnedTotal;
    mInPlay.GrowAndAppend(object);
    mTimer = RandomFloatInRange(mMinimumDelay, mMaximumDelay);
    mGameTimer = RandomFloatInRange(mMinimumGameDelay, mMaximumGameDelay);
    mHasToldReady = false;
    if (Actor *linked = FindActor(mLinkedActor))
    {
        linked->mFlags.mIsSpawnerReady = false;
        linked->mFlags.mIsSpawnerFull |= IsSpent();
    }
    if (mSpawnedTotal <= SpawnerEvent::kLastCount)
    {
        FireEvent(static_cast<u16>(SpawnerEvent::kSpawnCount + mSpawnedTotal));
    }
    CheckLimits();
    FireEvent(SpawnerEvent::kNotReady);
}

void SpawnController::CheckLimits()
{
    const bool isSpent = IsSpent();
    if (isSpent && mInPlay.IsEmpty() && !(mControllerFlags & HasToldAllDead))
    {
        mControllerFlags |= HasToldAllDead;
        FireEvent(SpawnerEvent::kAllDead);
    }
    if (isSpent && !(mControllerFlags & HasToldLimit))
    {
        mControllerFlags |= HasToldLimit;
        FireEvent(SpawnerEvent::kLimitReached);
    }
}

bool SpawnController::NoteSpawnedEnd(EntityId object, bool wasKilled)
{
    if (!RemoveSpawnedId(mInPlay, object))
    {
        return false;
    }
    if (!IsEntityLive(*this))
    {
        return true;
    }
    const i32 total = ++mRemovedTotal;
    if (wasKilled)
    {
        FireEvent(SpawnerEvent::kKilled);
    }
    mControllerFlags &= ~u32(HasToldAllDead); // a higher limit may have brought more
    CheckLimits();
    if (wasKilled && total <= SpawnerEvent::kLastCount)
    {
        FireEvent(static_cast<u16>(SpawnerEvent::kKillCount + total));
    }
    return true;
}

/// Includes characters whom its own have called to their side. They don't count for its limits.
DynamicArray<EntityId> SpawnController::FindAllInPlay() const
{
    DynamicArray<EntityId> all;
    for (const EntityId object : mInPlay)
    {
        all.GrowAndAppend(object);
    }
    for (const Actor *actor : GetActors())
    {
        if (actor->mSpawner == GetId() && actor->GetHealth() > 0 &&
            std::find(mInPlay.begin(), mInPlay.end(), actor->GetId()) == mInPlay.end())
        {
            all.GrowAndAppend(actor->GetId());
        }
    }
    return all;
}

// Messages

void SpawnController::AnswerRequest(const EntityMessage &message)
{
    const auto *asked = message.GetPayload<SpawnRequestPayload>();
    if (!asked || (!IsEntityLive(*this) && !asked->mIgnoresState))
    {
        return;
    }
    SpawnRequest request;
    request.mController = GetId();
    request.mPoint = asked->mSpawnPoint;
    request.mTemplate = MakeSpawnTemplate(*asked, message.GetPayload<GameSpawnRequestPayload>());
    if (!FindBlueprint(asked->mBlueprintCategory, asked->mBlueprintName))
    {
        if (!ChooseTemplate(request.mTemplate))
        {
            return;
        }
        request.mTemplate.mVariant = asked->mVariant != 0 ? asked->mVariant : request.mTemplate.mVariant;
    }
    const SpawnPoint *point = GetSpawnPoints().FindClassInstance(request.mPoint);
    if (point ? !point->IsUsable() : !ChoosePoint(request))
    {
        return;
    }
    const bool mayComeNow = asked->mIgnoresLimit ? !IsSpent() : HasRoom();
    if (mayComeNow)
    {
        Spawn(request);
    }
    else if (mWaiting.GrowAndAppend(request))
    {
        SetUpdateListExcluded(false); // those that only spawn on request aren't updated otherwise
    }
}

bool SpawnController::HandleMessage(const EntityMessage &message)
{
    SpawnLimits &limits = GetLimits();
    switch (message.mId)
    {
    case MessageId::RequestSpawn:
        AnswerRequest(message);
        return true;
    case MessageId::DestroySpawned:
        SendToSpawned(*this, MessageId::Destroy, FindAllInPlay());
        return true;
    case MessageId::KillSpawned:
        SendToSpawned(*this, MessageId::MakeDead, FindAllInPlay());
        return true;
    case MessageId::SetMaxInPlay:
        if (!(mControllerFlags & OnlyOnRequest))
        {
            limits.mMaxInPlay = ChangeSpawnLimit(message, limits.mMaxInPlay, 1);
        }
        return true;
    case MessageId::SetMaxToSpawn:
        limits.mMaxToSpawn = ChangeSpawnLimit(message, limits.mMaxToSpawn, SpawnPoint::kNoLimit);
        CheckLimits();
        return true;
    case MessageId::ResetSpawnCount:
        mControllerFlags &= ~u32(HasToldAllDead | HasToldLimit);
        mSpawnedTotal = mRemovedTotal = 0;
        return true;
    default:
        return Node::HandleMessage(message);
    }
}

bool SpawnController::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    switch (key)
    {
    case kMaxInPlayProperty:
        outValue.AssignIntValue(GetLimits().mMaxInPlay);
        return true;
    case kMaxToSpawnProperty:
        outValue.AssignIntValue(GetLimits().mMaxToSpawn);
        return true;
    case SpawnerProperty::kInPlay:
        outValue.AssignIntValue(static_cast<i32>(mInPlay.GetCount()));
        return true;
    case SpawnerProperty::kTotal:
        outValue.AssignIntValue(mSpawnedTotal);
        return true;
    default:
        return Node::GetProperty(key, outValue, query);
    }
}

bool SpawnController::SetProperty(NameHash key, const TypedValue &value)
{
    if (key != kMaxInPlayProperty && key != kMaxToSpawnProperty)
    {
        return Node::SetProperty(key, value);
    }
    i32 limit = 0;
    if (value.GetIntValue(limit))
    {
        (key == kMaxInPlayProperty ? GetLimits().mMaxInPlay : GetLimits().mMaxToSpawn) = limit;
        CheckLimits();
    }
    return true;
}

extern const EntityClass KovraEntityClass_SpawnController = {
    .mId = SpawnController::kClass,
    .mName = "KovraEntityClass_SpawnController",
    .mCreate = CreateEntity<SpawnController>,
};
}
