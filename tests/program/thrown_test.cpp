// Grenades and mines in the fort, used by a player.

#include "effects/data/effect_stores.h"
#include "effects/runtime/effect_instance.h"
#include "effects/runtime/effect_list.h"
#include "frontend/hud/hud_state.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/reference_points.h"
#include "game/moves/player/player_object.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/thrown_item.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

#include <algorithm>

namespace Kovra
{
namespace
{
/// Draws only the frames of pictures, so that the rest runs quickly.
class Scene
{
public:
    Scene()
    {
        EXPECT_TRUE(mGame.StartLevel(Names::kFortLevel));
        EmptyTheFort(mGame);
        FindActor(FindLocalPlayerActor()->GetId())->Teleport({-2, 0, -9}, {});
        mGame.Wait(1.5f, kFrame);
    }

    /// Looks along +z, into the courtyard.
    ActorClient &GetSoldier() { return *FindLocalPlayerActor(); }

    void Show(const char *name) { Look(mGame, name); }

    static Actor &AddSomebody(const char *name, const Vector3 &place)
    {
        auto *somebody = new Actor(kNoEntity);
        somebody->mBlueprintName = HashName(name);
        somebody->ApplyBlueprint(*FindBlueprint(kActorCategory, somebody->mBlueprintName));
        somebody->GiveFirstItems();
        somebody->ChooseSkin();
        somebody->SetTransform(place, MatrixFromEulerAngles({0, kPi, 0}), false);
        somebody->ReapplyState();
        somebody->ReplicateState(kNoEntity, true);
        return *somebody;
    }

