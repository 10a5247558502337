#include "audio/music/music.h"
#include "audio/music/music_data.h"
#include "core/streams/record_fields.h"
#include "entity/classes/logic/flow_graph_dialogue.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteMusic(ChunkFileWriter &file)
{
    const MusicTrack track = {.mName = "track", .mLayers = {"layer"}, .mLoopEnd = 4};
    MusicCue cues[u32(MusicCue::Type::Count)];
    for (u32 i = 0; i < std::size(cues); ++i)
    {
        cues[i].mId = i + 1;
        cues[i].mType = static_cast<MusicCue::Type>(i);
        cues[i].mTrack = HashName("track");
        cues[i].mLayers[0].mFade = MusicCue::Fade::Raise;
        AddCurvePoint(cues[i].mFadeOut, 0, 1);
    }
    WriteMusicChunk(file, {&track, 1}, cues);

    BeginChunk(file, ChunkCode("DYMC"), 2, 0);
    WriteStreamU32(file, 0);
    WriteTracksAndCues(file, {&track, 1}, cues);
    for (const u32 word : {1u, 7u, 0u}) // one sequence, its key and version
    {
        WriteStreamU32(file, word);
    }
    WriteRecord(file, FlowGraph(kMusicFlowNodes));
    WriteStreamString(file, "");
    EndChunk(file);
}

static void PlayAndClear()
{
    InitMusicLayers();
    for (u32 id = 1; id <= u32(MusicCue::Type::Count); ++id)
    {
        QueueMusicCue(id);
        UpdateMusic();
    }
    ReleaseMusic();
}

ReaderFixture Fixture_Music()
{
    return {RegisterMusicReaders, WriteMusic, PlayAndClear};
}
}
