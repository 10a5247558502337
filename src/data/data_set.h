#pragma once

// The game's own data. A small program, databuild, runs all content functions and saves what they wrote:
//
//     void AddTitlePages(DataSet &data)
//     {
//         ChunkFileWriter &file = data.File("GUIMenu\\Frontend.gui");
//         WritePageChunk(file, page);
//     }
//
// Each function has its line in contents.inc; what they add stands in that order. Those that take long run beside the
// others on any thread, and may share nothing with them that changes. Levels are made of entities, which belong to the
// main thread: each has a process of its own. Content is code: nothing binary is stored, and
// each chunk goes through the writer that stands beside its reader. What can't be made is a failure of its file:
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

    /// The same path gives the same file again.
    ChunkFileWriter &File(const char *path);

    /// A file that is not made of chunks. Replaces an earlier one.
    void SetPlainFile(const char *path, Span<const u8> content);

    /// All blueprints of a category end up in one chunk of "Misc\Common.asr", because a second one would replace the
    /// first. Attributes are copied, but texts in them stay the caller's.
    void AddBlueprint(DataName category, const BlueprintData &blueprint);
    /// For the blueprints of the category, which name it. The curve itself stays the caller's.
    void AddBlueprintCurve(DataName category, const BlueprintCurveData &curve);

    /// All of another one, behind what is there already. Only what it read from others must still be there.
    void Append(DataSet &&other);

    /// All of it, for another process of the same program. Curves can't go along.
    void Write(Stream &stream) const;
    /// Into an empty one. False when it isn't whole.
    [[nodiscard]] bool Read(Stream &stream);

    /// With an id of all that is in them (resources/files/data_id.h). False when a file has failed or can't be written;
    /// all those are named on stderr. Nothing may be added afterwards.
    [[nodiscard]] bool Save(const char *folder);

private:
    struct Contents;
    Contents *mContents;
};

/// Runs every function of contents.inc, on all processors. Before any thread has begun.
void AddAllContents(DataSet &data);
}
