#include "scenes/cutscene_controller.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/message_router.h"
#include "frontend/screens/missions.h"
#include "play/level_state.h"
#include "play/screen_fade.h"
#include "scenes/cutscene.h"
#include "scenes/cutscene_registry.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kRecordVersion = 7;
// Of CutscenePayload
static constexpr u32 kSeekSilentlyFlag = 2;
static constexpr u32 kResumedFlag = 4; // what is saved has already happened

CutsceneController::CutsceneController(EntityId id, const char *scene) : BaseEntity(kClass, id), mScene(scene)
{
    RemoveFromSyncTable(*this);
}

CutsceneObject *CutsceneController::FindScene() const
{
    return FindCutscene(HashName(mScene.GetText()));
}

CutscenePayload CutsceneController::GetPayload(f32 time) const
{
    return {HashName(mScene.GetText()), time, mTracks, mState & SeeksSilently ? kSeekSilentlyFlag : 0};
}

/// While it plays, the scene knows.
CutsceneController::PlayState CutsceneController::GetPlayState() const
{
    const CutsceneObject *scene = FindScene();
    PlayState play = {mState, mPlayTime};
    if ((mState & IsPlaying) && !(mState & Resumes))
    {
        // A host that only serves others plays it for nobody, and counts along.
        const bool isOver = !scene || (KeepsClientObjects() ? !scene->IsPlaying()
                                                            : scene->mDuration > 0 && mPlayTime >= scene->mDuration &&
                                                                  !(scene->mFlags & CutsceneObject::Loops));
        play.mState &= isOver ? ~u32(IsPlaying) : ~0u;
        play.mTime = !isOver && KeepsClientObjects() ? scene->GetTime() : mPlayTime;
    }
    play.mTime = play.mState & IsPlaying ? play.mTime : 0;
    return play;
}

void CutsceneController::SyncPlayState()
{
    const PlayState play = GetPlayState();
    mState = play.mState;
    mPlayTime = play.mTime;
}

/// A challenge begins elsewhere than the story, and it takes the players a few frames to get there. The scene has ended
/// the level's fade, so this one hides those frames. It waits while the game is paused, as it is for players who do
/// something else while the level loads.
static void FadeIntoChallenge()
{
    constexpr u32 kBlack = 0xFF000000;
    static u32 sFramesLeft = 0;
    sFramesLeft = 5;
    const auto countFrame = []
    {
        if (gFrameTimer.mScaledFrameTime > 0 && --sFramesLeft == 0)
        {
            StartScreenFade(FadeMode::FromColour, 1, kBlack);
        }
    };
    StartScreenFade(FadeMode::ToColour, 0, kBlack, true, countFrame);
}

void CutsceneController::StartCutscene(f32 startTime)
{
    const CutsceneObject *scene = FindScene();
    if ((mState & IsLocked) || !scene)
    {
        return;
    }
    CutscenePayload payload = GetPayload(startTime);
    payload.mFlags |= mState & Resumes ? kResumedFlag : 0;
    const bool endsAtOnce = mState & EndsAtOnce;
    mState &= ~u32(Resumes | SeeksSilently | EndsAtOnce);
    mState |= IsPlaying;
    mPlayTime = startTime;
    Wake();
    SetUpdateListExcluded(false);
    if (EntityMessage *message = CreateEntityMessage(MessageId::PlayCutscene, payload))
    {
        SendToClientObjects(*this, message);
    }
    if (endsAtOnce)
    {
        SkipCutscenesEverywhere();
        if (IsChallengeSelected())
        {
            FadeIntoChallenge();
        }
    }
}

