// Grenades and mines in the fort, as a player has them.

#include "core/time/frame_timer.h"
#include "game/characters/actor_client.h"
#include "game/moves/player/player_controller.h"
#include "game/objects/projectile.h"
#include "game/objects/trap.h"
#include "game/weapons/item_definition.h"
#include "game/weapons/thrown_item.h"
#include "render/models/model_instance.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
namespace
{
/// In front of the soldier, on his own height.
Actor *AddDrudge(const Vector3 &place)
{
    auto *drudge = new Actor(kNoEntity);
    drudge->mBlueprintName = HashName("Drudge");
    drudge->ApplyBlueprint(*FindBlueprint(kActorCategory, drudge->mBlueprintName));
    drudge->GiveFirstItems();
    drudge->ChooseSkin();
    drudge->SetTransform(place, MatrixFromEulerAngles({0, kPi, 0}), false);
    drudge->ReapplyState();
    drudge->ReplicateState(kNoEntity, true);
    return drudge;
}
}

TEST(ThrownInTheFort, GrenadeIsAimedThrownAndFellsTheDead)
{
    GameDriver game;
    ASSERT_TRUE(game.StartLevel("Fort/Fort"));
    EmptyTheFort(game);
    ActorClient *soldier = FindLocalPlayerActor();
    ASSERT_TRUE(soldier);
    game.Wait(1, GameDriver::kFrameTime);
    const Vector3 facing = soldier->GetFacing();
    const Vector3 ahead = Normalised(Vector3{facing.x, 0, facing.z});
    game.PressKey('4');
    game.Wait(0.5f, GameDriver::kFrameTime);
    Item *item = soldier->GetSelectedItem();
    ASSERT_TRUE(item);
    ASSERT_EQ(item->GetKind(), ItemKind::Thrown);

    FeedKey('G', true);
    game.Wait(1.2f, GameDriver::kFrameTime);
    game.TakePicture("grenade_aimed");
    const ThrowArc arc = static_cast<ThrownItem *>(item)->GetArc();
    ASSERT_TRUE(arc.mHasLanded);
    std::vector<Actor *> dead;
    for (const f32 side : {-1.0f, 0.0f, 1.0f})
    {
        dead.push_back(AddDrudge(arc.mLandingPoint + Cross3(ahead, kWorldUp) * side + ahead * 1.5f));
    }
    FeedKey('G', false);
    for (u32 frame = 0; frame < 60; ++frame)
    {
        game.Frame();
        ModelPlace hand;
        if (frame % 3 == 0 && soldier->GetModel()->FindModelLocator(HashName("LeftHand"), hand, true))
        {
            const Vector3 way = hand.mPosition - soldier->GetPosition();
            printf("%u hand ahead %.2f up %.2f right %.2f state %d projectiles %d\n", frame, Dot3(way, ahead), -way.y,
                   Dot3(way, Cross3(kWorldDown, ahead)), int(item->GetState()), GetProjectileClients().begin() == ClassInstanceTable<GenericProjectileClient>::End() ? 0 : 1);
        }
        if (frame == 8 || frame == 16 || frame == 30)
        {
            game.TakePicture("grenade_thrown_" + std::to_string(frame));
        }
    }
    for (u32 frame = 0; frame < 400 && !(GetProjectileClients().begin() == ClassInstanceTable<GenericProjectileClient>::End()); ++frame)
    {
        game.Frame();
    }
    for (u32 i = 0; i < 5; ++i)
    {
        game.TakePicture("grenade_blast_" + std::to_string(i));
        game.Frame();
        game.Frame();
    }
    game.Wait(1, GameDriver::kFrameTime);
    game.TakePicture("grenade_after");
    for (const Actor *drudge : dead)
    {
        EXPECT_LE(drudge->GetHealth(), 0);
        EXPECT_EQ(drudge->GetLastAttacker(), soldier->GetId());
    }
    EXPECT_EQ(game.TakeOutput(), "");
}
}
