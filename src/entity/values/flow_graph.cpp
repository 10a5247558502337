#include "entity/values/flow_graph.h"

#include "core/containers/tree_map.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "entity/values/variable_set.h"

namespace Kovra
{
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

void FlowNode::TransferFields(RecordFields &fields) const
{
    fields.Expect(0);
    TransferBase(fields);
}

void FlowNode::TransferBase(RecordFields &fields) const
{
    fields.Expect(0);
    fields(mId);
    const u32 links = fields.Count(mLinkCount, 4);
    fields.Set(mLinkCount, static_cast<u8>(links < kMostLinks ? links : kMostLinks));
    for (u32 i = 0; i < mLinkCount; ++i)
    {
        fields(mLinks[i]);
    }
    fields.Unused(4 * (links - mLinkCount));
    fields.Unused(8); // where the editor shows it
    fields.Set(mIsPassThrough, !fields.Value(!mIsPassThrough));
    fields.Unused(1);
    fields.UnusedTexts(1, nullptr);
    fields(mState);
    fields.Set(mState, mState == State::Inactive || mState == State::Activated ? mState : State::Running);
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

FlowNode *FlowGraph::CreateNode(NameHash type, u32 id)
{
    const FlowNodeType *nodeType = GetOutermostGraph().mFactory.FindType(type);
    FlowNode *node = nodeType ? nodeType->mCreate() : nullptr;
    if (node)
    {
        node->mGraph = this;
        node->mType = nodeType;
        node->mId = id;
        if (FlowGraph *inner = node->GetSubGraph())
        {
            inner->mParent = this;
            inner->SetFlowGraphOwner(mOwner);
        }
    }
    return node;
}

FlowNode *FlowGraph::InsertNode(NameHash type, u32 id)
{
    FlowNode *node = mNodes.GrowArray() ? CreateNode(type, id) : nullptr;
    if (node)
    {
        mNodes.AppendToArray(node);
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

void FlowGraph::TransferFields(RecordFields &fields) const
{
    RecordScope scope(fields.GetStream());
    if (fields.IsReading())
    {
        fields.Edit(*this).Clear();
    }
    TransferExtension(fields);
    fields.Expect(0);
    fields(mPaused);
    fields.List(mNodes,
                [&](FlowNode *const &node)
                {
                    const NameHash type = fields.Value(node ? node->mType->mId : 0);
                    if (fields.IsReading())
                    {
                        fields.Edit(node) = fields.Edit(*this).CreateNode(type, 0);
                    }
                    node ? fields(*node) : fields.Fail("a flow graph has an unknown kind of node");
                });
    fields.List(mLabels,
                [&](const u32 &id)
                {
                    fields.Expect(0);
                    fields(id);
                    fields.UnusedTexts(1, nullptr);
                    fields.Unused(9);
                });
    if (fields.Value(mVariables != nullptr))
    {
        if (fields.IsReading())
        {
            fields.Edit(*this).SetVariables(new (std::nothrow) VariableSet);
        }
        if (!mVariables)
        {
            fields.Fail("no memory for the variables of a flow graph");
        }
        else
        {
            fields.IsReading() ? void(mVariables->LoadVariableSet(fields.GetStream()))
                               : mVariables->SaveVariableSet(fields.GetStream());
        }
    }
    if (fields.IsReading())
    {
        fields.Edit(*this).FinishReading(fields);
    }
}

void FlowGraph::FinishReading(RecordFields &fields)
{
    if (!fields.HasFailed() && HasPassThroughCircle())
    {
        fields.Fail("nodes of a flow graph pass on in a circle");
    }
    if (fields.HasFailed())
    {
        return Reset();
    }
    for (const FlowNode *node : mNodes)
    {
        KeepNodeIdsAbove(node->mId);
    }
    for (const u32 label : mLabels)
    {
        KeepNodeIdsAbove(label);
    }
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
}
