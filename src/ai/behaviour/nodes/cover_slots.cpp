// Places where characters lean out of cover: 1014 chooses one, 4002 finds one near a threat and how to lean out there.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/one_step_task.h"
#include "animation/character/clip_names.h"
#include "core/maths/matrix.h"
#include "core/maths/random.h"
#include "entity/classes/nodes/cover_point.h"
#include "entity/core/class_instance_table.h"
#include "game/moves/move_clips.h"
#include "resources/blueprints/blueprints.h"

namespace Kovra
{
namespace
{
/// Clips to play there, one after the other. 0: none.
struct LeanOutClips
{
    u32 mFirst = 0, mSecond = 0;
};

/// Chooses between leaning out to the left, to the right, and over a low wall. middle: metres to either side that count
/// as ahead.
LeanOutClips FindLeanOutClips(const CoverpointNode &cover, const Vector3 &place, f32 middle)
{
    const f32 side = Dot3(cover.mPosition - place, MatrixFromQuaternion(cover.GetRotation()).GetRight());
    const u32 way = side < -middle ? 0 : side > middle ? 1 : 2;
    const NameHash(&names)[2] = cover.mIsLow ? CommonClips::kOutOfLowCover[way] : CommonClips::kOutOfHighCover[way];
    const Blueprint *clips =
        FindBlueprint(kClipSetCategory, cover.mIsLow ? CommonClips::kLowCover : CommonClips::kHighCover);
    const auto find = [clips](NameHash name) { return name != 0 ? u32(GetBlueprintInt(clips, name, 0)) : 0; };
    return {find(names[0]), find(names[1])};
}

TypedValue MakeClipValue(u32 clip)
{
    constexpr u32 kAnim = HashName("anim");
    return MakeValue(&TypedValue::AssignAssetRefValue, AssetRefValue{clip, kAnim});
}

struct PickNodeSlotAction final : NodeWithFields<ActionNode, 1014, 2>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mNode, mViewPoint);
        if (version == 2)
        {
            fields(mPlace, mRotation, mAssets[0], mAssets[1]);
            return;
        }
        const NodeParameter *const outputs[] = {&mPlace, &mRotation, &mAssets[0], &mAssets[1]};
        for (u32 i = 0; i < (version == 1 ? 4 : 2); ++i)
        {
            fields.ReadVariable(*outputs[i]);
        }
    }

    NodeParameter mNode, mViewPoint;
    NodeParameter mPlace, mRotation; // output
    NodeParameter mAssets[2];        // output: clips to play there
};

/// Chooses a random place that sees the viewed point, or any if none does.
u32 ChooseLeanOut(const CoverpointNode &cover, const Vector3 *viewed)
{
    u32 good[CoverpointNode::kMaxLeanOuts];
    i32 count = 0;
    for (u32 i = 0; i < cover.mLeanOutCount && cover.mHasTables && viewed; ++i)
    {
        const CoverpointNode::LeanOutPosition &place = cover.mLeanOuts[i];
        Vector3 way = *viewed - GetLeanOutPlace(cover, i) - kWorldUp * cover.GetSecondHeight();
        const f32 distance = NormaliseVector3(way);
        const SightTable::Cell *cell = place.mSight.FindCell(MatrixFromEulerAngles(place.mDirection), way, true);
        if (cell && distance < f32(cell->mClear))
        {
            good[count++] = i;
        }
    }
    return count > 0 ? good[RandomIntInRange(0, count - 1)] : u32(RandomIntInRange(0, i32(cover.mLeanOutCount) - 1));
}

class ChooseNodeSlotTask final : public OneStepTask<1014>
{
public:
    using OneStepTask::OneStepTask;
    bool Run() override
    {
        const auto *node = GetNode<PickNodeSlotAction>();
        EntityId id;
        Vector3 viewed;
        const CoverpointNode *cover =
            node && EvaluateEntity(node->mNode, *this, id) ? GetCoverPoints().FindClassInstance(id) : nullptr;
        if (!cover || cover->mLeanOutCount == 0)
        {
            return false;
        }
        const u32 chosen = ChooseLeanOut(*cover, EvaluateVector(node->mViewPoint, *this, viewed) ? &viewed : nullptr);
        const LeanOutClips clips = FindLeanOutClips(*cover, GetController().GetHostPosition(), 0.1f);
        if (clips.mFirst != 0)
        {
            AssignParameter(node->mAssets[0], *this, MakeClipValue(clips.mFirst));
            AssignParameter(node->mAssets[1], *this, MakeClipValue(clips.mSecond));
        }
        const Quaternion rotation = QuaternionFromMatrix3(MatrixFromEulerAngles(cover->mLeanOuts[chosen].mDirection));
        return AssignParameter(node->mPlace, *this, MakeVector3Value(GetLeanOutPlace(*cover, chosen))) &&
               AssignParameter(node->mRotation,
                               *this,
                               MakeValue(&TypedValue::AssignFourWordValue,
                                         Vector4{rotation.x, rotation.y, rotation.z, rotation.w}));
    }
};

struct CoverSlotCondition final : NodeWithFields<ConditionNode, 4002>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mCover, mThreat, mFarthest, mClip); }

    NodeParameter mCover{MakeEntityRefValue(kNoEntity, CoverpointNode::kClass)};
    NodeParameter mThreat{MakeVector3Value({})};
    NodeParameter mFarthest{MakeFloatValue(0)}; // metres from the place to the threat
    NodeParameter mClip;                        // output
};

class NodeSlotCondition final : public TaskWithState<ConditionTask, 4002>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion occasion) override
    {
        const auto *node = GetNode<CoverSlotCondition>();
        EntityId id;
        Vector3 threat;
        f32 nearest;
        const CoverpointNode *cover = node && EvaluateEntity(node->mCover, *this, id) &&
                                              EvaluateVector(node->mThreat, *this, threat) &&
                                              EvaluateFloat(node->mFarthest, *this, nearest)
                                          ? GetCoverPoints().FindClassInstance(id)
                                          : nullptr;
        bool isFound = false;
        Vector3 found;
        for (u32 i = 0; cover && i < cover->mLeanOutCount; ++i)
        {
            const Vector3 place = GetLeanOutPlace(*cover, i);
            const f32 distance = Length3(place - threat);
            if (distance < nearest)
            {
                nearest = distance;
                found = place;
                isFound = true;
            }
        }
        const LeanOutClips clips =
            isFound && occasion != Occasion::Query ? FindLeanOutClips(*cover, found, 0) : LeanOutClips();
        if (clips.mSecond != 0)
        {
            AssignParameter(node->mClip, *this, MakeClipValue(clips.mSecond));
        }
        return isFound;
    }
};
}

const NodeType kPickNodeSlotNodeType{1014, MakeNode<PickNodeSlotAction>, MakeTask<ChooseNodeSlotTask>()};
const NodeType kCoverSlotNodeType{4002, MakeNode<CoverSlotCondition>, MakeTask<NodeSlotCondition>()};
}
