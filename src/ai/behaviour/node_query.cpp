#include "ai/behaviour/node_query.h"

#include "ai/behaviour/node_fields.h"
#include "ai/characters/character_controller.h"
#include "ai/navigation/nav_graph.h"
#include "ai/squads/infantry_squad.h"
#include "ai/tasks/game_support.h"
#include "core/containers/resize_array.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "entity/classes/nodes/node_tree.h"
#include "entity/core/entity_lists.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/moves/locomotion/locomotion_tuning.h"
#include "game/objects/markup_nodes.h"
#include "game/objects/sniper_point.h"
#include "physics/collision/clearance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
struct Candidate
{
    BaseEntity *mEntity;
    Vector3 mPosition;
    f32 mScore = 0;
};

/// Stored, so keep the values.
enum Source : u32
{
    Nodes = 2,
    PlayerSide = 3,
    Objects = 4,
    OtherSide = NodeQuery::kOtherSide,
    TacticalNodes = 1001,
};

/// Stored, so keep the values.
enum Selector : u32
{
    Best = 0,
    AmongCount = 1,
    AmongPercent = 2,
    NearBest = 3,
};

/// A scorer's evaluated parameters for one search.
struct Prepared
{
    bool Evaluate(const QueryScorer &scorer, BehaviourTask &task);
    f32 Rate(const QueryScorer &scorer, BehaviourTask &task, const Candidate &candidate) const;

    Vector3 mPoint, mDirection;
    f32 mNumbers[2] = {};
    EntityId mEntity = kNoEntity;
    AttributeRefValue mBlueprint;
    u16 mNode = kNoNavNode;
};

constexpr f32 YesOrNo(bool answer)
{
    return answer ? 1 : -1;
}

/// Returns null if the agent isn't a character.
const CharacterAiController *GetMind(const BehaviourTask &task)
{
    return FindCharacterMind(task.GetController());
}
}

// Records

static void TransferBase(NodeFields &fields, const QueryScorer::Kind &kind, const f32 &weight)
{
    u32 version = 0;
    fields(version, kind, weight);
    fields.UnusedTexts(1, nullptr); // a note for designers
}

void QueryScorer::Transfer(NodeFields &fields) const
{
    const u32 newest = mKind == Direction || mKind == Covers ? 1 : 0;
    u32 version = newest, outer = 0;
    fields.If(mKind == IsOfClass, outer);
    fields(version);
    if (version > newest)
    {
        return fields.Fail("a search by a measure of an unknown version");
    }
    TransferBase(fields, mKind, mWeight);
    const NodeParameter *p = mParameters;
    switch (mKind)
    {
    case IsOfClass:
        fields(mWord);
        break;
    case HasBlueprint:
    case Chance:
    case IsInSameZone:
    case Faces:
        fields(p[0]);
        break;
    case IsEntity:
    case IsInSight:
        fields(mFlag, p[0]);
        break;
    case Distance:
        fields(mWord, p[0], p[1], p[2]);
        break;
    case Direction:
        fields(p[0], p[1], p[2], p[3]);
        version == 0 ? fields.Set(p[4], NodeParameter(MakeFloatValue(180))) : fields(p[4]);
        break;
    case Covers:
        fields(p[0]);
        fields.If(version > 0, mFlag);
        break;
    case IsLinked:
        fields(mWord, mEntity, p[0]);
        break;
    case IsNoted:
    case IsDead:
        fields(mFlag);
        break;
    case SniperPointLoad:
    case SniperPointBalance:
    case HasRoom:
    case IsNotHeld:
        break;
    default:
        fields.Fail("a search by an unknown measure");
        break;
    }
}

void NodeQuery::TransferSource(NodeFields &fields) const
{
    constexpr auto kSourceKind = QueryScorer::Kind(8);
    u32 outer = 0, version = 2;
    auto kind = kSourceKind;
    f32 weight = 1;
    fields(outer, version);
    TransferBase(fields, kind, weight);
    fields(mSource);
    fields.Set(mSource, version == 0 && mSource == 0 ? u32(Nodes) : mSource);
    fields.If(version > 1, mTakesUsed);
}

