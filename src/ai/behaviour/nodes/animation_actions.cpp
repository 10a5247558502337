// Animations that a mind requests from its body, by template number: 108 and 1044 play one, 1042 plays one at a marked
// place, 4006 tests whether one is playing.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/game_support.h"
#include "ai/tasks/task_families.h"
#include "animation/animation_template.h"
#include "core/time/frame_timer.h"
#include "entity/messages/event_links.h"
#include "game/characters/actor.h"
#include "physics/physics_component.h"

#include <utility>

namespace Kovra
{
static constexpr f32 kAlmostOver = 0.025f; // share of its length

namespace
{
/// A task that plays an animation and may wait for its end.
class AnimationTask : public ActionTask
{
public:
    using ActionTask::ActionTask;

protected:
    /// Returns false if there is no such animation.
    bool Play(i32 id)
    {
        const AnimTemplate *animTemplate = id != -1 ? FindAnimationTemplate(u32(id)) : nullptr;
        if (!animTemplate)
        {
            return false;
        }
        mAnimation = id;
        mLength = GetTemplateDuration(*animTemplate, GetController().GetHost().GetTags());
        mHasBegun = false;
        GetController().RequestAiAnimation(id, true, {1e30f, 1e30f, 1e30f}, {});
        return true;
    }
    /// True until only `share` of the animation is left. It starts only after all controllers have thought.
    bool IsPlaying(f32 share = 0)
    {
        const AiController &controller = GetController();
        const f32 left = controller.GetAnimation().mTemplate == mAnimation ? controller.GetAnimationTimeLeft() : 0;
        const bool isWaiting = !mHasBegun && left == 0;
        mHasBegun = true;
        return isWaiting || left > share * mLength;
    }
    void EndAnimation()
    {
        if (mAnimation != -1)
        {
            GetController().EndAiAnimation(mAnimation);
        }
        mAnimation = -1;
    }

    i32 mAnimation = -1;
    f32 mLength = 0; // seconds
    bool mHasBegun = false;
};

struct RequestAnimationAction final : NodeWithFields<ActionNode, 108, 2>
{
    explicit RequestAnimationAction(u32 taskType) : NodeWithFields(taskType) { mNotifies = true; }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        bool waits = true; // unused: it always waits
        fields(mAnimation);
        fields.If(version > 0, waits);
        fields.Set(mNotifies, mNotifies || version < 2);
    }

    i32 mAnimation = -1;
};

class RequestAnimationTask final : public TaskWithState<AnimationTask, 108>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mAnimation, mLength, mHasBegun); }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<RequestAnimationAction>();
        const bool isThere = node && Play(node->mAnimation);
        if (!isThere)
        {
            EndTask(*this, false);
        }
        return isThere;
    }
    void Think(f32) override
    {
        if (!HasFlag(Done) && !IsPlaying())
        {
            EndTask(*this, true);
        }
    }
    void Stop() override
    {
        EndAnimation();
        ActionTask::Stop();
    }
};

struct PlayAnimationAction final : NodeWithFields<ActionNode, 1044, 1>
{
    explicit PlayAnimationAction(u32 taskType) : NodeWithFields(taskType) { mNotifies = true; }
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.If(version > 0, mWaits, mEndsEarly, mAnimation);
    }

    NodeParameter mWaits{MakeBoolValue(true)};
    NodeParameter mEndsEarly{MakeBoolValue(false)}; // if it doesn't wait: the animation goes on after the node
    i32 mAnimation = -1;
};

class PlayAnimationTask final : public TaskWithState<AnimationTask, 1044, 1>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override
    {
        state(mWaits, mEndsEarly, mAnimation, mLength, mHasBegun);
    }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<PlayAnimationAction>();
        const bool isThere = node && EvaluateBool(node->mWaits, *this, mWaits) &&
                             EvaluateBool(node->mEndsEarly, *this, mEndsEarly) && Play(node->mAnimation);
        if (!isThere || !mWaits)
        {
            EndTask(*this, isThere);
        }
        return isThere;
    }
    void Think(f32) override
    {
        if (!HasFlag(Done) && !IsPlaying(mEndsEarly ? kAlmostOver : 0))
        {
            EndTask(*this, true);
        }
    }
    void Stop() override
    {
        if (!mWaits && !mEndsEarly)
        {
            EndAnimation();
        }
        ActionTask::Stop();
    }

