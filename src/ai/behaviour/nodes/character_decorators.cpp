// Decorators for characters, which act while their child runs: 3000 engages with a partner, 3001 attaches to somebody,
// 3002 sets how they walk, 3003 stores words.

#include "ai/behaviour/node_types.h"
#include "ai/characters/character_controller.h"
#include "ai/tasks/follow_path.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "game/characters/actor.h"
#include "game/characters/characters.h"

namespace Kovra
{
namespace
{
using PartnerDecorator = NodeWithFields<DecoratorNode, 3000>;

/// Reserves the partner, so that nobody else deals with him meanwhile.
class PartnerTask final : public TaskWithState<DecoratorTask, 3000>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override
    {
        state(mPartner);
        Actor *actor = state.IsReading() ? GetControlledActor(GetController()) : nullptr;
        if (actor && HasFlag(Running) && mPartner != kNoEntity)
        {
            actor->mPartner = mPartner; // squads look for helpers before minds think
        }
    }

    bool Start() override
    {
        const Actor *actor = GetControlledActor(GetController());
        mPartner = actor ? actor->mPartner : kNoEntity;
        Actor *partner = FindLivingPartner();
        if (!partner || !mFirstChild)
        {
            StartTask(*this);
            EndTask(*this, false);
            return false;
        }
        partner->mFlags.mIsTaken = true;
        return DecoratorTask::Start();
    }

    /// Restores the partnership after loading, as the characters' records don't store it.
    void OnFrame() override
    {
        Actor *actor = GetControlledActor(GetController());
        Actor *partner = FindLivingPartner();
        if (HasFlag(Running) && actor && partner)
        {
            actor->mPartner = mPartner;
            partner->mFlags.mIsTaken = true;
        }
    }

    void OnTick(f32 step) override
    {
        const Actor *actor = GetControlledActor(GetController());
        const bool isLost = !actor || actor->mPartner != mPartner || !FindActor(mPartner);
        if (HasFlag(Done))
        {
            return;
        }
        DecoratorTask::OnTick(step);
        if (!HasFlag(Done) && (isLost || !FindLivingPartner()) && CanInterruptSubtree(*mFirstChild))
        {
            EndTask(*this, !isLost);
        }
    }

    void Stop() override
    {
        if (Actor *partner = FindActor(mPartner))
        {
            partner->mFlags.mIsTaken = false;
        }
        if (Actor *actor = GetControlledActor(GetController()))
        {
            actor->mPartner = kNoEntity;
        }
        mPartner = kNoEntity;
        DecoratorTask::Stop();
    }

private:
    Actor *FindLivingPartner() const
    {
        Actor *partner = FindActor(mPartner);
        return partner && partner->GetHealth() > 0 ? partner : nullptr;
    }

    EntityId mPartner = kNoEntity;
};

struct AttachEntityDecorator final : NodeWithFields<DecoratorNode, 3001>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mEntity, mLocator); }

    NodeParameter mEntity, mLocator;
};

class AttachTask final : public TaskWithState<DecoratorTask, 3001>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mIsAttached); }

    /// Attaches again after loading if the attachment was lost.
    void OnFrame() override
    {
        const PhysicalObject *object = GetControlledActor(GetController());
        if (mIsAttached && object && object->GetAttachParent() == kNoEntity && !Attach())
        {
            EndTask(*this, false);
        }
    }

    bool Start() override
    {
        if (!Attach())
        {
            StartTask(*this);
            EndTask(*this, false);
            return false;
        }
        return DecoratorTask::Start();
    }

    void Stop() override
    {
        PhysicalObject *object = GetControlledActor(GetController());
        if (mIsAttached && object && object->GetAttachParent() != kNoEntity)
        {
            TellHost(GetController(), MessageId::Detach);
        }
        mIsAttached = false;
        DecoratorTask::Stop();
    }

