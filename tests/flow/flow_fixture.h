#pragma once

#include "core/console/lines.h"
#include "core/console/run.h"
#include "core/time/frame_timer.h"
#include "entity/core/base_entity.h"
#include "entity/core/client_object.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_record.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "flow/app_state.h"
#include "flow/async_loader.h"
#include "flow/core_commands.h"
#include "flow/level_states.h"
#include "frontend/frontend.h"
#include "platform/files/files.h"
#include "play/flow_hooks.h"
#include "play/save_requests.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/damage_types.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/files/data_file.h"
#include "resources/loading/load_sets.h"
#include "tests/support/test_clock.h"
#include "tests/support/test_folder.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace Kovra
{
/// An entity that counts what happens to it. Has a client half.
class CountingEntity : public BaseEntity
{
public:
    static constexpr u16 kClass = 0x803F;

    explicit CountingEntity(EntityId id) : BaseEntity(kClass, id) {}

    void Activate() override
    {
        ++sActivated;
        BaseEntity::Activate();
    }
    void Update() override { ++sUpdated; }
    void ReplicateState(EntityId player, bool reliable) override
    {
        if (EntityMessage *message = CreateEntityMessage(MessageId::CreateClient, 0, kClass))
        {
            message->mAddress = ToClientObjects;
            message->mSecondId = GetId();
            message->mReliable = reliable;
            SendMessageToPlayerMachine(message, player);
        }
    }

    static inline u32 sActivated = 0;
    static inline u32 sUpdated = 0;
};

class CountingClient : public ClientObject
{
public:
    explicit CountingClient(EntityId id) : ClientObject(CountingEntity::kClass, id) {}
    void OnLevelStarted() override { ++sStarted; }

    static inline u32 sStarted = 0;
};

/// The program without window, in its own data folder. At first this has only the files that the game insists on, and
/// these are empty.
class FlowTest : public testing::Test
{
protected:
    void Start(bool withThread)
    {
        ResetApplicationState();
        InitLoadSets();
        InitConsole();
        StartTimers();
        InitDataFiles();
        InitBlueprints();
        InitEntityClasses();
        ResetEntityIdState();
        static constexpr EntityClass kClass = {.mId = CountingEntity::kClass,
                                               .mName = "Counting",
                                               .mCreate = CreateEntity<CountingEntity>,
                                               .mOnCreate = CreateClientFromMessage<CountingClient, EntityMessage>};
        RegisterEntityClass(kClass);
        InitAsyncLoader(!withThread);
        InitGame();
        for (const char *file :
             {Names::kFrontEndPagesFile, Names::kMenuTexturesFile, Names::kCommonFile, Names::kLevelsFile})
        {
            WriteLevel(file, 0);
        }
    }

    void Stop()
    {
        ShutdownGameFlow();
        while (GetSaveRequest() != SaveRequest::None)
        {
            UpdateProfileSaves(); // what the last frame has left to the next
        }
        ShutdownFrontEnd();
        EXPECT_EQ(GetEntityCount(), 0u);
        EXPECT_EQ(GetClientObjectCount(), 0u);
        EXPECT_EQ(GetMessagesInUse(), 0u);
        EXPECT_FALSE(IsMessageRoutingSetUp());
        ShutdownEntityClassTables();
        ClearBlueprints();
        FreeDamageTypeIndex();
        ShutdownConsole();
        CloseAllDataFiles();
        UnloadAllLoadSets();
    }

    void TearDown() override
    {
        gFlowHooks = {};
        SetChunkFaultObserver(nullptr);
    }

    /// Runs a frame of 1/60 second.
    bool Frame()
    {
        TestClock::Advance(1.0 / 60);
        const bool goesOn = RunFrame();
        const std::string name = GetStateName();
        if (mStates.empty() || mStates.back() != name)
        {
            mStates.push_back(name);
        }
        return goesOn;
    }

    /// Returns false after a minute of game time. The loader's thread needs real time, which isn't limited.
    template <class Condition>
    [[nodiscard]] bool RunUntil(Condition &&condition)
    {
        for (u32 left = 3600; left > 0 && !condition(); Frame())
        {
            left -= IsLoaderIdle();
        }
        return condition();
    }
    [[nodiscard]] bool ReachFrontEnd()
    {
        return RunUntil([] { return GetApplicationState() == ApplicationState::FrontEnd && IsLoaderIdle(); });
    }
    [[nodiscard]] bool ReachPlay()
    {
        return RunUntil([] { return GetLevelState() == LevelState::Play; });
    }

    /// Returns the states passed since the last call: "F" for the front end, "0" to "12" for a level's states.
    std::string TakeStates()
    {
        std::string states;
        for (const std::string &state : mStates)
        {
            states += (states.empty() ? "" : " ") + state;
        }
        mStates.clear();
        return states;
    }

    static void WriteLevel(const char *path, u32 entities)
    {
        ChunkFileWriter file;
        for (u32 index = 0; index < entities; ++index)
        {
            auto *entity = new CountingEntity(2000 + index);
            WriteEntityChunk(*entity, 0, file);
            delete entity;
        }
        const Span<const u8> data = file.Finish();
        ASSERT_TRUE(WriteWholeFile(path, data.mData, data.mCount));
    }

    static bool ConsoleSays(const char *text)
    {
        ConsoleLine line;
        for (u32 index = 0; GetConsoleLine(index, line); ++index)
        {
            std::string narrow;
            for (const char16_t *character = line.mText; *character; ++character)
            {
                narrow += static_cast<char>(*character);
            }
            if (narrow.find(text) != std::string::npos)
            {
                return true;
            }
        }
        return false;
    }

    TestFolder mFolder;
    TestClock mClock;

private:
    static std::string GetStateName()
    {
        if (GetApplicationState() == ApplicationState::InLevel)
        {
            return std::to_string(static_cast<i32>(GetLevelState()));
        }
        return std::string(1, "S?YQF"[static_cast<u32>(GetApplicationState())]);
    }

    std::vector<std::string> mStates;
};
}
