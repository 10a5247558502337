#pragma once

// Every reader of chunks has one line in reader_fixtures.inc. damaged_files_test.cpp loads its file whole, cut short
// and with wrong bytes, and fails when the program has a reader whose chunk stands in none of the files. The trials of
// tests/hostile/ damage the same files.
//
// A line X(Blueprints) needs a function `ReaderFixture Fixture_Blueprints()` in a file of this folder whose name ends
// on _fixture.cpp: both programs are built with those.

namespace Kovra
{
class ChunkFileWriter;

struct ReaderFixture
{
    void (*mStart)();                      // enters the readers, as the program's start-up does
    void (*mWrite)(ChunkFileWriter &file); // writes valid chunks with the program's own writers; small is best
    void (*mClear)() = nullptr;            // drops what a load has left, else the next one might refuse everything
    bool mIsSavedState = false;            // the chunks are those of checkpoints
};

#define X(name) ReaderFixture Fixture_##name();
#include "tests/resources/reader_fixtures.inc"
#undef X
}
