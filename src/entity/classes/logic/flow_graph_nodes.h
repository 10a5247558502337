#pragma once

// Shared by the nodes of all kinds of flow graphs. The nodes themselves are listed in tables, see FlowNodeFactory.

#include "core/streams/record_fields.h"
#include "entity/classes/logic/flow_graph_operators.h"
#include "entity/values/flow_graph.h"

namespace Kovra
{
template <class T>
FlowNode *CreateFlowNode()
{
    return new (std::nothrow) T;
}

inline FlowGraphContext GetContext(const FlowGraph &graph)
{
    return {graph.GetOwner(), graph.GetVariableScope()};
}

/// Runs an inner graph from start to end.
template <class Graph>
class SubGraphNode : public FlowNode
{
public:
    void Enter() override { mInner.StartFlowGraph(); }
    void Update() override
    {
        mInner.UpdateFlowGraph();
        if (mInner.IsFlowGraphFinished())
        {
            AdvanceAlongLink();
        }
    }
    void SetPaused(bool paused) override { paused ? mInner.PauseFlowGraph() : mInner.ResumeFlowGraph(); }
    void Exit() override { mInner.StopFlowGraph(); }
    bool HandleMessage(const EntityMessage &message) override { return mInner.HandleMessage(message); }
    FlowGraph *GetSubGraph() override { return &mInner; }

    void TransferFields(RecordFields &fields) const override
    {
        FlowNode::TransferFields(fields);
        fields(mInner);
    }

private:
    Graph mInner;
};

/// Services for flow graphs. Each owner sets its functions at start-up; null if there is none.
struct FlowGraphHooks
{
    /// Gets the key of a dialogue line's speaker. Returns false if there is no such line.
    bool (*mFindLineSpeaker)(NameHash line, u32 &outSpeakerKey);

    void (*mQueueMusicCue)(u32 cue);
    /// Also returns true while the cue is queued.
    bool (*mIsMusicCueActive)(u32 cue);
};
extern FlowGraphHooks gFlowGraphHooks;
}
