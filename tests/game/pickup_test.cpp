#include "tests/effects/effect_records.h"
#include "tests/game/object_fixture.h"

#include "core/text/name_hash.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/damage_event.h"
#include "game/objects/pickup.h"
#include "game/objects/thing_attributes.h"
#include "game/weapons/item.h"

namespace Kovra
{
namespace
{
constexpr NameHash kPickups = 0xDD8C4577;
constexpr NameHash kRifle = HashName("Rifle"), kMedicine = HashName("Medicine");

class Pickups : public ObjectTest
{
protected:
    /// A rifle that can be taken once, and medicine that comes back twice.
    void SetUp() override
    {
        ObjectTest::SetUp();
        const BlueprintAttributeData rifle[] = {BlueprintAttributeData::Integer(0xC689FBB6, 2),
                                                BlueprintAttributeData::Hash(0x9AB887F7, kRifle),
                                                BlueprintAttributeData::Integer(0xD79E6671, 3),
                                                BlueprintAttributeData::Integer(0x4446AF1F, 7)};
        const BlueprintAttributeData medicine[] = {BlueprintAttributeData::Integer(0xC689FBB6, 3),
                                                   BlueprintAttributeData::Hash(0x86DFF4E0, kMedicine),
                                                   BlueprintAttributeData::Float(0x98A44BF5, 10),
                                                   BlueprintAttributeData::Integer(0x9F05FBFC, 3)};
        LoadBlueprints(kPickups, {{kRifle, 0, rifle}, {kMedicine, 0, medicine}});
    }
};
}

TEST_F(Pickups, FallsRestsAndGoesFiveSecondsAfterItWasTaken)
{
    EXPECT_EQ(SpawnPickup({.mBlueprint = 1}), nullptr);
    PickupObject *rifle = SpawnPickup({.mBlueprint = kRifle, .mPosition = {0, -2, 0}, .mVelocity = {1, 0, 0}});
    ASSERT_NE(rifle, nullptr);
    const EntityId id = rifle->GetId();
    EXPECT_GE(rifle->GetContent().mQuantity, 3);
    EXPECT_LE(rifle->GetContent().mQuantity, 7);
    const PickupObjectClient *client = GetPickupClients().FindClassInstance(id);
    ASSERT_NE(client, nullptr);
    EXPECT_EQ(client->GetContent().mWeapon, kRifle);
    EXPECT_EQ(client->GetContent().mQuantity, rifle->GetContent().mQuantity);
    Play(6);
    EXPECT_NEAR(rifle->GetPosition().y, -0.5f, 0.05f);
    EXPECT_GT(rifle->GetPosition().x, 0.2f);

    rifle->Take();
    Play(0.5f);
    EXPECT_TRUE(client->IsHidden());
    EXPECT_FALSE(rifle->IsSaved());
    Play(4);
    EXPECT_NE(FindEntity(id), nullptr);
    Play(1);
    EXPECT_EQ(FindEntity(id), nullptr);
    EXPECT_EQ(FindClientObject(id), nullptr);
}

TEST_F(Pickups, ComesBackToItsPlaceAsOftenAsItsDataSays)
{
    PickupObject *medicine = SpawnPickup({.mBlueprint = kMedicine, .mPosition = {2, -0.5f, 0}, .mQuantity = 1});
    const EntityId id = medicine->GetId();
    Play(1);
    for (u32 time = 0; time < 2; ++time)
    {
        medicine->SetPosition({5, -0.5f, 5});
        medicine->Take();
        DamageEvent blast = MakeDamageEvent(0, id, 1);
        blast.mDirection = {1, 0, 0};
        blast.mImpulse = 400;
        SendDamageEvent(blast);
        Play(9.5f);
        EXPECT_TRUE(medicine->IsTaken());
        Play(1);
        EXPECT_FALSE(medicine->IsTaken());
        EXPECT_NEAR(medicine->GetPosition().x, 2, 0.05f);
        EXPECT_FALSE(FindPhysicalObjectClient(id)->IsHidden());
    }
    medicine->Take();
    Play(30, 0.1f);
    EXPECT_TRUE(medicine->IsTaken());

    // A checkpoint restores it as it was.
    MemoryStream record;
    medicine->Write(record);
    MemoryStream input(record.GetData());
    auto *copy = new PickupObject(kNoEntity);
    copy->Read(input);
    EXPECT_FALSE(input.HasFailed());
    EXPECT_TRUE(copy->IsTaken());
    MemoryStream again;
    copy->Write(again);
    ASSERT_EQ(again.GetData().mCount, record.GetData().mCount);
    EXPECT_EQ(memcmp(again.GetData().mData, record.GetData().mData, record.GetData().mCount), 0);
}

TEST_F(Pickups, OfThirtyTwoTheOldestFarAwayMakesRoom)
{
    std::vector<EntityId> ids;
    for (u32 i = 0; i < 32; ++i)
    {
        ids.push_back(SpawnPickup({.mBlueprint = kRifle, .mPosition = {f32(i), -0.5f, 0}})->GetId());
        Play(0.1f, 0.05f);
    }
    SpawnPickup({.mBlueprint = kRifle, .mIsTransient = true});
    EXPECT_NE(FindEntity(ids[0]), nullptr);
    SpawnPickup({.mBlueprint = kRifle});
    EXPECT_EQ(FindEntity(ids[0]), nullptr);
    EXPECT_NE(FindEntity(ids[1]), nullptr);
    Play(6); // temporary pickups disappear as soon as they lie still
    EXPECT_EQ(GetPickups().GetCount(), 32u);
    u32 count = 0;
    VisitPickupsInBox({{10.9f, 11.1f}, {-2, 0}, {-1, 1}}, [&](const PickupObjectClient &) { ++count; });
    EXPECT_EQ(count, 1u);
}

TEST_F(Pickups, GivesTheTakerWhatItHoldsAndStaysWhenHeHasNoRoom)
{
    const BlueprintAttributeData medicine[] = {BlueprintAttributeData::Integer(0x51DDE356, 0),
                                               BlueprintAttributeData::Float(0x28B065EF, 3)};
    LoadBlueprints(kItemCategory, {{kMedicine, 0, medicine}});
    auto *taker = new Actor(kNoEntity);
    StartObject(*taker);
    PickupObject *first = SpawnPickup({.mBlueprint = kMedicine, .mQuantity = 2});
    PickupObject *second = SpawnPickup({.mBlueprint = kMedicine, .mQuantity = 2});
    PickupObject *third = SpawnPickup({.mBlueprint = kMedicine, .mQuantity = 2});
    for (const PickupObject *pickup : {first, first, second, third})
    {
        Send(taker->GetId(), MessageId::TakePickup, KeyValuePayload{pickup->GetId(), 0});
    }
    const Item *item = taker->GetInventory()->FindItem(kItemGroup, kMedicine);
    ASSERT_NE(item, nullptr);
    EXPECT_EQ(item->GetCount(), 3u);
    EXPECT_TRUE(first->IsTaken());
    EXPECT_TRUE(second->IsTaken());
    EXPECT_FALSE(third->IsTaken());

    const auto canUse = [&]
    { return CanUsePickup(*taker->FindClient(), *GetPickupClients().FindClassInstance(third->GetId())); };
    EXPECT_FALSE(canUse());
    const BlueprintAttributeData goes = BlueprintAttributeData::Bool(PickupAttribute::kIsAlwaysTaken, true);
    LoadBlueprints(kPickups, {{kMedicine, 0, {&goes, 1}}});
    EXPECT_TRUE(canUse()) << "some go all the same";
}

TEST_F(Pickups, FlagsAreMarkedWhereTheyLie)
{
    SetUpMainView();
    InitEffects();
    ChunkFileWriter file;
    EffectRecords().Write(file, "AtHome");
    EffectRecords().Write(file, "Away");
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "effects"));
    const BlueprintAttributeData flag[] = {BlueprintAttributeData::Integer(0xC689FBB6, 6),
                                           BlueprintAttributeData::Hash(0xA403E5BC, HashName("AtHome")),
                                           BlueprintAttributeData::Hash(0xC28D08EA, HashName("Away"))};
    ClearBlueprints();
    LoadBlueprints(kPickups, {{HashName("Flag"), 0, flag}});
    PickupObject *pickup =
        SpawnPickup({.mBlueprint = HashName("Flag"), .mPosition = {2, -1, 0}, .mTeam = 1, .mFalls = false});
    ASSERT_NE(pickup, nullptr);
    const PickupObjectClient &client = *GetPickupClients().FindClassInstance(pickup->GetId());
    const EffectHandle atHome = client.GetMarker();
    ASSERT_NE(FindEffect(atHome), nullptr);
    pickup->SetAtHome(false);
    pickup->SendState();
    EXPECT_EQ(FindEffect(atHome), nullptr);
    const EffectHandle away = client.GetMarker();
    ASSERT_NE(FindEffect(away), nullptr);
    pickup->SetAtHome(true);
    pickup->Take();
    pickup->SendState();
    const EntityId id = pickup->GetId();
    Play(6);
    ASSERT_TRUE(FindClientObject(id)) << "players who join must see which base it was taken from";
    const EffectHandle base = client.GetMarker();
    EXPECT_NE(FindEffect(base), nullptr);
    DestroyEntityAndNotify(*pickup);
    Play(0.1f);
    EXPECT_EQ(FindClientObject(id), nullptr);
    EXPECT_EQ(FindEffect(base), nullptr);
    ShutdownEffects();
}

