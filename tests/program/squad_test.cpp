// Four riflemen against the player: who does what, and what they do to each other.

#include "ai/characters/character_controller.h"
#include "ai/perception/perception_record.h"
#include "ai/squads/squad.h"
#include "data/level/enemies.h"
#include "data/level/fort_plan.h"
#include "game/characters/actor_client.h"
#include "physics/physics_component.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

#include <cstdio>

namespace Kovra
{
TEST(SquadInTheFort, GoesAheadTwoByTwo)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(1);
    Squad *squad = GetSquads().FindClassInstance(kGuardSquad);
    ASSERT_TRUE(squad);
    ASSERT_EQ(squad->GetMembers().mCount, 4u);
    std::vector<EntityId> riflemen;
    for (const SquadMember &member : Span<const SquadMember>(squad->GetMembers()))
    {
        riflemen.push_back(member.mEntity);
    }
    for (Actor *actor : GetActors())
    {
        if (actor->mPlayer == kNoEntity && actor->mSquad != kGuardSquad)
        {
            DestroyEntityAndNotify(*actor);
        }
    }
    // They stand in a row in the yard. One of them has seen him at its other end.
    const ActorClient *soldier = FindLocalPlayerActor();
    Actor &target = *FindActor(soldier->GetId());
    target.SetAiInvulnerable(true);
    soldier->GetPhysicsComponent()->SetPhysicsBodyPosition(At(-1, 9, 0));
    for (u32 i = 0; i < riflemen.size(); ++i)
    {
        const Vector3 place = At(-4 + 2 * f32(i), -10, 0);
        FindActor(riflemen[i])->SetTransform(place, MatrixFromDirection({0, 0, 1}), true);
        if (PhysicsComponent *body = FindActor(riflemen[i])->GetPhysicsComponent())
        {
            body->SetPhysicsBodyPosition(place);
        }
    }
    PerceptionRecord sighting;
    sighting.mEntity = target.GetId();
    sighting.mOrigin = PerceptionOrigin::Seen;
    sighting.mKind = SeenKind::kAlive;
    sighting.mPerceivedPosition = sighting.mSourcePosition = At(-1, 9, 0);
    squad->ShareSquadSighting(sighting, kNoEntity);
    f32 walked[4] = {};
    Vector3 before[4];
    for (u32 second = 0; second < 20; ++second)
    {
        std::string line = std::to_string(second) + " s:";
        for (u32 i = 0; i < riflemen.size(); ++i)
        {
            const Actor *actor = FindActor(riflemen[i]);
            ASSERT_TRUE(actor) << i;
            EXPECT_GT(actor->GetHealth(), actor->GetMaximumHealth() - 1) << "they hit each other";
            const auto &mind = *GetCharacterMind(*actor);
            const Vector3 place = actor->GetPosition();
            walked[i] += second != 0 ? Length3(place - before[i]) : 0;
            before[i] = place;
            char text[100];
            snprintf(text,
                     sizeof(text),
                     "  role %u at (%.1f %.1f)%s",
                     mind.mMemory.mDefaultMode.mValue,
                     place.x,
                     place.z,
                     mind.GetCurrentTargetId() == target.GetId() ? " knows him" : "");
            line += text;
        }
        puts(line.c_str());
        player.Wait(1);
    }
    for (const f32 way : walked)
    {
        EXPECT_GT(way, 1);
    }
}
}
