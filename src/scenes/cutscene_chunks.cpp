#include "scenes/cutscene_chunks.h"

#include "core/streams/primitives.h"
#include "resources/chunks/chunk_file.h"
#include "scenes/cutscene.h"
#include "scenes/cutscene_character.h"
#include "scenes/cutscene_event.h"
#include "scenes/cutscene_registry.h"
#include "scenes/track_items.h"

namespace Kovra
{
static constexpr u32 kSceneVersion = 24, kObjectVersion = 27, kItemVersion = 4, kEventVersion = 17;

// The scene and object to which the next chunks belong, or null if they were rejected.
static CutsceneObject *sScene;
static CutsceneSceneObject *sObject;

void ForgetSceneThatIsRead()
{
    sScene = nullptr;
    sObject = nullptr;
}

static bool ReadSceneChunk(const ChunkHeader &header, Stream &stream)
{
    ForgetSceneThatIsRead();
    DynamicString name;
    ReadStreamString(stream, name);
    SkipStreamBytes(stream, header.mVersion > 5 ? 8 : header.mVersion > 4 ? 4 : 0);
    if (FindCutscene(HashName(name.GetText())))
    {
        return SkipChunk(stream);
    }
    auto *scene = new CutsceneObject(name.GetText());
    SceneFields fields(stream, header.mVersion, true);
    scene->TransferFields(fields);
    if (stream.HasFailed() || !AddCutscene(scene))
    {
        delete scene;
        return false;
    }
    sScene = scene;
    return true;
}

static bool ReadObjectChunk(const ChunkHeader &header, Stream &stream)
{
    sObject = nullptr;
    CutsceneSceneObject *object =
        sScene ? CreateSceneObject(static_cast<SceneObjectType>(header.mMore[0]), *sScene) : nullptr;
    if (!object)
    {
        return SkipChunk(stream);
    }
    SceneFields fields(stream, header.mVersion, true);
    object->TransferFields(fields);
    if (stream.HasFailed() || !sScene->mObjects.GrowAndAppend(object))
    {
        delete object;
        return false;
    }
    sObject = object;
    return true;
}

static bool ReadTrackChunk(const ChunkHeader &header, Stream &stream)
{
    CutsceneTrack *track = sObject ? sObject->mTracks.Add() : nullptr;
    if (!track)
    {
        return SkipChunk(stream);
    }
    ReadCutsceneTrack(*track, header, stream, sObject->IsCamera() ? u32(CutsceneTrack::KeepsPitch) : 0);
    if (stream.HasFailed())
    {
        track->mKeys.ClearBuffer();
    }
    return !stream.HasFailed();
}

static bool ReadItemChunk(const ChunkHeader &header, Stream &stream)
{
    CutsceneCharacter *owner = sObject ? sObject->AsCharacter() : nullptr;
    CutsceneTrackItem *item = owner ? CreateTrackItem(header.mMore[0], *owner) : nullptr;
    if (!item)
    {
        return SkipChunk(stream);
    }
    SceneFields fields(stream, header.mVersion, true);
    item->TransferFields(fields);
    if (stream.HasFailed() || !owner->mItems.GrowAndAppend(item))
    {
        delete item;
        return false;
    }
    return true;
}

static bool ReadEventChunk(const ChunkHeader &header, Stream &stream)
{
    CutsceneEvent *event = sScene ? CreateCutsceneEvent(header.mMore[0], *sScene) : nullptr;
    if (!event)
    {
        return SkipChunk(stream);
    }
    __builtin_memcpy(&event->mTime, &header.mMore[1], sizeof(event->mTime));
    SceneFields fields(stream, header.mVersion, true);
    event->TransferFields(fields);
    if (stream.HasFailed() || !(event->mTime >= 0) || !sScene->mEvents.GrowAndAppend(event))
    {
        delete event;
        return false;
    }
    return true;
}

void RegisterCutsceneChunks()
{
    SetChunkReader(ChunkCode("CUTS"), ReadSceneChunk);
    SetChunkReader(ChunkCode("CTAC"), ReadObjectChunk);
    SetChunkReader(ChunkCode("CTTR"), ReadTrackChunk);
    SetChunkReader(ChunkCode("CTAT"), ReadItemChunk);
    SetChunkReader(ChunkCode("CTEV"), ReadEventChunk);
}

// Writing

template <class Record>
static void WriteRecord(Stream &file, u32 version, const Record &record)
{
    SceneFields fields(file, version, false);
    record.TransferFields(fields);
    EndChunk(file);
}

static void WriteObject(Stream &file, CutsceneSceneObject &object)
{
    BeginChunk(file, ChunkCode("CTAC"), kObjectVersion, 0);
    WriteStreamU32(file, static_cast<u32>(object.mType));
    WriteStreamU32(file, object.mTracks.mTracks.GetCount());
    WriteRecord(file, kObjectVersion, object);
    for (const CutsceneTrack *track : object.mTracks.mTracks)
    {
        WriteCutsceneTrackChunk(file, *track);
    }
    if (CutsceneCharacter *character = object.AsCharacter())
    {
        for (CutsceneTrackItem *item : character->mItems)
        {
            BeginChunk(file, ChunkCode("CTAT"), kItemVersion, 0);
            WriteStreamU32(file, item->GetType());
            WriteRecord(file, kItemVersion, *item);
        }
    }
}

void WriteCutscene(Stream &file, const CutsceneObject &scene)
{
    BeginChunk(file, ChunkCode("CUTS"), kSceneVersion, 0);
    WriteStreamU32(file, scene.mObjects.GetCount());
    WriteStreamU32(file, scene.mEvents.GetCount());
    for (u32 i = 0; i < 3; ++i)
    {
        WriteStreamU32(file, 0);
    }
    WriteStreamString(file, scene.mName.GetText());
    WriteStreamU32(file, 0);
    WriteStreamU32(file, 0);
    WriteRecord(file, kSceneVersion, scene);
    for (CutsceneSceneObject *object : scene.mObjects)
    {
        WriteObject(file, *object);
    }
    for (CutsceneEvent *event : scene.mEvents)
    {
        BeginChunk(file, ChunkCode("CTEV"), kEventVersion, 0);
        WriteStreamU32(file, event->GetKind());
        WriteStreamF32(file, event->mTime);
        WriteRecord(file, kEventVersion, *event);
    }
}
}
