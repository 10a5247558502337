#include "audio/dialogue/dialogue_data.h"
#include "entity/classes/effects/music_trigger.h"
#include "entity/classes/logic/dialogue_controller.h"
#include "entity/messages/system_messages.h"
#include "resources/stores/resource_chunks.h"
#include "tests/entity/logic_fixture.h"
#include "tests/entity/record_checks.h"

namespace Kovra
{
namespace
{
/// Entities with the services of all machines play something. Keeps what other machines hear.
class SoundEntities : public LogicTest
{
protected:
    static constexpr EntityId kController = 110;
    static constexpr MessageId kAsked[] = {MessageId::StartLine,
                                           MessageId::StopLine,
                                           MessageId::QueueMusicCue,
                                           MessageId::SetMusicState,
                                           MessageId::SetSoundZone};

    static bool Note(const EntityMessage &message)
    {
        const auto *word = message.GetPayload<WordPayload>();
        const auto *zone = message.mId == MessageId::SetSoundZone ? message.GetPayload<SoundZonePayload>() : nullptr;
        sAsked += std::to_string(static_cast<u32>(message.mId)) + ":" +
                  (zone ? (zone->mBits != 0 ? "on" : "off") : std::to_string(word ? word->mValue : 0)) + " ";
        return true;
    }

    void SetUp() override
    {
        LogicTest::SetUp();
        for (const MessageId id : kAsked)
        {
            ASSERT_TRUE(SetEngineMessageHandler(id, Note));
        }
        StartResourceChunks();
        RegisterDialogueReaders();
        sAsked.clear();
    }
    void TearDown() override
    {
        for (const MessageId id : kAsked)
        {
            SetEngineMessageHandler(id, nullptr);
        }
        ClearDialogueStores();
        LogicTest::TearDown();
    }

    static std::string TakeAsked() { return std::exchange(sAsked, {}); }

    static std::string Says(const char *line) { return "203:" + std::to_string(HashName(line)) + " "; }

    static inline std::string sAsked;
};
}

TEST_F(SoundEntities, ControllerHasALineSpokenWithEachTriggerAndFollowsItUp)
{
    ChunkFileWriter file;
    DialogueEvent talk;
    talk.mSelection = DialogueEvent::Selection::All;
    for (const char *name : {"a", "b", "c"})
    {
        WriteDialogueLine(file, name, DialogueLine());
        talk.mEntries.GrowAndAppend({.mLine = HashName(name)});
    }
    WriteDialogueEvent(file, "talk", talk);
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "talk.asr"));
    LoadNumberedLinks(6);

    auto &controller = *new DialogueController(kController);
    controller.mEvent = HashName("talk");
    u16 link = 0;
    for (const char *name : {"a", "b", "c"})
    {
        const u16 start = link++, end = link++;
        controller.mLines.GrowAndAppend({.mLine = HashName(name),
                                         .mDelay = 1,
                                         .mStartLinkSet = start,
                                         .mEndLinkSet = end,
                                         .mIsFollowed = start == 0});
    }
    controller.SetEntityEnabled(true);
    UpdateEntities();
    CheckRecord(controller);

    const auto end = [] { Send(kController, MessageId::DialogueResult, DialogueResultPayload{}); };
    Send(kController, MessageId::Trigger);
    Send(kController, MessageId::Trigger); // it speaks already
    EXPECT_EQ(TakeAsked(), Says("a"));
    end();
    EXPECT_EQ(TakeHeard(), "0 1 ");
    RunFrames(9, 0.1f);
    EXPECT_EQ(TakeAsked(), "");
    RunFrames(3, 0.1f);
    EXPECT_EQ(TakeAsked(), Says("b")) << "by itself";
    end();
    EXPECT_FALSE(controller.IsBusy());
    EXPECT_EQ(TakeHeard(), "2 3 ");
    Send(kController, MessageId::EnableLine, KeyValuePayload{HashName("c"), 0});
    Send(kController, MessageId::Trigger);
    EXPECT_EQ(TakeAsked(), "") << "nothing is left";
    Send(kController, MessageId::Trigger);
    EXPECT_EQ(TakeAsked(), Says("a")) << "from the start";
    Send(kController, MessageId::StopDialogue, FlagPayload{1});
    EXPECT_EQ(TakeAsked(), "204:" + std::to_string(HashName("a")) + " ");
    Send(kController, MessageId::PlayLineOfController, WordPayload{HashName("b")});
    EXPECT_EQ(TakeAsked(), Says("b"));
    end();
    Send(kController, MessageId::EnableLine, KeyValuePayload{HashName("c"), 1});
    Send(kController, MessageId::Trigger);
    EXPECT_EQ(TakeAsked(), Says("c"));
    end();
    Send(kController, MessageId::Trigger);
    EXPECT_EQ(TakeAsked(), Says("a")) << "after the last one";
}

TEST_F(SoundEntities, MusicAndAmbienceChangeOnAllMachines)
{
    auto &music = *new DynamicMusicTrigger(kController);
    music.mCue = 5;
    CheckRecord(music);
    Send(kController, MessageId::Trigger);
    music.mKind = DynamicMusicTrigger::Kind::Sequence;
    Send(kController, MessageId::Trigger);
    EXPECT_EQ(TakeAsked(), "107:5 134:5 ");

    auto &zone = *new BackgroundSoundController(kController + 1);
    CheckRecord(zone);
    zone.SetEntityEnabled(true);
    TakeAsked();
    zone.SetEntityEnabled(false);
    EXPECT_EQ(TakeAsked(), "193:off ");
    zone.SetEntityEnabled(true);
    EXPECT_EQ(TakeAsked(), "193:on ");
}
}