void NodeQuery::Transfer(NodeFields &fields, u32 version) const
{
    constexpr u32 kMostScorers = 64;
    u32 count = mScorers.GetCount();
    if (version < 2)
    {
        constexpr f32 kAnywhere = 5000; // metres
        fields.Set(mRadius, NodeParameter(MakeFloatValue(kAnywhere)));
    }
    else
    {
        fields(mRadius, mCentre);
        TransferSource(fields);
    }
    fields.If(version > 0, count);
    if (count > kMostScorers)
    {
        return fields.Fail("a search by too many measures");
    }
    fields.Elements(count,
                    mScorers,
                    [&](const QueryScorer &scorer)
                    {
                        fields(scorer.mKind);
                        scorer.Transfer(fields);
                    });
    if (version == 5)
    {
        u32 words[2] = {};
        fields(mSelector, words[0], words[1]);
    }
    fields.If(mSelector != Best, mAmount);
    fields.Unused(version == 0 ? 4 : 0);
    version < 3 ? fields.ReadVariable(mResult) : fields(mResult);
    fields.Unused(version == 4 ? 1 : 0);
}

// Scores

bool Prepared::Evaluate(const QueryScorer &scorer, BehaviourTask &task)
{
    const NodeParameter *p = scorer.mParameters;
    TypedValue value;
    Vector3 from, to;
    switch (scorer.mKind)
    {
    case QueryScorer::HasBlueprint:
        return EvaluateParameter(p[0], task, value) && value.GetAttributeRefValue(mBlueprint);
    case QueryScorer::IsEntity:
    case QueryScorer::IsLinked:
        return EvaluateEntity(p[0], task, mEntity);
    case QueryScorer::IsInSight:
    case QueryScorer::IsInSameZone:
        if (!EvaluateVector(p[0], task, mPoint))
        {
            return false;
        }
        mNode = FindNearestNavNode(mPoint, task.GetController().GetHostRecord());
        return mNode != kNoNavNode;
    case QueryScorer::Distance:
        if (!EvaluateFloat(p[0], task, mNumbers[0]) || !EvaluateFloat(p[1], task, mNumbers[1]))
        {
            return false;
        }
        if (mNumbers[0] > mNumbers[1])
        {
            std::swap(mNumbers[0], mNumbers[1]);
        }
        return EvaluateVector(p[2], task, mPoint);
    case QueryScorer::Direction:
        mDirection = EvaluateVector(p[1], task, from) && EvaluateVector(p[2], task, to) ? to - from : Vector3();
        return EvaluateVector(p[0], task, mPoint) && NormaliseVector3(mDirection) >= 1e-4f &&
               EvaluateFloat(p[3], task, mNumbers[0]) && EvaluateFloat(p[4], task, mNumbers[1]);
    case QueryScorer::Covers:
    case QueryScorer::Faces:
        return EvaluateVector(p[0], task, mPoint);
    case QueryScorer::Chance:
        return EvaluateFloat(p[0], task, mNumbers[0]);
    default:
        return true;
    }
}

static f32 RateDistance(u32 curve, f32 least, f32 most, f32 distance)
{
    if (curve == QueryScorer::AllAreEqual || curve > QueryScorer::MiddleIsBest)
    {
        return YesOrNo(distance >= least && distance <= most);
    }
    const f32 width = most - least;
    if (width <= 0)
    {
        return YesOrNo(distance == width);
    }
    const f32 t = (distance - least) / width;
    return t < 0 || t > 1                          ? -1
           : curve == QueryScorer::NearerIsBetter  ? 1 - t
           : curve == QueryScorer::FartherIsBetter ? t
                                                   : 1 - 2 * std::fabs(t - 0.5f);
}

static f32 RateDirection(const Vector3 &wanted, Vector3 way, f32 bestDegrees, f32 mostDegrees)
{
    if (NormaliseVector3(way) < 1e-4f)
    {
        return 0;
    }
    const f32 most = ClampValue(mostDegrees * kDegree, 0, kPi), best = ClampValue(bestDegrees * kDegree, 0, most);
    const f32 halfWidth = best >= most / 2 ? best : most - best;
    const f32 angle = std::acos(ClampValue(Dot3(way, wanted), -1, 1));
    return angle > most ? -1 : halfWidth > 0 ? 1 - std::fabs(best - angle) / halfWidth : 1;
}

/// True if there is room for a character behind the cover point.
static bool HasRoomBehind(const CoverpointNode &point)
{
    constexpr NameHash kBehind = 0x8177EB3E;
    const f32 behind =
        GetBlueprintFloat(FindBlueprint(kLocomotionTuningCategory, kLocomotionTuningName), kBehind, 1.5f); // metres
    const Vector3 place = point.mPosition - MatrixFromQuaternion(point.GetRotation()).GetForward() * behind;
    constexpr Bounds kBody = {{-0.3f, 0.3f}, {-1.8f, -0.3f}, {-0.3f, 0.3f}};
    return IsBoxClear(place, kBody);
}

