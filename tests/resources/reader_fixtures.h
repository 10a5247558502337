#pragma once

// Every reader of chunks has one line in reader_fixtures.inc. damaged_files_test.cpp loads its file whole, cut short
// and with wrong bytes, and fails if the program has a reader without a chunk in any of the files. The fuzz tests in
// tests/hostile/ damage the same files.
//
// A line X(Blueprints) needs a function `ReaderFixture Fixture_Blueprints()` in a file of this folder whose name ends
// with _fixture.cpp. These files are built into both programs.

namespace Kovra
{
class ChunkFileWriter;

struct ReaderFixture
{
    void (*mStart)();                      // registers the readers like the program's start-up does
    void (*mWrite)(ChunkFileWriter &file); // writes valid chunks with the program's own writers; small is best
    void (*mClear)() = nullptr;            // removes what a load has left, because the next one might refuse it
    bool mIsSavedState = false;            // the chunks are those of checkpoints
};

#define X(name) ReaderFixture Fixture_##name();
#include "tests/resources/reader_fixtures.inc"
#undef X
}
