#pragma once

// Every reader of chunks has one line here. damaged_files_test.cpp loads its file whole, cut short and with wrong
// bytes.
//
// A line X(Blueprints) needs a function `ReaderFixture Fixture_Blueprints()` in a file of this folder.

#define KOVRA_READER_FIXTURES(X)                                                                                       \
    X(Blueprints)                                                                                                      \
    X(Primitives)                                                                                                      \
    X(TextTables)

namespace Kovra
{
class ChunkFileWriter;

struct ReaderFixture
{
    void (*mStart)();                      // enters the readers, as the program's start-up does
    void (*mWrite)(ChunkFileWriter &file); // writes valid chunks with the program's own writers; small is best
    void (*mClear)() = nullptr;            // drops what a load has left, else the next one might refuse everything
};

#define KOVRA_DECLARE(name) ReaderFixture Fixture_##name();
KOVRA_READER_FIXTURES(KOVRA_DECLARE)
#undef KOVRA_DECLARE
}
