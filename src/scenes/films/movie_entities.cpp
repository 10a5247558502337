#include "scenes/films/movie_entities.h"

#include "core/streams/memory_stream.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/creation_data.h"
#include "entity/messages/event_links.h"
#include "entity/messages/message_router.h"
#include "resources/textures/texture_names.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace Kovra
{
static constinit ClassInstanceTable<MovieController> sControllers{8};
static constinit ClassInstanceTable<MovieControllerClient> sControllerClients{8};
static constinit ClassInstanceTable<MovieSpeaker> sSpeakers{8};
static constinit ClassInstanceTable<MovieSpeakerClient> sSpeakerClients{8};

static void ReadIds(Stream &stream, DynamicArray<EntityId> &outIds)
{
    outIds.TruncateArray(0);
    const u32 count = ReadStreamU32(stream);
    for (u32 index = 0; index < count && !stream.HasFailed(); ++index)
    {
        const EntityId id = ReadStreamU32(stream);
        if (id != kNoEntity)
        {
            outIds.GrowAndAppend(id);
        }
    }
}

/// Leaves out entities that no longer exist.
template <class T>
static void WriteIds(Stream &stream, const DynamicArray<EntityId> &ids, const ClassInstanceTable<T> &table)
{
    const auto lives = [&](EntityId id) { return table.FindClassInstance(id) != nullptr; };
    WriteStreamU32(stream, static_cast<u32>(std::count_if(ids.begin(), ids.end(), lives)));
    for (const EntityId id : ids)
    {
        if (lives(id))
        {
            WriteStreamU32(stream, id);
        }
    }
}

template <class T>
static void TransferIds(RecordFields &fields, const DynamicArray<EntityId> &ids, const ClassInstanceTable<T> &table)
{
    fields.IsReading() ? ReadIds(fields.GetStream(), fields.Edit(ids)) : WriteIds(fields.GetStream(), ids, table);
}

static const char *GetFileName(const DynamicString &name)
{
    return name.GetText() ? name.GetText() : "";
}

static void TransferFileName(RecordFields &fields, const DynamicString &name)
{
    fields.IsReading() ? ReadStreamString(fields.GetStream(), fields.Edit(name))
                       : WriteStreamString(fields.GetStream(), GetFileName(name));
}

// The controller

MovieController::MovieController(EntityId id) : LogicBlock(kClass, id)
{
    SetUpdateListExcluded(true);
    sControllers.AddClassInstance(*this);
}

MovieController::~MovieController()
{
    sControllers.RemoveClassInstance(*this);
}

void MovieController::RemoveSpeaker(EntityId speaker)
{
    for (u32 index = 0; index < mSpeakers.GetCount(); ++index)
    {
        if (mSpeakers[index] == speaker)
        {
            mSpeakers.RemoveArrayElements(index--);
        }
    }
}

bool MovieController::HandleMessage(const EntityMessage &message)
{
    if (IsMarkedForDestroy() || IsWorldBeingTornDown())
    {
        return true;
    }
    switch (message.mId)
    {
    case MessageId::PlayFilm:
        if (!mName.IsEmpty())
        {
            SendToClientObjects(*this, message.mId);
        }
        return true;
    case MessageId::StopFilm:
        SendToClientObjects(*this, message.mId);
        return true;
    case MessageId::FilmEnded:
        if (IsSentByHost(message)) // others end it, too
        {
            FireEvent(kFilmEndedEvent);
        }
        return true;
    case MessageId::Trigger:
    case MessageId::Untrigger:
    case MessageId::Deactivate:
        SendToClientObjects(*this, message.mId);
        break;
    case MessageId::Activate:
        ReplicateState(kNoEntity, true); // players who have joined don't know that a film waits
        break;
    default:
        break;
    }
    return LogicBlock::HandleMessage(message);
}

f32 MovieController::GetTime() const
{
    const MovieControllerClient *client = sControllerClients.FindClassInstance(GetId());
    return client ? client->GetPlaybackTime() : mStartTime;
}

void MovieController::ReplicateState(EntityId player, bool reliable)
{
    FilmStatePayload state;
    std::strncpy(state.mName, GetFileName(mName), sizeof(state.mName) - 1);
    state.mFlags = mFlags;
    state.mTime = GetTime();
    MemoryStream &data = GetScratchStream();
    data.Write(sizeof(state), &state);
    SendCreationData(*this, data, player, reliable);
}

void MovieController::TransferFields(RecordFields &fields) const
{
    const i32 version = fields.Value(3);
    LogicBlock::TransferFields(fields);
    if (version < 0)
    {
        return;
    }
    fields(mFlags);
    TransferFileName(fields, mName);
    if (version >= 1)
    {
        TransferIds(fields, mSpeakers, sSpeakers);
    }
    fields.Set(mStartTime, version >= 2 ? fields.Value(GetTime()) : mStartTime);
    fields.If(version >= 3, mSoundCategory, mMixerState);
}

MovieControllerClient::MovieControllerClient(EntityId id) : ClientObject(MovieController::kClass, id)
{
    sControllerClients.AddClassInstance(*this);
    JoinClientUpdateList();
}

MovieControllerClient::~MovieControllerClient()
{
    Stop();
    sControllerClients.RemoveClassInstance(*this);
}

void MovieControllerClient::Read(Stream &stream)
{
    MovieController entity(kReaderId);
    entity.Read(stream);
    mOwnState = entity.GetEffectiveState();
    mName = std::move(entity.mName);
    mFlags = entity.mFlags;
    mStartTime = entity.mStartTime;
    mSoundCategory = entity.mSoundCategory;
    mMixerState = entity.mMixerState;
    mSpeakers = std::move(entity.mSpeakers);
}

void MovieControllerClient::Play()
{
    const i32 texture = GetTextureIndex(HashNameNoExtension(kMovieScreen));
    if (mPlayer || mName.IsEmpty() || texture == -1)
    {
        return;
    }
    mPlayer = new MoviePlayer;
    mPlayer->mFlags = mFlags;
    mPlayer->mIsInWorld = true;
    mPlayer->mSoundCategory = mSoundCategory ? mSoundCategory : mPlayer->mSoundCategory;
    mPlayer->mMixerState = mMixerState;
    for (const EntityId id : mSpeakers)
    {
        if (const MovieSpeakerClient *speaker = sSpeakerClients.FindClassInstance(id))
        {
            mPlayer->mSpeakers.GrowAndAppend(speaker->mSpeaker);
        }
    }
    if (mPlayer->Open(mName.GetText(), texture, 0))
    {
        mPlayer->Seek(mStartTime);
        mPlayer->Play();
    }
}

void MovieControllerClient::Stop()
{
    ReleaseMoviePlayer(std::exchange(mPlayer, nullptr));
}

void MovieControllerClient::Update()
{
    if (mStartTime > 0)
    {
        Play();
        mStartTime = -1;
    }
    if (mPlayer && mPlayer->HasEnded())
    {
        End();
    }
}

/// Each machine plays it for itself, but the host's is the one that counts.
void MovieControllerClient::End()
{
    Stop();
    if (RunsEntities())
    {
        SendEntityMessage(*this, CreateEntityMessage(MessageId::FilmEnded));
    }
}

bool MovieControllerClient::HandleMessage(const EntityMessage &message)
{
    if (IsMarkedForDestroy() || IsWorldBeingTornDown())
    {
        return true;
    }
    constexpr f32 kBeginning = 0.001f; // seconds; 0 would mean that it doesn't play
    switch (message.mId)
    {
    case MessageId::Trigger:
    case MessageId::PlayFilm:
        mStartTime = std::max(mStartTime, kBeginning);
        return true;
    case MessageId::Untrigger:
    case MessageId::StopFilm:
        mStartTime = -1;
        if (mPlayer)
        {
            End();
        }
        return true;
    case MessageId::FilmEnded:
        return true;
    case MessageId::CreateClient:
        SetEntityEnabled(true); // only active controllers send it
        if (const auto *state = message.GetPayload<FilmStatePayload>(); state && !mPlayer && mStartTime <= 0)
        {
            FilmStatePayload copy = *state;
            copy.mName[sizeof(copy.mName) - 1] = 0;
            mName.AssignText(copy.mName);
            mFlags = copy.mFlags;
            const f32 way = std::max(gFrameTimer.mGameClock - message.mTimeStamp, 0.0f); // of the message, seconds
            mStartTime = copy.mTime > 0 ? copy.mTime + way : -1;
        }
        return true;
    default:
        return ClientObject::HandleMessage(message);
    }
}

// The speaker

MovieSpeaker::MovieSpeaker(EntityId id) : VolumeBase(kClass, id)
{
    SetUpdateListExcluded(true);
    sSpeakers.AddClassInstance(*this);
}

MovieSpeaker::~MovieSpeaker()
{
    for (const EntityId id : mControllers)
    {
        if (MovieController *controller = sControllers.FindClassInstance(id))
        {
            controller->RemoveSpeaker(GetId());
        }
    }
    sSpeakers.RemoveClassInstance(*this);
}

void MovieSpeaker::TransferFields(RecordFields &fields) const
{
    const i32 version = fields.Value(1);
    VolumeBase::TransferFields(fields);
    if (version < 0)
    {
        return;
    }
    fields(mMinDistance, mMaxDistance);
    if (version >= 1)
    {
        TransferIds(fields, mControllers, sControllers);
    }
}

MovieSpeakerClient::MovieSpeakerClient(EntityId id) : ClientObject(MovieSpeaker::kClass, id)
{
    sSpeakerClients.AddClassInstance(*this);
}

MovieSpeakerClient::~MovieSpeakerClient()
{
    sSpeakerClients.RemoveClassInstance(*this);
}

void MovieSpeakerClient::Read(Stream &stream)
{
    MovieSpeaker entity(kReaderId);
    entity.Read(stream);
    mOwnState = entity.GetEffectiveState();
    mSpeaker = {entity.mPosition, entity.mMinDistance, entity.mMaxDistance};
}

// The trigger

MovieTrigger::MovieTrigger(EntityId id) : TriggerBase(kClass, id)
{
    SetUpdateListExcluded(true);
}

void MovieTrigger::OnTrigger()
{
    if (!mName.IsEmpty())
    {
        FilmPayload film;
        std::strncpy(film.mName, mName.GetText(), sizeof(film.mName) - 1);
        film.mBytes[0] = static_cast<u8>(mScale);
        film.mBytes[1] = mSkipTime;
        film.mBytes[2] = mIsLooped;
        film.mWords[0] = mSoundCategory;
        film.mWords[1] = mMixerState;
        if (EntityMessage *message = CreateEntityMessage(MessageId::PlayFullScreenFilm, film, kClass))
        {
            message->mReliable = true;
            SendEntityMessage(*this, message, ToAllMachines);
        }
    }
    TriggerBase::OnTrigger();
}

void MovieTrigger::Update()
{
    if (IsEntityLive(*this) && mPlaysByItself && !std::exchange(mHasPlayed, true))
    {
        OnTrigger();
        SetUpdateListExcluded(true);
        return;
    }
    TriggerBase::Update();
}

void MovieTrigger::TransferFields(RecordFields &fields) const
{
    TriggerBase::TransferFields(fields);
    const u32 version = fields.Value(3u);
    if (version == 0)
    {
        constexpr u32 kPlaysByItself = 0x100;
        fields.Set(mPlaysByItself, fields.Value(0u) & kPlaysByItself);
        fields(mName);
    }
    else
    {
        TransferFileName(fields, mName);
        fields(mScale, mSkipTime, mPlaysByItself);
        fields.If(version >= 2, mHasPlayed);
        fields(mIsLooped);
    }
    fields.If(version >= 3, mSoundCategory, mMixerState);
    if (fields.IsReading())
    {
        fields.Edit(*this).SetUpdateListExcluded(!mPlaysByItself || mHasPlayed);
    }
}

extern const EntityClass KovraEntityClass_FMVController = {
    .mId = MovieController::kClass,
    .mName = "KovraEntityClass_FMVController",
    .mCreate = CreateEntity<MovieController>,
    .mOnCreate = CreateClientFromMessage<MovieControllerClient, EntityMessage>,
    .mCreateWithData = CreateClientWithData<MovieControllerClient>,
};
extern const EntityClass KovraEntityClass_FMVSpeaker = {
    .mId = MovieSpeaker::kClass,
    .mName = "KovraEntityClass_FMVSpeaker",
    .mCreate = CreateEntity<MovieSpeaker>,
    .mCreateWithData = CreateClientWithData<MovieSpeakerClient>,
};
extern const EntityClass KovraEntityClass_FMVTrigger = {
    .mId = MovieTrigger::kClass,
    .mName = "KovraEntityClass_FMVTrigger",
    .mCreate = CreateEntity<MovieTrigger>,
};
}