private:
    bool mWaits = true, mEndsEarly = false;
};

struct PlayBodyAnimationAction final : NodeWithFields<ActionNode, 1042, 2>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override
    {
        fields.If(version > 0, mUsesPlace);
        fields.If(version > 1, mGroup, mReusesPlace);
        fields.If(version > 0, mAnimation);
    }

    NodeParameter mUsesPlace{MakeBoolValue(true)};
    NodeParameter mGroup{MakeBoolValue(false)};
    NodeParameter mReusesPlace{MakeBoolValue(false)};
    i32 mAnimation = -1;
};

/// Nothing else may move the body while it plays, as it rises out of the ground.
class PlayBodyAnimationTask final : public TaskWithState<AnimationTask, 1042, 2>
{
public:
    using TaskWithState::TaskWithState;
    void TransferState(RecordFields &state) const override { state(mAnimation, mLength, mHasBegun, mIsHeld); }

    bool Start() override
    {
        StartTask(*this);
        const auto *node = GetNode<PlayBodyAnimationAction>();
        bool usesPlace;
        // Marked places belong to characters of a level that has them. There are none here.
        const bool isThere =
            node && EvaluateBool(node->mUsesPlace, *this, usesPlace) && !usesPlace && Play(node->mAnimation);
        if (!isThere)
        {
            EndTask(*this, false);
            return false;
        }
        HoldBody(true);
        return true;
    }
    /// The body's own record doesn't store that it was held.
    void OnFrame() override
    {
        AnimationTask::OnFrame();
        HoldBody(std::exchange(mIsHeld, false));
    }
    void Think(f32) override
    {
        constexpr u16 kIsOut = 10027;
        Actor *actor = GetControlledActor(GetController());
        if (!HasFlag(Done) && !IsPlaying(kAlmostOver))
        {
            HoldBody(false);
            EndTask(*this, true);
            if (actor)
            {
                FireEntityEvent(*actor, kIsOut);
            }
        }
    }
    void Stop() override
    {
        HoldBody(false);
        ActionTask::Stop();
    }

private:
    void HoldBody(bool isHeld)
    {
        const Actor *actor = GetControlledActor(GetController());
        PhysicsComponent *body = actor ? actor->GetPhysicsComponent() : nullptr;
        if (body && mIsHeld != isHeld)
        {
            body->SetPhysicsBodyInactive(isHeld);
        }
        mIsHeld = isHeld;
    }

    bool mIsHeld = false;
};

struct AnimationPlayingNode final : NodeWithFields<ConditionNode, 4006, 1>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32 version) const override { fields.If(version > 0, mAnimation); }

    i32 mAnimation = -1; // -1: any
};

class AnimationPlayingCondition final : public TaskWithState<ConditionTask, 4006, 1>
{
public:
    using TaskWithState::TaskWithState;
    bool Test(Occasion) override
    {
        const auto *node = GetNode<AnimationPlayingNode>();
        const i32 now = GetController().GetAnimation().mTemplate;
        return node && (node->mAnimation == -1 || node->mAnimation == now) &&
               GetController().GetAnimationTimeLeft() > 0;
    }
};
}

const NodeType kRequestAnimationNodeType{
    108, MakeNode<RequestAnimationAction>, MakeTask<RequestAnimationTask>(), MakeTask<RequestAnimationTask>()};
const NodeType kPlayAnimationNodeType{1044, MakeNode<PlayAnimationAction>, MakeTask<PlayAnimationTask>()};
const NodeType kPlayBodyAnimationNodeType{1042, MakeNode<PlayBodyAnimationAction>, MakeTask<PlayBodyAnimationTask>()};
const NodeType kAnimationPlayingNodeType{4006, MakeNode<AnimationPlayingNode>, MakeTask<AnimationPlayingCondition>()};
}
