#include "ai/guidance/guidance_entities.h"

#include "ai/behaviour/tree_registry.h"
#include "core/maths/random.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"
#include "entity/messages/guidance_orders.h"
#include "entity/messages/message_router.h"
#include "entity/values/typed_value.h"
#include "game/objects/physical_object.h"
#include "resources/blueprints/blueprint_store.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cstdio>
#include <new>

namespace Kovra
{
namespace
{
constexpr u32 kNodeVersion = 10, kSplineVersion = 5, kAttractorVersion = 5;
constexpr NameHash kLastUser = 0x171B2721;

enum NodeGuideFlags : u32
{
    IsWeighted = 0x8,
    NodeHasTree = 0x2000,
    IgnoredInOldRecords = 0x4000,
};
constexpr u32 kComingShift = 4, kComingMask = 0xFF;
constexpr u32 kSplineHasTree = 0x200;

/// A name such as "GS2 Node 12 BT".
struct TreeName
{
    TreeName(const char *kind, EntityId id, const char *end)
    {
        snprintf(mText, sizeof(mText), "GS2 %s %u %s", kind, id, end);
    }
    char mText[48];
};
}

static constinit ClassInstanceTable<GuidanceNode> sNodes{64};
static constinit ClassInstanceTable<GuidanceSpline> sSplines{64};
static constinit ClassInstanceTable<GuidanceAttractor> sAttractors{16};

const ClassInstanceTable<GuidanceNode> &GetGuidanceNodes()
{
    return sNodes;
}
const ClassInstanceTable<GuidanceSpline> &GetGuidanceSplines()
{
    return sSplines;
}
const ClassInstanceTable<GuidanceAttractor> &GetGuidanceAttractors()
{
    return sAttractors;
}

// Trees

GuideTree::~GuideTree()
{
    Drop();
}

void GuideTree::Drop()
{
    if (mIsOwn)
    {
        UnregisterBehaviourTree(mId);
    }
    mIsOwn = false;
    mId = 0;
}

const BehaviourNode *GuideTree::FindRoot() const
{
    const BehaviourTree *tree = mId != 0 ? FindBehaviourTree(mId) : nullptr;
    return tree ? tree->mRoot : nullptr;
}

void GuideTree::Refer(u32 treeId)
{
    Drop();
    mId = treeId;
}

bool GuideTree::Own(BehaviourNode *root, const char *name)
{
    Drop();
    return Own(root, 1, ChooseTreeId(name));
}

bool GuideTree::Own(BehaviourNode *root, u32 nodeCount, u32 treeId)
{
    auto *tree = new (std::nothrow) BehaviourTree;
    if (!tree)
    {
        delete root;
        return false;
    }
    tree->mRoot = root;
    tree->mNodeCount = nodeCount;
    tree->mTreeId = mId = treeId;
    mIsOwn = RegisterBehaviourTree(tree);
    if (!mIsOwn)
    {
        mId = 0;
        delete tree;
    }
    return mIsOwn;
}

static bool TellNodes(BehaviourNode *node, const EntityMessage &message)
{
    bool wasHandled = false;
    for (; node; node = node->mNextSibling)
    {
        wasHandled |= node->HandleMessage(message);
        wasHandled |= TellNodes(node->mFirstChild, message);
    }
    return wasHandled;
}

bool GuideTree::HandleMessage(const EntityMessage &message) const
{
    return TellNodes(const_cast<BehaviourNode *>(FindRoot()), message);
}

void GuideTree::TransferFields(RecordFields &fields, bool isOwn, const char *name) const
{
    if (!isOwn)
    {
        const u32 treeId = fields.Value(mId);
        if (fields.IsReading())
        {
            fields.Edit(*this).Refer(treeId);
        }
        return;
    }
    // The id isn't stored: the reader derives it from the name.
    BehaviourTree stored;
    if (const BehaviourTree *tree = fields.IsReading() ? nullptr : FindBehaviourTree(mId))
    {
        stored.mNodeCount = tree->mNodeCount;
        stored.mRoot = tree->mRoot;
    }
    fields(stored);
    BehaviourNode *root = std::exchange(stored.mRoot, nullptr);
    if (fields.IsReading())
    {
        GuideTree &read = fields.Edit(*this);
        read.Drop();
        fields.HasFailed() || read.Own(root, stored.mNodeCount, name ? ChooseTreeId(name) : stored.mTreeId);
    }
}

// Messages that entities pass on to the agents under their guidance

static bool IsForUsers(MessageId id)
{
    switch (u32(id))
    {
    case 106:
    case 110:
    case 120:
    case 122:
    case 123:
    case 124:
    case 125:
    case 126:
    case 127:
    case 128:
    case 150:
    case 151:
        return true;
    default:
        return IsGuidanceOrder(id);
    }
}

/// Sends to a copy of the list, as users may leave because of the message.
static void TellUsers(const EntityObject &entity, const DynamicArray<EntityId> &users, const EntityMessage &message)
{
    DynamicArray<EntityId> told;
    if (told.CopyArray(users))
    {
        for (const EntityId user : told)
        {
            RepostEntityMessage(message, user, entity.GetId());
        }
    }
}

static void AddTo(Node &place, DynamicArray<EntityId> &users, EntityId user)
{
    constexpr u32 kIsTaken = 11;
    users.GrowAndAppend(user);
    place.SetInUse(true);
    FireEntityEvent(place, kIsTaken);
}

static void RemoveFrom(Node &place, DynamicArray<EntityId> &users, EntityId user)
{
    for (u32 i = 0; i < users.GetCount(); ++i)
    {
        if (users[i] == user)
        {
            users.RemoveArrayElements(i);
            break;
        }
    }
    if (users.IsEmpty())
    {
        place.SetInUse(false);
    }
}

static TypedValue GetLastUser(const DynamicArray<EntityId> &users)
{
    constexpr u32 kPhysicalObjectClass = 2;
    return MakeEntityRefValue(users.IsEmpty() ? kNoEntity : users[users.GetCount() - 1], kPhysicalObjectClass);
}

// Nodes

GuidanceNode::GuidanceNode(u16 classId, EntityId id) : OrientedNode(classId, id)
{
    sNodes.AddClassInstance(*this);
}

GuidanceNode::~GuidanceNode()
{
    sNodes.RemoveClassInstance(*this);
}

void GuidanceNode::AddUser(EntityId user)
{
    AddTo(*this, mUsers, user);
}

void GuidanceNode::RemoveUser(EntityId user)
{
    RemoveFrom(*this, mUsers, user);
}

void GuidanceNode::AddComing(i32 count)
{
    mComing = u32(std::clamp(i32(mComing) + count, 0, i32(kComingMask)));
}

Span<const f32> GuidanceNode::GetLinkWeights() const
{
    const bool isRight = mIsWeighted && mLinkWeights.GetCount() == GetNodeLinks().mCount;
    return {mLinkWeights.GetData(), isRight ? mLinkWeights.GetCount() : 0};
}

void GuidanceNode::SetLinkWeights(const EntityMessage &message)
{
    const auto *count = message.GetPayload<WordPayload>();
    const Span<const EntityId> links = GetNodeLinks();
    while (mLinkWeights.GetCount() < links.mCount && mLinkWeights.GrowAndAppend(0))
    {
    }
    const u32 most = message.mPayloadSize < 4 ? 0 : (message.mPayloadSize - 4) / u32(sizeof(LinkWeight));
    for (u32 i = 0; count && i < std::min(count->mValue, most); ++i)
    {
        LinkWeight weight;
        __builtin_memcpy(
            &weight, static_cast<const u8 *>(message.mPayload) + 4 + i * sizeof(LinkWeight), sizeof(weight));
        for (u32 link = 0; link < mLinkWeights.GetCount(); ++link)
        {
            if (weight.mIsSet && links.mData[link] == weight.mNode)
            {
                mLinkWeights[link] = weight.mWeight;
            }
        }
    }
    mIsWeighted = true;
}

bool GuidanceNode::HandleMessage(const EntityMessage &message)
{
    const bool wasHandled = mTree.HandleMessage(message);
    if (IsForUsers(message.mId))
    {
        TellUsers(*this, mUsers, message);
        return true;
    }
    if (message.mId == MessageId::SetLinkWeights)
    {
        SetLinkWeights(message);
        return true;
    }
    return wasHandled || OrientedNode::HandleMessage(message);
}

bool GuidanceNode::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key == kLastUser)
    {
        outValue = GetLastUser(mUsers);
        return true;
    }
    return OrientedNode::GetProperty(key, outValue, query);
}