    static constexpr f32 kFrame = 1.0f / 20;
    GameDriver mGame{{.mDrawsWorld = false}};
};

bool IsArcShown(const ThrowArc &arc)
{
    const EffectTemplate *effect = FindEffectTemplate(arc.mDefinition->mArcEffect);
    const Span<EffectInstance *const> shown = GetEffects();
    return std::any_of(
        shown.begin(), shown.end(), [effect](const EffectInstance *each) { return each->GetTemplate() == effect; });
}

bool IsInTheAir()
{
    for ([[maybe_unused]] const GenericProjectile *projectile : GetProjectiles())
    {
        return true;
    }
    return false;
}
}

TEST(ThrownInTheFort, GrenadeIsAimedThrownAndFellsTheDead)
{
    Scene scene;
    GameDriver &game = scene.mGame;
    ActorClient &soldier = scene.GetSoldier();
    game.PressKey('4');
    game.Wait(0.3f, Scene::kFrame);
    Item *item = soldier.GetSelectedItem();
    ASSERT_TRUE(item && item->GetKind() == ItemKind::Thrown);
    const u32 before = item->GetCount();

    FeedKey('G', true);
    game.Wait(1, Scene::kFrame);
    const ThrowArc &arc = static_cast<ThrownItem *>(item)->GetArc();
    ASSERT_TRUE(arc.mHasLanded);
    EXPECT_TRUE(IsArcShown(arc));
    EXPECT_GT(gHUD.mFuseSeconds, 0) << "he must know when to let go";
    const Vector3 place = arc.mLandingPoint;
    std::vector<EntityId> dead;
    for (const f32 side : {-1.0f, 0.0f, 1.0f})
    {
        Actor &drudge = Scene::AddSomebody("Drudge", place + Vector3{side, 0, 1.5f});
        drudge.SetAiPaused(true); // he would have left before the blast
        dead.push_back(drudge.GetId());
    }
    scene.Show("grenade_aimed");
    FeedKey('G', false);
    game.Wait(0.5f, Scene::kFrame);
    for (u32 frame = 0; frame < 150 && IsInTheAir(); ++frame)
    {
        game.Frame(Scene::kFrame);
    }
    EXPECT_FALSE(IsInTheAir());
    EXPECT_FALSE(IsArcShown(arc));
    scene.Show("grenade_blast");
    game.Wait(0.3f, Scene::kFrame);
    u32 fallen = 0;
    for (const EntityId id : dead)
    {
        const Actor *drudge = FindActor(id);
        fallen += !drudge || drudge->GetHealth() <= 0 || drudge->IsDown();
        EXPECT_TRUE(!drudge || drudge->GetLastAttacker() == soldier.GetId());
    }
    EXPECT_GT(fallen, 0u);
    EXPECT_EQ(item->GetCount(), before - 1);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(ThrownInTheFort, MineIsLaidAndWaitsForTheDead)
{
    Scene scene;
    GameDriver &game = scene.mGame;
    game.PressKey('5');
    game.Wait(0.3f, Scene::kFrame);
    FeedKey('G', true);
    game.Wait(1.8f, Scene::kFrame); // held, but he lays only one
    FeedKey('G', false);
    game.Wait(1.5f, Scene::kFrame);
    scene.Show("mine_lies");
    const Trap *mine = nullptr;
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        mine = object->GetClassId() == Trap::kClass ? static_cast<const Trap *>(object) : mine;
    }
    ASSERT_TRUE(mine);
    EXPECT_TRUE(mine->IsArmed());
    const EntityId id = mine->GetId();
    const EntityId victim = Scene::AddSomebody("Drudge", mine->GetPosition() + Vector3{0, 0, 0.4f}).GetId();
    game.Wait(0.2f, Scene::kFrame);
    EXPECT_FALSE(FindGamePhysicalObject(id));
    const Actor *drudge = FindActor(victim);
    EXPECT_TRUE(!drudge || drudge->GetHealth() <= 0 || drudge->IsDown());
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(ThrownInTheFort, ThrowerOfOneKindKeepsToItUntilItIsUsedUp)
{
    Scene scene;
    GameDriver &game = scene.mGame;
    ActorClient &soldier = scene.GetSoldier();
    ChangeInventoryItem(FindActor(soldier.GetId())->mItems, kItemGroup, HashName("old_grenade"), 2);
    game.Wait(0.3f, Scene::kFrame);
    UseInventoryItem(*soldier.mItems.FindInventoryCategory(kItemGroup), HashName("old_grenade"));
    for (const char *next : {"old_grenade", "grenade"})
    {
        game.Wait(0.5f, Scene::kFrame);
        game.HoldKey('G', 0.5f);
        game.Wait(3, Scene::kFrame);
        ASSERT_TRUE(soldier.GetSelectedItem());
        EXPECT_EQ(soldier.GetSelectedItem()->GetId(), HashName(next));
    }
}

TEST(ThrownInTheFort, WhatIsUsedUpIsNotChosenAgain)
{
    Scene scene;
    const ActorClient &soldier = scene.GetSoldier();
    while (!soldier.GetSelectedItem()->IsEmpty())
    {
        scene.mGame.HoldKey('G', 0.3f);
        scene.mGame.Wait(2);
    }
    for (u32 press = 0; press < 4; ++press)
    {
        scene.mGame.PressKey('F');
        scene.mGame.Wait(0.5f);
        EXPECT_FALSE(soldier.GetSelectedItem()->IsEmpty()) << press;
    }
}

TEST(ThrownInTheFort, WhoCarriesPowderRunsAtThePlayerAndGoesUpWithIt)
{
    Scene scene;
    GameDriver &game = scene.mGame;
    ActorClient &soldier = scene.GetSoldier();
    const EntityId id = Scene::AddSomebody("Fuse", soldier.GetPosition() + Vector3{1, 0, 9}).GetId();
    game.Wait(1, Scene::kFrame);
    ASSERT_TRUE(FindActor(id) && FindCarriedCharge(*FindActor(id)));
    scene.Show("fuse_comes");
    for (u32 frame = 0; frame < 400 && IsInTheAir(); ++frame)
    {
        game.Frame(Scene::kFrame);
    }
    EXPECT_FALSE(IsInTheAir());
    EXPECT_LT(soldier.GetHealth(), 100);
    const Actor *rest = FindActor(id);
    EXPECT_TRUE(!rest || rest->GetHealth() <= 0);
    EXPECT_EQ(game.TakeOutput(), "");
}

TEST(ThrownInTheFort, TripwireIsDrawnFromHereToThereAndLetsFriendsPass)
{
    Scene scene;
    GameDriver &game = scene.mGame;
    ActorClient &soldier = scene.GetSoldier();
    Actor &entity = *FindActor(soldier.GetId());
    constexpr NameHash kTripmine = HashName("tripmine");
    ChangeInventoryItem(entity.mItems, kItemGroup, kTripmine, 2);
    game.Wait(0.1f, Scene::kFrame);
    UseInventoryItem(*soldier.mItems.FindInventoryCategory(kItemGroup), kTripmine);
    game.Wait(0.3f, Scene::kFrame);
    FeedKey('G', true);
    game.Wait(2.5f, Scene::kFrame);
    ASSERT_EQ(soldier.GetSelectedItem()->GetState(), ItemState::Acting);
    game.HoldKey('D', 1.5f);
    game.MoveMouse(0, 350); // towards his feet
    game.Wait(0.3f, Scene::kFrame);
    scene.Show("tripwire_drawn");
    FeedKey('G', false);
    game.Wait(4, Scene::kFrame);
    const Tripmine *mine = nullptr;
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        mine = object->GetClassId() == Tripmine::kClass ? static_cast<const Tripmine *>(object) : mine;
    }
    ASSERT_TRUE(mine);
    EXPECT_TRUE(mine->IsArmed());
    const EntityId id = mine->GetId();
    const Vector3 wire = mine->GetTriggerVolume().mCentre;
    entity.Teleport({wire.x, entity.GetPosition().y, wire.z}, {});
    game.Wait(0.3f, Scene::kFrame);
    EXPECT_TRUE(FindGamePhysicalObject(id)) << "he knows his own wire";
    entity.Teleport({wire.x, entity.GetPosition().y, wire.z - 9}, {});
    Scene::AddSomebody("Drudge", {wire.x, entity.GetPosition().y, wire.z});
    game.Wait(0.2f, Scene::kFrame);
    EXPECT_FALSE(FindGamePhysicalObject(id));
    EXPECT_EQ(game.TakeOutput(), "");

    // A player who dies with the peg in his hand lays nothing.
    entity.Teleport({-2, 0, -9}, {});
    game.Wait(1, Scene::kFrame);
    FeedKey('G', true);
    game.Wait(2.5f, Scene::kFrame);
    game.HoldKey('D', 1.5f);
    game.Wait(0.3f, Scene::kFrame);
    FeedKey('G', false);
    game.Wait(0.2f, Scene::kFrame);
    const Item &peg = *soldier.GetSelectedItem();
    ASSERT_EQ(peg.GetState(), ItemState::Recovering);
    SendDamageEvent(MakeDamageEvent(HashName("Bullet"), entity.GetId(), 500, entity.GetId()));
    game.Wait(2, Scene::kFrame);
    EXPECT_EQ(peg.GetCount(), 1u);
}

TEST(ThrownInTheFort, PistolsFindTheHeadRiflesTheGrenadeOnTheBeltAndBandagesHeal)
{
    Scene scene;
    GameDriver &game = scene.mGame;
    ActorClient &soldier = scene.GetSoldier();
    const auto getGun = [&](const char *name) -> const Firearm &
    { return static_cast<const Firearm &>(*soldier.mItems.FindItem(kWeaponGroup, HashName(name))); };
    const Vector3 place = soldier.GetPosition() + Vector3{0, 0, 7};
    for (const f32 distance : {5.0f, 30.0f}) // it reaches 25 metres
    {
        Actor &drudge = Scene::AddSomebody("Drudge", place);
        const EntityId id = drudge.GetId();
        game.Wait(0.2f, Scene::kFrame);
        const Vector3 head = GetCharacterUpperPoint(*drudge.FindClient());
        FireShot(getGun("pistol"), head + kWorldUp * distance, kWorldDown, 1);
        Actor *rest = FindActor(id);
        EXPECT_EQ(!rest || rest->GetHealth() <= 0, distance < 25) << distance;
        if (rest)
        {
            DestroyEntityAndNotify(*rest);
        }
        game.Wait(0.1f, Scene::kFrame);
    }
    // If only headshots count, they do so at any distance.
    gGameSettings.mOptions.mHeadShotsOnly = true;
    for (const bool isInHead : {true, false})
    {
        Actor &drudge = Scene::AddSomebody("Drudge", place);
        game.Wait(0.2f, Scene::kFrame);
        const f32 health = drudge.GetHealth();
        const ActorClient &client = *drudge.FindClient();
        const Vector3 aim = isInHead ? GetCharacterUpperPoint(client) : GetCharacterMiddlePoint(client);
        const Vector3 from = isInHead ? kWorldUp * 30 : client.GetFacing() * 3;
        FireShot(getGun("pistol"), aim + from, -Normalised(from), 1);
        EXPECT_EQ(drudge.GetHealth() < health, isInHead);
        DestroyEntityAndNotify(drudge);
        game.Wait(0.1f, Scene::kFrame);
    }
    gGameSettings.mOptions.mHeadShotsOnly = false;

    const EntityId carrier = Scene::AddSomebody("Rifleman", place).GetId();
    const EntityId friendId = Scene::AddSomebody("Drudge", place + Vector3{1.2f, 0, 0.3f}).GetId();
    game.Wait(0.3f, Scene::kFrame);
    scene.Show("grenade_on_belt");
    Vector3 belt;
    ASSERT_TRUE(GetEntityLocatorTransform(carrier, HashName("Belt"), &belt, nullptr));
    const Vector3 facing = FindActorClient(carrier)->GetFacing();
    GetLocalPlayer()->mController.mViewMode = ViewMode::Scope;
    FireShot(getGun("rifle"), belt + facing * 2, -facing, 2);
    GetLocalPlayer()->mController.mViewMode = ViewMode::Normal;
    game.Wait(0.2f, Scene::kFrame);
    const Actor *rest = FindActor(carrier);
    EXPECT_TRUE(!rest || rest->GetHealth() <= 0 || rest->IsDown());
    if (Actor *hurt = FindActor(friendId))
    {
        EXPECT_LT(hurt->GetHealth(), 100);
        DestroyEntityAndNotify(*hurt);
    }

    soldier.SetHealth(40);
    for (u32 i = 0; i < 6 && soldier.GetSelectedItem()->GetKind() != ItemKind::Consumable; ++i)
    {
        game.PressKey('F');
        game.Wait(0.3f, Scene::kFrame);
    }
    const u32 bandages = soldier.GetSelectedItem()->GetCount();
    FeedKey('G', true);
    game.Wait(0.2f, Scene::kFrame);
    FeedKey('G', false);
    game.Wait(4.5f, Scene::kFrame);
    EXPECT_EQ(soldier.GetSelectedItem()->GetCount(), bandages - 1);
    EXPECT_GT(soldier.GetHealth(), 85);
    EXPECT_EQ(game.TakeOutput(), "");
}
}
