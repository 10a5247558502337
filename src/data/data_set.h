#pragma once

// The game's own data. A small program, databuild, runs all content functions and saves what they wrote:
//
//     void AddTitlePages(DataSet &data)
//     {
//         ChunkFileWriter &file = data.File("GUIMenu\\Frontend.gui");
//         WritePageChunk(file, page);
//     }
//
// Each function has its line in contents.inc, and its content is added in that order. Slow functions run in parallel on
// any thread, and must not share data that changes. Levels are made of entities, which belong to the main thread: each
// has its own process. Content is code, except for pictures and films of the game itself. Each chunk is written by the
// writer that belongs to its reader. Errors are reported as failures of the file:
//
//     file.Fail("nobody can walk there");

#include "resources/blueprints/blueprint_file.h"

namespace Kovra
{
class ChunkFileWriter;
class Stream;

class DataSet
{
public:
    DataSet();
    ~DataSet();
    DataSet(const DataSet &) = delete;
    DataSet &operator=(const DataSet &) = delete;

    /// Returns the same file for the same path.
    ChunkFileWriter &File(const char *path);

    /// Adds a file that isn't made of chunks. Replaces an earlier one.
    void SetPlainFile(const char *path, Span<const u8> content);

    /// All blueprints of a category go into one chunk of "Misc\Common.asr", because a second one would replace the
    /// first. Copies the attributes, but not the texts in them: the caller keeps those alive.
    void AddBlueprint(DataName category, const BlueprintData &blueprint);
    /// Adds a curve that blueprints of the category refer to by name. The caller keeps the curve alive.
    void AddBlueprintCurve(DataName category, const BlueprintCurveData &curve);

    /// Appends the content of another set. The caller keeps alive what that set refers to.
    void Append(DataSet &&other);

    /// Writes everything except curves, for another process of the same program.
    void Write(Stream &stream) const;
    /// Reads into an empty set. Returns false if the data is incomplete.
    [[nodiscard]] bool Read(Stream &stream);

    /// Saves all files with an id of their content (resources/files/data_id.h). Returns false if a file has failed or
    /// can't be written, and names all those on stderr. Add nothing afterwards.
    [[nodiscard]] bool Save(const char *folder);

private:
    struct Contents;
    Contents *mContents;
};

/// Runs every function of contents.inc on all processors. Call it before any thread is started.
void AddAllContents(DataSet &data);
}
