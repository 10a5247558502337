#include "entity/values/flow_graph.h"

#include "core/containers/tree_map.h"
#include "core/streams/stored_arrays.h"
#include "core/text/name_hash.h"
#include "entity/values/variable_set.h"

namespace Kovra
{
// All records here have had one version so far.
static void ReadVersion(Stream &stream)
{
    if (ReadStreamU32(stream) != 0)
    {
        stream.Fail("a flow graph of an unknown version");
    }
}

// Ids are unique among all graphs, since messages to an entity name its nodes by them.
static u32 sNextNodeId = FlowGraph::kEndNode + 1;

static void KeepNodeIdsAbove(u32 id)
{
    if (id + 1 > sNextNodeId) // never for the last number, which some data has for none
    {
        sNextNodeId = id + 1;
    }
}

const FlowNodeType *FlowNodeFactory::FindType(NameHash id) const
{
    for (const FlowNodeType &type : mTypes)
    {
        if (type.mId == id)
        {
            return &type;
        }
    }
    return mBase ? mBase->FindType(id) : nullptr;
}

// Nodes

void FlowNode::SetFlowNodeActive(bool active)
{
    if (active == IsActive())
    {
        return;
    }
    if (!active)
    {
        mState = State::Inactive;
        if (!mIsPassThrough)
        {
            Exit();
        }
        return;
    }
    FlowNode *node = this;
    // Nodes that pass on in a circle would never end.
    for (u32 steps = mGraph->GetNodeCount(); node && node->mIsPassThrough && steps > 0; --steps)
    {
        node = node->mLinkCount ? mGraph->FindNode(node->mLinks[0]) : nullptr;
    }
    if (node && !node->mIsPassThrough && !node->IsActive())
    {
        node->mState = State::Activated;
    }
}

void FlowNode::AdvanceFlowNode(u32 id)
{
    if (IsActive())
    {
        SetFlowNodeActive(false);
        if (FlowNode *next = mGraph->FindNode(id))
        {
            next->SetFlowNodeActive(true);
        }
    }
}

void FlowNode::AdvanceAlongLink(u32 index)
{
    if (index < mLinkCount)
    {
        AdvanceFlowNode(mLinks[index]);
    }
    else
    {
        SetFlowNodeActive(false);
    }
}

void FlowNode::AddFlowNodeLink(u32 id)
{
    for (const u32 link : GetLinks())
    {
        if (link == id)
        {
            return;
        }
    }
    const u32 capacity = mType->mLinkCapacity;
    if (capacity == 0)
    {
        return;
    }
    if (mLinkCount >= capacity)
    {
        RemoveFlowNodeLink(mLinks[0]);
    }
    mLinks[mLinkCount++] = id;
}

void FlowNode::RemoveFlowNodeLink(u32 id)
{
    u32 kept = 0;
    for (const u32 link : GetLinks())
    {
        if (link != id)
        {
            mLinks[kept++] = link;
        }
    }
    mLinkCount = static_cast<u8>(kept);
}

void FlowNode::Read(Stream &stream)
{
    ReadVersion(stream);
    ReadBase(stream);
}

void FlowNode::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteBase(stream);
}

void FlowNode::ReadBase(Stream &stream)
{
    ReadVersion(stream);
    mId = ReadStreamU32(stream);
    const u32 linkCount = ReadStreamCount(stream, 4);
    mLinkCount = static_cast<u8>(linkCount < kMostLinks ? linkCount : kMostLinks);
    ReadStreamBytes(stream, 4 * mLinkCount, mLinks);
    SkipStreamBytes(stream, 4 * (linkCount - mLinkCount));
    SkipStreamBytes(stream, 8); // where the editor shows it
    mIsPassThrough = !ReadStreamBool(stream);
    SkipStreamBytes(stream, 1);
    ReadStreamString(stream, nullptr, 0);
    const u32 state = ReadStreamU32(stream);
    mState = state == 0 ? State::Inactive : state == 2 ? State::Activated : State::Running;
}

void FlowNode::WriteBase(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, mId);
    WriteStreamU32(stream, mLinkCount);
    WriteStreamBytes(stream, 4 * mLinkCount, mLinks);
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, 0);
    WriteStreamBool(stream, !mIsPassThrough);
    WriteStreamU8(stream, 0);
    WriteStreamString(stream, nullptr);
    WriteStreamU32(stream, static_cast<u32>(mState));
}

// Graphs