void GuidanceNode::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kNodeVersion);
    OrientedNode::TransferFields(fields);
    if (version < 7 || version > kNodeVersion)
    {
        return;
    }
    u32 flags = fields.Value(mOtherFlags | (mIsWeighted ? u32(IsWeighted) : 0) |
                             (mTree.IsOwn() ? u32(NodeHasTree) : 0) | mComing << kComingShift);
    flags &= version < 10 ? ~IgnoredInOldRecords : ~0u;
    fields.Set(mIsWeighted, flags & IsWeighted);
    fields.Set(mComing, flags >> kComingShift & kComingMask);
    fields.Set(mOtherFlags, flags & ~(IsWeighted | NodeHasTree | kComingMask << kComingShift));
    fields(mUsers);
    if (version <= 8)
    {
        constexpr NameHash kOldCategory = 0xCE7C09B1;
        fields(mBlueprintName);
        fields.Set(mBlueprintCategory, kOldCategory);
    }
    if (version == 7)
    {
        fields.Unused(4);
    }
    else
    {
        const TreeName name("Node", GetId(), "BT");
        mTree.TransferFields(fields, flags & NodeHasTree, version == 8 ? nullptr : name.mText);
    }
    fields.Set(mLinkWeights, DynamicArray<f32>());
    for (u32 i = 0; i < GetNodeLinks().mCount; ++i)
    {
        const f32 weight = fields.Value(i < mLinkWeights.GetCount() ? mLinkWeights[i] : 0);
        if (fields.IsReading())
        {
            fields.Edit(mLinkWeights).GrowAndAppend(weight);
        }
    }
    fields.Unused(2);
    fields(mShort);
    fields.If(version == kNodeVersion, mFloat);
}