TEST_F(Pickups, FlagsOfCarriersWhoDieInTheAirFallToTheGround)
{
    const BlueprintAttributeData flag[] = {BlueprintAttributeData::Integer(0xC689FBB6, 6)};
    ClearBlueprints();
    LoadBlueprints(kPickups, {{HashName("Flag"), 0, flag}});
    const PickupObject *pickup =
        SpawnPickup({.mBlueprint = HashName("Flag"), .mPosition = {2, -4, 0}, .mTeam = 1, .mOwner = 5});
    ASSERT_NE(pickup, nullptr);
    Play(3);
    EXPECT_NEAR(pickup->GetPosition().y, -0.5f, 0.05f);
}

TEST_F(Pickups, GoAndComeBackWithEffects)
{
    SetUpMainView();
    InitEffects();
    ChunkFileWriter file;
    for (const char *name : {"Vanish", "Appear", "Glow"})
    {
        EffectRecords().Write(file, name);
    }
    MemoryStream stream(file.Finish());
    ASSERT_TRUE(ReadChunks(stream, "effects"));
    const BlueprintAttributeData charm[] = {BlueprintAttributeData::Integer(0xC689FBB6, 3),
                                            BlueprintAttributeData::Float(0x98A44BF5, 1),
                                            BlueprintAttributeData::Hash(0x62358047, HashName("Vanish")),
                                            BlueprintAttributeData::Hash(0x485710BD, HashName("Appear")),
                                            BlueprintAttributeData::Hash(0xD180E532, HashName("Glow"))};
    ClearBlueprints();
    LoadBlueprints(kPickups, {{HashName("Charm"), 0, charm}});
    PickupObject *pickup = SpawnPickup({.mBlueprint = HashName("Charm"), .mPosition = {2, -0.5f, 0}});
    ASSERT_NE(pickup, nullptr);
    Play(0.5f);
    EXPECT_EQ(GetEffectCount(), 0u);
    pickup->Take();
    Play(0.5f);
    EXPECT_EQ(GetEffectCount(), 1u);
    Play(1);
    EXPECT_FALSE(pickup->IsTaken());
    EXPECT_EQ(GetEffectCount(), 3u) << "it also glows now";
    DestroyEntityAndNotify(*pickup);
    Play(0.1f);
    ProcessEffectQueues();
    EXPECT_EQ(GetEffectCount(), 2u);
    ShutdownEffects();
}