FlowGraph::FlowGraph(const FlowNodeFactory &factory) : mFactory(factory)
{
    Reset();
}

FlowGraph::~FlowGraph()
{
    Clear();
}

void FlowGraph::Clear()
{
    for (FlowNode *node : mNodes)
    {
        delete node;
    }
    mNodes.TruncateArray(0);
    mLabels.TruncateArray(0);
    SetVariables(nullptr);
    mPaused = false;
}

void FlowGraph::Reset()
{
    Clear();
    ResetExtension();
    FlowNode *start = InsertNode(HashName("startnode"), kStartNode);
    if (start && InsertNode(HashName("endnode"), kEndNode))
    {
        start->AddFlowNodeLink(kEndNode);
    }
}

FlowNode *FlowGraph::InsertNode(NameHash type, u32 id)
{
    const FlowNodeType *nodeType = GetOutermostGraph().mFactory.FindType(type);
    FlowNode *node = nodeType && mNodes.GrowArray() ? nodeType->mCreate() : nullptr;
    if (node)
    {
        node->mGraph = this;
        node->mType = nodeType;
        node->mId = id;
        mNodes.AppendToArray(node);
        if (FlowGraph *inner = node->GetSubGraph())
        {
            inner->mParent = this;
            inner->SetFlowGraphOwner(mOwner);
        }
    }
    return node;
}

FlowNode *FlowGraph::AddNode(NameHash type)
{
    return InsertNode(type, sNextNodeId++);
}

bool FlowGraph::RemoveNode(u32 id)
{
    for (u32 i = 0; i < mNodes.GetCount(); ++i)
    {
        if (mNodes[i]->mId == id)
        {
            delete mNodes[i];
            mNodes.RemoveArrayElements(i);
            for (FlowNode *node : mNodes)
            {
                node->RemoveFlowNodeLink(id);
            }
            return true;
        }
    }
    return false;
}

FlowNode *FlowGraph::FindNode(u32 id) const
{
    for (FlowNode *node : mNodes)
    {
        if (node->mId == id)
        {
            return node;
        }
    }
    return nullptr;
}

// Nodes may post messages, and those may start, stop or pause the graph in the middle of a step. They can't remove it:
// entities are deleted at the end of a frame.

void FlowGraph::DeactivateNodes()
{
    for (FlowNode *node : mNodes)
    {
        node->SetFlowNodeActive(false);
    }
}

void FlowGraph::StartFlowGraph()
{
    DeactivateNodes();
    mPaused = false;
    if (FlowNode *start = FindNode(kStartNode))
    {
        start->SetFlowNodeActive(true);
    }
    UpdateFlowGraph();
}

void FlowGraph::StopFlowGraph()
{
    if (IsFlowGraphRunning())
    {
        DeactivateNodes();
        mPaused = false;
        FindNode(kEndNode)->SetFlowNodeActive(true);
    }
}

void FlowGraph::UpdateFlowGraph()
{
    for (u32 i = 0; i < mNodes.GetCount() && !mPaused; ++i)
    {
        FlowNode &node = *mNodes[i];
        if (!node.IsActive())
        {
            continue;
        }
        if (node.mState == FlowNode::State::Activated)
        {
            node.mState = FlowNode::State::Running; // first: Enter may lead to the node's being activated again
            node.Enter();
        }
        if (node.mState == FlowNode::State::Running && !mPaused)
        {
            node.Update();
        }
        return;
    }
}

void FlowGraph::SetPaused(bool paused)
{
    mPaused = paused;
    for (FlowNode *node : mNodes)
    {
        if (node->IsActive())
        {
            node->SetPaused(paused);
        }
    }
}

bool FlowGraph::IsFlowGraphFinished() const
{
    const FlowNode *end = FindNode(kEndNode);
    return !end || end->IsActive();
}

bool FlowGraph::IsFlowGraphRunning() const
{
    bool isActive = false;
    for (const FlowNode *node : mNodes)
    {
        isActive |= node->IsActive();
    }
    return isActive && !IsFlowGraphFinished();
}

bool FlowGraph::HandleMessage(const EntityMessage &message)
{
    for (FlowNode *node : mNodes)
    {
        if (node->HandleMessage(message))
        {
            return true;
        }
    }
    return false;
}

void FlowGraph::SetFlowGraphOwner(EntityId owner)
{
    mOwner = owner;
    for (FlowNode *node : mNodes)
    {
        if (FlowGraph *inner = node->GetSubGraph())
        {
            inner->SetFlowGraphOwner(owner);
        }
    }
}

