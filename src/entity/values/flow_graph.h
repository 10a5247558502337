#pragma once

// A flow graph is what a level designer draws to decide what happens next: wait until the door is open, then send these
// messages, then play one of three lines. Entities own graphs, step them and save them.
//
//     mGraph.StartFlowGraph();   // from the start node on
//     mGraph.UpdateFlowGraph();  // every frame: one step of the active node
//
// One node is active at a time. It does its work and hands on to one of the nodes that it is linked to, until that is
// the end node. Nodes come from tables, one for each kind of graph; entity/classes/logic/flow_graph_nodes.cpp has the
// engine's.
//
// Our own levels have none: databuild has no writer for graphs. Their records are written word for word in
// tests/entity/flow_graph_records.h.
//
// Main thread.

#include "core/containers/dynamic_array.h"

namespace Kovra
{
class FlowGraph;
class Stream;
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
        Activated = 2, // Enter comes with the graph's next step
        Running = 3,
    };

    FlowNode() = default;
    virtual ~FlowNode() = default;
    FlowNode(const FlowNode &) = delete;
    FlowNode &operator=(const FlowNode &) = delete;

    // Enter runs once, Update in the same step and in all that follow, until the node hands on.
    virtual void Enter() {}
    virtual void Update() {}
    virtual void SetPaused(bool) {}
    virtual void Exit() {}
    /// True: the message was for this node.
    virtual bool HandleMessage(const EntityMessage &) { return false; }
    /// The graph that runs inside the node.
    virtual FlowGraph *GetSubGraph() { return nullptr; }

    /// Damaged data fails the stream.
    virtual void Read(Stream &stream);
    virtual void Write(Stream &stream) const;

    void SetFlowNodeActive(bool active);
    // Hand on to the node with this id, or to that of one of the links. Without such a node the graph stands still. An
    // inactive node does nothing. Whatever a node does to others comes after it: they may start the graph anew.
    void AdvanceFlowNode(u32 id);
    void AdvanceAlongLink(u32 index = 0);
    /// A full node forgets its oldest link.
    void AddFlowNodeLink(u32 id);
    void RemoveFlowNodeLink(u32 id);

    bool IsActive() const { return mState != State::Inactive; }
    u32 GetId() const { return mId; }
    Span<const u32> GetLinks() const { return {mLinks, mLinkCount}; }
    FlowGraph &GetGraph() const { return *mGraph; }

protected:
    /// What all nodes store, without the version of the node's own data before it.
    void ReadBase(Stream &stream);
    void WriteBase(Stream &stream) const;

private:
    friend class FlowGraph;

    FlowGraph *mGraph = nullptr; // set by it, as are the next two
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
    FlowNode *(*mCreate)(); // null without memory
};

/// The nodes that a kind of graph may have.
struct FlowNodeFactory
{
    const FlowNodeType *FindType(NameHash id) const;

    Span<const FlowNodeType> mTypes;
    const FlowNodeFactory *mBase = nullptr; // has further ones
};
extern const FlowNodeFactory kEngineFlowNodes;

class FlowGraph
{
public:
    static constexpr u32 kStartNode = 0;
    static constexpr u32 kEndNode = 1;

    /// From the start node straight to the end node.
    explicit FlowGraph(const FlowNodeFactory &factory = kEngineFlowNodes);
    virtual ~FlowGraph();
    FlowGraph(const FlowGraph &) = delete;
    FlowGraph &operator=(const FlowGraph &) = delete;

    /// Also starts a running graph anew.
    void StartFlowGraph();
    void UpdateFlowGraph();
    void StopFlowGraph();
    void PauseFlowGraph() { SetPaused(true); }
    void ResumeFlowGraph() { SetPaused(false); }
    bool IsPaused() const { return mPaused; }
    bool IsFlowGraphFinished() const;
    bool IsFlowGraphRunning() const;
    /// True when a node took the message.
    bool HandleMessage(const EntityMessage &message);

    /// Refuses damaged data whole: false, the stream has failed, and the graph is as if new.
    bool Read(Stream &stream);
    void Write(Stream &stream) const;
    /// As if new.
    void Reset();

    // For those who build graphs.
    /// Null when this kind of graph has no such nodes, or there is no memory.
    FlowNode *AddNode(NameHash type);
    /// And the links to it. False when there is none.
    bool RemoveNode(u32 id);

    /// Null when there is none.
    FlowNode *FindNode(u32 id) const;
    u32 GetNodeCount() const { return mNodes.GetCount(); }

    /// The entity whose graph it is, for the graphs inside too.
    void SetFlowGraphOwner(EntityId owner);
    EntityId GetOwner() const { return mOwner; }
    /// Null for the outermost.
    const FlowGraph *GetParentGraph() const { return mParent; }
    FlowGraph &GetOutermostGraph();

    /// Takes the set over; the graph's expressions and those of the graphs inside find it by its id.
    void SetVariables(VariableSet *variables);
    /// Of this graph or the nearest one around it. Null when there is none.
    VariableSet *FindVariableSet(NameHash id) const;
    /// Finds them for as long as the graph lives.
    Delegate GetVariableScope() const;

    /// How lines of dialogue are spoken, in graphs that have some.
    virtual const DialogueSettings *GetDialogueSettings() const { return nullptr; }

protected:
    // What a kind of graph stores and forgets besides.
    virtual void ReadExtension(Stream &) {}
    virtual void WriteExtension(Stream &) const {}
    virtual void ResetExtension() {}

private:
    void Clear();
    void SetPaused(bool paused);
    void DeactivateNodes();
    void ReadNodes(Stream &stream);
    void ReadLabels(Stream &stream);
    FlowNode *InsertNode(NameHash type, u32 id);
    bool HasPassThroughCircle() const;

    const FlowNodeFactory &mFactory;
    DynamicArray<FlowNode *> mNodes; // owned
    DynamicArray<u32> mLabels;       // ids of what only the level editor knows
    VariableSet *mVariables = nullptr;
    FlowGraph *mParent = nullptr;
    EntityId mOwner = kNoEntity;
    bool mPaused = false;
};
}
