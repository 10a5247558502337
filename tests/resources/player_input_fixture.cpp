#include "game/moves/player/player_checkpoint.h"
#include "game/moves/player/player_object.h"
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
            },
            [](ChunkFileWriter &file)
            {
                BeginChunk(file, ChunkCode("inpt"), 0, 0);
                GetLocalPlayer()->mController.WritePlayerControllerState(file);
                EndChunk(file);
            },
            nullptr,
            true};
}
}