f32 Prepared::Rate(const QueryScorer &scorer, BehaviourTask &task, const Candidate &candidate) const
{
    BaseEntity &entity = *candidate.mEntity;
    const CoverpointNode *cover = GetCoverPoints().FindClassInstance(entity.GetId());
    const auto findNode = [&] { return FindNearestNavNode(candidate.mPosition, task.GetController().GetHostRecord()); };
    switch (scorer.mKind)
    {
    case QueryScorer::IsOfClass:
        return YesOrNo(entity.IsKindOf(u16(scorer.mWord)));
    case QueryScorer::HasBlueprint:
        return YesOrNo(entity.mBlueprintName == mBlueprint.mName && entity.mBlueprintCategory == mBlueprint.mCategory);
    case QueryScorer::IsEntity:
        return YesOrNo((entity.GetId() == mEntity) == scorer.mFlag);
    case QueryScorer::IsInSight:
    {
        const u16 node = findNode();
        return YesOrNo(node != kNoNavNode && !IsNavSightBlocked(node, mNode) == scorer.mFlag);
    }
    case QueryScorer::Distance:
        return RateDistance(scorer.mWord, mNumbers[0], mNumbers[1], Length3(candidate.mPosition - mPoint));
    case QueryScorer::Direction:
        return RateDirection(mDirection, candidate.mPosition - mPoint, mNumbers[0], mNumbers[1]);
    case QueryScorer::Covers:
        return YesOrNo(cover && (scorer.mFlag && cover->mHasTables ? cover->IsGoodCoverAgainst(mPoint)
                                                                   : cover->IsCoveredFrom(mPoint)));
    case QueryScorer::Chance:
        return YesOrNo(ClampValue(mNumbers[0], 0, 1) < RandomUnitFloat(GetThreadRandom()));
    case QueryScorer::IsInSameZone:
    {
        const NavNode *node = GetNavNode(findNode());
        return YesOrNo(node && node->mZone == GetNavNode(mNode)->mZone);
    }
    case QueryScorer::IsLinked:
    {
        const BaseEntity *node = FindEntity(mEntity);
        const auto *tactical =
            node && node->IsKindOf(TacticalNode::kClass) ? static_cast<const TacticalNode *>(node) : nullptr;
        return YesOrNo(tactical && std::count(tactical->mLinks[0].begin(), tactical->mLinks[0].end(), entity.GetId()));
    }
    case QueryScorer::Faces:
    {
        if (!entity.IsKindOf(OrientedNode::kClass))
        {
            return 0;
        }
        const Vector3 way = mPoint - candidate.mPosition;
        const Vector3 forward = MatrixFromQuaternion(static_cast<OrientedNode &>(entity).GetRotation()).GetForward();
        return std::max(Dot3(Normalised({way.x, 0, way.z}), forward), 0.0f);
    }
    case QueryScorer::HasRoom:
        return YesOrNo(cover && HasRoomBehind(*cover));
    case QueryScorer::IsNoted:
    {
        const CharacterAiController *mind = GetMind(task);
        const Squad *squad = mind ? GetActorSquad(mind->GetActor()) : nullptr;
        const bool isInfantry = squad && squad->IsKindOf(InfantrySquad::kClass);
        return YesOrNo(isInfantry &&
                       static_cast<const InfantrySquad *>(squad)->IsInSquadEntityList(entity.GetId()) == scorer.mFlag);
    }
    case QueryScorer::IsNotHeld:
    {
        const CharacterAiController *mind = GetMind(task);
        return mind ? YesOrNo(mind->mMemory.mSniperPoints[1].mEntity != entity.GetId()) : 0;
    }
    case QueryScorer::SniperPointLoad:
    case QueryScorer::SniperPointBalance:
    {
        const SniperPoint *point = GetSniperPoints().FindClassInstance(entity.GetId());
        if (!point)
        {
            return 0;
        }
        const f32 share = point->mValue / 100;
        return scorer.mKind == QueryScorer::SniperPointLoad ? 1 - share : 0.5f + ClampValue(share, -1, 1) / 2;
    }
    case QueryScorer::IsDead:
    {
        const Actor *actor = FindActor(entity.GetId());
        return actor ? YesOrNo((actor->GetHealth() <= 0) == scorer.mFlag) : 0;
    }
    default:
        return 0;
    }
}

// Candidates