bool CutsceneController::HandleMessage(const EntityMessage &message)
{
    const auto *word = message.GetPayload<WordPayload>();
    const auto *time = message.GetPayload<FloatPayload>();
    const bool isLocked = mState & IsLocked;
    switch (message.mId)
    {
    case MessageId::Activate:
    case MessageId::StartCutsceneAt:
        SyncPlayState();
        if (!isLocked && !(mState & IsPlaying))
        {
            StartCutscene(time && message.mId == MessageId::StartCutsceneAt ? time->mValue : 0);
        }
        return true;
    case MessageId::Deactivate:
        if (!isLocked)
        {
            mState &= ~u32(IsPlaying | Resumes);
            SendToClientObjects(*this, MessageId::Deactivate);
        }
        return true;
    case MessageId::EnableEvent:
    case MessageId::DisableEvent:
        if (word)
        {
            const u32 bit = 1u << ((word->mValue - 1) % 32);
            mTracks = message.mId == MessageId::EnableEvent ? mTracks | bit : mTracks & ~bit;
            SendToClientObjects(*this, CreateEntityMessage(MessageId::SetCutsceneTracks, WordPayload{mTracks}));
        }
        return true;
    case MessageId::SetCutsceneCamera:
        RepostEntityMessage(message, ToClientObjects, GetId());
        return true;
    case MessageId::ResendCutscene:
        ReplicateState(kNoEntity, true);
        return FindScene() != nullptr;
    default:
        return BaseEntity::HandleMessage(message);
    }
}

void CutsceneController::Update()
{
    mPlayTime += mState & IsPlaying ? gFrameTimer.mScaledFrameTime : 0;
    SyncPlayState();
    if (mState & StartsFirst)
    {
        mState &= ~u32(StartsFirst);
        const CutsceneObject *scene = FindScene();
        if (scene && (scene->mFlags & CutsceneObject::StartsItself))
        {
            // A restart goes on at once, and so does a challenge: it begins later than the story.
            mState |= IsLevelRestored() || IsChallengeSelected() ? u32(EndsAtOnce) : 0;
            StartCutscene(0);
        }
    }
    else if (mState & Resumes)
    {
        StartCutscene(mPlayTime);
    }
    if (!(mState & IsPlaying))
    {
        SetUpdateListExcluded(true);
    }
}

/// Also reaches players who join late, so that they see the scene from where the others are.
void CutsceneController::ReplicateState(EntityId player, bool reliable)
{
    SyncPlayState();
    MemoryStream &data = GetScratchStream();
    const bool isPlaying = (mState & IsPlaying) && !(mState & Resumes);
    const CutscenePayload payload = GetPayload(mPlayTime);
    WriteStreamBool(data, isPlaying);
    AlignStreamWrite(data);
    WriteStreamBytes(data, sizeof(payload), &payload);
    SendCreationData(*this, data, player, reliable);
}

void CutsceneController::TransferFields(RecordFields &fields) const
{
    const u32 version = fields.Value(kRecordVersion);
    if (version >= 7)
    {
        BaseEntity::TransferFields(fields);
    }
    fields(mScene);
    const PlayState now = GetPlayState();
    u32 state = version > 0 ? fields.Value(now.mState) : u32(StartsFirst);
    const f32 time = version >= 4 ? fields.Value(now.mTime) : 0;
    fields.If(version >= 5, mTracks);
    if (fields.IsReading())
    {
        state &= version == 1 ? u32(StartsFirst) : version == 2 ? ~4u : ~0u;
        fields.Set(mState, (state & ~u32(Resumes | SeeksSilently)) | (state & IsPlaying ? u32(Resumes) : 0));
        fields.Set(mPlayTime, std::max(time, 0.0f));
        fields.Set(mTracks, version >= 6 ? mTracks : ~0u);
    }
}

// On each machine

bool CutsceneControllerClient::Play(const CutscenePayload &request, f32 age, bool reports)
{
    CutsceneObject *scene = FindCutscene(request.mName);
    if (!scene || scene->IsPlaying() || !std::isfinite(request.mStartTime))
    {
        return scene != nullptr;
    }
    if (scene->TakesView())
    {
        SkipAllCutscenes(); // only one at a time has the picture
    }
    mScene = request.mName;
    scene->mTrackMask = request.mTracks;
    const f32 time = std::max(request.mStartTime, 0.0f) + age;
    scene->mIsResumed = (request.mFlags & kResumedFlag) != 0;
    scene->Start(time == 0);
    scene->EnableStatistics(reports);
    if (time > 0)
    {
        const bool isOver =
            scene->mDuration > 0 && time >= scene->mDuration && !(scene->mFlags & CutsceneObject::Loops);
        scene->mChangesLevel = !((request.mFlags & kSeekSilentlyFlag) && isOver);
        scene->Seek(time);
    }
    scene->mIsResumed = false;
    mLastUpdate = gFrameTimer.mGameClock;
    mBegan = mLastUpdate - time;
    if (gAreCutscenesSkipped)
    {
        scene->Skip();
    }
    JoinClientUpdateList();
    return true;
}

