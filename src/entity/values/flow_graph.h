#pragma once

// A flow graph is what a level designer draws to decide what happens next: wait until the door is open, then send these
// messages, then play one of three lines. Entities own graphs, step them and save them.
//
//     mGraph.StartFlowGraph();   // from the start node on
//     mGraph.UpdateFlowGraph();  // every frame: one step of the active node
//
// One node is active at a time. It does its work and then activates one of the nodes it links to, until the end node is
// reached. Nodes come from tables, one for each kind of graph; entity/classes/logic/flow_graph_nodes.cpp has the
// engine's.
//
// Our own levels have none, because databuild can't write graphs. Sample records are in
// tests/entity/flow_graph_records.h.
//
// Main thread.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
class FlowGraph;
class RecordFields;
class VariableSet;
struct Delegate;
struct DialogueSettings;
struct EntityMessage;
struct FlowNodeType;

/// A step of a graph. This one does nothing: the end node.
class FlowNode
{
public:
    static constexpr u32 kMostLinks = 16;

    /// Stored.
    enum class State : u32
    {
        Inactive = 0,
        Activated = 2, // Enter is called at the graph's next step
        Running = 3,
    };

    FlowNode() = default;
    virtual ~FlowNode() = default;
    FlowNode(const FlowNode &) = delete;
    FlowNode &operator=(const FlowNode &) = delete;

    // Enter is called once, and Update in the same step and all following ones until the node hands on.
    virtual void Enter() {}
    virtual void Update() {}
    virtual void SetPaused(bool) {}
    virtual void Exit() {}
    /// Returns true if the message was for this node.
    virtual bool HandleMessage(const EntityMessage &) { return false; }
    /// The graph that runs inside the node.
    virtual FlowGraph *GetSubGraph() { return nullptr; }

    virtual void TransferFields(RecordFields &fields) const;

    void SetFlowNodeActive(bool active);
    // Activate the node with this id, or the one that a link leads to. If there is no such node, the graph stops
    // advancing. They do nothing if this node is inactive. Call them before affecting other entities, which may restart
    // the graph.
    void AdvanceFlowNode(u32 id);
    void AdvanceAlongLink(u32 index = 0);
    /// If the node is full, its oldest link is removed.
    void AddFlowNodeLink(u32 id);
    void RemoveFlowNodeLink(u32 id);

    bool IsActive() const { return mState != State::Inactive; }
    u32 GetId() const { return mId; }
    Span<const u32> GetLinks() const { return {mLinks, mLinkCount}; }
    FlowGraph &GetGraph() const { return *mGraph; }

protected:
    /// The data common to all nodes, without the version number that precedes the node's own data.
    void TransferBase(RecordFields &fields) const;

private:
    friend class FlowGraph;

    FlowGraph *mGraph = nullptr; // set by the graph, as are the next two
    const FlowNodeType *mType = nullptr;
    u32 mId = 0;
    State mState = State::Inactive;
    bool mIsPassThrough = false; // hands on at once, without a step
    u8 mLinkCount = 0;
    u32 mLinks[kMostLinks];
};

struct FlowNodeType
{
    NameHash mId; // in data
    u8 mLinkCapacity;
    FlowNode *(*mCreate)(); // null if out of memory
};

/// The nodes that a kind of graph may have.
struct FlowNodeFactory
{
    const FlowNodeType *FindType(NameHash id) const;

    Span<const FlowNodeType> mTypes;
    const FlowNodeFactory *mBase = nullptr; // searched after mTypes
};
extern const FlowNodeFactory kEngineFlowNodes;

class FlowGraph
{
public:
    static constexpr u32 kStartNode = 0;
    static constexpr u32 kEndNode = 1;

    /// Creates a graph that goes from the start node straight to the end node.
    explicit FlowGraph(const FlowNodeFactory &factory = kEngineFlowNodes);
    virtual ~FlowGraph();
    FlowGraph(const FlowGraph &) = delete;
    FlowGraph &operator=(const FlowGraph &) = delete;

    /// Starts the graph, or restarts it if it is running.
    void StartFlowGraph();
    void UpdateFlowGraph();
    void StopFlowGraph();
    void PauseFlowGraph() { SetPaused(true); }
    void ResumeFlowGraph() { SetPaused(false); }
    bool IsPaused() const { return mPaused; }
    bool IsFlowGraphFinished() const;
    bool IsFlowGraphRunning() const;
    /// Returns true if a node handled the message.
    bool HandleMessage(const EntityMessage &message);

    /// Damaged data reset the graph.
    void TransferFields(RecordFields &fields) const;
    /// Resets the graph to its initial state.
    void Reset();

    // For building graphs.
    /// Returns null if this kind of graph has no such nodes, or if out of memory.
    FlowNode *AddNode(NameHash type);
    /// Also removes links to the node. Returns false if there is no such node.
    bool RemoveNode(u32 id);

    /// Returns null if there is none.
    FlowNode *FindNode(u32 id) const;
    u32 GetNodeCount() const { return mNodes.GetCount(); }

    /// Sets the entity that owns the graph, for inner graphs too.
    void SetFlowGraphOwner(EntityId owner);
    EntityId GetOwner() const { return mOwner; }
    /// Returns null for the outermost graph.
    const FlowGraph *GetParentGraph() const { return mParent; }
    FlowGraph &GetOutermostGraph();

    /// Takes ownership. Expressions in this graph and its inner graphs find the set by its id.
    void SetVariables(VariableSet *variables);
    /// Looks in this graph, then in the graphs around it. Returns null if there is no such set.
    VariableSet *FindVariableSet(NameHash id) const;
    /// Returns a delegate that finds the variable sets, valid as long as the graph lives.
    Delegate GetVariableScope() const;

    /// How lines of dialogue are spoken. Null for graphs without dialogue.
    virtual const DialogueSettings *GetDialogueSettings() const { return nullptr; }

protected:
    // Override to transfer and reset a graph type's additional data.
    virtual void TransferExtension(RecordFields &) const {}
    virtual void ResetExtension() {}

private:
    void Clear();
    void SetPaused(bool paused);
    void DeactivateNodes();
    FlowNode *CreateNode(NameHash type, u32 id);
    FlowNode *InsertNode(NameHash type, u32 id);
    bool HasPassThroughCircle() const;
    void FinishReading(RecordFields &fields);

    const FlowNodeFactory &mFactory;
    DynamicArray<FlowNode *> mNodes; // owned
    DynamicArray<u32> mLabels;       // ids of items used only by the level editor
    VariableSet *mVariables = nullptr;
    FlowGraph *mParent = nullptr;
    EntityId mOwner = kNoEntity;
    bool mPaused = false;
};
}
