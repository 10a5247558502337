#include "audio/dialogue/dialogue.h"
#include "audio/dialogue/dialogue_data.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/resources/reader_fixtures.h"

namespace Kovra
{
static void WriteSpeech(ChunkFileWriter &file)
{
    WriteDialogueType(file, "default", {}, "Speech", {.mIsPrepared = true});
    DialogueEvent talk;
    for (const char *name : {"a", "b"})
    {
        DialogueLine line;
        line.mText.GrowAndAppend(u'A');
        WriteDialogueLine(file, name, line);
        talk.mEntries.GrowAndAppend({.mLine = HashName(name), .mWeight = 1});
    }
    WriteDialogueEvent(file, "talk", talk);
}

static void SpeakAndClear()
{
    StartDialogueEvent({.mEvent = FindDialogueEvent(HashName("talk"))});
    UpdateDialogue();
    StopAllDialogue();
    ClearDialogueStores();
}

ReaderFixture Fixture_Speech()
{
    return {RegisterDialogueReaders, WriteSpeech, SpeakAndClear};
}
}