static void AddCandidate(DynamicArray<Candidate> &found, BaseEntity &entity, const Vector3 &place,
                         const Vector3 &centre, f32 radius)
{
    const Vector3 way = place - centre;
    if (IsEntityLive(entity) && Dot3(way, way) <= radius * radius)
    {
        found.GrowAndAppend({&entity, place});
    }
}

/// Returns the class of the candidates.
static u32 Gather(const NodeQuery &query, BehaviourTask &task, const Vector3 &centre, f32 radius,
                  DynamicArray<Candidate> &found)
{
    switch (query.mSource)
    {
    case Nodes:
    {
        const CharacterAiController *mind = GetMind(task);
        const AnchorPoint *anchor = mind ? GetAnchorPoints().FindClassInstance(mind->GetActor().mAnchor) : nullptr;
        VisitNodesInRange(centre,
                          radius,
                          [&](Node &node)
                          {
                              if ((query.mTakesUsed || node.IsUsable()) &&
                                  (!anchor || anchor->ContainsPoint(node.mPosition)))
                              {
                                  AddCandidate(found, node, node.mPosition, centre, radius);
                              }
                          });
        return Node::kClass;
    }
    case PlayerSide:
    case OtherSide:
        for (Actor *actor : GetActors())
        {
            if (actor->IsPlayerSide() == (query.mSource == PlayerSide))
            {
                AddCandidate(found, *actor, actor->GetPosition(), centre, radius);
            }
        }
        return kActorClass;
    case Objects:
        for (PhysicalObject *object : GetPhysicalObjects())
        {
            AddCandidate(found, *object, object->GetPosition(), centre, radius);
        }
        return PhysicalObject::kClass;
    case TacticalNodes:
        for (Node *node : GetNodes())
        {
            if (node->IsKindOf(TacticalNode::kClass))
            {
                AddCandidate(found, *node, node->mPosition, centre, radius);
            }
        }
        return TacticalNode::kClass;
    default:
        return 0;
    }
}

/// Picks a random one of the best candidates.
static const Candidate &Select(const NodeQuery &query, f32 amount, DynamicArray<Candidate> &found)
{
    std::sort(found.begin(), found.end(), [](const Candidate &a, const Candidate &b) { return a.mScore > b.mScore; });
    const u32 count = found.GetCount();
    u32 best = 1;
    if (query.mSelector == AmongCount)
    {
        best = u32(std::max(amount, 1.0f));
    }
    else if (query.mSelector == AmongPercent)
    {
        best = u32(std::max(f32(count) * ClampValue(amount, 1, 100) / 100 + 0.5f, 1.0f));
    }
    else
    {
        const f32 share = query.mSelector == NearBest ? (100 - ClampValue(amount, 0, 100)) / 100 : 1;
        while (best < count && found[best].mScore >= found[0].mScore * share)
        {
            ++best;
        }
    }
    return found[u32(RandomIntInRange(GetThreadRandom(), 0, i32(std::min(best, count)) - 1))];
}

bool NodeQuery::Run(BehaviourTask &task, EntityRefValue &outFound) const
{
    DynamicArray<Prepared> prepared;
    for (const QueryScorer &scorer : mScorers)
    {
        Prepared values;
        if (!values.Evaluate(scorer, task) || !prepared.GrowAndAppend(values))
        {
            return false;
        }
    }
    f32 radius, amount = 0;
    i32 count = 0;
    Vector3 centre;
    if (!EvaluateFloat(mRadius, task, radius) || !EvaluateVector(mCentre, task, centre) ||
        (mSelector == AmongCount ? !EvaluateInt(mAmount, task, count)
                                 : mSelector != Best && !EvaluateFloat(mAmount, task, amount)))
    {
        return false;
    }
    DynamicArray<Candidate> found;
    const u32 foundClass = Gather(*this, task, centre, radius, found);
    for (u32 i = 0; i < mScorers.GetCount(); ++i)
    {
        for (u32 each = found.GetCount(); each > 0; --each)
        {
            Candidate &candidate = found[each - 1];
            const f32 score = prepared[i].Rate(mScorers[i], task, candidate) * mScorers[i].mWeight;
            candidate.mScore += score;
            if (!(score >= 0))
            {
                candidate = found[found.GetCount() - 1];
                found.TruncateArray(found.GetCount() - 1);
            }
        }
    }
    if (found.IsEmpty())
    {
        return false;
    }
    outFound = {Select(*this, mSelector == AmongCount ? f32(count) : amount, found).mEntity->GetId(), foundClass};
    return true;
}
}
