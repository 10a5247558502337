// One of the dead in the fort, from the first look to the blow.

#include "ai/characters/character_controller.h"
#include "ai/perception/character_brain.h"
#include "core/maths/random.h"
#include "core/text/name_hash.h"
#include "data/fort/fort_plan.h"
#include "entity/core/class_instance_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "physics/physics_component.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
static Actor *Spawn(const char *blueprint, const Vector3 &place, const Vector3 &direction)
{
    auto *enemy = new Actor(kNoEntity);
    enemy->mBlueprintName = HashName(blueprint);
    enemy->mBlueprintCategory = kActorCategory;
    ApplyObjectBlueprint(*enemy);
    enemy->SetTransform(place, MatrixFromDirection(direction), false);
    enemy->ReapplyState();
    enemy->ReplicateState(kNoEntity, true);
    return enemy;
}

namespace
{
/// One of the dead in the fort's yard, and a soldier who comes through the gate.
class Yard : public Player
{
public:
    explicit Yard(f32 rate) : Player(kQuick), mFrameTime(1 / rate) {}

    bool Begin()
    {
        if (!StartLevel(Names::kFortLevel))
        {
            return false;
        }
        EmptyTheFort(*this);
        Wait(1, mFrameTime); // until the last shot has died away
        SeedRandom(7);
        mSoldier = FindLocalPlayerActor();
        mEnemy = Spawn("Drudge", At(-1, 2.5f, 0), {0, 0, -1});
        mMind = static_cast<CharacterAiController *>(mEnemy->GetAi());
        return mSoldier && mMind;
    }

    void Put(const Vector3 &place)
    {
        mSoldier->GetPhysicsComponent()->SetPhysicsBodyPosition(place);
        mStart = mEnemy->GetPosition();
    }

    /// Returns a letter for each event that happens for the first time: the player is Noticed, Known, Approached, Hurt.
    std::string Watch(f32 seconds)
    {
        std::string events;
        for (f32 time = 0; time < seconds && events.find('H') == events.npos; time += mFrameTime)
        {
            Frame(mFrameTime);
            const PerceptionRecord *record = mMind->GetBrain()->GetTargetMemory().FindRecord(mSoldier->GetId());
            const std::pair<char, bool> now[] = {{'N', record != nullptr},
                                                 {'K', record && record->mState == PerceptionState::Perceived},
                                                 {'A', Length3(mEnemy->GetPosition() - mStart) > 1},
                                                 {'H', mSoldier->GetHealth() < mSoldier->GetMaximumHealth()}};
            for (const auto &[event, isSo] : now)
            {
                if (isSo && events.find(event) == events.npos)
                {
                    events += event;
                }
            }
        }
        return events;
    }

    const f32 mFrameTime;
    ActorClient *mSoldier = nullptr;
    Actor *mEnemy = nullptr;
    CharacterAiController *mMind = nullptr;

private:
    Vector3 mStart;
};

constexpr Vector3 kOnTheBridge = At(0, -26, 0);
constexpr Vector3 kInTheYard = At(-1, -8, 0);
}

TEST(YardScene, HeNoticesAPlayerComesToHimAndStrikes)
{
    Vector3 ends[2];
    for (const f32 rate : {30.0f, 30.0f, 120.0f})
    {
        SCOPED_TRACE(rate);
        Yard scene(rate);
        ASSERT_TRUE(scene.Begin());
        scene.Put(kOnTheBridge);
        EXPECT_EQ(scene.Watch(2), "");
        scene.Put(kInTheYard);
        EXPECT_EQ(scene.Watch(15), "NKAH");
        ends[0] = std::exchange(ends[1], rate < 100 ? scene.mEnemy->GetPosition() : ends[1]);
        EXPECT_EQ(scene.TakeOutput(), "");
    }
    EXPECT_EQ(ends[0], ends[1]);
}
}
