#include "entity/classes/logic/flow_graph_dialogue.h"

#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/flow_graph_nodes.h"
#include "entity/messages/message_router.h"

namespace Kovra
{
namespace
{
/// Speaks a line of dialogue and waits for its end.
class GameTimedNode : public FlowNode
{
public:
    void Enter() override
    {
        mIsFinished = mIsRetryDue = mIsRetried = false;
        StartLine();
    }
    void Update() override;
    void SetPaused(bool paused) override
    {
        if (paused && !mIsRetryDue) // else nobody speaks, and nobody would tell of the end
        {
            StopLine();
        }
    }
    void Exit() override { StopLine(); }
    bool HandleMessage(const EntityMessage &message) override;
    void TransferFields(RecordFields &fields) const override;

private:
    void StartLine();
    void StopLine();
    void HandleFailure(DialogueSettings::Failure failure);
    const DialogueSettings &GetSettings() const;

    NameHash mLine = 0;
    NameHash mType = 0; // 0: the graph's
    f32 mStartTime = 0; // game time, seconds
    bool mIsFinished = false;
    bool mIsRetryDue = false;
    bool mIsRetried = false; // was refused before
};

/// Queues a cue of music and waits until it has been played.
class GameActionNode : public FlowNode
{
public:
    void Enter() override
    {
        if (gFlowGraphHooks.mQueueMusicCue)
        {
            gFlowGraphHooks.mQueueMusicCue(mCue);
        }
    }
    void Update() override
    {
        if (!gFlowGraphHooks.mIsMusicCueActive || !gFlowGraphHooks.mIsMusicCueActive(mCue))
        {
            AdvanceAlongLink();
        }
    }
    void TransferFields(RecordFields &fields) const override;

private:
    u32 mCue = 0;
};
}

// Results that messages report at the end of a line.
static constexpr u32 kInterrupted = 1;
static constexpr u32 kRefused = 2;

static constexpr f32 kRetryDelay = 0.1f; // seconds

static void PostToAllMachines(EntityId sender, EntityMessage *message)
{
    if (message)
    {
        message->mAddress = ToAllMachines;
        message->mSecondId = sender;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

const DialogueSettings &GameTimedNode::GetSettings() const
{
    static const DialogueSettings sNone;
    for (const FlowGraph *graph = &GetGraph(); graph; graph = graph->GetParentGraph())
    {
        if (const DialogueSettings *settings = graph->GetDialogueSettings())
        {
            return *settings;
        }
    }
    return sNone;
}

void GameTimedNode::StartLine()
{
    mStartTime = gFrameTimer.mScaledTime;
    u32 speakerKey = 0;
    if (!gFlowGraphHooks.mFindLineSpeaker || !gFlowGraphHooks.mFindLineSpeaker(mLine, speakerKey))
    {
        mIsFinished = true;
        return;
    }
    const DialogueSettings &settings = GetSettings();
    const StartGameLinePayload payload = {
        mLine, settings.FindSpeaker(speakerKey), settings.mPriority, mType ? mType : settings.mType, GetId()};
    PostToAllMachines(GetGraph().GetOwner(), CreateEntityMessage(MessageId::StartGameLine, payload));
}

void GameTimedNode::StopLine()
{
    mIsRetryDue = false;
    if (!mIsFinished)
    {
        PostToAllMachines(GetGraph().GetOwner(), CreateEntityMessage(MessageId::StopGameLine, WordPayload{mLine}));
    }
}

void GameTimedNode::Update()
{
    if (mIsRetryDue && gFrameTimer.mScaledTime - mStartTime > kRetryDelay)
    {
        mIsRetryDue = false;
        StartLine();
    }
    if (mIsFinished)
    {
        AdvanceAlongLink();
    }
}

bool GameTimedNode::HandleMessage(const EntityMessage &message)
{
    const auto *result =
        message.mId == MessageId::DialogueResult ? message.GetPayload<DialogueResultPayload>() : nullptr;
    if (!result || result->mToken != GetId() || !IsActive())
    {
        return false;
    }
    if (result->mResult == kInterrupted)
    {
        HandleFailure(GetSettings().mInterrupted);
    }
    else if (result->mResult == kRefused)
    {
        HandleFailure(mIsRetried ? DialogueSettings::Failure::IsRetried : GetSettings().mRefused);
    }
    else
    {
        mIsFinished = true;
    }
    return true;
}

void GameTimedNode::HandleFailure(DialogueSettings::Failure failure)
{
    if (failure == DialogueSettings::Failure::IsRetried)
    {
        mIsRetryDue = mIsRetried = true;
        return;
    }
    mIsFinished = true;
    if (failure == DialogueSettings::Failure::StopsGraph)
    {
        GetGraph().StopFlowGraph();
    }
}

// Both nodes have their own version behind what all nodes store, not before it.

void GameTimedNode::TransferFields(RecordFields &fields) const
{
    TransferBase(fields);
    const u32 version = fields.Version(3);
    fields(mLine);
    if (version > 0)
    {
        fields(mIsFinished, mIsRetryDue);
        const f32 start = fields.Value(mStartTime - gFrameTimer.mScaledTime); // from now: a checkpoint is read later
        fields.Set(mStartTime, gFrameTimer.mScaledTime + (start < 0 ? start : 0));
    }
    fields.If(version > 1, mType);
    fields.If(version > 2, mIsRetried);
}

void GameActionNode::TransferFields(RecordFields &fields) const
{
    TransferBase(fields);
    fields.Version(0);
    fields(mCue);
}

// Settings

EntityId DialogueSettings::FindSpeaker(u32 key) const
{
    for (const Speaker &speaker : mSpeakers)
    {
        if (speaker.mKey == key)
        {
            return speaker.mEntity;
        }
    }
    return kNoEntity;
}

void TransferFields(RecordFields &fields, const DialogueSettings::Speaker &speaker)
{
    fields(speaker.mKey, speaker.mEntity);
}

static constexpr NameHash kOtherSubGraphNode = 0xCFE5700A; // only data knows this name

static constexpr FlowNodeType kDialogueTypes[] = {
    {HashName("GameFlowGraphNode"), 1, CreateFlowNode<SubGraphNode<DialogueFlowGraph>>},
    {kOtherSubGraphNode, 1, CreateFlowNode<SubGraphNode<DialogueFlowGraph>>},
    {HashName("GameTimedNode"), 1, CreateFlowNode<GameTimedNode>},
};
static constexpr FlowNodeFactory kDialogueFlowNodes = {kDialogueTypes, &kEngineFlowNodes};

static constexpr FlowNodeType kMusicTypes[] = {
    {HashName("GameActionNode"), 1, CreateFlowNode<GameActionNode>},
};
const FlowNodeFactory kMusicFlowNodes = {kMusicTypes, &kEngineFlowNodes};

DialogueFlowGraph::DialogueFlowGraph() : FlowGraph(kDialogueFlowNodes) {}

void DialogueFlowGraph::ResetExtension()
{
    mSettings = DialogueSettings();
}

void DialogueFlowGraph::TransferExtension(RecordFields &fields) const
{
    const u32 version = fields.Version(1);
    fields.Expect(0);
    fields(mSettings.mSpeakers, mSettings.mType);
    fields.If(version > 0, mSettings.mPriority, mSettings.mRefused, mSettings.mInterrupted);
}
}
