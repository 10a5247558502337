#include "game/objects/containers/container_client.h"

#include "core/streams/maths_io.h"
#include "core/streams/memory_stream.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/changed_rules.h"
#include "game/objects/containers/container_entity.h"
#include "game/objects/impacts.h"
#include "physics/collision/oriented_box.h"
#include "physics/collision/ray_query.h"
#include "physics/collision/still_boxes.h"
#include "play/level_state.h"
#include "render/lights/shadow_casters.h"
#include "render/models/model_streaming.h"
#include "resources/blueprints/blueprints.h"
#include "world/compound_object.h"
#include "world/object_events.h"
#include "world/part_lookups.h"
#include "world/rules/delayed_responses.h"
#include "world/timed_objects.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace Kovra
{
static constinit ClassInstanceTable<ContainerClient> sClients{1024};

bool (*gIsHiddenItemFound)(i32 index) = nullptr;

const ClassInstanceTable<ContainerClient> &GetContainerClients()
{
    return sClients;
}

ContainerClient *FindContainerClient(EntityId id)
{
    return sClients.FindClassInstance(id);
}

ContainerClient::ContainerClient(EntityId id) : PlacedClientObject(ContainerEntity::kClass, id)
{
    sClients.AddClassInstance(*this);
    AddCollidableObject(this);
}

ContainerClient::~ContainerClient()
{
    DropContent();
    RemoveCollidableObject(this);
    sClients.RemoveClassInstance(*this);
}

// Content

void ContainerClient::DropContent()
{
    NoteStillObjectsMoved();
    CancelDelayedResponses(RuleSide::Client, GetId());
    WorldObject *content = mRecord.mTop;
    const SwitchScope scope(gWorldObjectSwitches.mIsUpdatingPlacement);
    DestroyWorldObject(content);
    mRecord.mTop = nullptr;
    mHeld.TruncateArray(0);
}

void ContainerClient::ApplyValuesToNewMembers() const
{
    for (const MemberValue &value : mValues)
    {
        WorldObject *member = mRecord.mTop ? mRecord.mTop->FindByPath(AlignPath(value.mPath)) : nullptr;
        if (member && !member->Has(WorldObject::Attached))
        {
            member->SetValue(value.mValue);
        }
    }
}

void ContainerClient::ApplyContent()
{
    NoteStillObjectsMoved();
    const bool isOff = mWords.IsOff();
    if (mRecord.mTop && (isOff || mRecord.mTop->mTemplate.mId != mTemplateId))
    {
        DropContent();
    }
    if (!mRecord.mTop && !isOff)
    {
        mRecord.mTop = CreateWorldObject(mTemplateId, mRecord, nullptr);
        ApplyValuesToNewMembers(); // the values decide which members exist
    }
    if (WorldObject *content = mRecord.mTop)
    {
        {
            const SwitchScope scope(gWorldObjectSwitches.mIsUpdatingPlacement);
            content->SetIdList(mWords);
            ApplyValuesToNewMembers();
            AttachContext context{.mOwner = GetId()};
            content->Attach(nullptr, context);
            mIsRayTestable = context.mRayModels > 0;
        }
        if (!content->Has(WorldObject::Placed))
        {
            content->SetTransform(PlacedClientObject::GetPosition(), PlacedClientObject::GetOrientation());
        }
    }
    NoteObjectsMoved();
    if (ContainerEntity *entity = FindContainer(GetId()))
    {
        entity->OnClientContentChanged();
    }
}

bool ContainerClient::SetClientStateWords(const StateWords &words, f32 time)
{
    if (time < mWordsTime)
    {
        return false;
    }
    mWordsTime = time;
    if (words == mWords)
    {
        return false;
    }
    mWords = words;
    IsActive() ? ApplyContent() : DropContent();
    return true;
}

void ContainerClient::ApplyMemberStateWords(u32 path, const StateWords &words, u32 mask)
{
    CompoundObject *member = mRecord.mTop && path != kNoPath ? FindTaggedChild(*mRecord.mTop, path) : nullptr;
    if (!member)
    {
        return;
    }
    StateWords own = member->GetIdList();
    u32 changed = member->GetChangedIds();
    if (MergeMemberStateWords(own, changed, words, mask))
    {
        member->SetOwnIdList(own, changed);
        ApplyContent();
    }
}

/// Returns false if a newer value is known already.
bool ContainerClient::KeepMemberValue(u32 path, f32 value, f32 time)
{
    for (MemberValue &kept : mValues)
    {
        if (kept.mPath == path)
        {
            const bool isNews = time >= kept.mTime;
            kept = isNews ? MemberValue{path, time, value} : kept;
            return isNews;
        }
    }
    return mValues.GrowAndAppend({path, time, value});
}

void ContainerClient::SetMemberValue(u32 path, f32 value, f32 time)
{
    if (!KeepMemberValue(path, value, time))
    {
        return;
    }
    WorldObject *member = mRecord.mTop ? mRecord.mTop->FindByPath(AlignPath(path)) : nullptr;
    if (!member || member->GetType() != WorldObjectType::Value)
    {
        return;
    }
    auto &object = static_cast<ValueObject &>(*member);
    const f32 before = object.GetPercent();
    object.SetValue(value);
    const auto *part = static_cast<const CompoundObject *>(member->mOuter);
    if (part && part->GetType() == WorldObjectType::Compound &&
        part->StateChangesWithValue(before, object.GetPercent()))
    {
        NoteChangedPart(
            mRecord.mRuleCompounds, part->mPath, [&](u32 around) { return FindTaggedChild(*mRecord.mTop, around); });
        MarkClientForRefresh(GetId());
        ApplyContent();
    }
}

bool ContainerClient::MarkBodyLost(u32 path)
{
    WorldObject *member = mRecord.mTop ? mRecord.mTop->FindByPath(AlignPath(path)) : nullptr;
    if (!member || member->Has(WorldObject::LostBody))
    {
        return false;
    }
    member->SetFlag(WorldObject::LostBody, true);
    return true;
}

void ContainerClient::RestoreContent()
{
    const SwitchScope scope(gWorldObjectSwitches.mIsRebuilding);
    mValues.TruncateArray(0);
    DropContent();
    ApplyContent();
}

// Position

PhysicsComponent *ContainerClient::FindFirstBody() const
{
    for (const auto &entry : mRecord.mDrawn)
    {
        if (PhysicsComponent *body = entry.mValue->GetBody())
        {
            return body;
        }
    }
    return nullptr;
}

Vector3 ContainerClient::GetPosition() const
{
    const PhysicsComponent *body = FindFirstBody();
    return body ? body->GetPhysicsBodyPosition() : PlacedClientObject::GetPosition();
}

Matrix3 ContainerClient::GetOrientation() const
{
    const PhysicsComponent *body = FindFirstBody();
    return body ? body->GetPhysicsBodyOrientation() : PlacedClientObject::GetOrientation();
}

const Blueprint *ContainerClient::FindPartBlueprint() const
{
    for (const auto &entry : mRecord.mDrawn)
    {
        return entry.mValue->GetTemplate().FindObjectBlueprint();
    }
    return nullptr;
}

NameHash ContainerClient::GetSurface() const
{
    return GetBlueprintInt(FindPartBlueprint(), HashName("Surface"), 0);
}

void ContainerClient::SetBodiesInactive(bool isInactive)
{
    VisitBodies([&](ModelObject &model, const PhysicsComponent &) { model.SetInactive(isInactive); });
}

static bool IsPathWithin(u32 path, u32 outer)
{
    for (; path != outer && path != 0; path >>= 8)
    {
    }
    return path == outer;
}

void ContainerClient::WakeBodies(u32 path)
{
    const auto wake = [&](const ModelObject &model, PhysicsComponent &body)
    {
        if (model.IsFree() && !body.IsPhysicsBodyInactive() && IsPathWithin(model.mPath, path))
        {
            body.WakeComponentBody();
        }
    };
    VisitBodies(wake);
}

void ContainerClient::ApplyMemberTransform(const MemberTransform &transform)
{
    WorldObject *member =
        mRecord.mTop && transform.mPath != kNoPath ? mRecord.mTop->FindByPath(AlignPath(transform.mPath)) : nullptr;
    if (!member)
    {
        return;
    }
    if (!RunsEntities() && !member->Has(WorldObject::Carried))
    {
        member->MarkDirty(); // else it would roll on from the host's position
    }
    member->SetTransform(transform.mPosition, MatrixFromQuaternion(transform.mOrientation));
    PhysicsComponent *body = member->GetBody();
    const ContainerEntity *entity = FindContainer(GetId());
    Vector3 linear, angular;
    if (body && entity && entity->GetStoredPartVelocities(transform.mPath, linear, angular) &&
        Dot3(linear, linear) + Dot3(angular, angular) >= 1e-6f)
    {
        body->SetPhysicsComponentVelocities(linear, angular);
        body->WakeComponentBody();
    }
}

PhysicsComponent *ContainerClient::FindMemberBody(u32 path) const
{
    WorldObject *member = mRecord.mTop && path != kNoPath ? mRecord.mTop->FindByPath(AlignPath(path)) : nullptr;
    return member ? member->GetBody() : nullptr;
}

void ContainerClient::HoldMember(const MemberTransform &place)
{
    PhysicsComponent *body = FindMemberBody(place.mPath);
    if (body && body->GetKind() == BodyKind::Free && mHeld.GrowAndAppend({.mPlace = place}))
    {
        body->SetPhysicsComponentMode(BodyKind::OwnerMoved);
    }
}

/// Returns true if the player would walk into the body. Players step onto lower ones.
static bool IsInWay(const PhysicsComponent &body, const PhysicsComponent &player, bool wasInWay)
{
    constexpr f32 kNear = 0.4f, kPast = 0.7f, kUnderfoot = 0.15f; // metres
    const Bounds box = body.GetPhysicsBodyBounds(), person = player.GetPhysicsBodyBounds();
    return GrowBounds(box, wasInWay ? kPast : kNear).Overlaps(person) &&
           (wasInWay || box.y.mMin < person.y.mMax - kUnderfoot);
}

/// Returns false if the member no longer exists.
bool ContainerClient::UpdateHeldMember(HeldMember &held, const PhysicsComponent *player)
{
    constexpr f32 kReach = 6; // metres: no piece is longer
    const bool isFar = !player || Length3(player->GetPhysicsBodyPosition() - held.mPlace.mPosition) > kReach;
    if (isFar && held.mIsBack && !held.mYields)
    {
        return true;
    }
    PhysicsComponent *body = FindMemberBody(held.mPlace.mPath);
    if (!body)
    {
        return false;
    }
    constexpr f32 kAhead = 1.5f; // metres that the player may push it ahead of the host, which hears of him later
    const Vector3 way = held.mPlace.mPosition - body->GetPhysicsBodyPosition();
    if (const bool yields = player && Length3(way) < kAhead && IsInWay(*body, *player, held.mYields);
        yields != held.mYields)
    {
        held.mYields = yields;
        held.mIsBack = false;
        body->SetPhysicsComponentMode(yields ? BodyKind::Free : BodyKind::OwnerMoved);
    }
    if (!held.mYields && !held.mIsBack)
    {
        constexpr f32 kRate = 10, kThere = 0.01f; // share of the distance per second; metres
        const Quaternion orientation = QuaternionFromMatrix3(body->GetPhysicsBodyOrientation());
        const f32 part = std::min(kRate * gFrameTimer.mFrameTime, 1.0f);
        held.mIsBack = Length3(way) < kThere;
        MemberTransform place = held.mPlace;
        if (!held.mIsBack)
        {
            place.mPosition -= (1 - part) * way;
            place.mOrientation = SlerpQuaternion(orientation, held.mPlace.mOrientation, part);
        }
        ApplyMemberTransform(place);
    }
    return true;
}

/// Ignores samples that arrive almost at once: they say nothing about the motion between them.
void ContainerClient::AddMemberSample(const MemberTransform &transform, f32 time)
{
    constexpr f32 kLeastStep = 0.04f; // seconds
    MemberWay *way = std::find_if(
        mWays.begin(), mWays.end(), [&](const MemberWay &known) { return known.mPath == transform.mPath; });
    if (way == mWays.end())
    {
        if (!mWays.GrowAndAppend({.mPath = transform.mPath, .mTime = time - 1}))
        {
            return;
        }
        way = mWays.end() - 1;
        if (const PhysicsComponent *body = FindMemberBody(transform.mPath))
        {
            way->mLast = body->GetPhysicsBodyPosition();
        }
    }
    if (std::fabs(time - way->mTime) > kLeastStep)
    {
        constexpr f32 kSlow = 1; // metres a second
        way->mHasArrived = Length3(transform.mPosition - way->mLast) < kSlow * std::fabs(time - way->mTime);
        way->mLast = transform.mPosition;
        way->mTime = time;
        way->mPlaces.AddSample(transform.mPosition, transform.mOrientation, time);
        JoinClientUpdateList();
    }
}

void ContainerClient::FollowWays()
{
    constexpr f32 kRest = 0.5f; // seconds without a sample: the member has arrived
    for (u32 i = mWays.GetCount(); i-- > 0;)
    {
        const MemberWay &way = mWays[i];
        const f32 time = gFrameTimer.mGameClock - way.mPlaces.GetDelay();
        MemberTransform place{.mPath = way.mPath};
        Vector3 velocity;
        const bool isKnown = way.mPlaces.GetTransform(time, place.mPosition, place.mOrientation, velocity);
        HeldMember *held = std::ranges::find(mHeld, way.mPath, [](const HeldMember &it) { return it.mPlace.mPath; });
        const bool isHeld = held != mHeld.end();
        if (isKnown && isHeld)
        {
            held->mPlace = place;
            held->mIsBack = false;
        }
        else if (isKnown)
        {
            ApplyMemberTransform(place);
        }
        if (time > way.mTime + kRest)
        {
            if (isKnown && !isHeld && way.mHasArrived)
            {
                HoldMember(place);
            }
            mWays.RemoveArrayElements(i);
        }
    }
}

void ContainerClient::Update()
{
    FollowWays();
    const ActorClient *character = FindLocalPlayerActor();
    const PhysicsComponent *player = character ? character->GetPhysicsComponent() : nullptr;
    for (u32 i = mHeld.GetCount(); i-- > 0;)
    {
        if (!UpdateHeldMember(mHeld[i], player))
        {
            mHeld.RemoveArrayElements(i);
        }
    }
    if (mWays.IsEmpty() && mHeld.IsEmpty())
    {
        LeaveClientUpdateList();
    }
}

// Messages

static StateWords GetWords(const MemberPartsPayload &parts)
{
    StateWords words{.mCount = StateWords::kMost};
    __builtin_memcpy(words.mWords, parts.mParts, sizeof(words.mWords));
    return words;
}

void ContainerClient::ApplyCodes(const EntityMessage &message)
{
    if (const auto *codes = message.GetPayload<StateCodes>())
    {
        SetClientStateWords(DecodeStateWords(*codes, mWords.mCount, mTemplateId), message.mTimeStamp);
    }
}

/// The host ignores the transforms: its bodies are already ahead of the message.
void ContainerClient::ApplyMembersMoved(const EntityMessage &message)
{
    ApplyCodes(message);
    if (RunsEntities())
    {
        return;
    }
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    SkipStreamBytes(stream, sizeof(StateCodes));
    const u32 count = message.mId == MessageId::OneMemberMoved ? 1 : std::min(ReadStreamU32(stream), 5u);
    for (u32 i = 0; i < count; ++i)
    {
        const auto transform = ReadStreamValue<MemberTransform>(stream);
        if (!stream.HasFailed() && transform.mPath != kNoPath)
        {
            AddMemberSample(transform, message.mTimeStamp);
        }
    }
}

void ContainerClient::ApplyCreationState(const EntityMessage &message)
{
    MemoryStream stream(message.mPayload, message.mPayloadSize);
    const auto header = ReadStreamValue<ContainerCreationHeader>(stream);
    StateWords words;
    words.mCount = std::clamp<u32>(header.mWordCount, 1, StateWords::kMost);
    for (u32 i = 0; i < header.mWordCount; ++i)
    {
        const NameHash word = ReadStreamU32(stream);
        if (i < StateWords::kMost)
        {
            words.mWords[i] = word;
        }
    }
    DynamicArray<MemberTransform> transforms;
    for (u32 i = 0; i < header.mTransformCount; ++i)
    {
        transforms.GrowAndAppend(ReadStreamValue<MemberTransform>(stream));
    }
    mValues.TruncateArray(0);
    for (u32 i = 0; i < header.mValueCount; ++i)
    {
        const u32 path = ReadStreamU32(stream);
        KeepMemberValue(path, ReadStreamFiniteF32(stream), message.mTimeStamp);
    }
    struct PoseRecord
    {
        u32 mPath;
        Quaternion mOrientation;
        Vector3 mRootPosition, mPosition;
    };
    static_assert(sizeof(PoseRecord) == 44);
    DynamicArray<PoseRecord> poses;
    for (u32 i = 0; i < header.mPoseCount; ++i)
    {
        poses.GrowAndAppend(ReadStreamValue<PoseRecord>(stream));
    }
    constexpr u32 kItemBytes = 6; // and which kinds of game have it
    const bool hasItem = header.mExtraBytes >= kItemBytes;
    const i32 foundItem = hasItem ? ReadStreamI32(stream) : -1;
    SkipStreamBytes(stream, header.mExtraBytes - (hasItem ? 4 : 0));
    if (stream.HasFailed())
    {
        return;
    }

    const SwitchScope scope(gWorldObjectSwitches.mIsRestoring);
    // A guest that hears of it while its level loads takes it as restored, and shows no events from before.
    const ContainerEntity *entity = FindContainer(GetId());
    mIsRestored = header.mFlags & ContainerCreationHeader::WasSeenBefore ||
                  (entity ? entity->IsFromCheckpoint() : !RunsEntities() && GetLevelState() < LevelState::Play);
    mTemplateId = header.mTemplate;
    PlacedClientObject::SetTransform(header.mPosition, MatrixFromQuaternion(header.mOrientation));
    mWords = words;
    mWordsTime = message.mTimeStamp;
    mFoundItem = foundItem;
    mHasShadow = !(header.mFlags & ContainerCreationHeader::FirstSwitch);
    mIsSwitchedOff = !mHasShadow && header.mFlags & ContainerCreationHeader::SecondSwitch;
    ApplyContent();
    BuildJoints(); // while its bodies still stand where they belong
    for (const PoseRecord &pose : poses)
    {
        if (CompoundObject *part = mRecord.mTop ? FindTaggedChild(*mRecord.mTop, pose.mPath) : nullptr)
        {
            part->StorePose(
                {.mOrientation = pose.mOrientation, .mRootPosition = pose.mRootPosition, .mPosition = pose.mPosition});
        }
    }
    for (u32 i = 0; i < header.mChangedWordsCount && !stream.HasFailed(); ++i)
    {
        const auto changed = ReadStreamValue<MemberPartsPayload>(stream);
        ApplyMemberStateWords(changed.mPath, GetWords(changed), changed.mMask | 0x80000000);
    }
    bool hasLostBodies = false;
    for (u32 i = 0; i < header.mLostBodyCount && !stream.HasFailed(); ++i)
    {
        hasLostBodies = MarkBodyLost(ReadStreamU32(stream)) || hasLostBodies;
    }
    if (hasLostBodies)
    {
        ApplyContent();
    }
    for (const MemberTransform &transform : transforms)
    {
        ApplyMemberTransform(transform);
    }
    SetDrawingLevel(mRecord, header.mFlags & ContainerCreationHeader::IsSwitchedOn);
    HideIfFound();
}

void ContainerClient::BuildJoints() const
{
    const auto build = [](WorldObject &object) { object.HandleEvent(ConstraintObject::kBuildEvent); };
    if (mRecord.mTop && RunsEntities())
    {
        VisitObjectsOfTypes(*mRecord.mTop,
                            TypeBit(WorldObjectType::TwoBodyConstraint) | TypeBit(WorldObjectType::OneBodyConstraint),
                            build);
    }
}

void ContainerClient::HideIfFound()
{
    if (mFoundItem >= 0 && !mIsRevealed && gIsHiddenItemFound && gIsHiddenItemFound(mFoundItem))
    {
        SetHiddenBit0(true);
    }
}

void ContainerClient::RevealForBulletCam()
{
    if (mFoundItem >= 0)
    {
        SetHiddenBit0(false);
    }
    mIsRevealed = true;
}

/// Shows a mark where it was hit, with dust, splinters and sound.
void ContainerClient::ShowHit(const EntityMessage &message) const
{
    DamageRecord damage;
    EntityImpactRecord impact;
    const bool isDamage = message.mId == MessageId::DamageTaken || message.mId == MessageId::PackedDamageTaken;
    if (!(isDamage ? ReadDamageRecord(message, damage) : ReadImpactRecord(message, impact)))
    {
        return;
    }
    ShowImpact({.mPosition = isDamage ? damage.mPosition : impact.mPosition,
                .mDirection = isDamage ? damage.mDirection : impact.mDirection,
                .mNormal = isDamage ? damage.mNormal : impact.mNormal,
                .mEffect = isDamage ? damage.mSurfaceEffect : impact.mEffect,
                .mMaterial = GetSurface(),
                .mInstigator = isDamage ? damage.mInstigator : impact.mShooter,
                .mStruck = GetId(),
                .mPart = damage.mPart});
}

bool ContainerClient::HandleMessage(const EntityMessage &message)
{
    NoteStillObjectsMoved();
    switch (message.mId)
    {
    case MessageId::CreateClient:
        ApplyCreationState(message);
        return true;
    case MessageId::ClassState:
        ApplyCodes(message);
        return true;
    case MessageId::OneMemberMoved:
    case MessageId::MembersMoved:
        ApplyMembersMoved(message);
        return true;
    case MessageId::SetTransform:
        if (const auto *place = message.GetPayload<TransformPayload>())
        {
            SetTransform(place->mPosition, MatrixFromQuaternion(NormalisedQuaternion(place->mRotation)));
        }
        return true;
    case MessageId::SetMemberValue:
        if (const auto *value = message.GetPayload<MemberValuePayload>())
        {
            SetMemberValue(value->mPath, value->mValue, message.mTimeStamp);
        }
        return true;
    case MessageId::SetMemberParts:
        if (const auto *parts = message.GetPayload<MemberPartsPayload>())
        {
            ApplyMemberStateWords(parts->mPath, GetWords(*parts), parts->mMask);
        }
        return true;
    case MessageId::MemberLostBody:
        if (const auto *path = message.GetPayload<WordPayload>(); path && MarkBodyLost(path->mValue) && IsActive())
        {
            ApplyContent();
        }
        return true;
    case MessageId::RestoreHealth:
        RestoreContent();
        return true;
    case MessageId::DamageTaken:
    case MessageId::PackedDamageTaken:
    case MessageId::EntityHit:
    case MessageId::PackedEntityHit:
        ShowHit(message);
        return true;
    case MessageId::ContainerOn:
    case MessageId::ContainerOff:
        SetDrawingLevel(mRecord, message.mId == MessageId::ContainerOn);
        return true;
    default:
        return PlacedClientObject::HandleMessage(message);
    }
}

void ContainerClient::SetTransform(const Vector3 &position, const Matrix3 &rotation)
{
    PlacedClientObject::SetTransform(position, rotation);
    NoteStillObjectsMoved();
    if (mRecord.mTop)
    {
        mRecord.mTop->SetTransform(position, rotation);
        WakeBodies(0);
    }
}

// Drawing and hit tests

void ContainerClient::UpdatePose()
{
    if (mRecord.mTop && !mIsSwitchedOff)
    {
        mRecord.mTop->UpdatePose(0, {});
    }
}

bool ContainerClient::PrepareDraw()
{
    for (const auto &entry : mRecord.mDrawn)
    {
        if (mHasShadow && !(entry.mValue->GetTemplate().mDrawFlags & ModelTemplate::NoShadow))
        {
            entry.mValue->VisitModel([](ModelInstance &model, void *) { AddShadowCaster(model); }, nullptr);
        }
    }
    return IsDrawn();
}

bool ContainerClient::IsDrawn() const
{
    return mRecord.mTop && !mRecord.mDrawn.IsEmpty() && !IsHidden() && !mIsSwitchedOff;
}

void ContainerClient::RequestTextures()
{
    for (const auto &entry : mRecord.mDrawn)
    {
        if (ModelInstance *model = entry.mValue->GetModel())
        {
            NoteNearModel(*model);
        }
    }
}

/// Gives its position as a point if there is nothing to see.
void ContainerClient::GetBounds(Bounds &outBounds) const
{
    if (!mRecord.mTop || !mRecord.mTop->GetBounds(outBounds))
    {
        const Vector3 place = PlacedClientObject::GetPosition();
        outBounds = {{place.x, place.x}, {place.y, place.y}, {place.z, place.z}};
    }
}

Bounds ContainerClient::GetRayBounds() const
{
    Bounds bounds;
    GetBounds(bounds);
    return bounds;
}

bool ContainerClient::RayTest(const RayQuery &query, RayHit &hit)
{
    if (IsHidden() || !mIsRayTestable || query.mIgnoredEntity == GetId() || !mRecord.TestRay(query, hit))
    {
        return false;
    }
    hit.mEntity = GetId();
    return true;
}

// Rules

void ContainerClient::RunRules()
{
    // Events from before a checkpoint aren't shown again when it is loaded.
    const bool isNews = !std::exchange(mIsRestored, false);
    RunChangedRules(mRecord.mRuleCompounds, RuleSide::Client, GetId(), *this, isNews);
}

bool ContainerClient::GetPieceStates(PartPath part, StateWords &outStates) const
{
    CompoundObject *compound = mRecord.mTop ? FindTaggedChild(*mRecord.mTop, part) : nullptr;
    if (compound)
    {
        outStates = compound->GetTemplate().ResolveWords(compound->GetIdList(), compound->GetValuePercent());
    }
    return compound != nullptr;
}

PartPath ContainerClient::FindPartWithin(PartPath part, u32 templateId) const
{
    CompoundObject *compound = mRecord.mTop ? FindTaggedChild(*mRecord.mTop, part) : nullptr;
    const WorldObject *found = compound ? compound->FindByTemplateId(templateId) : nullptr;
    return found && found->GetType() == WorldObjectType::Compound ? found->mPath : kNoPart;
}

void ContainerClient::ShowPartEffect(PartPath part, u32 attachment, NameHash effect, bool isUpright)
{
    CompoundObject *compound = mRecord.mTop ? FindTaggedChild(*mRecord.mTop, part) : nullptr;
    WorldObject *place = compound ? compound->FindByTemplateId(attachment) : nullptr;
    if (!place || place->GetType() != WorldObjectType::Alias)
    {
        return;
    }
    Vector3 position;
    Matrix3 orientation;
    static_cast<AliasObject *>(place)->GetTargetPlace(position, orientation);
    isUpright ? SpawnEffectAt(position, kWorldUp, effect) : SpawnEffect(position, orientation, effect);
}
}
