// People who stand around: what they cost before anything moves them. Then people in moves, and the queries that the
// player's character makes about its surroundings.

#include "game/characters/characters.h"
#include "bench.h"
#include "core/console/run.h"
#include "core/time/frame_timer.h"
#include "entity/core/class_instance_table.h"
#include "entity/core/entity_class.h"
#include "entity/core/entity_lists.h"
#include "entity/core/entity_sync.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/moves/locomotion/body_probe.h"
#include "game/moves/locomotion/character_locomotion.h"
#include "game/moves/locomotion/cover.h"
#include "game/moves/locomotion/lying_down.h"
#include "game/moves/locomotion/stealth_probe.h"
#include "game/moves/locomotion/turret_probe.h"
#include "game/moves/locomotion/world_probes.h"
#include "game/moves/moves.h"
#include "game/objects/objects.h"
#include "game/objects/pickup.h"
#include "game/weapons/item.h"
#include "local_game.h"
#include "physics/physics.h"
#include "physics/physics_component.h"

namespace Kovra
{
// Places actors in rows of eight, 2 m apart: number 9 stands at x = 2, z = 2. The pointers aren't
// kept; callers find the actors again through GetActors or GetActorClients.
static void MakeCrowd(u32 count)
{
    for (u32 i = 0; i < count; ++i)
    {
        auto *actor = new Actor(kNoEntity);
        actor->SetTransform({f32(i % 8) * 2, 0, f32(i / 8) * 2}, {}, false);
        actor->ReapplyState();
        actor->ReplicateState(kNoEntity, true);
    }
}

// Sets up a world without people in it. Each benchmark here calls this first and EndPeople last,
// so none inherits entities from the one before.
static void StartPeople()
{
    InitConsole();
    InitEntityClasses();
    ResetEntityIdState();
    StartLocalGame();
    InitPhysicsWorld();
    StartPhysicalObjects();
    StartCharacters();
}

// Takes the world down while the physics world and the class tables still exist, because its
// entities hold physics components.
static void EndPeople()
{
    TearDownWorld();
    ResetMessageRouting();
    ShutdownEntityClassTables();
    ShutdownPhysicsWorld();
    ShutdownConsole();
}

/// Pickups that have come to rest.
static void MeasurePickups()
{
    constexpr u32 kFrames = 100, kCount = 1000;
    StartPeople();
    for (u32 i = 0; i < kCount; ++i)
    {
        auto *pickup = new PickupObject(kNoEntity);
        // Rows of 32, one metre apart, so 1,000 pickups fill 31 rows and a part of the 32nd.
        pickup->SetPosition({f32(i % 32), 0, f32(i / 32)});
        pickup->ReapplyState();
        pickup->ReplicateState(kNoEntity, true);
        // Puts the body to rest at once, so no time is spent on letting it settle.
        pickup->GetPhysicsComponent()->SetPhysicsBodyInactive(true);
    }
    const auto play = []
    {
        for (u32 i = 0; i < kFrames; ++i)
        {
            gFrameTimer.mScaledFrameTime = gFrameTimer.mFrameTime = 1.0f / 60;
            UpdateEntities();
            StepPhysicsWorld(1.0f / 60);
            // Passes true in every sixth frame, ten times per second of game time, or in 17 of the
            // 100 frames.
            UpdateEntitySync(i % 6 == 0);
        }
    };
    // Takes the fastest of ten runs and divides by their 100 frames, which gives seconds for one
    // frame.
    ReportBenchmark("pickups: frame of 1,000 that lie still", MeasureSeconds(10, play) / kFrames, 0, 0.05e-3);
    EndPeople();
}

void Bench_characters()
{
    MeasurePickups();
    constexpr u32 kFrames = 100;
    StartPeople();
    MakeCrowd(64);
    for (Actor *actor : GetActors())
    {
        // One second lasts 60 frames, so it ends within the first of the ten runs. That gives the
        // check below a trace that the updates really happened.
        actor->mDowned.mProtectionTime = 1; // runs out while they are updated
    }
    const f64 time = MeasureSeconds(10,
                                    []
                                    {
                                        for (u32 i = 0; i < kFrames; ++i)
                                        {
                                            gFrameTimer.mScaledFrameTime = gFrameTimer.mFrameTime = 1.0f / 60;
                                            UpdateEntities();
                                            UpdateCharacters();
                                            UpdateEntitySync(i % 6 == 0);
                                        }
                                    });
    u32 updated = 0;
    for (const Actor *actor : GetActors())
    {
        // Counts an actor if its time has reached exactly 0 and it has a client. The time starts
        // at 1, so an actor that was never updated isn't counted.
        updated += actor->mDowned.mProtectionTime == 0 && actor->FindClient();
    }
    // Less than 64 changes the name of the report, so a frame that is fast because it does nothing
    // can't pass for a good result.
    ReportBenchmark(updated == 64 ? "characters: frame of 64 idle ones, without animation"
                                  : "characters: BROKEN, somebody isn't updated",
                    time / kFrames,
                    0,
                    0.3e-3);
    EndPeople();
}

static void AskAllForMoves()
{
    for (const ActorClient *client : GetActorClients())
    {
        PositionedMoveRequest request;
        request.mMove = MoveId::kPositioned;
        // Half a metre beside where the character stands, so each has its own target and some way
        // to go.
        request.mPosition = client->GetPosition() + Vector3{0.5f, 0, 0};
        request.mHolds = 1;
        RequestMove(client->GetId(), request);
    }
}

/// Walls as high as a man's belt all around.
static void MakeObstacles(u32 count)
{
    // Static because bodies are given its address and stay in the physics world after this
    // function returns. With y pointing down, -1 to 0 is a box 1 m high that stands on the ground.
    static const EntityCollisionShape kShape(Bounds{{-0.5f, 0.5f}, {-1, 0}, {-0.3f, 0.3f}});
    for (u32 i = 0; i < count; ++i)
    {
        PhysicsComponent *body = CreatePhysicsComponent(BodyKind::Fixed);
        body->SetPhysicsComponentShapeFromBox(&kShape);
        // Rows of 14, 1.4 m apart: 200 boxes make 15 rows, from -9.8 to 8.4 in x and from -9.1 to
        // 10.5 in z. That covers the whole crowd's near corner, where the first character stands
        // at the origin.
        body->SetPhysicsBodyPosition({f32(i % 14) * 1.4f - 9.8f, 0, f32(i / 14) * 1.4f - 9.1f});
    }
}

/// Everything that the player's character can look for in a frame.
static void ProbeAll(CharacterLocomotion &loco)
{
    // Comes first, so that the direction and the state that the queries start from are those of
    // this call.
    loco.CacheLocomotionState();
    KeepResult(RunAtWallTest(loco, loco.mModelForward, 2, 0.75f, nullptr));
    KeepResult(CanSprintAhead(loco));
    loco.mAction = LocomotionAction::Other;
    loco.SetProbeDirection(loco.mModelForward);
    ProbeVaultOrMantle(loco);
    ProbeClimb(loco);
    KeepResult(FindCoverWall(loco));
    KeepResult(FindStealthKillTarget(loco));
    KeepResult(ProbeMountTurret(loco));
    KeepResult(ProbeBody(loco));
    KeepResult(ProbeLieDown(loco));
}

void Bench_moves()
{
    constexpr u32 kFrames = 100;
    StartPeople();
    StartMoves();
    MakeCrowd(64);
    // Set once, since the loop below changes nothing but the frame counter.
    gFrameTimer.mScaledFrameTime = gFrameTimer.mFrameTime = 1.0f / 60;
    AskAllForMoves();
    const f64 time = MeasureSeconds(10,
                                    []
                                    {
                                        for (u32 i = 0; i < kFrames; ++i)
                                        {
                                            ++gFrameTimer.mFrameCounter;
                                            UpdateMoves();
                                        }
                                    });
    u32 busy = 0;
    for (const ActorClient *client : GetActorClients())
    {
        // Asked after all 1,000 frames, so it also fails if a move was accepted but ended early.
        busy += client->IsInMove();
    }
    ReportBenchmark(
        busy == 64 ? "moves: 64 characters in one" : "moves: BROKEN, somebody stands idle", time / kFrames, 0, 0.3e-3);
    // The boxes arrive after the moves have been timed, so they don't affect that result.
    MakeObstacles(200);
    ActorClient *player = *GetActorClients().begin();
    const f64 probes = MeasureSeconds(10,
                                      [player]
                                      {
                                          for (u32 i = 0; i < kFrames; ++i)
                                          {
                                              // All 100 rounds ask from the same character, and no
                                              // moves or entities are updated between them, so
                                              // this times the queries alone.
                                              ProbeAll(*player->GetLocomotion());
                                          }
                                      });
    ReportBenchmark("moves: the player's probes among 200 boxes", probes / kFrames, 0, 0.2e-3);
    EndPeople();
}
}