// Splines

GuidanceSpline::GuidanceSpline(EntityId id) : SplineEntity(kClass, id)
{
    constexpr u32 kSamples = 32;
    constexpr f32 kUsualSpeed = 1.75f;
    InitCurveFromPoints(mSpeed, kSamples, kUsualSpeed, kUsualSpeed, 0, 1);
    mSpeed.mClampFlags = FloatCurve::ClampBelow;
    mSpeed.mUpperBound = 1e30f;
    sSplines.AddClassInstance(*this);
}

GuidanceSpline::~GuidanceSpline()
{
    sSplines.RemoveClassInstance(*this);
}

void GuidanceSpline::AddUser(EntityId user)
{
    AddTo(*this, mUsers, user);
}

void GuidanceSpline::RemoveUser(EntityId user)
{
    RemoveFrom(*this, mUsers, user);
}

bool GuidanceSpline::Connect(EntityId startNode, EntityId endNode, Span<const Vector3> points)
{
    mStartNode = startNode;
    mEndNode = endNode;
    mPosition = points.mData[0];
    return SetSplinePoints(mSpline, points);
}

bool GuidanceSpline::HandleMessage(const EntityMessage &message)
{
    const bool wasHandled = mTree.HandleMessage(message);
    if (IsForUsers(message.mId) && message.mId != MessageId::LeaveGuidanceNode)
    {
        TellUsers(*this, mUsers, message);
        return true;
    }
    return wasHandled || SplineEntity::HandleMessage(message);
}

bool GuidanceSpline::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key == kLastUser)
    {
        outValue = GetLastUser(mUsers);
        return true;
    }
    return SplineEntity::GetProperty(key, outValue, query);
}

void GuidanceSpline::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kSplineVersion);
    SplineEntity::TransferFields(fields);
    if (version != 4 && version != kSplineVersion)
    {
        return;
    }
    const u32 flags = fields.Value(mGuideFlags | (mTree.IsOwn() ? kSplineHasTree : 0));
    fields.Set(mGuideFlags, flags & ~kSplineHasTree);
    fields(mSpeed, mValues, mUsers);
    version == 4 ? fields.Unused(4)
                 : mTree.TransferFields(fields, flags & kSplineHasTree, TreeName("Spline", GetId(), "BT").mText);
    fields.Unused(2);
}

// Attractors

GuidanceAttractor::GuidanceAttractor(EntityId id) : GuidanceNode(kClass, id)
{
    SetUpdateListExcluded(false);
    sAttractors.AddClassInstance(*this);
}

GuidanceAttractor::~GuidanceAttractor()
{
    sAttractors.RemoveClassInstance(*this);
}

static bool IsAlive(const PhysicalObject *object)
{
    return object && IsEntityLive(*object) && object->GetHealth() > 0;
}

bool GuidanceAttractor::IsCandidate(const PhysicalObject &object) const
{
    const Vector3 way = object.GetPosition() - mPosition;
    if (!IsAlive(&object) || (mRadius > 0 && Dot3(way, way) >= mRadius * mRadius))
    {
        return false;
    }
    if (mWhom == Whom::OfBlueprint)
    {
        return object.mBlueprintName == mName && object.mBlueprintCategory == mCategory;
    }
    const Blueprint *blueprint = mWhom == Whom::OfKind ? FindObjectBlueprint(object) : nullptr;
    while (blueprint && blueprint->mName != mName)
    {
        blueprint = blueprint->mParent;
    }
    return mWhom != Whom::OfKind || blueprint;
}

void GuidanceAttractor::Offer(EntityId candidate)
{
    SendEntityMessage(*this, CreateEntityMessage(MessageId::OfferAttractor, WordPayload{GetId()}), candidate);
}

