#include "resources/stores/load_set_store.h"

#include "core/memory/aligned.h"
#include "resources/flow/callables.h"

#include <gtest/gtest.h>

#include <atomic>
#include <string>
#include <thread>
#include <vector>

namespace Kovra
{
namespace
{
struct Thing
{
    explicit Thing(u32 number) : mNumber(number) { ++sCount; }
    ~Thing() { --sCount; }

    u32 mNumber;
    static std::atomic<i32> sCount;
};

std::atomic<i32> Thing::sCount;

class Stores : public testing::Test
{
protected:
    void SetUp() override { InitLoadSets(); }
    void TearDown() override
    {
        UnloadAllLoadSets();
        EXPECT_EQ(Thing::sCount, 0);
    }

    static void Enter(const char *set)
    {
        LoadContext context;
        EXPECT_TRUE(OpenLoadSet(set, 3, context));
        SetLoadContext(context);
    }
};
}

TEST_F(Stores, LastLoadSetTakesItsThingsAlong)
{
    LoadSetStore<Thing> store;
    Enter("Frontend");
    Thing *first = new Thing(1);
    EXPECT_EQ(store.InsertStoreEntry(7, first), first);
    store.InsertStoreEntry(8, new Thing(2));
    Enter("InGame");
    EXPECT_EQ(store.InsertStoreEntry(7, new Thing(3)), first) << "the first definition stays";
    EXPECT_EQ(Thing::sCount, 2);
    EXPECT_FALSE(store.ShareStoreEntry(9));

    EXPECT_TRUE(UnloadLoadSet("frontend"));
    EXPECT_FALSE(UnloadLoadSet("frontend"));
    EXPECT_EQ(store.FindStoreEntry(7), first);
    EXPECT_FALSE(store.FindStoreEntry(8));
    EXPECT_TRUE(UnloadLoadSet("InGame"));
    EXPECT_FALSE(store.FindStoreEntry(7));
    EXPECT_EQ(GetLoadContext().mSet, kNoLoadSet);
}

TEST_F(Stores, OrderNewVersionsAndNoMemory)
{
    LoadSetStore<Thing> store;
    for (u32 key : {2053u, 5u, 3077u, 1029u, 4u})
    {
        store.InsertStoreEntry(key, new Thing(key));
    }
    std::string order;
    const auto visit = [&order](u32 key, const Thing &thing)
    {
        EXPECT_EQ(key, thing.mNumber);
        order += std::to_string(key) + " ";
        return key != 2053;
    };
    store.VisitStore(visit);
    EXPECT_EQ(order, "4 5 1029 2053 ");

    Thing *old = store.ReplaceStoreEntry(5, new Thing(6));
    ASSERT_TRUE(old);
    EXPECT_EQ(old->mNumber, 5u);
    EXPECT_EQ(store.FindStoreEntry(5)->mNumber, 6u);
    delete old;
    EXPECT_FALSE(store.ReplaceStoreEntry(9, new Thing(9)));

    FailAllocationAfter(0);
    EXPECT_FALSE(store.InsertStoreEntry(10, new Thing(10)));
    EXPECT_EQ(store.GetCount(), 6u);
    store.ClearStore();
    EXPECT_EQ(Thing::sCount, 0);
}

TEST_F(Stores, LoaderAddsWhileMainThreadLooks)
{
    LoadSetStore<Thing> store(16);
    Enter("InGame");
    std::vector<std::thread> loaders;
    for (u32 loader = 0; loader < 3; ++loader)
    {
        loaders.emplace_back(
            [&store, context = GetLoadContext()]
            {
                LoadContextScope scope(context);
                for (u32 key = 1; key <= 2000; ++key)
                {
                    store.InsertStoreEntry(key, new Thing(key));
                }
            });
    }
    for (u32 round = 0; round < 20; ++round)
    {
        for (u32 key = 1; key <= 2000; key += 7)
        {
            const Thing *thing = store.FindStoreEntry(key);
            EXPECT_TRUE(!thing || thing->mNumber == key);
        }
        UnloadLoadSet("Frontend");
        Enter("Frontend");
    }
    for (std::thread &loader : loaders)
    {
        loader.join();
    }
    EXPECT_EQ(store.GetCount(), 2000u);
    UnloadLoadSet("InGame");
    EXPECT_EQ(store.GetCount(), 0u);
}

TEST_F(Stores, ThirtyTwoLoadSets)
{
    Enter("Last");
    LoadContext context;
    for (u32 i = 2; i < 32; ++i)
    {
        EXPECT_TRUE(OpenLoadSet(std::to_string(i).c_str(), i, context));
        EXPECT_EQ(context.mSet, static_cast<i32>(i));
        EXPECT_EQ(context.mGroup, i);
    }
    EXPECT_FALSE(OpenLoadSet("one too many", 9, context));
    EXPECT_EQ(context.mSet, 1) << "things go on in the current one";
    EXPECT_TRUE(OpenLoadSet("5", 9, context)) << "an open one goes on";
    EXPECT_EQ(context.mSet, 5);
    EXPECT_EQ(context.mGroup, 5u);
    EXPECT_TRUE(UnloadLoadSet("4"));
    EXPECT_TRUE(OpenLoadSet("one more", 9, context));
    EXPECT_EQ(context.mSet, 4);
}

namespace
{
std::string sCalls;
KeyedCallbackList sList;

template <char Name>
void Call()
{
    sCalls += Name;
}

void CallNumber(u32 context)
{
    sCalls += std::to_string(context);
}
}

TEST(KeyedCallbacks, RunInTheirPlaces)
{
    KeyedCallbackList list;
    EXPECT_TRUE(list.AppendKeyedCallback(1, Call<'a'>));
    EXPECT_TRUE(list.AppendKeyedCallback(2, Call<'b'>));
    EXPECT_TRUE(list.InsertKeyedCallback(3, {CallNumber, 7}));
    EXPECT_FALSE(list.AppendKeyedCallback(1, Call<'x'>)) << "the first one stays";
    EXPECT_TRUE(list.InsertKeyedCallbackBefore(4, Call<'c'>, 2));
    EXPECT_TRUE(list.InsertKeyedCallbackAfter(5, Call<'d'>, 2));
    EXPECT_FALSE(list.InsertKeyedCallbackAfter(6, Call<'x'>, 99));
    EXPECT_TRUE(list.AppendKeyedCallback(7, {}));
    list.FindKeyedCallback(1)->mEnabled = false;
    sCalls.clear();
    list.RunKeyedCallbacks();
    EXPECT_EQ(sCalls, "7cbd");

    EXPECT_TRUE(list.RemoveKeyedCallback(4));
    EXPECT_FALSE(list.RemoveKeyedCallback(4));
    list.ClearKeyedCallbackList();
    list.RunKeyedCallbacks();
    EXPECT_EQ(sCalls, "7cbd");
}

TEST(KeyedCallbacks, MayChangeTheirOwnList)
{
    sCalls.clear();
    sList.AppendKeyedCallback(1,
                              []
                              {
                                  sList.RemoveKeyedCallback(1);
                                  sList.RemoveKeyedCallback(2);
                                  sList.AppendKeyedCallback(2, Call<'n'>);
                                  sList.InsertKeyedCallback(4, Call<'f'>);
                              });
    sList.AppendKeyedCallback(2, Call<'x'>);
    sList.AppendKeyedCallback(3, Call<'c'>);
    sList.RunKeyedCallbacks();
    EXPECT_EQ(sCalls, "cn");
    sList.RunKeyedCallbacks();
    EXPECT_EQ(sCalls, "cnfcn");
    sList.ClearKeyedCallbackList();
}
}