FlowGraph &FlowGraph::GetOutermostGraph()
{
    FlowGraph *graph = this;
    while (graph->mParent)
    {
        graph = graph->mParent;
    }
    return *graph;
}

void FlowGraph::SetVariables(VariableSet *variables)
{
    delete mVariables;
    mVariables = variables;
}

VariableSet *FlowGraph::FindVariableSet(NameHash id) const
{
    const FlowGraph *graph = this;
    while (graph && !(graph->mVariables && graph->mVariables->mId == id))
    {
        graph = graph->mParent;
    }
    return graph ? graph->mVariables : nullptr;
}

Delegate FlowGraph::GetVariableScope() const
{
    return {[](u64 graph, NameHash id) { return reinterpret_cast<const FlowGraph *>(graph)->FindVariableSet(id); },
            reinterpret_cast<u64>(this)};
}

// Storage

bool FlowGraph::Read(Stream &stream)
{
    RecordScope scope(stream);
    Clear();
    ReadExtension(stream);
    ReadVersion(stream);
    mPaused = ReadStreamBool(stream);
    ReadNodes(stream);
    ReadLabels(stream);
    if (ReadStreamBool(stream))
    {
        SetVariables(new (std::nothrow) VariableSet);
        if (!mVariables || !mVariables->LoadVariableSet(stream))
        {
            stream.Fail("no memory for the variables of a flow graph");
        }
    }
    if (!stream.HasFailed() && HasPassThroughCircle())
    {
        stream.Fail("nodes of a flow graph pass on in a circle");
    }
    if (stream.HasFailed())
    {
        Reset();
    }
    return !stream.HasFailed();
}

void FlowGraph::ReadNodes(Stream &stream)
{
    for (u32 count = ReadStreamCount(stream, 34); count > 0 && !stream.HasFailed(); --count)
    {
        FlowNode *node = AddNode(ReadStreamU32(stream));
        if (!node)
        {
            stream.Fail("a flow graph has an unknown kind of node");
            return;
        }
        node->Read(stream);
        KeepNodeIdsAbove(node->mId);
    }
}

void FlowGraph::ReadLabels(Stream &stream)
{
    const auto readLabel = [&]
    {
        ReadVersion(stream);
        const u32 id = ReadStreamU32(stream);
        KeepNodeIdsAbove(id);
        ReadStreamString(stream, nullptr, 0);
        SkipStreamBytes(stream, 9);
        return id;
    };
    ReadStoredArray(stream, mLabels, 21, readLabel);
}

bool FlowGraph::HasPassThroughCircle() const
{
    TreeMap<FlowNode *> unchecked; // those that pass on
    for (FlowNode *node : mNodes)
    {
        if (node->mIsPassThrough && node->mLinkCount)
        {
            unchecked.InsertTreeMapEntry(node->mId, node);
        }
    }
    while (!unchecked.IsEmpty())
    {
        // A node that is reached twice, and that no earlier walk has checked, is part of a circle.
        FlowNode *const *first = &unchecked.GetRoot()->mValue;
        TreeMap<FlowNode *> walk;
        for (FlowNode *const *next = first; next; next = unchecked.FindTreeMapEntry((*next)->mLinks[0]))
        {
            if (!walk.InsertTreeMapEntry((*next)->mId, *next))
            {
                return true;
            }
        }
        for (const auto &entry : walk)
        {
            unchecked.RemoveTreeMapEntry(entry.mKey);
        }
    }
    return false;
}

void FlowGraph::Write(Stream &stream) const
{
    WriteExtension(stream);
    WriteStreamU32(stream, 0);
    WriteStreamBool(stream, mPaused);
    WriteStreamU32(stream, mNodes.GetCount());
    for (const FlowNode *node : mNodes)
    {
        WriteStreamU32(stream, node->mType->mId);
        node->Write(stream);
    }
    WriteStreamU32(stream, mLabels.GetCount());
    for (const u32 id : mLabels)
    {
        WriteStreamU32(stream, 0);
        WriteStreamU32(stream, id);
        WriteStreamString(stream, nullptr);
        WriteStreamU32(stream, 0);
        WriteStreamU32(stream, 0);
        WriteStreamU8(stream, 0);
    }
    WriteStreamBool(stream, mVariables != nullptr);
    if (mVariables)
    {
        mVariables->SaveVariableSet(stream);
    }
}
}
