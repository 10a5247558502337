// 905 tests whether the line between two places is clear, 913 whether the agent's body points somewhere, 918 whether it
// looks there.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "core/maths/scalar.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "physics/collision/ray_cast.h"

#include <cmath>

namespace Kovra
{
namespace
{
struct ClearLineNode final : NodeWithFields<ConditionNode, 905, 3>
{
    static constexpr u32 kCharacterForm = 1000; // stored before the version, with a byte behind the fields
    static constexpr u32 kHidesCharacters = 0x8000;

    explicit ClearLineNode(u32 taskType) : NodeWithFields(taskType) { mInterval = NodeParameter(MakeFloatValue(0)); }
    void TransferBody(NodeFields &fields) const override
    {
        const bool isCharacterForm = !fields.IsReading() || fields.GetStream().PeekWord() == kCharacterForm;
        if (isCharacterForm)
        {
            fields.Expect(kCharacterForm);
        }
        NodeWithFields::TransferBody(fields);
        fields.If(isCharacterForm, mIsForCharacters);
        fields.Set(mRayFlags, mRayFlags | (mIsForCharacters ? kHidesCharacters : 0));
    }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mFrom);
        fields.If(version >= 2, mFromLocator);
        fields(mTo);
        fields.If(version >= 2, mToLocator);
        fields.If(version >= 3, mTarget);
        fields.If(version >= 1, mMaximumDistance);
        fields.If(version >= 3, mIgnored);
        fields.If(version >= 1, mRayFlags, mRayMask, mHitsBackFaces, mKind);
    }

    NodeParameter mFrom, mTo;
    NameHash mFromLocator = 0, mToLocator = 0; // locators, if the places are entities
    NodeParameter mTarget;                     // may block the line
    f32 mMaximumDistance = 100;
    NodeParameter mIgnored;
    u32 mRayFlags = 10; // surfaces to ignore
    u32 mRayMask = RayQuery::kAnySurface;
    bool mHitsBackFaces = true;
    u32 mKind = 0; // 0: static world only, 1: objects only, else both
    bool mIsForCharacters = false;
};

class LineOfSightCondition final : public TaskWithState<ConditionTask, 905>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<ClearLineNode>();
        Vector3 from, to;
        if (!node || !EvaluatePoint(node->mFrom, node->mFromLocator, *this, from) ||
            !EvaluatePoint(node->mTo, node->mToLocator, *this, to))
        {
            return false;
        }
        RayQuery query{.mStart = from, .mDirection = to - from};
        const f32 distance = NormaliseVector3(query.mDirection);
        if (distance < 1e-4f || distance > node->mMaximumDistance)
        {
            return false;
        }
        query.mLength = distance;
        EntityId target = kNoEntity;
        EvaluateEntity(node->mTarget, *this, target);
        query.mHitsBackFaces = node->mHitsBackFaces || IsInCover(target);
        query.mExcludeMask = u16(node->mRayFlags);
        query.mIncludeMask = node->mRayMask;
        EvaluateEntity(node->mIgnored, *this, query.mIgnoredEntity);
        RayHit hit;
        hit.mDistance = distance;
        const bool isHit = node->mKind == 0   ? RayTestStaticWorld(query, hit)
                           : node->mKind == 1 ? RayTestObjects(query, hit)
                                              : CastRay(query, hit);
        return !isHit || (hit.mEntity != kNoEntity && hit.mEntity == target);
    }

private:
    static bool IsInCover(EntityId target)
    {
        const ActorClient *character = FindActorClient(target);
        return character && !IsOutOfCover(character->GetCharacterStance());
    }
};

bool IsWithinAngle(const Vector3 &forward, const Vector3 &way, f32 degrees)
{
    const f32 length = Length3(way);
    return length > 0 && std::cos(ClampValue(degrees, 0, 180) * kDegree) < Dot3(forward, way) / length;
}

struct FacingAngleNode final : NodeWithFields<ConditionNode, 913>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mIsRotation, mDirection, mAngle, mIsLevel); }

    u32 mIsRotation = 0; // mDirection is a rotation, not a place
    NodeParameter mDirection, mAngle;
    bool mIsLevel = true; // ignores height
};

class FacingCondition final : public TaskWithState<ConditionTask, 913>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<FacingAngleNode>();
        Vector3 way;
        f32 angle;
        if (!node || !FindWay(*node, way) || !EvaluateFloat(node->mAngle, *this, angle))
        {
            return false;
        }
        const Matrix3 orientation = GetController().GetHostOrientation();
        const Vector3 down = orientation.GetDown();
        way = node->mIsLevel ? way - down * Dot3(way, down) : way;
        return IsWithinAngle(orientation.GetForward(), way, angle);
    }

private:
    bool FindWay(const FacingAngleNode &node, Vector3 &outWay)
    {
        if (node.mIsRotation == 0)
        {
            Vector3 place;
            const bool isKnown = EvaluatePosition(node.mDirection, *this, place);
            outWay = place - GetController().GetHostPosition();
            return isKnown;
        }
        TypedValue value;
        Vector4 turn;
        const bool isKnown = EvaluateParameter(node.mDirection, *this, value) && value.GetFourWordValue(turn);
        outWay = MatrixFromQuaternion({turn.x, turn.y, turn.z, turn.w}).GetForward();
        return isKnown;
    }
};

struct LookAngleNode final : NodeWithFields<ConditionNode, 918>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mPosition, mAngle); }

    NodeParameter mPosition, mAngle;
};

class ViewAngleCondition final : public TaskWithState<ConditionTask, 918>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<LookAngleNode>();
        AiController &controller = GetController();
        Vector3 place;
        f32 angle;
        return node && EvaluatePosition(node->mPosition, *this, place) && EvaluateFloat(node->mAngle, *this, angle) &&
               IsWithinAngle(
                   controller.GetHostAimDirection(), place - controller.GetHostPosition(BoneName::kEyes), angle);
    }
};
}

const NodeType kClearLineNodeType{
    905, MakeNode<ClearLineNode>, MakeTask<LineOfSightCondition>(), MakeTask<LineOfSightCondition>()};
const NodeType kFacingAngleNodeType{
    913, MakeNode<FacingAngleNode>, MakeTask<FacingCondition>(), MakeTask<FacingCondition>()};
const NodeType kLookAngleNodeType{
    918, MakeNode<LookAngleNode>, MakeTask<ViewAngleCondition>(), MakeTask<ViewAngleCondition>()};
}
