// A rifle's bullets through the fort: they fall, go through planks and people, and glance off walls. What they send is
// delivered.

#include "bench.h"
#include "core/console/run.h"
#include "core/maths/random.h"
#include "data/fort/fort_plan.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "entity/messages/message_router.h"
#include "flow/front_end_loading.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/objects/objects.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "physics/collision/static_world.h"
#include "physics/physics.h"
#include "render/materials/materials.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/damage_types.h"
#include "resources/chunks/chunk_file.h"

#include <cstdio>
#include <filesystem>

namespace Kovra
{
// Counts the hit records that reach the host's handler. Every timed run sets it back to zero, so
// the number printed at the end belongs to one run and isn't a sum.
static u32 sImpacts;

static void StartFort()
{
    InitConsole();
    InitEntityClasses();
    ResetEntityIdState();
    GameSetup setup;
    setup.mHostHandler = [](const EntityMessage &message)
    {
        sImpacts += message.mId == MessageId::HitRecord;
        return false;
    };
    setup.mClientHandler = [](const EntityMessage &) { return false; };
    setup.mPlayerCapacity = 4;
    StartNetworkGame(setup);
    InitPhysicsWorld();
    InitBlueprints();
    InitMaterials();
    StartPhysicalObjects();
    StartWeapons();
    StartCharacters();
    // Goes up two folders from the running program, so the working directory doesn't matter:
    // /a/b/bench leads to /a/game.
    const std::filesystem::path data =
        std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "game";
    if (!LoadChunkFile((data / "Misc/Common.asr").c_str()) || !LoadChunkFile((data / kFortWorldFile).c_str()) ||
        !LoadChunkFile((data / kFortFile).c_str()))
    {
        std::printf("The fort isn't built: make\n");
    }
    BuildDamageTypeIndex();
}

// Takes the world down first and the console, which StartFort brought up before everything else,
// last.
static void EndFort()
{
    TearDownWorld();
    ReleaseCharacterLevelData();
    ResetMessageRouting();
    ShutdownEntityClassTables();
    FreeDamageTypeIndex();
    ShutdownMaterials();
    ClearBlueprints();
    FreeStaticCollisionQuads();
    ShutdownPhysicsWorld();
    ShutdownConsole();
}

static Actor &AddSomebody(const Vector3 &place, EntityId player)
{
    auto *actor = new Actor(kNoEntity);
    if (player != kNoEntity)
    {
        // The link goes both ways: the player's info gets the actor's id, and the actor keeps the
        // player's. Bystanders come with kNoEntity and get neither.
        CreatePlayerInfo(player, 0, kNoTeam, 0)->SetCharacter(actor->GetId());
        actor->mPlayer = player;
        actor->mFlags.mIsPlayerSide = true;
    }
    ChangeInventoryItem(actor->mItems, kWeaponGroup, HashName("rifle"), 0);
    actor->SetTransform(place, {}, false);
    actor->SetDamageable(false);
    actor->ReapplyState();
    actor->ReplicateState(kNoEntity, true);
    return *actor;
}

void Bench_shots()
{
    constexpr u32 kShots = 1000;
    StartFort();
    RandomState random;
    // Height grows towards negative y, so -1.4 is 1.4 above the ground.
    const auto choosePlace = [&random] {
        return Vector3{RandomFloatInRange(random, -14, 14), -1.4f, RandomFloatInRange(random, -16, 6)};
    };
    Actor &shooter = AddSomebody({0, 0, -9}, 1000);
    for (u32 i = 0; i < 24; ++i)
    {
        // The 1.4 cancels the height from choosePlace, which puts people at height 0 like the
        // shooter.
        AddSomebody(choosePlace() + Vector3{0, 1.4f, 0}, kNoEntity);
    }
    // The client is used without a null check, so the shooter must have one by the time
    // AddSomebody returns.
    ItemHolder &items = shooter.FindClient()->mItems;
    const auto *rifle = static_cast<const Firearm *>(items.FindItem(kWeaponGroup, HashName("rifle")));
    if (rifle)
    {
        const f64 time = MeasureSeconds(
            10,
            [&]
            {
                // The generator is made anew in each run, so no state carries over from the run
                // before.
                RandomState aim;
                sImpacts = 0;
                for (u32 i = 0; i < kShots; ++i)
                {
                    Vector3 direction = RandomUnitVector(aim);
                    // Flattens the shot, which leaves the vector shorter than one; hence
                    // Normalised below. For example, (0.6, 0.8, 0) becomes (0.6, 0.16, 0), and its
                    // climb falls from 53 degrees to about 15.
                    direction.y *= 0.2f;
                    const Vector3 start = {RandomFloatInRange(aim, -14, 14), -1.4f, RandomFloatInRange(aim, -16, 6)};
                    FireShot(*rifle, start, Normalised(direction), 1);
                }
            });
        std::printf("%u impacts on walls\n", sImpacts);
        ReportBenchmark("shots: one through the fort", time / kShots, 0, 15e-6);
    }
    EndFort();
}
}
