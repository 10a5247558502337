// Events before a checkpoint don't happen again when it is loaded, and events that were about to happen aren't lost.

#include "data/fort/fort_plan.h"
#include "entity/classes/effects/pfx_effect.h"
#include "game/characters/damage_event.h"
#include "game/objects/containers/container_client.h"
#include "game/objects/containers/container_entity.h"
#include "render/screen/layers/effect_stacks.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
static f32 GetPartBehind(EntityId effect)
{
    const ClientObject *client = FindClientObject(effect);
    return client ? static_cast<const PfxEffectClient *>(client)->GetProgress() : -1;
}

/// Moves the first object of this kind there.
static ContainerEntity &Put(const char *kind, const Vector3 &place)
{
    ContainerEntity *first = nullptr;
    for (ContainerEntity *container : GetContainers())
    {
        const bool isOne = container->GetTemplateId() == HashName(kind);
        first = isOne && (!first || container->GetId() < first->GetId()) ? container : first;
    }
    first->SetContainerTransform(place, {});
    return *first;
}

static bool IsInPieces(EntityId container)
{
    u32 bodies = 0;
    FindContainerClient(container)->VisitBodies([&](const ModelObject &, const PhysicsComponent &) { ++bodies; });
    return bodies > 1;
}

TEST(RestoredThings, HappenOnce)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const NameHash before = HashName(Names::kLowHealthPicture), after = HashName("Picture.Downed");
    ASSERT_TRUE(StartScreenEffectSetInCurrentStack(before, 0.5f, 0));
    const Vector3 place = kFortHoist + Vector3{-4, 0, 0};
    auto *blast = new PfxEffect(kNoEntity);
    const EntityId blastId = blast->GetId();
    blast->mPlace.mEffect = HashName(Names::kExplosionEffect);
    blast->mPlace.mPosition = place;
    blast->ReapplyState();
    blast->ReplicateState(kNoEntity, true);
    game.Frame();
    EXPECT_LT(GetPartBehind(blastId), 1);
    game.Wait(12);
    EXPECT_EQ(GetPartBehind(blastId), 1);

    // The checkpoint is requested while the barrel's powder burns.
    const EntityId crate = Put("Crate.Object", place + Vector3{1.4f, -0.5f, 0}).GetId();
    ContainerEntity &barrel = Put("PowderBarrel.Object", place + Vector3{0, -0.5f, 0});
    game.Wait(1, 0.05f);
    ASSERT_FALSE(IsInPieces(crate));
    DamageEvent shot = MakeDamageEvent(HashName("Bullet"), barrel.GetId(), 500);
    shot.mPosition = barrel.GetPlace();
    SendDamageEvent(shot);
    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Save"));
    game.Frame();
    SetLocalPauseRequest(true); // for longer than a checkpoint waits for what is about to happen
    game.Wait(4);
    SetLocalPauseRequest(false);
    ASSERT_TRUE(game.ReachCheckpoint());
    ASSERT_TRUE(StartScreenEffectSetInCurrentStack(after, 1, 0));
    game.Wait(1, 0.05f);
    ASSERT_TRUE(IsInPieces(crate));

    ASSERT_TRUE(game.Run("Dravik2.Checkpoint.Load"));
    ASSERT_TRUE(game.WaitUntil([] { return GetLevelState() == LevelState::Restore; }) && game.ReachPlay());
    EXPECT_EQ(GetPartBehind(blastId), 1);
    game.Wait(1, 0.05f);
    EXPECT_TRUE(IsInPieces(crate)) << "the barrel went off";
    EXPECT_EQ(GetScreenEffectSetWeight(before), 0.5f);
    EXPECT_EQ(GetScreenEffectSetWeight(after), 0);
    EXPECT_EQ(game.TakeOutput(), "");
}
}
