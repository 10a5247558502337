#pragma once

#include "tests/entity/entity_fixture.h"

#include "core/console/run.h"
#include "core/streams/memory_stream.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/event_links.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"

#include <functional>
#include <string>
#include <vector>

namespace Kovra
{
/// Levels with event links. A test adds and loads sets of links, each of which sends its own number to the listener.
class LogicTest : public EntityTest
{
protected:
    static constexpr EntityId kListener = 900;

    class Listener : public BaseEntity
    {
    public:
        explicit Listener(EntityId id) : BaseEntity(1, id) {}
        bool HandleMessage(const EntityMessage &message) override
        {
            const auto *word = message.GetPayload<WordPayload>();
            sHeard += std::to_string(word ? word->mValue : static_cast<u32>(message.mId)) + " ";
            if (sOnHeard)
            {
                sOnHeard(message);
            }
            return true;
        }
    };

    void SetUp() override
    {
        InitConsole();
        EntityTest::SetUp();
        StartEventLinks();
        gFrameTimer = {};
        sHeard.clear();
        sOnHeard = nullptr;
        new Listener(kListener);
    }

    void TearDown() override
    {
        ClearEventLinks();
        EntityTest::TearDown();
        gLogicHooks = {};
        gMessageHooks = {};
        gEntityHooks = {};
        gFrameTimer = {};
        ShutdownConsole();
    }

    /// Loads one set for each number that the listener can receive.
    static void LoadNumberedLinks(u32 count)
    {
        std::vector<EventLinkSet> sets(count);
        for (u32 i = 0; i < count; ++i)
        {
            sets[i].AddLink(MessageId::TriggerInput, kListener, WordPayload{i});
        }
        LoadLinks(sets);
    }

    static void LoadLinks(const std::vector<EventLinkSet> &sets)
    {
        ChunkFileWriter file;
        WriteLinkSetsChunk(file, sets);
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "links"));
    }

    static void RunFrames(u32 count, f32 seconds)
    {
        for (u32 i = 0; i < count; ++i)
        {
            gFrameTimer.mScaledFrameTime = seconds;
            gFrameTimer.mGameClock += seconds;
            gFrameTimer.mScaledTime += seconds;
            gFrameTimer.mUnscaledTime += seconds;
            UpdateEntities();
        }
    }

    static void Send(EntityId to, MessageId id)
    {
        EntityMessage *message = CreateEntityMessage(id);
        message->mAddress = to;
        PostEntityMessage(message);
    }
    template <class Payload>
    static void Send(EntityId to, MessageId id, const Payload &payload)
    {
        EntityMessage *message = CreateEntityMessage(id, payload);
        message->mAddress = to;
        PostEntityMessage(message);
    }

    static std::string TakeHeard() { return std::exchange(sHeard, {}); }

    static inline std::string sHeard;
    static inline std::function<void(const EntityMessage &)> sOnHeard;
};
}
