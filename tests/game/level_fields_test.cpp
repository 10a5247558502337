// Invisible things that affect a place: belts, winds, zones of matches.

#include "effects/world/affectors.h"
#include "entity/classes/effects/affectors.h"
#include "entity/classes/volumes/conveyor.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_record.h"
#include "game/objects/ammo_marker.h"
#include "game/objects/controlled_zone.h"
#include "game/objects/sudden_death.h"
#include "game/objects/wind_affector.h"
#include "play/game_settings.h"
#include "tests/game/object_fixture.h"

namespace Kovra
{
namespace
{
class LevelFields : public ObjectTest
{
protected:
    void TearDown() override
    {
        ObjectTest::TearDown();
        ResetAffectorPools();
        gGameSettings = {};
    }

    static Vector3 GetWind()
    {
        SumWinds();
        return GetAffectorState().mWind;
    }
};
}

TEST_F(LevelFields, BeltsCarryWhatLiesOnThemWhileTheyRun)
{
    constexpr EntityId kBelt = 2000;
    ConveyorForceField written(kReaderId);
    written.mPosition = {0, 0, 5};
    written.mVelocity = {2, 0, 0};
    ASSERT_TRUE(written.mBoxes.GrowAndAppend({{{-3, 3}, {-1, 0.1f}, {-1, 1}}, {}}));
    MemoryStream record;
    written.Write(record);
    ASSERT_TRUE(InstantiateLevelEntity(0, kBelt, ConveyorForceField::kClass, record.GetData()));
    BaseEntity &belt = *FindEntity(kBelt);
    belt.ReapplyState();
    const PhysicsObject &crate = AddCrate({-2, -0.3f, 5}), &beside = AddCrate({-2, -0.3f, 9});
    Play(1);
    EXPECT_NEAR(crate.GetPosition().x, 0, 0.5f);
    EXPECT_NEAR(beside.GetPosition().x, -2, 0.05f);
    belt.SetEntityEnabled(false);
    const f32 stop = crate.GetPosition().x;
    Play(1);
    EXPECT_NEAR(crate.GetPosition().x, stop, 0.1f);
    belt.SetEntityEnabled(true);
    Play(0.5f);
    EXPECT_GT(crate.GetPosition().x, stop + 0.5f);
    const f32 end = crate.GetPosition().x;
    DestroyEntityAndNotify(belt);
    Play(1);
    EXPECT_NEAR(crate.GetPosition().x, end, 0.1f);
}

TEST_F(LevelFields, AffectorsCountWhileTheyAreActive)
{
    auto &sphere = *new ParticleAffector(kNoEntity);
    auto &air = *new AirAffector(kNoEntity);
    sphere.ReapplyState();
    air.ReapplyState();
    const auto count = []
    {
        UpdateAffectorStatistics();
        return GetAffectorState().mSphereCount * 10 + GetAffectorState().mGlobalCount;
    };
    EXPECT_EQ(count(), 11u);
    sphere.SetEntityEnabled(false);
    EXPECT_EQ(count(), 1u);
    air.SetEntityEnabled(false);
    sphere.SetEntityEnabled(true);
    EXPECT_EQ(count(), 10u);
    ResetAffectorPools(); // the effects may go first
    EXPECT_EQ(sphere.GetRecord(), nullptr);
}

TEST_F(LevelFields, WindWandersAndComesInGusts)
{
    const auto load = [](f32 deviation, f32 chance)
    {
        const BlueprintAttributeData wind[] = {BlueprintAttributeData::Float(WindAttribute::kMeanStrength, 3),
                                               BlueprintAttributeData::Float(WindAttribute::kDeviation, deviation),
                                               BlueprintAttributeData::Float(WindAttribute::kGustStrength, 9),
                                               BlueprintAttributeData::Float(WindAttribute::kGustInterval, 20),
                                               BlueprintAttributeData::Float(WindAttribute::kGustChance, chance),
                                               BlueprintAttributeData::Float(WindAttribute::kGustHoldMin, 1),
                                               BlueprintAttributeData::Float(WindAttribute::kGustHoldMax, 2)};
        LoadBlueprints(kWindCategory, {{HashName("Breeze"), 0, wind}});
    };
    load(0, 0);
    auto &wind = static_cast<WindAffector &>(*CreateEntityOfClass(WindAffector::kClass, kNoEntity));
    EXPECT_EQ(CreateEntityOfClass(WindAffector::kClass, kNoEntity), &wind) << "there is one at most";
    wind.mDirection = {0, 0, 2};
    wind.mBlueprintCategory = kWindCategory;
    wind.mBlueprintName = HashName("Breeze");
    ApplyObjectBlueprint(wind);
    wind.ReapplyState();
    wind.ReplicateState(kNoEntity, true);
    EXPECT_LT(Length3(GetWind() - Vector3{0, 0, 3}), 1e-4f);
    EXPECT_NEAR(GetAffectorState().mWindRange.z.mMax, 9, 1e-4f);
    const auto findRange = [&wind](f32 seconds)
    {
        Bounds range;
        for (; seconds > 0; seconds -= 0.1f)
        {
            RunFrames(1, 0.1f);
            wind.SendState();
            range.IncludePoint(GetWind());
        }
        return range.z;
    };
    Bounds::Range range = findRange(60);
    EXPECT_NEAR(range.mMin, 3, 1e-4f);
    EXPECT_NEAR(range.mMax, 3, 1e-4f);
    ClearBlueprints();
    load(1, 1);
    ApplyObjectBlueprint(wind);
    range = findRange(120);
    EXPECT_TRUE(range.mMin > 1.99f && range.mMin < 3) << range.mMin;
    EXPECT_TRUE(range.mMax > 4 && range.mMax < 9.01f) << range.mMax;
    wind.SetEntityEnabled(false);
    Play(0.1f);
    EXPECT_EQ(Length3(GetWind()), 0);
    wind.SetEntityEnabled(true);
    Play(0.1f);
    EXPECT_GT(Length3(GetWind()), 1);
}

TEST_F(LevelFields, OnlyMatchesForZonesSendThem)
{
    auto &zone = *new ControlledZone(kNoEntity);
    zone.mData.mPosition = {1, 0, 2};
    zone.mData.mLooks[1].mName.AssignText("Red");
    zone.ReapplyState();
    EXPECT_TRUE(zone.ContainsPoint({4, -0.2f, 2}) && !zone.ContainsPoint({7, -0.2f, 2}));
    gGameSettings.mMode = GameMode::TeamTagHarvest;
    zone.ReplicateState(kNoEntity, true);
    EXPECT_EQ(FindClientObject(zone.GetId()), nullptr);
    gGameSettings.mMode = GameMode::Domination;
    zone.ReplicateState(kNoEntity, true);
    const auto *client = static_cast<const ControlledZoneClient *>(FindClientObject(zone.GetId()));
    ASSERT_NE(client, nullptr);
    EXPECT_STREQ(client->GetData().mLooks[1].mName.GetText(), "Red");
    EXPECT_EQ(client->GetData().mFar, 25);
}

TEST_F(LevelFields, SuddenDeathFiresItsLinks)
{
    LoadNumberedLinks(2);
    SuddenDeath::Announce(true);
    auto &entity = static_cast<SuddenDeath &>(*CreateEntityOfClass(SuddenDeath::kClass, kNoEntity));
    const EventLinkRef links[] = {{SuddenDeath::EventBegins, 0}, {SuddenDeath::EventEnds, 1}};
    entity.SetEventLinks(links);
    entity.ReapplyState();
    SuddenDeath::Announce(true);
    SuddenDeath::Announce(false);
    EXPECT_EQ(TakeHeard(), "0 1 ");
}

TEST_F(LevelFields, AmmunitionMarkersWaitUntilTheyAreShown)
{
    auto &marker = *new AmmoMarker(kNoEntity);
    marker.mPosition = {3, -1, 4};
    marker.ReapplyState();
    marker.ReplicateState(kNoEntity, true);
    const AmmoMarkerClient *client = GetAmmoMarkers().FindClassInstance(marker.GetId());
    ASSERT_NE(client, nullptr);
    EXPECT_TRUE(client->IsHidden());
    EXPECT_TRUE((static_cast<const PlacedClientObject *>(client)->GetPosition() == Vector3{3, -1, 4}));
}
}
