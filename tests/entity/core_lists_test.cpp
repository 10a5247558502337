/*
 * Checks the lists that entities are kept in while they change: the update walk, the destroy
 * queue, the class instance tables, the teardown of the world and the sync table. ScriptedEntity
 * runs functions that a test hangs into its update, shutdown, deletion and sending, so lists can
 * be altered from inside a walk over them. It also logs ids in sUpdated and sEnded, from which the
 * tests read order and number. These logs are shared by the tests, so a test clears the one it
 * uses before it starts.
 */
#include "tests/entity/entity_fixture.h"

#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"

#include <functional>
#include <set>
#include <vector>

namespace Kovra
{
using EntityListsTest = EntityTest;

namespace
{
/// Runs a test's functions at points of the entity's life, and logs its end.
class ScriptedEntity : public BaseEntity
{
public:
    // Applying the state puts the entity into the update list and the sync table, so the tests
    // needn't do it themselves.
    explicit ScriptedEntity(u16 classId = 1, EntityId id = kNoEntity) : BaseEntity(classId, id) { ReapplyState(); }
    ~ScriptedEntity() override
    {
        // Deletion has to come after Shutdown, and Shutdown itself may run only once, which is
        // checked there.
        EXPECT_TRUE(mIsShutDown);
        Run(mOnDelete);
        sEnded.push_back(GetId());
    }
    void Shutdown() override
    {
        EXPECT_FALSE(mIsShutDown);
        mIsShutDown = true;
        Run(mOnShutdown);
    }
    void Update() override
    {
        sUpdated.push_back(GetId());
        Run(mOnUpdate);
    }
    void SendState() override
    {
        ++mSent;
        Run(mOnSend);
    }

    static void Run(const std::function<void()> &function)
    {
        // Calling an empty std::function throws, and most entities have only some of these set.
        if (function)
        {
            function();
        }
    }

    std::function<void()> mOnUpdate, mOnShutdown, mOnDelete, mOnSend;
    bool mIsShutDown = false;
    u32 mSent = 0;