private:
    bool Attach()
    {
        const auto *node = GetNode<AttachEntityDecorator>();
        const PhysicalObject *object = GetControlledActor(GetController());
        EntityId entity;
        NameHash locator;
        mIsAttached = node && object && object->GetAttachParent() == kNoEntity &&
                      EvaluateEntity(node->mEntity, *this, entity) && EvaluateAsset(node->mLocator, *this, locator) &&
                      FindPhysicalObject(entity) &&
                      TellHost(GetController(), MessageId::LinkToEntity, AttachPayload{entity, locator});
        return mIsAttached;
    }

    bool mIsAttached = false;
};

struct GateDecorator final : NodeWithFields<DecoratorNode, 3002, 1>
{
    static constexpr u32 kId = 3002;
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields(mGates[0]);
        fields.If(version > 0, mGates[1], mGates[2]);
    }

    // Indexed by WalkManner.
    NodeParameter mGates[3] = {
        NodeParameter(MakeBoolValue(true)), NodeParameter(MakeBoolValue(true)), NodeParameter(MakeBoolValue(true))};
};

class GateTask final : public TaskWithState<DecoratorTask, 3002, 1>
{
public:
    using TaskWithState::TaskWithState;
    /// Only checks that the values can be evaluated. The walks below read them (GetWalkManner).
    bool Start() override
    {
        const auto *node = GetNode<GateDecorator>();
        bool isOpen = node != nullptr, answer;
        for (u32 i = 0; isOpen && i < 3; ++i)
        {
            isOpen = EvaluateBool(node->mGates[i], *this, answer);
        }
        if (!isOpen)
        {
            StartTask(*this);
            EndTask(*this, false);
            return false;
        }
        return DecoratorTask::Start();
    }
};

struct SavedWordDecorator final : NodeWithFields<DecoratorNode, 3003>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override
    {
        fields(mIsUsed[0], mIsUsed[1], mIsUsed[2], mIsUsed[3], mValues[0], mValues[1], mValues[2], mValues[3]);
    }

    // Indexed by phase: start, stop, the child's success, its failure.
    bool mIsUsed[4] = {};
    i32 mValues[4] = {};
};

class SavedWordTask final : public TaskWithState<DecoratorTask, 3003, 1>
{
public:
    using TaskWithState::TaskWithState;

    bool Start() override
    {
        Note(0);
        const bool hasStarted = DecoratorTask::Start();
        NoteEnd();
        return hasStarted;
    }
    void OnTick(f32 step) override
    {
        if (!HasFlag(Done))
        {
            DecoratorTask::OnTick(step);
            NoteEnd();
        }
    }
    void Stop() override
    {
        Note(1);
        DecoratorTask::Stop();
    }

private:
    void NoteEnd()
    {
        if (HasFlag(Done))
        {
            Note(HasFlag(Failed) ? 3 : 2);
        }
    }
    void Note(u32 phase)
    {
        const auto *node = GetNode<SavedWordDecorator>();
        CharacterAiController *mind = FindCharacterMind(GetController());
        if (node && mind && node->mIsUsed[phase])
        {
            mind->mMemory.mSavedWord = node->mValues[phase];
        }
    }
};
}

bool GetWalkManner(BehaviourTask &walk, WalkManner manner)
{
    BehaviourTask *gate = FindParentTaskOfType(walk, GateDecorator::kId);
    const auto *node = gate ? static_cast<GateTask *>(gate)->GetNode<GateDecorator>() : nullptr;
    bool answer;
    return !node || !EvaluateBool(node->mGates[u32(manner)], *gate, answer) || answer;
}

const NodeType kPartnerNodeType{3000, MakeNode<PartnerDecorator>, MakeTask<PartnerTask>()};
const NodeType kAttachEntityNodeType{3001, MakeNode<AttachEntityDecorator>, MakeTask<AttachTask>()};
const NodeType kGateNodeType{3002, MakeNode<GateDecorator>, MakeTask<GateTask>()};
const NodeType kSavedWordNodeType{3003, MakeNode<SavedWordDecorator>, MakeTask<SavedWordTask>()};
}
