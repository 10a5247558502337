// Everything in the fort besides walls and people must do its job.

#include "ai/navigation/way_blocker.h"
#include "audio/sounds/sound_events.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/effects/pfx_effect.h"
#include "entity/classes/objectives/objective.h"
#include "entity/classes/triggers/look_at_trigger.h"
#include "entity/core/entity_lists.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/players.h"
#include "game/objects/ammo_marker.h"
#include "game/objects/containers/container_entity.h"
#include "game/weapons/bullet_path.h"
#include "game/weapons/firearm.h"
#include "physics/collision/ray_query.h"
#include "render/screen/fog.h"
#include "tests/program/fort_people.h"
#include "tests/program/player.h"

namespace Kovra
{
template <class T>
static const T &FindFirst()
{
    for (const BaseEntity *entity : WalkEntities())
    {
        if (entity->GetClassId() == T::kClass)
        {
            return *static_cast<const T *>(entity);
        }
    }
    ADD_FAILURE() << "nothing of class " << T::kClass;
    std::abort();
}

static Actor &GetPlayer()
{
    return *FindActor(FindLocalCharacter());
}

static void PutPlayer(const Vector3 &place, const Vector3 &looksAt)
{
    constexpr Vector3 kEyes = kWorldUp * 1.6f;
    GetPlayer().Teleport(place, {});
    FindLocalPlayerActor()->GetCharacterCamera()->SetCameraLookDirection(Normalised(looksAt - place - kEyes));
}

static ObjectiveState GetState(FortObjective objective)
{
    return GetObjectives().FindClassInstance(objective)->mContent.mState;
}

static void Complete(FortObjective objective)
{
    Objective &receiver = *GetObjectives().FindClassInstance(objective);
    SendEntityMessage(receiver, CreateEntityMessage(MessageId::CompleteObjective), objective);
}

/// Returns how far the wind moves a shot to the east over 200 metres to the north.
static f32 MeasureDrift()
{
    Vector3 place = At(0, 0, 60), direction = GetDirection(Heading::North);
    f32 speed = 700;
    RayHit hit;
    for (u32 step = 0; step < 4; ++step)
    {
        StepBullet(
            *static_cast<Firearm *>(GetPlayer().GetCurrentWeapon()), kNoEntity, place, direction, 50, speed, hit);
    }
    return place.x;
}

/// Drops the first crate into the brook.
static ContainerEntity &DropCrateIntoBrook()
{
    ContainerEntity *first = nullptr;
    for (ContainerEntity *container : GetContainers())
    {
        const bool isProp = container->GetTemplateId() == HashName("Crate.Object");
        first = isProp && (!first || container->GetId() < first->GetId()) ? container : first;
    }
    first->SetContainerTransform(kFortRavine + Vector3{-7, 12, 0}, {});
    return *first;
}

TEST(ThingsInTheFort, EachIsUsedOnce)
{
    GameDriver game(kQuick);
    ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
    EmptyTheFort(game);
    const ContainerEntity &crate = DropCrateIntoBrook();
    EXPECT_GT(MeasureDrift(), 0.001f) << "the wind comes from the west";

    // A weapon is taken where rounds are marked
    const PlanPickup &gun = GetFortPickups()[1];
    const auto findGun = [&] { return GetPlayer().GetInventory()->FindItem(kWeaponGroup, HashName(gun.mName)); };
    PutPlayer(gun.mPlace + Vector3{-0.6f, 0, 0}, FindFirst<AmmoMarker>().mPosition);
    game.Wait(0.5f, 0.05f);
    EXPECT_EQ(findGun(), nullptr);
    game.HoldKey('E', 0.3f);
    EXPECT_NE(findGun(), nullptr);
    EXPECT_TRUE(FindSoundEvent(HashName("Taken.Thing"))->mWasPlayed);

    // The hoist closes the way below it
    const auto &shaft = FindFirst<WaypointBlocker>();
    PutPlayer(kFortHoist + kWorldUp * 0.05f, kFortWell);
    game.Wait(0.5f, 0.05f);
    EXPECT_FALSE(shaft.IsBlocking());
    game.PressKey('E');
    game.Wait(2);
    EXPECT_TRUE(shaft.IsBlocking());
    EXPECT_LT(GetPlayer().GetPosition().y, kFortHoist.y - 1);
    game.Wait(3.5f);
    EXPECT_FALSE(shaft.IsBlocking());

    // Through the gate
    EXPECT_EQ(GetState(GetInObjective), ObjectiveState::Ready);
    PutPlayer(At(0, -14, 0), At(0, 0, 0));
    game.Wait(0.5f);
    EXPECT_EQ(GetState(GetInObjective), ObjectiveState::Completed);
    EXPECT_EQ(GetState(ClearYardObjective), ObjectiveState::Completed) << "nobody is there";
    EXPECT_EQ(GetState(FindOilObjective), ObjectiveState::Ready);

    // Grit falls in the cellar when a player looks there after the oil is gone
    const f32 clearest = gCurrentFog.mRange.mEnd;
    const auto &look = FindFirst<LookAtTrigger>();
    PutPlayer(At(-2.2f, 13.3f, -3.2f), At(-9, 13.3f, -3.2f));
    Complete(FindOilObjective);
    game.Wait(0.3f);
    EXPECT_TRUE(look.IsActive());
    EXPECT_FALSE(look.IsTriggered());
    PutPlayer(At(-4.5f, 10.1f, -3.2f), look.mPosition + kWorldDown * 1.5f);
    game.Wait(0.6f, 0.05f);
    EXPECT_TRUE(look.IsTriggered());
    EXPECT_LT(gCurrentFog.mRange.mEnd, clearest) << "the air of the cellar";

    // The dark hides, and flames burn
    PutPlayer(At(4, 10.1f, -3.2f), kFortWell);
    game.Wait(0.2f);
    EXPECT_TRUE(GetPlayer().mFlags.mHasLowVisibility);
    const f32 health = GetPlayer().GetHealth();
    PutPlayer(At(-7.6f, 10.2f, 1.2f), kFortWell);
    game.Wait(0.6f, 0.05f);
    EXPECT_LT(GetPlayer().GetHealth(), health);
    EXPECT_FALSE(GetPlayer().mFlags.mHasLowVisibility);
    EXPECT_GT(crate.GetPlace().x, kFortRavine.x - 6) << "carried by the brook";
    EXPECT_TRUE(FindSoundEvent(HashName("Knocks.Wood"))->mWasPlayed) << "its fall is heard";
    EXPECT_EQ(game.TakeOutput(), "");
}
}