bool CutsceneControllerClient::HandleMessage(const EntityMessage &message)
{
    constexpr f32 kFrame = 0.02f; // less is no delay
    const f32 sinceSent = gFrameTimer.mGameClock - message.mTimeStamp;
    const f32 age = IsNetworkGame() && sinceSent > kFrame ? sinceSent : 0;
    CutsceneObject *scene = FindCutscene(mScene);
    const auto *word = message.GetPayload<WordPayload>();
    const auto *request = message.GetPayload<CutscenePayload>();
    switch (message.mId)
    {
    case MessageId::CreateClient:
    {
        MemoryStream stream(message.mPayload, message.mPayloadSize);
        const bool isPlaying = ReadStreamBool(stream);
        AlignStreamRead(stream);
        const auto payload = ReadStreamValue<CutscenePayload>(stream);
        if (isPlaying && !stream.HasFailed())
        {
            Play(payload, age, false);
        }
        return true;
    }
    case MessageId::PlayCutsceneFromStart:
    case MessageId::PlayCutscene:
        return request && Play(*request, age, message.mId == MessageId::PlayCutsceneFromStart);
    case MessageId::Deactivate:
        if (scene)
        {
            scene->Stop();
        }
        return true;
    case MessageId::SetCutsceneCamera:
        if (scene && word && word->mValue != 0)
        {
            scene->SetCurrentCameraByName(word->mValue);
        }
        return true;
    case MessageId::SetCutsceneTracks:
        if (scene && word)
        {
            scene->mTrackMask = word->mValue;
        }
        return true;
    case MessageId::CutsceneIgnored:
        return true;
    default:
        return ClientObject::HandleMessage(message);
    }
}

/// Skips ahead on machines that are behind the others, because their level was still starting or they were busy. The
/// host can be behind, too: a long frame advances its scene only in part.
void CutsceneControllerClient::CatchUp(CutsceneObject &scene)
{
    constexpr f32 kLate = 0.2f; // seconds
    const f32 now = gFrameTimer.mGameClock;
    const f32 speed = gFrameTimer.mScaledFrameTime > 0 ? gFrameTimer.mTimeScale : 0; // 0 in pauses
    mBegan += (now - mLastUpdate) * (1 - speed);
    mLastUpdate = now;
    // Repetitions of a looping scene aren't counted.
    if (scene.IsPlaying() && !(scene.mFlags & CutsceneObject::Loops) && now - mBegan > scene.GetTime() + kLate)
    {
        scene.Seek(now - mBegan);
    }
}

void CutsceneControllerClient::Update()
{
    CutsceneObject *scene = FindCutscene(mScene);
    if (scene && IsNetworkGame())
    {
        CatchUp(*scene);
    }
    if (scene && !scene->mIsUpdatedByRegistry)
    {
        scene->Update(CutsceneObject::kFrameTime);
    }
    if (!scene || !scene->IsPlaying())
    {
        LeaveClientUpdateList();
    }
}

void CutsceneControllerClient::Deactivate()
{
    if (CutsceneObject *scene = FindCutscene(mScene))
    {
        scene->Stop();
    }
    ClientObject::Deactivate();
}

extern const EntityClass KovraEntityClass_CutsceneController = {
    .mId = CutsceneController::kClass,
    .mName = "KovraEntityClass_CutsceneController",
    .mCreate = CreateEntity<CutsceneController>,
    .mOnCreate = CreateClientFromMessage<CutsceneControllerClient, EntityMessage>,
};
}