TEST_F(Pickups, HangWhereTheyHungAndCountAsBeforeAfterACheckpoint)
{
    std::vector<std::vector<u8>> records;
    for (u32 i = 0; i < 32; ++i)
    {
        PickupObject *rifle = SpawnPickup({.mBlueprint = kRifle, .mPosition = {f32(i), -3, 0}, .mFalls = false});
        Play(kFrame);
        EXPECT_NEAR(rifle->GetPosition().y, -3, 0.001f);
        MemoryStream record;
        rifle->Write(record);
        records.emplace_back(record.GetData().begin(), record.GetData().end());
        DestroyEntityAndNotify(*rifle);
    }
    FlushDestroyQueue();
    std::vector<PickupObject *> rifles;
    for (const std::vector<u8> &record : records)
    {
        rifles.push_back(new PickupObject(kNoEntity));
        MemoryStream stream(record.data(), u32(record.size()));
        rifles.back()->Read(stream);
        EXPECT_FALSE(stream.HasFailed());
        StartObject(*rifles.back());
    }
    Play(2);
    EXPECT_NEAR(rifles[5]->GetPosition().y, -3, 0.001f);
    SpawnPickup({.mBlueprint = kRifle});
    Play(kFrame);
    EXPECT_EQ(GetPickups().GetCount(), 32u) << "one has made room";
}
}
