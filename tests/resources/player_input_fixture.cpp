#include "core/streams/record_fields.h"
#include "game/moves/player/player_checkpoint.h"
#include "game/moves/player/player_object.h"
#include "render/screen/layers/effect_stacks.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
ReaderFixture Fixture_PlayerInput()
{
    return {[]
            {
                CreateLocalPlayer();
                StartPlayerCheckpoints();
                StartScreenEffects();
            },
            [](ChunkFileWriter &file)
            {
                BeginChunk(file, ChunkCode("inpt"), 0, 0);
                WriteRecord(file, GetLocalPlayer()->mController);
                EndChunk(file);
                BeginChunk(file, ChunkCode("FSXG"), 0, 0);
                const ScreenEffectStack stack(1);
                stack.Write(file);
                EndChunk(file);
            },
            ShutdownScreenEffects,
            true};
}
}
