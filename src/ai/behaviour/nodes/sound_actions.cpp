// 113 speaks a line, 122 plays a sound.

#include "ai/behaviour/node_types.h"
#include "ai/control/ai_controller.h"
#include "ai/tasks/task_families.h"

namespace Kovra
{
namespace
{
struct PlayDialogueAction final : NodeWithFields<ActionNode, 113>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mSound, mOptions); }
    bool Waits() const { return (mOptions & 1) != 0; }

    NodeParameter mSound;
    u32 mOptions = 0; // 1: waits for the end of the line
};

struct PlaySoundAction final : NodeWithFields<ActionNode, 122>
{
    using NodeWithFields::NodeWithFields;
    void TransferFields(NodeFields &fields, u32) const override { fields(mSound, mWaits); }
    bool Waits() const { return mWaits; }

    NodeParameter mSound;
    bool mWaits = false;
};

template <class Node, u32 kId, u32 kVersion, void (AiHost::*kPlay)(NameHash), bool (AiHost::*kIsPlaying)(NameHash)>
class SoundTask final : public TaskWithState<ActionTask, kId, kVersion>
{
public:
    using TaskWithState<ActionTask, kId, kVersion>::TaskWithState;

    bool Start() override
    {
        StartTask(*this);
        const Node *node = this->template GetNode<Node>();
        if (!node || !EvaluateAsset(node->mSound, *this, mSound))
        {
            EndTask(*this, false);
            return false;
        }
        (this->GetController().GetHost().*kPlay)(mSound);
        SetTaskDone(*this, !node->Waits());
        return true;
    }

    void Think(f32) override
    {
        if (mSound == 0 || !(this->GetController().GetHost().*kIsPlaying)(mSound))
        {
            SetTaskDone(*this);
        }
    }

private:
    NameHash mSound = 0;
};

using SayAction = SoundTask<PlayDialogueAction, 113, 1, &AiHost::PlayDialogue, &AiHost::IsDialoguePlaying>;
using SoundAction = SoundTask<PlaySoundAction, 122, 0, &AiHost::PlaySound, &AiHost::IsSoundPlaying>;
}

const NodeType kPlayDialogueNodeType{113, MakeNode<PlayDialogueAction>, MakeTask<SayAction>(), MakeTask<SayAction>()};
const NodeType kPlaySoundNodeType{122, MakeNode<PlaySoundAction>, MakeTask<SoundAction>(), MakeTask<SoundAction>()};
}