void GuidanceAttractor::Attract()
{
    constexpr u32 kGroups = 4;
    if (mOccupant != kNoEntity)
    {
        return;
    }
    if (mWhom == Whom::One)
    {
        if (const PhysicalObject *object = GetPhysicalObjects().FindClassInstance(mTarget);
            object && IsCandidate(*object))
        {
            Offer(mTarget);
        }
        return;
    }
    struct Candidate
    {
        EntityId mId;
        f32 mDistance;
    };
    DynamicArray<Candidate> candidates;
    mGroup = (mGroup + 1) % kGroups;
    for (const PhysicalObject *object : GetPhysicalObjects())
    {
        const Vector3 way = object->GetPosition() - mPosition;
        if ((mOrder != 0 || object->GetId() % kGroups == mGroup) && IsCandidate(*object))
        {
            candidates.GrowAndAppend({object->GetId(), mOrder == 1 ? Dot3(way, way) : -Dot3(way, way)});
        }
    }
    if (mOrder != 0)
    {
        std::sort(candidates.begin(),
                  candidates.end(),
                  [](const Candidate &a, const Candidate &b) { return a.mDistance < b.mDistance; });
    }
    for (u32 i = 0; i < candidates.GetCount() && mOccupant == kNoEntity; ++i)
    {
        Offer(candidates[i].mId);
    }
}

void GuidanceAttractor::Release()
{
    const EntityId occupant = std::exchange(mOccupant, kNoEntity);
    if (IsAlive(GetPhysicalObjects().FindClassInstance(occupant)))
    {
        SendEntityMessage(*this, CreateEntityMessage(MessageId::ReleaseFromAttractor, WordPayload{GetId()}), occupant);
    }
}

void GuidanceAttractor::Update()
{
    constexpr f32 kPeriod = 0.25f; // seconds, varied by 10 %
    GuidanceNode::Update();
    if (mOccupant != kNoEntity || !IsEntityLive(*this))
    {
        return;
    }
    mTimeToNext -= gFrameTimer.mScaledFrameTime;
    if (mTimeToNext < 0)
    {
        Attract();
        mTimeToNext = kPeriod * (0.9f + 0.2f * RandomUnitFloat(GetThreadRandom()));
    }
}

void GuidanceAttractor::OnActivated()
{
    GuidanceNode::OnActivated();
    Attract();
}

void GuidanceAttractor::OnDeactivated()
{
    Release();
    GuidanceNode::OnDeactivated();
}

bool GuidanceAttractor::HandleMessage(const EntityMessage &message)
{
    const bool wasHandled = mWayTree.HandleMessage(message);
    if (IsGuidanceOrder(message.mId) && mOccupant != kNoEntity)
    {
        RepostEntityMessage(message, mOccupant, GetId());
        return true;
    }
    return wasHandled || GuidanceNode::HandleMessage(message);
}

void GuidanceAttractor::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kAttractorVersion);
    GuidanceNode::TransferFields(fields);
    if (version != 4 && version != kAttractorVersion)
    {
        return;
    }
    fields(mRadius);
    fields.If(version == kAttractorVersion, mOrder);
    fields(mWhom, mTarget);
    fields.If(version == kAttractorVersion, mCategory, mName);
    fields(mOccupant);
    const bool hasTree = fields.Value(mWayTree.IsOwn());
    mWayTree.TransferFields(fields, hasTree, TreeName("Attractor", GetId(), "En-Route BT").mText);
}

// Switches

AttractorController::AttractorController(EntityId id) : BaseEntity(kClass, id)
{
    RemoveFromSyncTable(*this);
    SetUpdateListExcluded(true);
}

void AttractorController::Switch(bool isOn) const
{
    for (const EntityId id : mAttractors)
    {
        if (GuidanceAttractor *attractor = sAttractors.FindClassInstance(id))
        {
            attractor->SetEntityEnabled(isOn);
        }
    }
}

void AttractorController::OnActivated()
{
    Switch(true);
    BaseEntity::OnActivated();
}

void AttractorController::OnDeactivated()
{
    Switch(false);
    BaseEntity::OnDeactivated();
}

void AttractorController::TransferFields(RecordFields &fields) const
{
    fields.Unused(4);
    BaseEntity::TransferFields(fields);
    fields(mValue, mAttractors);
}

extern const EntityClass DRAVIK2_ENTITYCLASS_GS2NODE = {
    GuidanceNode::kClass, "DRAVIK2_ENTITYCLASS_GS2NODE", CreateEntity<GuidanceNode>};
extern const EntityClass KovraEntityClass_GS2Spline = {
    GuidanceSpline::kClass, "KovraEntityClass_GS2Spline", CreateEntity<GuidanceSpline>};
extern const EntityClass DRAVIK2_ENTITYCLASS_GS2ATTRACTOR = {
    GuidanceAttractor::kClass, "DRAVIK2_ENTITYCLASS_GS2ATTRACTOR", CreateEntity<GuidanceAttractor>};
extern const EntityClass KovraEntityClass_AttractorController = {
    AttractorController::kClass, "KovraEntityClass_AttractorController", CreateEntity<AttractorController>};
}
