// 4003 tests whether a character remembers or has heard somebody, 4005 whether a gun can point at a place. 4001 only
// holds a value for code that reads the tree.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "ai/tasks/task_families.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"
#include "game/characters/property_names.h"
#include "game/objects/turret.h"

namespace Kovra
{
namespace
{
struct SingleValueNode final : NodeWithFields<ConditionNode, 4001, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mValue); }

    NodeParameter mValue;
};

struct TargetMemoryNode final : NodeWithFields<ConditionNode, 4003>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mObserver, mTarget, mMaximumAge, mKind); }

    NodeParameter mObserver, mTarget;
    NodeParameter mMaximumAge{MakeFloatValue(1)}; // seconds
    NodeParameter mKind{MakeValue(&TypedValue::AssignEnumValue, EnumValue{0, PropertyType::kHeardKind})};
};

class TargetMemoryCondition final : public TaskWithState<ConditionTask, 4003>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<TargetMemoryNode>();
        EntityId observer, target = kNoEntity;
        f32 age;
        u32 kind;
        if (!node || !EvaluateEntity(node->mObserver, *this, observer) ||
            !EvaluateFloat(node->mMaximumAge, *this, age) || !EvaluateEnum(node->mKind, *this, kind))
        {
            return false;
        }
        EvaluateEntity(node->mTarget, *this, target);
        const Actor *actor = FindActor(observer);
        auto *mind = actor ? static_cast<CharacterAiController *>(actor->GetAi()) : nullptr;
        CharacterPerceptionBrain *brain = mind ? mind->GetBrain() : nullptr;
        const PerceptionRecord *record = !brain                             ? nullptr
                                         : target == kNoEntity && kind == 0 ? brain->GetTargetMemory().BestRecord()
                                                                            : FindRecord(*brain, target, kind);
        return record && (record->mReporter == kNoEntity ? record->mAge : record->mAgeC) <= age;
    }

private:
    static const PerceptionRecord *FindRecord(CharacterPerceptionBrain &brain, EntityId target, u32 kind)
    {
        const EntityId whom = CharacterPerceptionBrain::ResolvePlayerSlot(target);
        return kind == 0 ? brain.GetTargetMemory().FindRecord(whom) : brain.GetStimulusSensor().FindRecord(whom, kind);
    }
};

struct GunCanPointNode final : NodeWithFields<ConditionNode, 4005>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mGun, mPlace); }

    NodeParameter mGun, mPlace;
};

class GunCanPointCondition final : public TaskWithState<ConditionTask, 4005>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<GunCanPointNode>();
        EntityId id;
        Vector3 place;
        const bool isAsked =
            node && EvaluateEntity(node->mGun, *this, id) && EvaluatePosition(node->mPlace, *this, place);
        const TurretClient *gun = isAsked ? FindTurretClient(id) : nullptr;
        return gun && gun->CanPointAt(place);
    }
};
}

const NodeType kSingleValueNodeType{4001, MakeNode<SingleValueNode>};
const NodeType kTargetMemoryNodeType{4003, MakeNode<TargetMemoryNode>, MakeTask<TargetMemoryCondition>()};
const NodeType kGunCanPointNodeType{4005, MakeNode<GunCanPointNode>, MakeTask<GunCanPointCondition>()};
}
