#include "core/streams/record_fields.h"
#include "entity/classes/logic/flow_graph_dialogue.h"
#include "entity/classes/logic/flow_graph_properties.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/logic_block.h"
#include "entity/messages/entity_message.h"
#include "entity/values/typed_value.h"

namespace Kovra
{
namespace
{
enum ClassId : u16
{
    FlowGraphBlockId = 6,
    DialogueGraphId = 93,
};

/// Owns a graph. Triggering the entity starts it, or lets it go on after a pause; untriggering stops it.
class GraphBlock : public LogicBlock
{
public:
    /// The graph is the entity's; null without memory.
    GraphBlock(u16 classId, EntityId id, FlowGraph *graph) : LogicBlock(classId, id) { SetGraph(graph); }
    ~GraphBlock() override { delete mGraph; }

    void Update() override
    {
        if (mGraph)
        {
            mGraph->UpdateFlowGraph();
        }
    }
    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;

    FlowGraph *GetGraph() const { return mGraph; }

protected:
    void SetGraph(FlowGraph *graph);
    void OnTrigger() override;
    void OnUntrigger() override;

private:
    FlowGraph *mGraph = nullptr;
};

/// Its graph can ask for inputs, which other entities switch on and off.
class FlowGraphBlock : public GraphBlock
{
public:
    explicit FlowGraphBlock(EntityId id) : GraphBlock(FlowGraphBlockId, id, new (std::nothrow) FlowGraph) {}

    bool HandleMessage(const EntityMessage &message) override;
    bool GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query) override;
    bool SetProperty(NameHash key, const TypedValue &value) override;
    void TransferFields(RecordFields &fields) const override;

private:
    struct Input
    {
        NameHash mName = 0;
        bool mIsOn = false;
    };

    Input *FindInput(NameHash name);

    DynamicArray<Input> mInputs;
};

/// A conversation.
class DialogueGraph : public GraphBlock
{
public:
    explicit DialogueGraph(EntityId id) : GraphBlock(DialogueGraphId, id, new (std::nothrow) DialogueFlowGraph) {}

    void TransferFields(RecordFields &fields) const override;
};
}

void GraphBlock::SetGraph(FlowGraph *graph)
{
    delete mGraph;
    mGraph = graph;
    if (graph)
    {
        graph->SetFlowGraphOwner(GetId());
    }
}

void GraphBlock::OnTrigger()
{
    if (mGraph)
    {
        mGraph->IsPaused() ? mGraph->ResumeFlowGraph() : mGraph->StartFlowGraph();
    }
}

void GraphBlock::OnUntrigger()
{
    if (mGraph)
    {
        mGraph->StopFlowGraph();
    }
}

bool GraphBlock::HandleMessage(const EntityMessage &message)
{
    if (mGraph && mGraph->HandleMessage(message))
    {
        return true;
    }
    if (mGraph && message.mId == MessageId::PauseFlowGraph)
    {
        if (mGraph->IsFlowGraphRunning())
        {
            mGraph->PauseFlowGraph();
        }
        return true;
    }
    return LogicBlock::HandleMessage(message);
}

static VariableSet *FindVariablesOfEntity(u64 id, NameHash set)
{
    const BaseEntity *entity = FindEntity(static_cast<EntityId>(id));
    const bool hasGraph = entity && (entity->IsKindOf(FlowGraphBlockId) || entity->IsKindOf(DialogueGraphId));
    const FlowGraph *graph = hasGraph ? static_cast<const GraphBlock *>(entity)->GetGraph() : nullptr;
    return graph ? graph->FindVariableSet(set) : nullptr;
}

bool GraphBlock::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key != kGraphProperty)
    {
        return LogicBlock::GetProperty(key, outValue, query);
    }
    if (mGraph)
    {
        outValue.AssignDelegateValue({FindVariablesOfEntity, GetId()});
    }
    return mGraph != nullptr;
}

FlowGraphBlock::Input *FlowGraphBlock::FindInput(NameHash name)
{
    for (Input &input : mInputs)
    {
        if (input.mName == name)
        {
            return &input;
        }
    }
    return nullptr;
}

bool FlowGraphBlock::HandleMessage(const EntityMessage &message)
{
    if (message.mId != MessageId::SetInputOn && message.mId != MessageId::SetInputOff)
    {
        return GraphBlock::HandleMessage(message);
    }
    const auto *name = message.GetPayload<WordPayload>();
    if (Input *input = name ? FindInput(name->mValue) : nullptr)
    {
        input->mIsOn = message.mId == MessageId::SetInputOn;
    }
    return true;
}

bool FlowGraphBlock::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    const Input *input = FindInput(key);
    if (!input)
    {
        return GraphBlock::GetProperty(key, outValue, query);
    }
    outValue.AssignBoolValue(input->mIsOn);
    return true;
}

bool FlowGraphBlock::SetProperty(NameHash key, const TypedValue &value)
{
    Input *input = FindInput(key);
    return input ? value.GetBoolValue(input->mIsOn) : GraphBlock::SetProperty(key, value);
}

void FlowGraphBlock::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(1u);
    if (version > 1)
    {
        return;
    }
    LogicBlock::TransferFields(fields);
    const bool hasGraph = fields.Value(GetGraph() != nullptr);
    if (hasGraph != (GetGraph() != nullptr))
    {
        fields.Edit(*this).SetGraph(hasGraph ? new (std::nothrow) FlowGraph : nullptr);
    }
    if (hasGraph)
    {
        GetGraph() ? fields(*GetGraph()) : fields.Fail("no memory for a flow graph");
    }
    const auto transferInput = [&](const Input &input)
    {
        fields(input.mName, input.mIsOn);
        fields.UnusedTexts(1);
    };
    if (version == 1)
    {
        fields.List(mInputs, transferInput);
    }
}

void DialogueGraph::TransferFields(RecordFields &fields) const
{
    LogicBlock::TransferFields(fields);
    if (fields.Value(0u) == 0 && GetGraph())
    {
        fields(*GetGraph());
    }
}

extern const EntityClass KovraEntityClass_FlowGraphBlock = {
    FlowGraphBlockId, "KovraEntityClass_FlowGraphBlock", CreateEntity<FlowGraphBlock>};
extern const EntityClass KovraEntityClass_DialogueGraph = {
    DialogueGraphId, "KovraEntityClass_DialogueGraph", CreateEntity<DialogueGraph>};
}
