#include "gui/core/gui_frame.h"
#include "gui/core/gui_sounds.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/gui/every_widget.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteAnimation(ChunkFileWriter &file)
{
    GUIAnimation animation;
    Append(animation.mKeyTimes, 0.0f);
    Append(animation.mKeyValues, 1.0f);
    GUIEventAction action;
    action.mEvent = kEventCondition1;
    action.mActions = kActionPlay;
    Append(animation.mEvents.mEntries, std::move(action));
    const NamedAnimation named[] = {{"Slide", &animation}};
    WriteAnimationsChunk(file, named);
}

/// One object of each type, and a list with templates and commands.
static void WriteGUIFile(ChunkFileWriter &file)
{
    const NameHash sounds[] = {1, 2, 3};
    WriteGUISoundTable(file, sounds);
    WriteAnimation(file);
    MenuPage page;
    page.SetName("Page");
    FillCommonRecord(page);
    for (const ObjectType &type : GetObjectTypes())
    {
        if (type.mType != GUIType::MenuPage && type.mName)
        {
            page.AddChild(CreateGUIObject(type.mType, {{}, {10, 10}}));
        }
    }
    AddSampleListBox(page, "List", {{}, {100, 100}});
    WritePageChunk(file, page);
}

ReaderFixture Fixture_GUIPages()
{
    return {RegisterGUIChunkReaders,
            WriteGUIFile,
            []
            {
                ResetGUIState();
                DeleteReleasedGUIObjects();
            }};
}
}