    static inline std::vector<EntityId> sEnded, sUpdated;
};

// Empties the log as well, so that the next check sees only what has happened since.
std::vector<EntityId> Take(std::vector<EntityId> &ids)
{
    return std::exchange(ids, {});
}
}

TEST_F(EntityListsTest, UpdatesNewestClassFirst)
{
    ScriptedEntity::sUpdated.clear();
    const EntityId first = (new ScriptedEntity(5))->GetId();
    new ScriptedEntity(6);
    new ScriptedEntity(5);
    auto &inactive = *new ScriptedEntity(7);
    inactive.SetEntityEnabled(false);
    (new ScriptedEntity(7))->SetUpdateListExcluded(true);
    UpdateEntities();
    // Class 6 goes before class 5, and within class 5 the later entity before the earlier one. The
    // two of class 7 are missing, one being inactive and one excluded. Once the inactive one is
    // enabled, it comes first.
    EXPECT_EQ(Take(ScriptedEntity::sUpdated), (std::vector<EntityId>{first + 1, first + 2, first}));
    inactive.SetEntityEnabled(true);
    UpdateEntities();
    EXPECT_EQ(Take(ScriptedEntity::sUpdated), (std::vector<EntityId>{first + 3, first + 1, first + 2, first}));
}

TEST_F(EntityListsTest, ListsChangeWhileTheyAreWalked)
{
    ScriptedEntity::sUpdated.clear();
    std::vector<ScriptedEntity *> entities;
    for (u32 i = 0; i < 9; ++i)
    {
        // Three entities each of the classes 1, 2 and 3, so entities[8] is the first to be
        // updated.
        entities.push_back(new ScriptedEntity(static_cast<u16>(1 + i / 3)));
    }
    const EntityId first = entities[0]->GetId();
    // The walk goes from the last to the first.
    bool isFirst = true;
    entities[8]->mOnUpdate = [&]
    {
        // Without this the inner UpdateEntities would get here again and recurse without end.
        if (!std::exchange(isFirst, false))
        {
            return;
        }
        entities[7]->MarkForDestroy();
        entities[6]->SetEntityEnabled(false);
        entities[5]->SetUpdateListExcluded(true);
        new ScriptedEntity(3); // its class is under way: not in this frame
        new ScriptedEntity(1); // its class is yet to come
        UpdateEntities();      // a walk within the walk
    };
    UpdateEntities();
    // The inner walk updates 8, 9, 4, 3, 10, 2, 1 and 0, counted from the first id. The outer one
    // has done 8 and goes on with what is left, without 9. That gives two updates for 8, 10 and 0,
    // one for 9, and none for 5 to 7.
    std::multiset<EntityId> updated(ScriptedEntity::sUpdated.begin(), ScriptedEntity::sUpdated.end());
    EXPECT_EQ(updated.count(first + 8), 2u);
    EXPECT_EQ(updated.count(first + 7) + updated.count(first + 6) + updated.count(first + 5), 0u);
    EXPECT_EQ(updated.count(first + 9), 1u) << "only by the inner walk";
    EXPECT_EQ(updated.count(first + 10), 2u);
    EXPECT_EQ(updated.count(first), 2u);
    // Nine at the start, two new ones, and one destroyed.
    EXPECT_EQ(GetEntityCount(), 10u);
}

TEST_F(EntityListsTest, EachMarkedObjectGoesExactlyOnce)
{
    for (const u32 count : {1u, 16u, 17u, 300u})
    {
        ScriptedEntity::sEnded.clear();
        std::vector<ScriptedEntity *> entities;
        for (u32 i = 0; i < count * 2; ++i)
        {
            entities.push_back(new ScriptedEntity(static_cast<u16>(1 + i % 7)));
        }
        const EntityId first = entities[0]->GetId();
        u32 shutDown = 0;
        for (u32 i = 0; i < count; ++i)
        {
            // Half of them are marked in their own update, and each takes another one along when it shuts down or is
            // deleted.
            // it is deleted.
            entities[i]->mOnUpdate = [&, i] { entities[i]->MarkForDestroy(); };
            // Each of the first half has a partner in the second half. Odd ones mark it in
            // Shutdown, even ones in the destructor, and both mark it twice and flush the queue
            // while it is already being worked on.
            ScriptedEntity *other = entities[count + i];
            const auto markOther = [other]
            {
                other->MarkForDestroy();
                other->MarkForDestroy();
                FlushDestroyQueue();
            };
            (i % 2 ? entities[i]->mOnShutdown : entities[i]->mOnDelete) = markOther;
            other->mOnShutdown = [&shutDown] { ++shutDown; };
        }
        UpdateEntities();
        const std::set<EntityId> ended(ScriptedEntity::sEnded.begin(), ScriptedEntity::sEnded.end());
        // The set shows that every id has ended, and the size of the vector that none has ended
        // twice.
        EXPECT_EQ(ended.size(), count * 2);
        EXPECT_EQ(ScriptedEntity::sEnded.size(), count * 2);
        EXPECT_EQ(shutDown, count);
        EXPECT_EQ(FindEntity(first), nullptr);
        EXPECT_EQ(GetEntityCount() + GetEntityLists().mUpdatedEntities.GetCount() + GetSyncTableCount(), 0u);
    }
}

TEST_F(EntityListsTest, TwoObjectsMayHaveAnIdForAWhile)
{
    // Static, so it outlives the test. The loop at the end leaves it empty, which a repeated run
    // relies on.
    static constinit ClassInstanceTable<ScriptedEntity> sTable{8};
    auto &old = *new ScriptedEntity(1, 77);
    EXPECT_TRUE(sTable.AddClassInstance(old));
    auto &refused = *new ScriptedEntity(1, 77);
    EXPECT_FALSE(sTable.AddClassInstance(refused));
    refused.MarkForDestroy();
    old.MarkForDestroy();
    // A marked object isn't found any more, which frees its id for a successor while the object
    // itself still exists.
    EXPECT_EQ(sTable.FindClassInstance(77), nullptr);

    auto &second = *new ScriptedEntity(1, 77);
    EXPECT_TRUE(sTable.AddClassInstance(second));
    // Has to come before UpdateEntities, which deletes the old object.
    EXPECT_FALSE(sTable.RemoveClassInstance(old)) << "an old object doesn't take the new one out";
    UpdateEntities();
    // Deleting the two old objects with id 77 must not take away the entry of the new one.
    EXPECT_EQ(FindEntity(77), &second);
    EXPECT_EQ(sTable.FindClassInstance(77), &second);
    for (ScriptedEntity *entity : sTable)
    {
        EXPECT_EQ(entity, &second);
        // Removes the entry that the walk is standing on.
        EXPECT_TRUE(sTable.RemoveClassInstance(*entity));
    }
    EXPECT_EQ(sTable.GetCount(), 0u);
}

TEST_F(EntityListsTest, WorldComesAndGoesManyTimes)
{
    for (u32 level = 0; level < 50; ++level)
    {
        ScriptedEntity::sEnded.clear();
        // Ids start at 10,000,000 again, so entity i of each level can be looked up by number.
        ResetEntityIdState();
        for (u32 i = 0; i < 200; ++i)
        {
            // Spreads the entities over up to 13 classes, differently from level to level. In
            // level 0 all are of class 1.
            auto &entity = *new ScriptedEntity(static_cast<u16>(1 + i * level % 13));
            entity.mOnShutdown = [&, i]
            {
                EXPECT_EQ(FindEntity(10'000'000 + i), nullptr);
                if (i % 50 == 0)
                {
                    new ScriptedEntity; // somebody always makes one
                }
            };
            if (i % 5 == 0)
            {
                entity.MarkForDestroy();
            }
        }
        EXPECT_NE(FindEntity(10'000'001), nullptr);
        TearDownWorld();
        // The 200 entities and the four that were made while 0, 50, 100 and 150 shut down. Those
        // four have no function of their own, so the chain ends with them.
        EXPECT_EQ(ScriptedEntity::sEnded.size(), 204u);
        EXPECT_FALSE(IsWorldBeingTornDown());
    }
}

TEST_F(EntityListsTest, StateIsSentAsOftenAsNeeded)
{
    gFrameTimer.mFrameRate = 30;
    std::vector<ScriptedEntity *> entities;
    for (u32 i = 0; i < 60; ++i)
    {
        entities.push_back(new ScriptedEntity);
    }
    const auto countSent = [&]
    {
        u32 sent = 0;
        for (ScriptedEntity *entity : entities)
        {
            sent += std::exchange(entity->mSent, 0);
        }
        return sent;
    };
    UpdateEntitySync(true);
    EXPECT_EQ(countSent(), 60u);
    // At 30 frames a second a tenth of a second is three frames, so 60 entities are sent 20 at a
    // time. The fourth pass has nothing left to send.
    for (const u32 expected : {20u, 20u, 20u, 0u})
    {
        UpdateEntitySync(false);
        EXPECT_EQ(countSent(), expected) << "a sweep takes a tenth of a second";
    }

    // One that only sends changes.
    RemoveFromSyncTable(*entities[0]);
    // An entity outside the table is sent once for a reported change, and doesn't get into the
    // table by it.
    MarkSyncEntryChanged(*entities[0]);
    entities[1]->SetEntityEnabled(false);
    entities[2]->mOnSend = [&] { RemoveFromSyncTable(*entities[2]); };
    UpdateEntitySync(true);
    // All but the disabled entity. The next pass also lacks the one that was sent for its change
    // and the one that left the table while it was being sent, which makes 57.
    EXPECT_EQ(countSent(), 59u);
    EXPECT_FALSE(IsInSyncTable(*entities[0]));
    UpdateEntitySync(true);
    EXPECT_EQ(countSent(), 57u);
    EXPECT_EQ(GetSyncTableCount(), 57u);
}
}
